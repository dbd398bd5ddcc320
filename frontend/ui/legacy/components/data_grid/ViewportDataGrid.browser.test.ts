/*
 * Runs the grid in a real page and compares the rows it reports with those the page holds. A test
 * usually calls show, which puts a new grid into the shared variable, then changes it by methods
 * or real input, waits until it is drawn, and reads shown, inPage or paddings. Without the wait it
 * would read the former state. Rows are 20 pixels high and numeric values often equal the row's
 * index, so an offset of 1000 stands for row 50.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {FilterParser} from '#models/text_utils/FilterParser.ts';
import {setUpPage} from '#testing/page.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {ShowMoreDataGridNode} from './ShowMoreDataGridNode.ts';
import {SortableDataGrid} from './SortableDataGrid.ts';
import {SortableDataGridNode} from './SortableDataGridNode.ts';

beforeEach(() => setUpPage());

let grid: SortableDataGrid;
// The variable is still unset if the first test fails before it has made a grid.
afterEach(() => grid?.asWidget().detach());

/** Shows a grid with these values. Its viewport is 200 pixels high. */
async function show(values: readonly unknown[]): Promise<void> {
  grid = new SortableDataGrid({
    displayName: 'Things',
    columns: [
      {id: 'value', title: 'Value', sortable: true},
      {id: 'other', title: 'Other', editable: true},
    ],
  });
  const widget = grid.asWidget();
  widget.markAsRoot();
  // Of the 223 pixels, 23 are not for rows, the same 21 + 2 that the inline test adds, which
  // leaves 200 for ten rows.
  widget.element.style.cssText = 'display: flex; flex-direction: column; width: 400px; height: 223px';
  widget.show(document.body);
  append(values);
  await rendered();
}

function append(values: readonly unknown[]): void {
  for (const value of values) {
    grid.rootNode().appendChild(new SortableDataGridNode({value, other: 'other'}));
  }
}

async function rendered(): Promise<void> {
  await RenderCoordinator.done();
}

/**
 * The listener is there before the offset changes, so the event can't be missed. The position has
 * to differ from the current one, as the browser reports no scrolling otherwise. One beyond the
 * end, such as 1e6, is cut to the end.
 */
async function scrollTo(position: number): Promise<void> {
  const calculated = grid.once('ViewportCalculated');
  grid.scrollContainer.scrollTop = position;
  await calculated;
}

const numbers = (count: number, first = 0): number[] => Array.from({length: count}, (_, index) => first + index);
/**
 * The values of the rows that the grid holds to be in view, while inPage reads the first cells
 * from the document.
 */
const shown = (): unknown[] => grid.visibleNodes.map(({data}) => data['value']);
const inPage = (): string[] =>
  [...grid.element.querySelectorAll('.data-grid-data-grid-node > :first-child')].map(cell => cell.textContent);
/**
 * The heights of the two fillers, which stand for the rows above and below those in the page.
 */
const paddings = (): number[] => [grid.topFillerRow, grid.bottomFillerRow].map(({offsetHeight}) => offsetHeight);

it('has only the rows in view in the page', async () => {
  await show(numbers(1000));
  await scrollTo(1000);
  // Rows 50 to 59 fill the view from 1000 to 1200, and row 49, which ends exactly at 1000, counts
  // too. The fillers make up the rest: 49 rows are 980 pixels, the 940 rows from 60 on are 18800.
  expect(shown()).toEqual(numbers(11, 49));
  expect(inPage()).toEqual(shown().map(String));
  expect(paddings()).toEqual([980, 18800]);
  await scrollTo(1e6);
  expect([shown().at(-1), paddings()[1]]).toEqual([999, 0]);
});

it('has elements for few of the rows that it has shown, and each looks as before when it returns', async () => {
  await show(numbers(1000));
  const {children} = grid.rootNode();
  children[2].select();
  children[3].setHighlighted(true);
  const before = inPage();
  // Goes through the list one view at a time, so that nearly all rows are shown once, but fewer
  // than 150 may still have an element afterwards.
  for (let top = 200; top < 19_600; top += 200) {
    await scrollTo(top);
  }
  expect(children.filter(row => row.existingElement()).length).toBeLessThan(150);
  await scrollTo(0);
  expect(inPage()).toEqual(before);
  // Selection and highlight must belong to the row itself, as its element may have been dropped on
  // the way.
  expect(children.filter(row => row.existingElement()?.matches('.selected, .highlighted'))).toEqual(
    children.slice(2, 4),
  );
});

it('announces each row that is reached by keys, also beyond those in view', async () => {
  await show(numbers(100));
  grid.element.focus();
  // The first key press selects row 0. Ten rows fit into the view, so 25 presses lead well out of
  // it. Joining the alerts also proves that a former announcement is gone.
  for (const value of numbers(25)) {
    await userEvent.keyboard('{ArrowDown}');
    const announced = [...document.querySelectorAll('[role=alert]')].map(({textContent}) => textContent).join('');
    expect(announced).toBe(`Value: ${value}, Other: other`);
  }
});

it('is walked by keys from a cell that was clicked, also when that cell leaves the view', async () => {
  await show([]);
  grid.setEditCallback(vi.fn());
  append(numbers(100));
  await rendered();
  // The click lands in the editable column of row 2, and 30 presses from there lead to row 32, at
  // 640 pixels.
  await userEvent.click(grid.rootNode().children[2].existingElement()!.children[1]);
  for (let count = 0; count < 30; count++) {
    await userEvent.keyboard('{ArrowDown}');
    await rendered();
  }
  expect(grid.selectedNode!.data['value']).toBe(32);
  expect(shown()).toContain(32);
});

it('keeps each row in its stripe while scrolling', async () => {
  await show(numbers(100));
  grid.setStriped(true);
  // Collects the remainders of the rows with a background: only 1 means that every striped row in
  // view has an odd index.
  const striped = () =>
    grid.visibleNodes
      .filter(node => getComputedStyle(node.element()).backgroundColor !== 'rgba(0, 0, 0, 0)')
      .map(({data}) => Number(data['value']) % 2);
  expect(new Set(striped())).toEqual(new Set([1]));
  // This offset cuts through row 5, from 100 to 120. Stripes counted from the first row in the
  // page, not in the list, could change sides here.
  await scrollTo(110);
  expect(new Set(striped())).toEqual(new Set([1]));
});

describe('at the end', () => {
  it('stays there while rows are appended, until the user scrolls away', async () => {
    await show([]);
    grid.setEnableAutoScrollToBottom(true);
    append(numbers(500));
    await rendered();
    expect(shown().at(-1)).toBe(499);
    append(numbers(500, 500));
    await rendered();
    expect(shown().at(-1)).toBe(999);
    await scrollTo(300);
    append([1000]);
    await rendered();
    // Row 14 ends at 300, so the offset is unchanged although a row was added.
    expect(shown()[0]).toBe(14);
    // Back at the end, the grid follows again.
    await scrollTo(1e6);
    append([1001]);
    await rendered();
    expect(shown().at(-1)).toBe(1001);
  });

  it('is only the very end, also when the last row is partly in view at the top', async () => {
    await show([]);
    grid.setEnableAutoScrollToBottom(true);
    // The view is now 192 pixels high and ten rows take 200, so the end is at 8, where the first
    // row is still partly in view.
    grid.asWidget().element.style.height = '215px';
    append(numbers(10));
    await rendered();
    const {scrollContainer} = grid;
    const end = scrollContainer.scrollTop;
    expect(end).toBe(8);
    await scrollTo(0);
    const [first] = grid.rootNode().children;
    // At 0 only 8 pixels are missing, but that is not the end: choosing and redrawing a row must
    // leave the offset alone.
    first.select();
    first.refresh();
    await rendered();
    expect(scrollContainer.scrollTop).toBe(0);
    await scrollTo(end);
    append(['new']);
    await rendered();
    expect(shown().at(-1)).toBe('new');
  });

  it('stays there when the view becomes smaller', async () => {
    await show([]);
    grid.setEnableAutoScrollToBottom(true);
    append(numbers(50));
    await rendered();
    // The view shrinks from 200 to 100 pixels, which moves the end from 800 to 900. The old offset
    // would leave the last five rows out of view.
    grid.asWidget().element.style.height = '123px';
    grid.asWidget().doResize();
    grid.onResize();
    await rendered();
    expect([shown().at(-1), grid.keepScrollingToBottom]).toEqual([49, true]);
  });
});

it('can be scrolled by another element', async () => {
  await show(numbers(1000));
  const scroller = document.body.createChild('div');
  scroller.style.cssText = 'height: 200px; overflow: auto';
  // As high as 1000 rows, so offsets mean the same as in the grid's own container.
  scroller.createChild('div').style.height = '20000px';
  grid.setScrollContainer(scroller);
  // The header is not inside this scroller and takes no height from its view.
  expect(grid.headerHeightInScroller()).toBe(0);
  await scrollTo(2000);
  expect(shown()).toEqual(numbers(11, 99));
  // It stands in the body beside the widget, so detaching the widget would leave it there.
  scroller.remove();
});

it('shows all its rows inline', async () => {
  await show(numbers(50));
  grid.renderInline();
  expect([inPage().length, paddings()]).toEqual([50, [0, 0]]);
  expect(grid.element.classList.contains('data-grid-fits-viewport')).toBe(true);
  expect(grid.element.offsetHeight).toBe(50 * 20 + 21 + 2);
});

describe('filters', () => {
  // The last key names two columns at once. A query without a key is compared with all values
  // written as a list in brackets and quotes, as JSON does: hence the pattern that starts with a
  // bracket finds a and ab, and a quote with a backslash before it finds only the value that
  // contains quotes.
  const parser = new FilterParser(['value', 'other', 'value,other']);
  it.each([
    ['a', ['a', 'ab']],
    ['-a', ['b', 'the "b"']],
    ['value:other', []],
    ['other:OTHER', ['a', 'ab', 'b', 'the "b"']],
    ['/^\\["a/', ['a', 'ab']],
    ['\\"b', ['the "b"']],
    ['', ['a', 'ab', 'b', 'the "b"']],
  ])('%s', async (query, expected) => {
    await show(['a', 'ab', 'b', 'the "b"']);
    grid.setFilters(parser.parse(query));
    await rendered();
    expect([shown(), grid.getNumberOfRows()]).toEqual([expected, expected.length]);
  });

  it('see what a row shows now, and keys skip what they hide', async () => {
    await show(['a', 'b', 'c']);
    // The grid has no column called none, and the filter still works on the other one. Being
    // negative, it hides rows that contain b.
    grid.setFilters([{key: 'value,none', text: 'b', negative: true}]);
    await rendered();
    const [first, , last] = grid.rootNode().children;
    expect([first.traverseNextNode(true), last.traversePreviousNode(true)]).toEqual([last, first]);
    // The new value contains b, so the row has to vanish without the filters being set again.
    first.data = {value: 'bb'};
    await rendered();
    expect(shown()).toEqual(['c']);
  });
});

it('draws a row that is brought into view', async () => {
  await show(numbers(1000));
  const node = grid.rootNode().children[700];
  node.revealAndSelect();
  // Coming from above, the grid scrolls just until row 700 is the last one. Drawing follows later,
  // so the test asks repeatedly.
  await vi.waitFor(() => expect(shown().at(-1)).toBe(700));
  expect(node.element().matches('.selected')).toBe(true);
  grid.rootNode().children[600].reveal();
  // Coming from below, row 600 lands at the upper edge; the entry before it is row 599, which ends
  // there.
  await vi.waitFor(() => expect(shown()[1]).toBe(600));
});

it('opens and closes parents', async () => {
  await show(['a', 'b']);
  const [parent] = grid.rootNode().children;
  parent.appendChild(new SortableDataGridNode({value: 'child'}));
  // The child of a closed parent is not among the flat rows.
  expect(grid.rootNode().flatChildren()).toHaveLength(2);
  parent.expand();
  await rendered();
  expect(inPage()).toEqual(['a', 'child', 'b']);
  parent.removeChildren();
  await rendered();
  // A parent that has lost its children still counts as one that has some.
  expect([inPage(), parent.hasChildren()]).toEqual([['a', 'b'], true]);
});

describe('sorting', () => {
  // Tables made by create use the column's index as its id.
  const rows = () => grid.rootNode().children.map(({data}) => data['0']);

  // An empty text counts as 0, so the first column is sorted as numbers. The three long ids round
  // to the same number and are told apart by their digits. One letter makes the last column text,
  // where 10 comes before 9. Without a fourth entry, descending is the reverse of ascending.
  it.each([
    ['numbers and empty texts', ['10', '9', ''], ['', '9', '10'], ['10', '9', '']],
    [
      '64-bit ids',
      ['1234567890123456791', '5', '1234567890123456789', '1234567890123456790'],
      ['5', '1234567890123456789', '1234567890123456790', '1234567890123456791'],
      null,
    ],
    [
      'texts, of which the empty ones stand together',
      ['b', '', '10', 'a', '', '9'],
      ['', '', '10', '9', 'a', 'b'],
      null,
    ],
  ])('%s', (_name, values, ascending, descending) => {
    grid = SortableDataGrid.create(['Title'], values, 'Table')!;
    const header = grid.headerTableHeader('0');
    // The first call sorts upwards, the second one on the same header downwards.
    grid.sortByColumnHeaderCell(header);
    expect(rows()).toEqual(ascending);
    grid.sortByColumnHeaderCell(header);
    expect(rows()).toEqual(descending ?? ascending.toReversed());
  });

  it('keeps equal rows in their order and the creation row at the end', async () => {
    await show([]);
    const node = (value: number, other: string) => new SortableDataGridNode({value, other});
    // Sorted before there are rows, so that each insertion below finds its place by this order.
    grid.sortNodes((a, b) => SortableDataGrid.NumericComparator('value', a, b), true);
    grid.addCreationNode(false);
    for (const [value, other] of [
      [1, 'a'],
      [2, 'b'],
      [1, 'c'],
      [3, 'd'],
      [2, 'e'],
    ] as const) {
      grid.insertChild(node(value, other));
    }
    const order = () =>
      grid
        .rootNode()
        .children.map(({data}) => data['other'] ?? '-')
        .join('');
    // Descending swaps the arguments instead of reversing the result, so b stays before e and a
    // before c. The dash is the creation row, which has no value in this column and is last in
    // both directions.
    expect(order()).toBe('dbeac-');
    grid.sortNodes((a, b) => SortableDataGrid.NumericComparator('value', a, b), false);
    expect(order()).toBe('acbed-');
  });

  it('makes tables of plain values', () => {
    grid = SortableDataGrid.create(['A', 'B'], [1, 2, 3, 4, 5], 'Table')!;
    // Five values in two columns leave a last row with one cell.
    expect(grid.rootNode().children.map(({data}) => data)).toEqual([{0: 1, 1: 2}, {0: 3, 1: 4}, {0: 5}]);
    // Without columns a row would take no values, and the loop over them could not advance.
    expect(SortableDataGrid.create([], [], 'Table')).toBeNull();
  });
});

it('moves the rows below a row with it', async () => {
  await show(['a', 'b']);
  const [parent, other] = grid.rootNode().children;
  parent.appendChild(new SortableDataGridNode({value: 'c'}));
  parent.expand();
  await rendered();
  expect(inPage()).toEqual(['a', 'c', 'b']);
  // The row is already in the grid: appending it again moves it, with its open child, and leaves
  // no copy behind.
  grid.rootNode().appendChild(parent);
  await rendered();
  expect(inPage()).toEqual(['b', 'a', 'c']);
  other.appendChild(parent);
  other.expand();
  await rendered();
  // The order looks the same, but a is now a child of b, so removing b below empties the grid.
  expect(inPage()).toEqual(['b', 'a', 'c']);
  other.remove();
  await rendered();
  expect(inPage()).toEqual([]);
});

it('stays where it is when a header takes the focus', async () => {
  await show(numbers(1000));
  await scrollTo(5000);
  const header = grid.headerTableHeader('value');
  // Focusing an element normally scrolls it into view, which must not move the rows.
  header.focus();
  expect([header.hasFocus(), grid.scrollContainer.scrollTop]).toEqual([true, 5000]);
});

it('offers to fetch what is not there yet', async () => {
  await show([]);
  grid.asWidget().element.style.width = '1000px';
  grid.onResize();
  const fetch = vi.fn();
  const more = new ShowMoreDataGridNode(fetch, 10, 260, 100);
  grid.rootNode().appendChild(more);
  await rendered();
  // A hidden button has no width, so this finds those that can be seen.
  const labels = () => [more.showNext, more.showAll, more.showLast].filter(({offsetWidth}) => offsetWidth);
  expect(labels().map(({textContent}) => textContent)).toEqual(['Show 100 before', 'Show all 250', 'Show 100 after']);
  expect(more.element().offsetHeight).toBe(more.nodeSelfHeight());
  // The mock leaves the range as it is, so all three clicks refer to 10 to 260.
  for (const button of labels()) {
    await userEvent.click(button);
  }
  expect(fetch.mock.calls).toEqual([
    [10, 110],
    [10, 260],
    [160, 260],
  ]);
  // From 160 to 260 exactly one chunk is left, and the buttons for a part of it disappear.
  more.setStartPosition(160);
  expect(labels().map(({textContent}) => textContent)).toEqual(['Show all 100']);
});
