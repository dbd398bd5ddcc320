/*
 * Runs page audits through the interface and checks the reports they produce. openAudits opens a
 * site with the audit view and hands out the start button, and scoresOf waits for a report and
 * turns its gauges into numbers that the tests compare. The tests cover three modes on a faulty
 * and a mended page, a cancelled run, and printing, saving and reloading a report. A report stays
 * on screen until it is cleared, so a test has to clear it before it reads the next one.
 */
import {readFile} from 'node:fs/promises';
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * Leaves the view open but starts nothing, so that a caller can note the state of the page first.
 */
async function openAudits(path: string, settings: Record<string, unknown> = {}) {
  const site = await workbench.openSite('audits', {path});
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {settings});
  await showView('duzovirari');
  const start = page.locator('.duzovirari-start-button-container').getByRole('button');
  return {site, page, problems, showView, start};
}

const report = (page: Page) => page.locator('.lh-container');

/**
 * Splits each label at the colon and takes its first run of digits, so a label such as SEO: 100
 * gives the entry SEO with 100. A label without digits gives NaN, which fails any greater-than
 * comparison. The long timeout covers the audit itself, since callers come here straight after
 * starting it.
 */
async function scoresOf(page: Page): Promise<Record<string, number>> {
  await report(page).waitFor({timeout: 90_000});
  const labels = await report(page)
    .locator('.lh-score .lh-gauge')
    .evaluateAll(gauges => gauges.map(gauge => gauge.ariaLabel ?? ''));
  return Object.fromEntries(labels.map(label => [label.split(':')[0], Number(/\d+/.exec(label)?.[0])]));
}

/**
 * For each mode, the id of an audit and a text that its details must contain. The ids double as
 * element ids in the report.
 */
const FAULTS = {
  navigation: {
    'total-blocking-time': 'How long tasks kept',
    'render-blocking-insight': 'busy.js',
    'color-contrast': '#pale',
    'errors-in-console': 'The cart is broken',
    'image-aspect-ratio': '#squeezed',
    'is-crawlable': 'noindex',
    'link-text': '#vague',
  },
  timespan: {
    'total-blocking-time': 'How long tasks kept',
    'errors-in-console': 'The click was lost',
  },
  snapshot: {
    'dom-size': '#rows',
    'color-contrast': '#pale',
    'image-aspect-ratio': '#squeezed',
    'crawlable-anchors': '#scripted',
  },
};

test.each(['navigation', 'timespan', 'snapshot'] as const)(
  'in %s mode a page hears of its faults, and scores lower than when it is mended',
  async mode => {
    const {site, page, problems, start} = await openAudits('/', {'duzovirari.mode': mode});
    const audit = async () => {
      await start.click();
      // A timespan lasts until it is ended by hand, so the click that it should record has to fall
      // between its start and its end.
      if (mode === 'timespan') {
        await page.getByText('Interact with the page.').waitFor();
        await site.evaluate('document.body.click()');
        await page.getByRole('button', {name: 'End timespan'}).click();
      }
      return await scoresOf(page);
    };
    const scores = await audit();
    for (const [id, text] of Object.entries(FAULTS[mode])) {
      // The selector accepts a failed or a mediocre audit. One that passed would not match, and
      // the click below would time out.
      const entry = page.locator(`.lh-audit--fail#${id}, .lh-audit--average#${id}`);
      await entry.locator('summary').click();
      await entry.getByText(text).first().waitFor();
    }
    // What had happened before is no part of a timespan.
    expect(await page.getByText('The cart is broken').count()).toBe(mode === 'timespan' ? 0 : 1);

    // Without this, the second scoresOf could find the old report and return its scores.
    await page.getByRole('button', {name: 'Clear all'}).click();
    await site.evaluate('location.href = "/mended.html"');
    // Assigning location returns before the new page is there. The title shows that the audit will
    // start on the mended page.
    await expect.poll(() => site.evaluate('document.title')).toBe('Pictures');
    const mended = await audit();
    // Compares the order of the categories as well. A timespan has neither Accessibility nor SEO.
    expect(Object.keys(mended)).toEqual(
      mode === 'timespan'
        ? ['Performance', 'Best practices']
        : ['Performance', 'Accessibility', 'Best practices', 'SEO'],
    );
    for (const [category, score] of Object.entries(mended)) {
      // A soft expectation lets the loop go on, so one run names each category that did not
      // improve.
      expect.soft(score, category).toBeGreaterThan(scores[category]);
    }
    expect(problems).toEqual([]);
  },
);

test('after a cancelled audit the debugger works, and so does the form', async () => {
  const {site, page, problems, showView, start} = await openAudits('/mended.html');
  // Kept to show that the cancelled run restores the width of the page. Below, path and width are
  // joined into one string, so that both must be right at the same moment.
  const size = await site.evaluate('innerWidth');
  await start.click();
  // Cancelling waits for this text so that the run is interrupted in the middle of a page load and
  // not before it has begun.
  await page.getByText('is loading the page').waitFor();
  await page.getByRole('button', {name: 'Cancel'}).click();
  await page.locator('.duzovirari-view').waitFor({state: 'detached'});
  await expect.poll(() => site.evaluate('location.pathname + innerWidth')).toBe(`/mended.html${size}`);

  await showView('sources');
  // The timer lets the evaluation return although the page then pauses. hasRun is set after the
  // debugger statement, so it turns true only once F8 has resumed the page.
  await site.evaluate('setTimeout(() => { debugger; globalThis.hasRun = true; })');
  await page.locator('.paused-status').waitFor();
  await page.keyboard.press('F8');
  await expect.poll(() => site.evaluate('globalThis.hasRun')).toBe(true);

  await showView('duzovirari');
  await page.getByRole('radio', {name: 'Snapshot'}).check();
  await start.click();
  expect((await scoresOf(page))['SEO']).toBe(100);
  expect(problems).toEqual([]);
});

test('a report is printed, saved as JSON and HTML, either is loaded again, and its trace opens', async () => {
  const {page, problems, start} = await openAudits('/', {
    'timeline.user-had-shortcuts-dialog-opened-once': true,
  });
  await start.click();
  const scores = await scoresOf(page);

  // Without a screen, printing ends at once and would close the window.
  await page.context().addInitScript('if (opener) { print = close = () => {}; }');
  // Waiting starts before the click, so a window that opens at once is not missed.
  const opened = page.waitForEvent('popup');
  await page.getByRole('button', {name: 'Print'}).click();
  const paper = await opened;
  expect(await scoresOf(paper)).toEqual(scores);
  const sizeOf = (selector: string) =>
    paper
      .locator(selector)
      .first()
      .evaluate(element => getComputedStyle(element).fontSize);
  // In quirks mode tables do not inherit the font size, so differing sizes here would be a sign
  // that the printed page is laid out that way.
  expect(await sizeOf('td')).toBe(await sizeOf('.lh-audit'));
  await page.getByText('Please close it to continue.').waitFor({state: 'hidden'});

  const files: string[] = [];
  for (const format of ['JSON', 'HTML']) {
    const download = page.waitForEvent('download');
    await page.getByRole('button', {name: `Save as ${format}`}).click();
    const file = await download;
    // The name consists of host, port, eight digits, a T, six digits and the format in lower case.
    expect(file.suggestedFilename()).toMatch(
      new RegExp(`^127\\.0\\.0\\.1_\\d+-\\d{8}T\\d{6}\\.${format.toLowerCase()}$`),
    );
    files.push(await readFile(await file.path(), 'utf8'));
  }
  await page.getByRole('button', {name: 'View trace'}).click();
  await page.locator('.timeline-flamechart').waitFor();
  await page.getByRole('tab', {name: 'Duzovirari'}).click();

  // A file cannot be dragged in with the mouse from here, so the events are made inside the page.
  // The last child is looked up after the dragover, and the drop goes to whatever element is last
  // by then.
  const drop = (text: string) =>
    page.locator('.panel.duzovirari').evaluate((panel, text) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File([text], 'report'));
      panel.dispatchEvent(new DragEvent('dragover', {dataTransfer}));
      panel.lastElementChild!.dispatchEvent(new DragEvent('drop', {dataTransfer}));
    }, text);
  // Valid JSON that is no report has to be refused with a message, and not merely text that fails
  // to parse.
  await drop('{}');
  await page.getByText('It is not a saved report.').waitFor();
  await page.getByRole('button', {name: 'OK'}).click();
  for (const text of files) {
    // Clearing first, and waiting until the report is gone, proves that the scores below come from
    // the dropped file.
    await page.getByRole('button', {name: 'Clear all'}).click();
    await report(page).waitFor({state: 'detached'});
    await drop(text);
    expect(await scoresOf(page)).toEqual(scores);
    // A report loaded from a file offers no trace, unlike the one that was just recorded.
    expect(await page.getByRole('button', {name: 'View trace'}).count()).toBe(0);
  }
  expect(problems).toEqual([]);
});
