/*
 * Tests the frame model against a fake backend. `start` gives a `ProtocolPeer` its reply for the
 * frame tree, builds a target on it and puts listeners on the model, whose events end up as
 * strings in `log`. A test then emits protocol events or calls the model, waits with
 * `peer.settled()` where answers are asynchronous, and compares `log`, the commands that the peer
 * received and the model's state. `start` fills the module variables, so it must run before a test
 * touches them.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {SecurityOriginManager} from '#core/sdk/storage/SecurityOriginManager.ts';
import {StorageKeyManager} from '#core/sdk/storage/StorageKeyManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {FrameManager} from './FrameManager.ts';
import {Events, ResourceTreeModel} from './ResourceTreeModel.ts';

let peer: ProtocolPeer;
let target: Target;
let model: ResourceTreeModel;
let log: string[];

/**
 * `frame('b')` gets the loader id `b-1`, so a later payload with `b-1` counts as the same document
 * and one with `b-2` as a new one.
 */
const frame = (id: string, more: Partial<Protocol.Page.Frame> = {}) =>
  ({id, loaderId: `${id}-1`, url: `https://${id}.example/`, mimeType: 'text/html', ...more}) as Protocol.Page.Frame;
const tree = (root: Protocol.Page.Frame, ...children: Protocol.Page.Frame[]) => ({
  frameTree: {frame: root, childFrames: children.map(child => ({frame: child})), resources: []},
});
const fail = (message: string) => () => {
  throw new ProtocolFailure(message);
};

/** Records every event of the model with the id or URL that it concerns. */
function watch(): void {
  log = [];
  for (const event of Object.values(Events)) {
    model.addEventListener(event, ({data}) => {
      // `FrameDetached` and `PrimaryPageChanged` wrap the frame in an object, so the id is taken
      // from there. A `Resource` also has a `frame`, but as a method, so the `typeof` check below
      // passes over it and the resource's own URL is logged.
      const {frame} = Object(data) as {frame?: unknown};
      const {id, url} = Object(typeof frame === 'object' ? frame : data) as {id?: string; url?: string};
      log.push([event, id ?? url].filter(part => part !== undefined).join(' '));
    });
  }
}

function start(resourceTree: object): void {
  peer = new ProtocolPeer().on('Page.getResourceTree', resourceTree);
  ({target} = createTarget({peer}));
  model = target.model(ResourceTreeModel) as ResourceTreeModel;
  // The listeners are in time although the constructor has already asked for the frames: the reply
  // is awaited, so no event is dispatched before this synchronous function ends.
  watch();
}

beforeEach(() => {
  createSettings();
  registerModels();
  FrameManager.removeInstance();
});

test("the debug server's one frame is the page, and then the console may listen", async () => {
  start(tree(frame('root', {loaderId: 'root', url: '', securityOrigin: ''})));
  peer.on('Storage.getStorageKeyForFrame', {storageKey: ''});
  await peer.settled();
  expect(log).toEqual(['WillLoadCachedResources', 'FrameAdded root', 'ResourceAdded ', 'CachedResourcesLoaded']);
  expect(model.mainFrame?.isOutermostFrame()).toBe(true);
  expect(model.mainFrame?.displayName()).toBe('top');
  expect(model.mainFrame?.resources()[0].mimeType).toBe('text/html');
  expect(peer.sent('Storage.getStorageKeyForFrame')).toEqual([{frameId: 'root'}]);
  expect(target.model(StorageKeyManager)?.storageKeys()).toEqual([]);
});

// The three replies are an error, a response without a frame tree and a tree whose root has the
// URL `:`. `#addFrameTree` skips all three, so `WillLoadCachedResources` is absent from the log.
test.each([[fail('none')], [{}], [tree(frame('root', {url: ':'}))]])(
  'no frames still let the console listen, case %#',
  async reply => {
    start(reply);
    const attached = (frameId: string, parentFrameId?: string) =>
      peer.emit('Page.frameAttached', {frameId, parentFrameId});
    await peer.settled();
    expect(log).toEqual(['CachedResourcesLoaded']);
    expect(model.cachedResourcesLoaded()).toBe(true);
    // Without a parent, `a` becomes the main frame. `b` is accepted because loading counts as
    // finished even without a tree; before that, a child of a known frame would be ignored.
    attached('a');
    attached('b', 'a');
    expect(model.frames().map(({id}) => id)).toEqual(['a', 'b']);
  },
);

test('a reload that is asked for before the frames are known comes after them', async () => {
  start(tree(frame('root')));
  // The call stops at the wait for `CachedResourcesLoaded`, so nothing is sent yet. The loader id
  // is read after the wait, which is why the request can carry `root-1`.
  void model.reloadPage();
  expect(peer.sent('Page.reload')).toEqual([]);
  await peer.settled();
  expect(peer.sent('Page.reload')).toMatchObject([{loaderId: 'root-1'}]);
});

describe('of a page with frames', () => {
  beforeEach(async () => {
    // `b` stands before `a`, so the order of arrival, which `frames()` keeps, differs from the
    // order by id that the test of the contexts expects.
    start(
      tree(
        frame('root', {securityOrigin: 'https://root.example'}),
        frame('b', {
          parentId: 'root',
          name: 'side',
          url: 'https://b.example/b.html',
          securityOrigin: 'https://b.example',
        }),
        frame('a', {parentId: 'root', url: ''}),
      ),
    );
    // The keys are requested only after the frame tree has been read, so this handler is still in
    // time.
    peer.on('Storage.getStorageKeyForFrame', ({frameId}: {frameId: string}) => ({storageKey: `key-${frameId}`}));
    await peer.settled();
    log.length = 0;
  });

  test('frames have names, parents, origins and keys', () => {
    const [root, b, a] = model.frames();
    expect([root, b, a].map(one => one.displayName())).toEqual(['top', 'side (b.html)', 'iframe']);
    expect(b.parentFrame()).toBe(root);
    expect(root.childFrames).toEqual([b, a]);
    expect(target.model(SecurityOriginManager)?.securityOrigins()).toEqual([
      'https://root.example',
      'https://b.example',
    ]);
    expect(model.getMainSecurityOrigin()).toBe('https://root.example');
    expect(target.model(StorageKeyManager)?.storageKeys()).toEqual(['key-root', 'key-b', 'key-a']);
    expect(target.inspectedURL()).toBe('https://root.example/');
    expect(ResourceTreeModel.resourceForURL('https://b.example/b.html')?.frame()).toBe(b);
  });

  test('a frame is named after the document that it should show', () => {
    const [, b] = model.frames();
    // In the first case the last part of the path is decoded, `%20` to a space. In the second the
    // frame shows an error page, and the name comes from `unreachableUrl`.
    for (const [more, name] of [
      [{url: 'https://b.example/my%20page.html'}, 'my page.html'],
      [{url: 'vavezo-error://page/', unreachableUrl: 'https://b.example/lost.html'}, 'lost.html'],
    ] as const) {
      peer.emit('Page.frameNavigated', {frame: frame('b', {parentId: 'root', ...more}), type: 'Navigation'});
      expect(b.displayName()).toBe(name);
    }
  });

  test('contexts stand in the order of their frames', () => {
    const runtimeModel = target.model(RuntimeModel) as RuntimeModel;
    // The paths from the outermost frame decide: none for `no frame`, then `root`, then `root, a`
    // and `root, b`. `b` and `b world` share a path, so the default context goes first.
    const contexts = [
      ['b world', 'b', false],
      ['b', 'b', true],
      ['a', 'a', true],
      ['root', 'root', true],
      ['no frame', undefined, false],
    ] as const;
    contexts.forEach(([name, frameId, isDefault], id) => {
      runtimeModel.executionContextCreated({id, name, origin: '', uniqueId: '', auxData: {frameId, isDefault}});
    });
    expect(runtimeModel.executionContexts().map(({name}) => name)).toEqual(['no frame', 'root', 'a', 'b', 'b world']);
  });

  test('a navigation takes the frames below away and keeps the document only if it is the new one', async () => {
    const clearRequests = vi.spyOn(target.model(NetworkManager) as NetworkManager, 'clearRequests');
    // The loader id is still `root-1`, so the document is kept. It is reported twice, once while
    // the frame navigates and once by the loop in `frameNavigated` after `PrimaryPageChanged`.
    peer.emit('Page.frameNavigated', {frame: frame('root'), type: 'Navigation'});
    expect(log).toEqual([
      'FrameWillNavigate root',
      'FrameDetached b',
      'FrameDetached a',
      'ResourceAdded https://root.example/',
      'FrameNavigated root',
      'PrimaryPageChanged root',
      'ResourceAdded https://root.example/',
    ]);
    expect(clearRequests).toHaveBeenCalledOnce();
    // With `root-2` the old document no longer belongs to the frame. A navigation adds no new one
    // by itself; `Page.documentOpened` does, and marks it as generated.
    peer.emit('Page.frameNavigated', {frame: frame('root', {loaderId: 'root-2'}), type: 'Navigation'});
    expect(model.mainFrame?.resources()).toEqual([]);
    peer.emit('Page.documentOpened', {frame: frame('root', {loaderId: 'root-3'})});
    expect(model.mainFrame?.resources()[0].isGenerated).toBe(true);
  });

  test('the storage key of a new document counts, even if the browser first names the old one', async () => {
    peer.emit('Page.frameNavigated', {frame: frame('root'), type: 'Navigation'});
    await peer.settled();
    peer.on('Storage.getStorageKeyForFrame', {storageKey: 'key-new'});
    // This event makes the frame ask for its key again. `b` and `a` went away with the navigation,
    // so one key is left.
    peer.emit('Page.frameStoppedLoading', {frameId: 'root'});
    await peer.settled();
    const keys = target.model(StorageKeyManager);
    expect([keys?.mainStorageKey(), keys?.storageKeys()]).toEqual(['key-new', ['key-new']]);
  });

  test('a page that is restored from the cache gets its frames back', async () => {
    const frames = FrameManager.instance();
    const report = {frameId: 'root', loaderId: 'root-2', notRestoredExplanations: []};
    // The report names `root-2` while the frame still has `root-1`, so it is stored. The
    // navigation to `root-2` below picks it up.
    peer.emit('Page.backForwardCacheNotUsed', report);
    expect(model.mainFrame?.backForwardCacheDetails.restoredFromCache).toBeUndefined();
    peer.emit('Page.frameNavigated', {frame: frame('root', {loaderId: 'root-2'}), type: 'Navigation'});
    expect(model.mainFrame?.backForwardCacheDetails).toMatchObject({restoredFromCache: false, explanations: []});
    expect(frames.getAllFrames()).toEqual([]);

    // The navigation took `b` and `a` away, and no attach events follow. The model asks for the
    // frame tree again, and the peer's unchanged reply brings the three frames to the manager.
    peer.emit('Page.frameNavigated', {frame: frame('root'), type: 'BackForwardCacheRestore'});
    expect(model.mainFrame?.backForwardCacheDetails.restoredFromCache).toBe(true);
    await peer.settled();
    expect(frames.getAllFrames().map(({id}) => id)).toEqual(['root', 'b', 'a']);
  });

  test('a new main frame replaces the old one', () => {
    peer.emit('Page.frameAttached', {frameId: 'other'});
    expect(log).toEqual(['FrameDetached b', 'FrameDetached a', 'FrameDetached root', 'FrameAdded other']);
    peer.emit('Page.frameDetached', {frameId: 'other', reason: 'remove'});
    // The map of frames is empty, but `mainFrame` keeps the last main frame.
    expect([model.frames(), model.mainFrame?.id]).toEqual([[], 'other']);
  });

  test('requests are forgotten for a reload only when the backend accepts it', async () => {
    const clearRequests = vi.spyOn(target.model(NetworkManager) as NetworkManager, 'clearRequests');
    peer.on('Page.reload', fail('Method not found: Page.reload'));
    await model.reloadPage(true, 'script');
    expect(peer.sent('Page.reload')).toEqual([
      {ignoreCache: true, scriptToEvaluateOnLoad: 'script', loaderId: 'root-1'},
    ]);
    expect(clearRequests).not.toHaveBeenCalled();
    expect(log.splice(0)).toEqual(['PageReloadRequested']);
    peer.on('Page.reload', {});
    await model.reloadPage();
    expect(clearRequests).toHaveBeenCalledOnce();
    expect(log).toEqual(['PageReloadRequested', 'WillReloadPage']);
  });

  test('several suspended reloads result in one', async () => {
    model.suspendReload();
    // The first call dispatches `PageReloadRequested` and stores its parameters; the second finds
    // them, stays quiet and overwrites them with `false` and `last`.
    void model.reloadPage(true);
    void model.reloadPage(false, 'last');
    expect(peer.sent('Page.reload')).toEqual([]);
    model.resumeReload();
    await peer.settled();
    expect(peer.sent('Page.reload')).toMatchObject([{ignoreCache: false, scriptToEvaluateOnLoad: 'last'}]);
    expect(log).toEqual(['PageReloadRequested', 'WillReloadPage']);
  });

  test('what a frame loads becomes its resource', async () => {
    const request = {requestId: 'r', loaderId: 'b-1', frameId: 'b', documentURL: 'https://b.example/b.html'};
    const url = 'https://b.example/data.json';
    peer.emit('Network.requestWillBeSent', {
      ...request,
      request: {url, method: 'GET', headers: {}},
      timestamp: 1,
      wallTime: 1,
      type: 'Fetch',
      initiator: {type: 'other'},
    });
    peer.emit('Network.loadingFinished', {requestId: 'r', timestamp: 2, encodedDataLength: 3});
    expect(log).toEqual([`ResourceAdded ${url}`]);
    const resource = model.frameForId('b')?.resourceForURL(url);
    expect(ResourceTreeModel.frameForRequest(resource!.request!)).toBe(model.frameForId('b'));
    peer.on('Network.getResponseBody', {body: '{}', base64Encoded: false});
    expect((await resource?.requestContent())?.content).toBe('{}');
  });

  test('dialogs that no browser shows are closed', () => {
    // The model answers this dialog itself, with `accept: false`. The second one has a handler in
    // the browser and is left to it, though both are reported.
    peer.emit('Page.javascriptDialogOpening', {url: 'u', message: 'Sure?', hasBrowserHandler: false});
    peer.emit('Page.javascriptDialogOpening', {url: 'u', message: 'Sure?', hasBrowserHandler: true});
    expect(log).toEqual(['JavaScriptDialogOpening u', 'JavaScriptDialogOpening u']);
    expect(peer.sent('Page.handleJavaScriptDialog')).toEqual([{accept: false}]);
  });
});
