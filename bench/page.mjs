import {chromium} from 'playwright';
import {createServer} from 'vite';
import {findBrowser} from '../scripts/browser.mjs';

/**
 * The bytes that are in use in the page, for its scripts and its documents.
 * @param {import('playwright').Page} page
 */
async function usedBytes(page) {
  const session = await page.context().newCDPSession(page);
  // What the first collection releases may hold further objects.
  for (let round = 0; round < 3; round++) {
    await session.send('HeapProfiler.collectGarbage');
  }
  const usage = /** @type {Record<string, number>} */ (await session.send('Runtime.getHeapUsage'));
  await session.detach();
  return usage.usedSize + usage.embedderHeapUsedSize + usage.backingStorageSize;
}

/**
 * Runs a function in a page of its own; it loads the frontend's modules from the address that it is given first.
 * There, `usedBytes` measures the page's memory.
 * @template Options, Result
 * @param {(options: {root: string} & Options) => Promise<Result>} work
 * @param {Options} options
 * @returns {Promise<Result>}
 */
export async function runInPage(work, options) {
  // Nothing reloads the page while it measures.
  const server = await createServer({logLevel: 'error', server: {port: 0, hmr: false, watch: null}});
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  try {
    await server.listen();
    const root = server.resolvedUrls?.local[0] ?? '';
    const run = async () => {
      const page = await browser.newPage();
      await page.exposeFunction('usedBytes', () => usedBytes(page));
      await page.goto(`${root}design_system_tokens.css`);
      return /** @type {Result} */ (await page.evaluate(/** @type {any} */ (work), {root, ...options}));
    };
    return await run().catch(error => {
      if (String(error).includes('dynamically imported module')) {
        // The server had to bundle packages that it met for the first time; what it had sent before is out of date.
        return run();
      }
      throw error;
    });
  } finally {
    await browser.close();
    await server.close();
  }
}
