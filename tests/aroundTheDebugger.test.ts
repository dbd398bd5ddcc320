/*
 * Drives the inspector's front end in a browser against a small page and checks two features from
 * end to end: pauses caused by something other than a line breakpoint, and the list of local
 * edits. Both tests open SITE, act through the interface, and read the outcome from the interface
 * or from the inspected page. The first test sets its DOM, fetch, policy and mouse breakpoints
 * before it triggers them one by one, and has to resume after a stop before the next trigger can
 * run. Both end by requiring that no problems were collected.
 */
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * The policy in the markup demands trusted types, so the plain string that inject() assigns to
 * innerHTML violates it. The bare name list works because browsers expose an element with an id as
 * a global. The listener for online gives the Global Listeners pane an entry to show.
 */
const SITE = {
  'index.html': `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="require-trusted-types-for 'script'">
<link rel="stylesheet" href="look.css">
<body><div id="list"></div><script src="app.js"></script>`,
  'look.css': 'div {\n  color: red;\n}\n',
  'app.js': `document.body.addEventListener('click', function clicked() {
  document.title = 'clicked';
});
function grow() {
  list.append('more');
}
function load() {
  fetch('/look.css');
}
function inject() {
  list.innerHTML = '<b>';
}
addEventListener('online', clicked => {});`,
};

test('a click, a change of a subtree, a fetch and a policy violation each stop at their breakpoint', async () => {
  const site = await workbench.openSite(SITE);
  // The sidebar has to be scrolled to reach the lower panes.
  const {page, problems, showView, runAction} = await workbench.open('rorezuvu_app', site, {
    panel: 'elements',
    context: {viewport: {width: 1280, height: 500}},
  });
  const message = page.locator('.paused-status');
  // Waiting for the message to vanish keeps the next check from matching the text of the previous
  // pause.
  const resume = async () => {
    await runAction('debugger.toggle-pause');
    await message.waitFor({state: 'hidden'});
  };
  // On the inspector's own connection, so that the breakpoints are set by then.
  const run = (code: string) => {
    const expression = JSON.stringify(`void setTimeout(() => ${code})`);
    const target = 'Main.Main.registriesForTest().targets.primaryPageTarget()';
    return page.evaluate(`void ${target}.runtimeAgent().invoke_evaluate({expression: ${expression}})`);
  };
  const pane = (title: string) => page.locator('.sources').getByText(title, {exact: true});
  // Leaves the page running again, so calls can follow one another. The poll is needed because run
  // returns before the pause happens.
  async function stops(code: string, text: RegExp) {
    await run(code);
    await expect.poll(() => message.innerText()).toMatch(text);
    await resume();
  }

  await page.getByRole('treeitem').filter({hasText: 'id="list"'}).click({button: 'right'});
  await page.getByText('Break on').click();
  await page.getByText('subtree modifications').click();
  await showView('sources');
  await pane('DOM Breakpoints').click();
  await page.getByText('Subtree modified').waitFor();
  await pane('XHR/fetch Breakpoints').click();
  await page.getByRole('button', {name: 'Add XHR/fetch breakpoint'}).click();
  // The breakpoint matches part of a URL, and look occurs in the /look.css that load() fetches.
  await page.keyboard.type('look');
  await page.keyboard.press('Enter');
  await page.getByText('URL contains "look"').waitFor();
  await pane('Global Listeners').click();
  await page.getByRole('treeitem', {name: 'online'}).waitFor();
  await pane('CSP Violation Breakpoints').click();
  await page.getByText('Trusted Type Violations').click();
  await pane('Event Listener Breakpoints').click();
  // The exact match keeps longer labels that contain the word from being clicked. This category
  // covers the click that the first trigger sends.
  await page.getByText('Mouse', {exact: true}).click();

  await stops('document.body.click()', /Paused on event listener\s+BODY.click/);
  await stops('grow()', /Paused on subtree modifications/);
  await stops('load()', /Paused on XHR or fetch\s+http.*look\.css/);
  await stops('inject()', /Paused on CSP violation/);
  await page.getByText('Pause on caught exceptions').first().click();
  // The string is caught where it is thrown, so without the option ticked above nothing would
  // pause here. The outer braces become the body of the arrow function that run wraps around the
  // code, which allows a try statement.
  await stops("{ try { throw 'sold out'; } catch {} }", /Paused on exception\s+sold out/);

  // A reload ends the pause without a resume.
  await run('document.body.click()');
  await page.locator('.breakpoint-hit').getByText('click', {exact: true}).waitFor();
  await site.send('Page.reload');
  await page.locator('.breakpoint-hit').waitFor({state: 'detached'});
  expect(problems).toEqual([]);
});

test('the Changes drawer shows, copies and reverts the edit of a style sheet', async () => {
  const site = await workbench.openSite(SITE);
  // Without these permissions the page could not read back what the copy button wrote to the
  // clipboard.
  const {page, problems, showView, runAction} = await workbench.open('rorezuvu_app', site, {
    context: {permissions: ['clipboard-read', 'clipboard-write']},
  });
  // Asks the inspected page and not the editor, so it shows whether an edit has taken effect.
  // Computed colors come as rgb(), which is why blue is awaited as rgb(0, 0, 255).
  const color = () => site.evaluate('getComputedStyle(list).color');
  await runAction('quick-open.show');
  await page.keyboard.type('look.css');
  await page.getByRole('option', {name: /look\.css/}).waitFor();
  await page.keyboard.press('Enter');
  // The text moves when it gets the first swatches.
  await page.getByTitle('Open color picker').waitFor();
  // A double click selects the whole word, so typing replaces red instead of adding to it.
  await page.locator('.cm-line').getByText('red').first().dblclick();
  await page.keyboard.type('blue');
  await expect.poll(color).toBe('rgb(0, 0, 255)');

  await showView('changes.changes');
  const changed = () =>
    page.locator('.diff-line-content:is(.diff-line-addition, .diff-line-deletion):visible').allInnerTexts();
  // The order counts: the removed line comes before the added one. Unchanged lines carry neither
  // class and are left out.
  await expect
    .poll(async () => (await changed()).map(line => line.trim()))
    .toEqual([expect.stringContaining('color: red;'), expect.stringContaining('color: blue;')]);
  await page.getByRole('button', {name: 'Copy all changes from current file'}).click();
  await expect
    .poll(() => page.evaluate('navigator.clipboard.readText()'))
    .toMatch(/div {\s+\/\* color: red; \*\/\s+color: blue;/);
  await page.getByRole('button', {name: 'Revert all changes to current file'}).click();
  // The revert has to reach both the page and the diff, and the two are polled because neither
  // needs to be done when the click returns.
  await expect.poll(color).toBe('rgb(255, 0, 0)');
  await expect.poll(changed).toEqual([]);
  expect(problems).toEqual([]);
});
