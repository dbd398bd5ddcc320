/*
 * Records coverage of small pages whose used and unused parts are known to the character, then
 * compares the sizes in the list, the marks in the editor and the exported ranges with them. One
 * more test goes back to a cached page, for which there are no figures until a reload. The last
 * two tests open the buffers of a Node program from a Console result and read single bytes in the
 * memory inspector. They follow the same pattern: change the program through its own connection,
 * refresh, and see what the view makes of it.
 */
import {readFile} from 'node:fs/promises';
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * The sizes expected below are the lengths of these texts: 30 + 14 + 29 = 73 for the whole script,
 * 44 of them in first.ts and 29 in second.ts. run(false) keeps its block from running, and late is
 * not called until the test does so.
 */
const UNUSED = ['function never() { return 1; }', '{ blocked(); }', 'function late() { return 2; }'];
const SCRIPT = `${UNUSED[0]}\nfunction run(flag) { if (flag) ${UNUSED[1]} }\nrun(false);\n${UNUSED[2]}\n`;
// Lines 1 to 3 come from first.ts, line 4 from second.ts.
const MAP = {version: 3, sources: ['first.ts', 'second.ts'], mappings: 'AAAA;AACA;AACA;ACFA'};

test('coverage marks exactly the unused functions, blocks and rules, by source too, and exports them', async () => {
  const site = await workbench.openSite({
    'index.html': '<!doctype html>\n<style>p { top: 0 }\nb { top: 1px }</style><p><script src="a.js"></script>',
    'a.js': `${SCRIPT}//# sourceMappingURL=a.js.map`,
    'a.js.map': JSON.stringify(MAP),
  });
  const {page, problems, showView, runAction} = await workbench.open('rorezuvu_app', site, {
    settings: {'coverage-view-coverage-type': 1},
  });
  await showView('coverage');
  await page.getByRole('button', {name: 'Reload page', exact: true}).last().click();
  const row = (name: string) => page.locator('.coverage-results tr', {hasText: name});
  // Only the cell's first child is read, as the rest of its text isn't part of the number. If
  // there is no such child, the result is NaN, which equals no expected size.
  const unused = async (name: string) =>
    Number(
      await row(name)
        .locator('.unused-size-column')
        .evaluate(cell => cell.firstChild?.textContent),
    );
  await expect.poll(() => unused('/a.js')).toBe(UNUSED.join('').length);
  await row('/a.js').click();
  await page.keyboard.press('ArrowRight');
  await expect.poll(() => unused('/first.ts')).toBe(UNUSED[0].length + UNUSED[1].length);
  expect(await unused('/second.ts')).toBe(UNUSED[2].length);
  await row('/a.js').first().dblclick();
  const marks = page.locator('.cm-coverageUnused');
  await expect.poll(() => marks.count()).toBe(2);
  // Recording is still on, so this call takes late out of the unused code: second.ts falls from 29
  // to 0, and one mark goes.
  await site.evaluate('late()');
  await expect.poll(() => unused('/second.ts')).toBe(0);
  await expect.poll(() => marks.count()).toBe(1);
  await runAction('coverage.toggle-recording');

  // Listens before the click that starts the download, so the event can't slip past.
  const download = page.waitForEvent('download');
  await page.getByRole('button', {name: 'Export coverage'}).click();
  const report: Array<{text: string; ranges: Array<{start: number; end: number}>}> = JSON.parse(
    await readFile(await (await download).path(), 'utf8'),
  );
  // The export lists what was used, the opposite of the marks. In a.js, never fills 0 to 30, so
  // the first range runs from 30 to 62 and the second from 76, behind the 14 characters of the
  // block, to the end. late is inside it, since it has been called by now.
  expect(report.map(({text, ranges}) => ranges.map(({start, end}) => text.slice(start, end)))).toEqual([
    ['p { top: 0 }'],
    ['\nfunction run(flag) { if (flag) ', ` }\nrun(false);\n${UNUSED[2]}\n//# sourceMappingURL=a.js.map`],
  ]);

  await showView('developer-resources');
  await page.locator('tr', {hasText: 'a.js.map'}).filter({hasText: 'success'}).waitFor();
  expect(problems).toEqual([]);
});

test('rules are marked and exported where they are, also if the browser has misread the characters before them', async () => {
  // Each 茶 takes three bytes in UTF-8. An offset that counts bytes as characters is 8 too far
  // after the first comment and 20 after the second, so no single shift could put both p rules
  // right. The page has no b element, which makes that rule the one unused.
  const site = await workbench.openSite({
    'index.html': '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="a.css"><p>',
    'a.css': Buffer.from('/* 茶茶茶茶 */p{top:0}\n/* 茶茶茶茶茶茶 */b{top:0}\np{left:0}'),
  });
  const {page, problems, showView, runAction} = await workbench.open('rorezuvu_app', site);
  await showView('coverage');
  await runAction('coverage.toggle-recording');
  await page.locator('.coverage-results tr', {hasText: 'a.css'}).dblclick();
  await expect.poll(() => page.locator('.cm-coverageUnused').count()).toBe(1);
  await runAction('coverage.toggle-recording');
  const download = page.waitForEvent('download');
  await page.getByRole('button', {name: 'Export coverage'}).click();
  const [{text, ranges}] = JSON.parse(await readFile(await (await download).path(), 'utf8'));
  expect(ranges.map(({start, end}: {start: number; end: number}) => text.slice(start, end))).toEqual([
    'p{top:0}',
    'p{left:0}',
  ]);
  expect(problems).toEqual([]);
});

test('a page from the back/forward cache asks for a reload instead of showing the coverage of the page before', async () => {
  const site = await workbench.openSite({
    'index.html': '<!doctype html><title>First</title><script>function first() {}</script>',
    'second.html': '<!doctype html><title>Second</title><script>function second() {}</script>',
  });
  const {page, problems, showView, runAction} = await workbench.open('rorezuvu_app', site);
  await showView('coverage');
  await runAction('coverage.start-with-reload');
  const summary = page.locator('.coverage-toolbar-summary');
  // The summary tells the documents apart by size: function first() {} has 19 characters, function
  // second() {} has 20.
  await summary.getByText('19 B').first().waitFor();
  await site.evaluate("location.assign('second.html')");
  await summary.getByText('20 B').first().waitFor();
  await site.evaluate('history.back()');
  await page.getByText('served from the back/forward cache').waitFor();
  expect(await summary.textContent()).toBe('');
  expect(await page.getByRole('button', {name: 'Export coverage'}).isDisabled()).toBe(true);
  await page.locator('.bfcache-page').getByRole('button').click();
  await summary.getByText('19 B').first().waitFor();
  expect(problems).toEqual([]);
});

test("the bytes of a program's buffer are read and interpreted, in one tab for all its views", async () => {
  const program = 'globalThis.numbers = new Uint32Array(2000); numbers[500] = 123456; setInterval(() => {}, 1000);';
  const node = await workbench.startNode(program, {waits: false});
  const {page, problems} = await workbench.open('js_app', node, {panel: 'console'});
  await page.locator('#console-prompt .cm-content').click();
  await page.keyboard.insertText('({numbers, view: new DataView(numbers.buffer)})');
  await page.keyboard.press('Control+Enter');
  await page.locator('.console-user-command-result').getByRole('treeitem').click();
  // Both entries lead to the same buffer. If the second click opened another tab, the wait below
  // would fail, because Playwright accepts just one match there.
  for (const index of [0, 1]) {
    await page.getByLabel('Open in Memory inspector panel').nth(index).click();
    await page.getByRole('tab', {name: 'ArrayBuffer(8000)'}).waitFor();
  }
  // Element 500 of a Uint32Array starts at byte 500 * 4 = 2000, which is 0x7D0.
  await page.locator('rorezuvu-linear-memory-inspector-navigator input').fill('0x7D0');
  await page.keyboard.press('Enter');
  await page
    .locator('rorezuvu-linear-memory-inspector-interpreter')
    .getByText('123456', {exact: true})
    .first()
    .waitFor();
  expect(problems).toEqual([]);
});

test('a memory that has grown shows its new bytes, and a buffer that was given away shows none', async () => {
  const program = `globalThis.memory = new WebAssembly.Memory({initial: 1}); globalThis.buffer = new ArrayBuffer(64);
    setInterval(() => {}, 1000);`;
  const node = await workbench.startNode(program, {waits: false});
  const {page, problems} = await workbench.open('js_app', node, {panel: 'console'});
  await page.locator('#console-prompt .cm-content').click();
  await page.keyboard.insertText('({memory, buffer})');
  await page.keyboard.press('Control+Enter');
  await page.locator('.console-user-command-result').getByRole('treeitem').click();
  // The second button belongs to memory and the first to buffer, although the object names memory
  // first.
  await page.getByLabel('Open in Memory inspector panel').nth(1).click();
  await page.getByRole('tab', {name: 'Memory(1)'}).waitFor();
  const value = page.locator('rorezuvu-linear-memory-inspector-interpreter').getByText('77', {exact: true}).first();
  expect(await value.isVisible()).toBe(false);

  // Growing detaches the old memory.buffer, so the write needs a new view of the current one.
  await node.evaluate('memory.grow(2); new Uint8Array(memory.buffer)[0] = 77');
  const refresh = page.getByRole('button', {name: 'Refresh'});
  await refresh.click();
  await value.waitFor();
  await page.getByRole('tab', {name: 'Memory(3)'}).waitFor();
  // One page and two more make 3 * 65536 = 0x30000 bytes, so 0x2FFFF is the last address, and it
  // exists only after the growth.
  await page.locator('rorezuvu-linear-memory-inspector-navigator input').fill('0x2FFFF');
  await page.keyboard.press('Enter');
  await page
    .getByText(/^0002FF/)
    .first()
    .waitFor();

  await page.getByLabel('Open in Memory inspector panel').nth(0).click();
  await page.getByRole('tab', {name: 'ArrayBuffer(64)'}).waitFor();
  await page.getByText('00000000', {exact: true}).first().waitFor();
  // The transfer moves the bytes to the clone and leaves the original buffer detached, with a
  // length of 0.
  await node.evaluate('void structuredClone(buffer, {transfer: [buffer]})');
  await refresh.click();
  await page.getByText('The buffer has no bytes any more').waitFor();
  expect(problems).toEqual([]);
});
