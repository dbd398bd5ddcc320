/*
 * Checks the loader at two depths. Where loadOverride is given, the network is replaced, so that
 * slots, records and cancelling can be watched alone. The group for a single resource lets the
 * loader choose between the inspected target, played by a protocol peer or an attached page, and
 * the workbench's own network manager, which is mocked where its answer matters. The rest covers
 * the numbering of URL schemes and a content provider that gets its text through the loader. Each
 * test gets a fresh loader, because the old one is removed afterwards.
 */
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {type Deferred, withResolvers} from '#core/platform/PromiseUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {type LoadedResource, MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {CompilerSourceMappingContentProvider} from '#core/sdk/source_maps/CompilerSourceMappingContentProvider.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {ProtocolFailure, type ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {attachToPage, childTarget} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {FrameManager} from './FrameManager.ts';
import {getLoadThroughTargetSetting, PageResourceLoader, type PageResourceLoadInitiator} from './PageResourceLoader.ts';
import {ResourceTreeModel} from './ResourceTreeModel.ts';

/**
 * Hides the global URL class in this file.
 */
const URL = 'http://shop.example/app.js.map';

let target: Target;
let peer: ProtocolPeer;
let initiator: PageResourceLoadInitiator;

beforeEach(async () => {
  createSettings();
  registerModels();
  FrameManager.instance({forceNew: true});
  ({target, peer} = createTarget());
  // Gives the page a main frame with the id f, which the tests below load through and look up by
  // id.
  peer.on('Page.getResourceTree', {frameTree: {frame: {id: 'f', loaderId: 'l', url: URL}, resources: []}});
  await peer.settled();
  initiator = {target, frameId: null, initiatorUrl: null};
});

afterEach(() => {
  vi.restoreAllMocks();
  PageResourceLoader.removeInstance();
});

const result = (content: string | null, message = ''): LoadedResource => ({
  success: content !== null,
  content: content ?? '',
  errorDescription: {statusCode: 0, message},
});

describe('many loads', () => {
  let loads: Array<Deferred<LoadedResource>>;
  let loader: PageResourceLoader;
  beforeEach(() => {
    loads = [];
    // Each started load adds a promise that the test settles by hand, so the length of the list
    // tells how many loads have got a slot.
    const loadOverride = () => {
      loads.push(withResolvers());
      return loads[loads.length - 1].promise;
    };
    loader = PageResourceLoader.instance({forceNew: true, maxConcurrentLoads: 2, loadOverride});
  });
  // Turns a rejection into its message, which can be compared like a value and doesn't stay
  // unhandled.
  const load = (name: string) => loader.loadResource(name, initiator).catch(error => error.message);
  const navigate = (type: 'Navigation' | 'Activation') => {
    const model = target.model(ResourceTreeModel)!;
    model.primaryPageChanged(model.mainFrame!, type);
  };

  test('wait for a free slot, and their results are recorded', async () => {
    const [a, b, c] = ['a', 'b', 'c'].map(load);
    await peer.settled();
    // The loading number includes the waiting load: three were asked for, two have a slot and one
    // is queued.
    expect([loader.getNumberOfResources(), loads.length]).toEqual([{loading: 3, queued: 1, resources: 3}, 2]);
    expect(loader.getScopedNumberOfResources()).toEqual({loading: 3, resources: 3});
    loads[0].resolve(result('text'));
    loads[1].resolve(result(null, 'gone'));
    expect([await a, await b]).toEqual([{content: 'text'}, 'gone']);
    // The slots freed above let c start in a later step, and loads[2] may not exist before that.
    await peer.settled();
    loads[2].reject(new Error('broken'));
    expect(await c).toBe('broken');
    const records = [...loader.getResourcesLoaded().values()];
    // The size is the length of the text, 4 for 'text', and stays null when a load fails. The last
    // message comes from an exception, the one before from a result.
    expect(records.map(({success, size, errorMessage}) => [success, size, errorMessage])).toEqual([
      [true, 4, ''],
      [false, null, 'gone'],
      [false, null, 'broken'],
    ]);
    expect(records.every(({duration}) => duration !== null)).toBe(true);
    expect(loader.getNumberOfResources()).toEqual({loading: 0, queued: 0, resources: 3});
  });

  test('that are still waiting when the page changes are cancelled', async () => {
    const waiting = ['a', 'b', 'c'].map(load)[2];
    await peer.settled();
    navigate('Navigation');
    expect(await waiting).toBe('Load canceled due to reload of inspected page');
    expect(loader.getNumberOfResources()).toEqual({loading: 2, queued: 0, resources: 0});
    // a and b still hold both slots, though their records are gone. With d there are three loads
    // again, so it waits and the override isn't called a third time.
    void load('d');
    await peer.settled();
    expect(loads).toHaveLength(2);
  });

  test('of a prerendered page are kept when it is activated', async () => {
    const {target: child} = createTarget({parentTarget: target});
    // The record is made before loadResource first waits, so the page can be activated right away.
    void loader.loadResource('a', {...initiator, target: child});
    void load('b');
    navigate('Activation');
    // Only records of the activated page's own target stay; that of the child target goes.
    expect([...loader.getResourcesLoaded().values()].map(({url}) => url)).toEqual(['b']);
  });
});

test('records are kept for each initiator, and there are none without one', async () => {
  const loader = PageResourceLoader.instance({loadOverride: async () => result('')});
  const update = vi.fn();
  loader.addEventListener('Update', update);
  await loader.loadResource('a', initiator);
  await loader.loadResource('a', {...initiator, frameId: 'f'});
  // Same URL and frame as before, so this replaces the record instead of adding one.
  await loader.loadResource('a', {...initiator, frameId: 'f'});
  const url = 'a' as UrlString;
  const extension = {target: null, frameId: null, initiatorUrl: url, extensionId: 'x'};
  const record = {success: true, size: 1, duration: null, url, initiator: extension};
  loader.resourceLoadedThroughExtension(record);
  // The frame id takes precedence over the target id, and an extension's record is keyed by the
  // extension's id.
  expect([...loader.getScopedResourcesLoaded().keys()]).toEqual(['a-main', 'a-f', 'a-x']);
  // Two events for each of the three loads, one at the start and one at the end, and one for the
  // extension's record.
  expect(update).toHaveBeenCalledTimes(7);

  // The key is made first, so a call without a usable owner fails before it leaves a record.
  await expect(loader.loadResource('b', {...initiator, target: null})).rejects.toThrow('Invalid initiator');
  await expect(loader.loadResource('b', extension)).rejects.toThrow('Invalid initiator');
  expect(() => loader.resourceLoadedThroughExtension({...record, initiator})).toThrow('Invalid initiator');
  expect(loader.getResourcesLoaded().size).toBe(3);
});

describe('a resource', () => {
  const loadHere = (answer: LoadedResource) =>
    vi.spyOn(MultitargetNetworkManager.instance(), 'loadResource').mockResolvedValue(answer);
  const load = (url = URL) => PageResourceLoader.instance().loadResource(url, initiator);
  const errorMessage = () => [...PageResourceLoader.instance().getResourcesLoaded().values()].at(-1)?.errorMessage;

  test.each([
    ['a target', () => initiator],
    ['a frame', () => ({...initiator, target: null, frameId: 'f'})],
  ])('is loaded as %s would', async (_, who) => {
    const here = loadHere(result('here'));
    const pieces = [{data: 'the '}, {data: 'map'}, {eof: true, data: ''}];
    peer
      .on('Network.loadNetworkResource', {resource: {success: true, stream: 's', httpStatusCode: 200}})
      .on('IO.read', () => pieces.shift());
    expect(await PageResourceLoader.instance().loadResource(URL, who())).toEqual({content: 'the map'});
    // The loader doesn't await the closing of the stream, so that request may still be on its way.
    await peer.settled();
    const options = {disableCache: false, includeCredentials: true};
    expect(peer.sent('Network.loadNetworkResource')).toMatchObject([{url: URL, options}]);
    expect([peer.sent('IO.close'), here.mock.calls]).toEqual([[{handle: 's'}], []]);
  });

  test('that the server refuses is not asked for twice', async () => {
    const here = loadHere(result('here'));
    // An answer with success false is a result, not an exception, so the loader reports it and
    // doesn't try its own network.
    const refusal = {success: false, netError: -379, netErrorName: 'net::ERR_HTTP', httpStatusCode: 404};
    peer.on('Network.loadNetworkResource', {resource: refusal});
    await expect(load()).rejects.toThrow('HTTP error: status code 404, net::ERR_HTTP');
    expect(here).not.toHaveBeenCalled();
  });

  test('is loaded from here when the target cannot', async () => {
    peer.on('Network.loadNetworkResource', () => {
      throw new ProtocolFailure('not found');
    });
    loadHere(result('here'));
    expect(await load()).toEqual({content: 'here'});
    // The reason is recorded even though the load succeeded; nothing follows the word Fallback
    // because the second attempt had no error.
    expect(errorMessage()).toBe('Fetch through target failed: not found; Fallback: ');
    loadHere(result(null, 'offline'));
    await expect(load()).rejects.toThrow('Fetch through target failed: not found; Fallback: offline');
  });

  test('is loaded directly if the target is not needed or not allowed', async () => {
    // Nothing is mocked yet: the data URL goes to the real network manager, which decodes %7B%7D
    // to a pair of braces.
    expect(await load('data:application/json,%7B%7D')).toEqual({content: '{}'});
    loadHere(result('here'));
    getLoadThroughTargetSetting().set(false);
    expect(await load()).toEqual({content: 'here'});
    expect([errorMessage(), peer.sent('Network.loadNetworkResource')]).toEqual(['', []]);
  });

  test("a worker's page loads for it what the server doesn't share with other origins", async () => {
    const outer = 'new Worker("inner.js")';
    const site = {
      'index.html': '<script>new Worker("outer.js")</script>',
      'outer.js': outer,
      'inner.js': '',
      'private/map': 'kept',
    };
    const {target: pageTarget, page} = await attachToPage(site);
    const worker = await childTarget(pageTarget, Type.Worker);
    // Makes a fallback visible: the content would be 'here' instead of 'kept'.
    loadHere(result('here'));
    // The second worker is started by the first, so its page is two targets up.
    for (const workerTarget of [worker, await childTarget(worker, Type.Worker)]) {
      const asker = {target: workerTarget, frameId: null, initiatorUrl: null};
      const loaded = PageResourceLoader.instance().loadResource(`${page.origin}/private/map`, asker);
      expect(await loaded).toEqual({content: 'kept'});
    }
  });
});

test.each([
  ['', 1],
  ['http://shop.example', 2],
  ['https://shop.example', 3],
  ['http://a.localhost:80', 4],
  ['https://localhost', 5],
  ['data:,', 6],
  ['file:///a', 7],
  ['blob:http://a', 8],
  ['webpack://a', 0],
])('the scheme of %j counts as %i', (url, code) => {
  // A scheme without a number of its own counts as 0, as in the last row. The port doesn't keep
  // a.localhost from being local.
  expect(PageResourceLoader.instance().getDeveloperResourceScheme(new ParsedURL(url))).toBe(code);
});

test('a source that is not embedded in its map has a content or an error', async () => {
  // The override reads this variable at each load, so assigning it changes the next answer.
  let answer = result('let a;\nlet b;');
  PageResourceLoader.instance({forceNew: true, loadOverride: async () => answer});
  const provider = new CompilerSourceMappingContentProvider('a.ts', resourceTypes.SourceMapScript, initiator);
  expect(await provider.requestContent()).toEqual({content: 'let a;\nlet b;', isEncoded: false});
  expect((await provider.searchInContent('LET B', false, false)).map(({lineNumber}) => lineNumber)).toEqual([1]);
  answer = result(null, 'gone');
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const error = 'Could not load content for a.ts (gone)';
  expect([await provider.requestContentData(), log.mock.lastCall]).toEqual([{error}, [error]]);
});
