import {runInPage} from './page.mjs';

const ENTRIES = 1_000_000;
const FRAMES = 30;
const ROUNDS = 6;
/** The visible part of the recording. */
const ZOOMS = [0.9, 0.1, 0.01, 0.001, 0.0001];

/**
 * The best time of so many frames: empty, and while the chart pans or zooms at each of the zooms.
 * @param {{root: string, entries: number, frames: number, rounds: number, zooms: number[]}} options
 */
async function measureChart({root, entries, frames, rounds, zooms}) {
  const load = (/** @type {string} */ path) => import(`${root}${path}`);
  const [{setUpPage}, {FlameChart}, {FlameChartTimelineData}] = await Promise.all(
    [
      'testing/page.ts',
      'ui/legacy/components/perf_ui/FlameChart.ts',
      'ui/legacy/components/perf_ui/FlameChartTimelineData.ts',
    ].map(load),
  );
  setUpPage({'flamechart-selected-navigation': 'classic'});

  // Tasks with 30 nested levels of calls, and several calls on each.
  const depth = 30;
  const data = FlameChartTimelineData.createEmpty();
  const call = (/** @type {number} */ level, /** @type {number} */ start, /** @type {number} */ duration) => {
    data.entryLevels.push(level);
    data.entryStartTimes.push(start);
    data.entryTotalTimes.push(duration);
    const children = level + 1 === depth ? 0 : level % 6 === 5 ? 2 : 1;
    for (let child = 0; child < children; child++) {
      call(level + 1, start + (child * duration) / children, (0.95 * duration) / children);
    }
  };
  let total = 0;
  for (; data.entryLevels.length < entries; total += 10) {
    call(0, total, 9);
  }
  const colors = Array.from({length: 24}, (_, index) => `hsl(${index * 15}deg 70% 80%)`);
  const chart = new FlameChart(
    {
      minimumBoundary: () => 0,
      totalTime: () => total,
      maxStackDepth: () => depth,
      timelineData: () => data,
      formatValue: (/** @type {number} */ value) => `${value.toFixed(1)} ms`,
      entryTitle: (/** @type {number} */ index) => `renderComponent${index % 500}`,
      entryColor: (/** @type {number} */ index) => colors[(index * 7) % colors.length],
      textColor: () => '#333',
      decorateEntry: () => false,
      forceDecoration: () => false,
    },
    {updateSelectedGroup() {}},
  );
  chart.markAsRoot();
  chart.element.style.cssText = 'position: absolute; inset: 0';
  chart.show(document.body);
  chart.doResize();

  const frame = () => new Promise(requestAnimationFrame);
  const bestOf = async (/** @type {(count: number) => void} */ work) => {
    let best = Number.POSITIVE_INFINITY;
    for (let round = 0; round < rounds; round++) {
      const begin = await frame();
      let now = begin;
      for (let count = 0; count < frames; count++) {
        work(count);
        now = await frame();
      }
      best = Math.min(best, now - begin);
    }
    return best;
  };
  const empty = await bestOf(() => {});
  const times = [];
  for (const zoom of zooms) {
    const width = total * zoom;
    const left = (total - width) / 4;
    const pan = await bestOf(count =>
      chart.setWindowTimes(left + (count * width) / 500, left + width * (1 + count / 500)),
    );
    const zoomed = await bestOf(count => chart.setWindowTimes(left, left + width * (1 - count / 100)));
    times.push(Math.max(pan, zoomed));
  }
  return {empty, times};
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const {empty, times} = await runInPage(measureChart, {
    entries: ENTRIES,
    frames: FRAMES,
    rounds: ROUNDS,
    zooms: ZOOMS,
  });
  return times.map((time, index) => ({
    name: `a frame of panning or zooming ${ENTRIES} entries to an empty one, ${ZOOMS[index] * 100} % in view`,
    ratio: time / empty,
    atMost: 1.5,
    detail: `${(time / FRAMES).toFixed(1)} ms against ${(empty / FRAMES).toFixed(1)} ms`,
  }));
}
