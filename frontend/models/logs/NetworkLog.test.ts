/*
 * Checks which requests `NetworkLog` holds, in which order and on which clock, while pages load,
 * reload, crash into errors or get cleared. Protocol events go in at a fake peer, the target's
 * models turn them into requests and page changes, and the log answers with events of its own,
 * which listeners write into `events` as short strings. Comparing that array therefore checks
 * order as well as content. The log and the settings are created anew for each test, and the log
 * has to exist before the target sends anything.
 */
import {beforeEach, describe, expect, test} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {finishRequest} from '#testing/network.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {NetworkLog} from './NetworkLog.ts';
import {PageLoad} from './PageLoad.ts';

let peer: ProtocolPeer;
let target: Target;
let log: NetworkLog;
let events: string[];

/** By default, a request of the page "page-1". */
function request(requestId: string, {url = `https://a.test/${requestId}`, ...event}: Record<string, unknown> = {}) {
  // `event` is spread last, so a test can replace any default, even with `undefined`. The URL is
  // taken out beforehand because it belongs in the nested `request`.
  peer.emit('Network.requestWillBeSent', {
    requestId,
    loaderId: 'page-1',
    request: {url, method: 'GET', headers: {}},
    timestamp: 1,
    wallTime: 1,
    initiator: {type: 'other'},
    type: 'Fetch',
    ...event,
  });
}

/**
 * The log keeps requests whose loader is that of the new document, so a test emits those with the
 * same `loaderId` before it navigates.
 */
function navigate(loaderId: string, url = 'https://a.test/'): void {
  peer.emit('Page.frameNavigated', {frame: {id: 'root', loaderId, url, mimeType: 'text/html'}});
}

const preserve = (value: boolean) => Settings.instance().moduleSetting('network-log.preserve-log').set(value);
const ids = (requests: Iterable<NetworkRequest> = log.requests()) => [...requests].map(one => one.requestId());
const byId = (id: string) => log.requestsForId(id)[0];

beforeEach(async () => {
  createSettings();
  registerModels();
  NetworkLog.removeInstance();
  log = NetworkLog.instance();
  events = [];
  // 'reset' stands for an event that also clears preserved requests. In the same way, 'keep' below
  // marks a request of an earlier page, and 'add' one that is current.
  log.addEventListener('Reset', ({data}) => events.push(data.clearIfPreserved ? 'reset' : 'reset, preserving'));
  log.addEventListener('RequestAdded', ({data}) =>
    events.push(`${data.preserveLog ? 'keep' : 'add'} ${data.request.requestId()}`),
  );
  log.addEventListener('RequestUpdated', ({data}) => events.push(`update ${data.request.requestId()}`));
  log.addEventListener('RequestRemoved', ({data}) => events.push(`remove ${data.request.requestId()}`));
  // Has to be in place before the target is created, so that there is a main frame, with the
  // loader that `request` uses by default.
  peer = new ProtocolPeer().on('Page.getResourceTree', {
    frameTree: {frame: {id: 'root', loaderId: 'page-1', url: 'https://a.test/', mimeType: 'text/html'}, resources: []},
  });
  ({target} = createTarget({peer}));
  await peer.settled();
});

describe('when the page changes', () => {
  // A new document is requested while the old page is still shown. So when the navigation is
  // reported, the log already holds one finished request of 'page-1' and two running ones of
  // 'page-2'.
  beforeEach(() => {
    request('old');
    finishRequest(peer, 'old');
    request('page-2', {loaderId: 'page-2'});
    request('image', {loaderId: 'page-2'});
    events.length = 0;
  });

  test('the requests of the new page stay, as one page load', () => {
    navigate('page-2');
    expect(events).toEqual(['reset', 'add page-2', 'add image']);
    peer.emit('Page.domContentEventFired', {timestamp: 5});
    peer.emit('Page.loadEventFired', {timestamp: 6});
    // Starts after the navigation, so it is bound to the page load on arrival, while the other two
    // were bound when the log was refilled.
    request('later', {loaderId: 'page-2'});
    const pageLoad = PageLoad.forRequest(byId('later'));
    expect(pageLoad).toMatchObject({mainRequest: byId('page-2'), startTime: 1, contentLoadTime: 5, loadTime: 6});
    expect(PageLoad.forRequest(byId('image'))).toBe(pageLoad);
  });

  // 'old' has no page load because the log saw no navigation to 'page-1'. The kept requests of the
  // new page are added first, and what remains of the former list follows.
  test('"Preserve log" keeps the others, after those of the new page', () => {
    preserve(true);
    const old = byId('old');
    navigate('page-2');
    expect(events).toEqual(['reset, preserving', 'add page-2', 'add image', 'keep old']);
    expect([old.preserved, byId('image').preserved, PageLoad.forRequest(old)]).toEqual([true, false, null]);
  });

  // An activation ignores the loader: whatever this manager requested belongs to the page. The
  // first in the list becomes the main request, which is 'old' here although its loader differs
  // from that of 'image'.
  test('a prerendered page keeps all its requests', () => {
    const model = target.model(ResourceTreeModel)!;
    model.primaryPageChanged(model.mainFrame!, 'Activation');
    expect(events).toEqual(['reset', 'add old', 'add page-2', 'add image']);
    expect(PageLoad.forRequest(byId('image'))?.mainRequest).toBe(byId('old'));
  });

  // The log returns before it clears anything, hence no reset. 'old' had finished already, so
  // there is no update for it.
  test("the browser's own error page only ends what was running", () => {
    navigate('page-3', 'vavezo-error://error/');
    expect(events).toEqual(['update page-2', 'update image']);
  });

  test('where the document came by a redirect, the first hop is its main request', () => {
    // The same id with a `redirectResponse` splits the request in two. The first hop gets a new id
    // but keeps its place in the list, so 'image', which began in between, comes before the final
    // hop.
    request('page-2', {
      loaderId: 'page-2',
      url: 'https://a.test/new',
      redirectResponse: {url: 'https://a.test/page-2', status: 302, headers: {}},
    });
    navigate('page-2');
    expect(ids()).toEqual(['page-2:redirected.0', 'image', 'page-2']);
    expect(log.initiatorInfoForRequest(log.requests()[2])).toMatchObject({
      type: 'redirect',
      url: 'https://a.test/page-2',
    });
  });

  // The worker has a manager of its own, so its requests don't match the page by loader. They stay
  // if the page asked for the same URL no later: 'image' was requested at 1 by the page and at 2
  // by the worker, whereas the page didn't request 'other' at all.
  test("a service worker's requests stay when they answer one of the page", () => {
    const {target: worker} = createTarget({parentTarget: target, type: Type.ServiceWorker});
    const sessionId = worker.sessionId;
    for (const id of ['image', 'other']) {
      const event = {requestId: `worker-${id}`, loaderId: '', timestamp: 2, wallTime: 2, type: 'Fetch'};
      const reported = {url: `https://a.test/${id}`, method: 'GET', headers: {}};
      peer.emit('Network.requestWillBeSent', {...event, request: reported}, sessionId);
    }
    navigate('page-2');
    expect(ids()).toEqual(['page-2', 'image', 'worker-image']);
  });
});

test.each([
  ['accepted', {}, ['reset']],
  ['refused', () => Promise.reject(new ProtocolFailure('Method not found')), []],
])('a reload empties the log only when it is %s', async (_, answer, expected) => {
  request('old');
  events.length = 0;
  peer.on('Page.reload', answer);
  await target.model(ResourceTreeModel)!.reloadPage();
  expect(events).toEqual(expected);
  preserve(true);
  await target.model(ResourceTreeModel)!.reloadPage();
  // `events` isn't emptied in between, so the same expectation means that the second reload, with
  // "Preserve log", added nothing.
  expect(events).toEqual(expected);
});

test('a document that is requested before the reload is answered stays in the log', async () => {
  peer.on('Page.reload', {});
  const answered = target.model(ResourceTreeModel)!.reloadPage();
  // The type matters: a document that starts while a reload is pending marks it as begun, and the
  // answer then doesn't reset the log. Clearing is left to the navigation.
  request('new', {loaderId: 'new', type: 'Document'});
  await answered;
  expect(ids()).toEqual(['new']);
});

test('while nothing is recorded no request is logged, those that run are followed, and recording starts anew', () => {
  const record = Settings.instance().moduleSetting('network-log.record-log');
  request('a');
  record.set(false);
  request('b');
  finishRequest(peer, 'a');
  expect(events).toEqual(['add a', 'update a']);
  record.set(true);
  // 'b' began while nothing was recorded. It is neither in the log nor among the requests that
  // were running when it was cleared, so its end is ignored.
  finishRequest(peer, 'b');
  request('c');
  expect(events).toEqual(['add a', 'update a', 'reset', 'add c']);
  preserve(true);
  record.set(false);
  record.set(true);
  expect(ids()).toEqual(['c']);
});

// Clearing remembers the requests that still run, here 'socket' and 'slow', and their next event
// adds them again. 'done' has finished and stays away.
test('what still runs when the user clears the log returns with its next event, unless its page has gone', () => {
  const record = Settings.instance().moduleSetting('network-log.record-log');
  const frame = {opcode: 1, mask: false, payloadData: 'tea'};
  peer.emit('Network.webSocketCreated', {requestId: 'socket', url: 'wss://a.test/'});
  request('slow');
  request('done');
  finishRequest(peer, 'done');
  log.clearForUser();
  expect(ids()).toEqual([]);
  peer.emit('Network.webSocketFrameReceived', {requestId: 'socket', timestamp: 2, response: frame});
  finishRequest(peer, 'slow');
  expect(ids()).toEqual(['socket', 'slow']);

  record.set(false);
  log.clearForUser();
  // While recording is off, the event leaves the socket remembered instead of using that up. This
  // is why the frame at 4 can still bring it back.
  peer.emit('Network.webSocketFrameReceived', {requestId: 'socket', timestamp: 3, response: frame});
  expect(ids()).toEqual([]);
  record.set(true);
  peer.emit('Network.webSocketFrameReceived', {requestId: 'socket', timestamp: 4, response: frame});
  expect(ids()).toEqual(['socket']);
  // The request itself collects its frames, also those that arrive while it isn't in the log: at
  // 2, 3 and 4.
  expect(byId('socket').frames()).toHaveLength(3);

  log.clearForUser();
  // A page change forgets which requests were running, so the closing of the socket doesn't return
  // it to the log.
  navigate('page-2');
  peer.emit('Network.webSocketClosed', {requestId: 'socket', timestamp: 5});
  expect(ids()).toEqual([]);
});

describe('a preflight request', () => {
  const preflight = {initiator: {type: 'preflight', requestId: 'put'}, type: 'Preflight'};

  // A preflight that comes first waits under the id 'put'. Once that request arrives, the two are
  // linked before it is announced, so 'update check' precedes 'add put'. In the other order the
  // link exists when 'check' is added, and no update is needed.
  test.each([
    ['before', [['check', preflight], ['put']], ['add check', 'update check', 'add put']],
    ['after', [['put'], ['check', preflight]], ['add put', 'add check']],
  ] as const)('that comes %s what it is for is paired with it', (_, requests, expected) => {
    for (const [id, event] of requests) {
      request(id, event);
    }
    expect(events).toEqual(expected);
    expect(byId('put').preflightRequest()).toBe(byId('check'));
    expect(log.initiatorInfoForRequest(byId('check'))).toMatchObject({
      type: 'preflight',
      initiatorRequest: byId('put'),
    });
  });

  test('that the page did not cause is removed', () => {
    request('check', preflight);
    request('put');
    const corsErrorStatus = {corsError: 'UnexpectedPrivateNetworkAccess', failedParameter: ''};
    peer.emit('Network.loadingFailed', {requestId: 'check', timestamp: 2, errorText: '', corsErrorStatus});
    expect(events.at(-1)).toBe('remove check');
    expect([ids(), log.requestsForId('check')]).toEqual([['put'], []]);
  });
});

const frame = {functionName: 'f', scriptId: '7', url: 'https://a.test/a.js', lineNumber: 3, columnNumber: 4};
const ofFrame = {url: frame.url, lineNumber: 3, columnNumber: 4, scriptId: '7'};
const stack = {callFrames: [frame]};
// Pairs of what the protocol reports and what the log makes of it. For a script, the first call
// frame found on the way from the stack through its parents counts. If it comes from a parent,
// `stack` is null, as the frame isn't in the stack itself. A stack without any frame gives 'other'
// even if there is a URL, which is used just when there is no stack.
test.each([
  [
    {type: 'parser', url: 'https://a.test/', lineNumber: 1},
    {type: 'parser', url: 'https://a.test/', lineNumber: 1},
  ],
  [
    {type: 'script', stack},
    {type: 'script', ...ofFrame, stack},
  ],
  [
    {type: 'script', stack: {callFrames: [], parent: stack}},
    {type: 'script', ...ofFrame, stack: null},
  ],
  [
    {type: 'script', stack: {callFrames: [{...frame, url: ''}]}},
    {type: 'script', url: '<anonymous>'},
  ],
  [
    {type: 'script', stack: {callFrames: []}, url: 'https://a.test/b.js'},
    {type: 'other', url: ''},
  ],
  [
    {type: 'script', url: 'https://a.test/b.js', lineNumber: 5},
    {type: 'script', url: 'https://a.test/b.js', lineNumber: 5},
  ],
  [{type: 'preload'}, {type: 'preload', url: ''}],
  [{type: 'SignedExchange'}, {type: 'signedExchange', url: ''}],
  [undefined, {type: 'other', url: '', scriptId: null, stack: null, initiatorRequest: null}],
])('finds the initiator of a request, case %#', (initiator, expected) => {
  request('a', {initiator});
  expect(log.initiatorInfoForRequest(byId('a'))).toMatchObject(expected);
});

test('initiators are followed to the first request, also around a circle', () => {
  const from = (id: string) => ({initiator: {type: 'parser', url: `https://a.test/${id}`}});
  request('page');
  request('script', from('page'));
  request('data', from('script'));
  // An empty URL means that the initiator is unknown. This request makes sure that 'page', whose
  // initiator has no URL, isn't matched with it.
  request('nowhere', {url: ''});
  const {initiators, initiated} = log.initiatorGraphForRequest(byId('script'));
  // 'script' is listed among the initiated requests, too, since its own chain starts with itself.
  // 'page' isn't, as it has no initiator.
  expect(ids(initiators)).toEqual(['script', 'page']);
  expect([...initiated].map(ids)).toEqual([
    ['script', 'page'],
    ['data', 'script'],
  ]);
  expect(log.initiatorRequest(byId('page'))).toBeNull();

  // Found initiators are stored, even a null, so the chain is asked for after both requests exist.
  // It stops on meeting 'egg' a second time.
  request('egg', from('hen'));
  request('hen', from('egg'));
  expect(ids(log.initiatorChain(byId('egg')))).toEqual(['egg', 'hen']);
});

test('a script that reloads its page, which then loads it again, is not its own initiator', () => {
  // An initiator can't be younger than what it caused. 'client' starts at 6, too late for 'page'
  // at 5, but 'page' at 5 can have caused 'client' at 6.
  request('page', {initiator: {type: 'script', url: 'https://a.test/client'}, timestamp: 5});
  request('client', {initiator: {type: 'parser', url: 'https://a.test/page'}, timestamp: 6});
  expect(ids(log.initiatorChain(byId('client')))).toEqual(['client', 'page']);
  expect(ids(log.initiatorChain(byId('page')))).toEqual(['page']);
});

test('with "Preserve log", the requests of each load of a page begin with the document of that load', () => {
  preserve(true);
  const url = 'https://a.test/';
  // The documents start at 0 and 10, their scripts at 1 and 11. After the second navigation
  // 'page-3' is listed before 'page-2' with the same URL, and the script from 1 skips it because
  // 10 is later than 1.
  for (const [index, loaderId] of ['page-2', 'page-3'].entries()) {
    request(loaderId, {loaderId, url, timestamp: 10 * index});
    navigate(loaderId);
    request(`script of ${loaderId}`, {loaderId, initiator: {type: 'parser', url}, timestamp: 10 * index + 1});
  }
  for (const page of ['page-2', 'page-3']) {
    expect(ids(log.initiatorChain(byId(`script of ${page}`)))).toEqual([`script of ${page}`, page]);
  }
});

test('messages about the network appear in the Console and link to their request', () => {
  const initiator = {type: 'script', url: 'https://a.test/a.js', lineNumber: 8, stack};
  request('a', {initiator});
  const manager = target.model(NetworkManager)!;
  manager.dispatchEventToListeners('MessageGenerated', {message: 'Too large', requestId: 'a', warning: true});
  manager.dispatchEventToListeners('MessageGenerated', {message: 'Done', requestId: 'unknown', warning: false});
  const [warning, note] = target.model(ConsoleModel)!.messages();
  expect(warning).toMatchObject({
    source: 'network',
    level: 'warning',
    messageText: 'Too large',
    line: 8,
    stackTrace: stack,
  });
  expect(NetworkLog.requestForConsoleMessage(warning)).toBe(byId('a'));
  expect([note.level, NetworkLog.requestForConsoleMessage(note)]).toEqual(['info', null]);
});

test('finds the first request and response for a URL', () => {
  request('a', {url: 'https://a.test/x'});
  request('b', {url: 'https://a.test/x'});
  for (const [requestId, status] of [
    ['a', 200],
    ['b', 500],
  ]) {
    const response = {url: 'https://a.test/x', status, headers: {}};
    // The second response, with status 500, doesn't replace the first one for that URL.
    peer.emit('Network.responseReceived', {requestId, loaderId: '', timestamp: 2, type: 'Fetch', response});
  }
  expect(log.requestForURL('https://a.test/x')).toBe(byId('a'));
  expect(log.originalRequestForURL('https://a.test/x')).toMatchObject({method: 'GET'});
  expect(log.originalResponseForURL('https://a.test/x')?.status).toBe(200);
  log.reset(true);
  expect([log.requestForURL('https://a.test/x'), log.originalResponseForURL('https://a.test/x')]).toEqual([null, null]);
});

test('requests beside imported ones have the same clock, until those are gone', () => {
  const imported = NetworkRequest.createWithoutBackendRequest('har-0', 'https://a.test/old', '', null);
  imported.setIssueTime(1_600_000_000, 1_600_000_000);
  log.importRequests([imported]);
  preserve(true);
  request('page-2', {loaderId: 'page-2', timestamp: 10, wallTime: 1_700_000_000});
  // With "Preserve log" the imported request stays, and so does its clock. Times then count from
  // the wall time of the request: 12 is 2 seconds after its start at 10, and 13 is 3 seconds
  // after.
  navigate('page-2');
  finishRequest(peer, 'page-2', 0, 12);
  peer.emit('Page.loadEventFired', {timestamp: 13});
  const {startTime, endTime, duration} = byId('page-2');
  expect([startTime, endTime, duration]).toEqual([1_700_000_000, 1_700_000_002, 2]);
  expect(PageLoad.forRequest(byId('page-2'))).toMatchObject({startTime: 1_700_000_000, loadTime: 1_700_000_003});

  preserve(false);
  request('page-3', {loaderId: 'page-3', timestamp: 20, wallTime: 1_700_000_010});
  expect(byId('page-3').issueTime()).toBe(1_700_000_010);
  // The imported request leaves, and with it the need for the time of day. 'page-3' is set back to
  // its own clock before its page load is made, so that both start at 20.
  navigate('page-3');
  request('later', {loaderId: 'page-3', timestamp: 21, wallTime: 1_700_000_011});
  expect(['page-3', 'later'].map(id => byId(id).issueTime())).toEqual([20, 21]);
  expect(PageLoad.forRequest(byId('later'))?.startTime).toBe(20);
});

test('requests of a process that was started again come after those of the former one', () => {
  for (const [index, timestamp] of [9, 1].entries()) {
    // Replaces the shared `peer`, so that `request` reports to the new process.
    ({peer} = createTarget({type: Type.NODE, id: `process-${index}`}));
    request(`node-${index}`, {timestamp, wallTime: 1_700_000_000 + index});
    finishRequest(peer, `node-${index}`, 0, timestamp + 2);
  }
  // By their own clocks the second process, at 1, would seem to start before the first, at 9. The
  // wall time puts it one second later instead.
  const times = log.requests().map(({startTime, endTime}) => [startTime, endTime]);
  expect(times).toEqual([
    [1_700_000_000, 1_700_000_002],
    [1_700_000_001, 1_700_000_003],
  ]);
});
