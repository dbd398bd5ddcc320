/*
 * Drives a manager through a page resource loader whose download is replaced by `loadOverride`,
 * which answers from `content` and logs each address in `loaded`. The shared variables are rebuilt
 * before each test, and listeners write the manager's events to `events` in order. Most tests
 * attach a map, await the client's promise, then compare events and lookups.
 */
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import type {LoadedResource} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {PageResourceLoader} from '#core/sdk/page/PageResourceLoader.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {Events, type SourceMapClient, SourceMapManager, tryLoadSourceMap} from './SourceMapManager.ts';

const MAP = '{"version": 3, "sources": ["a.ts"], "mappings": "AAAA"}';

let target: Target;
let manager: SourceMapManager<SourceMapClient>;
let client: SourceMapClient;
let events: string[];
let content: string;
let loaded: string[];

beforeEach(() => {
  createSettings();
  registerModels();
  ({target} = createTarget());
  target.setInspectedURL('http://shop.example/index.html');
  content = MAP;
  loaded = [];
  PageResourceLoader.instance({
    forceNew: true,
    loadOverride: async url => {
      loaded.push(url);
      // Empty content stands for a failed download. It is read at load time, so a test may still
      // change `content` after the set-up.
      const success = Boolean(content);
      return {success, content, errorDescription: {statusCode: 0, message: success ? '' : 'gone'}} as LoadedResource;
    },
  });
  manager = new SourceMapManager(target);
  client = {createPageResourceLoadInitiator: () => ({target, frameId: null, initiatorUrl: null})};
  events = [];
  for (const name of Object.values(Events)) {
    manager.addEventListener(name, () => events.push(name.replace('SourceMap', '')));
  }
});

afterEach(() => {
  vi.restoreAllMocks();
  PageResourceLoader.removeInstance();
});

test('a map is looked for beside the script, and the script beside the page', async () => {
  manager.attachSourceMap(client, 'js/app.js', 'app.js.map');
  expect([events, manager.sourceMapForClient(client)]).toEqual([['WillAttach'], undefined]);
  // The entry is stored as soon as attaching starts, so a second call throws even though no map
  // has arrived yet.
  expect(() => manager.attachSourceMap(client, 'js/app.js', 'app.js.map')).toThrow(
    'already attached or being attached',
  );
  const map = await manager.sourceMapForClientPromise(client);
  expect([map?.compiledURL(), map?.sourceURLs(), loaded]).toEqual([
    'http://shop.example/js/app.js',
    ['http://shop.example/js/a.ts'],
    ['http://shop.example/js/app.js.map'],
  ]);
  expect([manager.sourceMapForClient(client), manager.clientForSourceMap(map!)]).toEqual([map, client]);
  manager.detachSourceMap(client);
  // The second call finds no entry and returns without an event, hence a single 'Detached' below.
  manager.detachSourceMap(client);
  expect([events, manager.clientForSourceMap(map!)]).toEqual([['WillAttach', 'Attached', 'Detached'], undefined]);
});

// The first three texts yield no payload. The last has a `sections` array, so it gets through
// `parseSourceMap` and fails only when the `SourceMap` is built.
test.each([
  ['', 'nothing'],
  ['<html>', 'no JSON'],
  ['[]', 'no map'],
  ['{"sections": [{"offset": {"line": 0, "column": 0}, "map": {}}]}', 'a broken map'],
])('%j is a failure: %s', async text => {
  content = text;
  manager.attachSourceMap(client, 'app.js', 'app.js.map');
  expect(await manager.sourceMapForClientPromise(client)).toBeUndefined();
  expect(events).toEqual(['WillAttach', 'FailedToAttach']);
  // A failed client keeps its entry until it is detached, and detaching without a map reports
  // 'FailedToAttach' again, making three events.
  manager.detachSourceMap(client);
  expect(events).toHaveLength(3);
});

test.each([`)]}'\n${MAP}`, `\uFEFF${MAP}`])('%j is read', async text => {
  content = text;
  expect(await tryLoadSourceMap('a.map', {target, frameId: null, initiatorUrl: null})).toEqual(JSON.parse(MAP));
  content = '';
  expect(await tryLoadSourceMap('a.map', {target, frameId: null, initiatorUrl: null})).toBeNull();
});

test('a map that is detached while it loads is never attached', async () => {
  manager.attachSourceMap(client, 'app.js', 'app.js.map');
  // The promise has to be taken before detaching, because afterwards the client has no entry and
  // the lookup gives undefined.
  const loading = manager.sourceMapForClientPromise(client);
  manager.detachSourceMap(client);
  // Waiters still get the finished map; only its registration and the 'Attached' event are
  // skipped.
  expect(await loading).toBeDefined();
  expect([events, manager.sourceMapForClient(client)]).toEqual([['WillAttach', 'FailedToAttach'], undefined]);
});

test('without a URL nothing is attached, and a URL can follow', async () => {
  // An empty URL leaves no entry, so the next call doesn't throw.
  manager.attachSourceMap(client, 'app.js', '');
  manager.attachSourceMap(client, 'app.js', 'app.js.map');
  expect(await manager.sourceMapForClientPromise(client)).toBeDefined();
});

test('while disabled, maps are remembered silently', async () => {
  manager.setEnabled(false);
  manager.attachSourceMap(client, 'app.js', 'app.js.map');
  expect([events, await manager.sourceMapForClientPromise(client)]).toEqual([[], undefined]);
  // Enabling re-attaches with a new entry and so a new promise; the one awaited above had already
  // resolved to undefined.
  manager.setEnabled(true);
  expect(await manager.sourceMapForClientPromise(client)).toBeDefined();
  manager.setEnabled(false);
  expect([events, manager.sourceMapForClient(client)]).toEqual([['WillAttach', 'Attached', 'Detached'], undefined]);
});

describe('a listener', () => {
  test('can refuse a map', () => {
    manager.addEventListener('SourceMapWillAttach', ({data}) => manager.cancelAttachSourceMap(data.client));
    manager.attachSourceMap(client, 'app.js', 'app.js.map');
    // Cancelling happens inside the `attachSourceMap` call, so both events are there without
    // awaiting, and no download was requested.
    expect([events, loaded]).toEqual([['WillAttach', 'FailedToAttach'], []]);
    const log = vi.spyOn(console, 'error').mockReturnValue();
    manager.cancelAttachSourceMap(client);
    expect(log.mock.lastCall).toEqual(['cancel attach source map requested but no source map was being attached']);
  });
});
