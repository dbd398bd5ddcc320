/*
 * Selects text in a Console log far longer than the view and checks that the clipboard gets the
 * whole of it, not just the rows in the page. A table pairs ways of selecting with the text
 * expected; one shared body fills the log, selects, scrolls the selection away, copies and
 * compares. The last test selects by keyboard and looks at blank lines, tabs and the styled copy.
 * A row has a position only while it is rendered, so scrolling comes before measuring.
 */
import {setTimeout as delay} from 'node:timers/promises';
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/** So many rows that few of them are in the page at a time. */
const LOG = `for (let i = 0; i < 400; i++) console.log('entry ' + i, ...(i === 3 ? [{mood: 'happy'}] : []))`;
/**
 * Index 0 gives entry 5 and index 390 gives entry 395, so these 391 lines match a selection that
 * includes both ends.
 */
const ROWS = Array.from({length: 391}, (_, index) => `entry ${index + 5}`).join('\n');

async function scrollTo(page: Page, end: 'top' | 'bottom'): Promise<void> {
  // Wheel events go to what lies under the pointer, so it has to be over the list first.
  await page.mouse.move(600, 400);
  await page.mouse.wheel(0, end === 'top' ? -100_000 : 100_000);
  await page.getByText(end === 'top' ? 'entry 0' : 'entry 399', {exact: true}).waitFor();
  await delay(200);
}

const copiedText = async (page: Page) =>
  (await page.evaluate(() => navigator.clipboard.readText())).replaceAll(/VM\d+:1 /g, '');

async function edgeOf(page: Page, index: number): Promise<[x: number, y: number]> {
  // The box is null for a row that isn't rendered, hence the scrolling before each call. Entry 5
  // yields its left edge and other rows their right edge, so a selection between 5 and 395 covers
  // both rows whole in either direction.
  const {x, y, width, height} = (await page.getByText(`entry ${index}`, {exact: true}).boundingBox())!;
  return [index === 5 ? x : x + width, y + height / 2];
}

async function shiftClick(page: Page, index: number): Promise<void> {
  await page.keyboard.down('Shift');
  await page.mouse.click(...(await edgeOf(page, index)));
  await page.keyboard.up('Shift');
}

test.each<[how: string, select: (page: Page) => Promise<void>, text: string]>([
  [
    'with Shift, far below a click',
    async page => {
      await scrollTo(page, 'top');
      await page.mouse.click(...(await edgeOf(page, 5)));
      await scrollTo(page, 'bottom');
      await shiftClick(page, 395);
    },
    ROWS,
  ],
  [
    'with Shift, far above a click',
    async page => {
      // The shared body has just waited for entry 399, so the log is already at its end.
      await page.mouse.click(...(await edgeOf(page, 395)));
      await scrollTo(page, 'top');
      await shiftClick(page, 5);
    },
    ROWS,
  ],
  [
    'by dragging beyond the edge of the list',
    async page => {
      await scrollTo(page, 'top');
      const [x, y] = await edgeOf(page, 5);
      await page.mouse.move(x, y);
      await page.mouse.down();
      await page.mouse.move(x, 700, {steps: 5});
      // The pointer shifts on every turn, a pixel sideways and 20 further down, so each turn sends
      // a new move event while the button is held.
      for (let step = 1; !(await page.getByText('entry 399', {exact: true}).isVisible()); step++) {
        await page.mouse.move(x + (step % 2), 900 + step * 20);
        await delay(30);
      }
      await delay(300);
      await page.mouse.move(...(await edgeOf(page, 395)));
      await page.mouse.up();
    },
    ROWS,
  ],
  [
    'with a double-click in an object',
    async page => {
      await scrollTo(page, 'top');
      await page.getByText("'happy'").dblclick();
    },
    'happy',
  ],
  [
    'with a double-click on the first word of a message',
    async page => {
      await scrollTo(page, 'top');
      await page.getByText('entry 5', {exact: true}).dblclick({position: {x: 5, y: 5}});
    },
    'entry',
  ],
])(
  'what is selected in the Console %s is copied whole, also after it has left the view',
  async (_how, select, text) => {
    const site = await workbench.openSite({'index.html': ''});
    const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'console'});
    await page.getByRole('textbox', {name: 'Console prompt'}).waitFor();
    await site.evaluate(LOG);
    await page.getByText('entry 399', {exact: true}).waitFor();
    await select(page);
    await scrollTo(page, 'bottom');
    await page.mouse.wheel(0, -4000);
    await delay(200);
    await page.keyboard.press('Control+c');
    await expect.poll(() => copiedText(page)).toBe(text);
    expect(problems).toEqual([]);
  },
);

test('all that is selected is copied with its styles, and nothing invisible around it', async () => {
  const site = await workbench.openSite({'index.html': ''});
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'console'});
  await page.getByRole('textbox', {name: 'Console prompt'}).waitFor();
  await site.evaluate(`console.log('a table'); console.table([{tea: 1}])`);
  await page.getByText('a table', {exact: true}).click();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  await expect.poll(() => copiedText(page)).toBe('a table\n\n(index)\ntea\n0\t1\nArray(1)');

  await site.evaluate(LOG);
  const last = page.getByText('entry 399', {exact: true});
  await last.click();
  await page.keyboard.press('Control+a');
  await last.click({button: 'right'});
  await page.getByText('Copy visible styled selection').click();
  // The first number is left open, because it depends on how many rows are rendered.
  await expect.poll(() => copiedText(page)).toMatch(/^entry \d+\n(entry \d+\n)+entry 399$/);
});
