/*
 * Measures how the sources view copes with large sites: scrolling a navigator of 10,000 files,
 * scrolling a script of 5 MB both raw and pretty-printed, and typing into quick open over 50,000
 * files. `measure` runs these parts in turn in one workbench and closes what each has opened
 * before the next begins. The two scrolling parts share `scrolling`, which compares busy frames
 * with empty ones on the same element; `quickOpen` compares the longest time that the page was
 * held with a fixed limit.
 */
import {startWorkbench} from '../tests/helpers/workbench.mjs';

const NAVIGATOR_FILES = 10_000;
const QUICK_OPEN_FILES = 50_000;
const SCRIPT_LENGTH = 5_000_000;
const FRAMES = 60;
const ROUNDS = 5;
/** The longest that typing may hold the page, in milliseconds. */
const LONGEST_HOLD = 50;

/** @typedef {Awaited<ReturnType<typeof startWorkbench>>} Workbench */

/**
 * A page whose source map names so many files.
 * @param {number} count
 * @param {(index: number) => string} pathOf
 */
function siteWithSources(count, pathOf) {
  // The files exist only as names in the map; none of them is served, and the site has three files
  // however many are named.
  const sources = Array.from({length: count}, (_, index) => pathOf(index));
  return {
    'index.html': '<script src="bundle.js"></script>',
    'bundle.js': 'void 0;\n//# sourceMappingURL=bundle.js.map',
    'bundle.js.map': JSON.stringify({version: 3, sources, names: [], mappings: 'AAAA'}),
  };
}

/**
 * The best time of so many frames while the element scrolls, against that of empty ones.
 * @param {string} name
 * @param {import('playwright').Locator} scroller
 */
async function scrolling(name, scroller) {
  const {empty, busy, distance} = await scroller.evaluate(
    async (element, {frames, rounds}) => {
      const frame = () => new Promise(requestAnimationFrame);
      // The frame before the first step sets the start, so 60 steps span 60 frame intervals; a
      // step of 0 gives the empty frames.
      const bestOf = async (/** @type {number} */ step) => {
        let best = Number.POSITIVE_INFINITY;
        for (let round = 0; round < rounds; round++) {
          const begin = await frame();
          let now = begin;
          for (let count = 0; count < frames; count++) {
            element.scrollTop += step;
            now = await frame();
          }
          best = Math.min(best, now - begin);
        }
        return best / frames;
      };
      element.scrollTop = 0;
      // The order counts: the empty frames leave the element at the top, and the distance is read
      // after the busy ones.
      return {empty: await bestOf(0), busy: await bestOf(120), distance: element.scrollTop};
    },
    {frames: FRAMES, rounds: ROUNDS},
  );
  // 5 rounds of 60 steps of 120 pixels make 36,000, and at least 30,000 are required; an element
  // that meets its end early would add idle frames to the busy time.
  if (distance < FRAMES * ROUNDS * 100) {
    throw new Error(`${name} scrolled only ${distance} pixels`);
  }
  return {
    name: `a frame of scrolling ${name} to an empty one`,
    ratio: busy / empty,
    atMost: 1.2,
    detail: `${busy.toFixed(1)} ms against ${empty.toFixed(1)} ms`,
  };
}

/** @param {Workbench} workbench */
async function navigator(workbench) {
  const site = await workbench.openSite(siteWithSources(NAVIGATOR_FILES, index => `src/module${index}.ts`));
  const {page, showView} = await workbench.open('rorezuvu_app', site);
  await showView('sources');
  await page.locator('li[aria-label^="src,"]').dblclick();
  // The row of the last file need only be in the document, not visible.
  await page.locator(`li[aria-label^="module${NAVIGATOR_FILES - 1}.ts,"]`).waitFor({state: 'attached'});
  return [await scrolling(`a navigator of ${NAVIGATOR_FILES} files`, page.locator('.navigator-tree'))];
}

/** @param {Workbench} workbench */
async function minifiedScript(workbench) {
  // Without a line break the whole script is one line; the index makes each function differ.
  let script = '';
  for (let index = 0; script.length < SCRIPT_LENGTH; index++) {
    script += `function f${index}(e,t){for(var n=0;n<e.length;n++)if(e[n]===t)return{at:n,id:"${index}"};return null}`;
  }
  const site = await workbench.openSite({'index.html': '<script src="min.js"></script>', 'min.js': script});
  const {page, showView} = await workbench.open('rorezuvu_app', site);
  await showView('sources');
  await page.locator('li[aria-label^="min.js,"]').click();
  await page.locator('.cm-line', {hasText: 'function f0(e,t)'}).waitFor();
  const scroller = page.locator('#sources-panel-sources-view .cm-scroller');
  const raw = await scrolling('a minified script of 5 MB', scroller);
  await page.getByRole('button', {name: 'Pretty print'}).click();
  // The raw script is a single line, so a second line with this text appears only once the script
  // has been broken up.
  await page.locator('.cm-line', {hasText: 'return null'}).nth(1).waitFor({timeout: 120_000});
  return [raw, await scrolling('the same script, pretty-printed,', scroller)];
}

/** @param {Workbench} workbench */
async function quickOpen(workbench) {
  const pathOf = (/** @type {number} */ index) =>
    `packages/feature${index % 200}/src/components/Widget${index}View.tsx`;
  const site = await workbench.openSite(siteWithSources(QUICK_OPEN_FILES, pathOf));
  const {page, showView} = await workbench.open('rorezuvu_app', site);
  await showView('sources');
  await page.locator('li[aria-label^="packages,"]').waitFor({timeout: 120_000});
  const holds = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Messages to oneself arrive between any two tasks, so the longest gap is the longest task.
    const meter = await page.evaluateHandle(() => {
      const {port1, port2} = new MessageChannel();
      const meter = {longest: 0, stop: () => port1.close()};
      let last = performance.now();
      port1.onmessage = () => {
        const now = performance.now();
        meter.longest = Math.max(meter.longest, now - last);
        last = now;
        port2.postMessage(null);
      };
      // Starts the chain: each message that arrives posts the next, until `stop` closes the port.
      port2.postMessage(null);
      return meter;
    });
    await page.keyboard.press('Control+P');
    await page.locator('.filtered-list-widget').waitFor();
    // The text skips parts of the path: `comp` is from `components`, the rest from
    // `Widget49999View`.
    await page.keyboard.type('compwidget49999v', {delay: 80});
    await page.locator('.filtered-list-widget .selected', {hasText: 'Widget49999View'}).waitFor();
    // `stop` returns undefined, so `??` goes on to the longest gap.
    holds.push(await meter.evaluate(meter => meter.stop() ?? meter.longest));
    await page.keyboard.press('Escape');
  }
  // Holds of 62, 48 and 55 ms would count as 48, a ratio of 0.96.
  const longest = Math.min(...holds);
  return [
    {
      name: `the longest hold of opening quick open and typing into ${QUICK_OPEN_FILES} files to ${LONGEST_HOLD} ms`,
      ratio: longest / LONGEST_HOLD,
      atMost: 1,
      detail: `${longest.toFixed(0)} ms, the best of ${holds.map(Math.round).join(', ')}`,
    },
  ];
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const workbench = await startWorkbench();
  try {
    const figures = [];
    for (const part of [navigator, minifiedScript, quickOpen]) {
      figures.push(...(await part(workbench)));
      await workbench.closeAll();
    }
    return figures;
  } finally {
    await workbench.stop();
  }
}
