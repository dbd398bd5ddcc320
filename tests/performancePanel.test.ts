/*
 * Works the performance views of the workbench through a real browser, with test sites, Node
 * processes and an app that can't record as their targets. One workbench, started before the tests
 * are registered, serves them all. A recording wraps some work of the target, entries are then
 * found as points on the drawn chart, and a saved trace goes back in through loading. A tiny
 * profile made by hand replaces the recording where only loading matters.
 */
import {readFile} from 'node:fs/promises';
import {gzipSync} from 'node:zlib';
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {connectApp} from './helpers/peers.ts';
import {button, find, load, OPTIONS, record, untilDrawn} from './helpers/performancePanel.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/** Counts instead of watching the clock, which goes on while a busy machine lets nothing run that could be sampled. */
const WORK = 'for (let i = 0; i < 3e8; i++);';

/** A profile in which `name` runs for a tenth of a second. */
const profileOf = (name: string): string =>
  JSON.stringify({
    nodes: ['(root)', name].map((functionName, index) => ({
      id: index + 1,
      callFrame: {functionName, scriptId: '0', url: '', lineNumber: 0, columnNumber: 0},
      children: index ? [] : [2],
    })),
    startTime: 1000,
    endTime: 101_000,
    samples: [2, 2],
    timeDeltas: [0, 100_000],
  });

async function save(page: Page): Promise<Buffer> {
  await button(page, 'Save profile…').click();
  // The wait for the download comes first in the list, so it is already listening when the click
  // starts the download. Added after the click, it could miss the event and hang.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByText('Save trace', {exact: true}).click(),
  ]);
  // The path is given out only when the download has finished, so the file is read whole.
  return await readFile(await download.path());
}

test('a slow function of a real page is found, and what was done to it survives saving, loading and switching', async () => {
  const site = await workbench.openSite('busy');
  const {page, problems, runAction} = await workbench.open('rorezuvu_app', site, OPTIONS);
  await record(page, () => site.evaluate('doEverything()'));

  // The chart gives a pair of coordinates instead of an element. Both the right click and the
  // double click use it, so hiding the children must leave the entry itself where it was.
  const point = await find(page, 'longNamedFunction');
  await page.mouse.click(...point, {button: 'right'});
  await page.getByText('Hide children').click();
  await page.mouse.dblclick(...point);
  const label = page.locator('rorezuvu-entry-label-overlay .input-field');
  await label.fill('too');
  // The same keys are pressed again below, when the chart has the focus. Here they go to the label
  // field and must leave its text alone: "too" and " slow" have to end up as "too slow".
  await page.keyboard.press('Alt+ArrowRight');
  await page.keyboard.type(' slow');
  await page.keyboard.press('Enter');
  // Enter gives the focus back to the chart. Without this wait the next keys could still land in
  // the label field and no time range would be made.
  await page.locator('.flame-chart-main-pane :focus').first().waitFor();
  await page.keyboard.press('Alt+ArrowRight');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.type('here');
  await page.keyboard.press('Enter');

  const file = await save(page);
  const {modifications} = JSON.parse(file.toString()).metadata;
  // Positions and entries differ from one recording to the next, so only the texts are compared.
  // The arrays must still have exactly one element each.
  expect(modifications.annotations).toMatchObject({
    entryLabels: [{label: 'too slow'}],
    labelledTimeRanges: [{label: 'here'}],
  });
  expect(modifications.entriesModifications.hiddenEntries).not.toEqual([]);

  // The saved file was plain JSON, as the parsing above shows. Packing it here tests that loading
  // takes compressed traces too.
  await load(page, gzipSync(file));
  await expect.poll(() => label.textContent()).toBe('too slow');
  // This profile carries no modifications, so a label that still showed would have leaked from the
  // recording before it.
  await load(page, Buffer.from(profileOf('other')));
  expect(await label.count()).toBe(0);
  await runAction('timeline.previous-recording');
  await expect.poll(() => label.textContent()).toBe('too slow');
  // Saved once more after loading and switching, the modifications must equal the first ones in
  // full, not just in their texts.
  expect(JSON.parse((await save(page)).toString()).metadata.modifications).toEqual(modifications);
  expect(problems).toEqual([]);
});

test('live metrics lead to the elements, with neither a label nor a gap for those that the page has removed', async () => {
  const site = await workbench.openSite({
    'index.html': `<h1 id="title" style="position: fixed; bottom: 0">Title</h1>
<div id="space"></div><p id="one">1</p><p id="two">2</p>`,
  });
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, OPTIONS);
  // The empty block grows from 0 to 50 pixels and pushes both paragraphs down, which makes one
  // shift with two elements. The title has a fixed position and doesn't move, so it appears only
  // as the LCP element.
  await site.evaluate("space.style.height = '50px'");
  await page.getByRole('button', {name: '1 shift'}).click();
  const shown = () => page.locator('.extra-info:not([hidden]) b, .node-link').allTextContents();
  // Counts the rows themselves, since a row whose link has gone would leave a gap that the texts
  // can't reveal.
  const lines = () => page.locator('.log-nodes > div').filter({visible: true}).count();
  await expect.poll(shown).toEqual(['LCP element', 'h1#title', 'Worst cluster', 'p#one', 'p#two']);
  expect(await lines()).toBe(2);

  // The elements are removed while another view is shown, so the metrics have to notice it when
  // they come back.
  await showView('console');
  await site.evaluate('title.remove(), two.remove()');
  // As during a page audit, which replaces the mirror of the document.
  await page.evaluate(`(async dom => {
    await dom.suspendModel();
    await dom.resumeModel();
  })(Main.Main.registriesForTest().targets.rootTarget().models().get('DOMModel'))`);
  await showView('timeline');
  await expect.poll(shown).toEqual(['Worst cluster', 'p#one']);
  expect(await lines()).toBe(1);

  await site.evaluate('space.append(one)');
  // This is a picture of the inspected site, not of the inspector: hovering over the link must
  // highlight the element there.
  const picture = async () => JSON.stringify(await site.send('Page.captureScreenshot'));
  const plain = await picture();
  await page.getByText('p#one').hover();
  await expect.poll(async () => (await picture()) !== plain).toBe(true);
  await page.getByText('p#one').click();
  await page.locator('.elements-disclosure li.selected').getByText('one').waitFor();
  expect(problems).toEqual([]);
});

test('a recording of one build, loaded beside another, shows its own functions', async () => {
  // Both builds serve a script and a map under the same file names, and differ only in the
  // function's name. A lookup by file name alone would therefore give the loaded trace the names
  // of the wrong build.
  const build = (name: string) => ({
    'index.html': '<script src="app.js"></script>',
    'app.js': `function ${name}() { ${WORK} }\n//# ${'sourceMappingURL'}=app.js.map`,
    'app.js.map': JSON.stringify({
      version: 3,
      sources: ['app.ts'],
      names: [`${name}Original`],
      mappings: 'AAAA,SAASA',
    }),
  });
  const before = await workbench.openSite(build('sortItems'));
  const {page} = await workbench.open('rorezuvu_app', before, OPTIONS);
  // The timer makes the function run in a task of its own, and the promise is fulfilled only after
  // it has returned.
  await record(page, () => before.evaluate('new Promise(done => setTimeout(() => done(sortItems())))'));
  const file = await save(page);

  const {page: other} = await workbench.open('rorezuvu_app', await workbench.openSite(build('groupRows')), OPTIONS);
  await load(other, file);
  await other.getByRole('tab', {name: 'Bottom-up'}).click();
  const names = other.locator('.timeline-tree-view .activity-name');
  await names.getByText('sortItems', {exact: true}).waitFor();
  expect(await names.filter({hasText: /groupRows|ignore list/}).count()).toBe(0);
});

test('js_app profiles a Node process, and leads to its original files', async () => {
  // The leading semicolon skips the first line of the generated code, which is empty because the
  // template below begins with a line break.
  const map = {version: 3, sources: ['app.ts'], sourcesContent: ['const crunch = 1;'], names: [], mappings: ';AAAA'};
  const source = `
    globalThis.crunch = function crunch() { ${WORK} };
    setInterval(() => {}, 1000);
    //# ${'sourceMappingURL'}=data:application/json;base64,${btoa(JSON.stringify(map))}`;
  const node = await workbench.startNode(source, {waits: false});
  const {page, problems} = await workbench.open('js_app', node, OPTIONS);
  await record(page, () => node.evaluate('crunch()'));
  await page.mouse.move(...(await find(page, 'crunch')));
  await page.locator('.timeline-flamechart-popover', {hasText: 'crunch'}).waitFor();
  await page.getByRole('tab', {name: 'Bottom-up'}).click();
  await page
    .locator('.timeline-tree-view tr', {hasText: 'crunch'})
    .getByRole('link', {name: 'app.ts'})
    .first()
    .waitFor();
  expect(problems).toEqual([]);
});

test('a recording that starts lets the user go on typing in the Console', async () => {
  const node = await workbench.startNode('setInterval(() => {}, 1000)', {waits: false});
  const {page, runAction} = await workbench.open('js_app', node, OPTIONS);
  await page.keyboard.press('Escape');
  const prompt = page.locator('#console-prompt .cm-content');
  await prompt.click();
  // Started as an action and not by a click, so the test itself doesn't take the focus from the
  // prompt.
  await runAction('timeline.toggle-recording');
  await page.getByText('Profiling…').waitFor();
  await page.keyboard.type('run()');
  expect(await prompt.textContent()).toContain('run()');
});

test('a recording ends by itself when its process does, and keeps what a crashed page has done', async () => {
  const node = await workbench.startNode('setInterval(() => {}, 1000)', {waits: false});
  const {page} = await workbench.open('js_app', node, OPTIONS);
  await button(page, 'Record').click();
  await page.getByText('Profiling…').waitFor();
  await node.stop();
  await page.getByText('The connection ended before the whole trace had arrived.').waitFor();

  const site = await workbench.openSite('busy');
  const {page: other} = await workbench.open('rorezuvu_app', site, OPTIONS);
  await button(other, 'Record').click();
  await other.getByText('Profiling…').waitFor();
  await site.evaluate('doEverything()');
  // A crashing page may never answer the command, so its answer is not awaited and a failure is
  // swallowed.
  await untilDrawn(other, async () => void site.send('Page.crash', {}).catch(() => {}));
  await other.keyboard.press('Escape');
  // The last moments before a crash can be missing.
  await find(other, 'Task');
});

test('with an app that can’t record, rn_keldra says so, loads files, and goes on showing its messages', async () => {
  const app = await connectApp(workbench.program, 'shop');
  const {page, problems, showView} = await workbench.open('rn_keldra', '/cdp/shop', OPTIONS);
  await button(page, 'Record').click();
  await page.getByText('Recording failed').waitFor();
  await page.keyboard.press('Escape');
  await page.locator('.timeline-status-dialog').waitFor({state: 'detached'});
  // Escape also opens the drawer, as the Console test uses it. While the dialog is open it must
  // close that and nothing else.
  expect(await page.getByRole('button', {name: 'Close drawer'}).isVisible()).toBe(false);
  await load(page, Buffer.from(profileOf('render')));
  await find(page, 'render');

  await showView('console');
  app.log('still here');
  await page.locator('.console-message-text', {hasText: 'still here'}).waitFor();
  expect(problems).toEqual([]);
});

test('the address can name a trace to load', async () => {
  // The name shows whether the address is decoded once too often. Encoding turns "100%41" into
  // "100%2541"; decoded once, that is "100%41" again, but decoded twice it would be "100A".
  const loadTimelineFromURL = `data:application/json,${encodeURIComponent(profileOf('100%41'))}`;
  const {page, problems} = await workbench.open('rn_keldra', '/cdp/welcome', {
    ...OPTIONS,
    query: {loadTimelineFromURL},
  });
  await page.locator('.flame-chart-canvas:visible').first().waitFor();
  await find(page, '100%41');
  expect(problems).toEqual([]);
});
