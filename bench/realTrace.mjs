/*
 * Records a trace of at least `count` events from a real page, by way of a CDP session.
 * `recordRealTrace` adds the `WORK` script to an empty page, learns from the browser which
 * categories to ask for, and records with more and more rounds until a single recording is large
 * enough. The browser stays with the caller; only the page is closed.
 */
import {fileURLToPath} from 'node:url';
import {runnerImport} from 'vite';

const ENGINE_CATEGORIES = ['v8.compile', 'v8.cpu_profiler', 'v8.inspector'].map(name => `disabled-by-default-${name}`);

/** Many short tasks, with calls, timers, timings, events and layouts. Each round gives some dozens of events. */
const WORK = `
  const fibonacci = n => (n < 2 ? n : fibonacci(n - 1) + fibonacci(n - 2));
  const channel = new MessageChannel();
  const nextTask = () => new Promise(resolve => { channel.port1.onmessage = resolve; channel.port2.postMessage(0); });
  document.body.addEventListener('ping', () => fibonacci(14));
  async function work(rounds) {
    for (let round = 0; round < rounds; round++) {
      await nextTask();
      setTimeout(() => document.body.dispatchEvent(new Event('ping')));
      if (round % 4 === 0) {
        const start = performance.now();
        document.body.textContent = round + ': ' + fibonacci(17);
        document.body.offsetHeight;
        performance.measure('update', {start});
      }
    }
  }`;

/**
 * Records a busy page until it has given at least `count` events.
 * @param {import('playwright').Browser} browser
 * @param {number} count
 */
export async function recordRealTrace(browser, count) {
  const file = fileURLToPath(new URL('../frontend/models/trace/types/RuntimeCategories.ts', import.meta.url));
  /** @type {{module: any}} */
  const {module: words} = await runnerImport(file);
  const page = await browser.newPage();
  // Answers every request of the page itself, so no server is needed at the address below; it must
  // be set before the page goes there.
  await page.route('**', route => route.fulfill({contentType: 'text/html', body: '<body>'}));
  await page.goto('http://127.0.0.1/');
  await page.addScriptTag({content: WORK});
  const session = await page.context().newCDPSession(page);
  let word = null;
  while (!word) {
    word = words.wordOfOfferedCategories((await session.send('Tracing.getCategories')).categories);
  }
  // `join()` puts commas between the names, at which the result is split again.
  const categories = words.inRuntimeWords([...words.BASIC_CATEGORIES, ...ENGINE_CATEGORIES].join(), word).split(',');
  // Each try starts with no events: for 100,000 events it makes 4000 rounds, then 6000, then 9000.
  for (let rounds = count / 25; ; rounds *= 1.5) {
    /** @type {Array<Array<Record<string, any>>>} */
    const batches = [];
    const collect = (/** @type {{value: Array<Record<string, any>>}} */ {value}) => batches.push(value);
    session.on('Tracing.dataCollected', collect);
    const traceConfig = {
      includedCategories: categories.slice(1),
      excludedCategories: ['*'],
      traceBufferSizeInKb: 800_000,
    };
    await session.send('Tracing.start', {transferMode: 'ReportEvents', traceConfig});
    await page.evaluate(`work(${rounds})`);
    // The listener is in place before the end is asked for, and `collect` stays until completion,
    // as events still arrive in between.
    await Promise.all([
      new Promise(resolve => session.once('Tracing.tracingComplete', resolve)),
      session.send('Tracing.end'),
    ]);
    session.off('Tracing.dataCollected', collect);
    const events = batches.flat();
    if (events.length >= count) {
      await page.close();
      return events;
    }
  }
}
