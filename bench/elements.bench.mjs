/*
 * Measures whether the Elements panel keeps its frame rate while the inspected page changes
 * attributes quickly. The same inspector page is timed twice, first at rest and then under the
 * changes, and the ratio of the two is reported with the machine's load.
 */
import {loadavg} from 'node:os';
import {startWorkbench} from '../tests/helpers/workbench.mjs';

const ROWS = 450;
const CHANGES_PER_SECOND = 1000;

/** Runs in the inspector: the mean time between frames over three seconds. */
async function frameTime() {
  const frame = () => new Promise(requestAnimationFrame);
  const start = await frame();
  let frames = 0;
  let now = start;
  // The loop ends by time and not by count, so slow frames don't prolong it: 180 frames in 3,000
  // ms give a mean of 16.7 ms.
  for (; now - start < 3000; frames++) {
    now = await frame();
  }
  return (now - start) / frames;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const workbench = await startWorkbench();
  try {
    const site = await workbench.openSite({
      'index.html': `<!doctype html><body>${'<p class="row" title="0">text</p>'.repeat(ROWS)}`,
    });
    const {page} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
    // `nth` counts from zero, so this waits for item 451, when the tree has more items than there
    // are rows.
    await page.locator('#elements-content li').nth(ROWS).waitFor({state: 'attached'});
    await page.locator('.metrics .margin').waitFor({state: 'attached'});
    // Must come before the changes start, since their interval is never cleared.
    const empty = await page.evaluate(frameTime);
    // Use the clock, so that late timers don't lower the rate.
    await site.evaluate(`{
      const rows = document.querySelectorAll('p');
      const start = performance.now();
      let done = 0;
      setInterval(() => {
        for (; done < ((performance.now() - start) * ${CHANGES_PER_SECOND}) / 1000; done++) {
          rows[done % rows.length].title = done;
        }
      }, 10);
    }`);
    const busy = await page.evaluate(frameTime);
    return [
      {
        name: `frame time while ${CHANGES_PER_SECOND} shown nodes change a second, to an empty frame`,
        ratio: busy / empty,
        atMost: 1.5,
        detail: `${busy.toFixed(1)} ms to ${empty.toFixed(1)} ms, at a load of ${loadavg()[0].toFixed(1)}`,
      },
    ];
  } finally {
    await workbench.stop();
  }
}
