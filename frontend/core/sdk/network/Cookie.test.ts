/*
 * Checks how cookies are built from protocol objects and headers, how block reasons are worded,
 * and how the model reads, saves and deletes cookies. The tests of the model share the variables
 * model and peer, which createModel fills, so each of them awaits it first. The peer answers
 * protocol commands with canned replies and records what was sent, which is how requests are
 * verified.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {SecurityOriginManager} from '#core/sdk/storage/SecurityOriginManager.ts';
import {StorageKeyManager} from '#core/sdk/storage/StorageKeyManager.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {Cookie} from './Cookie.ts';
import {CookieModel} from './CookieModel.ts';
import {CookieParser, parseCookieHeader} from './CookieParser.ts';
import {
  cookieBlockedReasonToAttribute,
  cookieExemptionReasonToUiString,
  setCookieBlockedReasonToAttribute,
  setCookieBlockedReasonToUiString,
} from './cookieReasons.ts';
import {NetworkManager} from './NetworkManager.ts';

/**
 * The defaults describe a session cookie, marked by the expiry -1. The given fields are spread
 * last, so they win.
 */
const protocolCookie = (fields: Partial<Protocol.Network.Cookie> = {}): Protocol.Network.Cookie => ({
  name: 'n',
  value: 'v',
  domain: 'example.com',
  path: '/',
  expires: -1,
  size: 2,
  httpOnly: false,
  secure: false,
  session: true,
  priority: 'Medium',
  sourceScheme: 'NonSecure',
  sourcePort: 80,
  ...fields,
});

test('a cookie is identified by its key and has a URL', () => {
  // A missing domain, path and partition each show as a dash, so the name stays in second place.
  expect(new Cookie('n', 'v').key()).toBe('- n - -');
  const cookie = Cookie.fromProtocolCookie(
    protocolCookie({
      secure: true,
      sourcePort: 8443,
      partitionKey: {topLevelSite: 'https://top.example', hasCrossSiteAncestor: true},
    }),
  );
  expect(cookie.key()).toBe('example.com n / https://top.example cross_site');
  expect(cookie.url()).toBe('https://example.com:8443/');
  expect(Cookie.fromProtocolCookie(protocolCookie()).url()).toBe('http://example.com/');
  expect(Cookie.fromProtocolCookie(protocolCookie({partitionKeyOpaque: true})).partitionKeyOpaque()).toBe(true);
});

// A host must end with the domain including its dot, which is why badexample.com fails. Without
// the dot, only the identical host matches.
test.each([
  ['.example.com', 'example.com', true],
  ['.example.com', 'api.example.com', true],
  ['.example.com', 'badexample.com', false],
  ['example.com', 'example.com', true],
  ['example.com', 'api.example.com', false],
])('domain %s, host %s: %s', (domain, host, matches) => {
  expect(Cookie.isDomainMatch(domain, host)).toBe(matches);
});

test('Set-Cookie headers are read line by line', () => {
  const [first, second] = CookieParser.parseSetCookie('a=b; Path=/; HttpOnly\nc=d; Secure; Max-Age=0', '.Example.com')!;
  expect([first.name(), first.value(), first.path(), first.httpOnly(), first.domain()]).toEqual([
    'a',
    'b',
    '/',
    true,
    'example.com',
  ]);
  expect(first.getCookieLine()).toBe('a=b; Path=/; HttpOnly');
  // The size is the length of the line without its line break, attributes included.
  expect([first.size(), second.size()]).toEqual([21, 22]);
  expect(second.secure()).toBe(true);
  // Max-Age is the text '0', which is truthy, so the cookie expires at the given time plus 0
  // instead of counting as a session cookie.
  expect(second.expiresDate(new Date(5))).toEqual(new Date(5));
  const [nameless] = CookieParser.parseSetCookie('word')!;
  expect([nameless.name(), nameless.value()]).toEqual(['', 'word']);
  expect(CookieParser.parseSetCookie(undefined)).toBeNull();

  // The empty part between two semicolons is skipped, a leading equals sign gives an empty name,
  // and a line with a mere semicolon produces no cookie.
  const odd = CookieParser.parseSetCookie('a=1;; Path=/\n=word; Secure\n;\nb=2')!;
  expect(odd.map(cookie => [cookie.name(), cookie.value(), cookie.path(), cookie.secure()])).toEqual([
    ['a', '1', '/', false],
    ['', 'word', undefined, true],
    ['b', '2', undefined, false],
  ]);
});

test('invalid parts of a cookie are reported, and the rest is kept', () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  expect(CookieParser.parseSetCookie('a=b; Foo=1; Secure')![0].secure()).toBe(true);
  expect(CookieParser.parseSetCookie('a=b; =x\nc=d')).toHaveLength(2);
  // The second message quotes the whole remaining header, not just the bad part, so it includes
  // the next line.
  expect(error.mock.calls.flat()).toEqual([
    'Failed getting cookie attribute: Foo',
    'Failed parsing cookie header before: =x\nc=d',
  ]);
});

test('reasons name the attribute to blame', () => {
  expect(setCookieBlockedReasonToUiString('SameSiteStrict')).toContain('"SameSite=Strict" attribute but came from');
  expect(setCookieBlockedReasonToUiString('SchemefulSameSiteStrict')).toContain('has a different scheme');
  expect(setCookieBlockedReasonToAttribute('InvalidPrefix')).toBe('name');
  expect(cookieBlockedReasonToAttribute('DomainMismatch')).toBe('domain');
  expect(setCookieBlockedReasonToAttribute('UserPreferences')).toBeNull();
  expect([setCookieBlockedReasonToUiString('NotOnPath'), cookieExemptionReasonToUiString(undefined)]).toEqual(['', '']);
});

// ---- The model

let model: CookieModel;
let peer: ProtocolPeer;

// The model registry and the experiments outlive a test, so they are cleared and filled again
// before each one.
beforeEach(async () => {
  createSettings();
  SDKModel.registeredModels.clear();
  for (const model of [
    ResourceTreeModel,
    RuntimeModel,
    NetworkManager,
    CookieModel,
    SecurityOriginManager,
    StorageKeyManager,
  ]) {
    SDKModel.register(model, {capabilities: 0, autostart: false});
  }
  experiments.clearForTest();
  experiments.register('experimental-cookie-features', '');
});

/**
 * The replies are set up before the target is created, so that commands sent during its creation
 * already find them. Waiting for the peer lets that traffic finish before a test goes on.
 */
async function createModel(): Promise<void> {
  peer = new ProtocolPeer();
  const resource = (url: string) => ({url, type: 'Document', mimeType: 'text/html'});
  peer.on('Page.getResourceTree', {
    frameTree: {
      frame: {id: 'f', loaderId: 'l', url: 'https://a.example/', securityOrigin: 'https://a.example', mimeType: ''},
      resources: [resource('https://a.example/'), resource('https://cdn.example/x.js')],
    },
  });
  peer.on('Network.getCookies', {cookies: [protocolCookie({domain: 'a.example'})]});
  peer.on('Network.setCookie', {success: true});
  model = createTarget({peer}).target.model(CookieModel)!;
  await peer.settled();
}

test('the cookies of an origin include those of its resources and the blocked ones', async () => {
  await createModel();
  const blocked = new Cookie('blocked', '');
  const replacing = new Cookie('blocked', 'again');
  model.addBlockedCookie(blocked, [{attribute: null, uiString: 'why'}]);
  // Both cookies have the key '- blocked - -', so this one takes the place of the first, whose
  // reasons are dropped.
  model.addBlockedCookie(replacing, [{attribute: null, uiString: 'why'}]);
  const cookies = await model.getCookiesForDomain('https://a.example');
  expect(cookies.map(cookie => cookie.name())).toEqual(['n', 'blocked']);
  // One command is sent for the origin. It includes the script from another host, because the
  // document of this origin requested it.
  expect(peer.sent('Network.getCookies')).toEqual([{urls: ['https://a.example/', 'https://cdn.example/x.js']}]);
  expect([...model.getCookieToBlockedReasonsMap().keys()]).toEqual([replacing]);
});

// Milliseconds are rounded down to whole seconds: 1,700,000,000,500 becomes 1,700,000,000. The
// negative time that marks a session cookie is sent as no expiry at all.
test.each([
  ['a time', 1_700_000_000_500, 1_700_000_000],
  ['a text', 'Wed, 21 Oct 2099 07:28:00 GMT', 4_096_250_880],
  ['the end of its session', -1000, undefined],
])('a cookie is saved with its expiry given as %s', async (_name, expires, seconds) => {
  await createModel();
  const cookie = Cookie.fromProtocolCookie(protocolCookie());
  cookie.addAttribute('expires', expires);
  expect(await model.saveCookie(cookie)).toBe(true);
  const [sent] = peer.sent('Network.setCookie');
  // The domain example.com has no leading dot, so it is sent empty and the URL identifies the
  // host.
  expect(sent).toMatchObject({domain: '', url: 'http://example.com/'});
  expect(sent['expires']).toBe(seconds);
});

test('a refused cookie is not saved; clearing deletes what matches an origin', async () => {
  await createModel();
  peer.on('Network.setCookie', {success: false});
  expect(await model.saveCookie(Cookie.fromProtocolCookie(protocolCookie()))).toBe(false);
  const blocked = Cookie.fromProtocolCookie(protocolCookie({domain: 'a.example'}));
  model.addBlockedCookie(blocked, null);
  await model.deleteCookie(blocked);
  // The browser may store another cookie with its name.
  expect(peer.sent('Network.deleteCookies')).toEqual([]);
  const other = Cookie.fromProtocolCookie(protocolCookie({domain: 'other.example'}));
  model.addBlockedCookie(other, null);
  // This cookie was never added as blocked, so the browser is asked to delete it. That is the
  // first recorded command, which slice(1) skips below.
  await model.deleteCookie(Cookie.fromProtocolCookie(protocolCookie({name: 'old'})));
  expect(await model.getCookiesForDomain('https://b.example')).toEqual([other]);
  // Only the stored cookie matches the origin and is deleted in the browser, but all blocked
  // cookies are forgotten, even the one of other.example.
  await model.clear(undefined, 'https://a.example');
  expect(peer.sent('Network.deleteCookies').slice(1)).toEqual([{name: 'n', domain: 'a.example', path: '/'}]);
  expect(await model.getCookiesForDomain('https://b.example')).toEqual([]);
});

test('a Cookie header may contain a cookie without a name', () => {
  // Each pair is split at its first equals sign, so 'x=y' survives as a value.
  const cookies = parseCookieHeader('a=1; word; b=x=y; =z');
  expect(cookies.map(cookie => [cookie.name(), cookie.value()])).toEqual([
    ['a', '1'],
    ['', 'word'],
    ['b', 'x=y'],
    ['', 'z'],
  ]);
});
