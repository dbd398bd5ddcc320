import {once} from 'node:events';
import {createServer} from 'node:http';
import {chromium} from 'playwright';
import {WebSocket} from 'ws';
import {findBrowser} from '../scripts/browser.mjs';
import {startProgram} from '../tests/helpers/program.mjs';

const MESSAGES = 5000;
const ROUNDS = 7;

/** An app whose whole replay buffer is full of entries as apps write them. @param {string} address */
async function fillReplayBuffer(address) {
  const reporter = new WebSocket(`ws://${address}/reporter`);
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

/** The minimum that any page must do to receive the messages. @param {string} address */
const barePage = address => `<!doctype html><script>
  const socket = new WebSocket('ws://${address}/cdp/start');
  let received = 0;
  socket.onopen = () => socket.send('{"id":1,"method":"Runtime.enable"}');
  socket.onmessage = ({data}) => {
    if (JSON.parse(data).method === 'Runtime.consoleAPICalled' && ++received === ${MESSAGES}) {
      requestAnimationFrame(() => { globalThis.finished = performance.now(); });
    }
  };
</script>`;

/** Notes when the inspector's Console shows the last message, in the frame that draws it. @param {number} messages */
function watchInspector(messages) {
  const page = /** @type {any} */ (globalThis);
  const look = () => {
    const lastRow = page.UI?.panels?.console?.view.viewport.renderedItems.at(-1);
    if (lastRow?.consoleMessage().messageText === `entry ${messages - 1}`) {
      page.finished = performance.now();
    } else {
      requestAnimationFrame(look);
    }
  };
  requestAnimationFrame(look);
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const program = await startProgram();
  const bareServer = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html');
    response.end(barePage(program.address));
  }).listen(0, '127.0.0.1');
  const reporter = await fillReplayBuffer(program.address);
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  try {
    const bare = /** @type {import('node:net').AddressInfo} */ (bareServer.address());
    /** The best time from opening the page to the frame that shows the last message, or follows it. */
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
            ? `http://127.0.0.1:${bare.port}/`
            : `http://${program.address}/rorezuvu/rn_keldra.html?ws=${program.address}/cdp/start&panel=console`,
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
        atMost: 2.2,
        detail: `${best.inspector.toFixed(0)} ms against ${best.bare.toFixed(0)} ms`,
      },
    ];
  } finally {
    reporter.terminate();
    await browser.close();
    bareServer.close();
    await program.stop();
  }
}
