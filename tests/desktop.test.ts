/*
 * Runs the program with its real browser on a display of its own and checks what a user would find
 * in its windows. Page reads and prepares pages over the browser's debugging connection, while
 * mouse and keys go through the display, so focus and overlapping elements matter as they do for a
 * person. The tests share one running program: beforeEach starts it if needed and waits for the
 * welcome view, and afterEach closes the test's apps or, after a failure, ends the program.
 * Registry access is replaced by a map and a promise that a test can hold open. Since windows,
 * pages and apps react in their own time, most checks are repeated by vi.waitFor until they hold.
 */
import {existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {afterAll, afterEach, beforeEach, describe, expect, onTestFinished, test, vi} from 'vitest';
import {EnvironmentStore} from '#app/environment/EnvironmentStore.ts';
import {BrowserHost} from '#app/host/BrowserHost.ts';
import type {BrowserWindow} from '#app/host/BrowserWindow.ts';
import type {ShellWindow} from '#app/host/ShellHost.ts';
import {RorEzuvuServer} from '#app/server/RorEzuvuServer.ts';
import {pageBridge} from '#app/shell/bridge.ts';
import {Shell} from '#app/shell/Shell.ts';
import {type Display, hasDisplay, startDisplay} from './helpers/display.ts';
import {connectApp, type Reporter} from './helpers/peers.ts';

/** A page in a window, looked at as its developer would, and used with the mouse. */
class Page {
  readonly #host: BrowserHost;
  readonly #display: Display;
  readonly #sessionId: string;

  constructor(host: BrowserHost, display: Display, sessionId: string) {
    this.#host = host;
    this.#display = display;
    this.#sessionId = sessionId;
  }

  /** The page whose address has the text in it. */
  static async find(host: BrowserHost, display: Display, address: string): Promise<Page> {
    // Waiting relies on exceptions: while no address matches, find() gives undefined, taking
    // targetId from it throws, and vi.waitFor tries again. The same loop thus covers pages that
    // are still to be opened or are on their way to another address.
    return vi.waitFor(async () => {
      const {targetInfos} = await host.browser.send('Target.getTargets');
      const {targetId} = targetInfos.find(({url}: {url: string}) => url.includes(address));
      // With flatten, messages for the page travel over the browser's own connection and are told
      // apart by the session ID, which is why the other methods pass it as the last argument of
      // send().
      const {sessionId} = await host.browser.send('Target.attachToTarget', {targetId, flatten: true});
      return new Page(host, display, sessionId);
    });
  }

  /** Searches through shadow roots, too. */
  async evaluate<T>(expression: string): Promise<T> {
    // Ancestors come before their descendants in all(), so at(-1) makes withText choose the
    // innermost element: for a button around a span that both read "OK", it is the span. Without a
    // match it gives undefined, and using that throws, which makes a surrounding vi.waitFor try
    // again.
    const search = `
      const all = (selector, root = document) => [...root.querySelectorAll(selector),
        ...[...root.querySelectorAll('*')].flatMap(({shadowRoot}) => shadowRoot ? all(selector, shadowRoot) : [])];
      const withText = text => all('*').filter(({textContent, shadowRoot, childElementCount}) =>
        textContent.trim() === text).at(-1);`;
    // The function around the expression keeps the two helpers out of the page's global scope,
    // where declaring them a second time would fail. Results are returned by value, so an
    // expression has to end in something that can be serialized, not in an element; a promise is
    // awaited first.
    const {result, exceptionDetails} = await this.#host.browser.send(
      'Runtime.evaluate',
      {expression: `(() => {${search} return ${expression}})()`, returnByValue: true, awaitPromise: true},
      this.#sessionId,
    );
    // An error within the page arrives as part of a normal reply. Throwing it here lets callers
    // treat it like any failed attempt.
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    }
    return result.value;
  }

  async setSystemTheme(value: 'light' | 'dark'): Promise<void> {
    const media = {features: [{name: 'prefers-color-scheme', value}]};
    await this.#host.browser.send('Emulation.setEmulatedMedia', media, this.#sessionId);
  }

  crash(): void {
    // The page that should answer is gone after this command, so nobody waits for the reply, and a
    // rejection is swallowed lest it count as an unhandled error of the test run.
    this.#host.browser.send('Page.crash', {}, this.#sessionId).catch(() => {});
  }

  sees(text: string): Promise<void> {
    // Style sheets are left out, as their text is CSS. Ancestors count too, so a text may be
    // spread over several neighbouring elements. JSON.stringify turns quotes and line breaks in
    // the text into a valid literal for the expression.
    const isThere = `all(':not(style)').some(({textContent}) => textContent.includes(${JSON.stringify(text)}))`;
    return vi.waitFor(async () => expect(await this.evaluate(isThere), text).toBe(true));
  }

  /** Clicks as a person does, who sees the thing lie still below the pointer first. */
  async click(element: string): Promise<void> {
    // The middle of the element in screen pixels, as the text "x y". A page in a frame starts 26
    // pixels further down than the window's own page. With the window at 0,0, an element in the
    // frame at x 10, y 20, of 100 by 30 pixels, gives "60 61": 10 + 50 and 26 + 20 + 15.
    const place = `(({x, y, width, height}) =>
      [screenX + x + width / 2, screenY + (parent === window ? 0 : 26) + y + height / 2].map(Math.round).join(' '))(
      ${element}.getBoundingClientRect())`;
    let last = '';
    await vi.waitFor(
      async () => {
        // The first attempt cannot pass, because the place is compared with an empty string. It
        // takes two equal measurements, 150 ms apart, so an element that is still moving is
        // followed until it rests.
        const before = last;
        last = await this.evaluate<string>(place);
        await this.#display.act('mousemove', ...last.split(' '));
        expect(last).toBe(before);
        // The place alone is not enough: if a box or another element covers this one, it is not
        // hovered, and the click would go to what lies above.
        expect(await this.evaluate(`${element}.matches(':hover')`), element).toBe(true);
      },
      {interval: 150},
    );
    await this.#display.act('click', 1);
  }

  /** Types into the field that has the focus, once it is this one. */
  async type(field: string, text: string): Promise<void> {
    // The display sends keys to whatever has the focus, not to a chosen element. An element can
    // match :focus while its window is in the background, hence both conditions. Several tests
    // also use this wait as their check that the focus has stayed or come back.
    const isFocused = `document.hasFocus() && ${field}.matches(':focus')`;
    await vi.waitFor(async () => expect(await this.evaluate(isFocused), field).toBe(true));
    await this.#display.act('type', text);
  }
}

describe.skipIf(!hasDisplay)('in its windows', () => {
  let display: Display;
  let host: BrowserHost;
  let shell: Shell;
  let folder: string;
  /** The apps of the current test. */
  const apps: Reporter[] = [];
  /** The user's variables in a registry. */
  const variables = new Map<string, string>();
  /** Each use of the registry waits for it. */
  let registry = Promise.resolve();
  // Tells beforeEach whether it has to start the program, and afterAll whether there is still one
  // to end.
  let isRunning = false;

  async function start(): Promise<void> {
    isRunning = true;
    display = await startDisplay();
    folder = mkdtempSync(join(tmpdir(), 'workbench-user-'));
    // Both variables are in place before the host is created, so that processes started from here
    // on inherit this display and this folder for settings.
    vi.stubEnv('DISPLAY', display.name);
    vi.stubEnv('XDG_CONFIG_HOME', folder);
    // Names the download folder in the way of the XDG user directories. The test of saved files
    // expects its files there, in a path with characters beyond ASCII.
    writeFileSync(join(folder, 'user-dirs.dirs'), `XDG_DOWNLOAD_DIR="${folder}/下载"\n`);
    host = new BrowserHost(join(import.meta.dirname, '../app'));
    // Port 0 lets the system choose a free one. The version given here is the one that the message
    // about an unsuitable plugin shows later.
    const server = new RorEzuvuServer({port: 0, requirePairing: true, desktopVersion: '0.1.5'});
    // The store is told that it runs on Windows, whatever the real system is, and its commands end
    // up in the map instead of a registry.
    const environment = new EnvironmentStore({
      directory: folder,
      platform: 'win32',
      env: {},
      // Picks out arguments by position, in the order that "reg add" has them: for add, path, /v,
      // MY_KEY, /t, REG_SZ, /d, valuevalue, the key is at index 3 and the value at index 7. Query
      // and delete have their key at index 3 as well.
      run: async (_program, [command, , , key, , , , value]) => {
        // A test that replaces the promise with an open one stops later commands here, before they
        // read or change the map.
        await registry;
        if (command === 'add') {
          variables.set(key, value);
        } else if (command === 'delete') {
          variables.delete(key);
        } else if (command === 'query' && !variables.has(key)) {
          // Asking for a missing variable has to fail, as the real command does, rather than give
          // an empty value.
          throw new Error('No such variable');
        }
        // Imitates a line of output from "reg query", with name, type and value separated by four
        // spaces.
        return Buffer.from(`\n    ${key}    REG_SZ    ${variables.get(key)}\n`);
      },
    });
    shell = new Shell(host, server, {}, environment);
    await shell.start();
  }

  async function end(): Promise<void> {
    // Reset before the steps below, so that the next test starts a new program even if one of them
    // throws.
    isRunning = false;
    // Ends things in the reverse order of their dependence: the shell, the browser it uses, the
    // display the browser draws on, and last the folder. Deletion is retried because a process
    // that is just ending may still hold or write files in it.
    await shell.shutdown();
    await host.browser.end();
    await display.stop();
    rmSync(folder, {recursive: true, maxRetries: 10});
    vi.unstubAllEnvs();
  }

  // Starting the program takes longer than most tests, so they share it until one fails. Each begins with the welcome view,
  // and without what earlier ones have stored.
  beforeEach(async () => {
    if (!isRunning) {
      await start();
    }
    // Tests change the token, the variables and the registry's promise, so these are reset for
    // each. Some rely on the value: typing "er" behind this token has to give "older".
    shell.server.setPairingToken('old');
    variables.clear();
    registry = Promise.resolve();
    // Also waits for the view itself: after the previous test's apps have been closed, the window
    // needs a moment to return to it.
    const welcome = await Page.find(host, display, 'rn-welcome');
    await vi.waitFor(() => welcome.evaluate('localStorage.clear()'));
  });

  afterEach(async ({task}) => {
    // splice(0) empties the shared list and hands over what was in it, so no app is closed again
    // after the next test.
    for (const app of apps.splice(0)) {
      app.socket.close();
    }
    // A failed test may leave boxes, focus or windows in any state. The program is therefore
    // ended, and the next beforeEach starts another one.
    if (task.result?.state === 'fail') {
      await end();
      return;
    }
    shell.environmentWindow?.close();
    // Closing takes a while. Without this wait, the next test could meet the window that is about
    // to vanish.
    await vi.waitFor(() => expect(shell.environmentWindow).toBeNull());
  });

  afterAll(async () => {
    if (isRunning) {
      await end();
    }
  });

  /** An app with one request. */
  async function connect(id: string, version = '0.1.4') {
    const reporter = {packageName: '@nvra-mp/rorezuvu-web', version};
    // Read at the time of the call, so an app that connects after a change of the token is paired
    // with the new one.
    const token = shell.server.pairingToken;
    // The name contains markup on purpose: tests expect the tags to be visible as text in the
    // title, messages and lists.
    const app = await connectApp(shell.server, id, {appName: `<b>${id}</b>`, token, reporter});
    apps.push(app);
    // The ID is part of the request's address, so a page that shows "of-shop" has both switched to
    // the app "shop" and received its data.
    app.report('http.request.started', {requestId: 'r', url: `https://api.test/of-${id}`, method: 'GET'});
    return app;
  }

  /** The window's own page, around its frame. */
  const pageOf = (window: ShellWindow | null) => new Page(host, display, (window as BrowserWindow).sessionId);

  /** The pages of the main window: its own, and the one in its frame, which shows the app "shop". */
  async function showShop() {
    const window = pageOf(shell.window);
    const frame = await Page.find(host, display, 'rn_keldra.html');
    await connect('shop');
    await frame.sees('of-shop');
    return {window, frame};
  }

  test('an app that connects is shown, and the menu leads to others', async () => {
    const {window, frame} = await showShop();
    // The page's own title only names the program.
    expect(await window.evaluate('document.title')).toBe('Tavrin开发助手 — <b>shop</b> · 插件 v0.1.4 · 兼容');

    // Version 0.1.4 is called compatible in the title above, while this one brings up a message
    // with both versions. The box has to be closed before the menu below it can be clicked.
    await connect('old', '9.0.0');
    await window.sees('应用：<b>old</b>\n插件：@nvra-mp/rorezuvu-web\n桌面端：v0.1.5');
    await window.click(`withText('确定')`);
    await window.click(`withText('运行时')`);
    await window.click(`all('.item').find(({textContent}) => textContent.includes('old'))`);
    await frame.sees('of-old');
  });

  test('Enter closes message boxes one after another, although the page behind them loads and somebody clicks', async () => {
    const {window, frame} = await showShop();
    const boxes = `all('.message-box').length`;
    const focused = `document.activeElement.textContent`;
    // Goes back to the welcome view, so that opening the app below makes the page load while the
    // boxes are open.
    await shell.openWelcome();
    for (const title of ['first', 'second']) {
      // Not awaited, since the promise settles when the box is answered. A current askedAt marks
      // the box as a reply to something the user has just done, which lets it take the keys.
      void host.messageBox(shell.window, {type: 'info', title, message: title, askedAt: Date.now()});
    }
    await vi.waitFor(async () => expect(await window.evaluate(boxes)).toBe(2));
    await shell.openRuntime('shop');
    await frame.sees('of-shop');
    // The page behind tries to take the focus for itself, and the pause that follows gives a
    // delayed change of focus time to show up before the check.
    await frame.evaluate(`all('#console-prompt, .cm-content').at(-1)?.focus()`);
    await frame.evaluate(`new Promise(resolve => setTimeout(resolve, 300))`);
    expect(await window.evaluate(focused)).toBe('确定');
    // Counts the boxes that remain after each Enter. Clicking the heading, which is no button,
    // must not cost the button its focus.
    for (const left of [1, 0]) {
      await window.click(`all('.message-box h1').at(-1)`);
      await vi.waitFor(async () => expect(await window.evaluate(focused)).toBe('确定'));
      await display.act('key', 'Return');
      await vi.waitFor(async () => expect(await window.evaluate(boxes)).toBe(left));
    }
    await vi.waitFor(async () => expect(await frame.evaluate('document.hasFocus()')).toBe(true));
  });

  test('a message box gives the keys back to the field or table that had them', async () => {
    const {window, frame} = await showShop();
    const filter = `all('.text-prompt')[0]`;
    const table = `all('.network-log-grid')[0]`;
    // Opens a box that takes the keys, answers it with Enter and returns when it is answered.
    // Callers then check where the keys go, without having clicked anything.
    const showBox = async () => {
      const box = {title: 'A box', message: 'that was asked for', askedAt: Date.now()};
      const answer = host.messageBox(shell.window, {type: 'info', ...box});
      await window.sees('that was asked for');
      await display.act('key', 'Return');
      await answer;
    };
    await frame.click(filter);
    await frame.type(filter, 'of-');
    await showBox();
    // There is no click before this. The text "of-shop" comes about only if the field has its
    // focus back and the caret still stands behind "of-".
    await frame.type(filter, 'shop');
    await vi.waitFor(async () => expect(await frame.evaluate(`${filter}.textContent`)).toBe('of-shop'));
    await frame.click(`all('td').find(({textContent}) => textContent.includes('of-shop'))`);
    await vi.waitFor(async () => expect(await frame.evaluate(`${table}.matches(':focus')`)).toBe(true));
    await showBox();
    await vi.waitFor(async () => expect(await frame.evaluate(`${table}.matches(':focus')`)).toBe(true));
  });

  test('a box that nobody has asked for, or long ago, leaves the keys to the page until the user turns to it', async () => {
    const {window, frame} = await showShop();
    const filter = `all('.text-prompt')[0]`;
    await frame.click(filter);
    const turns = [() => display.act('key', 'F6'), () => window.click(`withText('An update')`)];
    // Stays open below the others until the end of the test, so each later box is shown on top of
    // one that is still unanswered.
    const earlier = host.messageBox(shell.window, {type: 'info', title: 'A notice', message: ''});
    // The index serves three purposes: it selects the way to turn to the box, its age, and the
    // button expected as the answer. Round 0 uses F6 and Enter for "Restart", round 1 a click and
    // Escape for "Later".
    for (const [chosen, turnToBox] of turns.entries()) {
      const answered = vi.fn();
      const box = {title: 'An update', message: `is there ${chosen}`, buttons: ['Restart', 'Later']};
      // Round 0 has no time at all, which stands for a box nobody asked for; round 1 was asked for
      // five seconds ago, which is too long to take the keys.
      const asked = chosen ? {askedAt: Date.now() - 5000} : {};
      void host.messageBox(shell.window, {type: 'info', ...box, ...asked}).then(answered);
      await window.sees(box.message);
      // The line break is an Enter that would choose "Restart" if the box had the keys. The
      // exclamation mark shows that the typing has reached the field.
      await frame.type(filter, '\n!');
      await vi.waitFor(async () => expect(await frame.evaluate(`${filter}.textContent`)).toMatch(/!$/));
      await display.act('key', 'Escape');
      await turnToBox();
      await vi.waitFor(async () => expect(await window.evaluate('document.activeElement.textContent')).toBe('Restart'));
      // Neither the Enter nor the Escape from before the user turned to the box may have answered
      // it.
      expect(answered).not.toHaveBeenCalled();
      await display.act('key', ['Return', 'Escape'][chosen]);
      await vi.waitFor(() => expect(answered).toHaveBeenCalledWith(chosen));
    }
    // Waits until the field has the focus again, although the first box is still open.
    await frame.type(filter, '\n');
    await window.click(`withText('确定')`);
    await earlier;
  });

  test('a saved file replaces no other, and the window says where it is', async () => {
    const {window, frame} = await showShop();
    // The same export twice: the second file has to get a number instead of overwriting the first.
    for (const name of ['network-log.har', 'network-log (1).har']) {
      await frame.click(`all('[aria-label^="Export HAR"]')[0]`);
      const path = join(folder, '下载', name);
      // The message with the path appears after saving, so the file can be read at once, without
      // another wait.
      await window.sees(path);
      expect(readFileSync(path, 'utf8')).toContain('of-shop');
      await window.click(`withText('确定')`);
    }
  });

  test('only the window may frame the pages', async () => {
    const frame = await Page.find(host, display, 'rn_keldra.html');
    // The page requests its own address again, because a script cannot read the headers its
    // document was loaded with.
    const policy = await frame.evaluate(`fetch(location).then(({headers}) => headers.get('content-security-policy'))`);
    expect(policy).toBe('frame-ancestors http://tavrin.workbench.localhost');
  });

  test('the menu selects all messages of the Console', async () => {
    const app = await connect('logger');
    app.log('first message');
    app.log('last message');
    const frame = await Page.find(host, display, 'rn_keldra.html');
    const window = pageOf(shell.window);
    await frame.click(`all('#tab-console')[0]`);
    await frame.sees('last message');
    // Puts the focus into the Console, so that the menu, which belongs to the window's own page,
    // has a place in the frame to act on.
    await frame.click(`withText('last message')`);
    await window.click(`withText('编辑')`);
    await window.click(`withText('全选')`);
    await vi.waitFor(async () =>
      expect(await frame.evaluate('String(getSelection())')).toMatch(/first message\s+last message/),
    );
  });

  test('the welcome view pairs whichever tab was chosen last; a new token disconnects the apps that have the old one', async () => {
    const frame = await Page.find(host, display, 'rn_keldra.html');
    // Two connections with the same ID, since a new token has to end both, not just the latest.
    // The local list hides the outer one, but connect() still adds them to that for cleaning up.
    const apps = [await connect('paired'), await connect('paired')];
    // Browsers drop keys that are pressed before a page is drawn.
    await frame.sees('of-paired');
    // Chooses another tab first, so the shortcut has to lead back to the welcome view from there.
    await frame.click(`all('#tab-console')[0]`);
    await display.act('key', 'ctrl+shift+h');
    await frame.click(`all('#nvra-token')[0]`);
    // Selects the old token, so that typing replaces it rather than adding to it.
    await display.act('key', 'ctrl+a');
    await frame.type(`all('#nvra-token')[0]`, 'new');
    await frame.click(`withText('更新凭证')`);
    for (const app of apps) {
      expect(await app.closed).toEqual([4001, 'Pairing token changed']);
    }
    expect(shell.server.pairingToken).toBe('new');
  });

  test('an app that connects waits until a token is typed and Settings are closed', async () => {
    const frame = await Page.find(host, display, 'rn-welcome');
    const token = `all('#nvra-token')[0]`;
    await frame.click(token);
    await frame.type(token, 'er');
    await vi.waitFor(async () => expect(await frame.evaluate(`${token}.value`)).toBe('older'));
    // The typed text is not submitted yet, so the app still pairs with "old". The view counts it
    // but stays, as switching now would lose the input.
    let app = await connect('patient');
    await frame.sees('已连接 1 个应用');
    // Continues in the same field: "older" becomes "older one" only if the arrival of the app has
    // not reset it.
    await frame.type(token, ' one');
    await frame.click(`withText('更新凭证')`);
    expect(await app.closed).toEqual([4001, 'Pairing token changed']);
    expect(shell.server.pairingToken).toBe('older one');

    await frame.click(`all('[aria-label="Settings"]')[0]`);
    await frame.sees('Preferences');
    app = await connect('patient');
    await frame.sees('已连接 1 个应用');
    // Closing Settings ends the waiting, and the app that connected in the meantime is opened
    // without a further click.
    await display.act('key', 'Escape');
    await (await Page.find(host, display, 'patient')).sees('of-patient');
    app.socket.close();
    await Page.find(host, display, 'rn-welcome');
  });

  test('the page without the inspector copies the configuration, lists the apps and opens them', async () => {
    // The program shows an app that has just connected.
    const app = await connect('listed');
    await (await Page.find(host, display, 'rn_keldra.html')).sees('of-listed');
    // Replaces the page in the main window by the plain one, which has its own list of apps and
    // its own button for copying.
    await shell.window!.load('dist/pages/shell/welcome/welcome.html');
    const frame = await Page.find(host, display, 'welcome.html');
    await frame.sees('调试服务已启动');
    // Name and button run together because textContent puts nothing between neighbouring elements.
    await frame.sees('● <b>listed</b>打开调试器');
    await frame.click(`all('#copy')[0]`);
    await frame.sees('已复制连接配置');
    await frame.click(`all('.target').find(({textContent}) => textContent.includes('listed')).lastChild`);
    await (await Page.find(host, display, 'rn_keldra.html')).sees('of-listed');
    app.socket.close();
    await (await Page.find(host, display, 'rn-welcome')).sees('等待应用连接');
  });

  test('variables are edited, with the menu too, and deleted after a question', async () => {
    // The page has to be loaded and to have the keys.
    await (await Page.find(host, display, 'rn-welcome')).click(`withText('等待应用连接')`);
    await display.act('key', 'ctrl+comma');
    const frame = await Page.find(host, display, 'environment.html');
    const window = pageOf(shell.environmentWindow);
    await frame.sees('Tavrin云服调试服务连接凭证');
    const token = `all('[data-key=NVRA_ROREZUVU_TOKEN]')[0]`;
    await frame.click(token);
    // The space at the end is intended: the value is expected to be stored as "typed".
    await frame.type(token, 'typed ');
    await frame.click(`withText('＋ 添加环境变量')`);
    await frame.type(`all('#new-key')[0]`, 'my_key\n');
    await frame.sees('已添加 MY_KEY，填写值后请点击“保存到系统”。');
    await frame.type(`all('[data-key=MY_KEY]')[0]`, 'value');
    // Select all, copy, paste, paste: the first paste replaces the selected "value" with itself,
    // the second adds another, which gives "valuevalue". Opening the menu must leave the field's
    // selection intact for this.
    for (const command of ['全选', '复制', '粘贴', '粘贴']) {
      await window.click(`withText('编辑')`);
      await window.click(`withText('${command}')`);
    }
    await vi.waitFor(async () => expect(await frame.evaluate('document.activeElement.value')).toBe('valuevalue'));
    let release = () => {};
    // Holds the registry's commands back, so the page stays in the middle of saving while the user
    // goes on typing.
    registry = new Promise(resolve => (release = resolve));
    await frame.click(`withText('保存到系统')`);
    await frame.sees('正在写入…');
    await frame.click(token);
    await frame.type(token, 'later');
    await vi.waitFor(async () => expect(await frame.evaluate(`${token}.value`)).toContain('later'));
    release();
    await frame.sees('已保存，请重启目标应用。');
    // What counts is the state at the click on save: "later" was typed during the writing and is
    // not part of the stored value.
    expect([...variables]).toEqual(
      expect.arrayContaining([
        ['NVRA_ROREZUVU_TOKEN', 'typed'],
        ['MY_KEY', 'valuevalue'],
      ]),
    );
    await frame.type(token, '!');
    // The space is gone from the field, but the text typed during the writing is kept, and the
    // caret is still at its end.
    await vi.waitFor(async () => expect(await frame.evaluate(`${token}.value`)).toBe('typedlater!'));

    await frame.click(`withText('删除')`);
    // The question appears in the window's own page, around the frame with the variables, and its
    // button bears the same label as the one in the frame.
    await window.sees('确定删除环境变量 MY_KEY？');
    await window.click(`withText('删除')`);
    await frame.sees('已删除 MY_KEY，历史值已保留，请重启目标应用。');
    expect(variables.has('MY_KEY')).toBe(false);

    registry = new Promise(resolve => (release = resolve));
    await frame.click(`withText('＋ 添加环境变量')`);
    await frame.type(`all('#new-key')[0]`, 'other\n');
    await frame.sees('正在添加…');
    await frame.click(token);
    await frame.type(token, '?');
    release();
    await frame.sees('已添加 OTHER，填写值后请点击“保存到系统”。');
    // Serves as a check: type() waits for the focus, so it fails if the newly added variable has
    // drawn the focus away from the field in use.
    await frame.type(token, '!');
  });

  test('where the system has no place for variables, their window says so and shows them only', async () => {
    variables.set('NVRA_ROREZUVU_TOKEN', 'typed');
    await shell.openEnvironmentWindow();
    const frame = await Page.find(host, display, 'environment.html');
    // Wraps the page's own function and changes one property of its answer. The original is passed
    // in as an argument, since the name refers to the replacement afterwards. Reading again,
    // below, makes the page use it.
    await frame.evaluate(`(get => {
      rorezuvuHost.getEnvironment = async () => ({...await get(), supported: false});
    })(rorezuvuHost.getEnvironment)`);
    await frame.click(`withText('重新读取')`);
    await frame.sees('export NVRA_ROREZUVU_TOKEN=');
    // An input has no text content, so one that was still visible would add an empty string to the
    // list and fail the comparison.
    const shown = `[...document.querySelectorAll('input, button')].filter(element => element.checkVisibility())`;
    await vi.waitFor(async () =>
      expect(await frame.evaluate(`${shown}.map(({textContent}) => textContent)`)).toEqual(['重新读取']),
    );
    const value = `withText('NVRA_ROREZUVU_TOKEN').closest('.row').lastChild.textContent`;
    expect(await frame.evaluate(value)).toBe('typed');
  });

  test('the window of the variables has the theme of the main window', async () => {
    await shell.openEnvironmentWindow();
    const ownPage = pageOf(shell.window);
    const main = await Page.find(host, display, 'rn_keldra.html');
    // The frame's page and the window's own page around it are separate documents, and both have
    // to follow the theme.
    const pages = [await Page.find(host, display, 'environment.html'), pageOf(shell.environmentWindow)];
    const systemTheme = `matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'`;
    /** Completes when the main window's pages have been told. */
    async function setSystemTheme(theme: 'dark' | 'light') {
      await ownPage.setSystemTheme(theme);
      await vi.waitFor(async () => expect(await main.evaluate(systemTheme)).toBe(theme));
    }
    await setSystemTheme('dark');
    // The setting is stored as JSON, hence the inner quotes. A document gets no storage event for
    // its own changes, so the view is opened again afterwards.
    await main.evaluate(`localStorage.setItem('ui-theme', '"dark"')`);
    await shell.openWelcome();
    const isDark = `document.documentElement.matches('.theme-with-dark-background')`;
    for (const page of pages) {
      await vi.waitFor(async () => expect(await page.evaluate(isDark)).toBe(true));
    }

    shell.environmentWindow!.close();
    await vi.waitFor(() => expect(shell.environmentWindow).toBeNull());
    await shell.openEnvironmentWindow();
    const reopened = await Page.find(host, display, 'environment.html');
    await reopened.sees('Tavrin云服调试服务连接凭证');
    // Checked once, without waiting: a window opened later has to be dark by the time its text is
    // there, not turn dark afterwards.
    expect(await reopened.evaluate(isDark)).toBe(true);

    const startsDark = () => existsSync(join(host.userDataDir, 'browser/starts-dark'));
    // The theme is kept in two places for the next start, the storage of the window's own page and
    // a marker file, which have to agree: "dark" with the file, or null without it.
    const forNextStart = async () => [await ownPage.evaluate(`localStorage.getItem('theme')`), startsDark()];
    await vi.waitFor(async () => expect(await forNextStart()).toEqual(['dark', true]));
    // The system becomes light first, so that following the system's preference leads away from
    // dark.
    await setSystemTheme('light');
    await main.evaluate(`localStorage.setItem('ui-theme', '"systemPreferred"')`);
    await shell.openWelcome();
    for (const page of [main, ownPage, reopened]) {
      await vi.waitFor(async () => expect(await page.evaluate(isDark)).toBe(false));
    }
    await vi.waitFor(async () => expect(await forNextStart()).toEqual([null, false]));
  });

  test('a window that is larger than the screen fills it, so that all of it can be reached', async () => {
    const size = {width: 1400, height: 1200, minWidth: 900, minHeight: 600};
    const window = await host.openWindow({title: 'Tall', ...size, bridge: pageBridge});
    await vi.waitFor(async () => {
      const geometry = await display.act('search', '--name', '^Tall$', 'getwindowgeometry', '--shell');
      // If a line is missing from the output, the number is NaN, the comparisons fail and the
      // window is looked up again.
      const [width, height] = ['WIDTH', 'HEIGHT'].map(name => Number(new RegExp(`${name}=(\\d+)`).exec(geometry)?.[1]));
      // The window asked for 1400 by 1200 pixels. It gets wider than that, to the full 1600, and
      // lower, somewhere between 1000 and 1100.
      expect(width).toBe(1600);
      expect(height).toBeGreaterThan(1000);
      expect(height).toBeLessThan(1100);
    });
    window!.close();
  });

  test('after a crash of the page, the shortcuts still work, and then the page has the keys again', async () => {
    const filter = `all('.text-prompt')[0]`;
    const {window, frame} = await showShop();
    await frame.click(filter);
    frame.crash();
    // When the frame's page is gone, the focus falls back to the body of the window's own page,
    // which shows that the crash has taken effect.
    await vi.waitFor(async () => expect(await window.evaluate('document.activeElement.tagName')).toBe('BODY'));
    // A box gives the keys back to the page.
    const box = {title: 'A box', message: 'after the crash', askedAt: Date.now()};
    const answer = host.messageBox(shell.window, {type: 'info', ...box});
    await window.sees('after the crash');
    // With these, a browser reloads or closes its window.
    const browserKeys = ['F5', 'ctrl+shift+r', 'ctrl+w'];
    // Pressed while the box is open, none of these may close the window or take the box away, as
    // the Enter after them still has to answer it.
    await display.act('key', 'ctrl+r', ...browserKeys);
    await display.act('key', 'Return');
    await answer;
    await display.act('key', ...browserKeys);
    // Now that the box is closed, this one shortcut has to load the crashed page again, while the
    // browser's keys before it must have left the window open.
    await display.act('key', 'ctrl+r');
    const reloaded = await Page.find(host, display, 'rn_keldra.html');
    await reloaded.sees('of-shop');
    // Sent without a click or a wait for the focus, so the letters arrive in the filter only if
    // the reloaded page has been given the keys.
    await display.act('type', 'tea');
    await vi.waitFor(async () => expect(await reloaded.evaluate(`${filter}.textContent`)).toBe('tea'));
  });

  test('a window whose own page crashes comes back with its menus and its app, also if the program is started again meanwhile', async () => {
    const closed = vi.fn();
    host.on('all-closed', closed);
    await connect('survivor');
    // Kept for comparison, because the shell replaces the window by another object.
    const crashed = shell.window as BrowserWindow;
    pageOf(crashed).crash();
    // As each further start of the program does.
    const starts = setInterval(() => shell.focusMainWindow(), 1);
    // Stops the timer even if the wait below fails; otherwise it would go on calling the shell
    // during later tests.
    onTestFinished(() => clearInterval(starts));
    // While there is no window, the expression is undefined, which is not true either, so the wait
    // lasts until a different, living window is there.
    await vi.waitFor(() => expect(shell.window?.alive && shell.window !== crashed).toBe(true));
    clearInterval(starts);
    await pageOf(shell.window).sees('运行时');
    await (await Page.find(host, display, 'rn_keldra.html')).sees('of-survivor');
    // For a moment the only main window is gone. That must not be reported as the last window
    // having been closed.
    expect(closed).not.toHaveBeenCalled();
  });
});
