/*
 * Drives the inspector's debugging views in a browser against programs that really run, in Node,
 * in pages and in a connected app. Many tests share one path: debug() starts the program and opens
 * its file, user acts on the inspector and reads what it shows, and target speaks to the program
 * directly to start work or look at its state. A breakpoint has to be bound before the target is
 * told to run, or the program passes it. Calls that can end only after a resume are left
 * unawaited, since waiting for them would block the steps that resume.
 */
import {chromium} from 'playwright';
import {describe, expect, onTestFinished, test, vi} from 'vitest';
import {bundle} from '../frontend/testing/bundle.ts';
import {canEditScripts} from '../frontend/testing/canEditScripts.ts';
import {findBrowser} from '../scripts/browser.mjs';
import {debuggerUser} from './helpers/debuggerUser.ts';
import {connectApp} from './helpers/peers.ts';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();
const clipboard = {permissions: ['clipboard-read', 'clipboard-write']};

/**
 * The functions leave their results in seen through record, so a test can compare values after the
 * run. later calls a function from a timer, which lets the evaluation return before a breakpoint
 * stops the program. total exists twice in checkOut: for count 3 it is 30 in the function and 4 in
 * the block. The long interval keeps a Node process alive. Tests name lines by number, such as 9
 * for 'outer', so a line added above shifts what they expect.
 */
const SHOP = `function priceOf(net, factor) {
  let gross = net * factor;
  record('gross', gross);
  return gross;
}

async function checkOut(count) {
  let total = count * 10;
  record('outer', total);
  if (count > 0) {
    let total = count + 1;
    record('inner', total);
    record('price', priceOf(total, 2));
  }
  try {
    await new Promise(resolve => setTimeout(resolve));
  } finally {
    record('final', total);
  }
  return total;
}

function fail(reason) {
  throw new RangeError(reason);
}

globalThis.seen = {};
globalThis.record = Reflect.set.bind(null, seen);
globalThis.later = function start(name, argument) {
  setTimeout(() => ({checkOut, fail, priceOf})[name](argument));
};
setInterval(() => {}, 1e6);
`;

/**
 * The last form joins all lines by dropping each line break and the spaces after it. That works
 * only while the statements in SHOP end with a semicolon or a brace and it has no line comment,
 * which would swallow the rest of the program.
 */
const forms = {
  'a script': {file: 'shop.js', files: async () => ({'shop.js': SHOP})},
  'a source-mapped bundle': {file: 'shop.ts', files: () => bundle({'shop.ts': SHOP})},
  'a pretty-printed script': {file: 'shop.js', files: async () => ({'shop.js': SHOP.replace(/\n\s*/g, '')})},
};

/** Runs the first of the files in a Node process or in a page, and opens it in the Sources panel. */
async function debug(runtime: 'Node' | 'page', files: Record<string, string>, file: string) {
  // The first key names the script that the page loads, so the entry script has to come first in
  // files. An index.html among them would replace this one, as they are spread after it.
  const html = `<script src="${Object.keys(files)[0]}"></script>`;
  const target =
    runtime === 'Node'
      ? await workbench.startNode(files, {waits: false})
      : await workbench.openSite({'index.html': html, ...files});
  const entry = runtime === 'Node' ? 'js_app' : 'rorezuvu_app';
  const opened = await workbench.open(entry, target, {panel: 'console', context: clipboard});
  await opened.page.getByRole('tab', {name: 'Sources'}).click();
  const user = debuggerUser(opened.page);
  await user.runs();
  await user.open(file);
  return {...opened, target, user};
}

describe.each(['Node', 'page'] as const)('in a %s', runtime => {
  test.each(Object.entries(forms))('%s is debugged from breakpoint to exception', async (_, {file, files}) => {
    const {page, problems, target, user} = await debug(runtime, await files(), file);
    await user.clickGutter(/'price'/);
    await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
    await target.evaluate("later('checkOut', 3)");

    await user.standsAt(/'price'/);
    await user.sees(user.message).toEqual(['Paused on breakpoint']);
    await user.sees(user.stack.first()).toEqual(['checkOut']);
    await user.sees(page.locator('.async-header')).toContainEqual(expect.stringMatching(/Timeout/));
    // Both variables named total are in scope: 3 + 1 in the block and 3 * 10 in the function.
    await user.sees(user.variables).toEqual(expect.arrayContaining(['total: 4', 'total: 30', 'count: 3']));
    await user.inlineValues(/count \* 10/).toContain('total = 30');
    await user.inlineValues(/count \+ 1/).toContain('total = 4');
    await page.locator('.breakpoint-item.hit').waitFor();
    await page.mouse.move(...(await user.pointAt(/count \* 10/, 'count')));
    await user.sees(page.locator('[jslog*="sources.object-properties"]')).toEqual(['3']);

    await page.keyboard.press('F11');
    await user.standsAt(/net \* factor/);
    await user.sees(user.stack.nth(1)).toEqual(['checkOut']);
    await page.keyboard.press('F10');
    // The bundler joins the two statements that follow.
    await user.standsAt(/'gross'|return gross/);

    await user.variables.filter({hasText: 'gross: 8'}).locator('.value').dblclick();
    // The text is evaluated in the paused frame, where net is 4 and factor is 2: 4 * 12 + 2 = 50.
    // It replaces 4 * 2 = 8, so 50 must also turn up as gross and price in seen at the end.
    await page.keyboard.type('net * 12 + factor');
    await page.keyboard.press('Enter');
    await user.inlineValues(/net \* factor/).toContain('gross = 50');

    await user.evaluate('gross + factor');
    await user.sees(page.locator('.console-user-command-result')).toEqual(['52']);

    // Stepping out ends at the call again, as record has yet to receive the price.
    await page.keyboard.press('Shift+F11');
    await user.standsAt(/'price'/);
    // These steps stay with the function across its await: the second one ends in finally, after
    // the timer has resolved the promise.
    await page.keyboard.press('F10');
    await user.standsAt(/await/);
    await page.keyboard.press('F10');
    await user.standsAt(/'final'/);
    await page.keyboard.press('F8');
    await user.runs();
    await expect.poll(() => target.evaluate('seen')).toEqual({outer: 30, inner: 4, gross: 50, price: 50, final: 30});

    await page.getByText('Pause on uncaught exceptions').click();
    // Node ends a process at an uncaught exception unless a listener is there, and the test still
    // needs the process. A page has no process object, so optional chaining skips that part. later
    // throws from its timer, outside this evaluation.
    await user.evaluate("globalThis.process?.on('uncaughtException', () => {}), later('fail', 'sold out')");
    await user.standsAt(/throw/);
    await user.sees(user.message).toEqual(['Paused on exception RangeError: sold out']);
    await page.getByRole('button', {name: /^Resume script/}).click();
    await user.runs();
    expect(problems).toEqual([]);
  });
});

test('a Node process stops at caught exceptions alone, and both boxes for them say so', async () => {
  const {page, problems, user} = await debug('Node', {'shop.js': SHOP}, 'shop.js');
  await page.getByText('Pause on caught exceptions').first().click();
  const boxes = page.getByRole('checkbox', {name: 'Pause on caught exceptions', checked: true});
  // The pane has a box in a row with the same role.
  await expect.poll(() => boxes.locator('visible=true').count()).toBe(3);
  // The timer lets the evaluation finish before the throw. The catch follows at once, so only the
  // option for caught exceptions can stop here.
  await user.evaluate("setTimeout(() => { try { throw 'sold out'; } catch {} })");
  await user.sees(user.message).toEqual(['Paused on exception sold out']);
  expect(problems).toEqual([]);
});

test('a breakpoint beside the tag of an inline script stops the next load, also after the inspector was reloaded', async () => {
  const target = await workbench.openSite({'index.html': '<script>var count = 3;\ncount++;</script>'});
  const {page, problems} = await workbench.open('rorezuvu_app', target, {panel: 'sources'});
  const user = debuggerUser(page);
  await user.open('(index)');
  await user.clickGutter('var count');
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await page.reload();
  await started(page);
  await user.sees(page.locator('.breakpoint-item')).toEqual(['<script>var count = 3; 1']);
  // The load stops at the breakpoint, so the answer to this command isn't awaited. A rejection is
  // swallowed, as it would otherwise count as unhandled.
  void target.send('Page.reload').catch(() => {});
  await user.standsAt(/var count/);
  await page.keyboard.press('F8');
  await user.runs();
  expect(problems).toEqual([]);
});

test('conditions and logpoints are edited below their line, and an empty logpoint is a plain breakpoint', async () => {
  const {page, problems, target, user} = await debug('page', {'shop.js': SHOP}, 'shop.js');
  const typeIntoDialog = async (text: string) => {
    // Keys go to whatever has the focus, so typing has to wait until the editor below the line has
    // it.
    await page.locator('.condition-editor:focus-within').waitFor();
    await page.keyboard.insertText(text);
    await page.keyboard.press('Enter');
  };
  await user.clickGutter(/'outer'/, {button: 'right'});
  await user.choose('Add logpoint');
  await typeIntoDialog("record('logged', count)");
  await user.clickGutter(/'inner'/, {modifiers: ['Control']});
  await typeIntoDialog('count === 2');
  for (const kind of ['logpoint', 'conditional']) {
    await page.locator(`.cm-breakpoint-${kind}:not(.cm-breakpoint-unbound)`).waitFor();
  }
  // With count 1 the condition is false: the program runs to its end, the logpoint records 1, and
  // final is 1 * 10. With count 2 it stops at 'inner'.
  await target.evaluate("later('checkOut', 1)");
  await expect.poll(() => target.evaluate('seen')).toMatchObject({logged: 1, final: 10});
  await target.evaluate("later('checkOut', 2)");
  await user.standsAt(/'inner'/);

  // A click with Ctrl runs to a marked place.
  await page.keyboard.down('Control');
  await page.locator('.cm-continueToLocation').filter({hasText: 'priceOf'}).click();
  await page.keyboard.up('Control');
  await user.standsAt(/'price'/);
  await user.clickGutter(/'final'/, {button: 'right'});
  await user.choose('Continue to here');
  await user.standsAt(/'final'/);
  await page.keyboard.press('F8');
  // The rows move up from under the pointer when the message goes.
  await page.locator('.paused-status').waitFor({state: 'hidden'});

  await page.locator('.breakpoint-item.logpoint').hover();
  await page.locator('.breakpoint-item.logpoint [data-edit-breakpoint]').click();
  await typeIntoDialog(' ');
  await user.sees(page.locator('.breakpoint-item:not(.logpoint, .conditional-breakpoint) .location')).toEqual(['9']);

  // The pane by keys: down to the first breakpoint, which is switched off.
  await page.locator('.pause-on-uncaught-exceptions').focus();
  for (const key of ['End', 'ArrowLeft', 'ArrowRight', 'Space']) {
    await page.keyboard.press(key);
  }
  await user.sees(page.locator('.cm-breakpoint-disabled')).toEqual(['9']);
  expect(problems).toEqual([]);
});

test('breakpoints follow an edit of the running script, and stay deactivated', async () => {
  const {page, problems, target, user} = await debug('Node', {'shop.js': SHOP}, 'shop.js');
  // Whether a process takes over a changed script depends on its runtime, so the expectations
  // below split on this one answer.
  const canEdit = await canEditScripts(target);
  await user.clickGutter(/net \* factor/);
  await user.line(/'gross'/).click();
  await page.keyboard.press('Control+b');
  await user.sees(page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)')).toEqual(['2', '3']);
  await page.getByRole('button', {name: /^Deactivate breakpoints/}).click();

  // The first breakpoint moves to where the second has been.
  await user.line('function priceOf').click();
  await page.keyboard.press('Enter');
  await page.keyboard.insertText('factor++;');
  await user.sees(page.locator('.cm-breakpoint-disabled')).toEqual(['3', '4']);
  await page.keyboard.press('Control+s');
  await user.sees(page.locator('.breakpoint-item .location')).toEqual(['3', '4']);
  if (canEdit) {
    await user
      .sees(page.locator('.cm-breakpoint:not(.cm-breakpoint-disabled, .cm-breakpoint-unbound)'))
      .toEqual(['3', '4']);
  } else {
    await page.getByText('The process can’t take over the edited script').waitFor();
    await user.sees(page.locator('.cm-breakpoint-disabled')).toEqual(['3', '4']);
  }

  // The button is named after what a click would do next. Finding Activate here shows that neither
  // the edit nor the save has switched the breakpoints on again.
  await page.getByRole('button', {name: /^Activate breakpoints/}).click();
  await page.getByRole('button', {name: /^Deactivate breakpoints/}).waitFor();
  await user.evaluate("later('checkOut', 3)");
  await user.standsAt(/net \* factor/);
  // checkOut(3) passes 3 + 1 = 4 as net and 2 as factor. With the edit, factor++ has run before
  // this line and makes it 3; otherwise the old text runs and it stays 2.
  await user.inlineValues('function priceOf').toBe(`net = 4, factor = ${canEdit ? 3 : 2}`);
  expect(problems).toEqual([]);
});

test('a script that is edited and saved during a pause runs on with the edit, or shows the text that runs', async () => {
  const {page, problems, target, user} = await debug('Node', {'shop.js': SHOP}, 'shop.js');
  const canEdit = await canEditScripts(target);
  await user.clickGutter(/net \* factor/);
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await target.evaluate("later('priceOf', 3)");
  await user.standsAt(/net \* factor/);
  await user.line(/count \* 10/).click();
  await page.keyboard.press('Home');
  // The next keys belong to the same file, although the program goes on in the text without the edit.
  await page.keyboard.press('Enter');
  await page.keyboard.insertText('record("edited", true);');
  await page.getByRole('tab', {name: 'shop.js*'}).waitFor();
  await page.keyboard.press('Control+s');
  await page.getByRole('tab', {name: 'shop.js', exact: true}).waitFor();
  await page.keyboard.press('F10');
  await user.standsAt(/'gross'/);
  // A second tab has the old text, if that still runs.
  await user
    .sees(page.locator('#sources-panel-sources-view').getByRole('tab'))
    .toEqual(['shop.js', ...(canEdit ? [] : [expect.stringMatching(/^VM\d+ shop\.js$/)])]);
  await page.keyboard.press('F8');
  await user.runs();
  await target.evaluate("later('checkOut', 0)");
  const seen = ['gross', ...(canEdit ? ['edited'] : []), 'outer', 'final'];
  await expect.poll(() => target.evaluate('Object.keys(seen)')).toEqual(seen);
  expect(problems).toEqual([]);
});

test('edits that are undone or thrown away leave a breakpoint where it was', async () => {
  const {page, problems, target, user} = await debug('page', {'shop.js': SHOP}, 'shop.js');
  const muted = page.locator('.cm-breakpoint-disabled');
  await user.clickGutter(/'gross'/);
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Delete');
  await user.sees(muted).toEqual(['1']);
  await page.getByRole('tab', {name: 'shop.js*'}).waitFor();
  await page.keyboard.press('Control+z');
  await user.sees(page.locator('.cm-breakpoint:not(.cm-breakpoint-disabled, .cm-breakpoint-unbound)')).toEqual(['3']);
  await page.getByRole('tab', {name: 'shop.js', exact: true}).waitFor();

  await page.keyboard.press('Control+Home');
  await page.keyboard.press('Enter');
  await user.sees(muted).toEqual(['4']);
  // Closing the tab throws the unsaved line away, so 4 must give way to 3 again, the line in the
  // saved file.
  await page.keyboard.press('Alt+w');
  await user.open('shop.js');
  await user.sees(page.locator('.cm-breakpoint:not(.cm-breakpoint-disabled, .cm-breakpoint-unbound)')).toEqual(['3']);
  await target.evaluate("later('checkOut', 3)");
  await user.standsAt(/'gross'/);
  expect(problems).toEqual([]);
});

test('a snippet runs by its keys and stops at its breakpoint, which formatting leaves with its code', async () => {
  const {page, problems, runAction, user} = await debug('page', {'shop.js': SHOP}, 'shop.js');
  await runAction('sources.create-snippet');
  await page.getByRole('button', {name: 'Run snippet'}).waitFor();
  await page.locator('.cm-content:focus').waitFor();
  await page.keyboard.insertText('var a=1;var b=2;\nvar c=3;\nvar d=4;\n');
  await user.clickGutter('var c');
  const note = page.getByText('Save the file to change its breakpoints.');
  await note.waitFor();
  await user.line('var c').click();
  await page.keyboard.press('Control+s');
  // The text moves up when the note goes.
  await note.waitFor({state: 'detached'});
  await user.clickGutter('var c');
  await user.sees(page.locator('.cm-breakpoint')).toEqual(['2']);
  await page.getByRole('button', {name: /^Format/}).click();
  await user.line('var a = 1').click();
  await page.keyboard.press('Control+Enter');
  // The Console comes into view, and the editor keeps the focus.
  await page.getByRole('textbox', {name: 'Console prompt'}).waitFor();
  await page.locator('#sources-panel-sources-view .cm-content:focus').waitFor();
  await user.standsAt(/var c = 3/);
  await user.sees(user.message).toEqual(['Paused on breakpoint']);
  await user.sees(page.locator('.breakpoint-item')).toEqual(['var c = 3; 3']);
  await page.keyboard.press('F8');
  await user.runs();

  // The scripts of earlier runs are still there, with other code in the breakpoint's new line.
  for (const line of ['4', '5']) {
    // Each turn puts a line in front, so var c moves from 3 to 4 and then to 5. In the script of
    // the run before, that number belongs to var d, so a position taken from the older script
    // would be wrong.
    await user.line('var a = 1').click();
    await page.keyboard.press('Home');
    await page.keyboard.insertText('var z;\n');
    await page.keyboard.press('Control+Enter');
    await user.standsAt(/var c = 3/);
    await user.sees(page.locator('.breakpoint-item.hit')).toEqual([`var c = 3; ${line}`]);
    await page.keyboard.press('F8');
    await user.runs();
  }
  // Results lead to the text that gave them, which the latest run has in common with the file.
  await user.sees(page.locator('.console-message-anchor').last()).toEqual([expect.stringMatching(/^Script snippet/)]);

  await page.getByRole('treeitem', {name: 'Script snippet #1'}).click({button: 'right'});
  await user.choose('Rename');
  await page.locator('.navigator-tree .tree-element-title:focus').waitFor();
  await page.keyboard.insertText('sums');
  await page.keyboard.press('Enter');
  await user.sees(page.locator('.group-header-title')).toEqual(['sums']);
  await user.sees(page.locator('.breakpoint-item')).toEqual(['var c = 3; 5']);
  await page.getByRole('treeitem', {name: 'sums'}).click({button: 'right'});
  const download = page.waitForEvent('download');
  await user.choose('Save as');
  expect((await download).suggestedFilename()).toBe('sums.js');
  expect(problems).toEqual([]);
});

test('a snippet that was just typed leads to the breakpoint in the file whose function it calls', async () => {
  const {page, problems, runAction, target, user} = await debug('page', {'shop.js': SHOP}, 'shop.js');
  await user.clickGutter(/'gross'/);
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await runAction('sources.create-snippet');
  await page.getByRole('button', {name: 'Run snippet'}).waitFor();
  await page.locator('.cm-content:focus').waitFor();
  // The snippet is run without a save by the test. The stop is in shop.js, so the view has to
  // leave the snippet for that file.
  await page.keyboard.insertText('priceOf(1, 2)');
  await page.keyboard.press('Control+Enter');
  await user.standsAt(/'gross'/);
  await page.keyboard.press('F8');
  await user.runs();

  // While the user is typing, the snippet stays.
  await page.getByRole('tab', {name: 'Script snippet'}).click();
  await user.line('priceOf').click();
  // The pause falls between the 1 and the 2. Both digits must end up behind the call, as
  // priceOf(1, 2)12, which shows that the focus didn't move to shop.js when the program stopped.
  await page.keyboard.type('1');
  await page.getByRole('tab', {name: /^Script snippet.*\*$/}).waitFor();
  await target.evaluate("later('priceOf', 1)");
  await user.sees(user.message).toEqual(['Paused on breakpoint']);
  await page.keyboard.type('2');
  await user.line('priceOf(1, 2)12').waitFor();
  await page.keyboard.press('F8');
  await user.runs();
  // A star here would mean that a key had gone into the file where the program stopped.
  expect(await page.getByRole('tab', {name: 'shop.js*'}).count()).toBe(0);
  expect(problems).toEqual([]);
});

test('watches follow the frame and outlast a step while typed; hovering changes nothing', async () => {
  const {page, problems, target, user} = await debug('Node', {'shop.js': SHOP}, 'shop.js');
  const sent: string[] = [];
  await page.exposeFunction('noteSent', (message: string) => sent.push(message));
  // Replacing send on the prototype also reaches sockets that are already open, since the method
  // is looked up at each call. From here on, what the inspector sends from its page is recorded in
  // sent.
  await page.evaluate(`{
    const {send} = WebSocket.prototype;
    WebSocket.prototype.send = function (message) { send.call(this, message); noteSent(message); };
  }`);
  await user.clickGutter(/'gross'/);
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await target.evaluate("later('checkOut', 3)");
  await user.standsAt(/'gross'/);

  await page.mouse.dblclick(...(await user.pointAt(/net \* factor/, 'factor')));
  await page.mouse.click(...(await user.pointAt(/net \* factor/, 'factor')), {button: 'right'});
  await user.choose('Add selected text to watches');
  await user.sees(user.watches).toEqual(['factor: 2']);
  await user.addWatch('1 +');
  await page.keyboard.press('Enter');
  await user.addWatch("'x'.repeat(");
  // The step is made while the field is half filled. The text typed afterwards must complete the
  // same expression, 'x'.repeat(20000), so the field has to survive the update of the pane.
  await page.keyboard.press('F10');
  await user.standsAt(/return gross/);
  await page.keyboard.insertText('20000)');
  await page.keyboard.press('Enter');
  await user
    .sees(user.watches)
    .toEqual([
      'factor: 2',
      expect.stringMatching(/^1 \+: SyntaxError/),
      expect.stringMatching(/^'x'.repeat\(20000\): "xxx/),
    ]);
  await user.watches.last().locator('.name').click({button: 'right'});
  await user.choose('Copy value');
  await expect.poll(() => page.evaluate('navigator.clipboard.readText()')).toBe(`"${'x'.repeat(20_000)}"`);

  // A value that is still being typed is assigned before the program goes on.
  await user.variables.filter({hasText: 'gross: '}).locator('.value').dblclick();
  await page.keyboard.type('99');
  // The value was typed without Enter. The step has to store 99 first and then run return gross,
  // or the return value would be 8.
  await page.keyboard.press('F10');
  await user.sees(user.variables).toContain('Return value: 99');

  await page.keyboard.press('Control+.');
  await user.standsAt(/'price'/);
  await user.sees(user.watches.first()).toEqual(['factor: <not available>']);
  await user.stack.first().click({button: 'right'});
  await user.choose('Copy stack trace');
  await expect
    .poll(() => page.evaluate('navigator.clipboard.readText()'))
    .toMatch(/^priceOf \(shop.js:4\)\ncheckOut \(shop.js:13\)\n/);

  // The selected statement would set a property.
  await user.line(/'final'/).click();
  // With the whole statement selected, hovering over it asks for the value of record('final',
  // total), which would add final to seen if it took effect.
  await page.keyboard.press('Shift+Home');
  await page.mouse.move(...(await user.pointAt(/'final'/, 'record')));
  // The expression must really have been sent. Without this wait, the last check on seen would
  // also hold if the hover had done nothing.
  await expect.poll(() => sent.some(message => message.includes("record('final'"))).toBe(true);
  await page.keyboard.press('End');
  await page.mouse.move(...(await user.pointAt(/count \+ 1/, 'count')));
  await user.sees(page.locator('[jslog*="sources.object-properties"]')).toEqual(['3']);
  expect(await target.evaluate("'final' in seen")).toBe(false);
  expect(problems).toEqual([]);
});

test("a pause that is asked for comes in the page's own next script, not in the inspector's", async () => {
  const source = 'var count = 3;\nonmousedown = () => {\n  count++;\n};\n';
  const target = await workbench.openSite({'index.html': '<script src="shop.js"></script>', 'shop.js': source});
  const {page, problems} = await workbench.open('rorezuvu_app', target, {panel: 'sources'});
  const user = debuggerUser(page);
  await user.runs();
  // The page is idle, so the pause stays pending. Evaluating the watches runs code in the page
  // too, and must neither use up the pause nor stop.
  await page.keyboard.press('F8');
  await page.getByText('Watch', {exact: true}).click();
  await user.addWatch('count');
  await page.keyboard.press('Enter');
  await user.sees(user.watches).toEqual(['count: 3']);
  await user.addWatch('({count})');
  await page.keyboard.press('Enter');
  await user.sees(user.watches).toEqual(['count: 3', '({count}): Object']);
  await user.watches.last().click();
  await user.sees(user.section('watch').locator('.name-and-value')).toContain('count: 3');
  const press = {type: 'mousePressed', x: 9, y: 9, button: 'left', clickCount: 1};
  // The press is answered only when the handler has finished, which takes a resume. So the promise
  // is kept and awaited after F8.
  const pressed = target.send('Input.dispatchMouseEvent', press);
  await user.standsAt(/count\+\+/);
  await page.keyboard.press('F8');
  await pressed;
  await user.runs();
  await user.evaluate('count');
  await user.sees(page.locator('.console-user-command-result')).toEqual(['4']);
  expect(problems).toEqual([]);
});

test('a worker pauses as a thread of its own, and waits its turn while the page is paused', async () => {
  const files = {
    'main.js': "globalThis.worker = new Worker('worker.js');\nfunction stop() {\n  debugger;\n}",
    'worker.js': 'onmessage = ({data}) => {\n  const twice = data * 2;\n  postMessage(twice);\n};',
  };
  const {page, problems, target, user} = await debug('page', files, 'worker.js');
  await user.clickGutter('postMessage');
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await target.evaluate('worker.postMessage(21)');
  await user.standsAt(/postMessage/);
  await user.inlineValues('const twice').toBe('twice = 42');
  await target.evaluate('setTimeout(stop)');
  // The page pauses second and doesn't take over the view: the worker stays selected until the
  // page's thread is clicked.
  await user.sees(page.locator('.thread-item')).toEqual([expect.stringMatching(/paused/), 'worker.js paused']);
  await user.sees(page.locator('.thread-item.selected')).toEqual(['worker.js paused']);

  await page.locator('.thread-item').first().click();
  await user.standsAt(/debugger/);
  await page.keyboard.press('F8');
  // With the page running again, the view returns to the thread that is still paused. The page
  // then ends that worker, and a paused thread that vanishes must not leave the inspector in its
  // paused state.
  await user.standsAt(/postMessage/);
  await target.evaluate('worker.terminate()');
  await user.runs();
  expect(problems).toEqual([]);
});

test('frames of other sites are named in Threads, also at the root of their host', async () => {
  // The frames get the same document. Without the comparison of origins, each frame would add two
  // more, without end.
  const site = await workbench.openSite({
    'index.html': `<script>
      if (location.origin === '{{origin}}') {
        for (const path of ['', 'index.html']) {
          document.documentElement.append(Object.assign(document.createElement('iframe'), {src: '{{otherOrigin}}/' + path}));
        }
      }
    </script>`,
  });
  const {page, showView} = await workbench.open('rorezuvu_app', site, {panel: 'sources'});
  await showView('sources.threads');
  const names = () => page.locator('.thread-item-title').allTextContents();
  // The names are sorted because the frames can turn up in either order; capitals sort first, so
  // Main leads. The root address has no file name, so its host and a slash are shown instead.
  await expect
    .poll(async () => (await names()).sort())
    .toEqual(['Main', 'index.html', `${new URL(site.otherOrigin).host}/`]);
});

test.each(['reloaded', 'closed'])('a page keeps its breakpoints if the inspector is %s before a pause', async end => {
  const {page, target} = await debug('page', {'main.js': 'globalThis.runs = 1;\ndebugger;'}, 'main.js');
  await page.keyboard.press('F8');
  await page.getByRole('button', {name: /^Pause script/, disabled: true}).waitFor();
  let next = page;
  if (end === 'reloaded') {
    await page.reload();
  } else {
    next = await page.context().newPage();
    await page.close();
    // This reload falls between two inspectors, with the old tab closed and the new one still
    // empty. main.js contains debugger, which must not hold the page while nobody is there to
    // resume it.
    await target.send('Page.reload');
    await next.goto(page.url());
  }
  await started(next);
  const user = debuggerUser(next);
  await next.getByRole('tab', {name: 'Sources'}).click();
  await user.runs();
  void target.evaluate('debugger;');
  await user.standsAt(/debugger/);
  await next.keyboard.press('F8');
  await user.runs();
  void target.send('Page.reload').catch(() => {});
  await user.standsAt(/debugger/);
});

test('a breakpoint in a service worker stops at its first event after each start', async () => {
  const site = await workbench.openSite({
    'index.html': '<script>navigator.serviceWorker.register("worker.js")</script>',
    'worker.js': 'onmessage = ({data}) => {\n  console.log(data);\n};\n',
  });
  await site.addressOf('service_worker');
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'sources'});
  const user = debuggerUser(page);
  await user.open('worker.js');
  await user.clickGutter(/console/);
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await site.send('ServiceWorker.enable');
  for (let start = 1; start <= 3; start++) {
    // The message starts the stopped worker afresh and is also its first event. The breakpoint
    // therefore has to be in place before the handler runs, on each of the three starts.
    await site.send('ServiceWorker.stopAllWorkers');
    await site.evaluate('navigator.serviceWorker.ready.then(({active}) => active.postMessage("tea"))');
    await user.standsAt(/console/);
    await page.keyboard.press('F8');
    await user.runs();
  }
});

test('an idle Node process with a further client runs on if the inspector is reloaded or closed before a pause', async () => {
  const {page, target, user} = await debug('Node', {'shop.js': SHOP}, 'shop.js');
  const askForPause = async () => {
    await page.keyboard.press('F8');
    await page.getByRole('button', {name: /^Pause script/, disabled: true}).waitFor();
  };
  await askForPause();
  await page.reload();
  // If the pause were still pending, this evaluation would be the next script, stop at once and
  // never answer. The program's own timer is too far off to take the pause instead.
  expect(await target.evaluate('6 * 7')).toBe(42);
  await started(page);
  await page.getByRole('tab', {name: 'Sources'}).click();
  await user.runs();
  await askForPause();
  await page.close();
  expect(await target.evaluate('6 * 7')).toBe(42);
});

test('a Node process runs on if the tab of its inspector goes elsewhere, and Back offers to connect again', async () => {
  // As users have it, the browser keeps a page that was left.
  const ignoreDefaultArgs = ['--disable-back-forward-cache'];
  const otherBrowser = await chromium.launch({executablePath: findBrowser() ?? undefined, ignoreDefaultArgs});
  onTestFinished(() => otherBrowser.close());
  const server = `const {createServer} = require('node:http');
globalThis.server = createServer((request, response) => { debugger; response.end('served'); }).listen(0, '127.0.0.1');`;
  const node = await workbench.startNode(server, {waits: false});
  // Port 0 asks the system for a free port, which is known only once the server listens. Until
  // then address() gives null and the wait goes on.
  const port = await vi.waitUntil(() => node.evaluate('globalThis.server?.address()?.port'));
  // The test's own connection ends here, so it can't be the client whose presence makes debugger
  // stop the process.
  node.disconnect();
  const ask = () => fetch(`http://127.0.0.1:${port}`).then(response => response.text());
  const {page} = await workbench.open('js_app', node, {panel: 'sources', otherBrowser});
  const user = debuggerUser(page);
  const leave = () => page.goto(`http://${workbench.program.address}/health`);
  await user.runs();
  await leave();
  // Each request runs into debugger. An answer comes only if no client is left to hold the process
  // there.
  expect(await ask()).toBe('served');

  await page.evaluate('history.back()');
  const reconnect = page.getByRole('button', {name: 'Reconnect RorEzuvu'});
  await reconnect.click();
  // The page that is left keeps the button.
  await reconnect.waitFor({state: 'detached'});
  await started(page);
  await user.runs();
  // The second round leaves while a pause is pending, which must be gone with the page as well.
  await page.keyboard.press('F8');
  await page.getByRole('button', {name: /^Pause script/, disabled: true}).waitFor();
  await leave();
  expect(await ask()).toBe('served');
});

test('a Node server that is paused while it waits stops at its next request, and then answers it', async () => {
  const server = `const {createServer} = require('node:http');
globalThis.server = createServer((request, response) => response.end('served')).listen(0, '127.0.0.1');`;
  const {page, problems, target, user} = await debug('Node', {'server.js': server}, 'server.js');
  const port = await target.evaluate('server.address().port');
  await page.keyboard.press('F8');
  await page.getByRole('button', {name: /^Pause script/, disabled: true}).waitFor();
  // The request is what makes the waiting process run script again. Its answer is held back by the
  // pause, so it is awaited only after F8.
  const answer = fetch(`http://127.0.0.1:${port}`).then(response => response.text());
  await user.sees(user.message).toEqual(['Debugger paused']);
  await user.sees(user.variables).toContainEqual(expect.stringMatching(/^this: /));
  await page.keyboard.press('F8');
  expect(await answer).toBe('served');
  expect(problems).toEqual([]);
});

test('a pause that is still to come outlasts the opening of another inspector', async () => {
  const {page, target, user} = await debug('page', {'main.js': 'globalThis.runs = 1;'}, 'main.js');
  await page.keyboard.press('F8');
  await page.getByRole('button', {name: /^Pause script/, disabled: true}).waitFor();
  const other = await page.context().newPage();
  await other.goto(page.url());
  await started(other);
  // This is the first script to run in the page after the request, so it takes the pause. The stop
  // is expected in the first inspector, the one that asked for it.
  void target.evaluate('runs += 1');
  await user.standsAt(/runs \+= 1/);
});

test('a page that is reloaded as soon as its inspector is open runs to the breakpoint that is set then', async () => {
  const files = {
    'index.html': '<script src="main.js"></script>',
    'main.js': 'globalThis.runs = 1;\nglobalThis.runs++;',
  };
  const target = await workbench.openSite(files);
  const {page} = await workbench.open('rorezuvu_app', target, {panel: 'console'});
  const user = debuggerUser(page);
  // No wait stands between these reloads, so they can fall into the time in which the inspector is
  // still busy with the document before.
  for (let count = 0; count < 3; count++) {
    await page.keyboard.press('Control+r');
  }
  await page.getByRole('tab', {name: 'Sources'}).click();
  await user.runs();
  await user.open('main.js');
  await user.clickGutter(/runs\+\+/);
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await page.keyboard.press('Control+r');
  await user.standsAt(/runs\+\+/);
});

// The last column lists where the first reload has to halt. A pending pause halts at the first
// statement and then at debugger, a step only at debugger. In the second reload both rows expect
// debugger alone, as the pause has been used up.
test.each([
  ['a pause', 'F8', [/runs = 1/, /debugger/]],
  ['a step', 'Shift+F11', [/debugger/]],
])('%s that is still to come leaves the next document its breakpoints', async (_, key, stops) => {
  const {page, problems, target, user} = await debug('page', {'main.js': 'globalThis.runs = 1;\ndebugger;'}, 'main.js');
  if (key !== 'F8') {
    // A step needs a pause to start from. The timer's callback has no caller, so stepping out of
    // it lets the page run on with nothing left to stop at.
    await target.evaluate('void setTimeout(() => { debugger; })');
    await user.standsAt(/setTimeout/);
  }
  await page.keyboard.press(key);
  await (key === 'F8' ? page.getByRole('button', {name: /^Pause script/, disabled: true}).waitFor() : user.runs());
  for (const expected of [stops, [/debugger/]]) {
    void target.send('Page.reload').catch(() => {});
    for (const text of expected) {
      await user.standsAt(text);
      await page.keyboard.press('F8');
    }
    await user.runs();
  }
  expect(problems).toEqual([]);
});

test('a typed value that takes forever can be terminated, also after the key to go on', async () => {
  const {page, problems, target, user} = await debug('page', {'shop.js': SHOP}, 'shop.js');
  await user.clickGutter(/'gross'/);
  await page.locator('.cm-breakpoint:not(.cm-breakpoint-unbound)').waitFor();
  await target.evaluate("later('priceOf', 1)");
  await user.standsAt(/'gross'/);
  await user.variables.filter({hasText: 'net: 1'}).locator('.value').dblclick();
  await page.keyboard.type('(() => { for (;;); })()');
  // The key assigns the typed value before it resumes, and this value never finishes evaluating.
  // The page is stuck in that evaluation, not in its own code.
  await page.keyboard.press('F8');
  await page.getByRole('button', {name: /^Resume script/}).hover();
  // Holding the button down brings up further actions, and the release picks the one under the
  // pointer.
  await page.mouse.down();
  await page.getByRole('button', {name: 'Terminate current JavaScript call'}).hover();
  await page.mouse.up();
  await user.runs();
  await expect.poll(() => target.evaluate('1 + 1')).toBe(2);
  expect(problems).toEqual([]);
});

test('a link to an original source that is missing opens the compiled script', async () => {
  const map = {version: 3, sources: ['../src/server.ts'], names: [], mappings: 'AAIA'};
  const node = await workbench.startNode(
    {
      'dist/server.js': `console.log('serving'); setInterval(() => {}, 1000);\n//# ${'sourceMappingURL'}=server.js.map`,
      'dist/server.js.map': JSON.stringify(map),
    },
    {waits: false},
  );
  const {page} = await workbench.open('js_app', node, {panel: 'console'});
  // The map labels this link with a source that isn't among the program's files, so the click has
  // to end in the compiled server.js.
  await page.getByText('server.ts:5').click();
  await page.getByRole('tab', {name: 'server.js', selected: true}).waitFor();
  await debuggerUser(page).line('serving').waitFor();
});

test('a WebAssembly module shows its disassembly and stops at a breakpoint', async () => {
  // Exports add(i32, i32).
  const bytes = 'AGFzbQEAAAABBwFgAn9/AX8DAgEABwcBA2FkZAAACgkBBwAgACABags=';
  const source = `const module = new WebAssembly.Module(Uint8Array.from(atob('${bytes}'), c => c.charCodeAt(0)));
const {add} = new WebAssembly.Instance(module).exports;
function run() {
  debugger;
  globalThis.sum = add(40, 2);
}`;
  const {page, problems, target, user} = await debug('page', {'main.js': source}, 'main.js');
  await target.evaluate('setTimeout(run)');
  await user.standsAt(/debugger/);
  // The first F9 goes from debugger to the call, the second into the module, whose instructions
  // are shown as lines of text.
  await page.keyboard.press('F9');
  await user.standsAt(/add\(40/);
  await page.keyboard.press('F9');
  await user.standsAt(/local.get \$var0/);
  await user.clickGutter('i32.add');
  await user.sees(page.locator('.breakpoint-item')).toEqual(['i32.add 0x27']);
  await page.keyboard.press('F8');
  await user.standsAt(/i32.add/);
  await user.sees(user.message).toEqual(['Paused on breakpoint']);
  await user.sees(user.variables).toContainEqual(expect.stringMatching(/^\$var0: i32/));
  await page.mouse.move(...(await user.pointAt(/local.get \$var0/, '$var0')));
  // $var0 is the first parameter, 40 from add(40, 2). With the 2 added, sum in the page is 42.
  await page.locator('[jslog*="sources.object-properties"]').getByText('value: 40').waitFor();
  await page.keyboard.press('F8');
  await expect.poll(() => target.evaluate('globalThis.sum')).toBe(42);
  expect(problems).toEqual([]);
});

test('ignore-listed frames fold away, and a source map that fails to load is told', async () => {
  const files = {
    'main.js': `function stop() {
  debugger;
}
//# sourceMappingURL=missing.map`,
  };
  const {page, target, user} = await debug('page', files, 'main.js');
  await page.getByText('The source map failed to load').waitFor();
  await target.evaluate('function each(visit) {\n  visit();\n}\n//# sourceURL=https://library.test/each.js');
  await target.evaluate('setTimeout(function outer() { each(stop); })');
  await user.standsAt(/debugger/);
  await user.stack.nth(1).click();
  await user.standsAt(/visit\(\)/);
  await user.stack.nth(1).click({button: 'right'});
  await user.choose('Add script to ignore list');
  await page.getByText("This script is on the debugger's ignore list").waitFor();
  await user.sees(user.stack.nth(1)).toEqual(['outer']);
  await page.getByText('Show ignore-listed frames').click();
  await user.sees(page.locator('.ignore-listed-call-frame:visible')).toEqual(['each each.js:2']);
});

test("an app's values are copied without running code, and its refusal to pause leaves the button usable", async () => {
  const app = await connectApp(workbench.program, 'shop');
  const order = {id: 7, lines: [{name: 'tea', note: null}, []], paid: true};
  app.log(order);
  const {page, problems} = await workbench.open('rn_keldra', '/cdp/shop', {panel: 'console', context: clipboard});
  const user = debuggerUser(page);
  await page.locator('.console-object').first().click({button: 'right'});
  await user.choose('Copy object');
  await expect.poll(() => page.evaluate('navigator.clipboard.readText()')).toBe(JSON.stringify(order, null, 4));

  await page
    .locator('.console-object')
    .first()
    .click({position: {x: 5, y: 5}});
  await page.locator('.name-and-value').filter({hasText: 'paid'}).click({button: 'right'});
  await user.choose('Add property path to watch');
  await user.sees(user.watches).toEqual([expect.stringMatching(/^paid: /)]);

  await user.runs();
  // The second click works only if the button is enabled and named Pause script again after the
  // first one. Playwright waits for that and otherwise times out.
  for (let round = 0; round < 2; round++) {
    await page.getByRole('button', {name: /^Pause script/}).click();
  }
  expect(problems).toEqual([]);
});
