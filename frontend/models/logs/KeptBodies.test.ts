/*
 * Checks with real pages, workers and a Node process which response bodies can still be read once
 * their sender has gone, and what a request answers when its body is incomplete. The tests load
 * something, end or leave its sender, clear the log or open a response midway, and then read
 * through the NetworkRequest objects that NetworkLog holds. They poll the log between the steps,
 * because network events reach it independently of the scripts that `evaluate` runs.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {attachToNode, attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {NetworkLog} from './NetworkLog.ts';

beforeEach(() => {
  createSettings();
  registerModels();
  // The log is shared, so without this a test would find the requests of the one before.
  NetworkLog.removeInstance();
});

test('"Preserve log" also keeps what a page has received, when the page goes and its frames with it', async () => {
  const frame = "<script>fetch('stock.json').then(response => response.text())</script>";
  const {page} = await attachToPage({
    'index.html': '',
    'frame.html': frame,
    'stock.json': '{"tea": 3}',
    'nothing.txt': '',
    'next.html': '<p id="next">Next</p>',
  });
  const log = NetworkLog.instance();
  const received = () => log.requests().filter(request => request.finished && request.url().endsWith('stock.json'));
  // The empty file is fetched first, so it has been received by the time `stock.json` is finished.
  await page.evaluate(`(async () => {
    await fetch('nothing.txt').then(response => response.text());
    await fetch('stock.json').then(response => response.text());
  })()`);
  await vi.waitUntil(() => received().length === 1);
  // Turned on only now, so that the first response dates from before the setting and the frame's
  // from after it. Both must be kept.
  Settings.instance().moduleSetting('network-log.preserve-log').set(true);
  await page.evaluate(
    `void document.body.append(Object.assign(document.createElement('iframe'), {src: '${page.otherOrigin}/frame.html'}))`,
  );
  await vi.waitUntil(() => received().length === 2);
  // The timer lets `evaluate` get its answer before the document goes.
  await page.evaluate(`void setTimeout(() => location.assign('${page.otherOrigin}/next.html'))`);
  // Once both are marked, the log has dealt with the change of page, and the reads below can't be
  // answered by the old document.
  await vi.waitUntil(() => received().every(({preserved}) => preserved));
  for (const request of received()) {
    expect(ContentData.textOr(await request.requestContentData(), null)).toBe('{"tea": 3}');
    expect(await request.searchInContent('tea', false, false)).toHaveLength(1);
  }
  // An empty body must come back as empty text. An error would turn into null here and fail the
  // comparison.
  const empty = log.requestForURL(`${page.origin}/nothing.txt`)!;
  expect(ContentData.textOr(await empty.requestContentData(), null)).toBe('');
});

test('"Preserve log" keeps the response after which a page, frame or worker goes at once', async () => {
  Settings.instance().moduleSetting('network-log.preserve-log').set(true);
  // Each sender goes as soon as it can: the frame is removed when it reports that it has read its
  // response, the worker closes itself, and the page navigates when the headers of `login.json`
  // are there, without reading the body.
  const {page} = await attachToPage({
    'index.html': '',
    'frame.html':
      "<script>fetch('frame.json').then(response => response.text()).then(() => parent.postMessage('', '*'))</script>",
    'worker.js': "fetch('worker.json').then(response => response.text()).then(() => close())",
    'frame.json': '{"of": "frame"}',
    'worker.json': '{"of": "worker"}',
    'login.json': '{"of": "login"}',
    'next.html': '',
  });
  const log = NetworkLog.instance();
  const request = (name: string) => log.requests().find(request => request.url().endsWith(name));
  await page.evaluate(`void new Worker('worker.js')`);
  await page.evaluate(`new Promise(resolve => {
    const frame = Object.assign(document.createElement('iframe'), {src: '${page.otherOrigin}/frame.html'});
    onmessage = () => resolve(frame.remove());
    document.body.append(frame);
  })`);
  // The worker's request has to be in the log before the page leaves, as the worker ends with its
  // page.
  await vi.waitUntil(() => request('worker.json'));
  await page.evaluate(`void fetch('login.json').then(() => location.assign('${page.otherOrigin}/next.html'))`);
  // The new document has arrived, so the old page is gone when the bodies are read.
  await vi.waitUntil(() => request('next.html')?.finished);
  for (const name of ['frame', 'worker', 'login']) {
    const content = await request(`${name}.json`)!.requestContentData();
    // A soft check goes on after a failure, so one run shows which of the three senders lost its
    // response.
    expect.soft(content, name).toMatchObject({text: `{"of": "${name}"}`});
  }
});

test('long responses do not push the short ones out of memory', async () => {
  const log = NetworkLog.instance();
  // The browser counts two bytes for each letter.
  const {page} = await attachToPage({'index.html': '', 'a.txt': 'tea', 'long.txt': `茶${'a'.repeat(24_000_000)}`});
  // Reading the text makes the page receive the whole body. The last `then` drops it, so that
  // millions of letters aren't sent back as the result.
  const load = (path: string) => page.evaluate(`fetch('${path}').then(response => response.text()).then(() => {})`);
  await load('a.txt?1');
  await load('long.txt?1');
  await load('a.txt?2');
  // Together with the first, these are six long responses of 48 MB each, about 288 MB. One short
  // response came before all of them and one after the first. The number in the query makes each
  // load a request of its own.
  for (let index = 2; index < 7; index++) {
    await load(`long.txt?${index}`);
  }
  await vi.waitUntil(() => log.requestForURL(`${page.origin}/long.txt?6`)?.finished);
  const bodies = ['a.txt?1', 'a.txt?2'].map(path => log.requestForURL(`${page.origin}/${path}`)!.requestContentData());
  expect((await Promise.all(bodies)).map(body => ContentData.textOr(body, null))).toEqual(['tea', 'tea']);
});

test('what a worker has received can be read after its end, also without "Preserve log"', async () => {
  const {page} = await attachToPage({
    'index.html': '',
    'worker.js': "fetch('stock.json').then(response => response.text()).then(() => setTimeout(close, 500))",
    'stock.json': '{"tea": 3}',
  });
  const log = NetworkLog.instance();
  await page.evaluate(`void new Worker('worker.js')`);
  const stock = () => log.requests().find(request => request.url().endsWith('stock.json'));
  // The worker lives for another 500 ms after reading. Once its target is disposed of, the body
  // can no longer be asked of it, so the text must have been kept before.
  await vi.waitUntil(() => stock()?.networkManager?.target().isDisposed());
  expect(ContentData.textOr(await stock()!.requestContentData(), null)).toBe('{"tea": 3}');
});

test('nobody waits for the responses that a page, frame or worker has not received before it went', async () => {
  Settings.instance().moduleSetting('network-log.preserve-log').set(true);
  const {page} = await attachToPage('slow');
  const log = NetworkLog.instance();
  const updated = new Set<NetworkRequest>();
  log.addEventListener('RequestUpdated', ({data}) => updated.add(data.request));
  const running = () => log.requests().filter(({isRunning}) => isRunning);
  // The worker, the frame and the page each get a request that stays open. A worker made from a
  // blob can't resolve a relative path, so its script is given the full address.
  await page.evaluate(`{
    new Worker(URL.createObjectURL(new Blob(["fetch('${page.origin}/halt.js')"])));
    document.body.append(Object.assign(document.createElement('iframe'), {src: '${page.otherOrigin}/halting'}));
    void fetch('/halt.js');
  }`);
  // The frame's document is still arriving when its script is requested.
  await vi.waitFor(() => expect(running().map(request => request.name())).toEqual(Array(3).fill('halt.js')));
  // Asked for while the requests run, so the promises are still open when the page goes. If one
  // were never settled, `Promise.all` below would wait forever.
  const contents = running().map(request => request.requestContentData());
  // Forgets the updates from loading, so that the last check counts only those that follow the
  // navigation.
  updated.clear();
  await page.evaluate(`void setTimeout(() => location.assign('${page.otherOrigin}/index.html'))`);
  const error = 'The page left before the response had arrived';
  expect(await Promise.all(contents)).toEqual([{error}, {error}, {error}]);
  // The flag alone isn't enough: each of the three requests must also have been announced as
  // updated, or a view would go on showing it as running.
  expect([...updated].filter(({senderHasGone}) => senderHasGone)).toHaveLength(3);
});

test('clearing the log lets go of what a Node process has received, but not of what still runs', async () => {
  // The server answers `/slow` only when `answer` is called, so one request is finished and the
  // other still open at the moment of clearing.
  const program = `const server = require('http').createServer(({url}, response) => {
      const answer = () => response.end('tea');
      url === '/slow' ? (globalThis.answer = answer) : answer();
    });
    const ask = path => require('http').get({port: server.address().port, path}).end();
    server.listen(0, '127.0.0.1', () => { globalThis.ask = ask; });`;
  const {target, node} = await attachToNode(program, {waits: false, args: ['--experimental-network-inspection']});
  const log = NetworkLog.instance();
  // `ask` appears only once the server listens, because its port isn't known earlier.
  await vi.waitUntil(() => node.evaluate("typeof ask === 'function'"));
  await node.evaluate("void ask('/done')");
  await vi.waitUntil(() => log.requests()[0]?.finished);
  await node.evaluate("void ask('/slow')");
  const [done, slow] = await vi.waitUntil(() => log.requests().length === 2 && log.requests());
  log.clearForUser();
  const manager = target.model(NetworkManager)!;
  // The manager has forgotten the finished request but still finds the open one, which it needs
  // for the events to come.
  expect([done, slow].map(request => manager.requestForId(request.requestId()))).toEqual([null, slow]);
  await vi.waitUntil(() => node.evaluate("typeof answer === 'function'"));
  await node.evaluate('void answer()');
  await vi.waitUntil(() => slow.finished);
  // The open request outlasts the clearing and ends in the log as the same object.
  expect(log.requests()).toEqual([slow]);
});

// Without "Preserve log", what has arrived so far can be read. With it, the text is empty, and
// `isContentCut` has to say so.
test.each([
  [false, 'data: tea\n\n'],
  [true, ''],
])(
  'a response that is opened while it arrives is whole, or says that it is not ("Preserve log": %s)',
  async (...row) => {
    const [isPreserving, text] = row;
    Settings.instance().moduleSetting('network-log.preserve-log').set(isPreserving);
    NetworkLog.instance();
    const {page, target} = await attachToPage('slow', {path: '/mended'});
    // By then the browser knows what it has to keep.
    await target.networkAgent().invoke_getSecurityIsolationStatus({});
    await page.evaluate("fetch('/news').then(({body}) => body.getReader().read()).then(() => {})");
    const news = () => NetworkLog.instance().requestForURL(`${page.origin}/news`);
    // The nine letters and signs of `data: tea` and two line breaks make 11 bytes, so the first
    // message has arrived completely while the response is still open.
    await vi.waitUntil(() => news()?.resourceSize === 11);
    const content = (await news()!.requestStreamingContent()) as StreamingContentData;
    expect([content.content().text, news()!.isContentCut]).toEqual([text, isPreserving]);
  },
);

test('with "Preserve log", a response that is read while it arrives lacks its beginning only until it ends', async () => {
  Settings.instance().moduleSetting('network-log.preserve-log').set(true);
  const log = NetworkLog.instance();
  const {page, target} = await attachToPage('slow', {path: '/mended'});
  await target.networkAgent().invoke_getSecurityIsolationStatus({});
  // Returns when the first bytes are there, so the content is opened in the middle of the response
  // and begins without them.
  const open = async (path: string) => {
    await page.evaluate(`void fetch('${path}').then(response => response.text())`);
    const request = await vi.waitUntil(() => log.requestForURL(page.origin + path));
    await vi.waitUntil(() => request.resourceSize);
    return {request, content: (await request.requestStreamingContent()) as StreamingContentData};
  };
  const {request: chat, content} = await open('/chat');
  const {content: bytes} = await open('/chat.bin');
  // Requested only after both contents are open, so that what follows reaches them as a stream.
  await page.evaluate("void fetch('/go')");
  await vi.waitUntil(() => chat.eventSourceMessages().length === 2);
  const [tea, cup] = chat.eventSourceMessages();
  // Two `data` lines in one event form a single message, joined by a line break.
  expect([tea.data, cup.data]).toEqual(['tea', 'a cup\nof tea']);
  // Equal times would mean that both messages were stamped together, when the beginning was filled
  // in, instead of at their arrival.
  expect(tea.time).toBeLessThan(cup.time);
  const text = 'data: tea\n\ndata: a cup\ndata: of tea\n\n';
  expect(content.content().text).toBe(text);
  // Decoded, the binary response must be the same text. It is a request of its own and may be
  // completed later than the chat, hence the waiting.
  await vi.waitFor(() => expect(atob(bytes.content().base64)).toBe(text));
});
