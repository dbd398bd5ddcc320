import {chromium} from 'playwright';
import {createServer} from 'vite';
import {findBrowser} from '../scripts/browser.mjs';

const COUNT = 1000;
const ROUNDS = 25;

/**
 * Makes buttons and waits for the frame that shows them.
 * @param {{module: string, kind: string, count: number}} options
 */
async function showButtons({module, kind, count}) {
  const {Button} = await import(module);
  const list = document.createElement('div');
  for (let i = 0; i < count; i++) {
    const button = kind === 'plain' ? document.createElement('button') : new Button();
    if (kind !== 'plain') {
      button.data = {variant: 'outlined', iconName: 'download'};
    }
    button.textContent = 'Save';
    list.append(button);
  }
  document.body.replaceChildren(list);
  await new Promise(resolve =>
    requestAnimationFrame(() => {
      const {port1, port2} = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(null);
    }),
  );
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const server = await createServer({logLevel: 'error', server: {port: 0}, optimizeDeps: {noDiscovery: true}});
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  try {
    await server.listen();
    const page = await browser.newPage();
    const address = server.resolvedUrls?.local[0] ?? '';
    await page.goto(`${address}design_system_tokens.css`);
    const session = await page.context().newCDPSession(page);
    // CPU time of the page itself, which the load of the machine hardly affects.
    await session.send('Performance.enable', {timeDomain: 'threadTicks'});
    const time = async () => {
      const {metrics} = await session.send('Performance.getMetrics');
      return (metrics.find(({name}) => name === 'TaskDuration')?.value ?? 0) * 1000;
    };
    const best = {plain: Number.POSITIVE_INFINITY, kit: Number.POSITIVE_INFINITY};
    for (let round = 0; round < ROUNDS; round++) {
      for (const kind of /** @type {const} */ (['plain', 'kit'])) {
        await page.evaluate(() => document.body.replaceChildren());
        const start = await time();
        await page.evaluate(showButtons, {module: `${address}ui/components/buttons/Button.ts`, kind, count: COUNT});
        best[kind] = Math.min(best[kind], (await time()) - start);
      }
    }
    const detail = `${best.kit.toFixed(1)} ms against ${best.plain.toFixed(1)} ms`;
    const name = `${COUNT} buttons with icons to as many plain ones`;
    return [{name, ratio: best.kit / best.plain, atMost: 5, detail}];
  } finally {
    await browser.close();
    await server.close();
  }
}
