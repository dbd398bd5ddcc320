import {readFileSync} from 'node:fs';
import {createServer} from 'node:http';
import type {AddressInfo} from 'node:net';
import {runInNewContext} from 'node:vm';
import {expect, onTestFinished, test, vi} from 'vitest';
import {WebSocket} from 'ws';
import {Inspector, startServer} from './helpers/peers.ts';

test('the documented example reports what an app logs and fetches', async () => {
  const [, example] = /```js\n(.*?)```/s.exec(readFileSync('docs/reporter.md', 'utf8'))!;
  const shop = createServer((request, response) => {
    if (request.url === '/stream') {
      response.write('first');
      return;
    }
    response.setHeader('set-cookie', ['sid=1', 'theme=dark']);
    response.end('你好');
  }).listen(0, '127.0.0.1');
  onTestFinished(() => {
    shop.closeAllConnections();
    shop.close();
  });
  await vi.waitUntil(() => shop.listening);
  const {port} = await startServer({pairingToken: 'secret'});
  // Its own globals, since the example wraps those of its app.
  const app = {
    console: {log() {}, debug() {}, info() {}, warn() {}, error() {}},
    fetch,
    Blob,
    Request,
    WebSocket,
    setInterval,
    clearInterval,
    address: `ws://127.0.0.1:${port}/reporter`,
    shop: `http://127.0.0.1:${(shop.address() as AddressInfo).port}/`,
  };
  const socket = runInNewContext(
    `${example}; const socket = connectWorkbench(address, 'secret', {runtimeId: 'app', appName: 'Shop'});
    console.info('starting'); socket`,
    app,
  );
  const afterStart = Date.now();
  await vi.waitFor(async () => {
    const {runtimes} = await (await fetch(`http://127.0.0.1:${port}/state`)).json();
    expect(runtimes).toMatchObject([{appName: 'Shop', connected: true}]);
  });
  onTestFinished(() => socket.close());

  expect(
    await runInNewContext(
      "console.log('hello', {a: 1}); fetch(shop, {method: 'POST', body: 'sku=7'}).then(response => response.text())",
      app,
    ),
  ).toBe('你好');
  // What JSON can't express must not fail in the app, and an endless response must reach it.
  const {status} = await runInNewContext(
    `const me = {big: 10n, none: undefined}; me.me = me;
    console.warn(me, undefined, NaN, new Map([['a', 1]]), new RangeError('boom'));
    fetch(shop + 'stream')`,
    app,
  );
  expect(status).toBe(200);

  const inspector = await new Inspector({port}).open();
  inspector.send({id: 1, method: 'Runtime.enable'});
  inspector.send({id: 2, method: 'Network.enable'});
  await vi.waitFor(() =>
    expect(inspector.received.map(({method}) => method)).toEqual(
      expect.arrayContaining([
        'Runtime.consoleAPICalled',
        'Network.requestWillBeSent',
        'Network.responseReceived',
        'Network.loadingFinished',
      ]),
    ),
  );
  const logged = inspector.received.filter(({method}) => method === 'Runtime.consoleAPICalled');
  expect(logged.map(({params}) => params.type)).toEqual(['info', 'log', 'warning']);
  // What comes before the welcome has to wait, but keeps its time.
  expect(logged[0].params.timestamp).toBeLessThanOrEqual(afterStart);
  const [me, ...others] = logged[2].params.args;
  expect(me.preview.properties).toMatchObject([
    {name: 'big', value: '10'},
    {name: 'none', value: 'undefined'},
    {name: 'me', value: '[see above]'},
  ]);
  expect(others).toMatchObject([
    {value: 'undefined'},
    {value: 'NaN'},
    {description: 'Array(1)'},
    {value: expect.stringMatching(/^RangeError: boom\n +at /)},
  ]);
  const paramsOf = (name: string) => inspector.received.find(({method}) => method === name).params;
  expect(paramsOf('Network.requestWillBeSent').request.postData).toBe('sku=7');
  expect(paramsOf('Network.responseReceived').response.headers['set-cookie']).toBe('sid=1\ntheme=dark');
  const params = paramsOf('Network.loadingFinished');
  inspector.send({id: 3, method: 'Network.getResponseBody', params: {requestId: params.requestId}});
  await vi.waitFor(() => expect(inspector.received.find(({id}) => id === 3)?.result.body).toBe('你好'));
});
