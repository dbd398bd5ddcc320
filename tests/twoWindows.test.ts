/*
 * Opens two or more windows on the same storage and checks that what is edited in one reaches the
 * others without overwriting their work. `openBeside` makes the further windows in the browser
 * context of the first, so `localStorage` is common to them and can be read through any one of
 * them. The tests then alternate edits with `type` or with keys, and poll, because the news of a
 * change arrives some time after the change itself. Where a window has to ask which text to keep,
 * `answer` must be set up before the edit that raises the question.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {debuggerUser} from './helpers/debuggerUser.ts';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

const editor = (page: Page) => page.locator('.cm-content:visible').first();

/** Another window with the same address and storage. */
async function openBeside(page: Page): Promise<Page> {
  const other = await page.context().newPage();
  await other.goto(page.url());
  await started(other);
  return other;
}

async function type(page: Page, text: string): Promise<void> {
  await editor(page).click();
  // The cursor goes behind the existing text, so additions line up in the order they were made:
  // 'ran = 1' becomes 'ran = 1+1'.
  await page.keyboard.press('Control+End');
  await page.keyboard.insertText(text);
}

/** Answers the questions of the window, and counts them. */
function answer(page: Page, reloads: boolean): {count: number} {
  const questions = {count: 0};
  // A dialog can be answered only once, so the earlier listener has to go before a new one is
  // added. The counter that belonged to it stands still from then on, while the returned object
  // keeps counting.
  page.removeAllListeners('dialog').on('dialog', dialog => {
    questions.count++;
    void (reloads ? dialog.accept() : dialog.dismiss());
  });
  return questions;
}

test('a snippet that two windows edit and run never returns to an older text', async () => {
  // The interval keeps the Node process alive, so that there is something to run the snippet in.
  const node = await workbench.startNode('setInterval(() => {}, 1000);', {waits: false});
  const {page: first, problems} = await workbench.open('js_app', node, {
    panel: 'sources',
    settings: {'script-snippets': [{name: 'greet', content: 'ran = 1'}]},
  });
  const second = await openBeside(first);
  const stored = () => first.evaluate(() => JSON.parse(localStorage['script-snippets'])[0].content);
  // Both windows show the snippet before the first edit, so each holds a copy that can become
  // outdated.
  for (const page of [first, second]) {
    await page.getByRole('tab', {name: 'Snippets'}).click();
    await page.getByRole('treeitem', {name: 'greet'}).click();
    await editor(page).waitFor();
  }
  await type(first, '+1');
  await first.keyboard.press('Control+S');
  await expect.poll(() => editor(second).textContent()).toBe('ran = 1+1');
  await type(second, '+2');
  await second.keyboard.press('Control+Enter');
  // 1+1+2 is 4 only if the second window ran its own edit on top of the one saved in the first.
  await expect.poll(() => node.evaluate('globalThis.ran')).toBe(4);
  await expect.poll(() => editor(first).textContent()).toBe('ran = 1+1+2');

  // The second window holds an unsaved '+50' when the first one stores '+3'. It asks once, and
  // accepting swaps its text for the stored one, so '+50' is gone.
  const questions = answer(second, true);
  await type(second, '+50');
  await type(first, '+3');
  await first.keyboard.press('Control+Enter');
  await expect.poll(() => editor(second).textContent()).toBe('ran = 1+1+2+3');
  expect([await stored(), questions.count]).toEqual(['ran = 1+1+2+3', 1]);

  // The other window has no time to tell.
  const store = (content: string) =>
    first.evaluate(content => {
      localStorage['script-snippets'] = JSON.stringify([{name: 'greet', content}]);
    }, content);
  // The second window still shows 1+1+2+3, which would give 7. A result of 10 proves that it
  // looked into the storage before running.
  await store('ran = 10');
  await second.keyboard.press('Control+Enter');
  await expect.poll(() => node.evaluate('ran')).toBe(10);
  await store('ran = 20');
  // With a refusal the second window keeps its own text, and the save that raised the question
  // must not go through: the storage stays at 20.
  const refusals = answer(second, false);
  await type(second, '+5');
  await second.keyboard.press('Control+S');
  await expect.poll(() => refusals.count).toBe(1);
  expect(await stored()).toBe('ran = 20');
  // The browser drops keys until the question has gone.
  const saved = async () => {
    await second.keyboard.press('Control+S');
    return stored();
  };
  // Each poll presses the keys again before it reads the storage, so a dropped key press only
  // costs one more round. The text kept after the refusal, 10+5, now replaces the 20.
  await expect.poll(saved).toBe('ran = 10+5');

  // Behind another window, nobody is asked yet.
  await expect.poll(() => editor(first).textContent()).toBe('ran = 10+5');
  // This replaces the function only in the current document. The reload further down brings a new
  // document, with the browser's own `hasFocus`.
  await second.evaluate(() => {
    document.hasFocus = () => false;
  });
  await type(second, '+6');
  await type(first, '+7');
  await first.keyboard.press('Control+S');
  // Only '+7' is stored. The '+6' exists in the second window alone, and must still be there after
  // the reload.
  await expect.poll(stored).toBe('ran = 10+5+7');
  await second.reload();
  // The counter goes on from the refusal above, so 2 means one more question.
  await expect.poll(() => refusals.count).toBe(2);
  await second.getByText('ran = 10+5+6').waitFor();
  expect(problems).toEqual([]);
});

test('a saved file moves the breakpoints of two windows, and neither takes those of the other away', async () => {
  const node = await workbench.startNode('setInterval(() => {}, 1000);', {waits: false});
  /** Runs the text as a development server sends it. */
  const update = (version: number, text: string) => {
    // The semicolons part the lines of the script, and each line gets one entry: a text of 8 lines
    // has the first entry and seven repeated ones.
    const mappings = `AAAA${';AACA'.repeat(text.split('\n').length - 1)}`;
    const map = {version: 3, sources: ['cart.ts'], sourcesContent: [text], names: [], mappings};
    const comments = [
      `sourceURL=https://a.test/cart.js?t=${version}`,
      `sourceMappingURL=data:application/json;base64,${btoa(JSON.stringify(map))}`,
    ];
    // The script gets a new address with each version, while its source keeps the name cart.ts.
    // Breakpoints set in the source therefore have to move over to another script.
    return node.evaluate([text, ...comments.map(comment => `//# ${comment}`)].join('\n'));
  };
  const text = Array.from({length: 8}, (_, index) => `globalThis.step${index} = ${index};`).join('\n');
  await update(0, text);
  const {page: first, problems} = await workbench.open('js_app', node, {panel: 'sources'});
  const second = await openBeside(first);
  // Compares line numbers only, which count from 0: the breakpoint at `step2` is stored as 2.
  const stored = () =>
    first.evaluate(() => JSON.parse(localStorage['breakpoints']).map((at: {lineNumber: number}) => at.lineNumber));
  for (const [page, steps] of [
    [first, [2, 4]],
    [second, [3]],
  ] as const) {
    const user = debuggerUser(page);
    await user.open('cart.ts');
    for (const step of steps) {
      await user.clickGutter(`step${step}`);
    }
    // Waits until the breakpoints are bound, two in the first window and one in the second. An
    // update sent earlier could meet breakpoints that aren't set in the program yet.
    await expect.poll(() => page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').count()).toBe(steps.length);
  }
  await expect.poll(stored).toHaveLength(3);
  await update(1, `globalThis.added = 1;\n${text}`);
  // The new first line moves 2, 3 and 4 to 3, 4 and 5. The order depends on which window stored
  // last, so it isn't compared.
  await expect.poll(stored).toEqual(expect.arrayContaining([3, 4, 5]));
  expect(problems).toEqual([]);
});

test('an override that two windows edit never returns to an older text', async () => {
  const site = await workbench.openSite({
    'index.html': '<script src="a.js"></script>',
    'a.js': 'var a = 1',
    'b.js': '',
  });
  const {page: first, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  const second = await openBeside(first);
  const served = () => site.evaluate("fetch('a.js').then(response => response.text())");
  for (const page of [first, second]) {
    // The page doesn't load b.js by itself, so this request puts it into the network list of the
    // window. Overriding b.js sets up the folder and leaves a.js without an override.
    await site.evaluate("fetch('b.js').then(response => response.text())");
    await page.locator('td.name-column', {hasText: 'b.js'}).first().click({button: 'right'});
    await page.getByRole('menuitem', {name: 'Override content'}).click();
    await page.getByRole('button', {name: 'Select folder'}).click();
    await editor(page).waitFor();
    await page.keyboard.press('Control+P');
    await page.getByRole('option', {name: 'a.js'}).waitFor();
    // The line break presses Enter, which opens the chosen file.
    await page.keyboard.type('a.js\n');
    await expect.poll(() => editor(page).textContent()).toBe('var a = 1');
  }
  // The second window edits a script that isn't overridden yet.
  const questions = answer(second, true);
  // The first save creates the override while the second window has '+50' unsaved. Accepting the
  // question drops that text, and '+2' then continues from 'var a = 1+1'.
  await type(second, '+50');
  await type(first, '+1');
  await first.keyboard.press('Control+S');
  await expect.poll(() => editor(second).textContent()).toBe('var a = 1+1');
  await type(second, '+2');
  await second.keyboard.press('Control+S');
  await expect.poll(() => editor(first).textContent()).toBe('var a = 1+1+2');
  // The page itself fetches the script, so this checks what the override serves and not just what
  // the editors show.
  expect([await served(), questions.count]).toEqual(['var a = 1+1+2', 1]);
  expect(problems).toEqual([]);
});

test('a recording that two windows edit keeps the edits of both', async () => {
  const steps = ['p', 'b'].map(selector => ({type: 'waitForElement', selectors: [[selector]]}));
  const site = await workbench.openSite('order');
  const {page: first, problems} = await workbench.open('rorezuvu_app', site, {
    settings: {'recorder-recordings-ng': [{storageName: 'a', flow: {title: 'Tea', steps}}]},
  });
  const second = await openBeside(first);
  // Index 1 is the first step of the stored flow, the one with the selector 'p'. The view at index
  // 0 stands for none of the stored steps.
  const entry = (page: Page, index: number) => page.locator('rorezuvu-step-view').nth(index);
  for (const page of [first, second]) {
    await page.evaluate("Main.Main.registriesForTest().views.showView('vavezo-recorder', true)");
    await page.getByRole('button', {name: 'Open recording: Tea'}).click();
    await entry(page, 1).locator('.action').click();
  }
  const field = (page: Page) => entry(page, 1).locator('[data-attribute=selectors] rorezuvu-suggestion-input');
  // Selecting everything first makes the new selector replace the old one. The edit is finished by
  // leaving the field with Tab.
  const edit = async (page: Page, selector: string) => {
    await field(page).click();
    await page.keyboard.press('Control+A');
    await page.keyboard.type(selector);
    await page.keyboard.press('Tab');
  };
  // Gives the title followed by the selectors of each step, such as ['Tea', 'p', 'b'] at the
  // start.
  const stored = () =>
    first.evaluate(() => {
      const [{flow}] = JSON.parse(localStorage['recorder-recordings-ng']);
      return [flow.title, ...flow.steps.map((step: {selectors: string[][]}) => step.selectors.join())];
    });
  await edit(first, 'i');
  await expect.poll(() => field(second).evaluate(input => (input as HTMLInputElement).value)).toBe('i');
  await second.getByRole('button', {name: 'Edit title'}).click();
  await second.keyboard.press('Control+A');
  await second.keyboard.type('Coffee\n');
  await first.getByText('Coffee').last().waitFor();
  // The title comes from the second window and 'i' from the first. Had the second window stored
  // the recording as it first read it, 'p' would be back.
  expect(await stored()).toEqual(['Coffee', 'i', 'b']);

  // The browser doesn't tell a window what it stored itself, so this one hasn't heard of the change yet.
  await second.evaluate(() => {
    localStorage['recorder-recordings-ng'] = localStorage['recorder-recordings-ng'].replace('Coffee', 'Milk');
  });
  // The edit is based on 'Coffee' while the storage says 'Milk', so it is turned down: neither 'u'
  // gets stored nor 'Milk' lost. After the message is confirmed, the window shows the stored
  // recording.
  await edit(second, 'u');
  await second.getByText('This recording was changed in another window').waitFor();
  expect(await stored()).toEqual(['Milk', 'i', 'b']);
  await second.getByRole('button', {name: 'OK'}).click();
  await second.getByText('Milk').last().waitFor();

  // Edits of a deleted recording would get lost.
  await first.getByRole('button', {name: 'Delete recording'}).click();
  await entry(second, 1).waitFor({state: 'detached'});
  await second.getByText('Nothing recorded yet').waitFor();
  await first.getByRole('button', {name: 'Create recording'}).last().click();
  await first.keyboard.type('Juice\n');
  // The second window opens the recording while the first is still making it.
  await second.getByRole('button', {name: 'Open recording: Juice'}).click();
  await first.getByText('End recording').click();
  // The button shows that recording has ended, before the storage is emptied.
  await first.getByRole('button', {name: 'Replay', exact: true}).waitFor();
  // As when the defaults are restored.
  await first.evaluate(() => localStorage.clear());
  await second.getByText('Nothing recorded yet').waitFor();
  expect(problems).toEqual([]);
});

test('what a window stores stays, although another one that is busy hears of it late', async () => {
  const site = await workbench.openSite('order');
  const {page: first} = await workbench.open('rorezuvu_app', site);
  const second = await openBeside(first);
  await second.evaluate("Main.Main.registriesForTest().views.showView('vavezo-recorder', true)");
  await second.getByRole('button', {name: 'Create recording'}).last().waitFor();
  // Not awaited here, because the loop has to block the second window for a second while the first
  // one stores three titles. The second window can handle the news of them only afterwards.
  const isBusy = second.evaluate(() => {
    const end = performance.now() + 1000;
    while (performance.now() < end);
  });
  for (const title of ['Tea', 'Coffee', 'Milk']) {
    await first.evaluate(title => {
      localStorage['recorder-recordings-ng'] = JSON.stringify([{storageName: 'a', flow: {title, steps: []}}]);
    }, title);
  }
  await isBusy;
  // The option needs to exist, not to be visible.
  await second.getByRole('option', {name: 'Milk'}).waitFor({state: 'attached'});
  // Had the second window written back what it heard first, 'Tea' or 'Coffee' would have replaced
  // the newest title.
  expect(await first.evaluate(() => localStorage['recorder-recordings-ng'])).toContain('Milk');
});

test('throttling profiles that two windows add all stay, and each window shows them at once', async () => {
  const site = await workbench.openSite('order');
  const {page: first, problems} = await workbench.open('rorezuvu_app', site);
  const second = await openBeside(first);
  // Leaves the form open with the name typed, so that a test can let something happen in the other
  // window before Enter.
  const startAdding = async (page: Page, name: string) => {
    await page.getByRole('button', {name: 'Add profile'}).click();
    await page.keyboard.type(name);
  };
  const add = async (page: Page, name: string) => {
    await startAdding(page, name);
    await page.keyboard.press('Enter');
  };
  for (const page of [first, second]) {
    await page.evaluate("Main.Main.registriesForTest().views.showView('throttling-conditions', true)");
  }
  await add(first, 'Near');
  await second.getByRole('cell', {name: 'Near'}).waitFor();
  // What is half typed stays.
  await startAdding(second, 'Mid');
  // The list of the second window changes while its form holds 'Mid'. If the form were rebuilt,
  // the keys that follow wouldn't complete the name to 'Midway'.
  await add(first, 'Slow');
  await first.getByRole('cell', {name: 'Slow'}).waitFor();
  await second.keyboard.type('way\n');
  for (const page of [first, second]) {
    for (const name of ['Near', 'Midway', 'Slow']) {
      await page.getByRole('cell', {name}).waitFor();
    }
  }
  const stored = await first.evaluate(() => JSON.parse(localStorage['custom-network-conditions']));
  // Three entries mean that no window stored its list over an addition of the other, and that none
  // was added twice.
  expect(stored).toHaveLength(3);
  expect(problems).toEqual([]);
});

test('a shortcut that is changed in one window shows in the other', async () => {
  const site = await workbench.openSite('order');
  const {page: first, problems} = await workbench.open('rorezuvu_app', site);
  const second = await openBeside(first);
  for (const page of [first, second]) {
    await page.evaluate("Main.Main.registriesForTest().views.showView('keybinds', true)");
  }
  const row = (page: Page) => page.locator('.keybinds-item', {hasText: 'Clear console history'});
  await row(first).hover();
  await row(first).getByRole('button').first().click();
  await first.getByRole('button', {name: 'Add a shortcut'}).click();
  // While the shortcut is being edited, the key press is recorded as its new key.
  await first.keyboard.press('F4');
  await first.getByRole('button', {name: 'Confirm changes'}).click();
  // The second window isn't reloaded, so the key has to appear in the list it already shows.
  await row(second).getByText('F4').waitFor();
  expect(problems).toEqual([]);
});

test('unsaved text in a file of the page outlives its window and takes the place of no other text', async () => {
  const site = await workbench.openSite({
    'index.html': '<script src="shop.js"></script>',
    'shop.js': 'total = () => 3',
  });
  const {page: first, problems} = await workbench.open('rorezuvu_app', site);
  const open = async () => {
    const page = await openBeside(first);
    await page.getByRole('tab', {name: 'Sources', exact: true}).click();
    await page.getByRole('treeitem', {name: 'shop.js,'}).click();
    return page;
  };
  // With `runBeforeUnload`, `close` doesn't wait until the page is gone, so the event is awaited
  // too. The page gets the chance to keep its unsaved text before the next window opens.
  const close = (page: Page) => Promise.all([page.waitForEvent('close'), page.close({runBeforeUnload: true})]);
  const pages = [await open(), await open()];
  // Two windows leave different unsaved texts for the same file, ending in ' + 0' and ' + 1'.
  for (const [index, page] of pages.entries()) {
    await expect.poll(() => editor(page).textContent()).toBe('total = () => 3');
    await type(page, ` + ${index}`);
  }
  await close(pages[0]);
  await close(pages[1]);
  const last = await open();
  // The text of the window closed last comes back first. The next window gets the other one, as
  // the first is already taken by a window that is open.
  await expect.poll(() => editor(last).textContent()).toBe('total = () => 3 + 1');
  const other = await open();
  await expect.poll(() => editor(other).textContent()).toBe('total = () => 3 + 0');

  await close(last);
  // Each pair is the file as served and the text after one undo. A file with nothing in common
  // with the old one has nothing to undo. One that still contains the old line shows the served
  // text first, and undo brings ' + 1' back. The unsaved text thus has to outlast the first round.
  for (const [text, undone] of [
    ['another = program', 'another = program'],
    ['// new\ntotal = () => 3', '// newtotal = () => 3 + 1'],
  ]) {
    site.setFile('shop.js', text);
    // The global marks the old document and vanishes with it, so 'complete' can only come from the
    // new one. An evaluation that fails during the reload counts as not ready.
    await site.evaluate('globalThis.isOld = true; location.reload()');
    await expect.poll(() => site.evaluate('!globalThis.isOld && document.readyState').catch(() => 0)).toBe('complete');
    const next = await open();
    // `textContent` joins the lines of the editor without a break, so the expected text loses its
    // break as well.
    await expect.poll(() => editor(next).textContent()).toBe(text.replace('\n', ''));
    await editor(next).click();
    await next.keyboard.press('Control+Z');
    await expect.poll(() => editor(next).textContent()).toBe(undone);
    await close(next);
  }
  expect(problems).toEqual([]);
});
