/*
 * Records real pages in the Performance panel and checks what its detail tabs say about the
 * recording. A test sets its capture options, has `record` run an action in the site, then selects
 * an event through `find` or `pickInLog` and reads it through `row` and `tab`. The panel's current
 * selection is the state that links these steps: `row` reads whatever is selected at that moment,
 * so selecting has to come first. The last test stays in the Network panel and looks at the film
 * strip of a reload.
 */
import {readFile} from 'node:fs/promises';
import type {Page} from 'playwright';
import {expect, test, vi} from 'vitest';
import {button, find, load, OPTIONS, record} from './helpers/performancePanel.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();
// Each test records a real page first.
vi.setConfig({testTimeout: 180_000});

/** The rows of the selected event's summary, by their titles. */
const row = (page: Page, title: string) =>
  page.locator(`.timeline-details-view-row[data-row-title="${title}"]`).first();
/**
 * Limited to the details pane and to the exact name, so that tabs elsewhere in the workbench don't
 * match. It takes the page as a parameter because the popup of the enhanced trace is read with it
 * too.
 */
const tab = (page: Page, name: string) => page.locator('.timeline-details-split').getByRole('tab', {name, exact: true});

/** Selects the first event of the event log that has this title. */
async function pickInLog(page: Page, title: string): Promise<void> {
  // The filter box belongs to this tab, so the tab is opened first. The filter narrows the log by
  // text, which may leave longer titles that contain the wanted one; the exact match below passes
  // over those.
  await tab(page, 'Event log').click();
  await page.locator('.timeline-tree-view .toolbar-input').getByRole('textbox').fill(title);
  await page.locator('.activity-name').getByText(title, {exact: true}).first().click();
}

test('the slow function leads Bottom-up and links to its source, and each kind of event has its own details', async () => {
  const site = await workbench.openSite('busy');
  const settings = {...OPTIONS.settings, 'timeline-show-memory': true};
  const {page, problems} = await workbench.open('rorezuvu_app', site, {...OPTIONS, settings});
  // The panel leaves out a quiet end, so the idle callback, which comes last, has to work.
  await record(page, () => site.evaluate('doEverything().then(() => spinFor(200))'));
  await page.locator('.category-row', {hasText: 'Scripting'}).waitFor();
  await page.locator('.timeline-memory-toolbar .range', {hasText: 'B'}).first().waitFor();

  await button(page, 'Capture settings').click();
  // The height that the chart leaves unused in its parent. It has to come down to 0 once the
  // settings pane takes its share, or the chart would not have adapted.
  const room = (chart: SVGElement | HTMLElement) => chart.parentElement!.clientHeight - chart.clientHeight;
  await expect.poll(() => page.locator('.flame-chart-canvas').first().evaluate(room)).toBe(0);
  await button(page, 'Capture settings').click();

  const party = page.locator('.third-party-table .site-column', {hasText: '1st party'});
  // At 700 pixels, the column with the names must still be wider than 150. The usual size is
  // restored afterwards for the steps that follow.
  await page.setViewportSize({width: 700, height: 1100});
  await expect.poll(() => party.evaluate(cell => cell.clientWidth)).toBeGreaterThan(150);
  await page.setViewportSize(OPTIONS.context.viewport);
  await page
    .locator('.third-party-table tr', {hasText: '1st party'})
    .getByRole('button', {name: 'View in Bottom-up'})
    .click();
  await page.locator('.data-grid tr.selected.expanded').waitFor();
  // The button above leaves the tree grouped. Without groups, the top rows are functions, which
  // the look at the first three rows further down depends on.
  await page.getByRole('combobox', {name: 'Group by'}).selectOption('None');

  // Pairs an event's title with the summary rows that it must have and a pattern for each value.
  // `Function`, for example, has to read like `name @ file.js:12`.
  for (const [title, expected] of [
    ['Timer fired', {'Timer ID': /\d$/, 'Initiated by': /Install timer/}],
    ['Function call', {Function: / @ .*\.js:\d+/}],
    ['Recalculate style', {'Elements affected': /\d$/}],
    ['Idle callback fired', {'Allotted time': /ms$/, 'Invoked by timeout': /true|false/}],
    ['Paint', {Dimensions: /\d+ × \d+/}],
  ] as const) {
    await pickInLog(page, title);
    for (const [name, value] of Object.entries(expected)) {
      // The title goes into the message, because a failed pattern alone would not tell which event
      // it was for.
      await expect.poll(() => row(page, name).textContent(), {message: title}).toMatch(value);
    }
  }

  await tab(page, 'Summary').click();
  await find(page, 'longNamedFunction');
  // The samples can tell of one call as several, of which the first are short.
  await page.keyboard.press('Control+f');
  await expect
    .poll(async () => {
      // Enter moves on to the next match until a duration has at least two digits before the
      // point: `9.87 ms` is passed over, `12.34 ms` ends the search.
      await page.keyboard.press('Enter');
      return await row(page, 'Duration').textContent();
    })
    .toMatch(/\d\d\.\d\d\sms/);
  await page.keyboard.press('Escape');
  await row(page, 'Source').waitFor();
  // The samples listed here are judged for the call that the search left selected.
  await tab(page, 'Bottom-up').click();
  const top = page.locator('.timeline-tree-view tr.data-grid-data-grid-node');
  await top.first().waitFor();
  // The clock that the function spins on may have samples of its own, and the caller those of calls that were inlined.
  expect((await top.locator('.activity-name').allTextContents()).slice(0, 3)).toContain('spinFor');
  await page.getByRole('button', {name: 'Show heaviest stack'}).click();
  await page.locator('.timeline-details-view tr', {hasText: 'longNamedFunction'}).waitFor();
  await top.filter({hasText: 'spinFor'}).first().getByRole('link').click();
  await page.locator('.cm-content', {hasText: 'function spinFor'}).waitFor();
  expect(problems).toEqual([]);
});

test('with paint instrumentation, a frame shows its layers, a paint its commands, and a range its selectors', async () => {
  const site = await workbench.openSite('busy');
  const {page, problems, runAction} = await workbench.open('rorezuvu_app', site, OPTIONS);
  // These options decide what gets recorded, so they have to be set before `record`.
  await button(page, 'Capture settings').click();
  await page.getByText('Enable advanced paint instrumentation').click();
  await page.getByText('Enable CSS selector stats').click();
  await record(page, async () => {
    await site.evaluate("rows.innerHTML = '<p class=row>a row</p>', rows.className = 'wide', nextFrame()");
    // Three marks with two frames after each give the middle one complete frames on both sides,
    // which the search for `change 2` relies on.
    await site.evaluate(`(async () => {
      for (const n of [1, 2, 3]) {
        performance.mark('change ' + n);
        button.textContent = n;
        await nextFrame();
        await nextFrame();
      }
    })()`);
  });

  // Nothing has been selected yet, so the statistics are those of the whole range, with the totals
  // row.
  await tab(page, 'Selector stats').click();
  await page.locator('.timeline-selector-stats .data-grid').getByText('(Totals for all selectors)').waitFor();

  // A trace doesn't know the frame that it begins in, nor the one that it ends in.
  await find(page, 'change 2');
  await runAction('timeline.jump-to-next-frame');
  await tab(page, 'Layers').click();
  await page.locator('.layer-details', {hasText: 'rootScroller'}).waitFor();

  // Not every paint has a picture: the search goes on to one that does.
  await page.keyboard.press('Control+f');
  await page.keyboard.insertText('Paint|');
  await expect
    .poll(async () => {
      // A paint whose picture comes late would else open the tab when the next one is selected already.
      const rows = page.locator('.timeline-details-view-row');
      // Marks the rows on display as old. After Enter, a row without the class must come from the
      // newly selected event, which tells fresh details from those of the one before.
      await rows.evaluateAll(shown => shown.forEach(each => void each.classList.add('former')));
      await page.keyboard.press('Enter');
      const described = rows.and(page.locator(':not(.former)')).or(tab(page, 'Paint profiler'));
      await described.first().waitFor({state: 'attached'});
      // Once the event is described, its picture gets one second to bring up the tab; if none
      // comes, `false` sends the poll to the next match.
      return await tab(page, 'Paint profiler')
        .waitFor({timeout: 1000})
        .then(
          () => true,
          () => false,
        );
    })
    .toBe(true);
  await tab(page, 'Paint profiler').click();
  await page.getByLabel('Command Log').getByText(/^draw/).first().waitFor();
  await page.locator('.paint-profiler-image-container img').waitFor();
  expect(problems).toEqual([]);
});

test('an enhanced trace opens in a window of its own, whose links lead to the saved sources', async () => {
  const compiled = 'function a() { for (let i = 0; i < 3e8; i++); }';
  // The map names the compiled function `a` as `sortItems` and carries the source's text itself,
  // as the site serves no `app.ts`. The directive's name is put together from pieces, so tools
  // that read this test don't take it for the test's own.
  const site = await workbench.openSite({
    'index.html': '<script src="/app.js"></script>',
    'app.js': `${compiled}\na();\n//# ${'sourceMappingURL'}=app.js.map`,
    'app.js.map': JSON.stringify({
      version: 3,
      sources: ['app.ts'],
      sourcesContent: ['function sortItems(): void {}'],
      names: ['sortItems'],
      mappings: 'AAAA,SAASA',
    }),
  });
  const experiments = ['timeline-enhanced-traces', 'timeline-compiled-sources'];
  const {page} = await workbench.open('rorezuvu_app', site, {...OPTIONS, experiments});
  // After the reload, the trace names the script twice.
  await record(page, async () => {
    // The old page answers for a while.
    await site.evaluate('globalThis.isOld = true; location.reload()');
    // `isOld` vanishes with the old window, so its absence tells the new document from the one
    // that still answers. `performance.now()` counts from the new navigation.
    const isLoaded = "!globalThis.isOld && document.readyState === 'complete' && performance.now() > 400";
    await expect.poll(() => site.evaluate(isLoaded)).toBe(true);
  });
  await button(page, 'Save profile…').click({button: 'right'});
  // The wait for the event and the click start together, so the download can't slip by between
  // them; the popup below is awaited in the same way.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByText('Enhanced performance traces').click(),
  ]);
  // The saved file is read back into the same panel, so what follows rests on what was written to
  // disk.
  await load(page, await readFile(await download.path()));

  const [popup] = await Promise.all([
    page.waitForEvent('popup'),
    button(page, 'Open in a window with the saved sources').click(),
  ]);
  const errors: string[] = [];
  popup.on('pageerror', error => errors.push(error.stack ?? error.message));
  popup.on('console', message => message.type() === 'error' && errors.push(message.text()));
  await tab(popup, 'Bottom-up').click();
  // The compiled script knows this function just as `a`, so a row with this name shows that the
  // saved source map was applied.
  await popup
    .locator('tr', {hasText: 'sortItems'})
    .first()
    .getByRole('link', {name: /app\.ts/})
    .click();
  await popup.locator('.cm-content', {hasText: 'function sortItems(): void'}).waitFor();
  await popup.getByRole('treeitem', {name: site.url}).waitFor();
  expect(errors).toEqual([]);
});

test('the Network panel records a film strip of a reload', async () => {
  const site = await workbench.openSite('busy');
  const settings = {'network-show-settings-toolbar': true};
  const {page, problems, runAction} = await workbench.open('rorezuvu_app', site, {panel: 'network', settings});
  await page.getByText('Screenshots', {exact: true}).click();
  // The hint shows that capturing is switched on; a reload before that could pass without
  // pictures.
  await page.getByText('to reload and capture filmstrip').waitFor();
  await runAction('inspector-main.reload');
  await page.locator('.network-film-strip img').first().waitFor();
  expect(problems).toEqual([]);
});
