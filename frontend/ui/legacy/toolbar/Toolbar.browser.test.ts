/*
 * Tries the toolbar and its kinds of items in a real browser page. Each test gets fresh settings,
 * an emptied action registry and a new toolbar in the body. Items are made and appended, then
 * driven by clicks, keys or hand-made events, and judged by what is visible or by what reached the
 * spies. Menus and popups open in glass panes, whose number tells whether something is open.
 * Results that arrive asynchronously are polled for.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import {type ActionRegistration, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import {registerToolbarItem, Toolbar} from './Toolbar.ts';
import {ToolbarButton} from './ToolbarButton.ts';
import {ToolbarCheckbox, ToolbarSettingCheckbox} from './ToolbarCheckbox.ts';
import {ToolbarSettingComboBox} from './ToolbarComboBox.ts';
import {type ToolbarItem, ToolbarSeparator, ToolbarText} from './ToolbarItem.ts';
import {ToolbarMenuButton} from './ToolbarMenuButton.ts';
import {ToolbarSettingToggle} from './ToolbarToggle.ts';

let toolbar: Toolbar;

beforeEach(() => {
  setUpPage({
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
    'show-rulers': false,
    'log-level': 'info',
  });
  ActionRegistry.reset();
  toolbar = document.body.appendChild(new Toolbar());
});

afterEach(() => {
  // Panes are not children of the toolbar, so one left open by a failed test would be counted by
  // the next.
  for (const pane of GlassPanePanes) {
    pane.hide();
  }
  toolbar.remove();
});

/**
 * Registers an action whose handler is a spy. The given registration is spread last and can
 * replace the defaults.
 */
function registerAction(actionId: string, registration: Partial<ActionRegistration> = {}) {
  const handleAction = vi.fn(() => true);
  registerActionExtension({
    actionId,
    title: () => actionId,
    iconClass: 'play',
    loadActionDelegate: async () => ({handleAction}),
    ...registration,
  });
  // Both registries are made anew after the registration, the shortcuts from the new actions, so
  // that the action and its bindings are found.
  const actionRegistry = ActionRegistry.instance({forceNew: true});
  ShortcutRegistry.instance({forceNew: true, actionRegistry});
  return {action: actionRegistry.getAction(actionId), handleAction};
}

describe('separators', () => {
  // Each letter stands for one kind of item: b is visible text, h is hidden text, and the other
  // two are separators.
  const KINDS: Record<string, () => ToolbarItem> = {
    '|': () => new ToolbarSeparator(),
    _: () => new ToolbarSeparator(true),
    b: () => new ToolbarText('b'),
    h: () => {
      const item = new ToolbarText('h');
      item.setVisible(false);
      return item;
    },
  };
  // On the left is what is appended, on the right what stays visible. Neighbouring separators show
  // as one, also across a hidden item: "b|h|b" gives "b|b". A separator followed only by hidden
  // items goes, as in "b|h", while one that is itself last after a visible item stays, as in
  // "b||".
  it.each([
    ['||b', '|b'],
    ['b||', 'b|'],
    ['b|_b', 'b|b'],
    ['|b|', '|b|'],
    ['b|hb', 'b|b'],
    ['b|h|b', 'b|b'],
    ['b|h', 'b'],
    ['|', ''],
    ['b', 'b'],
  ])('of "%s" show as "%s"', (items, visible) => {
    // The letter is kept beside its item so that the visible ones can be joined into a text again.
    const added = [...items].map(kind => ({kind, item: KINDS[kind]()}));
    for (const {item} of added) {
      toolbar.appendToolbarItem(item);
    }
    const shown = added.filter(({item}) => item.element.checkVisibility()).map(({kind}) => kind);
    expect(shown.join('')).toBe(visible);
  });
});

it('an item works only while its toolbar does', () => {
  const [first, second] = [new ToolbarButton('a', 'play'), new ToolbarCheckbox('b')];
  // Disabled on its own account, before it belongs to a toolbar.
  second.setEnabled(false);
  toolbar.appendToolbarItem(first);
  toolbar.setEnabled(false);
  // Appended after the toolbar was disabled, so appending has to pass on the toolbar's state too.
  toolbar.appendToolbarItem(second);
  const states = () => [first.element.disabled, second.inputElement.disabled];
  expect(states()).toEqual([true, true]);
  // Enabling the item must not overrule the disabled toolbar.
  first.setEnabled(false);
  first.setEnabled(true);
  expect(states()).toEqual([true, true]);
  toolbar.setEnabled(true);
  // Each item returns to its own state: the first was enabled last, the second never was.
  expect(states()).toEqual([false, true]);
  toolbar.removeToolbarItem(first);
  expect([toolbar.hasItem(first), toolbar.children.length]).toEqual([false, 1]);
});

describe('an action button', () => {
  it('follows its action and runs it', async () => {
    const {action, handleAction} = registerAction('record', {
      toggleable: true,
      toggleWithRedColor: true,
      bindings: [{shortcut: 'F5'}],
      options: [
        {value: true, title: () => 'Start'},
        {value: false, title: () => 'Stop'},
      ],
    });
    const button = Toolbar.createActionButton('record');
    toolbar.appendToolbarItem(button);
    // While the action is off, the title comes from the option with the value true, and the
    // shortcut is added to it.
    expect(button.element.title).toBe('Start - F5');
    await userEvent.click(button.element);
    // Running the action does not toggle the button by itself. The spy leaves the action's state
    // alone, and the button follows only that.
    expect([handleAction.mock.calls.length, button.isToggled()]).toEqual([1, false]);
    action.setToggled(true);
    expect([button.element.title, button.isToggled()]).toEqual(['Stop - F5', true]);
    action.setEnabled(false);
    button.element.click();
    expect(handleAction).toHaveBeenCalledOnce();
  });

  it('held down, offers others and runs the one it is let go over', async () => {
    const {action, handleAction} = registerAction('pause', {toggleable: true});
    const stop = new ToolbarButton('Stop', 'stop');
    const stopped = vi.fn();
    stop.addEventListener('Click', stopped);
    // The first list is offered while the action is toggled, the second while it is not.
    const button = Toolbar.createLongPressActionButton(action, [stop], []);
    toolbar.style.cssText = 'position: absolute; left: 100px; top: 50px';
    toolbar.appendToolbarItem(button);
    const hold = async (): Promise<void> => {
      button.element.dispatchEvent(new PointerEvent('pointerdown', {button: 0}));
      // Slightly longer than the 200 ms after which a press counts as held.
      await new Promise(resolve => setTimeout(resolve, 230));
    };
    const letGo = () => document.dispatchEvent(new MouseEvent('mouseup', {button: 0}));

    await hold();
    // The action is off and its list is empty, so holding opens nothing.
    expect(GlassPanePanes.size).toBe(0);
    action.setToggled(true);
    await hold();
    const [pane] = GlassPanePanes;
    const popup = pane.contentElement.querySelector('rorezuvu-toolbar')!;
    // The popup is a toolbar too. Its first child stands for the held button, and the second is
    // the very element of the Stop button.
    const [same, other] = popup.children;
    expect(other).toBe(stop.element);
    const [box, sameBox] = [button.element, same].map(element => element.getBoundingClientRect());
    // The first child lies over the held button to within 2 pixels, so letting go without moving
    // runs the button's own action.
    expect(Math.abs(box.x - sameBox.x) + Math.abs(box.y - sameBox.y)).toBeLessThanOrEqual(2);
    letGo();
    expect(GlassPanePanes.size).toBe(0);
    // The action's delegate is loaded asynchronously, so the handler runs only some time after the
    // release.
    await expect.poll(() => handleAction.mock.calls.length).toBe(1);

    await hold();
    // Imitates dragging from the first button to Stop with the mouse button still down.
    same.dispatchEvent(new MouseEvent('mouseout'));
    stop.element.dispatchEvent(new MouseEvent('mousemove', {buttons: 1}));
    letGo();
    expect(stopped).toHaveBeenCalledOnce();
    // Still the one call from the first release: this time only Stop was run.
    expect(handleAction).toHaveBeenCalledOnce();
  });
});

it('a menu button opens its menu by a click, by holding it and by keyboard, and not twice', async () => {
  const fill = vi.fn(menu => menu.defaultSection().appendItem('one', () => {}));
  const button = new ToolbarMenuButton(fill, true, true, 'more', 'dots-vertical');
  toolbar.appendToolbarItem(button);
  await userEvent.click(button.element);
  await expect.poll(() => GlassPanePanes.size).toBe(1);
  expect(button.element.getAttribute('aria-expanded')).toBe('true');
  // While the menu is open the button takes no pointer events, so another click on it cannot open
  // a second menu.
  expect(getComputedStyle(button.element).pointerEvents).toBe('none');
  const [pane] = GlassPanePanes;
  const menuTop = pane.contentElement.getBoundingClientRect().top;
  // With 0 digits the edges may differ by less than half a pixel.
  expect(menuTop).toBeCloseTo(button.element.getBoundingClientRect().bottom, 0);
  await userEvent.keyboard('{Escape}');
  expect(GlassPanePanes.size).toBe(0);
  // The attribute may go a little after the pane does, and the next opening must wait for that.
  await expect.poll(() => button.element.hasAttribute('aria-expanded')).toBe(false);

  // No mouseup follows, so it is the holding that opens the menu.
  button.element.dispatchEvent(new MouseEvent('mousedown', {buttons: 1, bubbles: true}));
  await expect.poll(() => GlassPanePanes.size).toBe(1);
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => button.element.hasAttribute('aria-expanded')).toBe(false);

  button.element.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => GlassPanePanes.size).toBe(1);
  // One filling for each way of opening.
  expect(fill).toHaveBeenCalledTimes(3);
});

it('a menu button whose menu had nothing to show works again', async () => {
  // Adds no entries, so there is no menu whose closing could reset the button. The expanded state
  // must still end, or the second click would not reach this function.
  const fill = vi.fn();
  const button = new ToolbarMenuButton(fill);
  toolbar.appendToolbarItem(button);
  for (const times of [1, 2]) {
    await userEvent.click(button.element);
    expect(fill).toHaveBeenCalledTimes(times);
    await expect.poll(() => button.element.hasAttribute('aria-expanded')).toBe(false);
  }
});

describe('items bound to a setting', () => {
  it('write it and follow it', async () => {
    const rulers = moduleSetting<boolean>('show-rulers');
    const toggle = new ToolbarSettingToggle(rulers, 'ruler', 'Rulers');
    const checkbox = new ToolbarSettingCheckbox(rulers, undefined, 'Show rulers');
    toolbar.appendToolbarItem(toggle);
    toolbar.appendToolbarItem(checkbox);
    // Only the toggle is clicked; the checkbox changes because both share the setting. The click
    // on the checkbox below tries the opposite direction.
    await userEvent.click(toggle.element);
    expect([rulers.get(), toggle.isToggled(), checkbox.checked()]).toEqual([true, true, true]);
    checkbox.inputElement.click();
    expect([rulers.get(), toggle.isToggled(), checkbox.checked()]).toEqual([false, false, false]);
  });

  it('a combo box selects what the setting says', () => {
    const level = moduleSetting<string>('log-level');
    const options = ['info', 'warning', 'error'].map(value => ({value, label: value.toUpperCase()}));
    const comboBox = new ToolbarSettingComboBox(options, level, 'Level');
    expect(comboBox.value()).toBe('info');
    level.set('error');
    expect(comboBox.selectedIndex()).toBe(2);
    comboBox.setSelectedIndex(1);
    // Choosing an index from code fires no change event, so the test sends the one that a user's
    // choice would cause.
    comboBox.element.dispatchEvent(new Event('change'));
    expect(level.get()).toBe('warning');
  });
});

describe('registered items', () => {
  it('come in order, whatever loads first, and without those that fail', async () => {
    // Keeps the expected error out of the output and counts it.
    const report = vi.spyOn(console, 'error').mockImplementation(() => {});
    // The delay decides when loading ends, and an empty label makes a provider that yields no
    // item.
    const provide = (label: string, delay: number) => async () => {
      await new Promise(resolve => setTimeout(resolve, delay));
      return {item: () => (label ? new ToolbarText(label) : null)};
    };
    // Loading ends for "last" before "first" (10 ms) and "middle" (20 ms), yet they appear by
    // order. The registration without an order comes before 97 and 98. The rejected one and the
    // one yielding null leave no gap, and only the rejection is reported.
    registerToolbarItem({location: 'test', order: 98, loadItem: provide('last', 0)});
    registerToolbarItem({location: 'test', order: 97, loadItem: provide('middle', 20)});
    registerToolbarItem({location: 'test', order: 97, loadItem: () => Promise.reject(new Error('no module'))});
    registerToolbarItem({location: 'test', order: 96, loadItem: provide('', 0)});
    registerToolbarItem({location: 'test', loadItem: provide('first', 10)});
    registerToolbarItem({location: 'elsewhere', loadItem: provide('other', 0)});
    await toolbar.appendItemsAtLocation('test');
    expect([...toolbar.children].map(item => item.textContent)).toEqual(['first', 'middle', 'last']);
    expect(report).toHaveBeenCalledOnce();
    report.mockRestore();
  });

  it('without a way to make them are refused', async () => {
    registerToolbarItem({location: 'broken'});
    // A registration without a loader rejects the whole call, whereas a loader that fails only
    // costs its own item.
    await expect(toolbar.appendItemsAtLocation('broken')).rejects.toThrow(
      'Could not load a toolbar item registration with no loadItem function',
    );
  });
});
