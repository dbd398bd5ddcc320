/*
 * Runs the built program as a process of its own and checks its whole life: starting, a second
 * start, crashes, signals, updates and ending. Windows are watched on a virtual or real display,
 * processes through the system's process folder, and the protocol through apps and inspectors that
 * connect as peers. Programs that share a user's folder know of each other, so tests pass on that
 * folder when two starts should meet, and otherwise leave each program its own. Cleanup is
 * registered as soon as something has started, so that a failing test leaves nothing running.
 */
import {spawnSync} from 'node:child_process';
import {once} from 'node:events';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import {createServer} from 'node:http';
import type {AddressInfo} from 'node:net';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {setTimeout as delay} from 'node:timers/promises';
import {chromium} from 'playwright';
import {afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi} from 'vitest';
import {WebSocket} from 'ws';
import {findBrowser} from '../scripts/browser.mjs';
import {type Display, hasDisplay, startDisplay} from './helpers/display.ts';
import {connectApp, Inspector, startServer} from './helpers/peers.ts';
import {startProgram} from './helpers/program.mjs';

/** Processes that have the folder among their arguments. */
function processesWith(folder: string): string[] {
  return readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .filter(id => {
      // A process can end between the listing of the folder and this read. It then counts as not
      // matching.
      try {
        return readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(folder);
      } catch {
        return false;
      }
    });
}

describe.skipIf(!hasDisplay)('on a desktop', () => {
  let display: Display;
  // The given variables come last, so a test can replace the display, the browser or the user's
  // folder.
  const start = async (env: Record<string, string> = {}) => {
    const program = await startProgram({DISPLAY: display.name, WORKBENCH_BROWSER: findBrowser()!, ...env});
    // Its folder can't be removed before, and the next test would see its window.
    onTestFinished(async () => void (await program.stop()));
    return program;
  };
  // The search fails when it finds no window, which here means an empty list. Splitting an empty
  // text gives one empty string, and the filter drops it.
  const openWindows = async () =>
    (await display.act('search', '--onlyvisible', '--name', 'Tavrin').catch(() => '')).split('\n').filter(Boolean);

  beforeAll(async () => {
    display = await startDisplay();
  });
  afterAll(() => display.stop());

  test('a signal ends the program in order: nothing of it runs on, and the demo leaves nothing behind', async () => {
    const program = await start({NVRA_ROREZUVU_DEMO: '1'});
    const session = join(tmpdir(), `nvra-rorezuvu-demo-${program.child.pid}`);
    await vi.waitFor(async () => expect(await openWindows()).toHaveLength(1));
    await vi.waitFor(() => expect(existsSync(session)).toBe(true));
    // Shows that the search does find the demo's processes. Without this, the empty list expected
    // below would prove nothing.
    expect(processesWith(session).length).toBeGreaterThan(0);
    expect(await program.stop()).toBe(0);
    // A helper that the browser was just starting ends by itself, but may make the empty folder anew.
    await expect.poll(() => processesWith(session)).toEqual([]);
    expect(existsSync(session) ? readdirSync(session) : []).toEqual([]);
  });

  test('a second start brings the window forward; closing that ends the program', async () => {
    const program = await start();
    // The wait hands on what its callback returns, so the window is taken from the same look that
    // found exactly one.
    const [window] = await vi.waitFor(async () => {
      const windows = await openWindows();
      expect(windows).toHaveLength(1);
      return windows;
    });
    await vi.waitFor(async () => {
      // A program that is still starting shows its window once more.
      await display.act('windowminimize', window);
      expect(await openWindows()).toEqual([]);
    });

    // The shared user's folder is how the second start meets the first.
    const second = spawnSync(process.execPath, ['app/dist/main.js'], {
      env: {...process.env, XDG_CONFIG_HOME: program.home},
      encoding: 'utf8',
    });
    expect([second.status, second.stdout]).toEqual([0, 'Already running\n']);
    // The same window must come back, not a new one in its place.
    await vi.waitFor(async () => expect(await openWindows()).toEqual([window]));
    // The keys below go to whichever window is active, so this must hold before they are pressed.
    await vi.waitFor(async () => expect(await display.act('getactivewindow')).toBe(window));

    await display.act('key', 'alt+F4');
    expect(await program.ended).toBe(0);
    // The browser's helpers outlive it for a moment.
    await vi.waitFor(() => expect(processesWith(program.home)).toEqual([]));
  });

  test('a window opens also if a browser has crashed when the computer had another name', async () => {
    const session = mkdtempSync(join(tmpdir(), 'workbench-user-'));
    // Such hooks run in reverse order. Registered before the program starts, this one removes the
    // folder only after the program has stopped using it.
    onTestFinished(() => rmSync(session, {recursive: true, force: true, maxRetries: 10}));
    const profile = join(session, 'tavrin-workbench/browser');
    mkdirSync(profile, {recursive: true});
    // The browser's lock is a link whose target names a computer and a process, not a file. A name
    // that isn't this computer's makes it look as if the profile were in use elsewhere.
    symlinkSync('name-on-another-network-12345', join(profile, 'SingletonLock'));
    await start({XDG_CONFIG_HOME: session});
    await vi.waitFor(async () => expect(await openWindows()).toHaveLength(1));
  });

  test('a browser that crashes takes no data with it: another window shows them', async () => {
    const program = await start();
    const [window] = await vi.waitFor(async () => {
      const windows = await openWindows();
      expect(windows).toHaveLength(1);
      return windows;
    });
    const crashed = await display.act('getwindowpid', window);
    process.kill(Number(crashed), 'SIGKILL');
    await vi.waitFor(async () => {
      const windows = await openWindows();
      expect(windows).toHaveLength(1);
      // The new window may have the number of the old one.
      expect(await display.act('getwindowpid', windows[0])).not.toBe(crashed);
    });
    // The program itself must have outlived its browser, or the data would be gone with it.
    expect((await fetch(`http://${program.address}/health`)).ok).toBe(true);
  });
});

test('without a desktop any browser leads from the welcome view to the app that connects, and back', async () => {
  const program = await startProgram();
  onTestFinished(() => void program.stop());
  // As users have it, the browser keeps a page that was left, and shows it again.
  const ignoreDefaultArgs = ['--disable-back-forward-cache'];
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined, ignoreDefaultArgs});
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/welcome`);
  await page.getByText('等待应用连接').waitFor();
  // The slash in the name tests that it is encoded wherever it becomes part of an address.
  const app = await connectApp(program, 'a/b', {appName: '商城'});
  app.report('http.request.started', {requestId: 'r', url: 'https://api.test/orders', method: 'GET'});
  await page.getByText('orders').first().waitFor();

  // The welcome view went to the app by itself when it connected. Shown again, it must stay and
  // only offer the app, or the user could never go back.
  await page.evaluate(() => history.back());
  // By then it would have gone to the app once more.
  await delay(3000);
  await page.getByText('打开 商城').waitFor();
  await page.evaluate(() => history.forward());
  await page.getByText('orders').first().waitFor();
});

test('a foreign page can show neither the inspector nor the code with the token', async () => {
  const server = await startServer({requirePairing: true, frontendDir: 'app/frontend-dist'});
  const origin = `http://127.0.0.1:${server.port}`;
  const foreign = createServer((_, response) =>
    response.setHeader('Content-Type', 'text/html').end(`<img src="${origin}/pairing.svg">
      <iframe src="${origin}/rorezuvu/?ws=/cdp/welcome"></iframe><iframe src="${origin}/pairing.svg"></iframe>`),
  ).listen(0, '127.0.0.1');
  onTestFinished(() => void foreign.close());
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  // The page is opened under another host name than the server it embeds, so the browser treats
  // the two as different sites although both are on this machine.
  await page.goto(`http://localhost:${(foreign.address() as AddressInfo).port}/`);
  // An image that was refused has no width. The page's load event has waited for it, so the value
  // is final.
  expect(await page.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(0);
  // A frame that was refused shows an error page of the browser, whose address doesn't begin with
  // that of the server.
  expect(page.frames().filter(frame => frame.url().startsWith(origin))).toEqual([]);
});

describe.skipIf(process.platform !== 'linux')('with long bodies', () => {
  let temporary: string;
  const start = async () => {
    // Programs of one test share this folder for temporary files, so its listing shows what each
    // of them has left.
    const program = await startProgram({TMPDIR: temporary});
    onTestFinished(() => void program.stop());
    return program;
  };
  /** Completes when the program has taken them all. */
  async function send(program: {port: number}, type: string, count: number, megabytes: number) {
    const app = await connectApp(program);
    // The pattern takes 10 bytes in UTF-8, three of them for the first character. Every size here
    // is a multiple of that, so no character is cut at the end and the message stays valid text.
    const body = Buffer.alloc(megabytes * 1e6, '名 plain ');
    for (let i = 0; i < count; i++) {
      const head = Buffer.from(`{"type":"${type}","payload":{"requestId":"r${i}","body":"`);
      app.socket.send(Buffer.concat([head, body, Buffer.from('"}}')]), {binary: false});
      // Frames are handled in order, so the answer to the ping shows that the message before it
      // has been received. Otherwise all bodies could pile up in this process.
      app.socket.ping();
      await once(app.socket, 'pong');
    }
  }

  // The returned function runs after each test and removes the folder.
  beforeEach(() => {
    temporary = mkdtempSync(join(tmpdir(), 'workbench-test-'));
    return () => rmSync(temporary, {recursive: true});
  });

  test('a closed terminal leaves none on disk, and those of a killed program go at the next start', async () => {
    const [killed, running] = [await start(), await start()];
    await send(killed, 'http.response.body', 1, 10);
    await send(running, 'http.response.body', 1, 10);
    expect(readdirSync(temporary)).toHaveLength(2);
    killed.child.kill('SIGKILL');
    await killed.ended;
    await start();
    // The third program clears away what the killed one left, but must spare the entry of the one
    // still running. The process number in the name tells them apart. It has received no body, so
    // it adds no entry itself.
    await vi.waitFor(() => expect(readdirSync(temporary)).toEqual([expect.stringContaining(`-${running.child.pid}-`)]));
    // The signal that a process gets when its terminal is closed.
    running.child.kill('SIGHUP');
    expect(await running.ended).toBe(0);
    expect(readdirSync(temporary)).toEqual([]);
  });

  test('the program stays under 500 MB', async () => {
    const program = await start();
    const inspector = await new Inspector(program).open();
    await inspector.ask('Network.enable');
    // Twenty bodies of 50 MB make 1000 MB, and the requests below add 150 MB, so a program that
    // kept them all in memory would go far beyond the limit.
    await send(program, 'http.response.body', 20, 50);
    await send(program, 'http.request.started', 3, 50);
    // The three large requests must also have reached the inspector before the peak is read.
    await inspector.next(3);
    // The system notes the highest memory use in units of 1024 bytes. A value of 400000 would be
    // 409.6 MB.
    const peak = Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${program.child.pid}/status`, 'utf8'))![1]) * 1024;
    expect(peak / 1e6).toBeLessThan(500);
  }, 300_000);
});

test('a program that is started while the last one still ends takes its place', async () => {
  const first = await startProgram();
  const asleep = await connectApp(first);
  asleep.socket.pause(); // Never confirms the end of its connection.
  first.child.kill();
  // The first program has stopped listening when this fails, but the sleeping connection still
  // keeps it from ending. The second start has to fall into that gap.
  await vi.waitFor(() => expect(fetch(`http://${first.address}/health`)).rejects.toThrow());
  const second = await startProgram({XDG_CONFIG_HOME: first.home, NVRA_ROREZUVU_PORT: String(first.port)});
  onTestFinished(() => void second.stop());
  expect(await first.ended).toBe(0);
  expect((await fetch(`http://${first.address}/health`)).ok).toBe(true);
  asleep.socket.terminate();
});

test('a second start tells the address of a program without a window', async () => {
  const program = await startProgram();
  onTestFinished(() => void program.stop());
  const env = {...process.env, XDG_CONFIG_HOME: program.home, WORKBENCH_BROWSER: 'none'};
  // Without a browser there is no window to bring forward, so the address is printed for the user
  // to open.
  const second = spawnSync(process.execPath, ['app/dist/main.js'], {env, encoding: 'utf8'});
  const address = `http://${program.address}/rorezuvu/?ws=/cdp/welcome&panel=rn-welcome`;
  expect([second.status, second.stdout]).toEqual([0, `Already running\nOpen ${address}\n`]);
});

test.skipIf(process.platform !== 'linux')(
  'a second start takes over when the program ends just after it has heard of it',
  async () => {
    const first = await startProgram();
    const folder = `/proc/${first.child.pid}/fd`;
    // The numbers of the sockets that the first program holds. Other open files add only
    // undefined, which matches nothing below.
    const open = new Set(
      readdirSync(folder).map(name => /^socket:\[(\d+)\]/.exec(readlinkSync(join(folder, name)))?.[1]),
    );
    /** Each ends with its name. A connection has that of the lock that it was made to. */
    const sockets = () => readFileSync('/proc/net/unix', 'utf8').split('\n');
    // The seventh column is the socket's number. Comparing it picks the lock of this very program,
    // even if others run on the same machine.
    const lock = sockets().find(line => line.includes('@tavrin-workbench') && open.has(line.split(/\s+/)[6]))!;
    const name = lock.slice(lock.indexOf('@'));
    // It sleeps until both have come, so it always hears of the second start first.
    first.child.kill('SIGSTOP');
    // Not awaited yet: this start can't complete while the first program is stopped.
    const starting = startProgram({XDG_CONFIG_HOME: first.home, NVRA_ROREZUVU_PORT: String(first.port)});
    // One line is the lock itself, the other the connection to it, so two lines mean that the
    // second start has reached the first.
    await vi.waitFor(() => expect(sockets().filter(line => line.endsWith(name))).toHaveLength(2));
    // A stopped process keeps this signal pending. It is sent before the process wakes, so the
    // request to end is already there along with the connection.
    first.child.kill();
    first.child.kill('SIGCONT');
    const second = await starting;
    onTestFinished(() => void second.stop());
    expect(await first.ended).toBe(0);
    expect((await fetch(`http://${first.address}/health`)).ok).toBe(true);
  },
);

// The host is from a range reserved for documentation, which this machine doesn't have, and the
// other value is no number. The program then ends before it prints anything, and the helper
// returns because it also waits for the end.
test.each([
  ['NVRA_ROREZUVU_HOST', '203.0.113.1'],
  ['NVRA_ROREZUVU_PORT', 'abc'],
])('a port that cannot be had ends the start with a message and status 1: %s=%s', async (name, value) => {
  const program = await startProgram({[name]: value});
  expect(await program.ended).toBe(1);
});

test('a port may end with a space, as “set PORT=… && command” leaves it on Windows', async () => {
  const program = await startProgram({NVRA_ROREZUVU_PORT: '0 '});
  expect(program.port).toBeGreaterThan(0);
  await program.stop();
});

test.each([
  ['from the start', 'main.js', 'import "./missing.js";'],
  ['once it has begun', 'Shell.js', ''],
])('the original program runs in place of an update that fails %s, which is removed', async (_, file, content) => {
  const home = mkdtempSync(join(tmpdir(), 'workbench-user-'));
  // Registered before the program's own hook and therefore run after it, when the folder is no
  // longer in use.
  onTestFinished(() => rmSync(home, {recursive: true}));
  const updates = join(home, 'tavrin-workbench/program');
  const dist = join(updates, '99.0.0/dist');
  cpSync(join(import.meta.dirname, '../app/dist'), dist, {recursive: true});
  // Together with the copied folder this looks like an installed update: the file names the
  // version to run, and the settings in the copy are given the same one.
  writeFileSync(join(updates, 'current'), '99.0.0');
  const settings = readFileSync(join(dist, 'settings.js'), 'utf8');
  writeFileSync(join(dist, 'settings.js'), settings.replace(/version = "[^"]+"/, 'version = "99.0.0"'));
  // A missing import stops the entry file as it loads. The emptied module makes the other copy
  // fail later.
  writeFileSync(join(dist, file), content);
  const program = await startProgram({
    ...{XDG_CONFIG_HOME: home, APPDATA: home},
    ...{NVRA_ROREZUVU_AUTO_UPDATE: '1', NVRA_ROREZUVU_UPDATE_URL: 'http://127.0.0.1:1'},
  });
  onTestFinished(async () => void (await program.stop()));
  expect((await fetch(`http://${program.address}/health`)).ok).toBe(true);
  // The broken version's folder is gone, and just the file that named it remains.
  expect(readdirSync(updates)).toEqual(['current']);
});

test('an object with a million fields keeps no other app waiting, neither when it comes nor when it is expanded', async () => {
  const program = await startProgram();
  onTestFinished(() => void program.stop());
  const [other, app] = [await connectApp(program, 'other'), await connectApp(program, 'large')];
  // Takes the one event that follows enabling, so that what is counted later begins with the app's
  // own messages.
  const follow = async (id: string) => {
    const inspector = await new Inspector(program, id).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    return inspector;
  };
  const [otherInspector, inspector] = [await follow('other'), await follow('large')];
  const delays: number[] = [];
  // Each message of the small app carries the time at which it was sent. Sender and receiver are
  // this same process, so the difference is the whole way through the program on one clock.
  otherInspector.socket.on('message', data => delays.push(Date.now() - JSON.parse(String(data)).params.args[0].value));
  const fields = `{${Array.from({length: 1_000_000}, (_, i) => `"field${i}":${i}`)}}`;
  // Measures how long this machine takes to parse the fields, so the limit at the end grows and
  // shrinks with its speed.
  const start = Date.now();
  JSON.parse(fields);
  const parsing = Date.now() - start;

  let lastTime = Date.now();
  let ownPause = 0;
  const steady = setInterval(() => {
    const time = Date.now();
    // The longest gap between two ticks that should be 10 ms apart shows how long the test itself
    // was blocked. This is taken off the measured delay at the end.
    ownPause = Math.max(ownPause, time - lastTime);
    lastTime = time;
    other.log(time);
  }, 10);
  // Written as text because the id is too large for a number in JavaScript, which would round it.
  // Its digits have to arrive exactly as they were sent.
  app.send(`{"type":"console.entry","payload":{"arguments":[{"fields":${fields},"id":12345678901234567890}]}}`);
  app.log('next');
  const [{params}, next] = await inspector.next(2);
  const {result} = await inspector.ask('Runtime.getProperties', {objectId: params.args[0].objectId});
  // Parsing this answer would keep the test itself busy.
  const reader = new WebSocket(`ws://${program.address}/cdp/large`, {maxPayload: 0});
  onTestFinished(() => reader.terminate());
  await once(reader, 'open');
  reader.send(JSON.stringify({method: 'Runtime.getProperties', params: {objectId: result[0].value.objectId}}));
  const [answer] = await once(reader, 'message');
  clearInterval(steady);

  const values = ['Object', '12345678901234567890'];
  expect(params.args[0].preview.properties.map(({value}: {value: string}) => value)).toEqual(values);
  expect(result.map(({value}: {value: {description: string}}) => value.description)).toEqual(values);
  expect(next.params.args[0].value).toBe('next');
  // Only the end of the answer is turned into text. The last field there shows that none was cut
  // off.
  expect(String(answer.subarray(-200))).toMatch(
    /"name":"field999999","value":\{"type":"number","value":999999,.*}]}}$/,
  );
  // Most of the delay is that of the test itself, which is busy while it sends the large message.
  expect(Math.max(...delays) - ownPause).toBeLessThan(parsing / 3);
});

test('after a long log, a restarted app has its own requests, and everything comes in order', async () => {
  const program = await startProgram();
  onTestFinished(() => void program.stop());
  const first = await connectApp(program);
  const inspector = await new Inspector(program, 'app', {}, 'preserveRuntime&preserveNetwork').open();
  await inspector.ask('Runtime.enable');
  await inspector.next(1);
  await inspector.ask('Network.enable');
  // Large enough to take much longer than the short messages after it, which must not overtake it.
  first.log('state', Object.fromEntries(Array.from({length: 200_000}, (_, i) => [`field${i}`, i])));
  first.report('http.request.started', {requestId: 'r1'});
  first.socket.close();
  await first.closed;
  const second = await connectApp(program);
  second.log('started');
  // The restarted app uses the same id again. The inspector has kept the first request, so the new
  // one must appear as "r1#2" and its response must go with it.
  second.report('http.request.started', {requestId: 'r1'});
  second.report('http.response.received', {requestId: 'r1', status: 200});
  const events = await inspector.next(6);
  // Console events are reduced to their first argument, network events to method and id, so that
  // both kinds can be compared in one list.
  const texts = events.map(({method, params}) => params.args?.[0].value ?? `${method} ${params.requestId}`);
  const end = 'Network.loadingFailed r1';
  expect(texts).toContain(end);
  // The failure of the first app's request must come, but its place among the others is left open,
  // so it is taken out before the order is compared.
  expect(texts.filter(text => text !== end)).toEqual([
    'state',
    'Network.requestWillBeSent r1',
    'started',
    'Network.requestWillBeSent r1#2',
    'Network.responseReceived r1#2',
  ]);
});
