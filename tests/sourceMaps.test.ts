import {expect, test} from 'vitest';
import {bundle, shopSources} from '../frontend/testing/bundle.ts';
import {workbenchForTests} from './workbenchForTests.ts';

const workbench = await workbenchForTests();

test('a stack in the Console links to authored lines, and folds the frames of the ignore list away', async () => {
  const node = await workbench.startNode(await bundle(shopSources), {waits: false});
  const {page, problems, showView} = await workbench.open('js_app', node, {panel: 'console'});
  await expect.poll(() => node.evaluate('typeof checkOut'), {timeout: 30_000}).toBe('function');
  await node.evaluate("try { checkOut([{name: 'debt', net: -1}]); } catch (error) { console.error(error); }");
  const links = () => page.locator('.formatted-stack-frame .rorezuvu-link:visible').allTextContents();
  const linksAre = (...places: string[]) =>
    expect.poll(async () => (await links()).map(text => text.replace(/:\d+$/, '')), {timeout: 30_000}).toEqual(places);
  await linksAre('shop.ts:11', 'shop.ts:19', 'library.ts:3', 'shop.ts:18');

  await showView('blackbox');
  const addRule = page.getByRole('button', {name: "Add a regular expression rule for the script's URL"});
  await addRule.click();
  // It ends the edit and leaves the settings open.
  await page.keyboard.press('Escape');
  await addRule.click();
  await page.keyboard.type('library(');
  await page.getByText('Rule must be a valid regular expression').waitFor();
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Enter');
  await page.getByRole('checkbox', {name: "Ignore scripts whose names match 'library'"}).waitFor();
  await page.keyboard.press('Escape');
  await linksAre('shop.ts:11', 'shop.ts:19', 'shop.ts:18');
  await page.getByRole('button', {name: 'Show ignore-listed frames'}).click();
  await linksAre('shop.ts:11', 'shop.ts:19', 'library.ts:3', 'shop.ts:18');
  expect(problems).toEqual([]);
});
