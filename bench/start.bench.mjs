import {spawn} from 'node:child_process';
import {once} from 'node:events';
import {createServer} from 'node:http';
import {chromium} from 'playwright';
import {WebSocket} from 'ws';
import {findBrowser} from '../scripts/browser.mjs';

const MESSAGES = 5000;
const ROUNDS = 7;
const PORT = 17_900 + (process.pid % 1000);

/** An app whose whole replay buffer is full of entries as apps write them. */
async function fillReplayBuffer() {
  const reporter = new WebSocket(`ws://127.0.0.1:${PORT}/reporter`);
  await once(reporter, 'open');
  let sequence = 0;
  const send = (/** @type {string} */ type, /** @type {object} */ payload) =>
    reporter.send(
      JSON.stringify({
        protocolVersion: 1,
        id: `start-${sequence}`,
        type,
        timestamp: 1_700_000_000_000 + sequence,
        runtimeId: 'start',
        sequence: sequence++,
        payload,
      }),
    );
  send('runtime.hello', {runtimeId: 'start', appName: 'start'});
  await once(reporter, 'message');
  for (let i = 0; i < MESSAGES; i++) {
    send('console.entry', {level: 'log', arguments: [`entry ${i}`, i, {items: 3, total: 268.5, currency: 'CNY'}]});
  }
  return reporter;
}

/** What any page must do to have the messages. */
const barePage = `<!doctype html><script>
  const socket = new WebSocket('ws://127.0.0.1:${PORT}/cdp/start');
  let received = 0;
  socket.onopen = () => socket.send('{"id":1,"method":"Runtime.enable"}');
  socket.onmessage = ({data}) => {
    if (JSON.parse(data).method === 'Runtime.consoleAPICalled' && ++received === ${MESSAGES}) {
      requestAnimationFrame(() => { globalThis.finished = performance.now(); });
    }
  };
</script>`;

/** Notes when the inspector has taken in the last message. @param {number} messages */
function watchInspector(messages) {
  const page = /** @type {any} */ (globalThis);
  let received = 0;
  const hook = setInterval(() => {
    const hooks = page.ProtocolClient?.test;
    if (hooks) {
      clearInterval(hook);
      hooks.onMessageReceived = (/** @type {{method?: string}} */ {method}) => {
        if (method === 'Runtime.consoleAPICalled' && ++received === messages) {
          hooks.onMessageReceived = null;
          requestAnimationFrame(() => {
            page.finished = performance.now();
          });
        }
      };
    }
  }, 1);
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const program = spawn(process.execPath, ['app/dist/main.js'], {
    env: {...process.env, NVRA_ROREZUVU_HOST: '127.0.0.1', NVRA_ROREZUVU_PORT: String(PORT)},
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await once(program.stdout, 'data');
  const bareServer = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html');
    response.end(barePage);
  }).listen(0, '127.0.0.1');
  const reporter = await fillReplayBuffer();
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  try {
    const address = /** @type {import('node:net').AddressInfo} */ (bareServer.address());
    /** The best time from opening the page to the frame after the last message. */
    const best = {bare: Number.POSITIVE_INFINITY, inspector: Number.POSITIVE_INFINITY};
    const context = await browser.newContext({viewport: {width: 1440, height: 900}});
    for (let round = 0; round < ROUNDS; round++) {
      for (const kind of /** @type {const} */ (['bare', 'inspector'])) {
        const page = await context.newPage();
        if (kind === 'inspector') {
          await page.addInitScript(watchInspector, MESSAGES);
        }
        await page.goto(
          kind === 'bare'
            ? `http://127.0.0.1:${address.port}/`
            : `http://127.0.0.1:${PORT}/rorezuvu/rn_keldra.html?ws=127.0.0.1:${PORT}/cdp/start&panel=console`,
        );
        const time = await page.waitForFunction(() => /** @type {any} */ (globalThis).finished);
        best[kind] = Math.min(best[kind], /** @type {number} */ (await time.jsonValue()));
        await page.close();
      }
    }
    return [
      {
        name: `opening an app with ${MESSAGES} messages to a bare page that takes them in`,
        ratio: best.inspector / best.bare,
        atMost: 6,
        detail: `${best.inspector.toFixed(0)} ms against ${best.bare.toFixed(0)} ms`,
      },
    ];
  } finally {
    reporter.terminate();
    await browser.close();
    bareServer.close();
    program.kill();
  }
}
