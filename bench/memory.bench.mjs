/*
 * Measures how many bytes an entry costs in the Console and in the request log, once while the
 * list follows its end and once while it is held at the top. measure runs measureEntries in a page
 * for each panel and state, and compares the two states. There, log or request emits protocol
 * events through the peer, and add spreads them over frames. The growth of the used memory between
 * two readings is then divided by the number of entries.
 */
import {runInPage} from './page.mjs';

const ENTRIES = 6000;
const PER_FRAME = 20;

/**
 * The bytes that each new entry takes in the Console or the request log, which either follows its end or stays at its top.
 * @param {{root: string, panel: 'console' | 'network', follows: boolean, entries: number, perFrame: number}} options
 */
async function measureEntries({root, panel, follows, entries, perFrame}) {
  /** @type {typeof import('../frontend/testing/consoleView.ts')} */
  const {showConsole} = await import(`${root}testing/consoleView.ts`);
  /** @type {typeof import('../frontend/testing/networkLog.ts')} */
  const {showNetworkLog} = await import(`${root}testing/networkLog.ts`);
  /** @type {typeof import('../frontend/testing/bindWorkspace.ts')} */
  const {bindWithStack} = await import(`${root}testing/bindWorkspace.ts`);
  const shown = panel === 'console' ? await showConsole() : await showNetworkLog();
  const {peer, target} = shown;
  const scroller =
    'viewport' in shown.view
      ? shown.view.viewport.element
      : /** @type {HTMLElement} */ (document.querySelector('.network-log-grid .data-container'));
  const stack = await bindWithStack(target);

  // Every tenth message, beginning with index 0, is an error.
  const log = (/** @type {number} */ index) =>
    peer.emit('Runtime.consoleAPICalled', {
      type: index % 10 ? 'log' : 'error',
      args: [
        {type: 'string', value: 'cart updated'},
        {type: 'number', value: index, description: String(index)},
      ],
      stackTrace: stack,
      executionContextId: 1,
      timestamp: 1_700_000_000_000 + index,
    });
  // The three events belong together by their requestId. Each request begins 10 ms after the one
  // before and ends 50 ms after its own start.
  const request = (/** @type {number} */ index) => {
    const requestId = `request_${index}`;
    const url = `https://api.shop.example/v2/products?page=${index}`;
    const timestamp = 1_700_000_000 + index / 100;
    const event = {requestId, loaderId: requestId, timestamp, type: 'Fetch'};
    peer.emit('Network.requestWillBeSent', {
      ...event,
      documentURL: url,
      request: {url, method: 'GET', headers: {accept: '*/*'}, hasPostData: false},
      wallTime: timestamp,
      initiator: {type: 'script', stack},
    });
    const response = {url, status: 200, statusText: 'OK', headers: {}, mimeType: 'application/json', connectionId: 0};
    peer.emit('Network.responseReceived', {...event, response});
    peer.emit('Network.loadingFinished', {requestId, timestamp: timestamp + 0.05, encodedDataLength: 977});
  };
  // Goes on through all calls of add, so no index or requestId comes twice.
  let next = 0;
  const add = async (/** @type {number} */ count) => {
    for (const end = next + count; next < end; ) {
      // Batches are always full: 6000 entries make 300 frames of 20, while a count of 30 would add
      // 40.
      for (let index = 0; index < perFrame; index++) {
        (panel === 'console' ? log : request)(next++);
      }
      await new Promise(requestAnimationFrame);
    }
  };

  // Fills the list first, so that there is something to scroll.
  await add(600);
  if (!follows) {
    scroller.dispatchEvent(new WheelEvent('wheel', {deltaY: -1000, bubbles: true}));
    scroller.scrollTop = 0;
    await new Promise(resolve => setTimeout(resolve, 500));
  }
  const {usedBytes} = /** @type {{usedBytes: () => Promise<number>}} */ (/** @type {unknown} */ (globalThis));
  // Compiled code and buffers take their memory once, not for each entry.
  await add(entries);
  const before = await usedBytes();
  await add(entries);
  const after = await usedBytes();
  const {scrollTop, scrollHeight, clientHeight} = scroller;
  // The comparison with 2 comes first, then its result is held against follows. With a height of
  // 1000, a view of 400 and scrollTop 599, 1 px is left, and the list counts as at its end. A list
  // that has slipped into the other state would make the ratio meaningless.
  if (follows !== scrollHeight - clientHeight - scrollTop <= 2) {
    throw new Error(`The list stands at ${scrollTop} of ${scrollHeight}`);
  }
  return (after - before) / entries;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const figures = [];
  for (const [panel, name] of /** @type {const} */ ([
    ['console', 'Console'],
    ['network', 'request log'],
  ])) {
    const options = {panel, entries: ENTRIES, perFrame: PER_FRAME};
    const followed = await runInPage(measureEntries, {...options, follows: true});
    const unseen = await runInPage(measureEntries, {...options, follows: false});
    figures.push({
      name: `the memory of each entry that a ${name} has followed to that of one that it has not shown`,
      ratio: followed / unseen,
      atMost: 1.2,
      detail: `${followed.toFixed(0)} bytes against ${unseen.toFixed(0)} bytes`,
    });
  }
  return figures;
}
