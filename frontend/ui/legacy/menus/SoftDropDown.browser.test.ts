/*
 * Drives a real SoftDropDown in the browser and checks what it shows, highlights and reports as
 * selected. Each test starts with a fresh drop-down of seven items, three of which can't be
 * chosen, and reads the open list through the shadow root of its glass pane. Highlighting a row
 * and selecting an item are separate things here: only the latter reaches the itemSelected mock,
 * which the tests share and which is cleared before each of them.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import {SoftDropDown} from './SoftDropDown.ts';

let model: ListModel<string>;
let dropDown: SoftDropDown<string>;
const itemSelected = vi.fn();

/** Items that begin with "-" can't be chosen. */
function create(items: string[]): void {
  model = new ListModel(items);
  dropDown = new SoftDropDown(model, {
    titleFor: item => item,
    createElementForItem(item) {
      const element = document.createElement('span');
      element.textContent = item;
      return element;
    },
    isItemSelectable: item => !item.startsWith('-'),
    itemSelected,
    highlightedItemChanged() {},
  });
  dropDown.setRowHeight(20);
  document.body.append(dropDown.element);
}

/**
 * Takes the first pane there is, so it counts on no other glass pane being open. It is undefined
 * while the list is closed.
 */
const root = (): ShadowRoot | undefined => [...GlassPanePanes][0]?.contentElement.shadowRoot ?? undefined;
const isOpen = (): boolean => dropDown.element.ariaExpanded === 'true' && Boolean(root());
const highlighted = (): string | undefined => root()?.querySelector('.highlighted')?.textContent ?? undefined;
const rows = (): HTMLElement[] => [...root()!.querySelectorAll<HTMLElement>('.item')];
const title = (): string => dropDown.element.querySelector('.title')!.textContent!;
/**
 * Has to last longer than the 200 ms for which the drop-down treats a press and its release as one
 * gesture.
 */
const pause = (): Promise<void> => new Promise(resolve => setTimeout(resolve, 220));

beforeEach(() => {
  setUpPage();
  itemSelected.mockClear();
  // Rows 0, 3 and 6 can't be chosen, so the first and last usable items are alpha and gamma, and
  // an unusable row lies between the two that begin with b.
  create(['-none', 'alpha', 'beta', '-broken', 'bravo', 'gamma', '-last']);
});

afterEach(() => {
  for (const pane of GlassPanePanes) {
    pane.hide();
  }
  dropDown.element.remove();
});

it('shows what is selected, else its placeholder', () => {
  expect(title()).toBe('(no item selected)');
  dropDown.selectItem('beta');
  dropDown.setPlaceholderText('Choose');
  expect([title(), dropDown.getSelectedItem()]).toEqual(['beta', 'beta']);
  dropDown.selectItem(null);
  expect(title()).toBe('Choose');
  expect(itemSelected.mock.calls).toEqual([['beta'], [null]]);
});

it.each([
  [3, 3],
  [20, 9],
])('of %i items shows %i rows', async (count, visible) => {
  // create() replaces the shared variables, after which afterEach could no longer reach the first
  // drop-down.
  dropDown.element.remove();
  create(Array.from({length: count}, (_, index) => `item ${index}`));
  await userEvent.click(dropDown.element);
  const list = root()!.querySelector('.item-list')!;
  // Rows are 20 pixels high, so 20 items make a list 180 pixels high with 400 pixels of content.
  expect([list.clientHeight, list.scrollHeight]).toEqual([visible * 20, count * 20]);
});

describe('by keyboard', () => {
  // Letters search on from the highlighted row: b finds beta, a second one bravo, and a third goes
  // round to beta again. An x matches nothing and leaves the highlight alone, while "-" matches
  // three rows that can't be chosen.
  it.each([
    ['{Enter}', undefined],
    [' ', undefined],
    ['{ArrowUp}', 'gamma'],
    ['{ArrowDown}', 'alpha'],
    ['{Enter}{End}', 'gamma'],
    ['{Enter}{Home}{ArrowRight}', 'beta'],
    ['{Enter}{Home}{ArrowLeft}', 'alpha'],
    ['{Enter}{ArrowRight}', undefined],
    ['{Enter}{Home}{ArrowUp}', 'gamma'],
    ['{Enter}b', 'beta'],
    ['{Enter}bB', 'bravo'],
    ['{Enter}bbb', 'beta'],
    ['{Enter}bx', 'beta'],
    ['{Enter}-', undefined],
  ])('%s highlights %s', async (keys, expected) => {
    dropDown.element.focus();
    await userEvent.keyboard(keys);
    expect([isOpen(), highlighted()]).toEqual([true, expected]);
    expect(itemSelected).not.toHaveBeenCalled();
  });

  it.each([
    ['{Enter}', ['gamma']],
    ['{Tab}', ['gamma']],
    ['{Escape}', []],
  ])('%s closes the list, having chosen %j, and the button has the focus', async (key, chosen) => {
    dropDown.element.focus();
    await userEvent.keyboard(`{Enter}g${key}`);
    expect([isOpen(), itemSelected.mock.calls.flat()]).toEqual([false, chosen]);
    expect(document.activeElement).toBe(dropDown.element);
  });
});

describe('by mouse', () => {
  it('the press that opens it chooses nothing, the next one does', async () => {
    // In one go: the real mouse may be slow under load.
    dropDown.element.dispatchEvent(new MouseEvent('mousedown', {bubbles: true}));
    // Sent before the 200 ms are over, so this release still belongs to the press that opened the
    // list.
    rows()[1]!.dispatchEvent(new MouseEvent('mouseup', {bubbles: true}));
    expect([isOpen(), itemSelected.mock.calls]).toEqual([true, []]);
    await pause();
    await userEvent.hover(rows()[4]!);
    expect(highlighted()).toBe('bravo');
    await userEvent.click(rows()[4]!);
    expect([isOpen(), title()]).toEqual([false, 'bravo']);
  });

  it('letting go on a row that cannot be chosen chooses nothing', async () => {
    dropDown.element.focus();
    await userEvent.keyboard('{ArrowDown}');
    await pause();
    await userEvent.click(rows()[3]!);
    expect([isOpen(), highlighted(), itemSelected.mock.calls]).toEqual([true, 'alpha', []]);
  });

  it('a press outside closes it, and one on the button does not open it again', async () => {
    await userEvent.click(dropDown.element);
    await pause();
    const press = () => new MouseEvent('mousedown', {bubbles: true, cancelable: true, clientX: 900, clientY: 700});
    document.body.dispatchEvent(press());
    expect(isOpen()).toBe(false);
    // The list closed a moment ago but still counts as showing, so this press takes the closing
    // branch instead of opening it.
    dropDown.element.dispatchEvent(press());
    expect(isOpen()).toBe(false);
    await pause();
    // After the pause a press would open the list again, so this time it is the disabled state
    // that is put to the test.
    dropDown.element.disabled = true;
    dropDown.element.dispatchEvent(press());
    expect([isOpen(), itemSelected.mock.calls]).toEqual([false, []]);
  });
});

it('forgets a selected item that has gone', () => {
  dropDown.selectItem('beta');
  model.remove(model.indexOf('alpha'));
  expect(title()).toBe('beta');
  model.remove(model.indexOf('beta'));
  // The closed list has no highlighted row to fall back on, so null is selected and the delegate
  // hears of it.
  expect([title(), itemSelected.mock.lastCall]).toEqual(['(no item selected)', [null]]);
});
