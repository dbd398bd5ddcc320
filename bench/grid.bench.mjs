/*
 * Times a data grid in a page and turns the times into ratios that have upper limits. measure
 * hands measureGrid to runInPage, gets back the best times in milliseconds and sets each against a
 * baseline from the same run: frames without work for scrolling and appending, a sort of plain
 * records for sorting. The kinds of work run one after another on one grid, in the order in which
 * they are written, and each leaves its rows, scroll position and settings to the next. Sorting
 * comes last and so covers the rows that were appended meanwhile.
 */
import {runInPage} from './page.mjs';

const ROWS = 50_000;
const FRAMES = 30;
const ROUNDS = 15;

/**
 * The best time of so many frames with each kind of work in them, and of sorting.
 * @param {{root: string, rows: number, frames: number, rounds: number}} options
 */
async function measureGrid({root, rows, frames, rounds}) {
  const load = (/** @type {string} */ path) => import(`${root}${path}`);
  const [{setUpPage}, {SortableDataGrid}, {SortableDataGridNode}] = await Promise.all(
    [
      'testing/page.ts',
      'ui/legacy/components/data_grid/SortableDataGrid.ts',
      'ui/legacy/components/data_grid/SortableDataGridNode.ts',
    ].map(load),
  );
  setUpPage();
  const view = document.body.appendChild(document.createElement('div'));
  view.style.cssText = 'position: absolute; inset: 0; display: flex';

  const columnIds = ['name', 'status', 'method', 'type', 'initiator', 'size', 'time', 'priority'];
  const grid = new SortableDataGrid({
    displayName: 'Requests',
    columns: columnIds.map(id => ({id, title: id, sortable: true, weight: id === 'name' ? 6 : 1})),
  });
  const widget = grid.asWidget();
  widget.markAsRoot();
  widget.show(view);
  grid.setStriped(true);
  // 7919 shares no factor with 50,000, so the first 50,000 names all differ and come in scattered
  // order: index 1 gives page 7919, and index 7 gives 55,433 % 50,000 = 5433. Rows from index
  // 50,000 on repeat the names from the start.
  const nameOf = (/** @type {number} */ index) => `products?page=${(index * 7919) % rows}`;
  const append = (/** @type {number} */ index) =>
    grid.rootNode().appendChild(
      new SortableDataGridNode({
        ...{name: nameOf(index), status: 200, method: 'GET', type: 'fetch'},
        ...{initiator: 'shop.ts:12', size: index % 977, time: index, priority: 'High'},
      }),
    );
  for (let index = 0; index < rows; index++) {
    append(index);
  }
  grid.updateInstantly();

  const waterfall = view.appendChild(document.createElement('canvas'));
  const strip = view.appendChild(document.createElement('div'));
  strip.style.cssText = 'width: 20px; overflow: auto';
  strip.append(document.createElement('div'));
  const stripContent = /** @type {HTMLElement} */ (strip.firstChild);
  const context = /** @type {CanvasRenderingContext2D} */ (waterfall.getContext('2d'));
  const gridScroller = grid.scrollContainer;
  const follow = () => {
    stripContent.style.height = `${gridScroller.scrollHeight - grid.headerHeight()}px`;
    gridScroller.scrollTop = strip.scrollTop;
    context.clearRect(0, 0, waterfall.width, waterfall.height);
    for (const [index] of grid.visibleNodes.entries()) {
      context.fillRect(index * 5, index * 20 - (strip.scrollTop % 20), 40, 8);
    }
  };

  const isAtEnd = () => grid.visibleNodes.at(-1) === grid.rootNode().children.at(-1);
  let next = rows;
  /** @type {Record<string, {start?: () => void, work: () => void, check?: () => boolean}>} */
  const works = {
    empty: {work() {}},
    scrolled: {
      work() {
        gridScroller.scrollTop += 400;
      },
      check: () => grid.visibleNodes.length > 20,
    },
    followed: {
      start() {
        grid.setEnableAutoScrollToBottom(true);
        grid.scheduleUpdate();
      },
      work() {
        for (let count = 0; count < 20; count++) {
          append(next++);
        }
      },
      check: isAtEnd,
    },
    shared: {
      start() {
        grid.setEnableAutoScrollToBottom(false);
        grid.addEventListener('ViewportCalculated', follow);
        grid.setScrollContainer(strip);
        // Gives the strip its height, without which there would be nothing to scroll and the next
        // line would leave scrollTop at 0.
        follow();
        strip.scrollTop = 1000;
      },
      work() {
        strip.scrollTop += 400;
      },
      check: () => gridScroller.scrollTop === strip.scrollTop,
    },
  };
  const frame = () => new Promise(requestAnimationFrame);
  /** @type {Record<string, number>} */
  const best = {};
  for (const [name, {start, work, check}] of Object.entries(works)) {
    start?.();
    await frame();
    for (let round = 0; round < rounds; round++) {
      // The promise resolves with the timestamp of the frame, so the difference spans whole
      // frames. At 60 Hz, 30 frames last 500 ms, and about three missed ones use up the limit of
      // 1.1.
      const begin = await frame();
      let now = begin;
      for (let count = 0; count < frames; count++) {
        work();
        now = await frame();
      }
      best[name] = Math.min(best[name] ?? Number.POSITIVE_INFINITY, now - begin);
    }
    // Changes of the last work may be drawn only in a later frame. Without the check after that, a
    // grid that skips its updates would look fast.
    await frame();
    await frame();
    if (check?.() === false) {
      throw new Error(`The grid did not keep up: ${name}`);
    }
  }

  const names = Array.from({length: next}, (_, index) => ({name: nameOf(index)}));
  const time = (/** @type {() => void} */ work) => {
    const begin = performance.now();
    work();
    return performance.now() - begin;
  };
  for (let round = 0; round < rounds; round++) {
    const isReversed = round % 2 > 0;
    // The result of comparing the names is itself compared with isReversed: for 'a' and 'b' it is
    // true, which gives -1 in an ascending round and 1 in a reversed one.
    const compare = (/** @type {{name: string}} */ a, /** @type {{name: string}} */ b) =>
      a.name === b.name ? 0 : a.name < b.name === isReversed ? 1 : -1;
    const plain = time(() => [...names].sort(compare));
    // Brings back the order of insertion, as time equals the index. Otherwise each round after the
    // first would begin with rows already sorted by name. The plain sort gets the same scattered
    // start from its copy.
    grid.sortNodes(
      (/** @type {any} */ a, /** @type {any} */ b) => SortableDataGrid.NumericComparator('time', a, b),
      false,
    );
    const sorted = time(() => {
      grid.sortNodes(
        (/** @type {any} */ a, /** @type {any} */ b) => SortableDataGrid.StringComparator('name', a, b),
        isReversed,
      );
      grid.updateInstantly();
    });
    best.plainSort = Math.min(best.plainSort ?? Number.POSITIVE_INFINITY, plain);
    best.sort = Math.min(best.sort ?? Number.POSITIVE_INFINITY, sorted);
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const best = await runInPage(measureGrid, {rows: ROWS, frames: FRAMES, rounds: ROUNDS});
  // The times are those of a whole round of frames, which cancels out in the ratio. Only the
  // detail is divided, so 500 ms shows as 16.7 ms.
  const frameFigure = (/** @type {string} */ name, /** @type {number} */ time) => ({
    name: `a frame of a grid of ${ROWS} rows to an empty one, ${name}`,
    ratio: time / best.empty,
    atMost: 1.1,
    detail: `${(time / FRAMES).toFixed(1)} ms against ${(best.empty / FRAMES).toFixed(1)} ms`,
  });
  return [
    frameFigure('scrolled', best.scrolled),
    frameFigure('at the end of which 20 rows appear', best.followed),
    frameFigure('scrolled together with a waterfall', best.shared),
    {
      name: `sorting and showing ${ROWS} rows by a text to sorting plain records`,
      ratio: best.sort / best.plainSort,
      atMost: 6,
      detail: `${best.sort.toFixed(0)} ms against ${best.plainSort.toFixed(0)} ms`,
    },
  ];
}
