/*
 * Starts real Node processes with network inspection switched on, attaches to them and looks at
 * both sides: what NetworkManager learns about requests, and what the running program notices of
 * being observed. The programs are passed as source text and mostly offer a global function or
 * flag that the test evaluates once NetworkManager is enabled. Errors, event subscribers, module
 * loading and the start of the process must all behave as if nobody were watching.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {runNodeProcess} from '#core/sdk/runtime/nodeProcessStart.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {attach, attachToNode, startNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {NetworkManager} from './NetworkManager.ts';
import type {NetworkRequest} from './NetworkRequest.ts';

const args = ['--experimental-network-inspection'];

beforeEach(() => {
  createSettings();
  registerModels();
});

// The program provokes awkward cases: a body read as strings, a request destroyed with a string
// instead of an Error, headers given as one string, and a WebSocket event with few details. Node
// rethrows what a channel's subscriber throws as an uncaught exception, so the program collects
// these and waits 100 ms for late ones.
test('what Node cannot report of a request is not thrown at the program', async () => {
  // The two packages are imitated by what they publish.
  const program = `const {createServer, get} = require('node:http');
    const {channel} = require('node:diagnostics_channel');
    let aborted;
    const server = createServer(({url}, response) => url === '/text' ? response.end('tea') : aborted.destroy('Timeout'));
    server.listen(0, '127.0.0.1');
    const problems = [];
    process.on('uncaughtException', ({message}) => problems.push(message));
    globalThis.ask = async () => {
      const {port} = server.address();
      await new Promise(resolve =>
        get({port, path: '/text'}, response => response.setEncoding('utf8').on('data', () => {}).on('end', resolve)));
      await new Promise(resolve => {
        aborted = get({port, path: '/aborted'}).on('error', resolve);
      });
      const headers = 'accept: */*\\r\\nsec-websocket-version: 13\\r\\n';
      channel('undici:request:create').publish({request: {origin: 'http://a.test', path: '/', method: 'GET', headers}});
      const opened = channel('undici:websocket:open');
      const received = [];
      opened.subscribe(event => received.push(event));
      opened.publish({address: server.address(), protocol: '', extensions: null});
      await new Promise(resolve => setTimeout(resolve, 100));
      return [problems, received.length];
    };`;
  const {target, node} = await attachToNode(program, {waits: false, args});
  // Keyed by what follows the last slash, so "/aborted" is found as 'aborted'. The imitated undici
  // request is only created and never ends, which leaves two entries to wait for.
  const ended = new Map<string, NetworkRequest>();
  target
    .model(NetworkManager)!
    .addEventListener('RequestFinished', ({data}) => ended.set(data.url().replace(/.*\//, ''), data));
  // No uncaught exception, and the program's own subscriber has received its event exactly once.
  expect(await node.evaluate('ask()')).toEqual([[], 1]);
  await vi.waitUntil(() => ended.size === 2);
  expect(ended.get('aborted')!.failed).toBe(true);
});

// Sent and reported bodies are written with one character per byte. "Gr\xF6\xDFe" has 5 bytes in
// latin1 and is reported as 7 in UTF-8, unless the content type declares latin1; then the 5 bytes
// stay. In the last row all decoded characters fit into a byte, yet the 6 bytes must not be
// mistaken for latin1 and shrunk to 3.
test.each([
  ['an image', 'latin1', '\xFF\xD8\0\x8A', '\xFF\xD8\0\x8A'],
  ['a text in UTF-8', 'latin1', 'GrÃ¶Ã\x9Fe', 'GrÃ¶Ã\x9Fe'],
  ['a French text in UTF-8', 'latin1', 'CafÃ©', 'CafÃ©'],
  ['a text in latin1', 'latin1', 'Gr\xF6\xDFe', 'GrÃ¶Ã\x9Fe'],
  ['a page that says that it is in latin1', 'latin1', 'Gr\xF6\xDFe', 'Gr\xF6\xDFe', 'text/html; charset=ISO-8859-1'],
  // The server has encoded "中" twice.
  ['a text in UTF-8', 'utf8', 'Ã¤Â¸Â\xAD', 'Ã¤Â¸Â\xAD'],
])(
  '%s that the program reads as %s is reported so that it can be shown',
  async (_, encoding, sent, reported, type = 'text/plain') => {
    // The program puts its own function in place of Network.dataReceived to record what is
    // reported. Buffer.concat accepts only bytes, so a string among the reports would make the
    // test fail.
    const program = `const {createServer, get} = require('node:http');
    const {Network} = require('node:inspector');
    if (!Network.dataReceived) {
      // As newer versions of Node do.
      require('node:diagnostics_channel').subscribe('http.client.response.finish', ({response}) =>
        require('node:events').prototype.on.call(response, 'data', data => Network.dataReceived({data})));
    }
    const reported = [];
    Network.dataReceived = ({data}) => reported.push(data);
    const server = createServer((_, response) =>
      response.setHeader('content-type', '${type}').end('${sent}', 'latin1')).listen(0, '127.0.0.1');
    globalThis.ask = async encoding => {
      await new Promise(resolve => get({port: server.address().port}, response =>
        response.setEncoding(encoding).on('data', () => {}).on('end', resolve)));
      return Buffer.concat(reported).toString('latin1');
    };`;
    const node = await startNode(program, {waits: false, args});
    // The program must have run to its end first, because its replacement of dataReceived has to
    // be in place before attaching.
    await vi.waitUntil(() => node.evaluate('"ask" in globalThis'));
    // Waiting for enabled makes sure that the request below is sent only after the process has
    // been prepared.
    await attach(node.address, Type.NODE).model(NetworkManager)!.enabled;
    expect(await node.evaluate(`ask('${encoding}')`)).toBe(reported);
  },
);

// 200,000 seconds are a good two days. At that size a 32-bit float moves in steps of 1/64 second,
// far too coarse for the differences checked here.
test('the times of a process that has run for days are exact', async () => {
  const {target, node} = await attachToNode('setInterval(() => {}, 1000)', {waits: false, args});
  const manager = target.model(NetworkManager)!;
  await manager.enabled;
  // Subscribed before the events are triggered, as the request finishes within the evaluation and
  // the event could otherwise be missed.
  const finished = manager.once('RequestFinished');
  await node.evaluate(`(() => {
    const {requestWillBeSent, dataReceived, responseReceived, loadingFinished} = process.getBuiltinModule('inspector').Network;
    const at = seconds => ({requestId: 'r1', timestamp: 200_000 + seconds});
    const url = 'http://a.test/';
    requestWillBeSent({...at(0.25), wallTime: 1.8e12, request: {url, method: 'GET', headers: {}}});
    responseReceived({...at(0.2512), type: 'Fetch', response: {url, status: 200, statusText: '', headers: {}}});
    dataReceived?.({...at(0.253), dataLength: 1, encodedDataLength: 1, data: Buffer.from('a')});
    loadingFinished(at(0.2534));
  })()`);
  const {latency, duration} = await finished;
  // Both count from the start at 0.25: the response at 0.2512 gives 0.0012, the end at 0.2534
  // gives 0.0034.
  expect([latency, duration].map(seconds => seconds.toFixed(5))).toEqual(['0.00120', '0.00340']);
});

// The setter catches the moment when the stream module assigns its "push" method, and holds the
// process in a loop in the middle of loading. Whatever attaching does in the process then meets a
// half-loaded module.
test('a process that loads a module of Node meanwhile goes on', async () => {
  // Runs while "stream" is being loaded, if that wasn't done at the start.
  const program = `const {prototype} = require('node:events');
    Object.defineProperty(prototype, 'push', {configurable: true, set(value) {
      delete prototype.push;
      this.push = value;
      while (!globalThis.isAsked) {}
    }});
    require('node:stream');
    globalThis.runs = true;
    setInterval(() => {}, 1000);`;
  const node = await startNode(program, {waits: false, args});
  const target = attach(node.address, Type.NODE);
  // The answer shows that the process has handled messages from this connection. Only after that
  // is the loop released, so the order of these two steps matters.
  await target.runtimeAgent().invoke_evaluate({expression: '1'});
  await node.evaluate('globalThis.isAsked = true');
  await target.model(NetworkManager)!.enabled;
  // Set after require('node:stream'), so it is missing if loading the module failed.
  expect(await node.evaluate('runs')).toBe(true);
});

test('the first requests of a process that waits for a debugger are reported', async () => {
  const program = `require('node:http').get('http://127.0.0.1:1/first').on('error', () => {});
    setInterval(() => {}, 1000);`;
  // Port 0 lets the system choose a free port, so that processes running side by side don't
  // collide.
  const node = await startNode(program, {waits: false, args: [...args, '--inspect-wait=127.0.0.1:0']});
  const target = attach(node.address, Type.NODE);
  const requests: string[] = [];
  // The listener has to be there before the process is let go, since its very first statement
  // sends the request.
  target.model(NetworkManager)!.addEventListener('RequestStarted', ({data}) => requests.push(data.request.url()));
  await runNodeProcess(target);
  await vi.waitUntil(() => requests.length);
  // Whether anything answers at the address is irrelevant, as only the start is observed.
  // Comparing the whole list also rules out a request that is reported twice by then.
  expect(requests).toEqual([expect.stringMatching('/first$')]);
});
