/*
 * Compares the CPU time of showing kit buttons with that of plain ones, and the cost of an arrow
 * key in a large tree with that in a small one. measure serves the modules with Vite and sends
 * showButtons and showTree into one Chromium page, where they import the components by address.
 * Its time function reads a running total, so each cost is the difference of two readings, and the
 * least of many counts. showTree returns a function that stays in the page, and each call of it
 * presses one key.
 */
import {chromium} from 'playwright';
import {createServer} from 'vite';
import {findBrowser} from '../scripts/browser.mjs';

const COUNT = 1000;
const ROUNDS = 25;
const TREE_SIZES = [100, 5000];
const KEYS = 20;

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
  // The message arrives as a task of its own after the frame's callbacks, so that style, layout
  // and paint of the new buttons fall into the measured time.
  await new Promise(resolve =>
    requestAnimationFrame(() => {
      const {port1, port2} = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(null);
    }),
  );
}

/**
 * Shows a tree with so many expanded nodes, and returns what presses an arrow key.
 * @param {{module: string, size: number}} options
 */
async function showTree({module, size}) {
  const {TreeOutline} = await import(module);
  const child = (/** @type {number} */ index) => ({id: `text ${index}`, treeNodeData: index});
  const nodeAt = (/** @type {number} */ index) => ({
    ...{id: `node ${index}`, treeNodeData: index},
    children: async () => [child(index)],
  });
  const children = async () => Array.from({length: size}, (_, index) => nodeAt(index));
  const frame = () => new Promise(requestAnimationFrame);
  const tree = new TreeOutline();
  document.body.replaceChildren(tree);
  tree.data = {
    tree: [{id: 'root', treeNodeData: 'root', children}],
    defaultRenderer: (/** @type {{id: string}} */ {id}) => id,
  };
  await tree.expandRecursively(1);
  await tree.focusNodeId('node 0');
  // Gives the work that follows expanding and focusing time to end before a key is timed.
  for (let count = 0; count < 20; count++) {
    await frame();
  }
  // Each call moves the focus on from where the last one left it. The error keeps a tree that
  // ignores keys, and so costs next to nothing, from passing as a fast one.
  return async () => {
    const before = tree.shadowRoot.activeElement;
    before.dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowDown', bubbles: true}));
    await frame();
    await frame();
    if (tree.shadowRoot.activeElement === before) {
      throw new Error('The key did nothing');
    }
  };
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const server = await createServer({logLevel: 'error', server: {port: 0}, optimizeDeps: {noDiscovery: true}});
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  try {
    await server.listen();
    const page = await browser.newPage();
    const address = server.resolvedUrls?.local[0] ?? '';
    // A style sheet gives a page of the server's own origin without the app running in it.
    await page.goto(`${address}design_system_tokens.css`);
    const session = await page.context().newCDPSession(page);
    // CPU time of the page itself, which the load of the machine hardly affects.
    await session.send('Performance.enable', {timeDomain: 'threadTicks'});
    // TaskDuration comes in seconds and only grows: 0.25 becomes 250 ms.
    const time = async () => {
      const {metrics} = await session.send('Performance.getMetrics');
      return (metrics.find(({name}) => name === 'TaskDuration')?.value ?? 0) * 1000;
    };
    const best = {plain: Number.POSITIVE_INFINITY, kit: Number.POSITIVE_INFINITY};
    for (let round = 0; round < ROUNDS; round++) {
      for (const kind of /** @type {const} */ (['plain', 'kit'])) {
        // Removing the buttons of the previous turn stays out of the time.
        await page.evaluate(() => document.body.replaceChildren());
        const start = await time();
        await page.evaluate(showButtons, {module: `${address}ui/components/buttons/Button.ts`, kind, count: COUNT});
        best[kind] = Math.min(best[kind], (await time()) - start);
      }
    }
    const detail = `${best.kit.toFixed(1)} ms against ${best.plain.toFixed(1)} ms`;
    const name = `${COUNT} buttons with icons to as many plain ones`;

    const perKey = [];
    for (const size of TREE_SIZES) {
      const options = {module: `${address}ui/components/tree_outline/TreeOutline.ts`, size};
      // A function can't be sent back to Node, so only a handle to it is kept here.
      const press = await page.evaluateHandle(showTree, options);
      let least = Number.POSITIVE_INFINITY;
      for (let key = 0; key < KEYS; key++) {
        const start = await time();
        await press.evaluate(run => run());
        least = Math.min(least, (await time()) - start);
      }
      perKey.push(least);
    }
    // perKey keeps the order of TREE_SIZES, so the small tree comes first. With 50 times the nodes
    // a key may cost at most 10 times as much, which rules out a cost in full proportion to the
    // size.
    const [small = 0, large = 0] = perKey;
    return [
      {name, ratio: best.kit / best.plain, atMost: 5, detail},
      {
        name: `an arrow key in a tree of ${TREE_SIZES[1]} nodes to one in a tree of ${TREE_SIZES[0]}`,
        ratio: large / small,
        atMost: 10,
        detail: `${large.toFixed(1)} ms against ${small.toFixed(1)} ms`,
      },
    ];
  } finally {
    await browser.close();
    await server.close();
  }
}
