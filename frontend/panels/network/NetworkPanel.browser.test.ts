/*
 * Drives a freshly built Network panel against a fake target, mostly through real clicks, keys,
 * registered actions and reveal calls. The tests feed requests in as protocol events, then read
 * the outcome back from the rendered grid, the panel's fields or spies on the host and other
 * views. Setup rebuilds the global registries and singletons before each test, in an order that
 * the panel's constructor depends on. Rendering and loading of details finish later, so many
 * checks poll with `vi.waitFor` instead of asserting at once.
 */
import {afterEach, beforeAll, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {RevealerRegistry, reveal} from '#core/common/registration/Revealer.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {experiments} from '#core/root/Runtime.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import {finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import {createLoggedTarget} from '#testing/networkLog.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import type {TimelineOverviewPane} from '#ui/legacy/components/perf_ui/TimelineOverviewPane.ts';
import {ContextMenu, type MenuItemDescriptor} from '#ui/legacy/menus/ContextMenu.ts';
import {MessageDialog} from '#ui/legacy/overlays/MessageDialog.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {registerLocationResolver, resetViewRegistration} from '#ui/legacy/views/ViewRegistration.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {NetworkRequestId} from './forward/NetworkRequestId.ts';
import {UIRequestFilter} from './forward/UIFilter.ts';
import {UIRequestLocation} from './forward/UIRequestLocation.ts';
import {NetworkPanel} from './NetworkPanel.ts';
import {register} from './network-meta.ts';
import {SearchNetworkView} from './search/SearchNetworkView.ts';
import {BarRows} from './time/BarRows.ts';

type Shown = Awaited<ReturnType<typeof createLoggedTarget>>;

/**
 * Both variables are replaced before each test, so a test must not keep a panel or target of an
 * earlier one.
 */
let panel: NetworkPanel;
let shown: Shown;

// The details are loaded on first use.
beforeAll(() => import('./details/NetworkItemView.ts'));

// Order matters here. The target comes with the settings, the old registrations are dropped before
// `register()` adds them again, and the panel is built last because its field initialisers already
// look up settings and the `network.toggle-recording` action.
beforeEach(async () => {
  shown = await createLoggedTarget({
    'auto-pretty-print-minified': true,
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
  });
  resetViewRegistration();
  RevealerRegistry.removeInstance();
  ActionRegistry.reset();
  Context.instance({forceNew: true});
  register();
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  const viewManager = ViewManager.instance({forceNew: true});
  const location = viewManager.createTabbedLocation(undefined, 'panel');
  // `showView` asks a resolver for the location a view belongs to. This one answers with the
  // tabbed location made above, so the panel ends up in the test's own root element.
  registerLocationResolver({name: 'panel', loadResolver: async () => ({resolveLocation: () => location})});
  panel = NetworkPanel.instance({forceNew: true});
  SearchNetworkView.instance({forceNew: true});
  location.widget().show(shown.root.element);
  // Being shown is a precondition for the actions too: the panel puts itself into the `Context` in
  // `wasShown`, and the action delegate returns false without it.
  await viewManager.showView('network');
});

afterEach(() => {
  vi.restoreAllMocks();
  // One test switches this experiment off, and the flag would otherwise leak into the tests after
  // it.
  experiments.setEnabled('react-native-specific-ui', true);
  shown.root.detach();
});

/**
 * Sends a whole request lifecycle: with the default `at` it starts at 100, has its response at 101
 * and finishes at 102 seconds. The id is also sent as the `x-served-by` header, which the search
 * test relies on for one of its matches.
 */
async function addRequest(
  id: string,
  {body = '', at = 100}: {body?: string; at?: number} = {},
): Promise<NetworkRequest> {
  startRequest(shown.peer, id, {timestamp: at});
  receiveResponse(shown.peer, id, {timestamp: at + 1, mimeType: 'text/plain', headers: {'x-served-by': id}});
  finishRequest(shown.peer, id, body.length, at + 2);
  panel.networkLogView.refresh();
  return shown.log.requestsForId(id)[0];
}

/**
 * Passes on the result of the action, which is false if the delegate did not handle it.
 */
const run = (actionId: string) => ActionRegistry.instance().getAction(actionId).execute();
/**
 * Gives the names in display order, taking the first text node directly inside each name cell.
 */
const rows = () =>
  [...panel.element.querySelectorAll('.network-log-grid tr.data-grid-data-grid-node .name-column')].map(
    // Without the second line of large rows.
    cell => [...cell.childNodes].find(node => node instanceof Text)?.data,
  );
/**
 * Matches by substring and takes the first hit in document order, so names used with it must not
 * be contained in one another. The cast hides that the result is undefined if no cell matches.
 */
const row = (name: string) =>
  [...panel.element.querySelectorAll('.name-column')].find(({textContent}) =>
    textContent?.includes(name),
  ) as HTMLElement;

it('shows the details of the selected request until they are closed', async () => {
  const cart = await addRequest('cart');
  const login = await addRequest('login');
  await userEvent.click(row('cart'));
  await vi.waitFor(() => expect(panel.networkItemView?.request()).toBe(cart));
  expect(panel.element.querySelector('td.status-column'), 'one column is left beside them').toBeNull();
  // With details open, moving the selection is enough to exchange them; no activation is needed.
  await userEvent.keyboard('{ArrowDown}');
  await vi.waitFor(() => expect(panel.networkItemView?.request()).toBe(login));
  // The previous view must be detached when the next one is shown, or both would be in the panel
  // now.
  expect(panel.element.querySelectorAll('.network-item-view')).toHaveLength(1);

  expect(await run('network.hide-request-details')).toBe(true);
  expect(panel.element.querySelector('.network-item-view')).toBeNull();
  expect(document.activeElement?.classList).toContain('data-grid');
  expect(await run('network.hide-request-details'), 'the key is free for others').toBe(false);
  // Once the details are closed, a new selection only changes `currentRequest` and must not open
  // them again.
  await userEvent.keyboard('{ArrowUp}');
  expect(panel.currentRequest).toBe(cart);
  expect(panel.networkItemView).toBeNull();

  // Enter activates the row and asks for focus as well, unlike the arrow keys, which leave the
  // focus in the grid.
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(panel.networkItemView?.hasFocus()).toBe(true));
  expect(await run('network.hide-request-details')).toBe(true);

  // Details that are still loading must not appear afterwards.
  const details = panel.showRequestPanel();
  // Hiding raises the version that the pending call has noted, so that call resolves to null and
  // attaches nothing.
  expect(await run('network.hide-request-details')).toBe(true);
  expect(await details).toBeNull();
  expect(panel.networkItemView).toBeNull();
});

it('records as its button, its action and the setting say', async () => {
  const setting = moduleSetting<boolean>('network-log.record-log');
  const action = ActionRegistry.instance().getAction('network.toggle-recording');
  expect(action.title()).toBe('Stop recording network log');
  // This request begins while recording is on. It is therefore known to the log and must still be
  // followed after recording stops.
  startRequest(shown.peer, 'running');
  await run('network.toggle-recording');
  expect([setting.get(), action.toggled()]).toEqual([false, false]);
  startRequest(shown.peer, 'unseen');
  // Only `running` is counted, since `unseen` started while recording was off.
  expect(shown.log.requests()).toHaveLength(1);
  receiveResponse(shown.peer, 'running', {status: 201});
  await vi.waitFor(() => expect(panel.element.querySelector('td.status-column')?.textContent).toContain('201'));
  // Here the change comes from the setting's side; the panel's change listener has to carry it
  // over to the action.
  setting.set(true);
  expect(action.toggled()).toBe(true);

  // Preserving the log keeps requests across page loads, but must not stop the user's explicit
  // clear, which is run below.
  moduleSetting<boolean>('network-log.preserve-log').set(true);
  await addRequest('cart');
  await vi.waitFor(() => expect(rows()).toEqual(['cart']));
  await run('network.clear');
  await vi.waitFor(() => expect(rows()).toEqual([]));
});

it('leaves out when a page loaded whose requests it did not record', async () => {
  startRequest(shown.peer, 'shop');
  const [page] = shown.log.requestsForId('shop');
  // The load time is counted from the request of the page itself, so this request is made a
  // document and its URL becomes the inspected one.
  page.setResourceType(resourceTypes.Document);
  shown.target.setInspectedURL(page.url());
  finishRequest(shown.peer, 'shop', 0, 101);
  const summary = () => panel.element.querySelector('.network-summary-bar')!.textContent;
  const load = (loadTime: number) => {
    const resourceTreeModel = shown.target.model(ResourceTreeModel)!;
    resourceTreeModel.dispatchEventToListeners('Load', {resourceTreeModel, loadTime});
    panel.networkLogView.refresh();
  };
  // The event carries an absolute time: 102.5 less the start at 100 gives the 2.50 s in the
  // summary.
  load(102.5);
  await vi.waitFor(() => expect(summary()).toMatch(/Load: 2.50\ss$/));
  await run('network.toggle-recording');
  // This load would lie 60 s after the start. As recording is off, the summary has to keep the
  // earlier 2.50 s.
  load(160);
  expect(summary()).toMatch(/Load: 2.50\ss$/);
});

it('lists what the window of the overview spans', async () => {
  // The three requests start at 100, 110 and 120 seconds, so a window from 109 to 115 holds the
  // start of `b` alone.
  for (const [index, id] of ['a', 'b', 'c'].entries()) {
    await addRequest(id, {at: 100 + 10 * index});
  }
  const pane = Widget.get(panel.element.querySelector('#network-overview-panel')!) as TimelineOverviewPane;
  const setWindow = vi.spyOn(panel.networkLogView, 'setWindow');
  // The overview learns its bounds in a scheduled refresh. Until that has run, the window times
  // below would be limited against a calculator without boundaries.
  await new Promise(requestAnimationFrame);
  // The overview pane counts in milliseconds and the log in seconds, so 109,000 must arrive as
  // 109.
  pane.setWindowTimes(109_000, 115_000);
  expect(setWindow).toHaveBeenLastCalledWith(109, 115);
  // A window over everything is cut to the bounds and then handed on as 0 and 0, which stands for
  // no window at all.
  pane.setWindowTimes(0, Infinity);
  expect(setWindow).toHaveBeenLastCalledWith(0, 0);

  // Narrows the window again so that `a` lies outside it. Revealing `a` must then remove the
  // window rather than show details of a request missing from the list.
  pane.setWindowTimes(109_000, 115_000);
  await reveal(UIRequestLocation.tab(shown.log.requestsForId('a')[0], 'timing'));
  expect(rows(), 'a revealed request may be outside of the window').toEqual(['a', 'b', 'c']);

  // Uses the same setting name as the panel, whose change listener takes the overview out of the
  // page.
  Settings.instance().createSetting('network-log-show-overview', true).set(false);
  expect(panel.element.querySelector('#network-overview-panel')).toBeNull();
});

it('lets nothing pile up on a hidden page, without waiting for a frame or a timer', async () => {
  const first = await addRequest('first');
  // Lets the first request be drawn while the page still counts as visible, so that the spies set
  // up below start from zero.
  await new Promise(requestAnimationFrame);
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const draw = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillRect');
  const place = vi.spyOn(BarRows.prototype, 'add');
  for (let index = 0; index < 2000; index++) {
    startRequest(shown.peer, `r${index}`, {timestamp: 200 + index});
    finishRequest(shown.peer, `r${index}`, 0, 200.5 + index);
    // Awaiting a settled promise runs microtasks only. No frame or timer can fire during the loop,
    // so any progress measured afterwards was made without them.
    await Promise.resolve();
  }
  // The limits are below the totals of 2000 requests and 4000 events on purpose: work may be done
  // in batches, and the last batch may still be outstanding when the loop ends.
  expect(panel.networkLogView.flatNodesList().length).toBeGreaterThan(1500);
  expect(place.mock.calls.length).toBeGreaterThan(3000);
  // Bookkeeping goes on while the page is hidden, but nothing is painted and the grid still has
  // the one row from before.
  expect([draw.mock.calls.length, rows()]).toEqual([0, [first.name()]]);
});

it('shows what other views hand over', async () => {
  const cart = await addRequest('cart');
  const login = await addRequest('login');
  // Becomes the filter text `domain:api.example log `. The entry without a type is plain text, and
  // of the two names only `login` contains it.
  await reveal(
    new UIRequestFilter([
      {filterType: 'domain', filterValue: 'api.example'},
      {filterType: null, filterValue: 'log'},
    ]),
  );
  await vi.waitFor(() => expect(rows()).toEqual(['login']));

  const location = UIRequestLocation.tab(cart, 'timing');
  await reveal(location);
  expect(panel.networkItemView?.request()).toBe(cart);
  expect(rows(), 'the filter would have hidden it').toEqual(['cart', 'login']);

  // Revealing by id only highlights the row. It also closes the details that the previous step
  // opened.
  await reveal(new NetworkRequestId('login', login.networkManager!));
  expect(panel.networkItemView).toBeNull();
  expect(row('login').closest('.highlighted-row')).not.toBeNull();

  // The blanks split this line into three terms, for `sid=;`, `Path=/;` and `Max-Age=0`, each with
  // the `response-header-set-cookie:` prefix. All of them have to match the one header of
  // `logout`.
  const cookie = 'sid=; Path=/; Max-Age=0';
  startRequest(shown.peer, 'logout');
  receiveResponse(shown.peer, 'logout', {headers: {'Set-Cookie': cookie}});
  await reveal(new UIRequestFilter([{filterType: 'response-header-set-cookie', filterValue: cookie}]));
  await vi.waitFor(() => expect(rows()).toEqual(['logout']));
});

it('finds a text in all requests and leads there', async () => {
  // A target without the search method makes the search fetch the bodies and look through them
  // itself.
  shown.peer
    .on('Network.searchInResponseBody', () => {
      throw new Error('Method not found: Network.searchInResponseBody');
    })
    .on('Network.getResponseBody', ({requestId}: {requestId: string}) => ({
      body: requestId === 'cart' ? 'one\ntwo coats' : 'nothing',
      base64Encoded: false,
    }));
  vi.spyOn(console, 'error').mockReturnValue();
  await addRequest('login');
  const cart = await addRequest('cart');
  await addRequest('coat-rack');

  await SearchNetworkView.openSearch('COAT', true);
  const search = SearchNetworkView.instance();
  // The result tree sits inside nested shadow roots. While any part of the path is absent this
  // returns an empty list, so it can be polled.
  const deep = (selector: string) => {
    const tree = search.contentElement
      .querySelector('.search-results .vbox')
      ?.shadowRoot?.querySelector('.widget > div');
    return [...(tree?.shadowRoot?.querySelectorAll<HTMLElement>(selector) ?? [])];
  };
  await vi.waitFor(() => expect(deep('.search-match')).toHaveLength(3));
  expect(deep('.search-match-link').map(({textContent}) => textContent)).toEqual([
    '2two coats',
    'URLhttps://api.example/coat-rack',
    'x-served-by:coat-rack',
  ]);
  expect(search.contentElement.querySelector('.search-toolbar-summary')?.textContent).toBe(
    'Search finished.Found 3 matching lines in 2 files.',
  );
  // There are three requests but only one attempt: after the first failure the unsupported method
  // isn't called again.
  expect(shown.peer.sent('Network.searchInResponseBody')).toHaveLength(1);

  const [link] = deep('.search-match-link');
  link.click();
  await vi.waitFor(() => expect(panel.networkItemView?.request()).toBe(cart));
});

// ---- The menu of a request

function labelsOf(items: readonly MenuItemDescriptor[] = []): string[] {
  // Flattens the menu depth first. Disabled items appear in parentheses, and items without a label
  // add nothing themselves.
  return items.flatMap(({label, enabled, subItems}) => [
    ...(label ? [enabled ? label : `(${label})`] : []),
    ...labelsOf(subItems),
  ]);
}

/**
 * Builds the menu without opening it. `choose` runs the handler of the first item with exactly
 * that label and throws if there is none.
 */
function menuOf(request: NetworkRequest): {labels: string[]; choose: (label: string) => void} {
  const menu = new ContextMenu(new MouseEvent('contextmenu'));
  panel.networkLogView.handleContextMenuForRequest(menu, request);
  const {subItems} = menu.buildDescriptor();
  const all = (items: readonly MenuItemDescriptor[] = []): MenuItemDescriptor[] =>
    items.flatMap(item => [item, ...all(item.subItems)]);
  return {
    labels: labelsOf(subItems),
    choose: label => menu.invokeHandler(all(subItems).find(item => item.label === label)!.id!),
  };
}

it('offers to copy what there is', async () => {
  const cart = await addRequest('cart');
  await addRequest('login');
  // Has no response yet, so there is nothing for `Copy response` to copy.
  startRequest(shown.peer, 'slow');
  panel.networkLogView.refresh();
  const [slow] = shown.log.requestsForId('slow');
  expect(menuOf(slow).labels).not.toContain('Copy response');
  expect(menuOf(cart).labels).toEqual([
    'Copy',
    'Copy URL',
    'Copy as cURL',
    'Copy as PowerShell',
    'Copy as fetch',
    'Copy as fetch (Node.js)',
    'Copy response',
    'Copy all URLs',
    'Copy all as cURL',
    'Copy all as PowerShell',
    'Copy all as fetch',
    'Copy all as fetch (Node.js)',
    'Copy all as HAR (sanitized)',
  ]);

  const copied = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockResolvedValue();
  // An active filter changes the wording to "all listed" and limits those items to the visible
  // requests.
  panel.networkLogView.setTextFilterValue('login');
  moduleSetting('network.show-options-to-generate-har-with-sensitive-data').set(true);
  panel.networkLogView.refresh();
  const {labels, choose} = menuOf(cart);
  expect(labels.slice(-2)).toEqual([
    'Copy all listed as HAR (sanitized)',
    'Copy all listed as HAR (with sensitive data)',
  ]);
  // The menu was opened for `cart`, which the filter hides, so only the URL of `login` may be
  // copied.
  choose('Copy all listed URLs');
  await vi.waitFor(() => expect(copied).toHaveBeenCalledWith('https://api.example/login'));
});

it('blocks what a browser requests', async () => {
  const cart = await addRequest('cart');
  // The browser items checked below, such as clearing the cache, are offered with this experiment
  // off.
  experiments.setEnabled('react-native-specific-ui', false);
  const manager = MultitargetNetworkManager.instance();
  const showView = vi.spyOn(ViewManager.instance(), 'showView').mockResolvedValue();
  menuOf(cart).choose('Block request URL');
  expect(showView).toHaveBeenCalledWith('network.blocked-urls');
  expect(manager.blockedPatterns()).toEqual([{enabled: true, url: 'api.example/cart'}]);
  expect(manager.isBlocking()).toBe(true);
  // The menu has to be built anew, because its item for the URL now says `Unblock` instead of
  // `Block`.
  const {labels, choose} = menuOf(cart);
  expect(labels).toEqual(
    expect.arrayContaining(['Clear browser cache', 'Clear browser cookies', 'Block request domain']),
  );
  choose('Unblock api.example/cart');
  expect(manager.blockedPatterns()).toEqual([]);
});

// ---- HAR files

it('writes the log to a file and reads it back; a cancelled export leaves none', async () => {
  await addRequest('cart', {body: 'x'});
  await addRequest('login', {at: 105});
  const files = new Map<string, string>();
  const host = InspectorFrontendHostInstance;
  // Both mocks answer with the event by which the host reports that a write is done; the export
  // waits for these before it goes on.
  vi.spyOn(host, 'save').mockImplementation(url => {
    files.set(url, '');
    host.events.dispatchEventToListeners('savedURL', {url, fileSystemPath: ''});
  });
  vi.spyOn(host, 'append').mockImplementation((url, text) => {
    files.set(url, files.get(url) + text);
    host.events.dispatchEventToListeners('appendedToURL', url);
  });
  const close = vi.spyOn(host, 'close').mockReturnValue();
  FileManager.instance({forceNew: true});

  // Deliberately not awaited yet: the stop button exists only while the export is running.
  const cancelled = panel.networkLogView.exportAll({sanitize: true});
  panel.element
    .querySelector('.progress-indicator')!
    .shadowRoot!.querySelector<HTMLElement>('.progress-indicator-shadow-stop-button')!
    .click();
  await cancelled;
  expect(files).toEqual(new Map());

  await panel.networkLogView.exportAll({sanitize: true});
  expect(close).toHaveBeenCalledWith('network-log.har');
  expect(panel.element.querySelector('.progress-indicator')).toBeNull();
  const har = files.get('network-log.har')!;

  await panel.networkLogView.onLoadFromFile(new File([har], 'a.har'));
  await vi.waitFor(() => expect(rows()).toEqual(['cart', 'login']));
  // The new ids show that these rows come from the file and have replaced the requests recorded
  // before.
  expect(shown.log.requests().map(request => request.requestId())).toEqual(['har-0', 'har-1']);

  const report = vi.spyOn(MessageDialog, 'show').mockResolvedValue();
  // Three stages of failure: text that isn't JSON, JSON without a log, and a log whose entry has
  // no valid date.
  for (const [text, message] of [
    ['notes', '“b.har” is no HAR file'],
    ['{"name": "tea"}', '“b.har” is no HAR file'],
    ['{"log": {"creator": {}, "entries": [{}]}}', 'A part of the file can’t be read: Invalid date format'],
  ]) {
    await panel.networkLogView.onLoadFromFile(new File([text], 'b.har'));
    expect(report).toHaveBeenLastCalledWith(expect.any(String), expect.stringContaining(message));
  }
  // A file that can't be read must leave the requests loaded earlier in place.
  expect(rows()).toEqual(['cart', 'login']);
});
