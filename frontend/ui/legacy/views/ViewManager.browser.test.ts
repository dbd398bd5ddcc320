/*
 * Runs the view system in a real page: registrations, tabbed locations, stack locations and the
 * manager that connects them. Each test registers views under short ids, whose content comes from
 * the shared loadView mock, and puts a location under the root widget. The expectations then read
 * tab ids, stored settings, calls of the mock and the DOM. Since showing and loading are
 * asynchronous, results that no promise reports are polled with vi.waitFor. The setup before each
 * test renews the page, the registrations, the manager and the root.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {setUpPage} from '#testing/page.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import type {TabbedLocation} from './TabbedLocation.ts';
import {SimpleView} from './View.ts';
import {ViewManager} from './ViewManager.ts';
import {
  defaultOptionsForTabs,
  getRegisteredViewExtensions,
  maybeRemoveViewExtension,
  registerLocationResolver,
  registerViewExtension,
  resetViewRegistration,
  type ViewRegistration,
} from './ViewRegistration.ts';

/**
 * Stands for the content of a view. It can take focus, offers one toolbar button and counts how
 * often it was told that its view was disposed of.
 */
class LoadedView extends VBox {
  disposed = 0;

  constructor() {
    super();
    // A div can't be focused by script without a tabindex; -1 allows that and keeps it out of the
    // Tab order.
    this.element.tabIndex = -1;
    this.setDefaultFocusedElement(this.element);
  }

  async toolbarItems() {
    return [new ToolbarButton('Tool', 'gear')];
  }

  override async ownerViewDisposed(): Promise<void> {
    ++this.disposed;
  }
}

let root: Widget;
/**
 * Each call makes a new widget, so the number of calls tells how often a view was really loaded.
 * Tests make single calls fail with mockRejectedValueOnce, after which this implementation applies
 * again.
 */
const loadView = vi.fn(async (): Promise<Widget> => new LoadedView());

/**
 * The title is the id in capitals, which is why the tests look for texts such as 'B panel'.
 * Options are spread last and can replace any of these values.
 */
function register(id: string, options: Partial<ViewRegistration> = {}): void {
  registerViewExtension({id, title: () => id.toUpperCase(), commandPrompt: () => `Show ${id}`, loadView, ...options});
}

/**
 * Writes the setting if a value is given, and returns what is stored in either case, so it serves
 * both to prepare a test and to check it.
 */
function setting<T>(name: string, value?: T): T {
  const found = Settings.instance().createSetting<T>(name, {} as T);
  if (value !== undefined) {
    found.set(value);
  }
  return found.get();
}

/** A location that is on the page and that its name leads to. */
function show(name: string, ...options: [boolean?, boolean?, string?]): TabbedLocation {
  const location = ViewManager.instance().createTabbedLocation(() => {}, name, ...options);
  // The manager finds locations by name through such a resolver. Without it, showView and moveView
  // could not reach the location made here.
  registerLocationResolver({name, loadResolver: async () => ({resolveLocation: () => location})});
  location.widget().show(root.element);
  return location;
}

const tabs = (location: TabbedLocation) => location.tabbedPane().tabIds().join(' ');

beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  resetViewRegistration();
  ViewManager.removeInstance();
  // Clears the recorded calls only and keeps the implementation that makes widgets.
  loadView.mockClear();
  root = new VBox();
  root.markAsRoot();
  root.show(document.body);
});

afterEach(() => root.detach(true));

describe('registrations', () => {
  it('lists what is offered now, and gives ids once', () => {
    Runtime.instance();
    register('first');
    register('always', {experiment: '*'});
    register('on-condition', {condition: () => false});
    const ids = () => getRegisteredViewExtensions().map(view => view.viewId());
    expect(ids()).toEqual(['first', 'always']);
    expect(() => register('first')).toThrow("Duplicate view id 'first'");
    expect([maybeRemoveViewExtension('first'), maybeRemoveViewExtension('first')]).toEqual([true, false]);
    // After its removal the id is free again, and the view goes to the end of the list instead of
    // its old place.
    register('first', {tags: [() => 'a', () => 'b']});
    expect(ids()).toEqual(['always', 'first']);
    expect(getRegisteredViewExtensions().map(view => view.tags())).toEqual([undefined, 'a\0b']);
  });

  it('loads a view once, for its widget or its toolbar, and again after a failure', async () => {
    register('tool', {hasToolbar: true});
    register('plain');
    const [tool, plain] = getRegisteredViewExtensions();
    expect(await plain.toolbarItems()).toEqual([]);
    // Disposing of a view that was never loaded must not load it just to tell it so.
    await plain.disposeView();
    expect(loadView).not.toHaveBeenCalled();
    loadView.mockRejectedValueOnce(new Error('offline'));
    await expect(tool.widget()).rejects.toThrow('offline');
    // The failed load is not kept, so this is the second call. The widget and the toolbar ask at
    // the same time and share it, which makes two calls in all.
    const [widget, items] = await Promise.all([tool.widget(), tool.toolbarItems()]);
    expect(items).toHaveLength(1);
    expect(loadView).toHaveBeenCalledTimes(2);
    await tool.disposeView();
    expect((widget as LoadedView).disposed).toBe(1);
  });

  it('names views made by code after their title', () => {
    expect(new SimpleView('Event Listeners').viewId()).toBe('event-listeners');
    expect(() => new SimpleView('Styles', true, 'Not An Id')).toThrow("Invalid view ID 'Not An Id'");
  });
});

describe('TabbedLocation', () => {
  it('opens the tabs that the views and the user want, in their order', () => {
    register('c', {location: 'panel', order: 3});
    register('a', {location: 'panel', order: 1});
    register('open', {location: 'panel', persistence: 'closeable'});
    register('closed', {location: 'panel', persistence: 'closeable'});
    register('never', {location: 'panel', persistence: 'closeable'});
    register('passing', {location: 'panel', persistence: 'transient'});
    register('moved', {location: 'drawer-view'});
    defaultOptionsForTabs['open'] = true;
    defaultOptionsForTabs['closed'] = true;
    // Both 'open' and 'closed' are open by default, but the stored false wins for 'closed'.
    // 'never' has no entry at all and stays closed, as does the transient view.
    setting('closeable-tabs', {closed: false});
    setting('views-location-override', {moved: 'panel'});
    const location = show('panel');
    // The views with an order come first, 1 before 3, and the others follow as they were
    // registered. The override brings 'moved' here from the drawer.
    expect(tabs(location)).toBe('a c open moved');
    expect(ViewManager.instance().locationNameForViewId('moved')).toBe('panel');
    // The defaults are one object shared by all tests of the module, so the entries made here are
    // taken out again.
    delete defaultOptionsForTabs['open'];
    delete defaultOptionsForTabs['closed'];
  });

  it('keeps the order that the user gave, with the places of closed tabs', async () => {
    for (const id of ['p', 'r', 'q']) {
      register(id, {location: 'panel'});
    }
    register('x', {location: 'panel', persistence: 'closeable'});
    // There is no number for r, so it ranks as 10, the same as q. It was registered before q and
    // therefore stays in front of it; x has a number but is closed.
    setting('panel-tab-order', {p: 20, q: 10, x: 11});
    const location = show('panel', false, true);
    expect(tabs(location)).toBe('r q p');
    location.tabbedPane().moveTabForward('q', 1);
    // The move gives r, p, q. The closed x followed q, so it goes along with it from 11 to 31.
    expect(setting('panel-tab-order')).toEqual({r: 10, p: 20, q: 30, x: 31});
    // No open tab has a number above 31, so x is added at the end, still behind q.
    await ViewManager.instance().showView('x');
    expect(tabs(location)).toBe('r p q x');
  });

  it('selects the default tab, else what the user selected last', async () => {
    for (const id of ['a', 'b', 'c']) {
      register(id, {location: 'panel', persistence: id === 'c' ? 'closeable' : 'permanent'});
    }
    const selected = (location: TabbedLocation) => location.tabbedPane().selectedTabId;
    const first = show('panel', true);
    first.tabbedPane().selectTab('b', true);
    // This selection carries no user gesture, so 'b' remains the stored one.
    first.tabbedPane().selectTab('a');
    first.widget().detach();
    resetLocations();
    expect(selected(show('panel', true))).toBe('b');
    resetLocations();
    const withDefault = show('panel', true, false, 'c');
    // The default tab wins over the stored 'b'. Its view is closeable and was not open, so the
    // constructor opens it; this happens before the first wait in showView, and the tab can be
    // checked right away.
    expect([selected(withDefault), tabs(withDefault)]).toEqual(['c', 'a b c']);

    function resetLocations(): void {
      // The list must be read before the reset empties the registrations. The settings are left
      // alone, as they carry the selection from one location to the next.
      const views = getRegisteredViewExtensions();
      resetViewRegistration();
      for (const view of views) {
        register(view.viewId(), {location: 'panel', persistence: view.persistence()});
      }
      ViewManager.instance({forceNew: true});
    }
  });

  it('loads a view when it is shown, focuses it, and disposes of it when its tab closes', async () => {
    register('a', {location: 'panel'});
    register('b', {location: 'panel', persistence: 'closeable', hasToolbar: true});
    const location = show('panel');
    const manager = ViewManager.instance();
    expect(manager.materializedWidget('b')).toBe(null);
    // Showing the panel may already have loaded the first tab; only loads of 'b' are to be counted
    // from here on.
    loadView.mockClear();
    // Two requests at once must end in a single load and a single widget.
    await Promise.all([manager.showView('b'), manager.showView('b')]);
    expect(loadView).toHaveBeenCalledOnce();
    const widget = manager.materializedWidget('b') as LoadedView;
    expect(deepActiveElement(document)).toBe(widget.element);
    const container = widget.element.parentElement!;
    expect([container.firstElementChild!.localName, container.ariaLabel]).toEqual(['rorezuvu-toolbar', 'B panel']);
    expect(setting('closeable-tabs')).toMatchObject({b: true});
    location.tabbedPane().closeTab('b', true);
    expect(setting('closeable-tabs')).toMatchObject({b: false});
    // The handler for closed tabs doesn't wait for the disposal, so the test has to.
    await vi.waitFor(() => expect(widget.disposed).toBe(1));
    await manager.showView('b');
    // It is the widget from before that shows again: closing the tab doesn't throw away what was
    // loaded.
    expect(widget.isShowing()).toBe(true);
  });

  it('says that a view failed to load, and tries again when asked to or when it is shown next', async () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    register('a', {location: 'panel'});
    register('b', {location: 'panel'});
    const location = show('panel');
    // With 'a' in front, the failure prepared next is used up by 'b' and not by another load.
    await ViewManager.instance().showView('a');
    loadView.mockRejectedValueOnce(new Error('offline'));
    await expect(ViewManager.instance().showView('b')).rejects.toThrow('offline');
    expect(error).toHaveBeenCalledWith("Could not load the view 'b'", new Error('offline'));
    const content = () => location.tabbedPane().visibleView!.element;
    const tryAgain = () => content().querySelector<HTMLElement>('rorezuvu-button')!;
    expect(content().textContent).toContain('Could not load B');
    loadView.mockRejectedValueOnce(new Error('still offline'));
    tryAgain().click();
    await vi.waitFor(() => expect(error).toHaveBeenCalledWith(expect.anything(), new Error('still offline')));
    // The second failure replaces the message of the first one instead of adding another.
    expect(content().textContent.match(/Could not load/g)).toHaveLength(1);
    location.tabbedPane().selectTab('a');
    // Leaving the tab and coming back starts a third attempt, which succeeds because both prepared
    // failures are spent.
    location.tabbedPane().selectTab('b');
    await vi.waitFor(() => expect(ViewManager.instance().materializedWidget('b')?.isShowing()).toBe(true));
    expect(content().textContent).not.toContain('Could not load');
    // An unknown id is reported on the console, and the promise still resolves.
    await ViewManager.instance().showView('nowhere');
    expect(error).toHaveBeenLastCalledWith(expect.stringContaining("Could not find view for id: 'nowhere'"));
  });

  it('moves views, for good or for now', async () => {
    register('a', {location: 'panel'});
    register('b', {location: 'panel'});
    const [panel, drawer] = [show('panel'), show('drawer-view')];
    const manager = ViewManager.instance();
    await manager.showView('b');
    const widget = manager.materializedWidget('b')!;
    // This move is for now: the tab changes its location, but the view's own location name and the
    // stored overrides stay as they were.
    manager.showViewInLocation('b', 'drawer-view');
    await vi.waitFor(() => expect([tabs(panel), tabs(drawer)]).toEqual(['a', 'b']));
    expect(manager.locationNameForViewId('b')).toBe('panel');
    expect(setting('views-location-override')).toEqual({});
    // The widget loaded in the panel is carried over to the drawer.
    await vi.waitFor(() => expect(drawer.widget().element.contains(widget.element)).toBe(true));
    // This move is for good and is written into the overrides. The tab is added behind 'b', which
    // came earlier.
    manager.moveView('a', 'drawer-view');
    await vi.waitFor(() => expect([tabs(panel), tabs(drawer)]).toEqual(['', 'b a']));
    expect(setting('views-location-override')).toEqual({a: 'drawer-view'});
    expect(() => manager.moveView('x', 'panel')).toThrow('No view with id x found!');
    await expect(manager.resolveLocation('elsewhere')).rejects.toThrow('Unresolved location: elsewhere');
  });

  it('offers all its views in a menu', () => {
    register('b', {location: 'panel', persistence: 'closeable', isPreviewFeature: true});
    register('a', {location: 'panel'});
    const location = show('panel');
    const menu = new ContextMenu(new MouseEvent('click'));
    location.appendTabsToMenu(menu);
    // The entries are sorted by title, although 'b' was registered first. 'b' is listed even
    // though its tab is closed.
    expect(menu.buildMenuDescriptors()).toMatchObject([
      {label: 'A', isExperimentalFeature: false},
      {label: 'B', isExperimentalFeature: true},
    ]);
  });
});

describe('StackLocation', () => {
  it('loads a section when it is opened', async () => {
    register('a', {location: 'sidebar', persistence: 'closeable'});
    register('b', {location: 'sidebar'});
    const location = ViewManager.instance().createStackLocation(undefined, 'sidebar');
    location.widget().show(root.element);
    const sections = location.widget().children();
    const titleOf = (index: number) =>
      sections[index].contentElement.querySelector<HTMLElement>('.expandable-view-title')!;
    // A stack shows the closeable view as well, since it doesn't consult the setting for closeable
    // tabs.
    expect(sections.map((_, index) => titleOf(index).textContent)).toEqual(['A', 'B']);
    expect(loadView).not.toHaveBeenCalled();
    titleOf(1).click();
    await vi.waitFor(() => expect(ViewManager.instance().materializedWidget('b')?.isShowing()).toBe(true));
    const press = (key: string) =>
      titleOf(1).dispatchEvent(new KeyboardEvent('keydown', {key, bubbles: true, composed: true}));
    // On an open section the right arrow moves the focus into the content; the left arrow then
    // closes the section.
    press('ArrowRight');
    expect(ViewManager.instance().materializedWidget('b')!.hasFocus()).toBe(true);
    press('ArrowLeft');
    await vi.waitFor(() => expect(ViewManager.instance().materializedWidget('b')!.isShowing()).toBe(false));
    expect(titleOf(1).ariaExpanded).toBe('false');
    await location.showView(ViewManager.instance().view('a'));
    expect(titleOf(0).ariaExpanded).toBe('true');
    const added = new SimpleView('Between');
    location.appendView(added, ViewManager.instance().view('b'));
    // The added section is the last of the children, index 2, but stands above 'b' in the page, so
    // the positions on the screen are compared.
    expect(titleOf(2).getBoundingClientRect().y).toBeLessThan(titleOf(1).getBoundingClientRect().y);
    location.removeView(added);
    // Removal from the location also deletes the view from the manager, which throws for an id
    // that it doesn't know.
    expect(() => ViewManager.instance().view('between')).toThrow();
  });
});
