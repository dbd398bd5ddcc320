/*
 * Tests how a frame's resource loads, searches and describes its content, how the origin manager
 * reports changes, and how a storage key is split. Before each test a new target and a protocol
 * peer are set up; the peer plays the backend, with answers set by `on` and requests counted by
 * `sent`. The resources under test have no network request, so their content and searches go
 * through the `Page` commands that the peer answers.
 */
import {beforeEach, expect, test} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {SecurityOriginManager} from '#core/sdk/storage/SecurityOriginManager.ts';
import {parseStorageKey} from '#core/sdk/storage/StorageKeyManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ProtocolFailure, type ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {Resource} from './Resource.ts';
import {ResourceTreeModel} from './ResourceTreeModel.ts';

let peer: ProtocolPeer;
let target: Target;

beforeEach(() => {
  createSettings();
  registerModels();
  ({target, peer} = createTarget());
});

/**
 * The default date is deliberately invalid: `new Date(NaN)` is still an object, so a plain null
 * check wouldn't catch it.
 */
const make = (frameId: string | null, mimeType = 'text/plain', lastModified = new Date(Number.NaN)) => {
  const model = target.model(ResourceTreeModel) as ResourceTreeModel;
  const url = 'https://a.example/x.txt';
  return new Resource(model, null, url, url, frameId, '1', resourceTypes.Document, mimeType, lastModified, null);
};

test('content is loaded once, and again after a failure', async () => {
  const resource = make('f');
  peer.on('Page.getResourceContent', () => {
    throw new ProtocolFailure('Method not found: Page.getResourceContent');
  });
  expect(await resource.requestContentData()).toEqual({error: 'Method not found: Page.getResourceContent'});
  peer.on('Page.getResourceContent', {content: btoa('text'), base64Encoded: true});
  // Both calls start before an answer arrives and share one load. Together with the failed attempt
  // above that makes 2 requests, not 3.
  await Promise.all([resource.requestContentData(), resource.requestContentData()]);
  expect(resource.content).toBe('text');
  expect(peer.sent('Page.getResourceContent')).toHaveLength(2);
});

const NOT_KEPT = 'Content unavailable. Resource was not cached';

// The same text can arrive as a protocol error or as the content of a successful answer; both have
// to end in the same advice.
test.each([
  ['as an error', () => Promise.reject(new ProtocolFailure(NOT_KEPT))],
  ['as its text', {content: NOT_KEPT, base64Encoded: false}],
])(
  'for a document that the browser may not store, which it says %s, there is the advice to reload',
  async (_, answer) => {
    peer.on('Page.getResourceContent', answer);
    expect(await make('f').requestContentData()).toEqual({error: expect.stringMatching(/Reload the page/)});
  },
);

test('a search finds each place in the lines that the backend names', async () => {
  peer.on('Page.searchInResource', {result: [{lineNumber: 3, lineContent: 'a b a'}]});
  const found = await make('f').searchInContent('a', true, false);
  // In 'a b a' the query is found at columns 0 and 4, so one line from the backend becomes two
  // matches.
  expect(found.map(({lineNumber, columnNumber}) => [lineNumber, columnNumber])).toEqual([
    [3, 0],
    [3, 4],
  ]);
  // Without a frame ID the search ends before anything is sent, so the count below stays at 1.
  expect(await make(null).searchInContent('a', true, false)).toEqual([]);
  expect(peer.sent('Page.searchInResource')).toHaveLength(1);
});

test('a document that is a script counts as one, and an impossible date as none', () => {
  expect(make('f', 'text/javascript').contentType()).toBe(resourceTypes.Script);
  expect([make('f').lastModified(), make('f').contentSize()]).toEqual([null, null]);
});

test('removed origins are announced before new ones', () => {
  const manager = target.model(SecurityOriginManager) as SecurityOriginManager;
  const log: string[] = [];
  manager.addEventListener('SecurityOriginAdded', ({data}) => log.push(`+${data}`));
  manager.addEventListener('SecurityOriginRemoved', ({data}) => log.push(`-${data}`));
  manager.addEventListener('MainSecurityOriginChanged', ({data}) => log.push(`${data.unreachableMainSecurityOrigin}`));
  manager.updateSecurityOrigins(new Set(['a', 'b']));
  manager.updateSecurityOrigins(new Set(['b', 'c']));
  // The same set again changes nothing and must add nothing to the log.
  manager.updateSecurityOrigins(new Set(['b', 'c']));
  // The empty string is reported as null, hence the 'null' at the end of the log.
  manager.setMainSecurityOrigin('b', '');
  expect(log).toEqual(['+a', '+b', '-a', '+c', 'null']);
});

test('a storage key is parsed into its origin and its other parts', () => {
  // After each ^ the first character is the key and the rest the value: ^31 gives '3' and '1'.
  const {origin, components} = parseStorageKey('https://a.example/^0https://b.example^31');
  expect(origin).toBe('https://a.example');
  expect([...components]).toEqual([
    ['0', 'https://b.example'],
    ['3', '1'],
  ]);
});
