/*
 * Checks how network traffic is exported to a HAR file and read back. An app that the test plays
 * itself reports a fixed set of exchanges and sockets; one page records them live and exports
 * them, another imports the file, and the two are compared tab by tab. A separate test follows a
 * page with imported requests while apps connect and leave, since a connection must not take the
 * imported log away.
 */
import {readFile} from 'node:fs/promises';
import type {Locator, Page} from 'playwright';
import {expect, onTestFinished, test, vi} from 'vitest';
import {faultsOf} from '#testing/harSchema.ts';
import {connectApp, type Reporter} from './helpers/peers.ts';
import {startProgramAndBrowser} from './helpers/programAndBrowser.ts';

const {program, browser} = await startProgramAndBrowser();

interface Exchange {
  /**
   * Serves both as the request ID and as the end of the URL, so it must be unique among the
   * exchanges.
   */
  path: string;
  sent?: object;
  response?: {mimeType?: string; status?: number; headers?: object};
  body?: string;
  /**
   * Left out for a request that is still running.
   */
  end?: 'completed' | 'failed';
}

const json = {mimeType: 'application/json'};
/**
 * Covers a failure before and after the response, a request without an answer, one without an end,
 * a missing type and names that need escaping. `latin` declares ISO-8859-1 although its text has a
 * character outside of it, so an export that trusted the declared charset would lose it.
 */
const EXCHANGES: Exchange[] = [
  {
    path: 'cart?q=%E8%8C%B6',
    sent: {method: 'POST', headers: {'content-type': 'application/json'}, body: '{"sku":7}'},
    response: {...json, status: 201, headers: {'server-timing': 'db;dur=53'}},
    body: '{"名称":"茶 🍵"}',
    end: 'completed',
  },
  {path: '冬季 [1].json?f={"a":"100%"}|b', response: json, body: '[1]', end: 'completed'},
  {path: 'untyped', response: {}, body: 'Tea 🍵', end: 'completed'},
  {path: 'latin', response: {mimeType: 'text/csv; charset=ISO-8859-1'}, body: 'Thé 🍵', end: 'completed'},
  {path: 'events', response: {mimeType: 'text/event-stream'}, body: 'id: 1\ndata: one\n\n', end: 'completed'},
  {path: 'refused', end: 'failed'},
  {path: 'broken', response: json, end: 'failed'},
  {path: 'unanswered'},
  {path: 'downloading', response: json},
];

/** Answers how many requests that are. */
function reportTraffic(app: Reporter): number {
  let time = 1_700_000_000_000;
  // Moves the clock on by 125 ms before each report, so no two events share a time and their order
  // is fixed.
  const report = (type: string, payload: object) => app.report(type, payload, (time += 125));
  for (const {path: requestId, sent, response, body, end} of EXCHANGES) {
    const url = `https://a.test/${requestId}`;
    // `sent` is spread last and overrides the default: `cart` becomes a POST. In the same way, the
    // response below turns the status 200 into 201.
    report('http.request.started', {requestId, url, method: 'GET', ...sent});
    if (response) {
      report('http.response.received', {requestId, url, status: 200, ...response});
    }
    if (body) {
      report('http.response.body', {requestId, body, truncated: false});
    }
    if (end) {
      report(`http.request.${end}`, {requestId, size: 1234, error: 'ECONNRESET'});
    }
  }
  // Both sockets exchange a text and an object, but only one is closed, which leaves the other
  // running at the time of the export.
  for (const socketId of ['open', 'closed']) {
    const socket = {socketId, url: `wss://a.test/${socketId}`};
    report('websocket.created', socket);
    report('websocket.opened', socket);
    report('websocket.frameSent', {socketId, data: 'ping'});
    report('websocket.frameReceived', {socketId, data: {left: 3}});
  }
  report('websocket.closed', {socketId: 'closed'});
  // Nine exchanges and two sockets make 11, the number that the pages have to show.
  return EXCHANGES.length + 2;
}

/** What can be read in the log and, request by request, in each tab of the details. */
async function* viewsOf(page: Page) {
  // Yields locators, not texts. The next step of the generator clicks on another tab, so a
  // consumer must finish reading before it asks for more.
  yield ['log', page.locator('#network-container')] as const;
  const details = page.locator('.network-item-view');
  const names = page.locator('tr.data-grid-data-grid-node td.name-column');
  for (const cell of await names.all()) {
    await cell.click();
    // Starts each request from the same tab, whichever was open for the one before.
    await details.getByRole('tab', {name: 'Headers'}).click();
    for (const tab of await details.getByRole('tab').all()) {
      await tab.click();
      yield [`${await cell.innerText()}: ${await tab.innerText()}`, details] as const;
    }
  }
}

/** Once the view has its content. */
async function textOf(view: Locator): Promise<string[]> {
  const content = view.locator('.request-view:visible');
  // Waits only where a request view is visible; other tabs are read at once. A placeholder that
  // still says "Loading" doesn't count as content.
  if (await content.count()) {
    await content.locator('.cm-content, .json-view, .empty-state:not(:has-text("Loading"))').first().waitFor();
  }
  // Adds the text of the editors to the accessibility snapshot, so differences in the code they
  // show are compared as well.
  return [await view.ariaSnapshot(), ...(await view.locator('.cm-content').allInnerTexts())];
}

test('imported requests keep the welcome page when an app connects, until they are cleared', async () => {
  const page = await browser.newPage();
  await page.addInitScript(() => localStorage.setItem('language', '"en-US"'));
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/welcome`);
  await page.getByText('等待应用连接').waitFor();
  await page.getByRole('tab', {name: 'Network', exact: true}).click();
  const sizes = {headersSize: -1, bodySize: -1};
  const entry = {
    startedDateTime: '2026-01-01T00:00:01.000Z',
    time: 5,
    request: {method: 'GET', url: 'https://a.test/cart', ...sizes},
    response: {status: 200, content: {size: 0}, ...sizes},
    timings: {send: 0, wait: 5, receive: 0},
  };
  const buffer = Buffer.from(JSON.stringify({log: {version: '1.2', creator: {}, entries: [entry]}}));
  const input = page.locator('.network-toolbar-container input[type=file]');
  // Both files hold the same single request, and the log is expected to show one after each
  // import.
  for (const name of ['first.har', 'second.har']) {
    await input.setInputFiles({name, mimeType: 'application/json', buffer});
    await page.getByText('1 requests').waitFor();
  }
  await page.getByRole('tab', {name: 'Welcome'}).click();
  await page.getByText('等待应用连接').waitFor();
  const app = await connectApp(program);
  // The welcome page has to count the app while the page stays where it is, with the imported
  // request still in the log.
  await page.getByText('已连接 1 个应用').waitFor();
  await page.getByRole('tab', {name: 'Network', exact: true}).click();
  await page.getByText('1 requests').waitFor();

  // Once the log is empty, nothing holds the page back: the next app that connects makes it move
  // to the address of that app.
  await page.getByRole('button', {name: 'Clear network log'}).click();
  app.socket.close();
  await page.getByRole('tab', {name: 'Welcome'}).click();
  await page.getByText('等待应用连接').waitFor();
  const again = await connectApp(program);
  onTestFinished(() => again.socket.close());
  await page.waitForURL(/cdp%2Fapp/);
});

test('an exported log keeps to the format, and looks the same when it is imported', {timeout: 180_000}, async () => {
  const app = await connectApp(program);
  const count = reportTraffic(app);
  const open = async (runtimeId: string) => {
    const page = await browser.newPage({viewport: {width: 1600, height: 800}});
    // Init scripts also run in embedded frames, where access to the storage may be denied; only
    // the top window needs the setting.
    await page.addInitScript(() => window === top && localStorage.setItem('language', '"en-US"'));
    await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/${runtimeId}&panel=network`);
    return page;
  };
  const live = await open(app.runtimeId);
  await live.getByText(`${count} requests`).waitFor();
  // Listening starts before the click, so a download that begins at once isn't missed.
  const [download] = await Promise.all([
    live.waitForEvent('download'),
    live.getByRole('button', {name: 'Export HAR (sanitized)'}).click(),
  ]);
  const file = await download.path();
  expect(faultsOf(JSON.parse(await readFile(file, 'utf8')))).toEqual([]);

  // Connects to a second app, on which no traffic is reported, so the requests on this page come
  // from the file.
  const imported = await open((await connectApp(program, 'silent')).runtimeId);
  await imported.locator('.network-toolbar-container input[type=file]').setInputFiles(file);
  await imported.getByText(`${count} requests`).waitFor();

  const importedViews = viewsOf(imported);
  for await (const [name, view] of viewsOf(live)) {
    // Moves the second generator along by hand, in step with the loop. Both pages must list
    // requests and tabs in the same order, which the comparison of names verifies.
    const [importedName, importedView] = (await importedViews.next()).value!;
    expect(importedName).toBe(name);
    // The two exchanges without an end have no complete body to write, so the imported page shows
    // a notice in these tabs and can't equal the live one.
    if (/^(unanswered|downloading): (Preview|Response)/.test(name)) {
      await importedView.getByText('The request had not ended when the file was written').waitFor();
      continue;
    }
    const compare = async () => expect(await textOf(importedView), name).toEqual(await textOf(view));
    // Reads both sides again on every attempt, as either may still be filling in its content.
    await vi.waitFor(compare);
  }
});
