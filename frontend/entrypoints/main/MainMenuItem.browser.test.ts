/*
 * Opens the main menu in a browser page and checks its entries and its dock buttons by way of the
 * keyboard. The extensions are registered once for the whole run, while the singletons that hold
 * state are renewed before each test. openMenu then settles whether docking is possible, puts the
 * button into the inspector view and clicks it, so it needs the app to have been presented first.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {setUpPage} from '#testing/page.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {DockController} from '#ui/legacy/views/DockController.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {MainMenuItem} from './MainMenuItem.ts';
import {register} from './main-meta.ts';
import {SimpleAppProvider} from './SimpleApp.ts';

register();
// Only 'zebra' and 'apples' belong under "More tools", and they stand here against the alphabet so
// that the sorting shows. 'console-view' drops out because it is permanent, 'side' because of its
// location.
for (const [id, title, location, persistence] of [
  ['zebra', 'Zebra', 'drawer-view', 'closeable'],
  ['apples', 'Apples', 'panel', 'closeable'],
  ['console-view', 'Console', 'drawer-view', 'permanent'],
  ['side', 'Side', 'navigator-view', 'closeable'],
] as const) {
  registerViewExtension({
    id,
    title: () => title,
    commandPrompt: () => title,
    location,
    persistence,
    loadView: async () => new VBox(),
  });
}

async function openMenu(canDock: boolean): Promise<string[]> {
  DockController.instance({forceNew: true, canDock}).initialize();
  const item = MainMenuItem.instance({forceNew: true}).item();
  InspectorView.instance().element.append(item.element);
  await userEvent.click(item.element);
  return labels();
}

/**
 * A query on the document does not look into shadow roots, so the roots of the document's own
 * elements are searched as well, one level deep.
 */
const menus = () =>
  [...document.querySelectorAll('*')]
    .flatMap(element => (element.shadowRoot ? [...element.shadowRoot.querySelectorAll('.soft-context-menu')] : []))
    .concat([...document.querySelectorAll('.soft-context-menu')]);
const labels = () =>
  menus().flatMap(menu => [...menu.querySelectorAll('.soft-context-menu-item')].map(item => item.textContent));

beforeEach(() => {
  setUpPage({
    language: 'en-US',
    currentDockState: 'right',
    'shortcut-panel-switch': false,
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
  });
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  ContextMenu.initialize();
  const actionRegistry = ActionRegistry.instance({forceNew: true});
  ShortcutRegistry.instance({forceNew: true, actionRegistry});
  // The old view has to go before presentUI asks for the instance, or the next test would show it
  // again.
  InspectorView.removeInstance();
  SimpleAppProvider.instance().createApp().presentUI(document);
});

afterEach(async () => {
  await userEvent.keyboard('{Escape}{Escape}');
  document.querySelector('.root-view')?.remove();
});

test('the menu offers the drawer and all tools that can be closed, by their titles', async () => {
  const items = await openMenu(false);
  expect(items).toEqual([expect.stringContaining('Show console drawer'), 'More tools', 'Help']);
  // Two steps down pass the drawer entry and reach "More tools", and the right arrow opens it. The
  // slice drops the three labels of the main menu, which is still open.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowRight}');
  await vi.waitFor(() => expect(labels().slice(items.length)).toEqual(['Apples', 'Zebra']));
});

test('where the window can dock, arrow keys choose the side', async () => {
  await openMenu(true);
  // The focus lies inside the button's shadow root, but the label is set on the host element.
  const focused = () => (deepActiveElement(document)!.getRootNode() as ShadowRoot).host.getAttribute('aria-label');
  await userEvent.keyboard('{ArrowDown}{ArrowRight}');
  await vi.waitFor(() => expect(focused()).toBe('Undock into separate window'));
  // From index 0 the left arrow stays at 0, then two steps right lead over 'left' to 'bottom' at
  // index 2.
  await userEvent.keyboard('{ArrowLeft}{ArrowRight}{ArrowRight}{Enter}');
  await vi.waitFor(() => expect(DockController.instance().dockSide()).toBe('bottom'));
  expect(menus()).toEqual([]);
});
