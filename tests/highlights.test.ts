/*
 * Proves with screenshots of the inspected page that pointing at something in the Console draws a
 * highlight there, and that leaving takes it away. One picture, taken before anything is pointed
 * at, is the measure for all four rounds, so a round must leave the inspected page looking as it
 * found it.
 */
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test('the Console highlights the node or frame that it points at, and only meanwhile', async () => {
  const site = await workbench.openSite({
    'index.html': '<p id="a">Text</p><iframe name="inner" srcdoc="<script></script>"></iframe>',
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'console'});
  const picture = async () => JSON.stringify(await site.send('Page.captureScreenshot'));
  await page.locator('#console-prompt .cm-content').click();
  const plain = await picture();
  // Polls because the input goes to one page and the drawing happens in another, some time later.
  // The second poll also keeps a leftover highlight from counting as the next round's.
  const highlights = async (point: () => Promise<unknown>, leave: () => Promise<unknown>) => {
    await point();
    await expect.poll(async () => (await picture()) !== plain).toBe(true);
    await leave();
    await expect.poll(async () => (await picture()) === plain).toBe(true);
  };
  const moveAway = () => page.mouse.move(600, 600);

  // The prompt ends as `window.a .id`, which yields the string "a" and no longer the element.
  await highlights(
    () => page.keyboard.insertText('window.a '),
    () => page.keyboard.insertText('.id'),
  );

  await site.evaluate('console.log({held: a})');
  await page.locator('.console-message-text').getByText('held').click();
  await highlights(() => page.getByRole('treeitem').locator('.object-value-node').last().hover(), moveAway);

  await page.getByRole('button', {name: 'Create live expression'}).click();
  await page.keyboard.insertText('window.a');
  await page.keyboard.press('Control+Enter');
  await highlights(() => page.locator('.console-pin-preview', {hasText: 'p#a'}).hover(), moveAway);

  await page.getByRole('button', {name: /JavaScript context/}).click();
  await highlights(
    // Past the world in which the page's live metrics are measured.
    () => page.keyboard.press('ArrowDown').then(() => page.keyboard.press('ArrowDown')),
    () => page.keyboard.press('Escape'),
  );
  expect(problems).toEqual([]);
});
