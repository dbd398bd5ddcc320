/*
 * Measures how the heap profiler panel loads a large heap snapshot: the time against a bare
 * JSON.parse of the same text, the longest pause of the page against one frame, and on Linux the
 * memory against the size of the file. A child process first writes the snapshot into a temporary
 * folder, then measureLoad and measureParse take turns on that one file. The least times and the
 * highest memory of the rounds become the figures. The workbench is stopped and the folder removed
 * even if a round fails.
 */
import {execFileSync} from 'node:child_process';
import {mkdtempSync, readFileSync, rmSync, statSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {startWorkbench} from '../tests/helpers/workbench.mjs';

/** Makes a snapshot of about 200 MB. */
const ORDER_COUNT = 290_000;
const ROUNDS = 3;
/**
 * About 16.7 ms, so the limit of 6 frames allows a pause of 100 ms.
 */
const FRAME = 1000 / 60;

/** Instances, plain objects, arrays, strings and closures that refer to each other, as in an app's store. */
const PROGRAM = `
class Customer { orders = []; constructor(name) { this.name = name; } }
class Order { constructor(customer, items, previous) { Object.assign(this, {customer, items, previous}); } }
const [count, file] = process.argv.slice(1);
const customers = Array.from({length: count / 10}, (_, i) => new Customer('customer ' + i));
globalThis.orders = new Map();
for (let i = 0; i < count; i++) {
  const customer = customers[(i * 7919) % customers.length];
  const order = new Order(customer, [{sku: 'sku' + i, price: i + 0.5}], orders.get(i >> 1));
  order.cancel = () => orders.delete(i);
  customer.orders.push(order);
  orders.set(i, order);
}
require('node:v8').writeHeapSnapshot(file);`;

/** In bytes: what the processes hold now, or have held at most. Linux only. */
function memoryOf(/** @type {number[]} */ pids, /** @type {'VmRSS' | 'VmHWM'} */ field) {
  // The status file gives kB: "VmRSS: 2048 kB" becomes 2,097,152 bytes. A field that isn't there
  // gives NaN, and an empty list of processes gives 0.
  const read = (/** @type {number} */ pid) =>
    readFileSync(`/proc/${pid}/status`, 'utf8').match(`${field}:\\s*(\\d+)`)?.[1];
  return pids.reduce((sum, pid) => sum + 1024 * Number(read(pid)), 0);
}

/** @typedef {Awaited<ReturnType<typeof startWorkbench>>} Workbench */

async function measureParse(/** @type {Workbench} */ workbench, /** @type {string} */ file) {
  const page = await workbench.browser.newPage();
  await page.setContent('<input type="file">');
  await page.setInputFiles('input', file);
  // The text is read before the clock starts, so only parsing counts.
  const time = await page.evaluate(async () => {
    const text = (await document.querySelector('input')?.files?.[0].text()) ?? '';
    const begin = performance.now();
    JSON.parse(text);
    return performance.now() - begin;
  });
  await page.close();
  return time;
}

/** From choosing the file to the first row of its summary. Both workers live in the page's process. */
async function measureLoad(/** @type {Workbench} */ workbench, /** @type {string} */ file) {
  const {page} = await workbench.open('rn_keldra', '/cdp/welcome', {panel: 'heap-profiler'});
  await page.getByText('Select profiling type').waitFor();
  const session = await workbench.browser.newBrowserCDPSession();
  const {processInfo} = await session.send('SystemInfo.getProcessInfo');
  // On other systems the list stays empty, both memory readings are 0, and measure leaves out the
  // memory figure.
  const pids =
    process.platform === 'linux' ? processInfo.filter(({type}) => type === 'renderer').map(({id}) => id) : [];
  const before = memoryOf(pids, 'VmRSS');

  const input = page.locator('.profiles > input');
  // The promise is wrapped in an object because evaluateHandle would otherwise wait for it, and it
  // can settle only after the file is chosen below.
  const measured = await input.evaluateHandle(input => ({
    result: new Promise(resolve => {
      input.addEventListener('change', () => {
        const begin = performance.now();
        let last = begin;
        let pause = 0;
        // Ticks can't run while the main thread is busy, so the widest gap between two of them
        // shows the longest pause: a task of 300 ms makes a gap of at least 300 ms. The gap is
        // taken before the row is looked for, so the one that ends with the first row counts too.
        const timer = setInterval(() => {
          pause = Math.max(pause, performance.now() - last);
          last = performance.now();
          if (input.parentElement?.querySelector('.data-grid-data-grid-node')) {
            clearInterval(timer);
            resolve({time: last - begin, pause});
          }
        }, 4);
      });
    }),
  }));
  await input.setInputFiles(file);
  const {time, pause} = await measured.evaluate(({result}) => result);
  // VmHWM is the peak since the process began, so this is how far the peak lies above what was
  // held before loading: 550 MB after 150 MB gives 400 MB.
  const memory = memoryOf(pids, 'VmHWM') - before;
  await workbench.closeAll();
  return {time, pause, memory};
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const folder = mkdtempSync(join(tmpdir(), 'heap-bench-'));
  const file = join(folder, 'orders.heapsnapshot');
  const workbench = await startWorkbench();
  try {
    // With -e, argv has no script path, so the program's own arguments begin at index 1. The call
    // blocks until the program has ended, so statSync sees the whole file.
    execFileSync(process.execPath, ['--max-old-space-size=4096', '-e', PROGRAM, String(ORDER_COUNT), file]);
    const {size} = statSync(file);
    const parses = [];
    const loads = [];
    for (let round = 0; round < ROUNDS; round++) {
      loads.push(await measureLoad(workbench, file));
      parses.push(await measureParse(workbench, file));
    }
    const parse = Math.min(...parses);
    const time = Math.min(...loads.map(load => load.time));
    const pause = Math.min(...loads.map(load => load.pause));
    const memory = Math.max(...loads.map(load => load.memory));
    const megabytes = (/** @type {number} */ bytes) => `${Math.round(bytes / 1e6)} MB`;
    return [
      {
        name: `the summary of a heap snapshot of ${megabytes(size)} to parsing its text`,
        ratio: time / parse,
        atMost: 3,
        detail: `${Math.round(time)} ms against ${Math.round(parse)} ms`,
      },
      {
        name: 'the longest pause of the page meanwhile to a frame',
        ratio: pause / FRAME,
        atMost: 6,
        detail: `${Math.round(pause)} ms`,
      },
      ...(memory
        ? [
            {
              name: 'the most memory used meanwhile to the size of the file',
              ratio: memory / size,
              atMost: 2.15,
              detail: megabytes(memory),
            },
          ]
        : []),
    ];
  } finally {
    await workbench.stop();
    rmSync(folder, {recursive: true});
  }
}
