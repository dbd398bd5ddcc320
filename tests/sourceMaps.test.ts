/*
 * Checks that what Node or a page reports about generated code appears at the authored lines its
 * source map names: in stacks, in copies of the Console, at a pause and in quick open. Each test
 * builds or bundles a program with a map, lets the workbench start or serve it, and then reads the
 * interface. Where Node runs the program, the test first waits for a sign that it has loaded.
 */
import {expect, test} from 'vitest';
import {bundle, shopSources} from '../frontend/testing/bundle.ts';
import {debuggerUser} from './helpers/debuggerUser.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test('a stack in the Console links to authored lines, and folds the frames of the ignore list away', async () => {
  const node = await workbench.startNode(await bundle(shopSources), {waits: false});
  const {page, problems, showView} = await workbench.open('js_app', node, {panel: 'console'});
  // The program starts on its own, so `checkOut` may not exist yet when the workbench opens.
  await expect.poll(() => node.evaluate('typeof checkOut')).toBe('function');
  await node.evaluate("try { checkOut([{name: 'debt', net: -1}]); } catch (error) { console.error(error); }");
  const links = () => page.locator('.formatted-stack-frame .rorezuvu-link:visible').allTextContents();
  // The column is cut off, so 'shop.ts:11:5' is compared as 'shop.ts:11'. The order of the frames
  // counts too.
  const linksAre = (...places: string[]) =>
    expect.poll(async () => (await links()).map(text => text.replace(/:\d+$/, ''))).toEqual(places);
  await linksAre('shop.ts:11', 'shop.ts:19', 'library.ts:3', 'shop.ts:18');

  await showView('blackbox');
  const addRule = page.getByRole('button', {name: "Add a regular expression rule for the script's URL"});
  await addRule.click();
  // It ends the edit and leaves the settings open.
  await page.keyboard.press('Escape');
  await addRule.click();
  // The bracket has no partner, which makes the expression invalid until Backspace leaves
  // 'library'.
  await page.keyboard.type('library(');
  await page.getByText('Rule must be a valid regular expression').waitFor();
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Enter');
  await page.getByRole('checkbox', {name: "Ignore scripts whose names match 'library'"}).waitFor();
  await page.keyboard.press('Escape');
  // The stack was printed before the rule existed, so a message already in the Console must be
  // folded too.
  await linksAre('shop.ts:11', 'shop.ts:19', 'shop.ts:18');
  await page.getByRole('button', {name: 'Show ignore-listed frames'}).click();
  await linksAre('shop.ts:11', 'shop.ts:19', 'library.ts:3', 'shop.ts:18');
  expect(problems).toEqual([]);
});

const lines = `${'\n'.repeat(10)}checkOut = () => { throw new Error('no price'); };\n\n`;
/** The code is in the first line, after which `emptyLines` follow. */
function compiledOnLoad(name: string, emptyLines: number) {
  // The first column belongs to line 11, column 1000 to line 13.
  const map = {version: 3, sources: [name], sourcesContent: [lines], names: [], mappings: 'AAUA,w+BAEA'};
  const mapLine = `//# ${'sourceMappingURL'}=data:application/json;base64,${btoa(JSON.stringify(map))}`;
  return {
    'main.js': `const {Module} = require('node:module');
const code = ${JSON.stringify(lines.trim() + '\n'.repeat(emptyLines) + mapLine)};
Module._extensions[require('node:path').extname('${name}')] = (module, file) => module._compile(code, file);
require('./${name}');
setInterval(() => {}, 1000);`,
    [name]: lines,
  };
}

test.each([
  ['before', 'shop.ts', await bundle(shopSources)],
  ['as Node loads it', 'shop.ts', compiledOnLoad('shop.ts', 20)],
  ['to fewer lines as Node loads it', 'shop.js', compiledOnLoad('shop.js', 1)],
])('a stack in which Node names authored lines links to them, if the code was compiled %s', async (...row) => {
  const [, name, program] = row;
  // With this option Node applies source maps itself, so the stack already names authored lines.
  const node = await workbench.startNode(program, {waits: false, args: ['--enable-source-maps']});
  const {page, problems} = await workbench.open('js_app', node, {panel: 'console'});
  await expect.poll(() => node.evaluate('typeof checkOut')).toBe('function');
  // The stack is logged as a string, so the links have to be made from its text.
  await node.evaluate("try { checkOut([{name: 'debt', net: -1}]); } catch (error) { console.log(error.stack); }");
  await page.locator('.formatted-stack-frame').getByText(`${name}:11:`).click();
  await page.getByText('Line 11, column').waitFor();
  expect(problems).toEqual([]);
});

test('a bundle whose own code and libraries alternate thousands of times leaves Node connected', async () => {
  // `ignoreList` holds indexes into `sources`, so 1 stands for `library.ts`.
  const sourceMap = {version: 3, sources: ['shop.ts', 'library.ts'], ignoreList: [1], names: [], mappings: ''};
  // Each pair steps one column on to `library.ts`, then one more back to `shop.ts`, giving 4,000
  // ignored stretches of one column each. The last segment, at column 8000, belongs to `shop.ts`
  // and covers the `console.log` after the semicolons, hence 'shop.ts:1' below.
  sourceMap.mappings = `AAAA${',CCAA,CDAA'.repeat(4000)}`;
  const url = `data:application/json;base64,${btoa(JSON.stringify(sourceMap))}`;
  const program = `${';'.repeat(8000)} console.log('started'); setInterval(() => {}, 1000);\n//# sourceMappingURL=${url}`;
  const node = await workbench.startNode(program, {waits: false});
  const {page} = await workbench.open('js_app', node, {panel: 'console'});
  await page.getByText('shop.ts:1').waitFor();
  // An answer to a new expression shows that Node is still connected.
  await page.keyboard.type('6 * 7');
  await page.keyboard.press('Enter');
  await page.locator('.console-message-wrapper', {hasText: '42'}).waitFor();
});

test('a copy of the Console names authored lines and has the elements of the page, also for rows out of view', async () => {
  const target = await workbench.openSite({
    'index.html': '<b id="total">12</b><script src="bundle.js"></script>',
    'bundle.js': `function log() {
  for (let i = 0; i < 400; i++) console.log('row', i, total);
}
//# sourceMappingURL=bundle.js.map`,
    'bundle.js.map': JSON.stringify({version: 3, sources: ['shop.ts'], names: [], mappings: ';AAIA'}),
  });
  const {page} = await workbench.open('rorezuvu_app', target, {panel: 'console'});
  await target.evaluate('log()');
  // The space after the number keeps 'row 3 ' from matching row 39 or row 399.
  const row = (number: number) => page.locator('.console-message-wrapper', {hasText: `row ${number} `});
  await row(399).getByText('shop.ts:5').waitFor();
  const expected = Array.from({length: 400}, (_, index) => `shop.ts:5 row ${index} <b id="total">12</b>`);
  const copied = async () => {
    const text = await page.evaluate(() => navigator.clipboard.readText());
    // Zero-width spaces are taken out, as they would make lines differ that look the same.
    return text.replaceAll('\u200b', '').split('\n');
  };

  await row(399).click({button: 'right'});
  await page.getByText('Copy console').click();
  await expect.poll(copied).toEqual(expected);

  // The clipboard is emptied so that the first copy cannot pass for the second.
  await page.evaluate(() => navigator.clipboard.writeText(''));
  await page.locator('#console-messages').hover();
  await page.mouse.wheel(0, -100_000);
  const startOf = (number: number) => row(number).locator('.console-message-text');
  // The selection starts in row 0 and must last while that row scrolls far out of view.
  await startOf(0).dblclick({position: {x: 1, y: 5}});
  await page.mouse.wheel(0, 100_000);
  await startOf(399).click({modifiers: ['Shift'], position: {x: 1, y: 5}});
  await page.keyboard.press('Control+c');
  // The first and last rows may be selected only in part, so just the 398 between them are
  // compared.
  await expect.poll(async () => (await copied()).slice(1, -1)).toEqual(expected.slice(1, -1));
});

test('a pause stands at its line in an authored file with unsaved lines, also after a reload', async () => {
  const site = await workbench.openSite({
    'index.html': '<script src="bundle.js"></script>',
    ...(await bundle(shopSources)),
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'sources'});
  const user = debuggerUser(page);
  await user.open('shop.ts');
  await user.clickGutter('const gross');
  await user.sees(page.locator('.breakpoint-item')).toEqual([expect.stringContaining('const gross')]);
  await user.line('import').click();
  // The new lines exist only in the editor; the running script and its map know nothing of them,
  // so line numbers alone no longer lead to the right place.
  await page.keyboard.insertText('\n\n\n');
  await page.getByRole('tab', {name: 'shop.ts*'}).waitFor();
  // The timer lets `evaluate` return before the pause; a direct call would stop at the breakpoint
  // with the evaluation unfinished.
  await site.evaluate("void setTimeout(() => checkOut([{name: 'tea', net: 2}]))");
  await user.standsAt(/const gross/);
  await page.keyboard.press('F8');
  await user.runs();
  await page.keyboard.press('F5');
  // The test does not call `checkOut` again, so this pause has to come from what runs after the
  // reload.
  await user.standsAt(/const gross/);
  await user.inlineValues('function priceOf').toContain('factor = 2');
  expect(problems).toEqual([]);
});

test('quick open prefers an authored file to what development tools have generated from it', async () => {
  const script = (sources: string[]) => {
    // The content of each source is its own path, so the text in the editor tells which file was
    // opened.
    const map = {version: 3, sources, sourcesContent: sources, names: [], mappings: 'AAAA'};
    return `0;\n//# ${'sourceMappingURL'}=data:application/json;base64,${btoa(JSON.stringify(map))}`;
  };
  // The second `home.ts` and 'src/page.css (css module)' compete for the names typed below, but
  // their contents lack 'src/app/home/'.
  const target = await workbench.openSite({
    'index.html': '<script src="main.js"></script><script src="@parts/component.js"></script>',
    'main.js': script(['src/app/home/home.ts', 'src/app/home/page.css', 'src/page.css (css module)']),
    '@parts/component.js': script(['home.ts']),
  });
  const {page} = await workbench.open('rorezuvu_app', target, {panel: 'sources'});
  for (const name of ['home.ts', 'page.css']) {
    await debuggerUser(page).open(name);
    await page.locator('.cm-line', {hasText: `src/app/home/${name}`}).waitFor();
  }
});
