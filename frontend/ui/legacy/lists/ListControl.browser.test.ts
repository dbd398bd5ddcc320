/*
 * Checks the list control in a real browser, where scroll positions, row heights and hit tests
 * come from actual layout. Each test starts with a fresh model, delegate and list of 100 by 100
 * pixels, so ten rows of 10px fit the view. A test that needs another mode removes that list and
 * calls `show` again, because the cleanup afterwards only knows the current one.
 */
import {afterEach, beforeAll, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {ListControl, type ListDelegate, ListMode} from './ListControl.ts';
import {ListModel} from './ListModel.ts';

beforeAll(() => setUpPage());

/** Items are numbers; odd hundreds can't be selected. In the mode of various heights an item is as high as it says. */
class Delegate implements ListDelegate<number> {
  readonly made: number[] = [];
  readonly selectedItemChanged = vi.fn();
  height = 10;

  createElementForItem(item: number): Element {
    this.made.push(item);
    const row = document.createElement('div');
    row.textContent = String(item);
    // The fallback gives rows a real height of 10px when the delegate claims not to know it, which
    // is what the measuring test reads back.
    row.style.height = `${this.heightForItem(item) || 10}px`;
    return row;
  }
  heightForItem(item: number): number {
    return this.height || (item === -1 ? 10 : 0);
  }
  isItemSelectable(item: number): boolean {
    return Math.floor(item / 100) % 2 === 0;
  }
  /**
   * False leaves the marking to the list, so the tests can check the ARIA attributes that it sets.
   */
  updateSelectedItemARIA(): boolean {
    return false;
  }
}

let model: ListModel<number>;
let delegate: Delegate;
let list: ListControl<number>;

const numbers = (from: number, to: number): number[] => Array.from({length: to - from}, (_, index) => from + index);
const rows = (): number[] =>
  [...list.element.children]
    .slice(1, -1)
    .map(row => Number(row.textContent))
    .filter((_item, index, all) => index === 0 || index === all.length - 1);
const topVisible = (): string | undefined => {
  const {x, y} = list.element.getBoundingClientRect();
  return document.elementFromPoint(x + 5, y + 1)?.textContent ?? undefined;
};
/**
 * Scroll events go out before the animation frame callbacks of a frame, so by the second callback
 * the list has handled a new position.
 */
const frame = (): Promise<unknown> =>
  new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));

function show(mode?: ListMode): void {
  model = new ListModel<number>();
  delegate = new Delegate();
  list = new ListControl(model, delegate, mode);
  list.element.style.cssText += 'height: 100px; width: 100px';
  document.body.append(list.element);
}

beforeEach(() => show());
afterEach(() => list.element.remove());

it('has only the rows near the view in the document, and builds each once', async () => {
  model.replaceAll(numbers(0, 100_000));
  expect([rows(), list.element.scrollHeight]).toEqual([[0, 20], 1_000_000]);
  list.element.scrollTop = 500_000;
  await frame();
  // One view above 500000 starts at 499900, row 49990; one view below the visible part ends at
  // 500200, row 50020.
  expect([rows(), topVisible()]).toEqual([[49_990, 50_020], '50000']);
  list.element.scrollTop = 0;
  await frame();
  expect(rows()).toEqual([0, 20]);
  expect(delegate.made.length).toBe(new Set(delegate.made).size);
});

it('keeps what the user sees when items change above', async () => {
  model.replaceAll(numbers(0, 1000));
  list.element.scrollTop = 5000;
  await frame();
  // 50 rows of 10px above add 500 to the position, and 100 removed take off 1000; the last removal
  // lies below and only shortens the list.
  model.replaceRange(0, 0, numbers(2000, 2050));
  expect([list.element.scrollTop, topVisible()]).toEqual([5500, '500']);
  model.replaceRange(0, 100, []);
  expect([list.element.scrollTop, topVisible()]).toEqual([4500, '500']);
  model.replaceRange(900, 950, []);
  expect([list.element.scrollHeight, topVisible()]).toEqual([9000, '500']);
});

it('measures the rows when the delegate does not know their height', () => {
  delegate.height = 0;
  model.replaceAll(numbers(0, 50));
  expect(list.element.scrollHeight).toBe(500);
});

it('draws rows of various heights where they belong', async () => {
  list.element.remove();
  show(ListMode.VariousHeightItems);
  // Heights run 10, 20, 30, so three items take 60px and item 300 starts at 100 * 60 = 6000. This
  // must be set before the model is filled, when the offsets are computed.
  delegate.heightForItem = item => 10 + (item % 3) * 10;
  model.replaceAll(numbers(0, 999));
  expect(list.element.scrollHeight).toBe(999 * 20);
  list.element.scrollTop = 6000;
  await frame();
  expect(topVisible()).toBe('300');
  model.replaceRange(0, 3, []);
  expect([list.element.scrollTop, topVisible()]).toEqual([5940, '300']);
});

describe('selection', () => {
  // A page is 99px here. From 95 the first row far enough is 105, but 105 to 199 can't be
  // selected, so 200 is next. From 245 nothing is far enough, so the last row is taken, and the
  // second press stays there.
  it.each([
    [null, '{ArrowDown}', 0],
    [null, '{ArrowUp}', 249],
    [249, '{ArrowDown}', 0],
    [99, '{ArrowDown}', 200],
    [0, '{PageDown}', 10],
    [95, '{PageDown}', 200],
    [245, '{PageDown}{PageDown}', 249],
    [5, '{PageUp}', 0],
  ])('goes from %s by %s to %s', async (from, keys, to) => {
    model.replaceAll(numbers(0, 250));
    list.selectItem(from);
    list.element.focus();
    await userEvent.keyboard(keys);
    expect([list.selectedItem(), list.selectedIndex()]).toEqual([to, to]);
    const active = document.getElementById(list.element.getAttribute('aria-activedescendant') ?? '');
    expect([active?.textContent, active?.ariaSelected, active?.ariaPosInSet]).toEqual([
      String(to),
      'true',
      String(to + 1),
    ]);
  });

  it('is left alone by keys when nothing can be selected', async () => {
    model.replaceAll([100, 101]);
    // Only a cancelable event can show whether the list has consumed the key.
    const event = new KeyboardEvent('keydown', {key: 'ArrowDown', cancelable: true});
    list.element.dispatchEvent(event);
    expect([list.selectedItem(), event.defaultPrevented]).toEqual([null, false]);
  });

  // The selection starts at 5. A plain replacement moves it on to index 5 + 1 = 6, while the last
  // argument of `replace` keeps it at 5, on the new item.
  it.each([
    ['an item before it goes', () => model.remove(0), 5, 4],
    ['it goes', () => model.remove(5), 6, 5],
    ['it goes with all behind it', () => model.replaceRange(5, 10, []), 4, 4],
    ['it is replaced', () => model.replace(5, 50), 6, 6],
    ['it is replaced to keep the place', () => model.replace(5, 50, true), 50, 5],
    ['all goes', () => model.replaceAll([]), null, -1],
  ])('stays or finds a neighbour when %s', (_what, change, item, index) => {
    model.replaceAll(numbers(0, 10));
    list.selectItem(5);
    change();
    expect([list.selectedItem(), list.selectedIndex()]).toEqual([item, index]);
  });

  it('follows a click', async () => {
    model.replaceAll([1, 2, 100]);
    await userEvent.click(list.elementAtIndex(1));
    await userEvent.click(list.elementAtIndex(2));
    expect(list.selectedItem()).toBe(2);
  });
});

it('mirrors every change when it has all rows in the document', () => {
  list.element.remove();
  show(ListMode.NonViewport);
  const texts = (): string =>
    [...list.element.children]
      .map(row => row.textContent)
      .join(' ')
      .trim();
  model.replaceAll([1, 2, 3]);
  model.insert(1, 5);
  model.remove(0);
  model.insertWithComparator(0, (a, b) => a - b);
  expect(texts()).toBe('0 5 2 3');
  // Paging needs row offsets, which this mode doesn't keep.
  expect(list.selectItemNextPage()).toBe(false);
});
