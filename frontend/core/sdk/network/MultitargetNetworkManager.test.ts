/*
 * Checks the network settings shared by all targets through the commands that a test peer records
 * and the events that are dispatched. Every test starts with fresh settings and a new instance,
 * because both are shared state. The later tests pause a response at the peer, let registered
 * handlers answer it, and look at the resulting command and at the request in the manager.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {createNetworkManager, startRequest} from '#testing/network.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {MultitargetNetworkManager, type RequestInterceptor} from './MultitargetNetworkManager.ts';
import {
  ConditionsSerializer,
  connectionType,
  Fast4GConditions,
  NoThrottlingConditions,
  networkConditionsEqual,
  OfflineConditions,
  Slow3GConditions,
} from './NetworkConditions.ts';
import {InterceptedRequest} from './RequestInterception.ts';

let settings: MultitargetNetworkManager;
let events: string[];

beforeEach(() => {
  // The settings must exist first, as the constructor of the instance reads them. With forceNew,
  // the previous instance is also detached from the targets and its settings.
  createSettings();
  settings = MultitargetNetworkManager.instance({forceNew: true});
  events = [];
  for (const event of ['ConditionsChanged', 'UserAgentChanged', 'BlockedPatternsChanged'] as const) {
    settings.addEventListener(event, () => events.push(event));
  }
});

/** The commands that a new target receives after its network domain was enabled. */
function sentToNewTarget(): string[] {
  const methods = createNetworkManager().peer.methods();
  // Setting the debug stack is taken as the last command of enabling; what follows it comes from
  // the shared settings.
  return methods.slice(methods.indexOf('Network.setAttachDebugStack') + 1);
}

test('a new target receives all settings that differ from the defaults', async () => {
  expect(sentToNewTarget()).toEqual([]);
  settings.setExtraHTTPHeaders({a: 'b'});
  settings.setUserAgentOverride('Browser/1', null);
  settings.setBlockedPatterns([{url: '*', enabled: true}]);
  settings.setBlockingEnabled(true);
  await settings.setInterceptionHandlerForPatterns([{urlPattern: '*'}], async () => {});
  settings.setCustomAcceptedEncodingsOverride(['br']);
  settings.setNetworkConditions(Slow3GConditions);
  // The peer is new, so these commands come from modelAdded, in its order, and not from the
  // setters called above.
  expect(sentToNewTarget()).toEqual([
    'Network.setExtraHTTPHeaders',
    'Network.setUserAgentOverride',
    'Network.setBlockedURLs',
    'Fetch.enable',
    'Network.setAcceptedEncodings',
    'Network.emulateNetworkConditions',
  ]);
});

test('the accepted encodings are also sent as a header, beside those of extensions', () => {
  const {peer} = createNetworkManager();
  settings.setExtraHTTPHeaders({a: 'b'});
  settings.setCustomAcceptedEncodingsOverride(['gzip', 'br']);
  settings.setCustomAcceptedEncodingsOverride([]);
  settings.clearCustomAcceptedEncodingsOverride();
  // An empty list is still an override and becomes identity, whereas clearing removes the header.
  // Each change sends the header a again, since the headers go out as a whole.
  expect(peer.sent('Network.setExtraHTTPHeaders')).toEqual([
    {headers: {a: 'b'}},
    {headers: {a: 'b', 'Accept-Encoding': 'gzip, br'}},
    {headers: {a: 'b', 'Accept-Encoding': 'identity'}},
    {headers: {a: 'b'}},
  ]);
});

test('throttling reaches the targets and ends again', () => {
  const {peer} = createNetworkManager();
  settings.setNetworkConditions(OfflineConditions);
  // Only the latency throttles here: the negative speeds and packet loss are sent as 0, and
  // offline stays false because -1 is not 0.
  settings.setNetworkConditions({title: 'Slow wifi', download: -1, upload: -1, latency: 100, packetLoss: -1});
  settings.setNetworkConditions(NoThrottlingConditions);
  // toEqual ignores keys that are undefined, such as the packet loss of the offline conditions.
  expect(peer.sent('Network.emulateNetworkConditions')).toEqual([
    {offline: true, latency: 0, downloadThroughput: 0, uploadThroughput: 0, connectionType: 'none'},
    {offline: false, latency: 100, downloadThroughput: 0, uploadThroughput: 0, packetLoss: 0, connectionType: 'wifi'},
    {offline: false, latency: 0, downloadThroughput: 0, uploadThroughput: 0},
  ]);
  expect(events).toEqual(['ConditionsChanged', 'ConditionsChanged', 'ConditionsChanged']);
  expect([connectionType(Fast4GConditions), connectionType(NoThrottlingConditions)]).toEqual(['cellular4g', 'other']);
});

test('conditions are equal when they have the same name and do the same, also after they were stored', () => {
  const serializer = new ConditionsSerializer();
  const stored = serializer.parse(serializer.stringify(Slow3GConditions));
  expect(stored.title).toBe('3G');
  expect(networkConditionsEqual(stored, Slow3GConditions)).toBe(true);
  expect(networkConditionsEqual({...stored, latency: 1}, Slow3GConditions)).toBe(false);
  const {download, upload, latency} = Slow3GConditions;
  expect(networkConditionsEqual({title: 'Mine', download, upload, latency}, Slow3GConditions)).toBe(false);
});

test('a custom user agent goes before the override', () => {
  const {peer} = createNetworkManager();
  settings.setCustomUserAgentOverride('Custom');
  settings.setUserAgentOverride('Override', null);
  // The later override is stored but not sent, as the custom user agent hides it. Its event is
  // dispatched all the same.
  expect(peer.sent('Network.setUserAgentOverride')).toEqual([{userAgent: 'Custom'}]);
  expect([settings.currentUserAgent(), events]).toEqual(['Custom', ['UserAgentChanged']]);
});

test("templates get this browser's version", () => {
  const metadata = {brands: [{brand: 'B', version: '%s'}], fullVersion: '%s'} as Protocol.Emulation.UserAgentMetadata;
  vi.stubGlobal('navigator', {userAgent: 'Other/1'});
  // Without a known version the template comes back with its placeholder.
  expect(MultitargetNetworkManager.patchUserAgentWithVavezoVersion('X/%s')).toBe('X/%s');
  vi.stubGlobal('navigator', {userAgent: 'Mozilla/5.0 Vavezo/120.0.6099.5 Safari'});
  // The first %s takes the full version, the second the major version with a fixed rest.
  expect(MultitargetNetworkManager.patchUserAgentWithVavezoVersion('X/%s Y/%s')).toBe('X/120.0.6099.5 Y/120.0.100.0');
  vi.stubGlobal('navigator', {
    userAgent: 'Mozilla/5.0 AppleWebKit/537.36 (KHTML, like Gecko) HeadlessTea/120.0.6099.5',
  });
  expect(MultitargetNetworkManager.patchUserAgentWithVavezoVersion('X Vavezo/%s')).toBe('X Tea/120.0.6099.5');
  // A version that was already filled in stays; only the name before it is replaced.
  expect(MultitargetNetworkManager.patchUserAgentWithVavezoVersion('stored Vavezo/9.1')).toBe('stored Tea/9.1');
  MultitargetNetworkManager.patchUserAgentMetadataWithVavezoVersion(metadata);
  vi.unstubAllGlobals();
  expect(metadata).toEqual({brands: [{brand: 'B', version: '120'}], fullVersion: '120.0.6099.5'});
});

test('blocking sends the enabled patterns, and an empty list once when it ends', () => {
  const {peer} = createNetworkManager();
  settings.setBlockedPatterns([
    {url: 'a', enabled: true},
    {url: 'b', enabled: false},
  ]);
  settings.setBlockingEnabled(true);
  settings.setBlockingEnabled(false);
  settings.setBlockedPatterns([]);
  // Four changes lead to two commands: the first finds blocking still off, and the last finds no
  // URLs either before or after.
  expect(peer.sent('Network.setBlockedURLs')).toEqual([{urls: ['a']}, {urls: []}]);
  expect([settings.isBlocking(), events.length]).toEqual([false, 4]);
});

// ---- Interception

test('patterns set in one task are sent together, and the cache is disabled', async () => {
  const {peer} = createNetworkManager();
  const handler = async () => {};
  // Not awaited, so that both registrations happen before the microtask of the update runs and
  // share it.
  void settings.setInterceptionHandlerForPatterns([{urlPattern: 'a'}], handler);
  await settings.setInterceptionHandlerForPatterns([{urlPattern: 'b'}], async () => {});
  await settings.setInterceptionHandlerForPatterns([], handler);
  // Removing the first handler with an empty list takes away only its own pattern, so b remains.
  expect(peer.sent('Fetch.enable')).toEqual([
    {patterns: [{urlPattern: 'a'}, {urlPattern: 'b'}]},
    {patterns: [{urlPattern: 'b'}]},
  ]);
  expect(Settings.instance().moduleSetting('cache-disabled').get()).toBe(true);
});

/** Pauses a response and lets the handlers process it. */
async function pause(peer: ProtocolPeer, ...handlers: RequestInterceptor[]): Promise<void> {
  for (const handler of handlers) {
    // The handlers count as soon as they are registered, so the response can be paused before the
    // peer has got the patterns.
    void settings.setInterceptionHandlerForPatterns([{urlPattern: '*'}], handler);
  }
  peer.emit('Fetch.requestPaused', {
    requestId: 'pause',
    networkId: 'r',
    request: {url: 'https://h/x'},
    resourceType: 'Fetch',
    responseStatusCode: 304,
    responseHeaders: [
      {name: 'Content-Type', value: 'text/html; charset=UTF-8'},
      {name: 'set-cookie', value: 'a=1'},
    ],
  });
  await peer.settled();
}

test('a paused request goes on when no handler answers, even if one fails', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const {peer} = createNetworkManager();
  const silent = vi.fn(async () => {});
  // The rejection is logged and the next handler is asked. As neither answers, the request is
  // continued with its id alone.
  await pause(peer, () => Promise.reject(new Error('broken handler')), silent);
  expect(silent).toHaveBeenCalledOnce();
  expect(error).toHaveBeenCalledOnce();
  expect(peer.sent('Fetch.continueRequest')).toEqual([{requestId: 'pause'}]);
});

test.each([
  [true, 200],
  [false, 304],
])('a fulfilled response with its body overridden: %s', async (isOverridden, responseCode) => {
  const {peer, manager} = createNetworkManager();
  // The manager must know the request under the networkId of the pause, so that the answer can be
  // recorded on it.
  startRequest(peer, 'r');
  const headers = [{name: 'set-cookie', value: 'b=2'}];
  const late = vi.fn(async () => {});
  const fulfill: RequestInterceptor = async request => {
    expect(request.getMimeTypeAndCharset()).toEqual({mimeType: 'text/html', charset: 'utf-8'});
    await request.continueRequestWithContent(new Blob(['hi']), false, headers, isOverridden);
  };
  await pause(peer, fulfill, late);
  // An overridden body turns the 304 of the pause into 200; otherwise the status is kept. The body
  // aGk= is hi in Base64.
  expect(peer.sent('Fetch.fulfillRequest')).toEqual([
    {requestId: 'pause', responseCode, body: 'aGk=', responseHeaders: headers},
  ]);
  const request = manager.requestForId('r')!;
  expect(request.setCookieHeaders.map(({value}) => value)).toEqual(['a=1', 'b=2']);
  expect([request.wasIntercepted(), request.hasOverriddenContent]).toEqual([true, isOverridden]);
  expect(late).not.toHaveBeenCalled();
});

// An overriding cookie takes the place of existing ones with its name: in the first case b=2 gives
// way to b=3, c=4 is appended and a=1 stays. Duplicates within one list survive, as a=2 and a=3 do
// in the last case, where the value without an equals sign appears only once in the result.
test.each([
  [
    ['a=1', 'b=2'],
    ['b=3', 'c=4'],
    ['a=1', 'b=3', 'c=4'],
  ],
  [['a=1; Path=/', 'a=2'], [], ['a=1; Path=/', 'a=2']],
  [
    ['word', 'a=1'],
    ['word', 'a=2', 'a=3'],
    ['word', 'a=2', 'a=3'],
  ],
])('cookies %j overridden by %j', (existing, override, merged) => {
  const headers = (values: string[]) => values.map(value => ({name: 'set-cookie', value}));
  expect(InterceptedRequest.mergeSetCookieHeaders(headers(existing), headers(override))).toEqual(headers(merged));
});
