/*
 * Compares what the Performance panel says about a page with what is known of that page. The site
 * `slow` is visited through `visit` and clicked through `clickBuy`, both over the protocol, and
 * `observed` reads the browser's own performance entries. One test records a mended and a faulty
 * page and goes through the insight cards; the other checks the live metrics against `observed`,
 * then field data from a small local server with fixed figures. Visits have to settle and clicks
 * have to be measured before their results are read.
 */
import {once} from 'node:events';
import {createServer} from 'node:http';
import type {AddressInfo} from 'node:net';
import {json} from 'node:stream/consumers';
import {expect, onTestFinished, test} from 'vitest';
import {button, OPTIONS as PANEL, record} from './helpers/performancePanel.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

type Site = Awaited<ReturnType<typeof workbench.openSite>>;

const OPTIONS = {...PANEL, experiments: ['timeline-experimental-insights', 'timeline-compiled-sources']};

async function visit(site: Site, path: string): Promise<void> {
  await site.send('Page.navigate', {url: site.origin + path});
  // While the document is being replaced, `evaluate` may fail; that counts as not there yet and is
  // tried again.
  await expect.poll(() => site.evaluate("'settled' in window").catch(() => false)).toBe(true);
  // Two animation frames after `settled` let the last change reach the screen, so that its paint
  // belongs to the visit.
  await site.evaluate(
    'settled.then(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))',
  );
}

async function clickBuy(site: Site): Promise<void> {
  // Press and release at one point make a click. Sent over the protocol, it counts as user input,
  // which a scripted `click()` would not, and so it yields an interaction to measure. The point
  // has to lie on the page's button.
  for (const type of ['mousePressed', 'mouseReleased']) {
    await site.send('Input.dispatchMouseEvent', {type, x: 20, y: 18, button: 'left', clickCount: 1});
  }
}

/** The entries of a type, as the page's own observer reports it. */
const observed = (site: Site, type: string) =>
  site.evaluate(`new Promise(done => new PerformanceObserver(list => done(list.getEntries().map(entry => entry.toJSON())))
    .observe({type: '${type}', buffered: true}))`);

test('each card names the culprit on a faulty page and marks it in the charts; the mended page passes', async () => {
  const site = await workbench.openSite('slow');
  const {page, problems} = await workbench.open('rorezuvu_app', site, OPTIONS);
  await record(page, async () => {
    await visit(site, '/mended');
    await visit(site, '/faulty');
    await clickBuy(site);
    // The result isn't needed. The promise settles once an event entry has been delivered, so the
    // recording doesn't end before the click is measured.
    await observed(site, 'event');
  });
  if (!(await page.getByRole('tab', {name: 'Insights'}).isVisible())) {
    await button(page, 'Show sidebar').click();
  }

  // Finds a page's set by the end of its title. The visit to `/faulty` is looked up as `/shop`
  // further down.
  const setOf = (path: string) =>
    page.locator('details.insight-set').filter({has: page.locator(`summary[title$="${path}"]`)});
  // For each insight, a text that its open card must contain and the type of overlay that it must
  // draw: `cache` has to mention `blocking.css` and bring up `.overlay-type-ENTRY_OUTLINE`.
  const culprits = {
    'render-blocking-requests': ['blocking.js', 'ENTRY_OUTLINE'],
    'long-critical-network-tree': ['late.woff2', 'ENTRY_OUTLINE'],
    'lcp-by-phase': ['Resource load delay', 'TIMESPAN_BREAKDOWN'],
    'lcp-discovery': ['hero.png', 'CANDY_STRIPED_TIME_RANGE'],
    'image-delivery': ['hero.png', 'ENTRY_OUTLINE'],
    'font-display': [/Late|late.woff2/, 'ENTRY_OUTLINE'],
    'cls-culprits': ['Unsized Images', 'TIMESPAN_BREAKDOWN'],
    'forced-reflow': ['measureList', 'ENTRY_OUTLINE'],
    'document-latency': ['No compression applied', 'CANDY_STRIPED_TIME_RANGE'],
    cache: ['blocking.css', 'ENTRY_OUTLINE'],
    'dom-size': ['6000', 'ENTRY_OUTLINE'],
    'duplicated-javascript': ['node_modules/teapot', 'ENTRY_OUTLINE'],
    'legacy-javascript': ['Object.entries', 'ENTRY_OUTLINE'],
    'modern-http': ['http/1.1', 'ENTRY_OUTLINE'],
    inp: ['Processing duration', 'TIMESPAN_BREAKDOWN'],
  } as const;
  const passed = await setOf('/mended')
    .locator('.passed-insights [data-insight-name]')
    .evaluateAll(cards => cards.map(card => card.dataset.insightName));
  // The phases of LCP are no fault, and a busy machine can make any server slow.
  const faults = Object.keys(culprits).filter(name => name !== 'lcp-by-phase' && name !== 'document-latency');
  // Of the 15 names, 13 remain after the filter and must be among the passed cards; further passed
  // cards do no harm.
  expect(passed).toEqual(expect.arrayContaining(faults));

  await setOf('/shop').locator('summary').first().click();
  for (const [name, [text, overlay]] of Object.entries(culprits)) {
    const card = setOf('/shop').locator(`[data-insight-name="${name}"]`);
    await card.locator('header').click();
    await expect
      .poll(() => card.locator('.insight-content').evaluate(content => content.deepTextContent()))
      .toMatch(text);
    await page.locator(`.overlay-type-${overlay}`).first().waitFor({state: 'attached'});
    await card.locator('header').click();
    // Many insights share an overlay type, so the old overlay has to be gone before the next card
    // opens, or it would be mistaken for the new one.
    await expect.poll(() => page.locator(`.overlay-type-${overlay}`).count()).toBe(0);
  }

  const blocking = setOf('/shop').locator('[data-insight-name="render-blocking-requests"]');
  expect(await blocking.locator('.insight-savings').textContent()).toMatch(/Saves about [1-9]/);
  await blocking.locator('header').click();
  await blocking.getByRole('button', {name: 'blocking.css'}).click();
  await page.locator('.insight-chip', {hasText: 'cache lifetimes'}).click();
  await setOf('/shop').getByText('Cache TTL').waitFor();
  expect(problems).toEqual([]);
}, 120_000);

test('the live view shows what the page itself observes, and field data once a service is named', async () => {
  const queries: unknown[] = [];
  const service = createServer(async (request, response) => {
    const {url, origin} = (queries[queries.length] = await json(request)) as {url?: string; origin?: string};
    const metrics = {
      largest_contentful_paint: {percentiles: {p75: 9870}},
      cumulative_layout_shift: {percentiles: {p75: '0.05'}},
    };
    // The workbench comes from another origin, so the browser lets it read the answer only with
    // this header.
    response
      .writeHead(200, {'access-control-allow-origin': '*'})
      .end(JSON.stringify({record: {key: {url, origin}, metrics}}));
  });
  // Port 0 asks the system for a free port, which is known once the server listens.
  await once(service.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void service.close());

  const site = await workbench.openSite('slow');
  const {page, problems} = await workbench.open('rorezuvu_app', site, OPTIONS);
  // Returns a function, so that `expect.poll` can read the value again and again. `parseFloat`
  // stops at the unit: `2.31 s` gives 2.31.
  const shown =
    (metric: string, source = 'local') =>
    async () =>
      Number.parseFloat(await page.locator(`#${metric} #${source}-value`).innerText());
  await expect.poll(shown('lcp')).toBeGreaterThan(0);
  await visit(site, '/faulty');
  const shifts: Array<{value: number}> = await observed(site, 'layout-shift');
  await clickBuy(site);
  const events: Array<{duration: number; interactionId: number}> = await observed(site, 'event');
  // The browser reports a new entry whenever a larger element is painted, so the last one is the
  // valid one.
  const paint = (await observed(site, 'largest-contentful-paint')).at(-1);
  await expect.poll(shown('lcp')).toBeCloseTo(paint.startTime / 1000, 1);
  await expect.poll(shown('cls')).toBeCloseTo(
    shifts.reduce((sum, {value}) => sum + value, 0),
    1,
  );
  // Events that belong to no interaction have the id 0 and are filtered out; of the rest, the
  // longest counts.
  await expect
    .poll(shown('inp'))
    .toBe(Math.max(...events.filter(event => event.interactionId).map(event => event.duration)));
  await page.locator('#lcp .extra-info').getByText('img').waitFor();
  await page.getByTitle('Go to worst layout shift cluster.').click();
  await page.getByText('Layout shift score:').first().waitFor();
  await page.getByTitle('Go to the INP interaction.').click();
  await page
    .locator('.log li', {has: page.locator('.chip')})
    .getByText('#buy')
    .waitFor();

  await button(page, 'Set up').click();
  await page.getByLabel('Address of the service').fill(`http://127.0.0.1:${(service.address() as AddressInfo).port}`);
  await page.getByText('Advanced', {exact: true}).click();
  await button(page, 'New').click();
  await page.getByPlaceholder('Production origin').fill('https://shop.example/some/path');
  await button(page, 'Add').click();
  // Filling in the dialog must not send anything; the service is first asked after OK.
  expect(queries).toEqual([]);
  await button(page, 'OK').click();
  // The service's 9870 milliseconds are shown as 9.87 seconds.
  await expect.poll(shown('lcp', 'field')).toBe(9.87);
  // Of the entered address just the origin is used: `/some/path` is dropped, and the inspected
  // page's own path, `/shop`, takes its place.
  expect(queries).toContainEqual({url: 'https://shop.example/shop', metrics: expect.any(Array), formFactor: 'PHONE'});
  await page.getByText('Field data is configured for a different URL').waitFor();

  await page.locator('#cpu-throttling').click();
  await page.getByText('6× slowdown').locator('visible=true').first().click();
  await page.getByText('CPU: 6× slowdown').waitFor();
  await button(page, 'Clear the current log').click();
  await page.getByTitle('Go to the INP interaction.').waitFor({state: 'detached'});
  expect(problems).toEqual([]);
}, 120_000);
