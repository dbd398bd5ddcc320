import {once} from 'node:events';
import {WebSocket} from 'ws';
import {startWorkbench} from '../tests/helpers/workbench.mjs';

const STEPS = 40;
/** What the workbench may add to the round trips, in milliseconds. */
const ALLOWANCE = 100;

const PROGRAM = `function run(order = {id: 1, lines: [1, 2, 3]}) {
  let count = 0;
  debugger;
${'  count += order.id;\n'.repeat(STEPS + 1)}}
globalThis.run = run;
setInterval(() => {}, 1e6);`;

const median = (/** @type {number[]} */ times) => times.sort((a, b) => a - b)[times.length >> 1];

/** A step and the variables of the new place, asked for on a bare socket. @param {string} address */
async function measureProtocol(address) {
  const socket = new WebSocket(address);
  await once(socket, 'open');
  let lastId = 0;
  /** Sends a command, and gives its answer or the event that is named. @returns {Promise<any>} */
  const send = (/** @type {string} */ method, params = {}, event = '') =>
    new Promise(resolve => {
      const id = ++lastId;
      socket.on('message', function listener(data) {
        const message = JSON.parse(String(data));
        if (event ? message.method === event : message.id === id) {
          socket.off('message', listener);
          resolve(message);
        }
      });
      socket.send(JSON.stringify({id, method, params}));
    });
  await send('Debugger.enable');
  await send('Runtime.evaluate', {expression: 'void setTimeout(run)'}, 'Debugger.paused');
  const times = [];
  for (let step = 0; step < STEPS; step++) {
    const start = performance.now();
    const {params} = await send('Debugger.stepOver', {}, 'Debugger.paused');
    const {objectId} = params.callFrames[0].scopeChain[0].object;
    await send('Runtime.getProperties', {objectId, generatePreview: true});
    times.push(performance.now() - start);
  }
  await send('Debugger.disable');
  socket.close();
  return median(times);
}

/**
 * Runs in the page: from the next key to the end of the frame that shows the line and the value.
 * @param {Element} scopes
 * @param {{editor: any, line: number, value: string}} expected
 */
function watchStep(scopes, {editor, line, value}) {
  const tree = () => [...scopes.children].find(({shadowRoot}) => shadowRoot)?.shadowRoot;
  const isShown = () => {
    const lines = [...editor.querySelectorAll('.cm-line')];
    const variables = [...(tree()?.querySelectorAll('.name-and-value') ?? [])];
    return lines[line].matches('.cm-executionLine') && variables.some(({textContent}) => textContent === value);
  };
  const time = new Promise(resolve => {
    const onKey = (/** @type {Event} */ {timeStamp}) => {
      const check = () =>
        isShown() ? setTimeout(() => resolve(performance.now() - timeStamp)) : requestAnimationFrame(check);
      requestAnimationFrame(check);
    };
    addEventListener('keydown', onKey, {once: true, capture: true});
  });
  return {time};
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const workbench = await startWorkbench();
  try {
    const start = () => workbench.openSite({'index.html': '<script src="main.js"></script>', 'main.js': PROGRAM});
    const bare = await measureProtocol((await start()).address);

    const site = await start();
    const context = {viewport: {width: 1280, height: 1000}};
    const {page, showView} = await workbench.open('rorezuvu_app', site, {panel: 'console', context});
    await showView('sources');
    await site.evaluate('setTimeout(run)');
    await page.locator('.cm-executionLine').waitFor();
    const scopes = page.locator('[jslog*="context: sources.scope-chain"]').last();
    const editor = await page.locator('.cm-content:visible').elementHandle();
    const times = [];
    for (let step = 0; step < STEPS; step++) {
      const watched = await scopes.evaluateHandle(watchStep, {editor, line: step + 3, value: `count: ${step}`});
      await page.keyboard.press('F10');
      times.push(await watched.evaluate(({time}) => time));
    }
    const time = median(times);
    return [
      {
        name: `from the key of a step to its line and scopes, beyond the round trips, to ${ALLOWANCE} ms`,
        ratio: Math.max(0, time - bare) / ALLOWANCE,
        atMost: 1,
        detail: `${Math.round(time)} ms against ${Math.round(bare)} ms`,
      },
    ];
  } finally {
    await workbench.stop();
  }
}
