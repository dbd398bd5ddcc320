import {chromium} from 'playwright';
import {createServer} from 'vite';
import {findBrowser} from '../scripts/browser.mjs';
import {recordRealTrace} from './realTrace.mjs';

const EVENTS = 500_000;
const ROUNDS = 5;

/**
 * Runs in the page: the text of a real trace goes through JSON.parse, and then through all handlers.
 * @param {{root: string, count: number}} options
 */
async function measureInPage({root, count}) {
  const {Model} = await import(/* @vite-ignore */ `${root}models/trace/ModelImpl.ts`);
  const text = await (await fetch(`${root}trace-${count}`)).text();
  const start = performance.now();
  const events = JSON.parse(text);
  const parsed = performance.now();
  const model = Model.createWithAllHandlers();
  await model.parse(events);
  const end = performance.now();
  if (!model.parsedTrace().Renderer.allTraceEntries.length) {
    throw new Error('The trace has no entries.');
  }
  model.resetProcessor();
  return {json: parsed - start, handlers: end - parsed};
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  /** @type {Map<string, string>} */
  const texts = new Map();
  /** @type {import('vite').Plugin} */
  const serveTraces = {
    name: 'traces',
    configureServer({middlewares}) {
      middlewares.use(({url = ''}, response, next) => (texts.has(url) ? response.end(texts.get(url)) : next()));
    },
  };
  const server = await createServer({
    logLevel: 'error',
    plugins: [serveTraces],
    server: {port: 0, hmr: false, watch: null},
  });
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  try {
    await server.listen();
    const root = server.resolvedUrls?.local[0] ?? '';
    // The smaller trace is the first half of the larger one.
    const events = await recordRealTrace(browser, 2 * EVENTS);
    const counts = [EVENTS, 2 * EVENTS];
    events.sort((a, b) => a.ts - b.ts);
    const best = counts.map(count => {
      texts.set(`/trace-${count}`, JSON.stringify(events.slice(0, count)));
      return {json: Infinity, handlers: Infinity};
    });
    events.length = 0;
    for (let round = 0; round < ROUNDS; round++) {
      for (const [index, count] of counts.entries()) {
        // A page of its own each time: a user's first trace meets code that has not been optimised yet.
        const page = await browser.newPage();
        await page.goto(`${root}design_system_tokens.css`);
        const {json, handlers} = await page.evaluate(measureInPage, {root, count});
        best[index] = {json: Math.min(json, best[index].json), handlers: Math.min(handlers, best[index].handlers)};
        await page.close();
      }
    }
    const [single, double] = best;
    const detail = (/** @type {number} */ a, /** @type {number} */ b) =>
      `${a.toFixed(0)} ms against ${b.toFixed(0)} ms`;
    return [
      {
        name: `${EVENTS} trace events through all handlers to JSON.parse`,
        ratio: single.handlers / single.json,
        atMost: 4,
        detail: detail(single.handlers, single.json),
      },
      {
        name: 'twice as many trace events',
        ratio: double.handlers / single.handlers,
        atMost: 2.3,
        detail: detail(double.handlers, single.handlers),
      },
    ];
  } finally {
    await browser.close();
    await server.close();
  }
}
