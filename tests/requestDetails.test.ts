/*
 * Drives a real browser against a running program to see how the network panel shows what apps
 * report. In both tests an app connects, its reports go to the program, and a page that is opened
 * for the app's runtimeId has to show them. Program and browser are started once, before the
 * tests, and both tests share them.
 */
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {connectApp, type Reporter} from './helpers/peers.ts';
import {startProgramAndBrowser} from './helpers/programAndBrowser.ts';

const {program, browser} = await startProgramAndBrowser();

/** The workers that pages started. */
const helpers: string[] = [];

/** So long that the page has it fetched beside itself. */
const bodyOf = (app: Reporter): string => `${'第一行\n'.repeat(400_000)}${app.runtimeId} 结束`;

/**
 * The request must have been reported, or the click waits in vain. Returning only once the panel
 * waits for a response makes sure that the body later arrives in a view that is already open.
 */
async function openDetails(app: Reporter): Promise<Page> {
  const page = await browser.newPage();
  // Registered before the page loads, so that no worker started while loading is missed.
  page.on('worker', worker => helpers.push(worker.url()));
  await page.addInitScript(() => localStorage.setItem('language', '"en-US"'));
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/${app.runtimeId}&panel=network`);
  await page.locator('td.name-column', {hasText: 'export'}).click();
  await page.getByRole('tab', {name: 'Response'}).click();
  await page.getByText('Waiting for the response').waitFor();
  return page;
}

test('requests of several apps are opened while they run, and their long bodies come in whole', async () => {
  const apps = await Promise.all(['first', 'second'].map(id => connectApp(program, id)));
  const url = 'https://a.test/export';
  for (const app of apps) {
    app.report('http.request.started', {requestId: 'r1', url, method: 'GET'});
  }
  const pages = await Promise.all(apps.map(openDetails));
  for (const [index, app] of apps.entries()) {
    const body = bodyOf(app);
    app.report('http.response.received', {requestId: 'r1', url, status: 200, mimeType: 'text/x-log'});
    // Only the second body is marked as cut, so a page's index, 0 or 1, is also the number of
    // notes expected on it below.
    app.report('http.response.body', {requestId: 'r1', body, truncated: index === 1});
    app.report('http.request.completed', {requestId: 'r1', size: Buffer.byteLength(body)});
  }
  for (const [index, page] of pages.entries()) {
    await page.getByText('第一行').first().click();
    await page.keyboard.press('Control+End');
    await page.getByText(`${apps[index].runtimeId} 结束`).waitFor();
    await page.getByText('Line 400001').waitFor();
  }
  expect(helpers.filter(url => url.includes('body_worker'))).toHaveLength(apps.length);

  for (const [index, page] of pages.entries()) {
    const note = page.getByText('Only a part of the content was reported');
    expect(await note.count()).toBe(index);
    await page.getByRole('tab', {name: 'Preview'}).click();
    await page.getByText('第一行').first().waitFor();
    expect(await note.count()).toBe(index);
  }
});

test("an app's open socket that was cleared from the log returns with its next message", async () => {
  const app = await connectApp(program, 'sockets');
  const socket = {socketId: 's1', url: 'wss://a.test/chat'};
  app.report('websocket.created', socket);
  app.report('websocket.opened', socket);
  const page = await browser.newPage();
  await page.addInitScript(() => localStorage.setItem('language', '"en-US"'));
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/${app.runtimeId}&panel=network`);
  const row = page.locator('td.name-column', {hasText: 'chat'});
  await row.waitFor();
  await page.keyboard.press('Control+L');
  // Without this wait, the click below could hit the old row before it is cleared.
  await row.waitFor({state: 'detached'});
  app.report('websocket.frameReceived', {socketId: 's1', data: 'tea is ready'});
  await row.click();
  await page.getByRole('tab', {name: 'Messages'}).click();
  await page.locator('.websocket-frame-view-td', {hasText: 'tea is ready'}).waitFor();
});
