/*
 * Runs the reporter from the docs in apps of three kinds and checks what an inspector of the
 * workbench gets to see of their logs and requests. The apps are contexts inside this process,
 * separate Node programs and a page in Chromium, and they fetch from a small local HTTP server. In
 * general a test lets its app act first, then opens an inspector and waits for exact numbers of
 * events, so it also relies on the server handing on what came before the inspector. Servers and
 * apps that a test starts here are stopped by hooks that run when it finishes.
 */
import {execFile, spawn} from 'node:child_process';
import {readFileSync} from 'node:fs';
import {createServer} from 'node:http';
import {type AddressInfo, createServer as createTcpServer} from 'node:net';
import {pathToFileURL} from 'node:url';
import {promisify} from 'node:util';
import {setFlagsFromString} from 'node:v8';
import {runInNewContext} from 'node:vm';
import {chromium} from 'playwright';
import {expect, onTestFinished, test, vi} from 'vitest';
import {WebSocket} from 'ws';
import type {RorEzuvuServer} from '#app/server/RorEzuvuServer.ts';
import {findWindowlessBrowser} from '../scripts/browser.mjs';
import {Inspector, startServer} from './helpers/peers.ts';

/**
 * The paths are relative to the working directory, so the tests have to run from the root of the
 * project.
 */
const source = readFileSync('docs/reporter.js', 'utf8');
const IMAGE = readFileSync('docs/pairing.png');

/** What the app asks for. `/stream` never ends, `/long` is long, and `/open` tells how many of these are still sent. */
async function startShop(): Promise<string> {
  let open = 0;
  const shop = createServer((request, response) => {
    const {pathname} = new URL(request.url!, 'http://shop');
    if (pathname === '/stream' || pathname === '/long') {
      open++;
      // The close event comes after a complete answer as well as after a dropped connection, so
      // the count can't stay too high.
      response.on('close', () => open--);
      // Neither answer is ended here, so the client has to drop the connection for the count to
      // fall. The 30,000,000 bytes are far more than an unread connection takes up.
      response.write(pathname === '/stream' ? 'first' : Buffer.alloc(3e7));
    } else if (pathname === '/old') {
      response.writeHead(302, {location: '/'}).end();
    } else if (pathname.startsWith('/slow/')) {
      // The delay makes requests of two apps overlap, and the path as the body tells which request
      // an answer belongs to.
      setTimeout(() => response.end(pathname), 300);
    } else if (pathname === '/image') {
      response.setHeader('content-type', 'image/png').end(IMAGE);
    } else if (pathname === '/reporter.js') {
      response.setHeader('content-type', 'text/javascript').end(source);
    } else {
      response.setHeader('set-cookie', ['sid=1', 'theme=dark']);
      response.setHeader('content-type', 'text/html; charset=utf-8');
      // The two characters take 6 bytes in UTF-8, which is the size that a test below expects.
      response.end(pathname === '/open' ? String(open) : '你好');
    }
  }).listen(0, '127.0.0.1');
  // The endless answers would otherwise hold their connections open after the test.
  onTestFinished(() => {
    shop.closeAllConnections();
    shop.close();
  });
  // The system picks the port, and address() returns null until the server listens.
  await vi.waitUntil(() => shop.listening);
  return `http://127.0.0.1:${(shop.address() as AddressInfo).port}/`;
}

/** An app in Node. It has its own globals, since the reporter wraps them. Returns what runs code in it. */
async function startApp({port}: {port: number}, token = 'secret', globals: object = {}) {
  // The console is a stand-alone object, so wrapping its methods leaves that of the test runner
  // alone. Only warn is a mock, as it shows what the reporter says when it is refused.
  const warn = vi.fn();
  const console = {log() {}, debug() {}, info() {}, warn, error() {}, trace() {}};
  // As in Node, where one method calls the other.
  console.trace = () => console.error();
  // A new context has just the built-ins of the language, so whatever else the code uses must be
  // handed in. The extra globals come last and can therefore replace one, such as fetch.
  const app = {
    ...{console, fetch, Request, Response, ReadableStream, ReadableByteStreamController, TextDecoder, URL, WebSocket},
    ...{AbortController, Blob, FormData, setTimeout},
    shop: await startShop(),
    ...globals,
  };
  const connect = `connectWorkbench('ws://127.0.0.1:${port}/reporter', '${token}', {runtimeId: 'app', appName: 'Shop'})`;
  // A script can't contain an export, so the first "export " is cut out. The script's value is
  // that of its last expression, the call of connectWorkbench, and what this returns becomes the
  // cleanup of the test.
  onTestFinished(runInNewContext(`${source.replace('export ', '')}; ${connect}`, app));
  // The wrapper allows await and return in the code and keeps its constants local, so that later
  // runs can reuse their names. Globals are shared between the runs.
  return {warn, run: (code: string) => runInNewContext(`(async () => {${code}})()`, app)};
}

/** What an inspector gets of the app, once that includes these methods so many times. */
async function eventsOf(server: RorEzuvuServer, expected: Record<string, number>) {
  const inspector = await new Inspector(server).open();
  inspector.send({id: 1, method: 'Runtime.enable'});
  inspector.send({id: 2, method: 'Network.enable'});
  // Filters anew on each call, so it includes events that arrived since, in the order they were
  // received.
  const of = (name: string) => inspector.received.filter(({method}) => method === name).map(({params}) => params);
  // The numbers must match exactly: one event too many fails like one too few, once the wait runs
  // out. Events that come later go unnoticed.
  await vi.waitFor(() => {
    expect(Object.fromEntries(Object.keys(expected).map(name => [name, of(name).length]))).toEqual(expected);
  });
  // Uses the request's id as the id of the message too, which lets answers be told apart. As a
  // string it can't equal the numbers 1 and 2 above.
  const bodyOf = async (requestId: string) => {
    inspector.send({id: requestId, method: 'Network.getResponseBody', params: {requestId}});
    return vi.waitUntil(() => inspector.received.find(({id}) => id === requestId)?.result);
  };
  return {of, bodyOf};
}

test('the reporter of the guide reports what an app logs and fetches', async () => {
  const server = await startServer({pairingToken: 'secret'});
  const {run} = await startApp(server);
  // Logged right after connecting starts, so the connection can't be open yet.
  await run(`console.info('starting')`);
  const afterStart = Date.now();
  await vi.waitUntil(() => server.runtimes.get('app')?.runtime.connected);
  expect(
    await run(`console.log('hello', {a: 1});
      return (await fetch(shop, {method: 'POST', body: 'sku=7'})).text()`),
  ).toBe('你好');
  // What JSON can't express must not fail in the app.
  await run(`const list = [1];
    const me = {big: 10n, none: undefined, list, same: list}; me.me = me;
    const several = new AggregateError([new Error('first'), new Error('second')]);
    several.errors[0].cause = several;
    console.warn(me, undefined, NaN, new Map([['a', 1]]), new RangeError('boom', {cause: several}));
    const revoked = Proxy.revocable({}, {}); revoked.revoke();
    let deep = []; for (let i = 0; i < 20_000; i++) deep = [deep];
    console.log(revoked.proxy, {get a() { throw 1; }, b: {toJSON() { throw 1; }}}, deep, new Float32Array(1e6));
    console.trace('here')`);

  const {of, bodyOf} = await eventsOf(server, {'Runtime.consoleAPICalled': 5, 'Network.loadingFinished': 1});
  const logged = of('Runtime.consoleAPICalled');
  // The app's console.trace calls console.error, yet there must be one event for it, of type log,
  // and none of type error.
  expect(logged.map(({type}) => type)).toEqual(['info', 'log', 'warning', 'log', 'log']);
  // What comes before the welcome has to wait, but keeps its time.
  expect(logged[0].timestamp).toBeLessThanOrEqual(afterStart);
  const [me, ...others] = logged[2].args;
  // An object that occurs again is replaced by the path to its first place: "same" points to
  // "list", and "me" to the logged object itself.
  expect(me.preview.properties).toMatchObject([
    {name: 'big', value: '10'},
    {name: 'none', value: 'undefined'},
    {name: 'list', value: 'Array(1)'},
    {name: 'same', value: '[see above › list]'},
    {name: 'me', value: '[see above]'},
  ]);
  // JSON has neither undefined nor NaN, so they arrive as text. The first inner error has the
  // AggregateError as its cause, so the text has to stop at this loop instead of following it
  // forever.
  expect(others).toMatchObject([
    {value: 'undefined'},
    {value: 'NaN'},
    {description: 'Array(1)'},
    {
      value: expect.stringMatching(
        /^RangeError: boom\n +at .+\nCaused by: Agg.+\nCaused by: Error: first\n.+: second\n/s,
      ),
    },
  ]);
  // The revoked proxy throws on any access, and the other object throws from a getter and from
  // toJSON. Each costs only its own value. The array nested 20,000 deep must not overflow the
  // stack, and of the 1,000,000 numbers 20,000 are kept.
  const [proxy, failing, deep, long] = logged[3].args;
  expect(proxy.value).toBe('[not readable]');
  expect(failing.preview.properties.map(({value}: {value: string}) => value)).toEqual([proxy.value, proxy.value]);
  expect([deep.description, long.description]).toEqual(['Array(1)', 'Array(20000)']);

  expect(of('Network.requestWillBeSent')[0].request.postData).toBe('sku=7');
  expect(of('Network.responseReceived')[0].response.headers['set-cookie']).toBe('sid=1\ntheme=dark');
  expect((await bodyOf(of('Network.loadingFinished')[0].requestId)).body).toBe('你好');
});

test('its responses behave like the platform’s, also if the app stops reading them', async () => {
  const server = await startServer({pairingToken: 'secret'});
  const {run} = await startApp(server);
  // A Response made with the constructor has an empty url, redirected false and type "default", so
  // a replaced response would show here. Both the copy and the original must still give the text.
  expect(
    await run(`const response = await fetch(shop + 'old');
      const copy = response.clone();
      return [copy.url === shop, copy.redirected, copy.type, await copy.text(), await response.text()].join()`),
  ).toBe('true,true,basic,你好,你好');
  expect(await run(`return (await (await fetch(shop + 'image')).arrayBuffer()).byteLength`)).toBe(IMAGE.length);
  // Leaving the loop cancels the first stream and cancel() the second, and both must reach the
  // server.
  await run(`for await (const piece of (await fetch(shop + 'stream')).body) break;
    await (await fetch(shop + 'stream')).body.cancel()`);
  // The abort comes after the headers but before the body is read, so it is the reading that has
  // to fail.
  const name = await run(`const stop = new AbortController();
    const response = await fetch(shop + 'stream', {signal: stop.signal});
    stop.abort();
    return response.text().catch(({name}) => name)`);
  expect(name).toBe('AbortError');
  // Three streams were opened above, and all must be closed at the server. These requests are
  // reported as well, which is why only the first three sizes are compared below.
  await vi.waitFor(async () => expect(await run(`return (await fetch(shop + 'open')).text()`)).toBe('0'));
  // Only the app may read its stream.
  await run(`await fetch(shop, {method: 'POST', duplex: 'half', body: new ReadableStream({
    start(controller) { controller.close(); }
  })})`);

  const {of, bodyOf} = await eventsOf(server, {'Network.loadingFailed': 1});
  const sizes = of('Network.loadingFinished').map(({encodedDataLength}) => encodedDataLength);
  // The redirected answer counts 6 bytes although its copy was read too, then comes the image,
  // then the 5 bytes of "first".
  expect(sizes.slice(0, 3)).toEqual([6, IMAGE.length, 5]);
  expect(await bodyOf(of('Network.loadingFinished')[2].requestId)).toMatchObject({body: 'first', truncated: true});
});

test('it connects again until the workbench refuses it, and loses nothing in between', async () => {
  const first = await startServer({pairingToken: 'secret'});
  // The second server takes over this port, as the app keeps trying the same address.
  const {port} = first;
  const {run, warn} = await startApp(first);
  await vi.waitUntil(() => first.runtimes.get('app')?.runtime.connected);
  const number = first.runtimes.get('app')!.lastSequence;
  await first.stop();
  await run(`console.log('alone'); await (await fetch(shop)).text()`);
  await new Promise(resolve => setTimeout(resolve, 1500)); // The first attempt fails.
  const second = await startServer({port, requirePairing: true, pairingToken: 'secret'});
  await vi.waitUntil(() => second.runtimes.get('app')?.runtime.connected);
  await run(`console.log('together')`);
  const {of} = await eventsOf(second, {'Runtime.consoleAPICalled': 2, 'Network.loadingFinished': 1});
  expect(of('Runtime.consoleAPICalled').map(({args}) => args[0].value)).toEqual(['alone', 'together']);
  // The second server starts without any history, so a higher number means that the app went on
  // counting instead of starting again.
  expect(second.runtimes.get('app')!.lastSequence).toBeGreaterThan(number);

  // The app is connected at this point, so the refusal has to reach a running connection. The
  // stranger below is refused when it first connects.
  second.setPairingToken('changed');
  await vi.waitFor(() => expect(warn.mock.calls.flat().join()).toContain('Pairing token changed'));
  const stranger = await startApp(second, 'wrong');
  await vi.waitFor(() => expect(stranger.warn.mock.calls.flat().join()).toContain('Invalid pairing token'));
});

test('two tabs of an app don’t mix up their answers', async () => {
  const server = await startServer({pairingToken: 'secret'});
  // Both apps use the runtime id "app", so only their request ids can keep them apart. Each has
  // its own shop, and the paths are /slow/0 and /slow/1.
  const tabs = [await startApp(server), await startApp(server)];
  await Promise.all(tabs.map(({run}, tab) => run(`await (await fetch(shop + 'slow/${tab}')).text()`)));
  const {of, bodyOf} = await eventsOf(server, {'Network.requestWillBeSent': 2, 'Network.loadingFinished': 2});
  for (const {requestId, request} of of('Network.requestWillBeSent')) {
    expect((await bodyOf(requestId)).body).toBe(new URL(request.url).pathname);
  }
});

test('a log of Vue’s state shows its values, but reads nothing through its proxies and refs', async () => {
  const server = await startServer({pairingToken: 'secret'});
  const {run} = await startApp(server);
  // Each read through a proxy or getter adds to the list, except that of __v_raw, which hands out
  // the plain object. In Vue such a read could make a running effect depend on the logged state,
  // or run a computed function.
  const read = await run(`const read = [];
    const reactive = raw => new Proxy(raw, {
      get(_, name) { return name === '__v_raw' ? raw : read.push(name) && raw[name]; },
      ownKeys() { read.push('names'); return Reflect.ownKeys(raw); },
    });
    // With the same members as those of Vue 3.2 to 3.5.
    class Ref {
      constructor(members) { Object.assign(this, {__v_isRef: true, dep: 'leads to all effects', ...members}); }
      get value() { read.push('value'); }
    }
    class Cart {
      size = 2; color = undefined;
      get total() { read.push('total'); }
    }
    const _object = reactive(reactive(new Cart()));
    const name = new Ref({_rawValue: 'Tom', _value: 'Tom'});
    console.log(reactive({items: [1], name, readonly: reactive(name)}));
    console.log(
      new Ref({_object, _key: 'size'}),
      new Ref({_object, _key: 'color', _defaultValue: 'red'}),
      new Ref({_object, _key: 'total'}),
      new Ref({_get() { read.push('custom'); }}),
    );
    console.log(new Ref({_value: 3, effect: {fn() {}}}));
    console.log({__v_isRef: true, value: 'of Vue 2'}, {...new Ref({_object, _value: {size: 2}}), added: 3});
    return read`);
  expect(read).toEqual([]);
  const {of} = await eventsOf(server, {'Runtime.consoleAPICalled': 4});
  const [state, refs, computed, [old, copy]] = of('Runtime.consoleAPICalled').map(({args}) => args);
  expect(state[0].preview.properties).toMatchObject([
    {name: 'items', value: 'Array(1)'},
    {name: 'name', value: 'Tom'},
    {name: 'readonly', value: 'Tom'},
  ]);
  // The size comes from the plain object behind two proxies, and the undefined color gives way to
  // its default. The total is a getter and the last ref has a custom one, so their values can't be
  // had without running code.
  expect(refs.map(({value}: {value: unknown}) => value)).toEqual([2, 'red', '[not readable]', '[not readable]']);
  // The value 3 is what was computed last. It is labelled so, since fn isn't run to bring it up to
  // date.
  expect(computed[0].preview.properties).toMatchObject([{name: 'lastValue', value: '3'}]);
  // This object has the mark of a ref but no _value, so it is shown as a plain object.
  expect(old.preview.properties).toMatchObject([{name: '__v_isRef'}, {name: 'value', value: 'of Vue 2'}]);
  // Spreading copies the members but not the class, and adds one. It must be listed like any
  // object, not be reduced to the ref's value.
  expect(copy.preview?.properties).toMatchObject([
    {name: '__v_isRef'},
    {name: 'dep'},
    {name: '_object', value: '[what is deeper is left out]'},
    {name: '_value', value: 'Object'},
    {name: 'added', value: '3'},
  ]);
});

test('of binary uploads it reports the size, and of forms the fields', async () => {
  const server = await startServer({pairingToken: 'secret'});
  const {run} = await startApp(server);
  await run(`const form = new FormData();
    form.append('photo', new Blob([new Uint8Array(3)]));
    form.append('name', 'Ann');
    const send = async (body, asRequest) => {
      const init = {method: 'POST', body};
      await (await (asRequest ? fetch(new Request(shop, init)) : fetch(shop, init))).text();
    };
    await send(new Uint8Array(3));
    await send(new Uint8Array(3), true);
    await send(new Blob([new Uint8Array(2e7)]));
    await send(new Blob(['a'.repeat(2e7)]));
    await send(new Blob(['a'.repeat(2e7)]), true);
    await send(form)`);
  const {of} = await eventsOf(server, {'Network.requestWillBeSent': 6});
  const [bytes, request, large, ...texts] = of('Network.requestWillBeSent').map(({request}) => request.postData);
  // The order is that of the sends, as each waits for its answer. Neither large blob has a type,
  // so only their content tells the zero bytes here from the text below.
  expect([bytes, request, large]).toEqual(['[3 bytes]', '[3 bytes]', '[20000000 bytes]']);
  // Text of 20,000,000 characters is cut to 10,000,000, whether it is passed directly or in a
  // Request.
  expect(texts.map(text => text.length)).toEqual([1e7, 1e7, expect.any(Number)]);
  expect(texts[2]).toMatch(/name="photo"[\s\S]+name="name"\r\n\r\nAnn\r\n/);
});

test('a long response that a Node program drops unread is ended', async () => {
  // The flag affects contexts made from now on, so gc is taken from a new one.
  setFlagsFromString('--expose-gc');
  const collectGarbage = runInNewContext('gc');
  const {run} = await startApp(await startServer(), 'secret', {process});
  await run(`await fetch(shop + 'long')`);
  // What follows a collection happens some time later, so each attempt collects again and then
  // asks the server.
  await vi.waitFor(async () => {
    collectGarbage();
    expect(await run(`return (await fetch(shop + 'open')).text()`)).toBe('0');
  });
});

test('a made-up fetch may answer with the same pieces again, and with empty ones', async () => {
  // Encoded once, so both answers hold the very same arrays. A byte stream would take over their
  // buffers, leaving nothing for the second answer, and would throw on the empty piece.
  const pieces = ['hello ', '', 'world'].map(text => new TextEncoder().encode(text));
  const answer = () =>
    new ReadableStream({
      start(controller) {
        for (const piece of pieces) {
          controller.enqueue(piece);
        }
        controller.close();
      },
    });
  const server = await startServer();
  const {run} = await startApp(server, 'secret', {fetch: async () => new Response(answer())});
  for (let i = 0; i < 2; i++) {
    expect(await run(`return (await fetch(shop)).text()`)).toBe('hello world');
  }
  await eventsOf(server, {'Network.loadingFinished': 2});
});

/** Later versions than 20 have WebSocket without the option. */
const nodeArguments = (program: string) => ['--experimental-websocket', '--input-type=module', '-e', program];

test('an idle app stays connected, and nothing is lost that it logs after it has slept', async () => {
  // The idle wait of 1500 ms is more than twice the timeout, so the app must keep answering
  // heartbeats to stay connected.
  const server = await startServer({heartbeatIntervalMs: 200, heartbeatTimeoutMs: 600, heartbeatSweepMs: 100});
  const program = `
    import {connectWorkbench} from '${pathToFileURL('docs/reporter.js')}';
    connectWorkbench('ws://127.0.0.1:${server.port}/reporter', '', {runtimeId: 'app', appName: 'Script'});
    process.stdin.on('data', () => {
      for (const end = Date.now() + 1500; Date.now() < end; );
      console.log('awake');
    })`;
  const app = spawn(process.execPath, nodeArguments(program), {stdio: ['pipe', 'ignore', 'inherit']});
  onTestFinished(() => void app.kill());
  const runtime = await vi.waitUntil(() => server.runtimes.get('app')?.runtime);
  await new Promise(resolve => setTimeout(resolve, 1500));
  // It must be the same object, since a lost and renewed connection could look connected too.
  expect(server.runtimes.get('app')!.runtime).toBe(runtime);
  expect(runtime.connected).toBe(true);
  // Any input makes the program loop for 1500 ms. It can't answer in that time, so the server
  // gives it up before "awake" is logged.
  app.stdin.write('sleep');
  await vi.waitUntil(() => !runtime.connected);
  // Looked up again, because the renewed connection may belong to another runtime object.
  await vi.waitUntil(() => server.runtimes.get('app')!.runtime.connected);
  const {of} = await eventsOf(server, {'Runtime.consoleAPICalled': 1});
  expect(of('Runtime.consoleAPICalled')[0].args[0].value).toBe('awake');
});

test('a Node program ends by itself while the workbench doesn’t answer', async () => {
  // Accepts connections but sends nothing, so the WebSocket handshake stays open.
  const silent = createTcpServer().listen(0, '127.0.0.1');
  onTestFinished(() => void silent.close());
  await vi.waitUntil(() => silent.listening);
  const program = `
    import {connectWorkbench} from '${pathToFileURL('docs/reporter.js')}';
    connectWorkbench('ws://127.0.0.1:${(silent.address() as AddressInfo).port}/reporter', '', {runtimeId: 'app', appName: 'Script'})`;
  // The promise rejects if the program fails or is killed after 30 seconds, so getting past this
  // line is the whole check.
  await promisify(execFile)(process.execPath, nodeArguments(program), {timeout: 30_000});
});

test('a short Node program waits for a busy workbench, so its logs arrive', async () => {
  const server = await startServer();
  const program = `
    import {connectWorkbench} from '${pathToFileURL('docs/reporter.js')}';
    connectWorkbench('ws://127.0.0.1:${server.port}/reporter', '', {runtimeId: 'app', appName: 'Script'});
    console.log('short')`;
  const ended = promisify(execFile)(process.execPath, nodeArguments(program), {timeout: 30_000});
  // The server runs in this same thread, so the loop keeps it from answering for 2.5 seconds while
  // the program starts and logs.
  for (const end = Date.now() + 2500; Date.now() < end; );
  await ended;
  await eventsOf(server, {'Runtime.consoleAPICalled': 1});
});

test('a Node program ends by itself while it is connected, and all that it did is reported', async () => {
  const server = await startServer({pairingToken: 'secret'});
  const program = `
    import {connectWorkbench} from '${pathToFileURL('docs/reporter.js')}';
    connectWorkbench('ws://127.0.0.1:${server.port}/reporter', 'secret', {runtimeId: 'app', appName: 'Script'});
    for (const end = Date.now() + 1500; Date.now() < end; ); // The workbench can't be heard while the program is busy.
    console.log(Buffer.from('ab'));
    await fetch('http://127.0.0.1:1').catch(() => {});
    await (await fetch('${await startShop()}')).text();
    console.log('last')`;
  await promisify(execFile)(process.execPath, nodeArguments(program), {timeout: 30_000});
  const expected = {'Runtime.consoleAPICalled': 2, 'Network.loadingFailed': 1, 'Network.loadingFinished': 1};
  const {of} = await eventsOf(server, expected);
  // Port 1 is on the list of ports that fetch refuses, so this fails the same way everywhere,
  // without a connection. The text includes the cause.
  expect(of('Network.loadingFailed')[0].errorText).toBe('TypeError: fetch failed: Error: bad port');
  const logged = of('Runtime.consoleAPICalled').map(({args: [{value, description}]}) => value ?? description);
  expect(logged).toEqual(['Array(2)', 'last']);
});

test('in a browser it reports what the console shows, and lets each request out', async () => {
  const server = await startServer({pairingToken: 'secret'});
  // If no browser is found, undefined lets Playwright choose its own.
  const browser = await chromium.launch({executablePath: findWindowlessBrowser() ?? undefined});
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const shop = await startShop();
  // The page has to come from the shop, so that /reporter.js and /image are of its own origin.
  await page.goto(shop);
  const connect = `const {connectWorkbench} = await import('/reporter.js');
    connectWorkbench('ws://127.0.0.1:${server.port}/reporter', 'secret', {runtimeId: 'app', appName: 'Shop'})`;
  await page.evaluate(`(async () => {
    // As in React Native: no streams, and forms that can't be read.
    for (const {prototype} of [Request, Response]) Object.defineProperty(prototype, 'body', {value: undefined});
    const {blob} = Request.prototype;
    Request.prototype.blob = async function () {
      if (this.headers.get('content-type')?.startsWith('multipart')) throw new Error('could not read FormData body as blob');
      return blob.call(this);
    };
    ${connect};
    const frame = document.createElement('iframe');
    frame.src = '${shop.replace('127.0.0.1', 'localhost')}';
    document.body.append(frame);
    await new Promise(resolve => { frame.onload = resolve; });
    document.body.className = 'dark';
    document.body.fields = {page: 'whole'};
    console.log(document.body, frame.contentWindow);
    console.table([{a: 1}]);
    console.dir({b: 2});
    console.trace('here');
    console.group('Title');
    console.groupEnd();
    console.assert(true, 'right');
    console.assert(false, 'wrong');
    const form = new FormData();
    form.append('name', 'value');
    await (await fetch('/image', {method: 'POST', body: form})).blob();
  })()`);
  // Eight console calls give six events: groupEnd and the assertion that holds show nothing in a
  // console.
  const {of} = await eventsOf(server, {'Runtime.consoleAPICalled': 6, 'Network.loadingFinished': 1});
  const logged = of('Runtime.consoleAPICalled').map(({type, args}) => [
    type,
    ...args.map(({value, description}: {value?: string; description: string}) => value ?? description),
  ]);
  expect(logged).toEqual([
    ['log', '<body class="dark">', '[not readable]'],
    ['table', 'Array(1)'],
    ['log', 'Object'],
    ['log', 'here', expect.stringContaining('console.trace')],
    ['log', 'Title'],
    ['error', 'Assertion failed', 'wrong'],
  ]);
  // The size must be right even though the response offers no stream to count.
  expect(of('Network.loadingFinished')[0].encodedDataLength).toBe(IMAGE.length);
});
