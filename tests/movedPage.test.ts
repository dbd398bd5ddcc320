/*
 * An inspected page is moved, reloaded or sent away, and these tests check what the inspector
 * beside it still shows or puts back. `openSite` serves a map of file names to contents and gives
 * the target, while `open` gives the Playwright page of an inspector attached to it. So
 * `target.evaluate` acts inside the inspected page, and locators on `page` look at the inspector's
 * interface.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {debuggerUser} from './helpers/debuggerUser.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test('what a page has left in the Console and in Network names its own scripts after a move to another site', async () => {
  const target = await workbench.openSite({
    'index.html': '',
    'shop.html': '<script src="tea.js"></script>',
    'tea.js': `function buy() {
  fetch('/stock.json');
  console.error(new Error('No tea'));
}
buy();
(0, eval)("fetch('/price.json')");`,
    'stock.json': '{}',
    'price.json': '{}',
    // A new process numbers its scripts from the start.
    'bank.html': Array.from({length: 12}, (_, index) => `<script src="money${index}.js"></script>`).join(''),
    ...Object.fromEntries(Array.from({length: 12}, (_, index) => [`money${index}.js`, '\n\n\n\n\nvoid 0;'])),
  });
  const settings = {'preserve-console-log': true, 'network-log.preserve-log': true};
  const {page, showView} = await workbench.open('rorezuvu_app', target, {panel: 'console', settings});
  const row = page.locator('.console-message-wrapper', {hasText: 'No tea'});
  const links = () => row.locator('.rorezuvu-link').allTextContents();
  // Its source, the two frames in the error's text, and the call stack.
  const expected = ['tea.js:3', 'tea.js:3:17', 'tea.js:5:1', 'tea.js:3', 'tea.js:5'];

  // The timer lets `evaluate` return before its page goes away, and `void` drops the timer's id
  // from the result.
  await target.evaluate(`void setTimeout(() => location.assign('shop.html'))`);
  await expect.poll(links).toEqual(expected);
  await target.evaluate(`void setTimeout(() => location.assign('${target.otherOrigin}/bank.html'))`);
  // `nth` counts from 0, so this is the second move, to bank.html.
  await page.getByText('Navigated to').nth(1).waitFor();
  await showView('network');
  const initiator = (name: string) => page.locator('tr', {hasText: name}).locator('.initiator-column').textContent();
  expect(await initiator('stock.json')).toMatch(/^tea\.js:2/);
  // Evaluated code has no file, so its link is VM with a number that can vary.
  expect(await initiator('price.json')).toMatch(/^VM\d+:1/);

  await showView('console');
  expect(await links()).toEqual(expected);
});

test('the load times of a page are known also if Network is opened after it has loaded', async () => {
  const target = await workbench.openSite({
    'index.html': '',
    'shop.html': "<script>onload = () => console.log('open')</script>",
  });
  const {page, showView} = await workbench.open('rorezuvu_app', target, {panel: 'console'});
  // Sent by the inspector itself, so the page reports its requests by then.
  await debuggerUser(page).evaluate(`location.assign('shop.html')`);
  await page.locator('.console-message-text', {hasText: 'open'}).waitFor();
  await showView('network');
  const summary = page.locator('.network-summary-bar');
  await expect.poll(() => summary.allTextContents().then(String)).toMatch(/DOMContentLoaded: .*Load: /);
});

test.each<[string, string, (page: Page) => Promise<void>]>([
  ['recording', 'timeline', page => page.keyboard.press('Control+Shift+E')],
  [
    'calibration',
    'throttling-conditions',
    async page => {
      await page.getByRole('button', {name: 'Calibrate'}).click();
      await page.getByRole('button', {name: 'Continue'}).click();
    },
  ],
  ['page audit', 'duzovirari', page => page.locator('.duzovirari-start-button-container').getByRole('button').click()],
])('a page that is away for a %s comes back when the inspector is closed', async (_, view, start) => {
  const target = await workbench.openSite('basic');
  const {page, showView} = await workbench.open('rorezuvu_app', target, {panel: 'console'});
  await showView(view);
  const address = () => target.evaluate('location.href').catch(() => '');
  // Polling starts before the action and every 5 ms, since the page may be away only briefly.
  const isAway = expect.poll(address, {interval: 5}).toBe('about:blank');
  await start(page);
  await isAway;
  // By default `close` skips beforeunload handlers. With this option it doesn't wait for the page
  // to close either, hence the poll after it.
  await page.close({runBeforeUnload: true});
  await expect.poll(address).toBe(target.url);
});
