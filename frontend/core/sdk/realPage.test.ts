/*
 * Runs the models against real pages in a browser, where sizes, times, types and targets come from
 * actual loads. Each test creates the settings and registers the models before it attaches to a
 * page, because the target needs both. It then acts through scripts evaluated in the page and
 * polls the models, since their events arrive some time after the script has run.
 */
import {once} from 'node:events';
import {createSecureServer} from 'node:http2';
import type {AddressInfo} from 'node:net';
import {expect, onTestFinished, test, vi} from 'vitest';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {selfSigned} from '#testing/real/certificate.mjs';
import {attachToPage, childTarget} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {registerModels} from './registerModels.ts';

/**
 * A target without a console model counts as one without messages, so polling can go on instead of
 * throwing.
 */
const logged = (target: Target) => (target.model(ConsoleModel)?.messages() ?? []).map(({messageText}) => messageText);

test('a real page, its frame from another site and its worker each have a target with their own messages', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('basic');
  const [frame, worker] = await Promise.all([childTarget(target, Type.FRAME), childTarget(target, Type.Worker)]);
  await page.evaluate('order()');
  // The frame's list must match exactly, so a message from the page or the worker would fail here.
  // The other two lists may hold further messages.
  await vi.waitFor(() =>
    expect([target, frame, worker].map(logged)).toEqual([
      expect.arrayContaining(['page ready', 'page ordered']),
      ['frame ready', 'frame ordered'],
      expect.arrayContaining(['worker ordered']),
    ]),
  );
  expect(frame.inspectedURL()).toBe(`${page.otherOrigin}/frame.html`);
});

test('the workers of a page are there again when it comes back', async () => {
  createSettings();
  registerModels();
  // The worker is kept in a global variable, so that the script at the end can still reach it
  // after the page has come back.
  const {target, page} = await attachToPage({
    'index.html': '<script>globalThis.worker = new Worker("worker.js")</script>',
    'worker.js': 'onmessage = ({data}) => console.log(data)',
    'next.html': '',
  });
  const worker = await childTarget(target, Type.Worker);
  await target.model(ResourceTreeModel)!.navigate(`${page.origin}/next.html`);
  // Without this wait, the later childTarget could find the old target before it is gone.
  await vi.waitUntil(() => worker.isDisposed());
  await page.evaluate('history.back()');
  const same = await childTarget(target, Type.Worker);
  // An equal ID shows that it is the same worker. A page loaded anew would have run its script
  // again and started another one.
  expect(same.id()).toBe(worker.id());
  await page.evaluate("worker.postMessage('still here')");
  await vi.waitFor(() => expect(logged(same)).toEqual(['still here']));
});

test('the headers of an empty response are not counted as its body', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('basic');
  await page.evaluate("fetch('missing').then(() => {})");
  await vi.waitFor(() => {
    const request = target.model(NetworkManager)?.requestForURL(`${page.origin}/missing`);
    // The headers count towards the transfer size only, so that must be above 0 while the resource
    // size is exactly 0.
    expect([request?.finished, request?.transferSize, request?.resourceSize]).toEqual([true, expect.any(Number), 0]);
    expect(request?.transferSize).toBeGreaterThan(0);
  });
});

test('the document and an image that the page also fetches stay what they are', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('audits');
  // The empty URL resolves to that of the page itself, so the document is fetched a second time,
  // like the image.
  await page.evaluate('Promise.all(["", "picture.png"].map(url => fetch(url))).then(() => {})');
  const frame = target.model(ResourceTreeModel)!.mainFrame!;
  const typesOf = (url: string) =>
    frame
      .resources()
      .filter(resource => resource.url === url)
      .map(resource => resource.resourceType().name());
  const urls = [`${page.origin}/`, `${page.origin}/picture.png`];
  await vi.waitFor(() =>
    expect(urls.map(typesOf)).toEqual([
      ['document', 'fetch'],
      ['image', 'fetch'],
    ]),
  );
  // Two resources now share each URL. The lookup must still give the one the page loaded first,
  // not the later fetch.
  expect(urls.map(url => frame.resourceForURL(url)?.resourceType().name())).toEqual(['document', 'image']);
});

test('a response from a cache has the times of its own request, not those of its first load', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('caches');
  const finished: NetworkRequest[] = [];
  target.model(NetworkManager)!.addEventListener('RequestFinished', ({data}) => finished.push(data));
  const find = (isWanted: (request: NetworkRequest) => boolean) => vi.waitUntil(() => finished.find(isWanted));
  // Not awaited, and a failure is ignored, because the reload can destroy the context this script
  // runs in before it answers.
  void page.evaluate('location.reload()').catch(() => {});
  await find(request => request.url().endsWith('shop.js') && request.cachedInMemory());
  await find(request => request.url().endsWith('next.html'));
  await page.evaluate(`
    fetch('data:text/plain,tea').then(response => response.text());
    for (const type of ['image/svg+xml', 'text/plain']) {
      new Image().src = URL.createObjectURL(new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>'], {type}));
    }`);
  await find(request => request.url().startsWith('data:'));
  await find(request => request.url().startsWith('blob:'));
  await page.evaluate("location.href = 'next.html'");
  // A request for next.html has already finished above, so the URL alone would match that one. The
  // loader ID picks the request of this navigation.
  await find(
    request =>
      request.url().endsWith('next.html') && request.loaderId === target.model(ResourceTreeModel)!.mainFrame!.loaderId,
  );
  for (const request of finished) {
    const {startTime, responseReceivedTime, endTime} = request;
    // Issue, start, response and end must not run backwards, though neighbours may be equal. A
    // response time of -1 is replaced by the start: issue 1, start 2, response -1 and end 4 are
    // compared as 1, 2, 2, 4.
    const times = [
      request.issueTime(),
      startTime,
      responseReceivedTime === -1 ? startTime : responseReceivedTime,
      endTime,
    ];
    expect(times, request.url()).toEqual(times.toSorted((a, b) => a - b));
  }
});

test('a response without a body is empty over HTTP/2 as well, where the browser counts its frames', async () => {
  createSettings();
  registerModels();
  // The path without its slash becomes the body: '/tea' answers 'tea' and '/' answers nothing. The
  // page has another origin, so its fetch needs the access-control header to read the response.
  const server = createSecureServer(selfSigned(), ({url}, response) => {
    response.writeHead(200, {'access-control-allow-origin': '*', 'x-long': 'x'.repeat(300)}).end(url.slice(1));
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  const {target, page} = await attachToPage('basic');
  // Has to precede the first fetch, which would otherwise fail because of the self-signed
  // certificate.
  await page.send('Security.setIgnoreCertificateErrors', {ignore: true});
  const url = `https://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  for (const body of ['', 'tea']) {
    await page.evaluate(`fetch('${url}${body}').then(response => response.text())`);
    const request = await vi.waitUntil(() => target.model(NetworkManager)!.requestForURL(url + body));
    await vi.waitUntil(() => request.finished);
    // Both bodies are ASCII, so their length in characters, 0 or 3, is also their size in bytes.
    expect([request.protocol, request.resourceSize]).toEqual(['h2', body.length]);
    expect(request.transferSize).toBeGreaterThan(body.length);
  }
});

test('the payload of an upload with a binary file has its fields', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('basic');
  // The braces make a block, which keeps `form` from becoming a global variable of the page.
  await page.evaluate(`{
    const form = new FormData();
    form.append('名称', '茶');
    form.append('picture', new Blob([new Uint8Array([0x89, 0x50, 0, 0xff])], {type: 'image/png'}), 'a.png');
    fetch('upload', {method: 'POST', body: form}).then(response => response.text());
  }`);
  const request = await vi.waitUntil(() => target.model(NetworkManager)!.requestForURL(`${page.origin}/upload`));
  // The bytes of the file are no valid UTF-8. They must neither spoil the text field beside them
  // nor appear as text.
  expect(await request.formParameters()).toEqual([
    {name: '名称', value: '茶'},
    {name: 'picture', value: '(binary)'},
  ]);

  await page.evaluate(
    "fetch('bytes', {method: 'POST', body: new Uint8Array([0, 0xff])}).then(response => response.text())",
  );
  const bytes = await vi.waitUntil(() => target.model(NetworkManager)!.requestForURL(`${page.origin}/bytes`));
  // Base64 of the two bytes 0 and 0xff, so neither was lost by passing through text.
  expect(await bytes.requestBinaryFormData()).toBe('AP8=');
});
