/*
 * Runs the whole main view in a browser page, with small panels and drawer tools registered for
 * the tests, and checks focus, dragging, moving of views, shortcuts, warnings and restarts. The
 * start function builds a new view over whatever settings exist, so calling it again inside a test
 * plays a restart. Before each test the settings and shared instances are made anew and start runs
 * once; afterwards overlays are closed and the root is detached. Two small groups at the end cover
 * the root's minimum size and the disconnect dialog.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {WindowBoundsServiceImpl} from '#services/window_bounds/window_bounds.ts';
import {setUpPage} from '#testing/page.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import {RemoteDebuggingTerminatedScreen} from '#ui/legacy/overlays/RemoteDebuggingTerminatedScreen.ts';
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {RootView} from '#ui/legacy/widget/RootView.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {DockController} from './DockController.ts';
import {ActionDelegate, InspectorView} from './InspectorView.ts';
import {PanelWithSidebar} from './Panel.ts';
import {SimpleView} from './View.ts';
import {ViewManager} from './ViewManager.ts';
import {registerLocationResolver, registerViewExtension, resetViewRegistration} from './ViewRegistration.ts';

/**
 * The order matters: the tests expect 'welcome' as the panel of a first start, and count 'console'
 * as the second one for the shortcuts.
 */
const VIEWS = {
  panel: ['welcome', 'console', 'network'],
  'drawer-view': ['console-view', 'changes'],
};

for (const [location, name] of [
  ['main-toolbar-left', 'Inspect'],
  ['main-toolbar-right', 'Settings'],
]) {
  // Made once for the module, so each start gets the same button element back.
  const item = new ToolbarButton(name, 'gear');
  registerToolbarItem({location, loadItem: async () => ({item: () => item})});
}

let root: RootView;
let view: InspectorView;

/** Starts the main view as the start-up does, with the settings that the last run left. */
async function start(): Promise<void> {
  // Registrations outlive a view, so the old ones have to go before the same ids are registered
  // again.
  resetViewRegistration();
  for (const [location, ids] of Object.entries(VIEWS)) {
    for (const id of ids) {
      registerViewExtension({
        id,
        title: () => id,
        commandPrompt: () => id,
        location,
        // The 'network' panel has a sidebar and none of the named inputs. The other views offer
        // one input, whose title lets the focus tests tell where they are.
        loadView: async () => {
          if (id === 'network') {
            return new PanelWithSidebar(id);
          }
          const widget = new VBox(true);
          widget.contentElement.createChild('input').title = `${id} input`;
          widget.setDefaultFocusedElement(widget.contentElement.querySelector('input'));
          return widget;
        },
      });
    }
    // The instance is looked up when the resolver is loaded, not here, because the new view is
    // built further down.
    registerLocationResolver({name: location, loadResolver: async () => InspectorView.instance()});
  }
  ViewManager.removeInstance();
  // On the first call there is no root yet, in spite of the declared type.
  root?.detach();
  root = new RootView();
  view = InspectorView.instance({forceNew: true});
  view.show(root.element);
  root.attachToDocument(document);
  root.focus();
  // Waits for the toolbar items, which are loaded asynchronously, so that tests find them in
  // place.
  await view.createToolbars();
}

beforeEach(async () => {
  // Later checks count on this size: the drawer has to end at 600, and a minimum width of 1000 has
  // to stick out by 100.
  await page.viewport(900, 600);
  // The settings come first, because DockController looks up its own while it is being built.
  setUpPage({
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
    language: 'zh',
    'shortcut-panel-switch': true,
    currentDockState: 'right',
    'last-dock-state': 'bottom',
  });
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  DockController.instance({forceNew: true, canDock: false});
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  await start();
});

afterEach(() => {
  // Loops over a copy, so that hiding a pane may change the collection without disturbing the
  // loop.
  for (const pane of [...GlassPanePanes]) {
    pane.hide();
  }
  root.detach();
  // The parameter would otherwise decide the starting panel of the next test as well.
  Runtime.setQueryParamForTesting('panel', '');
});

/**
 * Tells whether an element lies wholly within the window. An element without width or height fails
 * too, so a focused but collapsed one is noticed.
 */
const isInside = (element: Element) => {
  const {left, top, right, bottom} = element.getBoundingClientRect();
  return left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight && right > left && bottom > top;
};

describe('InspectorView', () => {
  it('starts on the wanted panel, else on the one that the user left', async () => {
    expect(view.tabbedPane.selectedTabId).toBe('welcome');
    view.tabbedPane.selectTab('console', true);
    // The restart has nothing but the settings to go by, so this shows that the selection was
    // stored.
    await start();
    expect(view.tabbedPane.selectedTabId).toBe('console');
    // The parameter has to win over the stored 'console'.
    Runtime.setQueryParamForTesting('panel', 'network');
    await start();
    expect(view.tabbedPane.selectedTabId).toBe('network');
    expect(WindowBoundsServiceImpl.instance().getRorEzuvuBoundingElement()).toBe(view.element);
  });

  it('lets the keyboard reach everything, and keeps it all in a small window', async () => {
    await view.showPanel('console');
    await ViewManager.instance().showView('changes');
    const reached = new Set<string>();
    // Twenty steps leave room for more stops than the eight names expected below.
    for (let i = 0; i < 20; ++i) {
      await userEvent.keyboard('{Tab}');
      const focused = deepActiveElement(document) as HTMLElement;
      // The focus can pass through the body on its way round, which is no element to check.
      if (focused === document.body) {
        continue;
      }
      // A focused element inside a shadow root may have no name of its own, so the title of its
      // host counts as well. Outside a shadow root the root node is the document, where host is
      // undefined.
      const host = (focused.getRootNode() as ShadowRoot).host as HTMLElement;
      reached.add(focused.title || focused.ariaLabel || host?.title || focused.className);
      // The second argument puts the markup of the element into the failure message, as the loop
      // alone would not tell which one was cut off.
      expect(isInside(focused), focused.outerHTML).toBe(true);
    }
    for (const name of [
      'Inspect',
      'console',
      'Settings',
      'console input',
      'More Tools',
      'changes',
      'Close drawer',
      'changes input',
    ]) {
      expect([...reached]).toContain(name);
    }
  });

  it('opens the drawer with its last tool, gives focus back, and remembers', async () => {
    const changes: boolean[] = [];
    const onChange = (event: Event) => changes.push((event as CustomEvent).detail.isDrawerOpen);
    document.body.addEventListener('drawerchange', onChange);
    const delegate = new ActionDelegate();
    const toggle = () => delegate.handleAction(Context.instance(), 'main.toggle-drawer');
    await view.showPanel('console');
    const before = deepActiveElement(document);
    expect(before?.getAttribute('title')).toBe('console input');
    toggle();
    // The toggle has opened the drawer already, so this call must not be reported as another
    // opening. The list of changes further down holds a single true.
    view.showDrawer({focus: true, hasTargetDrawer: false});
    expect([view.drawerVisible(), view.drawerTabbedPane.selectedTabId]).toEqual([true, 'console-view']);
    // The tool is loaded first, so the focus arrives some time after the drawer is open.
    await vi.waitUntil(() => view.drawerTabbedPane.hasFocus());
    toggle();
    expect(deepActiveElement(document)).toBe(before);
    // The toggle has already begun to close the drawer. Asking again must not add a second false
    // to the changes.
    view.closeDrawer();
    await vi.waitFor(() => expect(view.drawerVisible()).toBe(false));
    expect(changes).toEqual([true, false]);
    view.showDrawer({focus: false, hasTargetDrawer: false});
    view.closeDrawer();
    // Wanted again while it slides out
    view.showDrawer({focus: false, hasTargetDrawer: false});
    // Gives the earlier closing time to finish, which would hide the drawer if the last showDrawer
    // had not called it off.
    await new Promise(resolve => setTimeout(resolve, 120));
    expect(view.drawerVisible()).toBe(true);
    await ViewManager.instance().showView('changes');
    expect(view.drawerTabbedPane.selectedTabId).toBe('changes');
    await start();
    // Being open is remembered over a restart, as the new view has not been asked to show its
    // drawer.
    expect(view.drawerVisible()).toBe(true);
    // There is no panel before 'welcome', so stepping back wraps round to the last one, 'network'.
    delegate.handleAction(Context.instance(), 'main.previous-tab');
    expect(view.tabbedPane.selectedTabId).toBe('network');
    document.body.removeEventListener('drawerchange', onChange);
  });

  it('gives the focus back when a drawer that a tool has opened, or an info bar, is closed', async () => {
    await view.showPanel('console');
    const before = deepActiveElement(document);
    // Here the drawer opens as a side effect of showing a tool, not by the toggle, and must still
    // know which element had the focus.
    await ViewManager.instance().showView('changes');
    expect(view.drawerTabbedPane.hasFocus()).toBe(true);
    view.closeDrawer();
    expect(deepActiveElement(document)).toBe(before);

    view.displaySelectOverrideFolderInfobar(() => {});
    // Without exact, the name would also match a button called 'Close drawer'.
    await userEvent.click(page.getByRole('button', {name: 'Close', exact: true}));
    expect(page.getByText('Select a folder').elements()).toEqual([]);
    expect(deepActiveElement(document)).toBe(before);
  });

  it('has the drawer dragged by its tab strip, down to the strip alone', async () => {
    view.showDrawer({focus: false, hasTargetDrawer: false});
    const header = view.drawerTabbedPane.headerElement();
    const height = () => view.drawerTabbedPane.element.offsetHeight;
    const {y} = header.getBoundingClientRect();
    // While dragging, buttons is 1 for the held main button, and 0 on release. The event bubbles
    // and is composed, so listeners outside a shadow root get it too.
    const send = (type: string, clientY: number, buttons: number) =>
      header.dispatchEvent(new PointerEvent(type, {bubbles: true, composed: true, button: 0, buttons, clientY}));
    const oldHeight = height();
    send('pointerdown', y, 1);
    // The drawer lies at the bottom, so moving its strip up by 80 makes it taller by 80.
    send('pointermove', y - 80, 1);
    expect(height()).toBe(oldHeight + 80);
    // The pointer goes far below the window, so the height stops at its lower limit: the 27 pixels
    // of the strip.
    send('pointermove', y + 1000, 1);
    send('pointerup', y + 1000, 0);
    expect(height()).toBe(27);
    expect(isInside(header)).toBe(true);
  });

  it('moves views between its areas', async () => {
    await view.showPanel('network');
    const network = view.tabbedPane.headerElement().querySelector('#tab-network')!;
    // Opens the context menu of a tab and waits for the item with this label. Menus lie in glass
    // panes and not within the view, so the open panes are searched.
    const itemOf = async (tab: Element, label: string) => {
      await userEvent.click(tab, {button: 'right'});
      return await vi.waitFor(() => {
        const items = [...GlassPanePanes].flatMap(pane => [
          ...pane.contentElement.querySelectorAll<HTMLElement>('.soft-context-menu-item'),
        ]);
        const item = items.find(({textContent}) => textContent === label);
        expect(item).toBeDefined();
        return item!;
      });
    };
    await userEvent.click(await itemOf(network, 'Move to bottom'));
    await vi.waitFor(() => expect(view.drawerTabbedPane.selectedTabId).toBe('network'));
    expect([view.hasPanel('network'), view.drawerVisible()]).toEqual([false, true]);
    // The move has to survive a restart, so the tab is then looked up in the drawer of the new
    // view.
    await start();
    view.drawerTabbedPane.selectTab('network');
    // Tab elements are updated later than the selection, so the query below has to wait for them.
    await view.drawerTabbedPane.waitForTabElementUpdate();
    const moved = view.drawerTabbedPane.headerElement().querySelector('#tab-network')!;
    await userEvent.click(await itemOf(moved, 'Move to top'));
    await vi.waitFor(() => expect(view.tabbedPane.selectedTabId).toBe('network'));

    // As panels of extensions, it belongs to no area.
    view.addPanel(new SimpleView('Added'));
    await view.tabbedPane.waitForTabElementUpdate();
    const added = view.tabbedPane.headerElement().querySelector('#tab-added')!;
    // Finding 'Move left' first proves that the menu is open. Only then does the missing 'Move to'
    // say something, checked over the text of the item's parent.
    expect((await itemOf(added, 'Move left')).parentElement!.textContent).not.toContain('Move to');
  });

  it('switches panels by number', async () => {
    // Returns whether a handler took the key, which shows in its preventDefault. Key codes of
    // digits start at 48, so '2' is sent with 50.
    const press = (key: string, options: KeyboardEventInit = {}) => {
      const event = new KeyboardEvent('keydown', {
        key,
        keyCode: 48 + Number(key),
        ctrlKey: true,
        bubbles: true,
        cancelable: true,
        ...options,
      });
      document.dispatchEvent(event);
      return event.defaultPrevented;
    };
    // There are three panels, so '9' has no target and stays free for others, as does a digit
    // pressed with Shift.
    expect([press('2'), press('9'), press('3', {shiftKey: true})]).toEqual([true, false, false]);
    await vi.waitFor(() => expect(view.tabbedPane.selectedTabId).toBe('console'));
    new Dialog('Test').show();
    // Under a dialog the key is still taken, yet the panel must not change: the last check of this
    // test finds 'console' again.
    expect(press('3')).toBe(true);
    Dialog.getInstance()!.hide();
    Settings.instance().moduleSetting('shortcut-panel-switch').set(false);
    expect(press('3')).toBe(false);
    expect(view.tabbedPane.selectedTabId).toBe('console');
  });

  it('stays where it is while the targets are suspended', () => {
    view.onSuspendStateChanged(true);
    // The selected panel remains allowed during the suspension, while a switch to another one is
    // refused.
    expect([view.canSelectPanel('welcome'), view.canSelectPanel('network')]).toEqual([true, false]);
    expect(view.tabbedPane.selectTab('network')).toBe(false);
    view.onSuspendStateChanged(false);
    expect(view.tabbedPane.selectTab('network')).toBe(true);
  });

  it('warns on tabs and in bars', async () => {
    const warning = () => view.tabbedPane.headerElement().querySelector<HTMLElement>('#tab-network .warning')?.title;
    view.setPanelWarnings('network', ['Slow', 'Offline']);
    // Several warnings are joined as a list with one line each, whereas a single one below stands
    // without the dot.
    expect(warning()).toBe('· Slow\n· Offline');
    view.setPanelWarnings('network', ['Slow']);
    expect(warning()).toBe('Slow');
    view.setPanelWarnings('network', []);
    expect(warning()).toBe(undefined);

    // An element without the info text yields an empty array, which flatMap drops, so just the
    // texts of info bars remain, in their order on the page.
    const bars = () =>
      [...view.element.querySelectorAll('.flex-none')].flatMap(
        bar => bar.shadowRoot?.querySelector('.infobar-info-text')?.textContent ?? [],
      );
    view.showDrawer({focus: false, hasTargetDrawer: false});
    view.displayReloadRequiredWarning('Reload');
    view.displayReloadRequiredWarning('Again');
    view.displayDebuggedTabReloadRequiredWarning('Page');
    view.displaySelectOverrideFolderInfobar(() => {});
    // 'Again' and 'Page' are missing, because a reload warning is already open and the two kinds
    // share one place.
    expect(bars()).toEqual(['Reload', 'Select a folder to store override files in']);
    // The two bars push the panels down, while the drawer must still end at the lower edge of the
    // window.
    await vi.waitFor(() => expect(view.tabbedPane.element.getBoundingClientRect().y).toBeGreaterThan(60));
    await vi.waitFor(() => expect(view.drawerTabbedPane.element.getBoundingClientRect().bottom).toBe(600));
    // This also removes 'Reload', though the other method has opened it. The place is then free,
    // and 'Page' is added behind the folder bar.
    view.removeDebuggedTabReloadRequiredWarning();
    view.displayDebuggedTabReloadRequiredWarning('Page');
    expect(bars()).toEqual(['Select a folder to store override files in', 'Page']);
  });

  it('offers the language of the page runtime once', async () => {
    // The browser reports Chinese while the setting below says English, and this mismatch brings
    // up the bar on the next start.
    vi.spyOn(navigator, 'language', 'get').mockReturnValue('zh-CN');
    Settings.instance().moduleSetting('language').set('en-US');
    await start();
    const bar = view.element.querySelector('[jslog*="language-mismatch"]')?.shadowRoot;
    expect(bar?.querySelector('.infobar-info-text')?.textContent).toBe('RorEzuvu is now available in Chinese');
    // Once a button of the bar has been used, the following start must not offer the language
    // again.
    bar?.querySelector<HTMLElement>('.infobar-button')?.click();
    await start();
    expect(view.element.querySelector('[jslog*="language-mismatch"]')).toBe(null);
  });
});

describe('RootView', () => {
  it('keeps the minimum size of its tree in a smaller window', async () => {
    view.setMinimumSize(1000, 100);
    root.doResize();
    // In a window 900 wide, a minimum of 1000 sticks out by 100, which a negative margin makes up
    // for. The minimum height of 100 fits into 600, so that margin stays 0.
    expect([root.element.style.marginRight, root.element.style.marginBottom]).toEqual(['-100px', '0px']);
    expect(root.element.offsetWidth).toBe(1000);
  });
});

describe('RemoteDebuggingTerminatedScreen', () => {
  it('tells the reason as text, and can be dismissed', () => {
    // The flag lives on the global object, so it is unset again at the end for the sake of other
    // tests.
    Object.assign(globalThis, {enableDisplayingFullDisconnectedReason: true});
    RemoteDebuggingTerminatedScreen.show('<b>gone</b>', {code: 1006});
    const content = Dialog.getInstance()!.contentElement.firstElementChild!.shadowRoot!;
    // If the reason were parsed as markup, the text content would be just 'gone', without the
    // tags.
    expect(content.querySelector('.remote-debugging-terminated-reason')?.textContent).toBe('<b>gone</b>');
    expect(content.querySelector('textarea')?.value).toBe('{\n  "code": 1006\n}');
    const buttons = [...content.querySelectorAll('rorezuvu-button')];
    expect(buttons.map(button => button.textContent)).toEqual(['Reconnect RorEzuvu', 'Dismiss']);
    (buttons[1] as HTMLElement).click();
    expect(Dialog.hasInstance()).toBe(false);
    Object.assign(globalThis, {enableDisplayingFullDisconnectedReason: undefined});
  });
});
