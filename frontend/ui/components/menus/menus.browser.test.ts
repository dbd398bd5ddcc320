/*
 * Drives a select menu with key presses and clicks in a browser and checks which item takes the
 * focus, which events reach the menu and whether its dialog stays open. A new menu is built before
 * each test, with two groups around a single item, and its events go into one shared array that is
 * emptied first. The helpers reach through nested shadow roots to the dialog and the opening
 * button. The key and click suites start with `open`, which waits for the dialog and the rendering
 * before anything else is sent.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {type Menu, MenuGroup, MenuItem, type MenuItemSelectedEvent} from './Menu.ts';
import {SelectMenu} from './SelectMenu.ts';

let menu: SelectMenu;
const events: unknown[] = [];
const names = ['selectmenuselected', 'menuitemselected', 'selectmenusidebuttonclick'];
/**
 * Adds two entries per event, the type and then the item's value, or undefined for an event that
 * carries none.
 */
const note = (event: Event) => events.push(event.type, (event as MenuItemSelectedEvent).itemValue);

/**
 * The text falls back to "nothing" for an empty value, so that the tests can tell by its text
 * which item has the focus.
 */
function item(value: string, properties: Partial<MenuItem> = {}): MenuItem {
  const element = Object.assign(new MenuItem(), {value}, properties);
  element.textContent = value || 'nothing';
  return element;
}

beforeEach(async () => {
  setUpPage();
  events.length = 0;
  menu = new SelectMenu();
  menu.buttonTitle = 'Choose';
  menu.showArrow = true;
  const [first, second] = [new MenuGroup(), new MenuGroup()];
  first.name = 'First';
  first.append(item('a'), item('b', {disabled: true}));
  second.append(item('d'), item('', {}));
  // In document order the items are a, b (disabled), c, d and the one without a value. As c stands
  // outside both groups, the arrow keys must cross group borders.
  menu.append(first, item('c', {preventMenuCloseOnSelection: true}), second);
  for (const name of names) {
    menu.addEventListener(name, note);
  }
  document.body.append(menu);
  await RenderCoordinator.done();
});

afterEach(() => menu.remove());

const inner = (): Menu => menu.shadowRoot!.querySelector('rorezuvu-menu')!;
/**
 * Passes through three shadow roots to the native dialog. It throws rather than returning false if
 * one of these elements has not been rendered yet.
 */
const isOpen = (): boolean =>
  inner().shadowRoot!.querySelector('rorezuvu-dialog')!.shadowRoot!.querySelector('dialog')!.open;
const opener = (): HTMLElement => menu.shadowRoot!.querySelector('rorezuvu-select-menu-button')!;

async function open(): Promise<void> {
  menu.click();
  await expect.poll(isOpen).toBe(true);
  await RenderCoordinator.done();
}

describe('keys', () => {
  // Disabled items take the focus too: four times up passes nothing, d and c and ends on b. Focus
  // does not wrap: up from a stays on a, and down from the last item stays there.
  it.each([
    ['{ArrowDown}', 'a'],
    ['{ArrowRight}', 'a'],
    ['{ArrowUp}', 'nothing'],
    ['{ArrowDown}{ArrowUp}', 'a'],
    ['{ArrowDown}{ArrowDown}{ArrowDown}', 'c'],
    ['{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}', 'd'],
    ['{ArrowUp}{ArrowDown}', 'nothing'],
    ['{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}', 'b'],
    ['{ArrowUp}{Home}', 'a'],
    ['{ArrowDown}{End}', 'nothing'],
  ])('%s lead to "%s"', async (keys, text) => {
    await open();
    await userEvent.keyboard(keys);
    // The items are light DOM children of the menu, so the document reports the focused item
    // itself and not the menu.
    expect(document.activeElement!.textContent).toBe(text);
  });

  // Each row's keys follow a first arrow down, so they start on a: one more arrow down lands on b,
  // two more on c. An undefined value means that no event is expected.
  it.each([
    ['{Enter}', 'a', false],
    [' ', 'a', false],
    // A disabled item, one that stays, and one without a value
    ['{ArrowDown}{Enter}', undefined, true],
    ['{ArrowDown}{ArrowDown}{Enter}', 'c', true],
    ['{End}{Enter}', undefined, true],
    ['{Escape}', undefined, false],
  ])('%s on the first item chooses %s and leaves the menu open: %s', async (keys, value, staysOpen) => {
    // Gives the focus a place to return to when the menu closes.
    opener().focus();
    await open();
    await userEvent.keyboard(`{ArrowDown}${keys}`);
    await RenderCoordinator.done();
    expect(isOpen()).toBe(staysOpen);
    expect(events).toEqual(value ? ['selectmenuselected', value, 'menuitemselected', value] : []);
    if (!staysOpen) {
      // The opener sits in the menu's shadow root, so the document reports the menu as focused.
      // Opening it again shows that closing left it usable.
      expect(document.activeElement).toBe(menu);
      await open();
    }
  });
});

describe('clicks', () => {
  it('choose an item unless it is disabled, or they meant a field inside it', async () => {
    await open();
    const [a, b, c] = menu.querySelectorAll('rorezuvu-menu-item');
    const field = document.createElement('input');
    c!.append(field);
    b!.click();
    await userEvent.click(field);
    // Space and Enter choose an item in the key tests, so here both must stay with the field.
    await userEvent.keyboard('x y{Enter}');
    expect([field.value, events, isOpen()]).toEqual(['x y', [], true]);
    await userEvent.click(a!);
    await expect.poll(isOpen).toBe(false);
    expect(events).toEqual(['selectmenuselected', 'a', 'menuitemselected', 'a']);
  });

  it('outside close the menu', async () => {
    await open();
    await userEvent.click(document.body, {position: {x: 800, y: 600}, force: true});
    await expect.poll(isOpen).toBe(false);
    expect([events, menu.hasAttribute('has-open-dialog')]).toEqual([[], false]);
  });
});

it('the title may be a button of its own', async () => {
  menu.sideButton = true;
  await RenderCoordinator.done();
  await userEvent.click(menu.shadowRoot!.querySelector('#side-button')!);
  // One event fills two entries, so the type is the first of them.
  expect([isOpen(), events[0]]).toEqual([false, 'selectmenusidebuttonclick']);
  await userEvent.click(opener());
  await expect.poll(isOpen).toBe(true);
});

// The number counts the opener's trigger events. An arrow opens the menu only if it points to the
// side where the menu appears; with "auto", arrow down does not open it but Enter does.
it.each([
  ['top', 'ArrowUp', 1],
  ['top', 'ArrowDown', 0],
  ['bottom', 'ArrowDown', 1],
  ['auto', 'ArrowDown', 0],
  ['auto', 'Enter', 1],
] as const)('a menu to the %s opens by %s: %i', async (position, key, times) => {
  menu.position = position;
  await RenderCoordinator.done();
  const triggered = vi.fn();
  opener().addEventListener('selectmenubuttontrigger', triggered);
  opener().focus();
  await userEvent.keyboard(`{${key}}`);
  expect(triggered).toHaveBeenCalledTimes(times);
});
