/*
 * Runs a real `Shell` and server against a `FakeHost`, whose windows, menus and boxes the tests
 * read instead of a screen. Apps connect to the server through `connectApp`, the shell reacts to
 * the resulting state events, and `vi.waitFor` bridges the delay between the two. The tests share
 * `host`, `shell` and `folder`: `host` is prepared before each test, so it can be adjusted before
 * `start` creates the shell that is shut down afterwards.
 */
import {mkdtempSync, rmSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {connectApp} from '../../../tests/helpers/peers.ts';
import {EnvironmentStore} from '../environment/EnvironmentStore.ts';
import {FakeHost, type FakeWindow} from '../host/FakeHost.ts';
import {RorEzuvuServer, type ServerOptions} from '../server/RorEzuvuServer.ts';
import {Shell} from './Shell.ts';

let host: FakeHost;
let shell: Shell;
let folder: string;
const plugin = {reporter: {packageName: '@nvra-mp/rorezuvu-web', version: '0.1.4'}};

/**
 * Port 0 lets the system choose a free port. `options` come last and so override the defaults, and
 * the empty `env` keeps the variables of the developer's machine out. The result is undefined if
 * no window could be opened.
 */
async function start(options: ServerOptions = {}, env: NodeJS.ProcessEnv = {}): Promise<FakeWindow> {
  const server = new RorEzuvuServer({port: 0, desktopVersion: '0.1.5', requirePairing: false, ...options});
  const environment = new EnvironmentStore({directory: folder, platform: 'linux', env: {}});
  shell = new Shell(host, server, env, environment);
  await shell.start();
  return host.windows[0];
}

beforeEach(() => {
  host = new FakeHost();
  folder = mkdtempSync(join(tmpdir(), 'workbench-test-'));
  vi.spyOn(console, 'log').mockReturnValue();
});

afterEach(async () => {
  await shell.shutdown();
  rmSync(folder, {recursive: true});
  vi.restoreAllMocks();
});

test('the window shows the first app that connects, the welcome view when that leaves, and others on demand', async () => {
  const window = await start();
  expect([window.title, window.view, host.read('运行时')]).toEqual([
    'Tavrin开发助手 — 欢迎',
    'welcome rn-welcome',
    ['(暂无已连接应用)'],
  ]);

  // The slash in the id must be encoded, or it would split the path of the address.
  const shop = await connectApp(shell.server, 'a/b', {...plugin, appName: '商城'});
  expect(window.title).toBe('Tavrin开发助手 — 商城 · 插件 v0.1.4 · 兼容');
  expect(window.loads.at(-1)).toEqual({
    page: 'frontend-dist/rn_keldra.html',
    query: {ws: `127.0.0.1:${shell.server.port}/cdp/a%2Fb`, panel: 'network'},
  });
  // The shown app is still connected, so a further one changes only the menu.
  const other = await connectApp(shell.server, 'old', {appName: 'Old'});
  expect(window.view).toBe('a%2Fb network');
  await vi.waitFor(() => expect(host.read('运行时')).toEqual(['● ✓ 商城 · 插件 v0.1.4 *', '● ⚠ Old · 插件版本未知']));

  // `Old` connected before the welcome view returned, so it doesn't take the place of the app that
  // left.
  shop.socket.close();
  await vi.waitFor(() => expect(window.view).toBe('welcome rn-welcome'));
  expect(host.read('运行时')).toEqual(['(○ ✓ 商城 · 插件 v0.1.4)', '● ⚠ Old · 插件版本未知']);
  host.choose('运行时', 'Old');
  expect(window.view).toBe('old network');
  host.choose('Tavrin开发助手', '欢迎页');
  // The shell pushes a state before it decides on the view, so a longer list shows that the
  // unchanged view below is a decision and not a delay.
  const {length} = window.pushed;
  shell.server.announceState();
  await vi.waitFor(() => expect(window.pushed.length).toBeGreaterThan(length));
  expect(window.view).toBe('welcome rn-welcome');
  // Another hello counts as a new connection, later than the choice of the welcome view, so the
  // app may replace it.
  other.hello({appName: 'Old'});
  await vi.waitFor(() => expect(window.view).toBe('old network'));
});

test('a restarted app is shown again, and not another one that was connected all along', async () => {
  const window = await start();
  await connectApp(shell.server, 'other', plugin);
  const shop = await connectApp(shell.server, 'shop', plugin);
  await shell.openRuntime('shop');
  shop.socket.close();
  await vi.waitFor(() => expect(window.view).toBe('welcome rn-welcome'));
  await connectApp(shell.server, 'shop', plugin);
  // Waits for any app first and checks the id afterwards. Waiting for `shop network` itself would
  // overlook that `other` was shown for a moment.
  await vi.waitFor(() => expect(window.view).toMatch(/ network$/));
  expect(window.view).toBe('shop network');
});

test('the welcome view stays while somebody works in it; then the app is shown that has connected meanwhile', async () => {
  const window = await start();
  await host.request(window, 'rorezuvu:keep-page', true);
  await connectApp(shell.server, 'shop', plugin);
  // The menu is updated in the same run that decides on the view, so the check below comes after
  // the decision. The missing asterisk means that the app is not shown.
  await vi.waitFor(() => expect(host.read('运行时')).toEqual(['● ✓ App · 插件 v0.1.4']));
  expect(window.view).toBe('welcome rn-welcome');
  // Ending the hold handles the current state again, which opens the app without another event
  // from the server.
  await host.request(window, 'rorezuvu:keep-page', false);
  expect(window.view).toBe('shop network');
});

test('the same app on several devices can be told apart', async () => {
  const window = await start();
  // Two devices share a name and one has none, so these three are told apart by their ids, while
  // `Pixel 9` is clear by itself.
  const devices = [['p1', 'Pixel 9'], ['i1', 'iPhone'], ['i2', 'iPhone'], ['old']];
  for (const [runtimeId, deviceName] of devices) {
    await connectApp(shell.server, runtimeId, {...plugin, appName: 'Shop', deviceName});
  }
  await vi.waitFor(() =>
    expect(host.read('运行时')).toEqual([
      '● ✓ Shop（Pixel 9） · 插件 v0.1.4 *',
      '● ✓ Shop（i1） · 插件 v0.1.4',
      '● ✓ Shop（i2） · 插件 v0.1.4',
      '● ✓ Shop（old） · 插件 v0.1.4',
    ]),
  );
  // The first one had the name for itself when it was opened.
  expect(window.title).toBe('Tavrin开发助手 — Shop（Pixel 9） · 插件 v0.1.4 · 兼容');
});

test('while the program ends, the window is not sent to a server that is gone', async () => {
  const window = await start();
  const app = await connectApp(shell.server, 'app', plugin);
  const errors = vi.spyOn(console, 'error');
  // `shutdown` marks the shell as ending before the server closes the connection, so the app's end
  // no longer leads to the welcome view.
  await Promise.all([shell.shutdown(), app.closed]);
  await vi.waitFor(() => expect(shell.server.getState().runtimes[0].connected).toBe(false));
  // A page that is still open may complain about the missing server; such errors are not logged
  // during shutdown.
  window.emit('console', {level: 'error', text: 'net::ERR_CONNECTION_REFUSED', source: '', line: 1});
  expect(window.view).toBe('app network');
  expect(errors).not.toHaveBeenCalled();
});

test('the window has its menus from the start, and an app that is there before it is shown in it', async () => {
  // The first wait proves that the menu is set while the window is still opening. The state event
  // of `early` then finds no window, so the app appears only because the state is handled again
  // once the window exists.
  host.whileOpening = async () => {
    await vi.waitFor(() => expect(host.read('运行时')).toEqual(['(暂无已连接应用)']));
    await vi.waitFor(() => connectApp(shell.server, 'early', plugin));
    return true;
  };
  const window = await start();
  expect(window.view).toBe('early network');
});

test('an unknown app is opened by its id', async () => {
  const window = await start();
  await shell.openRuntime('nobody');
  // Without a record the id serves as the name, and a missing compatibility result counts as one
  // to check.
  expect(window.title).toBe('Tavrin开发助手 — nobody · 插件版本未知 · 需检查');
});

test('a plug-in that does not fit is told of once, until it is another one', async () => {
  await start();
  const hello = {appName: 'Web', reporter: {packageName: '@nvra-mp/rorezuvu-web', version: '0.3.0'}};
  const app = await connectApp(shell.server, 'web', hello);
  // The same versions again must not give a second box.
  app.hello(hello);
  await vi.waitFor(() =>
    expect(host.boxes).toMatchObject([
      {
        owner: host.windows[0],
        type: 'warning',
        message: expect.stringContaining('0.3.0'),
        detail: '应用：Web\n插件：@nvra-mp/rorezuvu-web\n桌面端：v0.1.5',
      },
    ]),
  );
  // The remembered result includes the plug-in's version, so 0.4.0 differs from 0.3.0 and is told
  // of.
  app.hello({...hello, reporter: {...hello.reporter, version: '0.4.0'}});
  await vi.waitFor(() => expect(host.boxes).toHaveLength(2));
  expect(host.boxes[1].message).toContain('0.4.0');
});

test('when the machine joins another network, the code follows and the shown app stays', async () => {
  const network = (ip4: string) => [{ip4, internal: false, virtual: false, default: true, operstate: 'up'}];
  let address = '192.168.1.2';
  const window = await start({
    host: '0.0.0.0',
    heartbeatSweepMs: 20,
    networkInterfacesProvider: async () => network(address),
  });
  const code = async () => ((await host.request(window, 'rorezuvu:get-state')) as {qr: string}).qr;
  const before = await code();
  await connectApp(shell.server, 'app', plugin);
  // Keeps the number, since the list itself would grow with a new load.
  const {length} = window.loads;
  address = '10.0.0.7';
  await vi.waitFor(() =>
    expect(window.pushed.at(-1)![1]).toMatchObject({lanReporterUrl: `ws://10.0.0.7:${shell.server.port}/reporter`}),
  );
  expect(await code()).not.toBe(before);
  // The page reaches the server through the loopback address, which stays valid when the network
  // changes, so no reload is needed.
  expect(window.loads).toHaveLength(length);
  expect(window.loads.at(-1)!.query['ws']).toBe(`127.0.0.1:${shell.server.port}/cdp/app`);
});

test('pages get the state with its image, and pushes without secrets', async () => {
  const window = await start({requirePairing: true, pairingToken: '1'});
  expect(await host.request(window, 'rorezuvu:get-state')).toMatchObject({
    pairingToken: '1',
    qr: expect.stringMatching(/^data:image\/png;base64,/),
  });
  const before = await host.request(window, 'rorezuvu:get-state');
  const after = await host.request(window, 'rorezuvu:set-pairing-token', '二');
  expect(after).toMatchObject({pairingToken: '二'});
  expect((after as {qr: string}).qr).not.toBe((before as {qr: string}).qr);
  // The answer to a request contains the token, but the pushed state leaves it out.
  const [channel, pushed] = window.pushed.at(-1)!;
  expect(channel).toBe('rorezuvu:state');
  expect(pushed).not.toHaveProperty('pairingToken');
  await expect(host.request(window, 'rorezuvu:set-pairing-token', 5)).rejects.toThrow('Pairing token must be a string');
  await expect(host.request(window, 'rorezuvu:copy', 5)).rejects.toThrow();
  await host.request(window, 'rorezuvu:copy', '文');
  expect(host.copied).toBe('文');
});

test('a variable is deleted only when the developer says so', async () => {
  // Replaces the method on the prototype, because `start` creates the store only later. No real
  // variable is touched.
  vi.spyOn(EnvironmentStore.prototype, 'deleteEnvironmentVariable').mockResolvedValue({} as never);
  const window = await start();
  expect(await host.request(window, 'rorezuvu:environment:delete', 'MY_KEY')).toBeNull();
  // Button 0 is both the default and the way to cancel, so deleting takes the deliberate choice of
  // button 1.
  expect(host.boxes[0]).toMatchObject({owner: window, message: '确定删除环境变量 MY_KEY？', cancelId: 0, defaultId: 0});
  expect(EnvironmentStore.prototype.deleteEnvironmentVariable).not.toHaveBeenCalled();
  host.pressed = 1;
  expect(await host.request(window, 'rorezuvu:environment:delete', 'MY_KEY')).toEqual({});
});

test('there is one window for variables', async () => {
  const window = await start();
  // Both calls come before the window exists and share one pending opening, so the main window and
  // a single other one result.
  await Promise.all([shell.openEnvironmentWindow(), host.request(window, 'rorezuvu:environment:open')]);
  await shell.openEnvironmentWindow();
  expect(host.windows).toHaveLength(2);
  expect(host.windows[1]).toMatchObject({options: {parent: window}, calls: ['show', 'focus']});
  // Closing clears the shell's reference, so the next call creates a window instead of focusing a
  // closed one. The host's list keeps the closed one, hence three.
  host.windows[1].close();
  await shell.openEnvironmentWindow();
  expect(host.windows).toHaveLength(3);
});

test('a second start brings the window forward, as soon as there is one', async () => {
  host.whileOpening = () => {
    // There is no window yet, so the request is remembered and carried out once after opening.
    shell.focusMainWindow();
    return true;
  };
  const window = await start();
  expect(window.calls).toEqual(['restore', 'show', 'focus']);
});

test('the demo connects, and its menu follows', async () => {
  await start({}, {NVRA_ROREZUVU_DEMO: '1'});
  expect(host.sessionDir).toBe(`/tmp/nvra-rorezuvu-demo-${process.pid}`);
  expect(host.read('演示')).toEqual(['(演示正在运行)', '生成示例数据', '停止演示运行时']);
  await vi.waitFor(() => expect(host.windows[0].view).toMatch(/^demo_/));
  // The shell stops the demo and starts it again with the new token, so it must connect and be
  // shown once more.
  await host.request(host.windows[0], 'rorezuvu:set-pairing-token', 'new');
  await vi.waitFor(() => expect(host.read('运行时').at(-1)).toMatch(/^● .* \*$/));
  host.choose('演示', '停止');
  // The menu changes at once, but the view follows only when the server reports the end of the
  // connection.
  expect(host.read('演示')).toEqual(['启动演示运行时', '(生成示例数据)', '(停止演示运行时)']);
  await vi.waitFor(() => expect(host.windows[0].view).toBe('welcome rn-welcome'));
});

test('without a window the server serves all the same, and a further start opens one', async () => {
  host.whileOpening = () => false;
  await start();
  await connectApp(shell.server, 'app', plugin);
  expect(shell.server.getState().runtimes).toHaveLength(1);
  host.whileOpening = () => true;
  shell.focusMainWindow();
  // The first call has already begun a new attempt and cleared the failure, so this one only asks
  // for focus and opens no second window.
  shell.focusMainWindow();
  await vi.waitFor(() => expect(host.windows.map(({view}) => view)).toEqual(['app network']));
});
