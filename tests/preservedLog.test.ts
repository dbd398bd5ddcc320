/*
 * Checks what the Network and Console views show after an app has been restarted several times.
 * Each start logs and requests something with its own number, so the lists tell which starts are
 * still remembered. One browser page goes through all the steps, and its stored settings carry
 * over from one start to the next.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {connectApp, type Reporter} from './helpers/peers.ts';
import {startProgramAndBrowser} from './helpers/programAndBrowser.ts';

const {program, browser} = await startProgramAndBrowser();

/** The app starts again, and its page is opened anew, as in the program's window. */
async function restart(page: Page, number: number, earlier?: Reporter): Promise<Reporter> {
  // The old connection must be closed completely before the app connects under the same name
  // again.
  earlier?.socket.close();
  await earlier?.closed;
  const app = await connectApp(program, 'shop');
  app.log(`start ${number}`);
  app.report('http.request.started', {requestId: 'r1', url: `https://a.test/cart${number}`, method: 'GET'});
  app.report('http.request.completed', {requestId: 'r1'});
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/shop&panel=network`);
  await page.locator('td.name-column', {hasText: `cart${number}`}).waitFor();
  return app;
}

async function requests(page: Page): Promise<string[]> {
  const texts = await page.locator('td.name-column', {hasText: 'cart'}).allTextContents();
  // A cell can hold more than the name. Five characters keep "cart" and one digit, which is enough
  // for fewer than ten starts.
  return texts.map(text => text.slice(0, 'cart1'.length));
}

async function messages(page: Page): Promise<string[]> {
  await page.getByRole('tab', {name: 'Console', exact: true}).click();
  const texts = page.locator('.console-message-text', {hasText: 'start'});
  await texts.first().waitFor();
  return texts.allTextContents();
}

test('"Preserve log" keeps the log over restarts of the app, as far as it has not been cleared', async () => {
  const page = await browser.newPage();
  await page.addInitScript(() => localStorage.setItem('language', '"en-US"'));
  let app = await restart(page, 1);
  app = await restart(page, 2, app);
  expect(await requests(page)).toEqual(['cart2']);

  // This setting is only stored, and counts from the page load in the next restart. The checkbox
  // below is that of the Network view.
  await page.evaluate(() => localStorage.setItem('preserve-console-log', 'true'));
  await page.getByRole('checkbox', {name: 'Preserve log'}).check();
  app = await restart(page, 3, app);
  // The first start is back although the page had stopped showing it.
  expect(await requests(page)).toEqual(['cart1', 'cart2', 'cart3']);
  expect(await messages(page)).toEqual(['start 1', 'start 2', 'start 3']);

  await page.getByRole('tab', {name: 'Network', exact: true}).click();
  await page.getByRole('button', {name: 'Clear network log'}).click();
  app = await restart(page, 4, app);
  expect(await requests(page)).toEqual(['cart4']);
  expect(await messages(page)).toEqual(['start 1', 'start 2', 'start 3', 'start 4']);

  await page.getByRole('button', {name: 'Clear console'}).click();
  await page.getByText('start 4').waitFor({state: 'detached'});
  app.log('start of the end');
  await page.getByText('start of the end').waitFor();
  await page.reload();
  // A reload without a restart: what was cleared must not return.
  expect(await messages(page)).toEqual(['start of the end']);
});
