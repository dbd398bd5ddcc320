import {chromium} from 'playwright';
import {createServer} from 'vite';
import {findBrowser} from '../scripts/browser.mjs';

const COUNT = 100_000;
const ROUNDS = 5;

/**
 * The best time to parse the frames alone, and to make console messages of them, in turns.
 * @param {{root: string, count: number, rounds: number}} setting
 */
async function measureInPage({root, count, rounds}) {
  const load = (/** @type {string} */ path) => import(`${root}${path}`);
  const [{ProtocolPeer}, {createSettings}, {Connection}, {TargetManager}, {registerModels}, {ConsoleModel}] =
    await Promise.all(
      [
        'testing/ProtocolPeer.ts',
        'testing/settings.ts',
        'core/protocol_client/Connection.ts',
        'core/sdk/TargetManager.ts',
        'core/sdk/registerModels.ts',
        'core/sdk/ConsoleModel.ts',
      ].map(load),
    );
  createSettings();
  registerModels();
  const frames = Array.from({length: count}, (_, i) =>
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
  const best = {parse: Number.POSITIVE_INFINITY, model: Number.POSITIVE_INFINITY};
  for (let round = 0; round < rounds; round++) {
    let start = performance.now();
    const parsed = frames.map(frame => JSON.parse(frame));
    best.parse = Math.min(best.parse, performance.now() - start);
    parsed.length = 0;

    const peer = new ProtocolPeer();
    Connection.setFactory(() => peer);
    const target = TargetManager.instance({forceNew: true}).createTarget('main', '', 'frame', null);
    await peer.settled();
    start = performance.now();
    for (const frame of frames) {
      peer.onMessage(frame);
    }
    best.model = Math.min(best.model, performance.now() - start);
    const {length} = target.model(ConsoleModel).messages();
    if (length !== count) {
      throw new Error(`${count - length} of ${count} console messages are missing.`);
    }
    target.dispose('');
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const server = await createServer({logLevel: 'error', server: {port: 0}});
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  try {
    await server.listen();
    const page = await browser.newPage();
    const address = server.resolvedUrls?.local[0] ?? '';
    await page.goto(`${address}design_system_tokens.css`);
    const {parse, model} = await page.evaluate(measureInPage, {root: address, count: COUNT, rounds: ROUNDS});
    const detail = `${model.toFixed(0)} ms against ${parse.toFixed(0)} ms`;
    return [{name: `${COUNT} console messages to parsing their frames`, ratio: model / parse, atMost: 6, detail}];
  } finally {
    await browser.close();
    await server.close();
  }
}
