import {setTimeout as delay} from 'node:timers/promises';
import {started, startWorkbench} from '../tests/helpers/workbench.mjs';

const ITEMS = 1000;
const CHANGES = 200;
const THEMED = 3000;
const ROUNDS = 5;

// The largest element is an item. A client that asks for it also gets its siblings, and then hears of all their changes.
const LIST = `<!doctype html>${'<p title="0">0</p>'.repeat(ITEMS)}`;

const THEME = `<!doctype html><style>
  p { color: #111; background-color: #fff; transition: color .3s, background-color .3s }
  .dark p { color: #eee; background-color: #222 }
</style>${'<p>text</p>'.repeat(THEMED)}`;

/**
 * Runs in the page: counts up in each item. Few changes are drawn, as drawing takes long with any client.
 * @param {'textContent' | 'title'} property
 * @param {number} changes
 */
async function countUp(property, changes) {
  const items = [...document.querySelectorAll('p')];
  const end = Number(items[0][property]) + changes;
  for (let change = 1; change <= changes; change++) {
    for (const item of items) {
      item[property] = String(Number(item[property]) + 1);
    }
    if (change % 4 === 0) {
      await new Promise(requestAnimationFrame);
    }
  }
  return items.filter(item => item[property] === String(end)).length;
}

/** Runs in the page, until all transitions have ended. @param {number} transitions */
async function switchTheme(transitions) {
  let ended = 0;
  const count = () => ended++;
  addEventListener('transitionend', count);
  document.documentElement.classList.toggle('dark');
  for (const end = performance.now() + 60_000; ended < transitions && performance.now() < end; ) {
    await new Promise(resolve => setTimeout(resolve, 100));
  }
  removeEventListener('transitionend', count);
  return ended;
}

const LIST_TASKS = [
  {kind: 'texts', property: 'textContent'},
  {kind: 'attributes', property: 'title'},
].flatMap(({kind, property}) => {
  const task = {
    name: `new ${kind} for ${ITEMS} elements`,
    html: LIST,
    run: `(${countUp})('${property}', ${CHANGES})`,
    expected: ITEMS,
    atMost: 1.3,
    panel: 'console',
  };
  return [task, {...task, name: `${task.name} beside live metrics`, atMost: 1.5, panel: 'timeline'}];
});

/** `run` is evaluated in the page, and answers how much it has changed. */
const TASKS = [
  ...LIST_TASKS,
  {
    name: `a new theme with transitions of ${THEMED} elements`,
    html: THEME,
    run: `(${switchTheme})(${2 * THEMED})`,
    expected: 2 * THEMED,
    atMost: 1.7,
    panel: 'console',
  },
];

/**
 * How long the page's main thread has worked, in milliseconds, once neither it nor the inspector has more to do. Waiting
 * for a busy processor doesn't count.
 * @param {import('../frontend/testing/real/launch.mjs').RealPage} site
 * @param {import('playwright').Page} [inspector]
 */
async function workOf(site, inspector) {
  let last = Number.NEGATIVE_INFINITY;
  for (const end = performance.now() + 60_000; performance.now() < end; await delay(500)) {
    await inspector?.evaluate(() => new Promise(resolve => requestIdleCallback(resolve)));
    const {metrics} = await site.send('Performance.getMetrics');
    const work = 1000 * metrics.find((/** @type {{name: string}} */ {name}) => name === 'ThreadTime').value;
    if (work - last < 5) {
      return work;
    }
    last = work;
  }
  throw new Error('The page never rests');
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const workbench = await startWorkbench();
  /** What the inspector sends to enable the domains of a page. @type {Map<string, object>} */
  const enabling = new Map();

  /**
   * Opens the inspector, and notes with which commands it enables domains.
   * @param {string} address
   * @param {string} panel
   */
  async function inspect(address, panel) {
    const page = await workbench.browser.newPage({viewport: {width: 1280, height: 800}});
    page.on('websocket', socket =>
      socket.on('framesent', ({payload}) => {
        const {method, params} = JSON.parse(String(payload));
        if (method.endsWith('.enable')) {
          enabling.set(method, params);
        }
      }),
    );
    const query = new URLSearchParams({ws: address.replace('ws://', ''), panel});
    await page.goto(`http://${workbench.program.address}/rorezuvu/rorezuvu_app.html?${query}`);
    await started(page);
    if (panel === 'timeline') {
      await page.locator('#lcp .node-link').waitFor();
    }
    return page;
  }

  /** The work of a task in a new page. @param {typeof TASKS[number]} task @param {boolean} isInspected */
  async function measureTask({name, html, run, expected, panel}, isInspected) {
    const site = await workbench.openSite({'index.html': html});
    const runTask = async () => {
      const changed = await site.evaluate(run);
      if (changed !== expected) {
        throw new Error(`${name}: only ${changed} of ${expected} have changed`);
      }
    };
    await site.evaluate(`new Promise(resolve =>
      new PerformanceObserver(resolve).observe({type: 'largest-contentful-paint', buffered: true}))`);
    // Pages are slower, and less evenly so, until they have got their memory.
    await runTask();
    await site.send('Performance.enable');
    const inspector = isInspected ? await inspect(site.address, panel) : undefined;
    if (!inspector) {
      // Like the inspector, it does without the domains that a browser doesn't know.
      await Promise.allSettled([...enabling].map(([method, params]) => site.send(method, params)));
    }
    const before = await workOf(site, inspector);
    await runTask();
    const work = (await workOf(site, inspector)) - before;
    await workbench.closeAll();
    return work;
  }

  try {
    const figures = [];
    for (const task of TASKS) {
      // The least of each, because whatever else the machine does only adds to it.
      let inspected = Number.POSITIVE_INFINITY;
      let limit = Number.POSITIVE_INFINITY;
      for (let round = 0; round < ROUNDS; round++) {
        inspected = Math.min(inspected, await measureTask(task, true));
        limit = Math.min(limit, await measureTask(task, false));
      }
      figures.push({
        name: `${task.name}, inspected, to the same with a client that only enables the same domains`,
        ratio: inspected / limit,
        atMost: task.atMost,
        detail: `${inspected.toFixed(0)} ms against ${limit.toFixed(0)} ms`,
      });
    }
    return figures;
  } finally {
    await workbench.stop();
  }
}
