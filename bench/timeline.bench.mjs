/*
 * Compares the time from choosing a trace file to its drawn chart with a bare JSON.parse of the
 * same file, and checks how much heap stays in use after the trace is cleared. Each round opens a
 * fresh workbench page, loads and clears the trace, and then turns that page into a plain file
 * input for the parsing. The best times count, but the worst share of memory.
 */
import {mkdtemp, rm, writeFile} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {startWorkbench} from '../tests/helpers/workbench.mjs';
import {recordRealTrace} from './realTrace.mjs';

const BYTES = 100_000_000;
const EVENTS = 500_000;
const ROUNDS = 3;

/** The text of a real trace, cut to the size. */
async function traceText(/** @type {import('playwright').Browser} */ browser) {
  const events = (await recordRealTrace(browser, EVENTS)).sort((a, b) => a.ts - b.ts);
  let length = 0;
  // The length grows even by lines that are refused, so after the first refusal no shorter line
  // slips in, and the result is an unbroken beginning of the sorted trace. The 2 stands for the
  // comma and the line break.
  const lines = events.map(event => JSON.stringify(event)).filter(line => (length += line.length + 2) <= BYTES);
  return `{"traceEvents": [\n${lines.join(',\n')}\n]}`;
}

/** Runs in the page. */
async function timeOfParsing(/** @type {HTMLInputElement} */ input) {
  // The file is read before the clock starts, so only the parsing is timed. Without a file, the
  // empty text makes JSON.parse throw.
  const text = (await input.files?.[0].text()) ?? '';
  const start = performance.now();
  JSON.parse(text);
  return performance.now() - start;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const workbench = await startWorkbench();
  const folder = await mkdtemp(join(tmpdir(), 'trace-'));
  try {
    const file = join(folder, 'trace.json');
    const text = await traceText(workbench.browser);
    await writeFile(file, text);
    let [parsing, loading, keptShare] = [Infinity, Infinity, 0];
    for (let round = 0; round < ROUNDS; round++) {
      const settings = {'timeline.user-had-shortcuts-dialog-opened-once': true};
      const {page} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'), {
        panel: 'timeline',
        settings,
      });
      const session = await page.context().newCDPSession(page);
      const heap = async () => {
        // Without this, garbage that merely hasn't been collected yet would count as kept memory.
        await session.send('HeapProfiler.collectGarbage');
        return (await session.send('Runtime.getHeapUsage')).usedSize;
      };
      const selector = page.locator('.panel.timeline input[type=file]');
      // Waits for presence only, since by default Playwright would wait until the input is
      // visible.
      await selector.waitFor({state: 'attached'});
      const before = await heap();
      // The listener has to exist before the file is chosen, or the event could be missed. The
      // expression ends in 0 because evaluate would otherwise wait for the promise, which can't
      // resolve yet.
      await page.evaluate(
        "window.drawn = new Promise(done => addEventListener('traceload', e => done(e.duration))), 0",
      );
      await selector.setInputFiles(file);
      loading = Math.min(loading, await page.evaluate('drawn'));
      const loaded = await heap();
      await page.getByRole('button', {name: 'Clear', exact: true}).first().click();
      // For example, 50 MB before, 450 MB loaded and 60 MB after clearing give 10 / 400, a share
      // of 0.025.
      keptShare = Math.max(keptShare, ((await heap()) - before) / (loaded - before));

      await page.setContent('<input type="file">');
      await page.locator('input').setInputFiles(file);
      parsing = Math.min(parsing, await page.locator('input').evaluate(timeOfParsing));
      await workbench.closeAll();
    }
    return [
      {
        name: `a trace of ${Math.round(text.length / 1e6)} MB from its file to the drawn chart, to JSON.parse`,
        ratio: loading / parsing,
        atMost: 4.5,
        detail: `${loading.toFixed(0)} ms against ${parsing.toFixed(0)} ms`,
      },
      {name: 'share of its memory that stays after "Clear"', ratio: keptShare, atMost: 0.05},
    ];
  } finally {
    await workbench.stop();
    await rm(folder, {recursive: true});
  }
}
