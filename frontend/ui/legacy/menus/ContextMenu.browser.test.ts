/*
 * Drives context menus in a real page and compares what they show as short strings. `open`
 * dispatches a `contextmenu` event on a focused button, constructs the menu while the event is
 * under way, lets the test fill it and waits for `show`. `shown` then reads the open panes, so
 * "*one - off" stands for a highlighted entry, a separator and a second entry. The lists of
 * providers and items live in the module under test and are not emptied between tests, so whatever
 * a test registers must be something that no other test asks for.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Events} from '#core/host/InspectorFrontendHostAPI.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {setUpPage} from '#testing/page.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {GlassPane, GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import {ContextMenu, type ContextMenuOptions, maybeRemoveItem, registerItem, registerProvider} from './ContextMenu.ts';

let opener: HTMLButtonElement;
let menu: ContextMenu | undefined;

beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  ActionRegistry.reset();
  opener = document.body.appendChild(document.createElement('button'));
  opener.textContent = 'Open';
  // Some tests expect the focus back on the button once the menu has closed, so it must have the
  // focus before.
  opener.focus();
});

afterEach(() => {
  // A test may end with its menu still open, as the one with `keepOpen` does.
  menu?.discard();
  opener.remove();
});

/** Opens a menu from the button as a key press would, or as a right-click. */
async function open(
  fill: (menu: ContextMenu) => void,
  {byMouse = false, ...options}: ContextMenuOptions & {byMouse?: boolean} = {},
): Promise<ContextMenu> {
  // An empty pointer type makes the menu highlight its first entry, "mouse" with the default
  // button 0 doesn't. The position is where the menu opens unless the options give another.
  const event = new PointerEvent('contextmenu', {
    bubbles: true,
    cancelable: true,
    clientX: 200,
    clientY: 100,
    pointerType: byMouse ? 'mouse' : '',
  });
  // The menu must be constructed inside a listener, because it reads the path of the event, which
  // is empty once the dispatch is over. The dispatch is synchronous, and `once` keeps the listener
  // from answering the next call too.
  const opened = await new Promise<ContextMenu>(resolve => {
    opener.addEventListener('contextmenu', () => resolve(new ContextMenu(event, options)), {once: true});
    opener.dispatchEvent(event);
  });
  menu = opened;
  fill(opened);
  await opened.show();
  return opened;
}

/** One text for each open menu: its entries, "-" for a separator, "*" before the highlighted one. */
function shown(): string[] {
  // Sub-menus have panes of their own, so an open one adds a second text after that of its parent.
  return [...GlassPanePanes].map(pane =>
    [...pane.contentElement.querySelectorAll('.soft-context-menu > *')]
      .map(item => {
        const mark = item.classList.contains('soft-context-menu-item-mouse-over') ? '*' : '';
        return item.classList.contains('soft-context-menu-separator') ? '-' : mark + item.textContent;
      })
      .join(' '),
  );
}

/**
 * Compares only the start, as the text of an entry can go on after its label, for example with a
 * shortcut. For an unknown name the result is undefined in spite of the type.
 */
const itemNamed = (text: string): HTMLElement =>
  [...GlassPanePanes]
    .flatMap(pane => [...pane.contentElement.querySelectorAll<HTMLElement>('.soft-context-menu-item')])
    .find(item => item.textContent?.startsWith(text))!;

it('shows its sections in one order with separators between those that hold something', async () => {
  const menu = await open(menu => {
    menu.section('legacy').appendItem('own', () => {});
    menu.footerSection().appendItem('foot', () => {});
    menu.headerSection().appendItem('head', () => {});
    menu.section().appendCheckboxItem('box', () => {}, {checked: false});
  });
  // "legacy" is not one of the predefined sections, so it comes last although it was filled first.
  expect(shown()).toEqual(['*head - box - foot - own']);
  // Ids follow the order of appending and not that of showing: own 0, foot 1, head 2, box 3.
  expect(menu.getItems().map(({id, checked}) => [id, checked])).toContainEqual([3, false]);
});

it('marks preview features', async () => {
  await open(menu => {
    menu.defaultSection().appendItem('old', () => {});
    menu.defaultSection().appendItem('new', () => {}, {isPreviewFeature: true});
  });
  const hasMark = (name: string) => itemNamed(name).querySelector('[title="Preview feature"]') !== null;
  expect([hasMark('old'), hasMark('new')]).toEqual([false, true]);
});

describe('by keyboard', () => {
  const chosen = vi.fn();
  const fill = (menu: ContextMenu): void => {
    // The mock is shared by the tests of this group, so calls from an earlier menu must not count.
    chosen.mockClear();
    const section = menu.defaultSection();
    section.appendItem('one', () => chosen('one'));
    section.appendSeparator();
    section.appendItem('off', () => chosen('off'), {disabled: true});
    const more = section.appendSubMenuItem('more');
    // The first entry of the sub-menu is disabled, so that opening it has to highlight the second.
    more.headerSection().appendItem('grey', () => chosen('grey'), {disabled: true});
    more.footerSection().appendItem('inner', () => chosen('inner'));
  };

  it('the arrows pass over what cannot be chosen, and open and close sub-menus', async () => {
    await open(fill);
    // The first entry is highlighted already; going up from it doesn't wrap round to the last.
    await userEvent.keyboard('{ArrowUp}');
    expect(shown()).toEqual(['*one - off more']);
    // One step leads from "one" over the separator and "off" to "more"; the second finds nothing
    // further down and stays.
    await userEvent.keyboard('{ArrowDown}{ArrowDown}');
    expect(shown()).toEqual(['one - off *more']);
    await userEvent.keyboard('{ArrowRight}');
    expect(shown()).toEqual(['one - off *more', 'grey - *inner']);
    expect(itemNamed('more').getAttribute('aria-expanded')).toBe('true');
    await userEvent.keyboard('{ArrowLeft}');
    expect(shown()).toEqual(['one - off *more']);
    expect(deepActiveElement(document)).toBe(itemNamed('more'));
    expect(itemNamed('more').getAttribute('aria-expanded')).toBe('false');
    // Enter opens the sub-menu again, Escape closes only that one, and the letter changes nothing.
    // The next Escape then closes the root menu.
    await userEvent.keyboard('{Enter}{Escape}x');
    expect(shown()).toEqual(['one - off *more']);
    await userEvent.keyboard('{Escape}');
    expect(shown()).toEqual([]);
    expect(document.activeElement).toBe(opener);
  });

  it('a choice closes all menus, gives the focus back and runs', async () => {
    await open(fill);
    await userEvent.keyboard('{ArrowDown}{ArrowRight}{Enter}');
    expect(shown()).toEqual([]);
    expect(document.activeElement).toBe(opener);
    expect(chosen.mock.calls).toEqual([['inner']]);
  });
});

describe('by mouse', () => {
  it('highlights nothing at first, and opens a sub-menu when the pointer rests on it', async () => {
    const chosen = vi.fn();
    await open(
      menu => {
        menu.defaultSection().appendItem('one', () => {});
        menu.defaultSection().appendSubMenuItem('more').defaultSection().appendItem('inner', chosen);
      },
      {byMouse: true},
    );
    expect(shown()).toEqual(['one more']);
    await userEvent.hover(itemNamed('more'));
    // The sub-menu doesn't open at once when the pointer arrives, hence the polling.
    await expect.poll(shown).toEqual(['one *more', 'inner']);
    const [item, subItem] = [itemNamed('more'), itemNamed('inner')].map(element => element.getBoundingClientRect());
    // The sub-menu lies to the right of its entry and may overlap it by less than 10 pixels.
    expect(subItem.left).toBeGreaterThan(item.right - 10);
    await userEvent.click(itemNamed('inner'));
    expect(chosen).toHaveBeenCalledOnce();
    expect(shown()).toEqual([]);
  });

  it('a press beside the menu or on a disabled item closes it', async () => {
    const chosen = vi.fn();
    // Functions, because the disabled item exists only after the menu was opened within the loop.
    for (const target of [() => itemNamed('off'), () => document.body]) {
      await open(menu => menu.defaultSection().appendItem('off', chosen, {disabled: true}));
      // Forced, since the target is disabled in one round and may lie under the menu's pane in the
      // other. The offset of 5 pixels is far from the menu, which opens at 200, 100, when the
      // target is the body.
      await userEvent.click(target(), {force: true, position: {x: 5, y: 5}});
      expect(shown()).toEqual([]);
    }
    expect(chosen).not.toHaveBeenCalled();
  });

  it('flips at the edges of the window', async () => {
    // Only 5 pixels are left to the right and below, so the menu would stick out if it grew from
    // this point as usual.
    await open(menu => menu.defaultSection().appendItem('a rather long label', () => {}), {
      x: window.innerWidth - 5,
      y: window.innerHeight - 5,
    });
    const {right, bottom} = itemNamed('a rather').closest('.soft-context-menu')!.getBoundingClientRect();
    expect(right).toBeLessThanOrEqual(window.innerWidth);
    // The bottom must not pass the anchor itself, which shows that the menu lies above it and
    // wasn't just pushed back into the window.
    expect(bottom).toBeLessThanOrEqual(window.innerHeight - 5);
  });
});

it('stays open on request and flips the check mark of what was chosen', async () => {
  const [chosen, closed] = [vi.fn(), vi.fn()];
  await open(menu => menu.defaultSection().appendCheckboxItem('box', chosen), {
    keepOpen: true,
    onSoftMenuClosed: closed,
  });
  expect(itemNamed('box').ariaLabel).toBe('box, unchecked');
  await userEvent.click(itemNamed('box'));
  // The handler is a mock that changes nothing, so the new state comes from the menu itself.
  expect(itemNamed('box').hasAttribute('checked')).toBe(true);
  expect(itemNamed('box').ariaLabel).toBe('box, checked');
  expect(chosen).toHaveBeenCalledOnce();
  expect(closed).not.toHaveBeenCalled();
});

it('takes Escape before the dialog from which it opened', async () => {
  const dialog = new Dialog('Test');
  dialog.show();
  await open(menu => menu.defaultSection().appendItem('one', () => {}));
  await userEvent.keyboard('{Escape}');
  // The one pane that is left belongs to the dialog.
  expect([dialog.isShowing(), GlassPanePanes.size]).toEqual([true, 1]);
  await userEvent.keyboard('{Escape}');
  expect(dialog.isShowing()).toBe(false);
});

it('closes when the main view is resized', async () => {
  const view = document.body.createChild('div');
  view.style.cssText = 'position: absolute; width: 500px; height: 400px';
  GlassPane.setContainer(view);
  await open(menu => menu.defaultSection().appendItem('one', () => {}));
  // Two frames pass without a change of size, to show that the menu stays open until the view
  // really changes.
  await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  expect(shown()).toEqual(['*one']);
  view.style.width = '450px';
  await expect.poll(shown).toEqual([]);
  // The container is shared by all panes and `afterEach` doesn't reset it, so later tests would
  // open their menus in a removed element.
  GlassPane.setContainer(document.body);
  view.remove();
});

it('asks providers for the objects of their classes; one that fails costs only its own items', async () => {
  // A class of the test's own: the registrations below outlast the test, but no other test has an
  // object of it.
  class Request {}
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  const provide = (label: string) => ({
    appendApplicableItems: (_event: Event, menu: ContextMenu) => void menu.defaultSection().appendItem(label, () => {}),
  });
  // The first provider fails while it loads, the second while it appends. Each failure is reported
  // once, which gives the two calls expected below.
  registerProvider({contextTypes: () => [Request], loadProvider: () => Promise.reject(new Error('no module'))});
  registerProvider({
    contextTypes: () => [Request],
    loadProvider: async () => ({
      appendApplicableItems() {
        throw new Error('broken');
      },
    }),
  });
  registerProvider({contextTypes: () => [Request], loadProvider: async () => provide('of request')});
  registerProvider({contextTypes: () => [Map], loadProvider: async () => provide('of map')});
  await open(menu => {
    menu.appendApplicableItems(new Request());
    menu.headerSection().appendItem('own', () => {});
  });
  // "own" was appended by the opener of the menu and "of request" by the provider that works; the
  // one for `Map` wasn't asked.
  expect(shown()).toEqual(['*own - of request']);
  expect(report).toHaveBeenCalledTimes(2);
  report.mockRestore();
});

it('only the last of several menus that wait for providers appears', async () => {
  class Slow {}
  registerProvider({
    contextTypes: () => [Slow],
    loadProvider: () => new Promise(resolve => setTimeout(() => resolve({appendApplicableItems() {}}), 20)),
  });
  const openSlow = (label: string) =>
    open(menu => {
      menu.appendApplicableItems(new Slow());
      menu.defaultSection().appendItem(label, () => {});
    });
  // Both menus call `show` before a provider is ready after 20 ms. The second takes the place of
  // the first as the pending menu, so the first returns without being drawn, and its promise still
  // resolves.
  await Promise.all([openSlow('first'), openSlow('second')]);
  expect(shown()).toEqual(['*second']);
});

it('hands a native menu its items and runs the one that the host reports', async () => {
  const host = InspectorFrontendHostInstance;
  // Without hosted mode, and with no request for a menu in the page, `show` hands the items to the
  // host.
  vi.spyOn(host, 'isHostedMode').mockReturnValue(false);
  const showNative = vi.spyOn(host, 'showContextMenuAtPoint').mockImplementation(() => {});
  const [chosen, closed] = [vi.fn(), vi.fn()];
  const opened = await open(
    menu => {
      menu.defaultSection().appendItem('one', () => {});
      menu.footerSection().appendSubMenuItem('more').defaultSection().appendItem('inner', chosen);
    },
    {onSoftMenuClosed: closed},
  );
  const [x, y, items] = showNative.mock.lastCall!;
  expect([x, y]).toEqual([200, 100]);
  // Separators and sub-menus have no id, so "inner" inside the sub-menu gets 1, the next after
  // "one".
  expect(items.map(({type, id}) => [type, id])).toEqual([
    ['item', 0],
    ['separator', undefined],
    ['subMenu', undefined],
  ]);
  expect([opened.isHostedMenuOpen(), shown()]).toEqual([true, []]);
  // The menu starts to listen to the host in a microtask, which has to run before the events
  // below.
  await Promise.resolve();
  // The first event makes the menu stop listening, so the second must not run the handler again.
  for (let i = 0; i < 2; i++) {
    host.events.dispatchEventToListeners(Events.ContextMenuItemSelected, 1);
  }
  expect(chosen).toHaveBeenCalledOnce();
  expect(closed).toHaveBeenCalledOnce();
  expect(opened.isHostedMenuOpen()).toBe(false);
  // Later tests read menus from the page, which they can't if the host still claims to show native
  // ones.
  vi.restoreAllMocks();
});

it('adds registered actions with their keys, by order', async () => {
  const handleAction = vi.fn(() => true);
  for (const actionId of ['help.first', 'help.second', 'help.third']) {
    registerActionExtension({
      actionId,
      title: () => actionId,
      bindings: actionId === 'help.second' ? [{shortcut: 'F1'}] : [],
      loadActionDelegate: async () => ({handleAction}),
    });
  }
  // Made anew after the actions were registered; `appendAction` asks both registries for the
  // title, the state and the shortcut.
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  registerItem({location: 'testHelp/default', actionId: 'help.second', order: 15});
  // A missing order counts as 0, so this one comes before the 15 of "help.second".
  registerItem({location: 'testHelp/default', actionId: 'help.first'});
  registerItem({location: 'testHelp/default', actionId: 'help.third', order: 20});
  // Neither this location nor the next has exactly one section name after the menu's, so both are
  // passed over.
  registerItem({location: 'testHelp', actionId: 'help.third'});
  registerItem({location: 'testHelp/a/b', actionId: 'help.third'});
  // Removes only the entry with this very location; the other two for the same action stay
  // registered.
  expect(maybeRemoveItem({location: 'testHelp/default', actionId: 'help.third'})).toBe(true);
  await open(menu => {
    menu.appendItemsAtLocation('testHelp');
    // The last argument marks the action as optional, so one that isn't registered is left out.
    menu.footerSection().appendAction('not.registered', undefined, true);
  });
  expect(shown()).toEqual(['*help.first help.secondF1']);
  await userEvent.keyboard('{Enter}');
  // The action's delegate is loaded asynchronously, so the call comes some time after the key
  // press.
  await expect.poll(() => handleAction.mock.calls.length).toBe(1);
});
