/*
 * Tests the command menu and the file menu by keyboard, with emphasis on where the keys go while
 * things load and after something is chosen. The helper run does one complete round: open the
 * menu, enter a text, confirm, and wait until the menu is gone. Tests about timing press the keys
 * themselves, because run waits for the input field and would hide the moment they are about. The
 * others cover what is offered for a plain app, and snippets written, run and reverted in a Node
 * process.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {connectApp} from './helpers/peers.ts';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * The shortcut decides which menu opens. Waiting for the menu to go at the end keeps the caller's
 * next key from landing in it.
 */
async function run(page: Page, keys: string, text: string): Promise<void> {
  await page.keyboard.press(keys);
  await page.locator('.filtered-list-widget input.input').waitFor();
  await page.keyboard.insertText(text);
  await page.keyboard.press('Enter');
  await page.locator('.filtered-list-widget').waitFor({state: 'detached'});
}

test.each([
  ['en-US', 'Show Network', 'Switch to dark theme'],
  ['zh', 'Show Network', '深色'],
] as const)('in %s the command menu shows a view and changes a setting', async (language, view, setting) => {
  const {page, problems} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'), {
    panel: 'console',
    language,
  });
  // In the Chinese interface the view is still found by its English name, while the setting is
  // found by its Chinese one.
  await run(page, 'Control+Shift+P', view);
  await page.locator('.panel.network').waitFor();
  await run(page, 'Control+Shift+P', setting);
  // Settings are stored as JSON, so the value includes its own quotes.
  await expect.poll(() => page.evaluate("localStorage['ui-theme']")).toBe('"dark"');
  expect(problems).toEqual([]);
});

test('what is typed before the command menu is there goes into it, and not to the panel', async () => {
  const site = await workbench.openSite({'index.html': '<!doctype html><p id="text">text'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  await page.locator('#elements-content li', {hasText: 'id='}).click();
  await page.keyboard.press('Control+Shift+P');
  // Typed without waiting for the menu. In Elements the H key hides the selected element, so a
  // first letter that went astray would show in the visibility read below. The text still finds
  // the command without its S.
  await page.keyboard.type('how network conditions');
  await page.keyboard.press('Enter');
  await page.getByText('Disable cache').waitFor();
  expect(await site.evaluate('getComputedStyle(text).visibility')).toBe('visible');
  expect(problems).toEqual([]);
});

test('the command menu gets the focus and keeps it, whatever finishes loading meanwhile', async () => {
  const site = await workbench.openSite('basic');
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  // The promise runs its callback at once, so goOn is the real resolver before anything can call
  // it. Until then the scripts of the menu and of the console prompt are held back.
  let goOn = () => {};
  const isBusy = new Promise<void>(resolve => (goOn = resolve));
  await page.route(/(CommandMenuProvider|ConsolePrompt)-/, async route => {
    await isBusy;
    await route.continue();
  });
  const finishLoading = (panel: string) =>
    page.evaluate(`Main.Main.registriesForTest().views.showView(${JSON.stringify(panel)})`);
  await page.keyboard.press('Control+Shift+P');
  await page.keyboard.type('Show Animations\n');
  // The console is shown while the menu is still waiting for its script. Both then load together,
  // and the command typed earlier must still be carried out.
  await finishLoading('console');
  goOn();
  await page.getByRole('tab', {name: 'Animations'}).waitFor();

  await page.keyboard.press('Control+Shift+P');
  await page.locator('.filtered-list-widget').waitFor();
  // Once more, as if nothing had happened.
  await page.keyboard.press('Control+Shift+P');
  await finishLoading('sources');
  // This item shows that the Sources panel has finished loading. What is typed after it must still
  // reach the open menu.
  await page.getByRole('treeitem', {name: 'top'}).waitFor();
  await page.keyboard.type('Show Rendering\n');
  await page.getByRole('tab', {name: 'Rendering'}).waitFor();
  expect(problems).toEqual([]);
});

test('a view that the command menu opens for the first time gets the keys, also from a text', async () => {
  const {page} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'), {panel: 'console'});
  await page.getByRole('textbox', {name: 'Console prompt'}).click();
  // Leaves a half-written text in the prompt, so the focus has to move away from a field in use.
  await page.keyboard.type('half');
  await run(page, 'Control+Shift+P', 'Show Search');
  await page.locator('.search-toolbar-input:focus').waitFor();
});

test.each([
  ['the filter that Network focuses itself', 'network', '', 'Control+P', 'shop.js'],
  ['a search in Elements', 'elements', 'Control+F', 'Control+P', 'shop.js'],
  ['a search in all files', 'sources', 'Control+Shift+F', 'Control+P', 'shop.js'],
  ['a search in Console', 'console', 'Control+F', 'Control+Shift+P', 'Create new snippet'],
] as const)('what is chosen opens and gets the keys, also from %s', async (_, panel, search, menu, item) => {
  const {page} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'), {panel});
  // Network focuses its filter without a shortcut, so its row has an empty string here and no key
  // is pressed.
  if (search) {
    await page.keyboard.press(search);
  }
  // Makes sure that a text field has the focus before the menu opens, since that is the starting
  // point under test.
  await page.locator('.text-prompt:focus, input:focus').waitFor();
  await run(page, menu, item);
  await page.locator('.sources .cm-content:focus').waitFor();
});

test('after the command menu has opened a panel, Tab goes on from there', async () => {
  const {page} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'), {panel: 'elements'});
  // For the second time, the panels are loaded.
  for (const panel of ['Rendering', 'Performance', 'Recorder', 'Duzovirari', 'Performance']) {
    await run(page, 'Control+Shift+P', `Show ${panel}`);
    await page
      .getByRole('tabpanel', {name: `${panel} panel`})
      .and(page.locator(':focus'))
      .waitFor();
  }
  // The panel itself has the focus, so one Tab must reach its first control. Had the focus been
  // lost, Tab would start elsewhere.
  await page.keyboard.press('Tab');
  await page.getByRole('button', {name: 'Record', exact: true}).and(page.locator(':focus')).waitFor();
});

test('for an app there are no commands that only a web page can follow, nor a link from a request to itself', async () => {
  const app = await connectApp(workbench.program);
  const {page, problems, showView} = await workbench.open('rn_keldra', `/cdp/${app.runtimeId}`, {panel: 'network'});
  // count() does not wait, so a zero means something only once the panel is there. The waits for
  // Copy and Copy object serve the same purpose for the menus below.
  await page.getByText('Currently recording network activity').waitFor();
  expect(await page.getByRole('button', {name: 'Reload page'}).count()).toBe(0);

  // Gives the network list a request and the console an object to right-click on.
  app.report('http.request.started', {requestId: 'r1', url: 'https://a.test/orders', method: 'GET'});
  app.log({total: 5});
  await page.locator('td.name-column', {hasText: 'orders'}).click({button: 'right'});
  await page.getByRole('menuitem', {name: 'Copy'}).waitFor();
  expect(await page.getByRole('menuitem', {name: 'Open in Network panel'}).count()).toBe(0);
  await page.keyboard.press('Escape');

  for (const command of ['Emulate CSS print media type', 'Undock into separate window', 'Restore last dock position']) {
    await page.keyboard.press('Control+Shift+P');
    await page.locator('.filtered-list-widget input.input').waitFor();
    await page.keyboard.insertText(command);
    // Waits for the message of an empty result, and presses no Enter, since there is nothing to
    // choose. The menu must be gone before the next round opens it again.
    await page.locator('.filtered-list-widget').getByText('No commands found').waitFor();
    await page.keyboard.press('Escape');
    await page.locator('.filtered-list-widget').waitFor({state: 'detached'});
  }

  await showView('console');
  await page.getByText('{total: 5}').click({button: 'right'});
  await page.getByRole('menuitem', {name: 'Copy object'}).waitFor();
  expect(await page.getByRole('menuitem', {name: 'Store as global variable'}).count()).toBe(0);
  await page.keyboard.press('Escape');
  await page.locator('.cm-content:visible').click();
  // The prompt accepts the line, but the answer says that it was not run, so no result 2 is
  // expected.
  await page.keyboard.type('1 + 1\n');
  await page.getByText('undefined (not run: the workbench runs no code in this app)').waitFor();
  expect(problems).toEqual([]);
});

test('a snippet is written and run from its editor; Changes shows a later edit and reverts it', async () => {
  // The timer keeps the process alive for as long as the test needs it.
  const node = await workbench.startNode('setInterval(() => {}, 1000);', {waits: false});
  const {page, problems, showView} = await workbench.open('js_app', node, {panel: 'console'});
  const editor = page.locator('.sources .cm-content:visible').first();
  await showView('sources');
  await showView('navigator-snippets');
  await page.getByText('New snippet').first().click();
  await page.locator('.editing').first().waitFor();
  // The new snippet starts with its name being edited, so the first text names it and Enter
  // confirms. Its code goes into the editor afterwards.
  await page.keyboard.type('answer\n');
  await editor.click();
  await page.keyboard.insertText('6 * 7;');
  await page.keyboard.press('Control+Enter');
  await page.locator('.console-message-text', {hasText: '42'}).waitFor();

  // After the reload the snippet has to come from storage, and its stored text is what later edits
  // are compared with.
  await page.reload();
  await started(page);
  await run(page, 'Control+P', 'answer');
  // Clicking before the text has loaded could put the edit into an empty editor.
  await editor.getByText('7').waitFor();
  await editor.click();
  await page.keyboard.insertText(' more();');
  await showView('changes.changes');
  await page.locator('.diff-line-content.diff-line-addition', {hasText: 'more();'}).waitFor();
  await page.getByRole('button', {name: 'Revert all changes to current file'}).click();
  await page.getByText('No changes yet').waitFor();
  // The revert goes back to the text from before the reload, not to an empty snippet.
  expect(await editor.innerText()).toBe('6 * 7;');
  expect(problems).toEqual([]);
});

test('a stored snippet runs in a Node process, also while the page is still connecting', async () => {
  const node = await workbench.startNode('globalThis.runs = 0; setInterval(() => {}, 1000);', {waits: false});
  // The code uses await at the top level and ends in an expression, whose value the console
  // prints. Each run raises a counter in the process, so the first prints run 1. The name has a
  // space, a # and Chinese characters, which need escaping in a URL.
  const snippets = [{name: '计数 #1', content: "await 0; 'run ' + ++runs"}];
  const {page, problems} = await workbench.open('js_app', node, {
    panel: 'console',
    settings: {'script-snippets': snippets},
  });
  // The exclamation mark makes the file menu run a snippet instead of opening it.
  await run(page, 'Control+P', '!计数');
  await page.locator('.console-message-text', {hasText: 'run 1'}).waitFor();

  // Messages from the process are held until the snippet has been chosen, so the page cannot
  // finish connecting before that. Those to the process pass through unchanged. The route applies
  // to sockets opened after it, hence the reload.
  let hasChosen = () => {};
  const chosen = new Promise<void>(resolve => (hasChosen = resolve));
  await page.routeWebSocket(/./, route => {
    const process = route.connectToServer();
    process.onMessage(async message => {
      await chosen;
      route.send(message);
    });
  });
  await page.reload();
  await page.getByRole('textbox', {name: 'Console prompt'}).waitFor();
  await run(page, 'Control+P', '!计数');
  hasChosen();
  // The counter lives in the process and outlasts the reload, so run 2 shows that the choice made
  // too early was kept and carried out.
  await page.locator('.console-message-text', {hasText: 'run 2'}).waitFor();
  expect(problems).toEqual([]);
});
