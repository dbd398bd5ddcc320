/*
 * Drives the panel in a real browser page while a scripted `ProtocolPeer` plays the inspected
 * target. A test registers answers on the shared `peer`, lets a target connect, selects sidebar
 * elements by title, and then checks the page text, the console messages or the requests that the
 * peer received. `beforeEach` provides a new peer with default answers, and `open` connects a
 * target, lets the traffic settle and shows the panel. Tests that need another order call
 * `createTarget` and `show` themselves. An answer must be registered before the step that asks for
 * it, and calling `on` again for the same method replaces it, even in the middle of a test.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {Console} from '#core/common/events/Console.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {ResourcesPanel} from './ResourcesPanel.ts';

// What a real browser can't be made to do: features that it has dropped, refusals and late answers.

const ORIGIN = 'https://shop.test';
/**
 * The ids tie later events to this frame: tests send `top` as frame id or parent and `first` as
 * loader id. Changing them here means changing those events too.
 */
const mainFrame = {id: 'top', loaderId: 'first', url: `${ORIGIN}/`, securityOrigin: ORIGIN, mimeType: 'text/html'};
/**
 * A handler that throws makes the peer answer with an error, whose message then turns up in texts
 * such as "The browser refused the request: Not today".
 */
const refuse = () => {
  throw new Error('Not today');
};

let panel: ResourcesPanel;
let peer: ProtocolPeer;

beforeEach(() => {
  setUpPage({'auto-pretty-print-minified': false});
  // With this mock, `console.error` prints nothing during a test, so an unexpected error does not
  // show in the output either. `reported` reads a different source, the `Console` instance.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  ZoomManager.instance({win: window, frontendHost: InspectorFrontendHostInstance});
  registerModels();
  ChildTargetManager.install();
  FrameManager.instance({forceNew: true});
  // Several tests compare the whole list of messages, so one left over from an earlier test would
  // break them.
  Console.removeInstance();
  // The answers needed to open the panel on a page with one frame and no subresources. A test that
  // wants others overrides them before it creates its target.
  peer = new ProtocolPeer()
    .on('Page.getResourceTree', {frameTree: {frame: mainFrame, resources: []}})
    .on('Page.getAppManifest', {url: '', errors: []})
    .on('Storage.getStorageKeyForFrame', {storageKey: `${ORIGIN}/`})
    .on('Storage.setSharedStorageTracking', {});
});
afterEach(() => {
  // The back/forward test fakes the timers. If it fails before it restores them, this keeps the
  // following tests from waiting on a clock that stands still.
  vi.useRealTimers();
  panel.detach();
});

/**
 * Settles twice: first for the requests caused by the new target, then for those caused by showing
 * the panel. The target is already in scope when the panel is built. It is returned for the tests
 * that dispose of it later.
 */
async function open(): Promise<Target> {
  const {target} = createTarget({peer, url: mainFrame.url});
  TargetManager.instance().setScopeTarget(target);
  await peer.settled();
  show();
  await peer.settled();
  return target;
}

/**
 * Builds a new panel for each call, so no selection or cached view carries over. The panel is
 * attached straight to the body without a parent widget, hence `markAsRoot`, and the fixed size
 * gives its contents room to be visible and clickable.
 */
function show(): void {
  panel = ResourcesPanel.instance({forceNew: true});
  panel.markAsRoot();
  panel.element.style.cssText = 'display: flex; width: 1200px; height: 780px';
  panel.show(document.body);
}

/**
 * Walks down the sidebar tree. The first title is matched against the `aria-label` of a list item
 * in the shadow root, each further one against the titles of the children of the element before
 * it. `find('Extension storage', 'Notes', 'Local')` thus takes the section, its child Notes and
 * the child Local of that. A missing child yields undefined instead of an error, which lets
 * `select` poll.
 */
function find(...titles: string[]): TreeElement | undefined {
  const root = panel.sidebar.element.querySelector('.resources-sidebar')?.shadowRoot;
  const first = TreeElement.getTreeElementBylistItemNode(root?.querySelector(`li[aria-label="${titles[0]}"]`) as Node);
  return titles.slice(1).reduce((element, title) => element?.children().find(child => child.title === title), first);
}

/**
 * Elements appear when protocol answers arrive, so this polls until the whole path exists and
 * fails by timeout if it never does.
 */
const select = async (...titles: string[]) => (await vi.waitUntil(() => find(...titles))).revealAndSelect();
/**
 * The same text can occur in several places, and a locator with more than one match would be
 * refused by a check or click. The last match in the document is taken.
 */
const text = (content: string | RegExp) => page.getByText(content, {exact: true}).last();
const sees = (content: string | RegExp) => expect.element(text(content)).toBeVisible();
const press = (name: string) => page.getByRole('button', {name, exact: true}).click();
const reported = () =>
  Console.instance()
    .messages()
    .map(({text}) => text);
/**
 * Looks at the document's own tree: `querySelectorAll` does not enter shadow roots, so an alert
 * inside one would be missed.
 */
const announced = () => [...document.querySelectorAll('[role="alert"]')].map(({textContent}) => textContent);

/**
 * Edits a grid cell found by its current text. The pattern is anchored, so `1` does not hit a cell
 * with `123`; `shown` goes into it unescaped and must be free of special characters. In `typed`,
 * the keyboard syntax reads `{` as the start of a key name, so a literal brace has to be doubled.
 */
async function retype(shown: string, typed: string): Promise<void> {
  await page
    .getByRole('cell')
    .filter({hasText: new RegExp(`^${shown}$`)})
    .dblClick();
  await userEvent.keyboard(`${typed}{Enter}{Escape}`);
}

// The manifest is answered at once but the resource tree after 300 ms, so the icon comes up while
// the main frame is still unknown. The request must nevertheless carry the frame id `top`. A
// failed load is enough as an answer, because just the request is checked.
test('the images of a manifest are loaded for the frame of the page, however late it is known', async () => {
  const frameTree = {frame: mainFrame, resources: []};
  peer
    .on('Page.getResourceTree', () => new Promise(resolve => setTimeout(() => resolve({frameTree}), 300)))
    .on('Page.getAppManifest', {url: mainFrame.url, data: '{"icons": [{"src": "icon.png"}]}', errors: []})
    .on('Network.loadNetworkResource', {resource: {success: false}});
  createTarget({peer, url: mainFrame.url});
  show();
  await peer.settled();
  expect(peer.sent('Network.loadNetworkResource').map(({frameId}) => frameId)).toEqual(['top']);
});

// The panel is shown before any target exists, so the first text is the ordinary one for an empty
// section. Once a service worker is the target, three sections change to "Not known for a worker",
// while extension storage keeps its usual text.
test('what only pages report is not said to be missing for a worker', async () => {
  show();
  await select('Cache storage');
  await sees('No cache storage detected');
  createTarget({peer, type: Type.ServiceWorker});
  for (const name of ['Cache storage', 'IndexedDB', 'Private state tokens']) {
    await select(name);
    await sees('Not known for a worker');
  }
  await select('Extension storage');
  await sees('No extension storage detected');
});

// Choosing another element while `slow` is pending makes the panel forget that promise. When it
// resolves, `scheduleShowView` must return null and leave the current view in place.
test('a view that is ready late does not replace a later one', async () => {
  await open();
  const slow = Promise.withResolvers<VBox>();
  const shown = panel.scheduleShowView(slow.promise);
  await select('Cookies');
  const category = panel.visibleView;
  slow.resolve(new VBox());
  expect([await shown, panel.visibleView]).toEqual([null, category]);
});

test('local storage drops a late answer for another area, and keeps an entry whose new key is refused', async () => {
  // The session storage answer is held back until local storage is on display. When it arrives,
  // its entry `step` must not get into the grid.
  const session = Promise.withResolvers<object>();
  peer.on('DOMStorage.getDOMStorageItems', ({storageId}: {storageId: {isLocalStorage: boolean}}) =>
    storageId.isLocalStorage ? {entries: [['cart', 'full']]} : session.promise,
  );
  peer.on('DOMStorage.setDOMStorageItem', refuse).on('DOMStorage.clear', refuse);
  await open();
  await select('Session storage', ORIGIN);
  await select('Local storage', ORIGIN);
  await sees('cart');
  session.resolve({entries: [['step', 'pay']]});
  await peer.settled();

  // Renaming a key means storing the value under the new key before removing the old one. Since
  // the first request is refused, no removal may follow, or the entry would be lost.
  await retype('cart', 'basket');
  await press('Clear All');
  // One message comes from the rename and one from Clear All.
  await expect.poll(reported).toEqual(Array(2).fill('The browser refused the request: Not today'));
  await sees('cart');
  expect(peer.sent('DOMStorage.removeDOMStorageItem')).toEqual([]);
  expect(text('step').query()).toBeNull();
});

// The page in this test turns whatever is stored into `changed`. On the first edit the value goes
// from `full` to `changed`: not what was typed, but different from before, so it counts as stored
// and nothing is reported. On the second edit it is `changed` before and after, so the entry is
// reported as not stored.
test('a value that the page replaces at once was stored; one that changes nothing was not', async () => {
  let value = 'full';
  peer.on('DOMStorage.getDOMStorageItems', () => ({entries: [['cart', value]]}));
  peer.on('DOMStorage.setDOMStorageItem', () => void (value = 'changed'));
  await open();
  await select('Local storage', ORIGIN);
  await sees('full');
  await retype('full', 'mine');
  await peer.settled();
  expect([peer.sent('DOMStorage.setDOMStorageItem').length, reported()]).toEqual([1, []]);
  // The next edit finds its cell by the text `changed`, so the grid has to show the page's value
  // first.
  await press('Refresh');
  await retype('changed', 'mine');
  await expect.poll(reported).toEqual([expect.stringContaining('“cart” was not stored')]);
});

test('extension storage lists the areas that answer, reads JSON5 and keeps the type of a renamed value', async () => {
  // `pin` is a string that looks like a number. After its rename to `code` it must still be
  // `'123'` and not the number 123.
  const data: Record<string, unknown> = {pin: '123', size: 1};
  // The sync area refuses and is therefore left out of the sidebar, which leaves three children.
  // The other areas share the same `data`.
  peer.on('Extensions.getStorageItems', ({storageArea}: {storageArea: string}) =>
    storageArea === 'sync' ? refuse() : {data},
  );
  peer.on('Extensions.setStorageItems', ({values}: {values: object}) => void Object.assign(data, values));
  peer.on('Extensions.removeStorageItems', ({keys}: {keys: string[]}) => void delete data[keys[0]]);
  const target = await open();
  peer.emit('Runtime.executionContextCreated', {
    context: {id: 7, uniqueId: '7', name: 'Notes', origin: 'vavezo-extension://abc'},
  });
  await peer.settled();
  expect(
    find('Extension storage', 'Notes')
      ?.children()
      .map(({title}) => title),
  ).toEqual(['Session', 'Local', 'Managed']);
  await select('Extension storage', 'Notes', 'Local');
  // This types `{a: 2}`. The key has no quotes, so plain JSON would reject it, whereas JSON5 reads
  // an object.
  await retype('1', '{{a: 2}');
  await retype('pin', 'code');
  await expect.poll(() => data).toEqual({code: '123', size: {a: 2}});

  await select('Extension storage', 'Notes', 'Managed');
  await expect.element(page.getByRole('button', {name: 'Clear All'})).toBeDisabled();
  // With its one execution context gone, the extension leaves the sidebar and the section shows
  // its empty text again.
  peer.emit('Runtime.executionContextDestroyed', {executionContextId: 7, executionContextUniqueId: '7'});
  await sees('No extension storage detected');

  peer.emit('Runtime.executionContextCreated', {
    context: {id: 8, uniqueId: '8', name: 'Notes', origin: 'vavezo-extension://abc'},
  });
  await peer.settled();
  // This promise never settles, so the target is disposed of while the request is under way. The
  // zero timeout gives the resulting rejections a turn before the check that none was reported.
  peer.on('Extensions.getStorageItems', () => new Promise(() => {}));
  await select('Extension storage', 'Notes', 'Local');
  target.dispose('The page has left');
  await new Promise(resolve => setTimeout(resolve));
  expect(reported()).toEqual([]);
});

test('shared storage logs an access once, clears only what is filtered, and does not announce a refusal as done', async () => {
  peer.on('Storage.getSharedStorageEntries', {
    entries: [
      {key: 'apple', value: '1'},
      {key: 'pear', value: '2'},
    ],
  });
  peer.on('Storage.deleteSharedStorageEntry', refuse);
  await open();
  await select('Shared storage');
  // Three events lead to one row: the second repeats the first, and the third belongs to a main
  // frame other than that of the page.
  for (const mainFrameId of ['top', 'top', 'other']) {
    peer.emit('Storage.sharedStorageAccessed', {
      accessTime: 1,
      scope: 'window',
      method: 'get',
      mainFrameId,
      ownerOrigin: ORIGIN,
      ownerSite: ORIGIN,
      params: {},
    });
  }
  await expect.poll(() => page.getByRole('cell').filter({hasText: /^get$/}).elements()).toHaveLength(1);

  await select('Shared storage', ORIGIN);
  await sees('Not yet created');
  await userEvent.click(panel.element.querySelector('.toolbar-input') as Element);
  // The filter ignores case: `PEA` keeps `pear` and hides `apple`. Clear All must then send one
  // deletion, for `pear`. As that is refused, one message is expected and no alert may say that
  // anything was cleared.
  await userEvent.keyboard('PEA');
  await expect.poll(() => page.getByRole('cell').filter({hasText: 'apple'}).elements()).toEqual([]);
  await press('Clear All');
  await expect.poll(reported).toHaveLength(1);
  expect(peer.sent('Storage.deleteSharedStorageEntry')).toEqual([{ownerOrigin: ORIGIN, key: 'pear'}]);
  expect(announced().join()).not.toContain('cleared');
});

test('the details of an interest group belong to the event that was chosen last', async () => {
  const slow = Promise.withResolvers<object>();
  peer.on('Storage.getInterestGroupDetails', ({name}: {name: string}) =>
    name === 'bikes' ? slow.promise : {details: {about: 'boots'}},
  );
  await open();
  await select('Interest groups');
  // Each event is clicked as soon as its row exists. The details of `bikes` are held back while
  // those of `shoes` arrive at once, so the late answer comes when another row is selected and
  // must not replace "boots".
  for (const name of ['bikes', 'shoes']) {
    peer.emit('Storage.interestGroupAccessed', {accessTime: 1, type: 'join', ownerOrigin: ORIGIN, name});
    await page.getByRole('cell').filter({hasText: name}).click();
  }
  slow.resolve({details: {about: 'wheels'}});
  await peer.settled();
  await sees('"boots"');
});

test('private state tokens are asked for again after a failure, and deleted by issuer', async () => {
  let calls = 0;
  // The first request fails and the later ones succeed. The click below waits for its button,
  // which can appear only after a repeated request.
  peer.on('Storage.getTrustTokens', () =>
    ++calls === 1 ? refuse() : {tokens: [{issuerOrigin: 'https://issuer.test/', count: 4}]},
  );
  await open();
  await select('Private state tokens');
  await press('Delete all stored private state tokens issued by https://issuer.test.');
  // The issuer is reported with a trailing slash, but the deletion must name the bare origin
  // without it.
  expect(peer.sent('Storage.clearTrustTokens')).toEqual([{issuerOrigin: 'https://issuer.test'}]);
});

test('bounce tracking lists the sites that were cleared, and tells of a refusal', async () => {
  peer
    .on('SystemInfo.getFeatureState', {featureEnabled: true})
    .on('Storage.runBounceTrackingMitigations', {deletedSites: ['tracker.test']});
  await open();
  await select('Bounce tracking mitigations');
  await press('Force run');
  await expect.element(page.getByRole('cell').filter({hasText: 'tracker.test'})).toBeVisible();
  // The handler is replaced between runs to cover three outcomes: a list of sites, a refusal shown
  // with its message, and an unknown method. The last is told apart by the "wasn't found" wording
  // of the error and gets a text of its own.
  peer.on('Storage.runBounceTrackingMitigations', refuse);
  await press('Force run');
  await sees('The browser did not run the mitigations: Not today');
  peer.on('Storage.runBounceTrackingMitigations', () => {
    throw new Error("'Storage.runBounceTrackingMitigations' wasn't found");
  });
  await press('Force run');
  await sees('This browser cannot run the mitigations on request.');
});

test('reports are updated in place, endpoints replaced by origin, and both follow the primary page', async () => {
  const target = await open();
  await select('Reporting API');
  await sees('No reports or endpoints');
  const report = {id: '1', type: 'crash', status: 'Queued', timestamp: 1, body: {reason: 'oom'}};
  peer.emit('Network.reportingApiReportAdded', {report});
  // The same id as before makes this an update, so the row changes from Queued to Success and no
  // second one is added.
  peer.emit('Network.reportingApiReportUpdated', {report: {...report, status: 'Success'}});
  // Each event carries the full endpoint list of its origin, so `main` replaces `old` instead of
  // joining it.
  for (const groupName of ['old', 'main']) {
    peer.emit('Network.reportingApiEndpointsChangedForOrigin', {origin: ORIGIN, endpoints: [{groupName, url: ORIGIN}]});
  }
  await page.getByRole('cell').filter({hasText: 'Success'}).click();
  await sees('"oom"');
  await sees('main');
  expect([text('Queued').query(), text('old').query()]).toEqual([null, null]);

  // The new target has a peer of its own. The view must drop the data of the closed page and
  // switch on reporting for the new one.
  target.dispose('closed');
  const next = createTarget().peer;
  await sees('No reports or endpoints');
  expect(next.sent('Network.enableReportingApi')).toEqual([{enable: true}]);
});

test('a back/forward test without an answer ends after 10 seconds, and an unknown reason shows as it is', async () => {
  peer.on('Page.getNavigationHistory', {currentIndex: 0, entries: [{id: 1}]});
  await open();
  await select('Back/forward cache');
  peer.emit('Page.backForwardCacheNotUsed', {
    frameId: 'top',
    loaderId: 'first',
    notRestoredExplanations: [{type: 'Circumstantial', reason: 'SomethingNew'}],
  });
  await sees('SomethingNew');
  // The timers are faked after the view is on display and restored before the next wait, so the 10
  // seconds pass at once while waiting for text runs on the real clock.
  vi.useFakeTimers({toFake: ['setTimeout', 'clearTimeout']});
  await press('Test back/forward cache');
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await sees('The test was given up: the page did not leave and return.');
});

test('the summary tells of a prefetch that stood in for a prerender, whatever other attempts report', async () => {
  await open();
  // Attempts are keyed by loader, action and URL. The prefetch and the prerender of `/next` share
  // pipeline `b`, which is how the failed prerender comes to read "Prefetched instead". `/odd`, in
  // pipeline `a`, fails with a status that the panel has no text for and must not affect that
  // outcome.
  const key = (action: string, path: string) => ({loaderId: 'first', action, url: ORIGIN + path});
  peer.emit('Preload.ruleSetUpdated', {ruleSet: {id: 'R', loaderId: 'first', sourceText: '{}'}});
  peer.emit('Preload.prerenderStatusUpdated', {
    key: key('Prerender', '/odd'),
    pipelineId: 'a',
    status: 'Failure',
    prerenderStatus: 'SomethingNew',
    mismatchedHeaders: [{headerName: 'accept'}],
  });
  peer.emit('Preload.prefetchStatusUpdated', {key: key('Prefetch', '/next'), pipelineId: 'b', status: 'Success'});
  peer.emit('Preload.prerenderStatusUpdated', {
    key: key('Prerender', '/next'),
    pipelineId: 'b',
    status: 'Failure',
    prerenderStatus: 'MojoBinderPolicy',
    disallowedMojoInterface: 'Gamepad',
  });
  peer.emit('Preload.preloadEnabledStateUpdated', {disabledByDataSaver: true});
  await select('Speculative loads', 'Speculations');
  await sees('Failure - Unknown failure reason: SomethingNew');
  await sees('Prefetched instead');

  // The navigation goes to `/next#top` under a new loader. The summary has to look at the attempts
  // of the previous loader, and to match `/next` despite the fragment.
  peer.emit('Page.frameNavigated', {
    frame: {...mainFrame, loaderId: 'second', url: `${ORIGIN}/next#top`},
    type: 'Navigation',
  });
  await select('Speculative loads');
  await sees(/the prefetched document was used/);
  await sees(/not allowed while prerendering \(Gamepad\)/);
  await press('What prevents speculative loading');
  await sees('Data saver');
});

test('a frame shows its origin trials, its ad status and the stack that made it', async () => {
  const token = {
    rawTokenText: 'abc',
    status: 'Expired',
    parsedToken: {origin: ORIGIN, expiryTime: 1, usageRestriction: 'None'},
  };
  peer.on('Page.getOriginTrials', {
    originTrials: [{trialName: 'Sparkles', status: 'ValidTokenNotProvided', tokensWithStatus: [token]}],
  });
  peer.on('Network.getSecurityIsolationStatus', {
    status: {coop: {value: 'UnsafeNone', reportOnlyValue: 'SameOrigin', reportOnlyReportingEndpoint: 'coop'}},
  });
  await open();
  const stack = {
    callFrames: [{functionName: 'placeAd', scriptId: '1', url: `${ORIGIN}/ads.js`, lineNumber: 0, columnNumber: 0}],
  };
  // The creation stack comes with the attach event, while name, URL and ad status follow with the
  // navigation. The frame must keep the first when it receives the rest. Its sidebar title
  // combines the name with the last part of the URL, giving `banner (ad.html)`.
  peer.emit('Page.frameAttached', {frameId: 'ad', parentFrameId: 'top', stack});
  peer.emit('Page.frameNavigated', {
    frame: {
      ...mainFrame,
      id: 'ad',
      parentId: 'top',
      name: 'banner',
      url: `${ORIGIN}/ad.html`,
      adFrameStatus: {adFrameType: 'root'},
    },
  });
  await select('top', 'banner (ad.html)');
  await sees('placeAd');
  await sees('root');
  await sees(/SameOrigin\s*report-only\s+reporting to\s+coop/);
  await text('ValidTokenNotProvided').click();
  // The token sits below the trial in a tree, so the trial is expanded before the token's status
  // can be seen.
  await userEvent.keyboard('{ArrowRight}');
  await sees('Expired');
});
