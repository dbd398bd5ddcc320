/*
 * Checks that scrolling a long list or tree takes hardly longer per frame than scrolling an empty
 * box. measureInPage runs in a page, where it puts up three scrollers of the same height, shows
 * one at a time and moves it by a fixed step in each frame. Dividing by the time of the empty box
 * takes the display's own frame rate out of the result.
 */
import {runInPage} from './page.mjs';

const ROWS = 100_000;
const FRAMES = 60;
const ROUNDS = 5;

/**
 * The best time that so many frames took while each scrolled by more than half a view.
 * @param {{root: string, rows: number, frames: number, rounds: number}} options
 */
async function measureInPage({root, rows, frames, rounds}) {
  const load = (/** @type {string} */ path) => import(`${root}${path}`);
  const [{setUpPage}, {ListControl}, {ListModel}, {TreeElement}, {TreeOutlineInShadow}] = await Promise.all(
    [
      'testing/page.ts',
      'ui/legacy/lists/ListControl.ts',
      'ui/legacy/lists/ListModel.ts',
      'ui/legacy/tree/TreeElement.ts',
      'ui/legacy/tree/TreeOutline.ts',
    ].map(load),
  );
  setUpPage();

  const scroller = (/** @type {HTMLElement} */ element = document.createElement('div')) => {
    element.style.cssText += 'height: 700px; overflow: auto';
    document.body.append(element);
    return element;
  };
  const empty = scroller();
  // Tall enough that the empty box never reaches its end: the last round stops at 5 * 60 * 400 =
  // 120000 pixels.
  empty.append(document.createElement('div'));
  /** @type {HTMLElement} */ (empty.firstChild).style.height = '1000000px';

  const model = new ListModel();
  const list = new ListControl(model, {
    createElementForItem: (/** @type {number} */ item) => {
      const row = document.createElement('div');
      row.textContent = `row ${item}`;
      return row;
    },
    heightForItem: () => 0,
    isItemSelectable: () => true,
    selectedItemChanged() {},
    updateSelectedItemARIA: () => false,
  });
  scroller(list.element);
  model.replaceAll(Array.from({length: rows}, (_, index) => index));

  const outline = new TreeOutlineInShadow();
  // A folder and its 99 files make 100 rows, so 1000 folders give the 100000 rows that the list
  // has as well. They count only because each folder is expanded.
  for (let i = 0; i < rows / 100; i++) {
    const parent = new TreeElement(`folder ${i}`);
    outline.appendChild(parent);
    for (let j = 1; j < 100; j++) {
      parent.appendChild(new TreeElement(`file ${j}`));
    }
    parent.expand();
  }
  const tree = scroller();
  tree.append(outline.element);

  /** @type {Record<string, number>} */
  const best = {};
  for (let round = 0; round < rounds; round++) {
    for (const [name, element] of Object.entries({empty, list: list.element, tree})) {
      for (const other of [empty, list.element, tree]) {
        other.style.display = other === element ? '' : 'none';
      }
      // Each round starts where the one before ended, at 24000 pixels for round 1, so it moves
      // through rows that earlier rounds haven't scrolled past.
      element.scrollTop = round * frames * 400;
      // The first frame takes in the switch of elements and the jump to the start. The clock
      // begins with the timestamp of the second one.
      await new Promise(requestAnimationFrame);
      const start = await new Promise(requestAnimationFrame);
      let now = start;
      for (let frame = 0; frame < frames; frame++) {
        element.scrollTop += 400;
        // The promise resolves with the frame's timestamp. If no frame is dropped at 60 Hz, 60 of
        // them take about 1000 ms, and slow rows show up as a longer total.
        now = await new Promise(requestAnimationFrame);
      }
      best[name] = Math.min(best[name] ?? Number.POSITIVE_INFINITY, now - start);
    }
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const {empty, list, tree} = await runInPage(measureInPage, {rows: ROWS, frames: FRAMES, rounds: ROUNDS});
  // The ratio compares whole runs, and only the detail is per frame: 1050 ms against 1000 ms is
  // 1.05, which still passes.
  const figure = (/** @type {string} */ name, /** @type {number} */ time) => ({
    name: `a scrolled frame of a ${name} of ${ROWS} rows to an empty one`,
    ratio: time / empty,
    atMost: 1.1,
    detail: `${(time / FRAMES).toFixed(1)} ms against ${(empty / FRAMES).toFixed(1)} ms`,
  });
  return [figure('list', list), figure('tree', tree)];
}
