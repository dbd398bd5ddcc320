/*
 * Drives the inspector in a real browser and checks its Sources panel, from browsing and quick
 * open to live edits, snippets, overrides and text that outlives reloads. Here page is the
 * inspector, while site or node is the target it inspects, so evaluating in the target shows
 * whether an action has really arrived there. The helpers read one piece of the panel's state or
 * make one gesture. State that follows with a delay is polled, and every test ends by expecting an
 * empty list of problems.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {record} from './helpers/performancePanel.ts';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

const editor = (page: Page) => page.locator('#sources-panel-sources-view .cm-content');
/**
 * CodeMirror draws just the lines near the viewport, so a long file gives a part of its text;
 * compare whole texts for short files alone.
 */
const text = async (page: Page) => (await editor(page).locator('.cm-line').allTextContents()).join('\n');
const tabs = (page: Page) => page.locator('#sources-panel-sources-view').getByRole('tab').allTextContents();
const position = (page: Page) =>
  page
    .locator('.sources-toolbar')
    .getByText(/^Line \d/)
    .textContent();
/**
 * A string matches any part of the accessible name, and the comma marks the end of the title. The
 * name js therefore fits the folder js, but app.js as well; the first match is the folder, because
 * the tree lists folders before files.
 */
const row = (page: Page, name: string) => page.getByRole('treeitem', {name: `${name},`}).first();
const rows = (page: Page) => page.locator('.navigator-tree .tree-element-title:visible').allTextContents();
const renameField = (page: Page) => page.locator('.navigator-tree .tree-element-title:focus');

/** A page that starts on the Sources panel would pause its target. */
async function openSources(name: string, target: {address: string} | string) {
  const opened = await workbench.open(name, target);
  await opened.showView('sources');
  return opened;
}

async function choose(page: Page, name: string, item: string): Promise<void> {
  await row(page, name).click({button: 'right'});
  await page.getByRole('menuitem', {name: item}).click();
}

/**
 * The query is a file name, optionally with :line:column, or starts with a colon for a place or an
 * @ for a symbol in the open file. Enter takes whatever is selected, so the expected item must be
 * selected first; a faster Enter could open an entry of the unfiltered list.
 */
async function quickOpen(page: Page, query: string, expected: string): Promise<void> {
  await page.keyboard.press('Control+P');
  await page.locator('.filtered-list-widget').waitFor();
  await page.keyboard.insertText(query);
  await page.locator('.filtered-list-widget-item-wrapper.selected', {hasText: expected}).waitFor();
  await page.keyboard.press('Enter');
}

/**
 * The text arrives as one input instead of key by key, so a single Control+Z brings back what
 * stood there before; tests below rely on that. The click comes first because Control+A acts on
 * whatever has the focus.
 */
async function replaceText(page: Page, text: string): Promise<void> {
  await editor(page).click();
  await page.keyboard.press('Control+A');
  await page.keyboard.insertText(text);
}

test("a page's files are browsed, opened by name, line and symbol, and come back after reloads", async () => {
  const site = await workbench.openSite('sources');
  const {page, problems} = await openSources('rorezuvu_app', site);
  const host = new URL(site.origin).host;
  await expect.poll(() => rows(page)).toEqual(['top', host, 'css', 'js', '(index)', 'frame.html', 'worker.js']);
  await row(page, 'js').dblclick();
  await row(page, 'lib/deep').dblclick();
  await row(page, 'helper.js').click();
  await expect.poll(() => text(page)).toContain('const shout');

  await quickOpen(page, 'index', '(index)');
  await expect.poll(() => text(page)).toContain('<!doctype html>');
  await page.keyboard.press('Alt+W');
  await quickOpen(page, 'app:4:3', 'app.js:4:3');
  await expect.poll(() => position(page)).toBe('Line 4, column 3');
  await page.locator('.cm-messageIcon-error').hover();
  await page.locator('.text-editor-row-message', {hasText: 'something went wrong'}).waitFor();
  await quickOpen(page, '@add', 'add(step)');
  await expect.poll(() => position(page)).toBe('Line 8, column 3');
  await quickOpen(page, ':11', 'Go to line 11');
  await expect.poll(() => position(page)).toBe('Line 11, column 1');
  await page.keyboard.press('Alt+Minus');
  await expect.poll(() => position(page)).toBe('Line 8, column 3');

  await site.evaluate('globalThis.isOld = true; location.reload()');
  // The mark belongs to the old document's global object, so it is undefined once the new one
  // runs. An evaluation can fail while the page changes; the catch then gives true, which counts
  // as still old and keeps the poll going.
  await expect.poll(() => site.evaluate('globalThis.isOld').catch(() => true)).toBeUndefined();
  await expect.poll(() => position(page)).toBe('Line 8, column 3');
  // So far the inspected page was reloaded. This reloads the inspector, which must restore its
  // tabs and the caret from what it has stored.
  await page.reload();
  await expect.poll(() => tabs(page)).toEqual(['helper.js', 'app.js']);
  await expect.poll(() => position(page)).toBe('Line 8, column 3');
  await quickOpen(page, 'app:0', 'app.js:0');
  await expect.poll(() => position(page)).toBe('Line 1, column 1');
  await page.keyboard.press('Alt+W');
  await expect.poll(() => tabs(page)).toEqual(['helper.js']);
  expect(problems).toEqual([]);
});

test('names with blanks and Chinese characters are found by quick open and by a search in their folder', async () => {
  const site = await workbench.openSite({
    'index.html':
      '<meta charset="utf-8"><script src="my files/中文/问候 语.js"></script><script src="other.js"></script>',
    [encodeURI('my files/中文/问候 语.js')]: '\nvar needle = 1;',
    'other.js': 'var needle = 2;',
  });
  const {page, problems} = await openSources('rorezuvu_app', site);
  await choose(page, 'my files/中文', 'Search in folder');
  // End puts the caret behind what the search field already holds, so the folder's filter stays
  // and the word is added to it. The newline starts the search.
  await page.locator('input:focus').press('End');
  await page.keyboard.type('needle\n');
  await page.getByText('Found 1 matching line in 1 file.', {exact: true}).waitFor();
  await page.locator('.search-match').click();
  await expect.poll(() => tabs(page)).toEqual(['问候 语.js']);
  await page.locator('.sources-toolbar', {hasText: '6 characters selected'}).waitFor();
  await quickOpen(page, '问候 语:1', '问候 语.js');
  await expect.poll(() => position(page)).toBe('Line 1, column 1');
  expect(problems).toEqual([]);
});

test('a search result from before a reload opens the text that the page runs now', async () => {
  const site = await workbench.openSite({
    'index.html': '<script src="js/main.js"></script>',
    'js/main.js': 'var needle = 1;',
  });
  const {page, problems} = await openSources('rorezuvu_app', site);
  await choose(page, 'js', 'Search in folder');
  await page.locator('input:focus').press('End');
  await page.keyboard.type('var needle\n');
  await page.locator('.search-match').waitFor();
  // The file has to change before the reload is sent, or the page could fetch the old text. The
  // match listed earlier stays and now refers to a text that the page no longer runs.
  site.setFile('js/main.js', 'var needle = 2;');
  await site.send('Page.reload');
  await expect.poll(() => site.evaluate('needle').catch(() => null)).toBe(2);
  await page.locator('.search-match').click();
  await expect.poll(() => text(page)).toBe('var needle = 2;');
  expect(problems).toEqual([]);
});

test('a style sheet is edited by keys, completion and the colour picker, and the page follows', async () => {
  const site = await workbench.openSite('sources');
  const {page, problems} = await openSources('rorezuvu_app', site);
  const style = (name: string) => site.evaluate(`getComputedStyle(document.querySelector('p')).${name}`);
  // Alt+PageUp acts on the number at the caret, so the column must be exact and the caret must
  // have arrived before the key is pressed.
  await quickOpen(page, 'site.css:3:17', 'site.css');
  await expect.poll(() => position(page)).toBe('Line 3, column 17');
  await page.keyboard.press('Alt+PageUp');
  await expect.poll(() => style('marginLeft')).toBe('11.5px');

  await page.keyboard.press('End');
  await page.keyboard.type(' display: inline-bl');
  await page.getByRole('option', {name: 'inline-block'}).click();
  await expect.poll(() => text(page)).toContain('display: inline-block');
  await page.keyboard.type(';');

  await editor(page).locator('.color-swatch').click();
  // A click in the picker changes the page at once, without a confirmation, and Escape takes the
  // change back: red, another colour, red again.
  await page.locator('.cm-tooltip-swatchEdit').click({position: {x: 60, y: 60}});
  await expect.poll(() => style('color')).not.toBe('rgb(255, 0, 0)');
  await page.keyboard.press('Escape');
  await expect.poll(() => style('color')).toBe('rgb(255, 0, 0)');

  await editor(page).getByTitle('Open cubic bezier editor').click();
  // The popup must hold the focus first; the click into the editor then takes it away, and with it
  // the popup has to go.
  await page.locator('.cm-tooltip-swatchEdit:focus-within').waitFor();
  await editor(page).click({position: {x: 500, y: 5}});
  await page.locator('.cm-tooltip-swatchEdit').waitFor({state: 'detached'});
  expect(problems).toEqual([]);
});

test('recorded coverage marks the lines of a pretty-printed script', async () => {
  // One line of 759 characters: 59 for the two functions and the first call, then 100 calls of 7
  // each. The editor shows it pretty-printed, so coverage that is measured in the served text has
  // to be carried over to other lines.
  const script = `function used(){return 1}function unused(){return 2}used();${'used();'.repeat(100)}`;
  const site = await workbench.openSite({'index.html': '<script src="min.js"></script>', 'min.js': script});
  const {page, problems, runAction} = await openSources('rorezuvu_app', site);
  await row(page, 'min.js').click();
  await page.getByText('Coverage: n/a').click();
  await page.getByText('No coverage data').waitFor();
  await runAction('coverage.start-with-reload');
  await page.getByText(/^Coverage: [\d.]+%$/).waitFor();
  const unused = page.locator('.cm-coverageUnused');
  await unused.first().waitFor();
  // Formatted, the unused function takes three lines: its head, return 2 and the closing brace.
  // The second mark must therefore be level with return 2, to within 4 pixels.
  const [mark, line] = [await unused.nth(1).boundingBox(), await editor(page).getByText('return 2').boundingBox()];
  expect(Math.abs(mark!.y - line!.y)).toBeLessThan(4);
  expect(problems).toEqual([]);
});

test('a snippet is written, formatted and run in a Node process; saved and unsaved text outlive a reload', async () => {
  const node = await workbench.startNode('setInterval(() => {}, 1000);', {waits: false});
  const {page, problems} = await openSources('js_app', node);
  const questions: string[] = [];
  // Playwright dismisses dialogs by itself until there is a listener; from then on the listener
  // must answer, or the page hangs. The recorded types show later that the reload asked nothing
  // and that closing the tab asked once.
  page.on('dialog', dialog => {
    questions.push(dialog.type());
    void dialog.dismiss();
  });
  await page.getByRole('tab', {name: 'Snippets'}).click();
  await page.getByRole('button', {name: 'New snippet'}).click();
  await renameField(page).press('Escape');
  await page.getByText('No snippets saved').waitFor();

  await page.getByRole('button', {name: 'New snippet'}).click();
  await renameField(page).waitFor();
  await page.keyboard.insertText('我的 answer');
  await page.keyboard.press('Enter');
  // Inserted text goes to the focused element, so the code has to wait until Enter has moved the
  // focus from the name to the editor.
  await page.locator('.cm-content:focus').waitFor();
  await page.keyboard.insertText('globalThis.answer=6*7');
  await page.getByRole('button', {name: 'Format 我的 answer'}).click();
  await expect.poll(() => text(page)).toBe('globalThis.answer = 6 * 7\n');
  // Formatting does not save. A star stands for unsaved text, behind the name in the tab and
  // before it in the tree; running the snippet saves it and removes the star.
  expect([await tabs(page), await rows(page)]).toEqual([['我的 answer*'], ['*我的 answer']]);
  await page.getByRole('button', {name: 'Run snippet'}).click();
  await expect.poll(() => node.evaluate('globalThis.answer')).toBe(42);
  await expect.poll(() => tabs(page)).toEqual(['我的 answer']);

  await replaceText(page, 'globalThis.answer = 43');
  await page.reload();
  await started(page);
  await expect.poll(() => text(page)).toBe('globalThis.answer = 43');
  expect([await tabs(page), questions]).toEqual([['我的 answer*'], []]);

  await page.keyboard.press('Alt+W');
  await expect.poll(() => questions).toEqual(['confirm']);
  expect(await tabs(page)).toEqual(['我的 answer*']);
  // Two listeners would both answer the same dialog, and the second answer would fail, so the
  // dismissing one is removed before the accepting one is added.
  page.removeAllListeners('dialog');
  page.on('dialog', dialog => void dialog.accept());
  await page.keyboard.press('Alt+W');
  await expect.poll(() => tabs(page)).toEqual([]);
  await page.reload();
  await row(page, '我的 answer').click();
  await expect.poll(() => text(page)).toBe('globalThis.answer = 6 * 7\n');
  expect(problems).toEqual([]);
});

test('the unsaved text of a script outlives a reload of the page and of the inspector, while that of a style sheet goes', async () => {
  const site = await workbench.openSite({
    'index.html': `<link rel="stylesheet" href="look.css">${'<script src="shop.js"></script>'.repeat(2)}`,
    'look.css': 'p { top: 0 }',
    'shop.js': 'total = 3;',
  });
  const {page, problems} = await openSources('rorezuvu_app', site);
  for (const name of ['look.css', 'shop.js']) {
    await row(page, name).click();
    await expect.poll(() => text(page)).toContain(name === 'look.css' ? 'top' : 'total');
    await replaceText(page, `total = 3; edited ${name}`);
    await expect.poll(() => tabs(page)).toContain(`${name}*`);
  }
  // With total set to 0, a 3 can only come from the script of the reloaded page. The second round
  // shows that restored text is kept once more. The restored text has 25 characters, so the caret
  // behind it is at column 26; the sheet has lost its star together with its edit.
  for (const _ of [1, 2]) {
    await site.evaluate('total = 0');
    await page.keyboard.press('F5');
    await expect.poll(() => site.evaluate('total').catch(() => 0)).toBe(3);
    await expect.poll(() => tabs(page)).toEqual(['look.css', 'shop.js*']);
    await expect.poll(() => position(page)).toBe('Line 1, column 26');
  }
  expect(await text(page)).toBe('total = 3; edited shop.js');
  await editor(page).click();
  // The undo history has outlived the reloads as well. Behind the ten characters of the served
  // script the caret is at column 11, and the star goes because nothing differs any more.
  await page.keyboard.press('Control+Z');
  await expect.poll(() => text(page)).toBe('total = 3;');
  await expect.poll(() => position(page)).toBe('Line 1, column 11');
  await expect.poll(() => tabs(page)).toEqual(['look.css', 'shop.js']);
  await page.keyboard.press('Control+Y');
  await expect.poll(() => position(page)).toBe('Line 1, column 26');
  // Now the inspector itself is reloaded, twice for the same reason. Even then Control+Z leads
  // back to the served script, and that state, without a star, is what the next reload restores.
  for (const _ of [1, 2]) {
    await page.reload();
    await started(page);
    await expect.poll(() => tabs(page)).toEqual(['look.css', 'shop.js*']);
    await expect.poll(() => text(page)).toBe('total = 3; edited shop.js');
  }
  await editor(page).click();
  await page.keyboard.press('Control+Z');
  await expect.poll(() => text(page)).toBe('total = 3;');
  await page.reload();
  await started(page);
  await expect.poll(() => text(page)).toBe('total = 3;');
  await expect.poll(() => tabs(page)).toEqual(['look.css', 'shop.js']);
  expect(problems).toEqual([]);
});

test('after a new version of a script, what was typed before comes back by an undo only', async () => {
  const site = await workbench.openSite({'index.html': '<script src="shop.js"></script>', 'shop.js': 'total = 3;'});
  const {page, problems} = await openSources('rorezuvu_app', site);
  await row(page, 'shop.js').click();
  await expect.poll(() => text(page)).toBe('total = 3;');
  await replaceText(page, 'total = 3; // mine');
  await expect.poll(() => tabs(page)).toEqual(['shop.js*']);
  // In the first round the file turns to 4: the new version replaces the typed text and the tab
  // has no star. Control+Z puts the comment onto it, giving total = 4; // mine, and Control+Y
  // removes it for a clean start of the next round. That round returns to 3, the version the
  // comment was typed into, and still the comment must not come back unasked.
  for (const total of [4, 3]) {
    site.setFile('shop.js', `total = ${total};`);
    await page.keyboard.press('F5');
    await expect.poll(() => site.evaluate('total').catch(() => 0)).toBe(total);
    await expect.poll(() => text(page)).toBe(`total = ${total};`);
    expect(await tabs(page)).toEqual(['shop.js']);
    await editor(page).click();
    await page.keyboard.press('Control+Z');
    await expect.poll(() => text(page)).toBe(`total = ${total}; // mine`);
    await page.keyboard.press('Control+Y');
    await expect.poll(() => tabs(page)).toEqual(['shop.js']);
  }
  expect(problems).toEqual([]);
});

test('unsaved text outlives a recording, after which the debugger reports also the old version of the script', async () => {
  // Three evaluated scripts, shop0.js to shop2.js, name the same source shop.ts, with the contents
  // version 2, version 1 and version 2. The global array keeps their functions reachable, so the
  // engine cannot discard the scripts. String.raw leaves each \n as two characters, to be read as
  // an escape inside the served string; encoding the map removes its blanks, which a source map
  // comment cannot hold.
  const site = await workbench.openSite({
    'index.html': '<script src="versions.js"></script>',
    'versions.js': String.raw`
      versions = [2, 1, 2].map((version, index) => {
        const map = {version: 3, sources: ['shop.ts'], sourcesContent: ['version ' + version], mappings: 'AAAA'};
        const url = 'data:application/json,' + encodeURIComponent(JSON.stringify(map));
        return eval('() => 0\n//# sourceURL=shop' + index + '.js\n//# sourceMappingURL=' + url);
      });`,
  });
  const {page, problems, showView} = await openSources('rorezuvu_app', site);
  await quickOpen(page, 'shop.ts', 'shop.ts');
  await expect.poll(() => text(page)).toBe('version 2');
  await replaceText(page, 'edited');
  await showView('timeline');
  await record(page, () => site.evaluate('1'));
  await showView('sources');
  // Whichever version of shop.ts is reported after the recording, there must still be one tab,
  // with its star and the edited text.
  await expect.poll(() => tabs(page)).toEqual(['shop.ts*']);
  expect(await text(page)).toBe('edited');
  expect(problems).toEqual([]);
});

test('content and headers are overridden, starting from the Network panel; clearing keeps the files', async () => {
  const site = await workbench.openSite({
    'index.html': '<script src="js/app.js"></script>',
    'js/app.js': "var greeting = 'from the server';",
  });
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  // The variable is emptied before the reload, so the old page's greeting cannot pass for the new
  // one. Below, the function itself is polled: every attempt loads the page again, until a changed
  // override has taken effect.
  const reloaded = async () => {
    await site.evaluate('greeting = undefined; location.reload()');
    await expect.poll(() => site.evaluate('globalThis.greeting').catch(() => undefined)).toBeDefined();
    return site.evaluate('greeting');
  };
  const override = async (item: string) => {
    await page.locator('td.name-column', {hasText: 'app.js'}).first().click({button: 'right'});
    await page.getByRole('menuitem', {name: item}).click();
  };
  // Reloads until the table has more than one request, as the page may have loaded its script
  // before the panel was listening.
  await expect.poll(async () => (await reloaded()) && page.locator('td.name-column').count()).toBeGreaterThan(1);
  await override('Override content');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await expect.poll(() => text(page)).toContain('from the server');
  await page.getByRole('tab', {name: 'Overrides', selected: true}).waitFor();
  await replaceText(page, "var greeting = 'from the folder';");
  await page.keyboard.press('Control+S');
  await expect.poll(reloaded).toBe('from the folder');

  await showView('network');
  await override('Override headers');
  await page.getByText('.headers').click();
  await page.getByRole('button', {name: 'Add override rule'}).click();
  await page.locator('.apply-to:focus').press('Enter');
  await page.keyboard.type('x-shop\nopen\n');
  const header = () => site.evaluate("fetch('js/app.js').then(({headers}) => headers.get('x-shop'))");
  await expect.poll(header).toBe('open');
  await page.locator('.header-value').click();
  await page.keyboard.type('closed');
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('.header-value').textContent()).toBe('open');

  await choose(page, 'app.js', 'Make a copy');
  await renameField(page).waitFor();
  await page.keyboard.type('copy.js\n');
  await expect.poll(() => tabs(page)).toContain('copy.js');
  await expect.poll(() => text(page)).toContain('from the folder');

  await page.getByRole('button', {name: 'Clear configuration'}).click();
  await page.getByText('No local overrides set up').waitFor();
  // Clearing ends the overriding but leaves the files, so choosing the folder again is enough to
  // bring its text back.
  await expect.poll(reloaded).toBe('from the server');
  await page.getByRole('button', {name: 'Select folder for overrides'}).click();
  await expect.poll(reloaded).toBe('from the folder');
  expect(problems).toEqual([]);
});

test('a WebAssembly module is read by offset and by the names of its functions', async () => {
  // The code has 6 bytes, so the two lengths computed from it below are 9 and 7; both count the
  // bytes that follow them in their row and stay right if the code grows.
  const code = [0x20, 0, 0x20, 1, 0x6a, 0x0b];
  const module = Buffer.from([
    ...[0, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
    ...[1, 7, 1, 0x60, 2, 0x7f, 0x7f, 1, 0x7f],
    ...[3, 2, 1, 0],
    ...[7, 7, 1, 3, ...Buffer.from('add'), 0, 0],
    ...[10, code.length + 3, 1, code.length + 1, 0, ...code],
  ]);
  const site = await workbench.openSite({
    'index.html': "<script>WebAssembly.instantiateStreaming(fetch('add.wasm'))</script>",
    'add.wasm': module,
  });
  const {page, problems} = await openSources('rorezuvu_app', site);
  await quickOpen(page, 'add.wasm', 'add.wasm');
  // The module has 41 bytes and its last 6 are the code, so the search starts at 35 and finds the
  // byte at 39. The query becomes :0x27, and the toolbar may show that number with leading zeros.
  const offset = module.indexOf(0x6a, module.length - code.length);
  await editor(page).getByText('i32.add').waitFor();
  await quickOpen(page, `:0x${offset.toString(16)}`, 'Go to offset');
  const place = page.locator('.sources-toolbar').getByText(/^Bytecode position/);
  await expect.poll(() => place.textContent()).toMatch(new RegExp(`0x0*${offset.toString(16)}$`));
  await quickOpen(page, '@add', '$add');
  await expect.poll(() => place.textContent()).not.toMatch(new RegExp(`0x0*${offset.toString(16)}$`));
  expect(problems).toEqual([]);
});

test('an app has no sources to list, but snippets', async () => {
  const {page, problems} = await openSources('rn_keldra', '/cdp/welcome');
  await page.getByRole('tab', {name: 'Snippets'}).click();
  await page.getByText('No snippets saved').waitFor();
  await page.getByRole('tab', {name: 'React Native'}).click();
  await page.getByText('Apps report what they log and request, but not their code.').waitFor();
  await page.getByRole('button', {name: 'Open file'}).click();
  await page.locator('.not-found-text', {hasText: 'No files found'}).waitFor();
  expect(problems).toEqual([]);
});

test('the drawer borrows the editor while another panel shows', async () => {
  const site = await workbench.openSite('sources');
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {panel: 'console'});
  await showView('sources.quick');
  // The Console is the current panel, so its link opens the file in the drawer. The open text then
  // has to move with the editor: into the Sources panel when that shows, and back into the drawer
  // when Network does.
  await page
    .locator('.console-message-wrapper', {hasText: 'something went wrong'})
    .getByText('app.js:13')
    .first()
    .click();
  await page.locator('.sources-view-wrapper .cm-highlightedLine', {hasText: 'console.error'}).waitFor();
  await page.getByRole('tab', {name: 'Sources', exact: true}).click();
  await page.locator('.panel.sources .cm-content', {hasText: 'console.error'}).waitFor();
  await page.getByRole('tab', {name: 'Network'}).click();
  await page.locator('.sources-view-wrapper .cm-content', {hasText: 'console.error'}).waitFor();
  expect(problems).toEqual([]);
});

test('an expression that would take forever ends its search, and neither the inspector nor the page stands still', async () => {
  // Sixty dashes and no x: the expression below can divide the dashes into groups in 2^59 ways,
  // and a backtracking engine tries them in vain before it gives up.
  const site = await workbench.openSite({
    'index.html': '<!doctype html><script src="a.js"></script>',
    'a.js': `// ${'-'.repeat(60)}\nconst a = 1;`,
  });
  const {page, problems, showView, runAction} = await workbench.open('rorezuvu_app', site);
  await showView('network');
  await runAction('inspector-main.reload');
  await page.getByText('a.js').first().waitFor();
  await page.keyboard.press('Control+F');
  await showView('sources.search-sources-tab');
  const views = page.locator('.search-view:visible');
  // Listing the views does not wait, so that of Network and that of Sources must both be there
  // before the first loop. Later, one loop starts both searches and another awaits them, so
  // neither has to finish before the other begins.
  await expect.poll(() => views.count()).toBe(2);
  const search = async (query: string, outcome: string) => {
    for (const view of await views.all()) {
      await view.getByRole('searchbox').fill(query);
      await view.getByRole('searchbox').press('Enter');
    }
    for (const view of await views.all()) {
      await view.getByText(outcome).waitFor();
    }
  };
  for (const view of await views.all()) {
    await view.getByRole('button', {name: 'Enable regular expressions'}).click();
  }
  await search('(-+)+x', 'Search interrupted.');
  expect(await site.evaluate('1 + 1')).toBe(2);
  await search('const [a-c]', 'Found 1 matching line in 1 file.');
  expect(problems).toEqual([]);
});
