/*
 * Drives the pages of the program in a real browser and checks what a user would see there. One
 * workbench is created while the module loads and is shared by the tests; a test that needs a
 * target starts it first, a Node process, a site or a service worker, and then opens a page on it.
 * Waiting locators act as the assertions, so a text or a table row that doesn't appear fails its
 * test by timeout. Tests that receive `problems` from the workbench end by expecting that list to
 * be empty, after everything else has happened.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * Playwright locators are strict: the wait fails not only if no message contains the text, but
 * also if two do. Texts passed here must therefore be unique in the Console, and a call also
 * proves that a message isn't shown twice.
 */
const message = (page: Page, text: string) => page.locator('.console-message-text', {hasText: text}).waitFor();
/**
 * Takes the first match, since several rows may match one text, such as a request that is repeated
 * by a timer; a strict wait would fail on them.
 */
const request = (page: Page, text: string) => page.locator('td.name-column', {hasText: text}).first().waitFor();

/**
 * Resolves once the keys are pressed, not when a result is there, so callers wait for the result
 * with `message`. `insertText` puts the expression in as a whole, without a key press for each
 * character.
 */
async function evaluate(page: Page, expression: string): Promise<void> {
  await page.locator('#console-prompt .cm-content').click();
  await page.keyboard.insertText(expression);
  await page.keyboard.press('Control+Enter');
}

test('js_app shows the Console of a Node process and evaluates in it', async () => {
  const node = await workbench.startNode("console.log('serving'); setInterval(() => {}, 1000);", {waits: false});
  const {page, problems} = await workbench.open('js_app', node, {panel: 'console'});
  await message(page, 'serving');
  // The prefix keeps the result apart from the echoed command: with the process ID 4321 the result
  // reads `process 4321`, which the text of the expression doesn't contain. The expected number is
  // asked from the process itself, not through the page.
  await evaluate(page, "'process ' + process.pid");
  await message(page, `process ${await node.evaluate('process.pid')}`);
  expect(problems).toEqual([]);
});

test('a Node process that ends is announced, and can still be examined', async () => {
  // Gives the process a thousand scripts with paths of more than 200 characters, which a debugger
  // is told about when it attaches. They are held in the global `files`, so that they aren't
  // collected as garbage. Calling `go` throws a TypeError.
  const program = `const {Script} = require('node:vm');
    files = Array.from({length: 1000}, (_, i) => new Script('', {filename: 'file:///' + 'tea/'.repeat(50) + i}));
    go = () => null.x;
    setInterval(() => {}, 1000);`;
  const node = await workbench.startNode(program, {waits: false});
  const {page, problems} = await workbench.open('js_app', node, {panel: 'console'});
  // Shadows the helper of the module: this one replaces whatever the prompt holds and sends it
  // with a plain Enter.
  const evaluate = async (text: string) => {
    await page.locator('#console-prompt .cm-content').fill(text);
    await page.keyboard.press('Enter');
  };
  // The timer lets the evaluation return first. Then `go` throws outside of it, nothing catches
  // the error, and Node ends the process.
  await evaluate('sold = 40; setTimeout(go)');
  await page.getByText(/^The process has ended/).waitFor();
  // `sold` was set to 40 before the crash, so 42 can only come out if the state of the process is
  // still there after the end is announced.
  await evaluate('sold + 2');
  await page.locator('.console-user-command-result', {hasText: '42'}).waitFor();
  expect(problems).toEqual([]);
});

test('rorezuvu_app shows the messages and requests of a page, of its frame from another site and of its worker', async () => {
  const site = await workbench.openSite('basic');
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {panel: 'console'});
  const sources = ['page', 'frame', 'worker'];
  for (const source of sources) {
    await message(page, `${source} ready`);
  }
  // A single call in the page has to make all three sources log and order, so the loops below need
  // no evaluation in the frame or the worker.
  await evaluate(page, 'order()');
  for (const source of sources) {
    await message(page, `${source} ordered 3`);
  }
  await showView('network');
  for (const source of sources) {
    // The query names the sender, which tells apart three requests for the same file.
    await request(page, `stock.json?from=${source}`);
  }
  expect(problems).toEqual([]);
});

// Each row holds the stored setting, the colour scheme of the system and the expected background.
// The first two rows show that a stored choice wins over the system, the third that
// `systemPreferred` follows it. `rgba(0, 0, 0, 0)` is what browsers compute where no background
// colour is set.
test.each([
  ['"dark"', 'light', 'rgb(41, 42, 45)'],
  ['"default"', 'dark', 'rgba(0, 0, 0, 0)'],
  ['"systemPreferred"', 'dark', 'rgb(41, 42, 45)'],
  [null, 'light', 'rgba(0, 0, 0, 0)'],
] as const)('with the theme %s on a %s system, a page has its colour before it runs', async (theme, system, colour) => {
  const context = await workbench.browser.newContext({colorScheme: system});
  const page = await context.newPage();
  // Runs before any script of the page. Null must be skipped, because `setItem` would store it as
  // the string "null" instead of leaving the setting absent.
  await page.addInitScript(value => value && localStorage.setItem('ui-theme', value), theme);
  // With every script file blocked, the colour has to come from the document itself, which is the
  // state a user sees before the program has loaded.
  await page.route('**/*.js', route => route.abort());
  await page.goto(`http://${workbench.program.address}/rorezuvu/rn_keldra.html`);
  expect(await page.evaluate('getComputedStyle(document.body).backgroundColor')).toBe(colour);
});

/**
 * Answers the address of the worker, not of the page that registers it. The registration has to
 * come first, as there is no such target to look up before.
 */
async function serviceWorker(): Promise<string> {
  const site = await workbench.openSite('basic');
  await site.evaluate("navigator.serviceWorker.register('serviceWorker.js')");
  return site.addressOf('service_worker');
}

test('worker_app shows the messages and requests of a service worker', async () => {
  const {page, problems, showView} = await workbench.open('worker_app', await serviceWorker(), {panel: 'console'});
  await message(page, 'service worker ready');
  // The parentheses make the awaited value the left operand: `restock()` has to resolve to 3 for
  // the text `3 in stock`.
  await evaluate(page, "(await restock()) + ' in stock'");
  await message(page, '3 in stock');
  await showView('network');
  await request(page, 'stock.json?from=service-worker');
  expect(problems).toEqual([]);
});

test('worker_app shows the service workers of a browser together, also later ones, and each message once', async () => {
  const site = await workbench.openSite({
    'index.html': '',
    'own.js': "console.log('found through the browser'); onmessage = () => fetch('stock.json')",
    'later.js': "console.log('registered later')",
    'stock.json': '3',
  });
  await site.evaluate("navigator.serviceWorker.register('own.js')");
  const query = {browserConnection: 'true'};
  // Connects to the browser as a whole rather than to one worker, which is why a worker registered
  // later can show up without opening the page again.
  const {page, problems, showView} = await workbench.open('worker_app', site.browserAddress, {panel: 'console', query});
  await message(page, 'found through the browser');
  // The scope of its own makes this a second registration. With the default scope of `own.js` it
  // would replace that worker instead of running beside it.
  await site.evaluate("navigator.serviceWorker.register('later.js', {scope: 'later'})");
  await message(page, 'registered later');
  // Looks for the first message again now that a second worker has joined; the strict locator
  // fails if it has been repeated.
  await message(page, 'found through the browser');
  // `ready` gives the registration whose scope covers the page, which is that of `own.js`. The
  // handler ignores the value 0; any message makes it fetch.
  await site.evaluate('navigator.serviceWorker.ready.then(({active}) => active.postMessage(0))');
  await showView('network');
  await request(page, 'stock.json');
  expect(problems).toEqual([]);
});

test('node_app finds a process at an address that the user adds, and again after a reload', async () => {
  const {browserAddress} = await workbench.openSite({'index.html': ''});
  const node = await workbench.startNode("console.log('serving'); setInterval(() => {}, 1000);", {waits: false});
  const {page, problems} = await workbench.open('node_app', browserAddress);
  await page.getByRole('tab', {name: 'Network'}).click();
  await page.getByText('Currently recording network activity').waitFor();
  await page.getByRole('tab', {name: 'Connection'}).click();
  await page.getByRole('button', {name: 'Add connection'}).click();
  // The address is typed with a blank on either side, so the page has to cope with untrimmed
  // input.
  await page.getByPlaceholder('Network address').fill(` ${node.host} `);
  await page.keyboard.press('Enter');
  await page.getByText(node.host, {exact: true}).waitFor();
  await page.getByRole('tab', {name: 'Network'}).click();
  await page.getByText('only reports its requests if it was started with --experimental-network-inspection').waitFor();
  await page.getByRole('tab', {name: 'Console'}).first().click();
  await message(page, 'serving');
  await expect.poll(() => page.title()).toMatch(/^RorEzuvu - Node\.js: .*main\.js$/);

  // Nothing is entered after the reload, so the connection can only come back from what the page
  // has kept.
  await page.reload();
  await started(page);
  await message(page, 'serving');
  await evaluate(page, "'process ' + process.pid");
  await message(page, `process ${await node.evaluate('process.pid')}`);
  expect(problems).toEqual([]);
});

test('node_app shows the scripts of all processes, and evaluates in the chosen one', async () => {
  const {browserAddress} = await workbench.openSite({'index.html': ''});
  const {page, problems, showView} = await workbench.open('node_app', browserAddress);
  const titles = [];
  for (const name of ['shop', 'mail']) {
    const node = await workbench.startNode({[`${name}.js`]: `setInterval(() => {}, 1000);`}, {waits: false});
    const {host, url} = node;
    // Collects the expected label of each process, such as `Node.js [4321]: ` followed by its URL,
    // to compare with the whole list later.
    titles.push(`Node.js [${await node.evaluate('process.pid')}]: ${url}`);
    await page.getByRole('button', {name: 'Add connection'}).click();
    await page.getByPlaceholder('Network address').fill(host);
    await page.keyboard.press('Enter');
    // Waiting for the title before the next round ensures that `shop` is connected before `mail`
    // is added.
    await expect.poll(() => page.title()).toBe(`RorEzuvu - Node.js: ${url}`);
  }
  await showView('heap-profiler');
  const listed = page.locator('.profile-memory-usage-item-name div');
  // Their order depends on which one answers first.
  await expect.poll(async () => (await listed.allTextContents()).sort()).toEqual(titles.sort());
  await showView('sources');
  for (const name of ['shop', 'mail']) {
    // The doubled backslash leaves `\.` in the pattern, so the dot is matched literally.
    await page.getByRole('treeitem', {name: new RegExp(`${name}\\.js`)}).waitFor();
  }
  await showView('console');
  // Yields the file name of the running program. The expression itself contains neither name, so
  // `message` can match only the result.
  const who = "process.argv[1].split('/').at(-1)";
  await evaluate(page, who);
  await message(page, 'shop.js');
  await page.getByRole('button', {name: /JavaScript context: .*node/}).click();
  // The menu opens at the current context; one step down and Enter choose the other process, and
  // the same expression must then answer `mail.js`.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await evaluate(page, who);
  await message(page, 'mail.js');
  expect(problems).toEqual([]);
});

/**
 * A parent process that starts the server with an inspector on a free port, port 0, and gathers
 * its error output in `said`. Node prints the address of the inspector there and later the notice
 * that it waits for the debugger. `server` and `said` are globals so that the test can reach them
 * by evaluation.
 */
const WATCHER = `const {spawn} = require('node:child_process');
const stdio = ['ignore', 'ignore', 'pipe'];
const args = ['--inspect=127.0.0.1:0', '--experimental-network-inspection', 'server.js'];
globalThis.server = spawn(process.execPath, args, {stdio});
globalThis.said = '';
server.stderr.on('data', data => (said += data));
setInterval(() => {}, 1000);`;
/**
 * Asks itself for `/clock` twice a second, and on SIGTERM for `/stock`, ending with code 7 only
 * when that answer is complete. `resume()` is needed because a response whose data isn't consumed
 * never emits `end`. The code tells this orderly end from a death by the signal, which would leave
 * `exitCode` null.
 */
const SERVER = `const {createServer, get} = require('node:http');
console.log('serving');
const server = createServer((request, response) => response.end()).listen(0, '127.0.0.1');
const ask = (path, done) =>
  get({port: server.address().port, path}, response => response.resume().on('end', done));
setInterval(() => ask('/clock', () => {}), 500);
process.on('SIGTERM', () => ask('/stock', () => process.exit(7)));`;

test.each([false, true])('node_app lets a process go that ends, unless it is recorded: %s', async isRecorded => {
  const {browserAddress} = await workbench.openSite({'index.html': ''});
  const watcher = await workbench.startNode({'watcher.js': WATCHER, 'server.js': SERVER}, {waits: false});
  const said = () => watcher.evaluate('said');
  await expect.poll(said).toMatch(/ws:/);
  const settings = {'node-connections': [new URL(/ws:\S+/.exec(await said())![0]).host]};
  const {page, problems, showView} = await workbench.open('node_app', browserAddress, {panel: 'console', settings});
  await message(page, 'serving');
  // The process reports its requests some time after its messages.
  await showView('network');
  await request(page, 'clock');
  if (isRecorded) {
    await showView('timeline');
    await page.getByRole('button', {name: 'Record', exact: true}).last().click();
    // The Stop button shows that the recording has begun; killing the server earlier would test
    // the other case.
    await page.getByRole('button', {name: 'Stop'}).last().waitFor();
  }
  await watcher.evaluate('server.kill()');
  // Node prints this when a process is about to exit while a debugger is still attached, so both
  // cases pass through this state.
  await expect.poll(said).toMatch('Waiting for the debugger to disconnect');
  if (isRecorded) {
    // The process is held by the recording, so its data can still be fetched and shown after the
    // program has finished.
    await page.getByRole('button', {name: 'Stop'}).last().click();
    await page.getByText(/^Range: /).waitFor();
  } else {
    // The exit code arrives only when the page has let go of the process. The last request and the
    // first message must outlive the connection.
    await expect.poll(() => watcher.evaluate('server.exitCode')).toBe(7);
    await request(page, 'stock');
    await showView('console');
    await message(page, 'serving');
  }
  expect(problems).toEqual([]);
});

test('after a crash, node_app still opens logged objects and the files of messages', async () => {
  const {browserAddress} = await workbench.openSite({'index.html': ''});
  const program = "console.log('serving', {teas: ['Sencha']}); setInterval(() => {}, 1000);";
  const {host} = await workbench.startNode({'shop.js': program}, {waits: false});
  const settings = {'node-connections': [host]};
  const {page, problems} = await workbench.open('node_app', browserAddress, {panel: 'console', settings});
  await message(page, 'serving');
  // `void` makes the evaluation yield undefined instead of a timer object, which would be another
  // logged object. The error is thrown later, outside the evaluation, and ends the process.
  await evaluate(page, 'void setTimeout(() => null.stock)');
  await page.getByText(/^The process has ended/).waitFor();
  // Clicks near the top left corner to unfold the object rather than its middle. `Sencha` lies
  // inside a nested array.
  await page
    .locator('.console-object')
    .first()
    .click({position: {x: 3, y: 3}});
  await page.getByText('Sencha').waitFor();
  await page.getByRole('link', {name: 'shop.js:1'}).click();
  await page.locator('.cm-line', {hasText: program}).waitFor();
  expect(problems).toEqual([]);
});

test('node_app keeps what a program has logged, also if the Console is first opened after its end', async () => {
  const {browserAddress} = await workbench.openSite({'index.html': ''});
  const {host, stop} = await workbench.startNode("console.error('sold out'); setInterval(() => {}, 1000);", {
    waits: false,
  });
  const settings = {'node-connections': [host]};
  // Starts on the Network panel, so that the Console is first opened by the click on the counter.
  const {page, problems} = await workbench.open('node_app', browserAddress, {panel: 'network', settings});
  const counter = page.getByRole('button', {name: 'Open Console to view 1 error'});
  await counter.waitFor();
  await stop();
  // Waits until the target of the ended process is gone and one target remains; only then does
  // opening the Console show that the message was kept.
  await expect.poll(() => page.evaluate('Main.Main.registriesForTest().targets.targets().length')).toBe(1);
  await counter.click();
  await message(page, 'sold out');
  await page.getByRole('button', {name: 'Clear console'}).click();
  await page.getByText('sold out').waitFor({state: 'detached'});
  await counter.waitFor({state: 'hidden'});
  expect(problems).toEqual([]);
});

test('the device-mode window hands its document to the inspector that opened it', async () => {
  const {page, problems} = await workbench.open('node_debugger_app', null);
  const path = await page.evaluate(`new Promise(resolve => {
    const app = {deviceModeEmulationFrameLoaded: frameDocument => resolve(frameDocument.location.pathname)};
    globalThis.Emulation = {AdvancedApp: {instance: () => app}};
    open('device_mode_emulation_frame.html');
  })`);
  expect(path).toBe('/rorezuvu/device_mode_emulation_frame.html');
  expect(problems).toEqual([]);
});

test.each(['rn_keldra', 'rorezuvu_app'])('the tabs of %s stay at their places while it loads', async entry => {
  const {page} = await workbench.open(entry, null, {panel: 'network'});
  // An init script takes effect from the next navigation on, so the page, which the workbench has
  // already loaded, is reloaded to be observed from its first frame.
  await page.addInitScript(() => {
    const places = new Set<number>();
    Object.assign(globalThis, {placesOfTabs: () => [...places]});
    // `querySelector` doesn't look into shadow roots, so each one is searched recursively.
    const find = (root: ParentNode): Element | undefined =>
      root.querySelector('#tab-console') ??
      Array.from(root.querySelectorAll('*'), ({shadowRoot}) => shadowRoot && find(shadowRoot)).find(Boolean) ??
      undefined;
    // Samples the tab in every frame. Rounding ignores differences below a pixel, and the set
    // keeps one entry for each distinct place.
    requestAnimationFrame(function look() {
      const tab = find(document);
      if (tab) {
        places.add(Math.round(tab.getBoundingClientRect().x));
      }
      requestAnimationFrame(look);
    });
  });
  await page.reload();
  await started(page);
  // Leaves time for late shifts. A length of one then means that the tab was seen and never moved;
  // a tab that didn't appear would give zero.
  await page.waitForTimeout(300);
  expect(await page.evaluate('placesOfTabs()')).toHaveLength(1);
});
