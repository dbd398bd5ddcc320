/*
 * Types into the workbench's text fields while the debugged page pauses, steps or resumes, and
 * checks that the keys end up where the user was typing. The page's `start()` sets a timer whose
 * function holds a breakpoint, so a pause arrives shortly after the call. `texts` prepares one
 * field per entry, and `focusedText` then tells which text has the focus and what it contains.
 * Further tests cover files opened from quick open, which must take keys at once, and a field that
 * is focused but not typed in.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {debuggerUser} from './helpers/debuggerUser.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * `start` returns before `tick` runs, so evaluating it isn't held up by the pause. The 50 ms leave
 * time for a test to go on typing first.
 */
const SITE = {
  'index.html': '<h1 title="word">Some text</h1><script src="shop.js"></script><script src="clock.js"></script>',
  'shop.js': 'function priceOf(net) {\n  return net * 2;\n}\n',
  'clock.js': 'function tick() {\n  let count = 1;\n  count++;\n}\nconst start = () => setTimeout(tick, 50);\n',
};

/** The text that the next keys go to. */
function focusedText(): string {
  let element = document.activeElement as HTMLInputElement | null;
  while (element?.shadowRoot?.activeElement) {
    element = element.shadowRoot.activeElement as HTMLInputElement;
  }
  return element?.value ?? element?.textContent ?? '';
}

type Opened = Awaited<ReturnType<typeof workbench.open>> & {user: ReturnType<typeof debuggerUser>};

const consolePrompt = (page: Page) => page.getByRole('textbox', {name: 'Console prompt'});

/** Each makes a text ready to be typed in. */
const texts: Record<string, (opened: Opened) => Promise<void>> = {
  async 'the Console'({page, showView}) {
    await showView('console');
    await consolePrompt(page).click();
  },
  async 'a filter'({page, showView}) {
    await showView('network');
    await page.getByRole('tabpanel', {name: 'Network panel'}).getByRole('textbox', {name: 'Filter'}).click();
  },
  async 'the search of a panel'({page, showView}) {
    await showView('network');
    await page.keyboard.press('Control+f');
    // Keys typed before the field has the focus would go elsewhere, so the entry is done only when
    // it is focused.
    await page.locator('.search-toolbar-input:focus').waitFor();
  },
  async 'quick open'({page, showView}) {
    await showView('network');
    await page.keyboard.press('Control+p');
    await page.locator('.filtered-list-widget-item').first().waitFor();
  },
  async 'an attribute'({page, showView}) {
    await showView('elements');
    await page.locator('.webkit-html-attribute-value').filter({hasText: 'word'}).dblclick();
  },
  async 'a CSS property'({page, showView}) {
    await showView('elements');
    await page.getByText('Some text').click();
    await page.locator('.styles-section').filter({hasText: 'element.style'}).click();
    await page.locator('.styles-section .text-prompt:focus').waitFor();
  },
  async 'the condition of a breakpoint'({page, user}) {
    await user.open('shop.js');
    // A click with Control opens the condition editor instead of just setting a breakpoint.
    await user.clickGutter('return net', {modifiers: ['Control']});
    await page.locator('.condition-editor:focus-within').waitFor();
  },
  async 'another file'({showView, user}) {
    await showView('sources');
    await user.open('shop.js');
    await user.line('return net').click();
  },
  async 'the name of a snippet'({page, runAction, user}) {
    await runAction('sources.create-snippet');
    await page.getByRole('treeitem', {name: 'Script snippet #1'}).click({button: 'right'});
    await user.choose('Rename');
    await page.locator('.navigator-tree .tree-element-title:focus').waitFor();
  },
};

test('whoever is typing keeps the focus and all keys while the program pauses, and then steps on', async () => {
  const target = await workbench.openSite(SITE);
  const opened = await workbench.open('rorezuvu_app', target, {panel: 'console'});
  const {page, problems, showView} = opened;
  const user = debuggerUser(page);
  await showView('sources');
  await user.open('clock.js');
  await user.clickGutter('let count');
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();

  const typed: Record<string, string> = {};
  // The fields share one window and one breakpoint, so each round must end with the program
  // running and the field left.
  for (const [name, open] of Object.entries(texts)) {
    await open({...opened, user});
    await page.keyboard.type('ab', {delay: 50});
    await target.evaluate('start()');
    // Five keys at 100 ms each outlast the 50 ms of the timer, so the pause falls into the middle
    // of the word.
    await page.keyboard.type('cdef?', {delay: 100});
    await page.getByText('Paused on breakpoint').waitFor();
    // Read before Escape, which may discard the text or move the focus.
    typed[name] = await page.evaluate(focusedText);
    await page.keyboard.press('Escape');
    // Once the field is left, the same keys must control the debugger again: F10 goes from `let
    // count` to `count++`, and F8 resumes.
    await page.keyboard.press('F10');
    await user.standsAt(/count\+\+/);
    await page.keyboard.press('F8');
    await user.runs();
  }
  // Comparing all fields at once shows every one that lost keys. A field may hold more than what
  // was typed, such as the rest of a file, so the text only has to be contained.
  expect(typed).toEqual(Object.fromEntries(Object.keys(texts).map(name => [name, expect.stringContaining('abcdef?')])));
  await showView('sources');
  // An asterisk at the tab would mean that keys had landed in the file where the program paused.
  expect(await page.getByRole('tab', {name: 'clock.js*'}).count()).toBe(0);
  expect(problems).toEqual([]);
});

test('a half-typed text stays as it is when F10 or F8 is pressed in it', async () => {
  const html = '<style>p { order: 1 }</style><p>Some text</p><script src="clock.js"></script>';
  // Swaps only the page of `SITE` and keeps its scripts, so the breakpoint in clock.js works as
  // before.
  const target = await workbench.openSite({...SITE, 'index.html': html});
  const {page, problems, showView} = await workbench.open('rorezuvu_app', target, {panel: 'sources'});
  const user = debuggerUser(page);
  await user.open('clock.js');
  await user.clickGutter('let count');
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  // Gives the storage view a row to edit.
  await target.evaluate('localStorage.cart = "full"');

  const fields: Record<string, () => Promise<void>> = {
    async elements() {
      await page.getByText('Some text').click();
      await page.locator('.styles-section li', {hasText: 'order'}).locator('.value').click();
    },
    async resources() {
      await page.getByRole('treeitem', {name: 'Local storage'}).dblclick();
      await page.getByRole('treeitem', {name: 'http://127.0.0.1'}).first().click();
      await page.locator('.value-column', {hasText: 'full'}).dblclick();
    },
  };
  const type = (text: string) => page.keyboard.type(text, {delay: 50});
  for (const [panel, open] of Object.entries(fields)) {
    await showView(panel);
    await open();
    // One digit is typed before the first pause, one after F10 and one in the second pause. Only
    // '123' shows that the field was neither closed nor refilled, and that no key was lost.
    await type('1');
    await target.evaluate('start()');
    await page.getByText('Paused on breakpoint').waitFor();
    await page.keyboard.press('F10');
    // The message changes after the step, which tells this pause from the one at the breakpoint.
    await page.getByText('Debugger paused').waitFor();
    await type('2');
    await page.keyboard.press('F8');
    await target.evaluate('start()');
    await page.getByText('Paused on breakpoint').waitFor();
    await type('3');
    await page.keyboard.press('F8');
    expect(await page.evaluate(focusedText)).toBe('123');
    await page.keyboard.press('Escape');
  }
  const stored = () => target.evaluate('[localStorage.cart, document.styleSheets[0].cssRules[0].style.order]');
  // Escape drops the half-typed text, so the page must still have its old values. If a debugger
  // key had committed the field, 1, 12 or 123 would be stored for the cart.
  await expect.poll(stored).toEqual(['full', '1']);
  expect(problems).toEqual([]);
});

test('a file chosen in quick open gets what is typed at once, and not the file before it', async () => {
  const {page} = await workbench.open('rorezuvu_app', await workbench.openSite(SITE), {panel: 'sources'});
  const user = debuggerUser(page);
  // Opens clock.js beforehand, so that quick open later returns to a file that is already loaded.
  await user.open('clock.js');
  await user.line('let count').waitFor();
  await user.open('shop.js');
  await user.line('return net').click();
  await page.keyboard.type('1');
  await page.keyboard.press('Control+p');
  await page.keyboard.type('clock');
  await page.getByRole('option', {selected: true}).filter({hasText: 'clock'}).waitFor();
  await page.keyboard.press('Enter');
  // Nothing is awaited between Enter and these keys. They belong at the start of clock.js, and if
  // the focus moved late they would end up in shop.js behind the '1'.
  await page.keyboard.type('//');
  await user.line('//function tick').waitFor();
});

test('a file that quick open loads for the first time gets what is typed at once', async () => {
  // 20,000 lines of 11 characters make a file of 220,000, which takes a while to load and show.
  const files = {'index.html': '<script src="long.js"></script>', 'long.js': 'start = 1;\n'.repeat(20_000)};
  const {page} = await workbench.open('rorezuvu_app', await workbench.openSite(files), {panel: 'sources'});
  const user = debuggerUser(page);
  // Waits only for the file's entry in the tree. Its text isn't opened before quick open asks for
  // it.
  await page.getByRole('treeitem', {name: 'long.js'}).waitFor();
  await page.keyboard.press('Control+p');
  await page.keyboard.type('long');
  await page.getByRole('option', {selected: true}).filter({hasText: 'long'}).waitFor();
  await page.keyboard.press('Enter');
  await page.keyboard.type('//');
  await user.line('//start').waitFor();
});

test("a pause shows Sources while Network's filter merely has the focus, as it has when the panel opens", async () => {
  const target = await workbench.openSite(SITE);
  const {page} = await workbench.open('rorezuvu_app', target, {panel: 'sources'});
  const user = debuggerUser(page);
  await user.open('clock.js');
  await user.clickGutter('let count');
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await page.getByRole('tab', {name: 'Network'}).click();
  // The filter has the focus but nothing is typed, unlike in the test of all fields above. Here
  // the pause may take the focus away and show the paused line.
  await page.locator('.text-filter .text-prompt:focus').waitFor();
  await target.evaluate('start()');
  await user.standsAt(/let count/);
});
