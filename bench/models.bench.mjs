/*
 * Measures how long the models need for protocol messages, against only parsing the same JSON.
 * requestFrames and consoleFrames build the messages as strings in Node before a clock starts.
 * measure sends them into a new page for each kind, where measureInPage times both ways in turns.
 * Each round sets up a new peer, target manager, log and target, feeds the frames to the peer and
 * counts what has arrived. measure compares that count with the expected one before it makes a
 * figure, so lost messages can't pass for speed.
 */
import {chromium} from 'playwright';
import {createServer} from 'vite';
import {findBrowser} from '../scripts/browser.mjs';

const ROUNDS = 5;
/**
 * Holds for both kinds: if parsing takes 200 ms, the models may take 1200 ms.
 */
const AT_MOST = 6;

/** What the debug server sends for an app's requests, three events each. */
function requestFrames(/** @type {number} */ count) {
  // The three frames of a request stay next to each other, in the order in which they happen, so
  // 50,000 requests make 150,000 frames. Request 10 asks for page 10 % 9 = 1 and begins 0.1 s
  // after the first.
  return Array.from({length: count}, (_, i) => {
    const requestId = `request_${i}`;
    const url = `https://api.shop.example/v2/products/${i}?page=${i % 9}&sort=new`;
    const timestamp = 1_700_000_000 + i / 100;
    const headers = {accept: '*/*', 'accept-language': 'zh-CN'};
    const event = {requestId, loaderId: requestId, timestamp, type: 'Fetch'};
    return [
      {
        method: 'Network.requestWillBeSent',
        params: {
          ...event,
          documentURL: url,
          request: {url, method: 'GET', headers, hasPostData: false},
          wallTime: timestamp,
          initiator: {type: 'script'},
        },
      },
      {
        method: 'Network.responseReceived',
        params: {
          ...event,
          response: {
            url,
            status: 200,
            statusText: 'OK',
            headers: {'content-type': 'application/json', 'x-request-id': requestId},
            mimeType: 'application/json',
            connectionReused: false,
            connectionId: 0,
            encodedDataLength: 0,
            securityState: 'unknown',
          },
        },
      },
      {method: 'Network.loadingFinished', params: {requestId, timestamp, encodedDataLength: 64}},
    ].map(frame => JSON.stringify(frame));
  }).flat();
}

/**
 * Every fiftieth message is an error, so 100,000 frames hold 2000 of them. The number and the
 * objectId differ from message to message.
 */
function consoleFrames(/** @type {number} */ count) {
  return Array.from({length: count}, (_, i) =>
    JSON.stringify({
      method: 'Runtime.consoleAPICalled',
      params: {
        type: i % 50 ? 'log' : 'error',
        args: [
          {type: 'string', value: 'cart updated', description: 'cart updated'},
          {type: 'number', value: i, description: String(i)},
          {
            type: 'object',
            className: 'Object',
            description: 'Object',
            objectId: `app:${i}`,
            preview: {type: 'object', overflow: false, properties: [{name: 'items', type: 'number', value: '3'}]},
          },
        ],
        executionContextId: 1,
        // Ten in a millisecond.
        timestamp: 1_700_000_000_000 + Math.floor(i / 10),
      },
    }),
  );
}

/**
 * The best time to parse the frames alone, and to let the models take them in, in turns.
 * @param {{root: string, frames: string[], rounds: number}} setting
 */
async function measureInPage({root, frames, rounds}) {
  const load = (/** @type {string} */ path) => import(`${root}${path}`);
  // console and network are module namespaces here, so inside this function console isn't the
  // browser's.
  const [
    {ProtocolPeer},
    {createSettings},
    {Connection},
    {TargetManager},
    {registerModels},
    console,
    network,
    {NetworkLog},
  ] = await Promise.all(
    [
      'testing/ProtocolPeer.ts',
      'testing/settings.ts',
      'core/protocol_client/Connection.ts',
      'core/sdk/target/TargetManager.ts',
      'core/sdk/registerModels.ts',
      'core/sdk/runtime/ConsoleModel.ts',
      'core/sdk/network/NetworkManager.ts',
      'models/logs/NetworkLog.ts',
    ].map(load),
  );
  createSettings();
  registerModels();
  const best = {parse: Number.POSITIVE_INFINITY, model: Number.POSITIVE_INFINITY, entries: 0};
  for (let round = 0; round < rounds; round++) {
    let start = performance.now();
    for (const frame of frames) {
      JSON.parse(frame);
    }
    best.parse = Math.min(best.parse, performance.now() - start);

    // The factory is set before the target is made, so that a connection made for it is this peer.
    // A new target manager and log keep the entries of earlier rounds out of the count.
    const peer = new ProtocolPeer();
    Connection.setFactory(() => peer);
    TargetManager.instance({forceNew: true});
    NetworkLog.removeInstance();
    const log = NetworkLog.instance();
    const target = TargetManager.instance().createTarget('main', '', 'frame', null);
    // Waits before the clock starts, so that the exchange set off by the new target stays out of
    // the time.
    await peer.settled();
    let finished = 0;
    target.model(network.NetworkManager).addEventListener('LoadingFinished', () => finished++);
    start = performance.now();
    // Nothing is awaited here, so only the synchronous work on the frames is timed.
    for (const frame of frames) {
      peer.onMessage(frame);
    }
    best.model = Math.min(best.model, performance.now() - start);
    // Request frames raise finished, so the requests in the log count. With console frames it
    // stays 0, and the console messages count instead. Each round overwrites the number, so the
    // last one is returned.
    best.entries = (finished && log.requests().length) || target.model(console.ConsoleModel).messages().length;
    target.dispose('');
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  // Without hot updates and file watching, a changed file can't reload the page during a round.
  const server = await createServer({logLevel: 'error', server: {port: 0, hmr: false, watch: null}});
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  try {
    await server.listen();
    const root = server.resolvedUrls?.local[0] ?? '';
    const figures = [];
    for (const {name, count, frames} of [
      {name: 'requests', count: 50_000, frames: requestFrames(50_000)},
      {name: 'console messages', count: 100_000, frames: consoleFrames(100_000)},
    ]) {
      const page = await browser.newPage();
      await page.goto(`${root}design_system_tokens.css`);
      const {parse, model, entries} = await page.evaluate(measureInPage, {root, frames, rounds: ROUNDS});
      if (entries !== count) {
        throw new Error(`${count - entries} of ${count} ${name} are missing.`);
      }
      const detail = `${model.toFixed(0)} ms against ${parse.toFixed(0)} ms`;
      figures.push({name: `${count} ${name} to parsing their frames`, ratio: model / parse, atMost: AT_MOST, detail});
      await page.close();
    }
    return figures;
  } finally {
    await browser.close();
    await server.close();
  }
}
