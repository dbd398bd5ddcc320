/*
 * Times a request log of 100,000 requests in a browser page, against the same work on plain arrays
 * and against frames in which nothing happens. `measureLog` runs in the page: it sends made-up
 * protocol events, keeps the lowest time of each kind of work in `best` and returns that to
 * `measure`, which turns it into ratios with bounds in Node. The steps work on one log and one
 * view, so their order matters: the frame rounds add requests, and sorting and filtering take the
 * list as those leave it.
 */
import {runInPage} from './page.mjs';

/**
 * `measureLog` reaches the page as source text and can't see these constants, so `measure` passes
 * them as options.
 */
const REQUESTS = 100_000;
const FRAMES = 30;
const ROUNDS = 12;

/**
 * The best times of the request log, and of the same work on a plain array.
 * @param {{root: string, count: number, frames: number, rounds: number}} options
 */
async function measureLog({root, count, frames, rounds}) {
  /** @type {typeof import('../frontend/testing/networkLog.ts')} */
  const {showNetworkLog} = await import(`${root}testing/networkLog.ts`);
  /** @type {typeof import('../frontend/testing/bindWorkspace.ts')} */
  const {bindWithStack} = await import(`${root}testing/bindWorkspace.ts`);
  const {view, peer, log, target} = await showNetworkLog();
  const stack = await bindWithStack(target);

  // 7919 shares no factor with 100,000, so the first 100,000 names all differ and come out of
  // order: index 1 gives page 7919, index 13 gives 102,947 % 100,000 = 2947.
  const nameOf = (/** @type {number} */ index) => `products?page=${(index * 7919) % count}`;
  let next = 0;
  const send = () => {
    const requestId = `request_${next}`;
    const url = `https://api.shop.example/v2/${nameOf(next)}`;
    const timestamp = 1_700_000_000 + next / 100;
    const event = {requestId, loaderId: requestId, timestamp, type: 'Fetch'};
    const headers = {'content-type': 'application/json', 'x-request-id': requestId};
    peer.emit('Network.requestWillBeSent', {
      ...event,
      documentURL: url,
      request: {url, method: next % 5 ? 'GET' : 'POST', headers: {accept: '*/*'}, hasPostData: false},
      wallTime: timestamp,
      initiator: {type: 'script', stack},
    });
    const response = {url, status: 200, statusText: 'OK', headers, mimeType: 'application/json', connectionId: 0};
    peer.emit('Network.responseReceived', {...event, response});
    peer.emit('Network.loadingFinished', {requestId, timestamp: timestamp + 0.05, encodedDataLength: next % 977});
    next++;
  };
  const time = (/** @type {() => void} */ work) => {
    const begin = performance.now();
    work();
    return performance.now() - begin;
  };
  /** @type {Record<string, number>} */
  const best = {};
  // A name without a value starts at infinity, so its first time is kept; 12, 9 and 11 leave 9.
  const keepBest = (/** @type {string} */ name, /** @type {number} */ value) => {
    best[name] = Math.min(best[name] ?? Number.POSITIVE_INFINITY, value);
  };

  while (next < count) {
    send();
  }
  // The requests have been sent before the clock starts, so this time is that of the refresh
  // alone.
  keepBest(
    'add',
    time(() => view.refresh()),
  );
  // A list needs the parts of each address, for its name and its filters.
  keepBest(
    'plainAdd',
    time(() => log.requests().map(request => ({request, url: new URL(request.url())}))),
  );
  const listed = () => view.flatNodesList().length;
  if (listed() !== count) {
    throw new Error(`The log lists ${listed()} of ${count} requests`);
  }

  const grid = document.querySelector('.network-log-grid');
  const scroller = /** @type {HTMLElement} */ (grid?.querySelector('.data-container'));
  const frame = () => new Promise(requestAnimationFrame);
  /** @type {Record<string, () => void>} */
  const works = {
    empty() {},
    // Goes on from where the last round stopped: 12 rounds of 30 frames make 72,000 pixels.
    scrolled() {
      scroller.scrollTop += 200;
    },
    // Sends 2 × 30 × 12 = 720 more requests in all, so 100,720 have been sent afterwards.
    followed() {
      for (let index = 0; index < 2; index++) {
        send();
      }
    },
  };
  best.rows = 0;
  for (const [name, work] of Object.entries(works)) {
    scroller.scrollTop = name === 'scrolled' ? 0 : scroller.scrollHeight;
    // Lets the jump be drawn before the first round is timed.
    await frame();
    await frame();
    for (let round = 0; round < rounds; round++) {
      const begin = await frame();
      let now = begin;
      for (let index = 0; index < frames; index++) {
        work();
        now = await frame();
      }
      keepBest(name, now - begin);
      best.rows = Math.max(best.rows, grid?.querySelectorAll('tbody tr').length ?? 0);
    }
  }

  const urls = log.requests().map(request => ({name: request.name().toLowerCase(), url: request.url()}));
  const headerOf = (/** @type {string} */ id) => /** @type {HTMLElement} */ (grid?.querySelector(`th.${id}-column`));
  for (let round = 0; round < rounds; round++) {
    keepBest(
      'plainSort',
      time(() => [...urls].sort((a, b) => (a.name === b.name ? 0 : a.name < b.name ? -1 : 1))),
    );
    // Takes the list out of its order by name, so that the timed click has to sort it again.
    headerOf('size').click();
    keepBest(
      'sort',
      time(() => headerOf('name').click()),
    );
    // `page=0` fits only page 0, which the indexes 0 and 100,000 both give; `page=1` fits over
    // 11,000 requests.
    const text = `page=${round}`;
    keepBest(
      'plainFilter',
      time(() => urls.filter(({url}) => url.toLowerCase().includes(text))),
    );
    keepBest(
      'filter',
      time(() => {
        view.setTextFilterValue(text);
        view.refresh();
      }),
    );
    // Addresses and text are in lower case already, so this count agrees with one that ignores
    // case.
    const expected = urls.filter(({url}) => url.includes(text)).length;
    if (listed() !== expected) {
      throw new Error(`The log lists ${listed()} requests for "${text}", and ${expected} fit`);
    }
    // The next round must sort the whole list again, not just what fitted.
    view.resetFilter();
    view.refresh();
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const best = await runInPage(measureLog, {count: REQUESTS, frames: FRAMES, rounds: ROUNDS});
  // Both times cover 30 frames: 550 ms against 500 ms gives a ratio of 1.1, shown as 18.3 ms
  // against 16.7 ms.
  const frameFigure = (/** @type {string} */ name, /** @type {number} */ time) => ({
    name: `a frame of a log of ${REQUESTS} requests to an empty one, ${name}`,
    ratio: time / best.empty,
    atMost: 1.5,
    detail: `${(time / FRAMES).toFixed(1)} ms against ${(best.empty / FRAMES).toFixed(1)} ms`,
  });
  const workFigure = (
    /** @type {string} */ name,
    /** @type {number} */ time,
    /** @type {number} */ plain,
    /** @type {number} */ atMost,
  ) => ({
    name: `${name} ${REQUESTS} requests to the same with plain records`,
    ratio: time / plain,
    atMost,
    detail: `${time.toFixed(0)} ms against ${plain.toFixed(0)} ms`,
  });
  return [
    {name: `rows in the document for ${REQUESTS} requests`, ratio: best.rows, atMost: 200},
    frameFigure('scrolled', best.scrolled),
    frameFigure('while 2 more are made', best.followed),
    workFigure('adding at once and showing', best.add, best.plainAdd, 5),
    workFigure('sorting by name and showing', best.sort, best.plainSort, 4),
    workFigure('filtering by a text and showing', best.filter, best.plainFilter, 15),
  ];
}
