import type {Page} from 'playwright';

// What the tests of the Performance panel do as a user would.

export const OPTIONS = {
  panel: 'timeline',
  settings: {'timeline.user-had-shortcuts-dialog-opened-once': true},
  context: {viewport: {width: 1400, height: 1100}},
};

export const button = (page: Page, name: string) => page.getByRole('button', {name, exact: true}).first();

/** Completes when the trace that `action` leads to has been drawn. */
export async function untilDrawn(page: Page, action: () => Promise<unknown>): Promise<void> {
  await page.evaluate("window.drawn = new Promise(done => addEventListener('traceload', () => done())), 0");
  await action();
  await page.evaluate('drawn');
}

export const load = (page: Page, buffer: Buffer) =>
  untilDrawn(page, () =>
    page.locator('.panel.timeline input[type=file]').setInputFiles({name: 'a.json', mimeType: 'text/plain', buffer}),
  );

export async function record(page: Page, work: () => Promise<unknown>): Promise<void> {
  await button(page, 'Record').click();
  await page.getByText('Profiling…').waitFor();
  await work();
  await untilDrawn(page, () => page.locator('.timeline-status-dialog').getByRole('button', {name: 'Stop'}).click());
}

/** Selects the first entry that the search finds, and gives a point on it. */
export async function find(page: Page, text: string): Promise<[x: number, y: number]> {
  await page.keyboard.press('Control+f');
  // The action is loaded with its first use.
  await page.locator('#search-input-field:focus').waitFor();
  await page.keyboard.insertText(text);
  await page.keyboard.press('Enter');
  await page.locator('.overlay-type-ENTRY_SELECTED').waitFor();
  await page.keyboard.press('Escape');
  await page.evaluate('new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))');
  const {x, y, width, height} = (await page.locator('.overlay-type-ENTRY_SELECTED').boundingBox())!;
  return [x + width / 2, y + height / 2];
}
