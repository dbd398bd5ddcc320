/*
 * Measures how much the Console's view adds to the work of its models and to the frames of the
 * page. `measureConsole` first replays entries with and without a view, then fills the Console and
 * times scrolling, typing, new entries, filtering and searching in turn. These steps share one
 * view and one growing list of entries, so their order matters. `measure` turns the best times
 * into ratios, mostly to frames in which nothing is done.
 */
import {runInPage} from './page.mjs';

const REPLAY = 5000;
const ENTRIES = 100_000;
const FRAMES = 60;
const ROUNDS = 12;
/** Enough for a whole search, in milliseconds. */
const SEARCH_TIME = 3000;

/**
 * The best times of the Console, and of the same without it.
 * @param {{root: string, replay: number, entries: number, frames: number, rounds: number, searchTime: number}} options
 */
async function measureConsole({root, replay, entries, frames, rounds, searchTime}) {
  /** @type {typeof import('../frontend/testing/consoleView.ts')} */
  const {setUpConsole, showConsole} = await import(`${root}testing/consoleView.ts`);
  /** @type {typeof import('../frontend/ui/legacy/views/SearchableView.ts')} */
  const {SearchConfig} = await import(`${root}ui/legacy/views/SearchableView.ts`);
  /** @type {typeof import('../frontend/testing/bindWorkspace.ts')} */
  const {bindWithStack} = await import(`${root}testing/bindWorkspace.ts`);
  const withoutView = await setUpConsole();
  const {view, model, peer, target} = await showConsole();
  const stackTrace = await bindWithStack(target);

  let next = 0;
  const send = (/** @type {typeof peer} */ receiver) => {
    // The index runs on through all rounds and both receivers, so object ids don't repeat and
    // timestamps rise. Every hundredth entry has the text `payment failed`, which the filter looks
    // for later, and every fiftieth is an error: entry 150 is an error with the usual text, entry
    // 200 is both.
    const index = next++;
    const args = [
      {type: 'string', value: index % 100 ? 'cart updated' : 'payment failed'},
      {type: 'number', value: index, description: String(index)},
      {
        type: 'object',
        className: 'Object',
        description: 'Object',
        objectId: `app:${index}`,
        preview: {type: 'object', overflow: false, properties: [{name: 'items', type: 'number', value: '3'}]},
      },
    ];
    const type = index % 50 ? 'log' : 'error';
    receiver.emit('Runtime.consoleAPICalled', {
      type,
      args,
      stackTrace,
      executionContextId: 1,
      timestamp: 1_700_000_000_000 + index,
    });
  };
  const frame = () => new Promise(requestAnimationFrame);
  /** Resolves once the last frame has been painted. */
  const painted = async () => {
    await frame();
    // Callbacks of animation frames run before the paint, so a task queued from there is used to
    // get past it.
    await new Promise(resolve => setTimeout(resolve));
  };
  const isAtEnd = () => {
    const {element, renderedItems} = view.viewport;
    const isLast = renderedItems.at(-1)?.consoleMessage() === model.messages().at(-1);
    // Scroll positions can be fractions while the heights are whole numbers, so 1999.5 + 500
    // against 2500 still counts as the end.
    return isLast && Math.abs(element.scrollTop + element.clientHeight - element.scrollHeight) <= 2;
  };
  /** @type {Record<string, number>} */
  const best = {};
  const keepBest = (/** @type {string} */ name, /** @type {number} */ value) => {
    best[name] = Math.min(best[name] ?? Number.POSITIVE_INFINITY, value);
  };

  for (let round = 0; round < rounds; round++) {
    for (const kind of ['models', 'replay']) {
      const receiver = kind === 'models' ? withoutView : {model, peer};
      receiver.model.clear();
      // Give the view time to settle, as when an app is opened.
      await new Promise(resolve => setTimeout(resolve, 300));
      await painted();
      const start = performance.now();
      for (let index = 0; index < replay; index++) {
        send(receiver.peer);
      }
      // Both kinds wait for at least one paint. The replay goes on until its last entry is on
      // screen, as the view may need several frames to get there.
      do {
        await painted();
      } while (kind === 'replay' && !isAtEnd());
      keepBest(kind, performance.now() - start);
    }
  }

  if (!view.viewport.element.textContent.includes('cart.ts:11')) {
    throw new Error('The links of the Console are not live.');
  }
  // The last replay is still in the model, so only the entries missing from the full number are
  // sent.
  while (model.messages().length < entries) {
    send(peer);
  }
  await painted();
  const {element} = view.viewport;
  const prompt = await view.prompt.load();
  // `insertText` acts on whatever has the focus, so typing depends on this.
  prompt.focus();
  /** @type {Record<string, () => void>} */
  const works = {
    empty() {},
    scrolled() {
      element.scrollTop += 200;
    },
    typed() {
      if (prompt.text().length < 40) {
        document.execCommand('insertText', false, 'a');
      } else {
        prompt.clear();
      }
    },
    // At sixty frames a second, these are 500 entries.
    followed() {
      for (let index = 0; index < 8; index++) {
        send(peer);
      }
    },
  };
  // `followed` comes last because it adds entries, 8 * 60 in each of 12 rounds, or 5,760. The
  // works before it all see the same list.
  for (const [name, work] of Object.entries(works)) {
    // Scrolling starts at the top and must not be pulled back to the end. The others stay at the
    // end, where new entries appear.
    view.viewport.setStickToBottom(name !== 'scrolled');
    element.scrollTop = name === 'scrolled' ? 0 : element.scrollHeight;
    await painted();
    for (let round = 0; round < rounds; round++) {
      const start = await frame();
      let now = start;
      for (let index = 0; index < frames; index++) {
        work();
        now = await frame();
      }
      keepBest(name, now - start);
    }
  }

  for (let round = 0; round < rounds; round++) {
    const before = view.itemCount();
    view.filter.textFilterUI.setValue(round % 2 ? '' : 'failed', true);
    let longest = 0;
    // Frames are watched until the number of shown items changes, and at least one is measured.
    // The longest frame is what a user would feel as a pause; the best round counts.
    for (let start = await frame(); longest === 0 || view.itemCount() === before; ) {
      const now = await frame();
      longest = Math.max(longest, now - start);
      start = now;
    }
    keepBest('filtered', longest);
  }

  // All entries contain the word.
  const searchFor = (/** @type {string} */ text) => {
    const start = performance.now();
    // Only the part of the search that runs before the call returns is timed here. The frames
    // watched below show what the rest costs.
    view.search.performSearch(new SearchConfig(text, false, false), true);
    return performance.now() - start;
  };
  for (let round = 0; round < 3; round++) {
    searchFor('car');
    let longest = 0;
    for (let start = await frame(), end = start + searchTime; start < end; ) {
      const now = await frame();
      longest = Math.max(longest, now - start);
      start = now;
    }
    keepBest('searched', longest);
    // The new search begins without cancelling the one for `car`, as when another letter is typed.
    keepBest('overtaken', searchFor('cart'));
    view.search.onSearchCanceled();
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const options = {replay: REPLAY, entries: ENTRIES, frames: FRAMES, rounds: ROUNDS, searchTime: SEARCH_TIME};
  const best = await runInPage(measureConsole, options);
  const figure = (/** @type {string} */ name, /** @type {string} */ work, /** @type {string} */ limit, atMost = 2) => ({
    name,
    ratio: best[work] / best[limit],
    atMost,
    detail: `${best[work].toFixed(0)} ms against ${best[limit].toFixed(0)} ms`,
  });
  // `best.empty` covers a whole round of 60 frames, while the pauses are single frames. At 1,000
  // ms a round an empty frame takes 16.7 ms, so a pause of 50 ms gives a ratio of 3.
  const emptyFrame = best.empty / FRAMES;
  const pause = (/** @type {string} */ name, /** @type {string} */ work, /** @type {number} */ atMost) => ({
    name: `${name} to an empty frame`,
    ratio: best[work] / emptyFrame,
    atMost,
    detail: `${best[work].toFixed(0)} ms against ${emptyFrame.toFixed(0)} ms`,
  });
  return [
    figure(`a replay of ${REPLAY} console entries, on screen at its end, to their models alone`, 'replay', 'models'),
    figure(`a scrolled frame of a Console with ${ENTRIES} entries to an empty one`, 'scrolled', 'empty', 1.1),
    figure(`a frame in which 8 entries more come to an empty one`, 'followed', 'empty', 1.1),
    figure(`a frame in which a key is typed into the prompt to an empty one`, 'typed', 'empty', 1.1),
    pause(`the longest frame while ${ENTRIES} entries are filtered`, 'filtered', 6),
    pause(`the longest frame while ${ENTRIES} entries are searched`, 'searched', 6),
    pause(`the next key of that search, with its first slice,`, 'overtaken', 6),
  ];
}
