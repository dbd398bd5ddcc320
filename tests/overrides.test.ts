/*
 * Overrides of headers and contents are made here through the inspector's own interface, and then
 * judged by what the inspected page receives. A typical test gets a request listed in Network,
 * picks an override from its context menu, selects a folder, edits and saves, and then polls a
 * fetch or a reloaded page until the new answer arrives. Polling is needed because a save reaches
 * later requests only after some time, and an evaluation can fail while a page is being replaced.
 * Later tests follow edits and breakpoints as the text under them changes between the site's
 * version and the override.
 */
import type {Page} from 'playwright';
import {expect, test, vi} from 'vitest';
import {debuggerUser} from './helpers/debuggerUser.ts';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * `hasText` matches a part of the name, so 'stock.json' also finds the row of my%20stock.json. The
 * same file may have been fetched many times by the polls, and `first` keeps the click from
 * failing on several rows.
 */
async function choose(page: Page, request: string, item: string): Promise<void> {
  await page.locator('td.name-column', {hasText: request}).first().click({button: 'right'});
  await page.getByRole('menuitem', {name: item}).click();
}

/**
 * Typing goes to whatever has the focus, so the new row's name field must have it first. Tab then
 * leads on to the value, and the newline is typed as Enter, which ends the entry.
 */
async function addHeader(page: Page, name: string, value: string): Promise<void> {
  await page.getByRole('button', {name: 'Add header'}).click();
  await page.locator('rorezuvu-editable-span [aria-label="Header name"]:focus').waitFor();
  await page.keyboard.type(name);
  await page.keyboard.press('Tab');
  await page.keyboard.type(`${value}\n`);
}

/**
 * The list has to be open before the typing starts, or the first letters would be lost to the
 * panel behind it. The final newline is pressed as Enter and takes the entry selected by then, so
 * `command` must be distinct enough to bring the wanted one to the top.
 */
async function run(page: Page, command: string): Promise<void> {
  await page.keyboard.press('Control+Shift+P');
  await page.locator('.filtered-list-widget').waitFor();
  await page.keyboard.type(`${command}\n`);
}

test("a response's headers are overridden from the Network panel, until overrides are switched off", async () => {
  // The space in the fetched name is sent as %20, so this also covers an override for an address
  // with an escape in it.
  const site = await workbench.openSite({'index.html': '', 'my%20stock.json': '{"apples": 3}'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  const received = () =>
    site.evaluate(`fetch('my stock.json').then(async response =>
      [response.headers.get('content-type'), response.headers.get('x-shop'), await response.text()])`);
  const original = (await received()) as string[];
  // An array is truthy, so each round sends a new request and then counts the rows. This goes on
  // until Network has listed one, whichever request that was.
  await expect.poll(async () => (await received()) && page.locator('td.name-column').count()).toBeGreaterThan(0);

  await choose(page, 'stock.json', 'Override headers');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await page.getByRole('textbox', {name: 'content-type'}).click();
  await page.keyboard.press('Control+A');
  await page.keyboard.insertText('text/x-stock');
  await page.keyboard.press('Enter');
  await addHeader(page, 'X-Shop', 'open');
  // The third item is still the site's own body, since only headers were changed.
  await expect.poll(received).toEqual(['text/x-stock', 'open', original[2]]);

  const row = page.locator('rorezuvu-header-section-row', {hasText: 'x-shop'});
  await row.hover();
  await row.getByRole('button', {name: 'Remove this header override'}).click();
  // `headers.get` gives null for a header that is absent. The content type stays overridden, so
  // removing one header must leave the others in force.
  await expect.poll(received).toEqual(['text/x-stock', null, original[2]]);

  await run(page, 'Disable override');
  await expect.poll(received).toEqual(original);
  expect(problems).toEqual([]);
});

test('a response whose headers are overridden still arrives piece by piece', async () => {
  const site = await workbench.openSite('slow', {path: '/mended'});
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  // Only the first chunk is read, without waiting for the end of the stream. The exact match below
  // therefore passes only if 'data: tea' and its blank line arrive by themselves.
  const receive = () =>
    site.evaluate(`fetch('/news').then(async ({headers, body}) =>
      [headers.get('x-shop'), new TextDecoder().decode((await body.getReader().read()).value)])`);
  await expect.poll(async () => (await receive()) && page.locator('td.name-column').count()).toBeGreaterThan(0);
  await choose(page, 'news', 'Override headers');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await addHeader(page, 'X-Shop', 'open');
  await expect.poll(receive).toEqual(['open', 'data: tea\n\n']);
});

test("a document's policy and cookies can be overridden", async () => {
  const site = await workbench.openSite({'index.html': '<script>ran = true;</script>'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  // Pressed in the inspector, this reloads the inspected page, so that its document gets a row in
  // Network. The path is just a slash, so the row goes by the host.
  await page.keyboard.press('Control+R');
  await choose(page, '127.0.0.1', 'Override headers');
  await page.getByRole('button', {name: 'Select folder'}).click();
  for (const [name, value] of [
    ['Content-Security-Policy', "script-src 'none'"],
    ['Set-Cookie', 'shop=open'],
  ]) {
    await addHeader(page, name, value);
  }
  // Both headers act on a document as it loads, so the one already shown can't reveal them.
  await page.keyboard.press('Control+R');
  // With scripts forbidden, the inline one never sets `ran`, and its type is 'undefined' instead
  // of 'boolean'. The policy doesn't hold back evaluation by the debugging protocol, so the page
  // can still be asked. A failure during the reload becomes null, and polling goes on.
  await expect
    .poll(() => site.evaluate('[typeof ran, document.cookie]').catch(() => null))
    .toEqual(['undefined', 'shop=open']);
  expect(problems).toEqual([]);
});

test('a page whose headers are overridden still reaches other local servers', async () => {
  const site = await workbench.openSite({'index.html': '', 'stock.json': '{"apples":3}'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  await page.keyboard.press('Control+R');
  await choose(page, '127.0.0.1', 'Override headers');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await addHeader(page, 'Server-Timing', 'shop;dur=5');
  await page.keyboard.press('Control+R');
  // The navigation entry repeats the Server-Timing header of its document. Reading 'shop' there
  // proves that the overridden document is the one loaded, before the other origin is tried from
  // it. Without the header, `?.` gives undefined and the poll continues.
  const timing = "performance.getEntriesByType('navigation')[0].serverTiming[0]?.name";
  await expect.poll(() => site.evaluate(timing).catch(() => null)).toBe('shop');
  expect(await site.evaluate(`fetch('${site.otherOrigin}/stock.json').then(response => response.json())`)).toEqual({
    apples: 3,
  });
  expect(problems).toEqual([]);
});

test('a page and a worker whose contents are overridden still reach other local servers', async () => {
  const site = await workbench.openSite({
    'index.html': '<iframe src="{{otherOrigin}}/frame.html"></iframe>',
    'frame.html': '',
    'stock.json': '{"apples":3}',
    'worker.js': 'fetch("{{otherOrigin}}/stock.json").then(({status}) => postMessage(status), postMessage)',
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  // Failures are turned into values: the page's fetch gives its error as text, and the worker
  // posts its error as a message. A blocked request then shows as a mismatch with [200, 200]
  // instead of a promise that never settles.
  const receive = () =>
    site.evaluate(`Promise.all([
      fetch('${site.otherOrigin}/stock.json').then(({status}) => status, String),
      new Promise(done => { new Worker('worker.js').onmessage = ({data}) => done(data); }),
    ])`);
  await page.keyboard.press('Control+R');
  await page.getByText(/^Load: /).waitFor();
  // Both requests work before anything is overridden, so a failure further down comes from the
  // overrides.
  expect(await receive()).toEqual([200, 200]);
  await choose(page, '127.0.0.1', 'Override content');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await page.getByRole('tab', {name: 'index.html', selected: true}).waitFor();
  // The folder was chosen with the first override, so it isn't asked for again. Each override
  // opens an editor tab, which hides the request list, so the loop returns to Network before it
  // looks for the next row.
  for (const name of ['worker.js', 'frame.html']) {
    await page.getByRole('tab', {name: 'Network', exact: true}).click();
    await choose(page, name, 'Override content');
    await page.getByRole('tab', {name, selected: true}).waitFor();
  }
  // A global doesn't survive a reload. Once it is gone, the new document is in place, and
  // `receive` can't be answered by the old one.
  await site.evaluate('isOld = true');
  await site.send('Page.reload');
  await expect.poll(() => site.evaluate('typeof isOld').catch(() => null)).toBe('undefined');
  expect(await receive()).toEqual([200, 200]);
  // Setting `src` to itself loads the frame again, now with its override in force, and the frame
  // is removed as soon as it has loaded. The check after it shows that a frame's coming and going
  // leaves the page and the worker with their access to the other origin.
  await site.evaluate(`new Promise(done => {
    const frame = document.querySelector('iframe');
    frame.onload = () => done(frame.remove());
    frame.src += '';
  })`);
  expect(await receive()).toEqual([200, 200]);
  expect(problems).toEqual([]);
});

test('an overridden page follows the redirect after its form, whether the browser or a script sends that', async () => {
  const site = await workbench.openSite('order');
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  await page.keyboard.press('Control+R');
  await choose(page, '127.0.0.1', 'Override content');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await page.locator('.sources .cm-line', {hasText: '<title>'}).click();
  await page.keyboard.press('End');
  await page.keyboard.insertText('<i>mine</i>');
  await page.keyboard.press('Control+S');
  // The redirects are tried only when the edit is being served, as they would otherwise be those
  // of a page without an override.
  await expect.poll(() => site.evaluate("fetch('/').then(response => response.text())")).toContain('mine');
  // The escape %E9 isn't valid UTF-8 by itself. An address that was decoded as UTF-8 and encoded
  // again on its way would no longer equal this one.
  const thanks = `${site.origin}/thanks.html?caf%E9`;
  expect(await site.evaluate("fetch('/', {method: 'POST'}).then(({url}) => url)")).toBe(thanks);
  // An empty action submits to the document's own address. Here the browser itself navigates along
  // the redirect, while the fetch above leaves the page where it is and only reports the final
  // address.
  await site.evaluate("document.forms[0].method = 'post'; document.forms[0].action = ''; document.forms[0].submit()");
  await expect.poll(() => site.evaluate('location.href').catch(() => null)).toBe(thanks);
  await site.evaluate("document.cookie = 'left'; location = '/'");
  await expect.poll(() => site.evaluate('document.cookie && location.href').catch(() => null)).toBe(thanks);
  expect(problems).toEqual([]);
});

test('a script that the page loads by a redirect can be overridden', async () => {
  const site = await workbench.openSite('order');
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'sources'});
  // A script element runs once, so each call adds a new one and has /latest.js requested again.
  // The global `cups` holds the answer by the time of `onload`: 2 from the site, and 3 once the
  // override is served.
  const cups = () =>
    site.evaluate(`new Promise(done => {
      const script = document.createElement('script');
      script.src = '/latest.js';
      script.onload = () => done(cups);
      document.body.append(script);
    })`);
  expect(await cups()).toBe(2);
  const user = debuggerUser(page);
  await user.open('latest.js');
  await user.line('cups').click({button: 'right'});
  await page.getByRole('menuitem', {name: 'Override content'}).click();
  await page.getByRole('button', {name: 'Select folder'}).click();
  await user.line('cups').click();
  await page.keyboard.press('Control+A');
  await page.keyboard.insertText('cups = 3;');
  await page.keyboard.press('Control+S');
  await expect.poll(cups).toBe(3);
  expect(problems).toEqual([]);
});

test("a response's body is overridden from the Network panel, also after a reload", async () => {
  const site = await workbench.openSite({'index.html': '', 'stock.json': '{"apples":3}'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  // The null stands for a page that is just reloading, and the polls take it as not yet.
  const received = () => site.evaluate("fetch('stock.json').then(response => response.text())").catch(() => null);
  await expect.poll(async () => (await received()) && page.locator('td.name-column').count()).toBeGreaterThan(0);
  await choose(page, 'stock.json', 'Override content');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await page.locator('.sources .cm-line', {hasText: 'apples'}).click();
  await page.keyboard.press('Control+A');
  // The characters outside ASCII check the encoding too: `response.text()` decodes as UTF-8, so
  // the saved text must come back in it.
  await page.keyboard.insertText('{"苹果":4}');
  await page.keyboard.press('Control+S');
  await site.send('Page.reload');
  await expect.poll(received).toBe('{"苹果":4}');
  // The box is ticked while overrides are on, so this click turns them off, and the next fetch
  // must bring the site's own text.
  await page.getByText('Enable Local Overrides').click();
  await expect.poll(received).toBe('{"apples":3}');
  expect(problems).toEqual([]);
});

test('a page in another charset keeps its characters and those of its scripts when it is overridden', async () => {
  // Written as latin1, each escape becomes one byte, and the two together are 茶 in GBK. The script
  // names no charset and takes that of its document, so an overridden page that lost its charset
  // would garble `tea` as well as the title.
  const site = await workbench.openSite({
    'index.html': Buffer.from('<meta charset="gbk"><title>\xb2\xe8</title><script src="a.js"></script>', 'latin1'),
    'a.js': Buffer.from('tea = "\xb2\xe8"', 'latin1'),
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  const shown = () =>
    site.evaluate("[document.title, document.characterSet, tea, document.querySelector('i').title]").catch(() => null);
  await page.keyboard.press('Control+R');
  await page.getByText(/^Load: /).waitFor();
  await choose(page, '127.0.0.1', 'Override content');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await page.locator('.sources .cm-line', {hasText: '茶'}).click();
  await page.keyboard.press('End');
  // GBK has no code for 🍵, so this text can't be written plainly in the page's charset. Yet the
  // page is expected to show it and still report GBK as its character set.
  await page.keyboard.insertText('<i title="新🍵">');
  await page.keyboard.press('Control+S');
  // `response.text()` reads the page as UTF-8 whatever its charset, so only an ASCII part of the
  // edit is looked for.
  await expect.poll(() => site.evaluate("fetch('/').then(response => response.text())")).toContain('<i title');
  await site.send('Page.reload');
  await expect.poll(shown).toEqual(['茶', 'GBK', '茶', '新🍵']);
  expect(problems).toEqual([]);
});

test('a saved edit that a Node process refuses is told as lost, and no override is offered', async () => {
  // A function can't be replaced while it waits.
  const program = `async function work() {
  await new Promise(resolve => { globalThis.goOn = resolve; });
}
work();
setInterval(() => {}, 1000);`;
  // Nothing calls `goOn`, so `work` stays suspended at the line that is edited below, and Node has
  // to refuse the change. The interval keeps the process alive meanwhile.
  const node = await workbench.startNode(program, {waits: false});
  const {page, problems} = await workbench.open('js_app', node, {panel: 'sources'});
  const user = debuggerUser(page);
  await user.open('main.js');
  await user.line('await').click();
  await page.keyboard.insertText('; total = 3;');
  await page.keyboard.press('Control+S');
  await page.getByText('Node reads its files from the disk').waitFor();
  await user.line('await').click({button: 'right'});
  // The entry is expected in the menu, but disabled.
  await page.locator('.soft-context-menu-disabled', {hasText: 'Override content'}).waitFor();
  expect(problems).toEqual([]);
});

test('a saved edit that the next load would drop is told as such, until it is saved as an override', async () => {
  const site = await workbench.openSite({'index.html': '<script src="shop.js"></script>', 'shop.js': 'total = 3;\n'});
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  await showView('sources');
  const user = debuggerUser(page);
  await user.open('shop.js');
  await user.line('total').click();
  await page.keyboard.insertText('var ');
  await page.keyboard.press('Control+S');
  // The save has changed only the script that is running. The site still serves 'total = 3;',
  // which the next load would fetch.
  const warning = page.getByText('a reload will bring back the old text');
  await warning.waitFor();
  await user.line('total').click({button: 'right'});
  await page.getByRole('menuitem', {name: 'Override content'}).click();
  await page.getByRole('button', {name: 'Select folder'}).click();
  // The override now supplies the edited text on loading, so the warning has no ground left and
  // must go.
  await site.send('Page.reload');
  await warning.waitFor({state: 'detached'});
  await user.line('total').click();
  await page.keyboard.insertText('  ');
  await page.keyboard.press('Control+S');
  // `count` below doesn't wait, so the tab is awaited first to give the save its time. Otherwise a
  // warning that came back late would be missed.
  await page.getByRole('tab', {name: 'shop.js', exact: true}).waitFor();
  expect(await warning.count()).toBe(0);
  // The text ends with a newline, so the editor shows two lines, the second one empty. The first
  // still has the edit made before the reload.
  expect(await page.locator('.cm-line:visible').allTextContents()).toEqual([expect.stringContaining('var '), '']);
  expect(problems).toEqual([]);
});

test('a breakpoint stays on its code while an override is edited, saved, loaded, switched off and on again', async () => {
  const site = await workbench.openSite({
    'index.html': '<script src="shop.js"></script>',
    'shop.js': 'function total() {\n  const sum = 3;\n  return sum;\n}\nsetTimeout(total);\n',
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  const user = debuggerUser(page);
  await site.send('Page.reload');
  await choose(page, 'shop.js', 'Override content');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await user.clickGutter('return sum');
  await user.sees(page.locator('.breakpoint-item')).toEqual(['return sum; 3']);
  // Calling `total` directly would keep `evaluate` waiting for as long as the script is paused. A
  // timer lets it return first.
  await site.evaluate('void setTimeout(total)');
  await user.standsAt(/return sum/);
  await page.keyboard.press('F8');
  await user.runs();

  await user.line('const sum').click();
  await page.keyboard.press('End');
  await page.keyboard.insertText('\nlet a;\nlet b;\nlet c;');
  await user.sees(page.locator('.breakpoint-item')).toEqual(['return sum; 6']);
  await page.keyboard.press('Control+S');
  await page.getByRole('tab', {name: 'shop.js', exact: true}).waitFor();
  // Right after an edit, the editor wouldn't move to the paused line.
  await site.evaluate('void setTimeout(total, 300)');
  await user.sees(user.message).toEqual(['Paused on breakpoint']);
  await user.standsAt(/return sum/);
  await user.sees(page.locator('.breakpoint-item.hit')).toEqual(['return sum; 6']);
  await page.keyboard.press('F8');
  await user.runs();

  // The script calls `total` by a timer of its own, so a reload is enough to reach the breakpoint.
  await site.send('Page.reload');
  await user.standsAt(/return sum/);
  await user.sees(page.locator('.breakpoint-item')).toEqual(['return sum; 6']);
  // The list and the editor's gutter are checked apart, as each shows the line by itself.
  await user.sees(page.locator('.cm-breakpoint')).toEqual(['6']);
  await page.keyboard.press('F8');
  await user.runs();

  await run(page, 'Disable override');
  await site.send('Page.reload');
  await user.standsAt(/return sum/);
  await user.sees(page.locator('.cm-breakpoint:visible')).toEqual(['3']);
  await page.keyboard.press('F8');
  await user.runs();
  await run(page, 'Enable override');
  await user.sees(page.locator('.breakpoint-item')).toEqual(['return sum; 6']);
  await site.send('Page.reload');
  await user.standsAt(/return sum/);
  await user.sees(page.locator('.breakpoint-item')).toEqual(['return sum; 6']);
  expect(problems).toEqual([]);
});

// The empty command leaves overrides switched on, so in the last case it is only the inspector's
// leaving that ends them. The flag tells whether the inspector is back before the page loads the
// site's own text or after it.
test.each([
  ['switched off, and the inspector opened before the page loads', 'Disable override', true],
  ['switched off, and the inspector opened after the page loads', 'Disable override', false],
  ['gone with the last inspector', '', true],
])('a breakpoint finds its code when its override is %s', async (_, command, isOpenedFirst) => {
  const site = await workbench.openSite({
    'index.html': '<script src="shop.js"></script>',
    'shop.js': 'function total() {\n  const sum = 3;\n  return sum;\n}\nsetTimeout(total);\n',
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  const user = debuggerUser(page);
  await site.send('Page.reload');
  await choose(page, 'shop.js', 'Override content');
  await page.getByRole('button', {name: 'Select folder'}).click();
  await user.clickGutter('return sum');
  await user.sees(page.locator('.breakpoint-item')).toEqual(['return sum; 3']);
  await user.line('const sum').click();
  await page.keyboard.press('End');
  await page.keyboard.insertText('\nlet a;\nlet b;\nlet c;');
  await page.keyboard.press('Control+S');
  await page.getByRole('tab', {name: 'shop.js', exact: true}).waitFor();
  await site.send('Page.reload');
  await user.standsAt(/return sum/);
  await user.sees(page.locator('.breakpoint-item')).toEqual(['return sum; 6']);
  await page.keyboard.press('F8');
  await user.runs();
  if (command) {
    await run(page, command);
  }

  // Leaving for about:blank ends this inspector, and the same address later starts a new one on
  // the same site. Anything it knows of the breakpoint must have outlasted the old one.
  const address = page.url();
  await page.goto('about:blank');
  const open = async () => {
    await page.goto(address);
    await started(page);
  };
  if (isOpenedFirst) {
    await open();
    await site.evaluate('void setTimeout(total, 1000)');
    await user.standsAt(/return sum/);
    await page.keyboard.press('F8');
    await user.runs();
    await site.send('Page.reload');
  } else {
    await site.send('Page.reload');
    // A function turned into a string gives its source, so this waits until `total` no longer has
    // the added `let` lines. While the function isn't defined yet, the evaluation fails and counts
    // as false.
    await vi.waitUntil(() => site.evaluate("!String(total).includes('let')").catch(() => false));
    await open();
    // The script's own timer may have fired with no inspector there to pause it, so `total` is
    // called once more.
    await site.evaluate('void setTimeout(total, 1000)');
  }
  await user.standsAt(/return sum/);
  await user.sees(page.locator('.breakpoint-item')).toEqual(['return sum; 3']);
  expect(problems).toEqual([]);
});

test('a script that two frames have loaded can be edited once it is overridden, and both load the new text', async () => {
  const script = '<script src="shop.js"></script>';
  const site = await workbench.openSite({
    'index.html': `${script}<iframe src="frame.html"></iframe>`,
    'frame.html': script,
    'shop.js': 'total = 3;\n',
  });
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  // Each frame has its own global `total`, so the pair tells which text the page and its frame
  // have each run.
  const totals = () => site.evaluate('[total, frames[0].total]').catch(() => null);
  await site.send('Page.reload');
  await expect.poll(totals).toEqual([3, 3]);
  await showView('sources');
  const user = debuggerUser(page);
  await user.open('shop.js');
  const hint = page.getByText('Several frames or workers have loaded this script');
  await user.line('total').click();
  // One typed character is enough to bring up the hint, which explains that a script loaded more
  // than once can't be edited as it is.
  await page.keyboard.type('1');
  await hint.waitFor();

  await user.line('total').click({button: 'right'});
  await page.getByRole('menuitem', {name: 'Override content'}).click();
  await page.getByRole('button', {name: 'Select folder'}).click();
  await hint.waitFor({state: 'detached'});
  // The second round edits a text that itself came from the override. Each save is a single file
  // that has to reach both frames, giving [4, 4] and then [5, 5].
  for (const total of [4, 5]) {
    await user.line('total').click();
    await page.keyboard.press('Control+A');
    await page.keyboard.insertText(`total = ${total};`);
    await page.keyboard.press('Control+S');
    await page.getByRole('tab', {name: 'shop.js', exact: true}).waitFor();
    await site.send('Page.reload');
    await expect.poll(totals).toEqual([total, total]);
  }
  expect(problems).toEqual([]);
});

test('for a source of a style sheet, the sheet that the page loads is offered instead', async () => {
  // The map carries the text of look.scss in `sourcesContent`, so the inspector can open it though
  // the site has no such file. The page itself loads only look.css, so an override of the source
  // would change nothing in it.
  const site = await workbench.openSite({
    'index.html': '<link rel="stylesheet" href="look.css">',
    'look.css': 'p{top:0}\n/*# sourceMappingURL=look.map */',
    'look.map': JSON.stringify({
      version: 3,
      sources: ['look.scss'],
      sourcesContent: ['p { top: $no }'],
      mappings: 'AAAA',
    }),
  });
  const {page, runAction} = await workbench.open('rorezuvu_app', site);
  await runAction('quick-open.show');
  await page.keyboard.type('look.scss');
  await page.getByRole('option', {name: /look\.scss/}).click();
  // The text '$no' occurs only in the source, so the click can't land in the style sheet made from
  // it.
  await page.locator('.sources .cm-line', {hasText: '$no'}).click({button: 'right'});
  await page.getByRole('menuitem', {name: 'Override content'}).click();
  await page.getByText('Override ‘look.css’ instead?').waitFor();
});
