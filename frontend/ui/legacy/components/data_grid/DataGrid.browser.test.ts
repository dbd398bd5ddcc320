/*
 * Drives a real grid in a browser page by mouse, keys and menus, and checks its visible rows,
 * column widths, events and callbacks. `show` builds a grid and stores it in the module's `grid`
 * variable, which the helpers and the clean-up read; `fill` then adds rows from nested objects.
 * The clean-up detaches just the grid shown last, so a test that shows a second one detaches the
 * first itself. The helpers find rows by their `name` value, so a row has to be looked up under
 * its new name after an edit.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import {type ColumnDescriptor, DataGridImpl, type Parameters} from './DataGrid.ts';
import {DataGridNode} from './DataGridNode.ts';

beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  ActionRegistry.reset();
  // Comes after the reset, so that the new shortcut registry is tied to the fresh action registry.
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance()});
});

let grid: DataGridImpl;
afterEach(() => grid?.asWidget().detach());

/** Shows a grid with a width of 414 pixels. */
function show(columns: ColumnDescriptor[], parameters: Partial<Parameters> = {}): DataGridImpl {
  // The parameters are spread last, so a test can also replace the defaults given before them.
  grid = new DataGridImpl({displayName: 'Things', columns, ...parameters});
  const widget = grid.asWidget();
  widget.markAsRoot();
  // The corner takes 14 of the 414 pixels, which leaves a round 400 for the columns in the
  // expectations below.
  widget.element.style.cssText = 'display: flex; flex-direction: column; width: 414px; height: 300px';
  widget.show(document.body);
  return grid;
}

/**
 * Each key names a row and its value holds the rows below it, so `{}` stands for a leaf.
 */
type Tree = {[name: string]: Tree};

function fill(parent: DataGridNode, tree: Tree): void {
  for (const [name, below] of Object.entries(tree)) {
    const node = new DataGridNode({name}, Object.keys(below).length > 0);
    parent.appendChild(node);
    fill(node, below);
  }
}

/**
 * Searches the data nine levels deep, so rows under a closed parent are found too. Of equal names,
 * the first in tree order wins.
 */
const nodeOf = (name: string): DataGridNode =>
  grid.enumerateChildren(grid.rootNode(), [], 9).find(({data}) => data['name'] === name)!;
/**
 * Lists the rows in the order of the table and leaves out those without height.
 */
const texts = (): string[] =>
  [...grid.dataTableBody.querySelectorAll<HTMLElement>('.data-grid-data-grid-node')]
    .filter(row => row.offsetHeight)
    .map(row => row.textContent);
const widths = (): number[] => grid.visibleColumnsArray.map((_column, index) => grid.getPreferredWidth(index));

async function choose(...path: string[]): Promise<void> {
  for (const text of path) {
    // Menus may open with a delay, so the search is repeated until the failing expectation inside
    // passes. All open panes are searched, because a submenu can have a pane of its own.
    const item = await vi.waitFor(() => {
      const items = [...GlassPanePanes].flatMap(pane => [
        ...pane.contentElement.querySelectorAll<HTMLElement>('.soft-context-menu-item'),
      ]);
      const found = items.find(candidate => candidate.textContent?.startsWith(text));
      expect(found, `${text} of ${items.map(({textContent}) => textContent)}`).toBeTruthy();
      return found!;
    });
    await userEvent.click(item);
  }
}

/**
 * Sends just the `contextmenu` event, without the presses of a real right click, so the selection
 * doesn't change by mouse down.
 */
const rightClick = (element: Element): boolean =>
  element.dispatchEvent(
    new PointerEvent('contextmenu', {bubbles: true, composed: true, button: 2, pointerType: 'mouse'}),
  );

describe('column widths', () => {
  it('follow the weights, beside fixed columns', () => {
    show([
      {id: 'a', weight: 1},
      {id: 'b', weight: 3},
    ]);
    // The weights 1 and 3 share 400 pixels: a quarter is 100, the rest 300.
    expect(widths()).toEqual([100, 300]);
    grid.addColumn({id: 'c', width: '100px', fixedWidth: true});
    // Until this call the added column belongs to the grid but isn't shown.
    grid.setColumnsVisibility(new Set(['a', 'b', 'c']));
    // The fixed column takes its 100 pixels first. The remaining 300 are split 1 to 3 into 75 and
    // 225.
    expect(widths()).toEqual([75, 225, 100]);
    grid.setColumnsVisibility(new Set(['b']));
    expect(widths()).toEqual([400]);
  });

  it('are equal where nothing is known, and never vanish', () => {
    show([{id: 'a'}, {id: 'b'}]);
    // Without a width or a weight, both columns get the same fallback weight and so half of the
    // 400 pixels each.
    expect(widths()).toEqual([200, 200]);
    grid.asWidget().detach();
    show([
      {id: 'a', weight: 0},
      {id: 'b', weight: 0},
    ]);
    // A weight of 0 counts as known, so no fallback replaces it, and each column is left with 14
    // pixels.
    expect(widths()).toEqual([14, 14]);
  });

  // Each case gives the text lengths, the lower and upper limit, and the result. Six equal lengths
  // with a limit add up to 100 (twice 16, four times 17), while three without any limit stay at 33
  // each, 99 in all. Two columns of at most 20 can't fill 100 and stay at 20.
  it.each([
    [[1, 1, 1, 1, 1, 1], 5, undefined, [16, 16, 17, 17, 17, 17]],
    [[1, 1, 1], undefined, undefined, [33, 33, 33]],
    [[1, 1, 1], undefined, 50, [34, 33, 33]],
    [[5, 100, 3], 10, 60, [20, 60, 20]],
    // Contradictory limits must not cause an endless loop.
    [[1, 1], undefined, 20, [20, 20]],
    [[0, 0], 10, undefined, [10, 10]],
  ])('%j become percentages from %s to %s', (lengths, minimum, maximum, expected) => {
    // The grid's single column has no influence, since the calculation uses its arguments alone.
    expect(show([{id: 'a'}]).autoSizeWidths(lengths, minimum, maximum)).toEqual(expected);
  });

  it('are dragged, remembered under the name of the grid, and reset', () => {
    const columns = (): ColumnDescriptor[] => ['a', 'b', 'c'].map(id => ({id, weight: 1}));
    show(columns()).setName('things');
    // Moves the first column's right edge to `x` pixels from the grid's left edge. The press goes
    // to the resizer, the move and the release to the document.
    const drag = (x: number) => {
      const box = grid.element.getBoundingClientRect();
      const options = {bubbles: true, buttons: 1, clientX: box.left + x};
      grid.resizers[0].dispatchEvent(new PointerEvent('pointerdown', options));
      document.dispatchEvent(new PointerEvent('pointermove', options));
      document.dispatchEvent(new PointerEvent('pointerup', options));
    };
    drag(200);
    // The three start at 133, 133 and 134. The neighbour pays for the growth, 266 - 200 = 66, and
    // the third keeps its width.
    expect(widths()).toEqual([200, 66, 134]);
    drag(5);
    // The drag to 5 stops at 34 pixels, and the neighbour gets the rest of the 266.
    expect(widths()).toEqual([34, 232, 134]);
    grid.setResizeMethod('last');
    drag(134);
    // Now the last column pays and shrinks from 134 to 34, while the middle one differs by one
    // pixel.
    expect(widths()).toEqual([133, 233, 34]);
    grid.asWidget().detach();

    // The descriptors are new objects, so the widths expected next can come just from the stored
    // setting.
    show(columns()).setName('things');
    expect(widths()).toEqual([133, 233, 34]);
    grid.resetColumnWeights();
    expect(widths()).toEqual([133, 133, 134]);
    // Resetting also stores the default weights, so the dragged ones don't return with the next
    // grid of this name.
    expect(Settings.instance().createSetting('data-grid-things-column-weights', {}).get()).toEqual({a: 1, b: 1, c: 1});
  });
});

describe('sorting', () => {
  it('turns around when the sorted column is chosen again, by click, key or menu', async () => {
    show([{id: 'a', title: 'A', sortable: true}, {id: 'b', title: 'B', sortable: true}, {id: 'c'}]);
    const changed = vi.fn();
    grid.addEventListener('SortingChanged', changed);
    const state = () => [grid.sortColumnId(), grid.sortOrder(), grid.isSortOrderAscending()];
    // Without a sorted column the order is null, yet it counts as ascending.
    expect(state()).toEqual([null, null, true]);
    await userEvent.click(grid.headerTableHeader('a'));
    expect(state()).toEqual(['a', 'sort-ascending', true]);
    grid.headerTableHeader('a').focus();
    await userEvent.keyboard('{Enter}');
    expect(state()).toEqual(['a', 'sort-descending', false]);
    rightClick(grid.headerTableHeader('a'));
    await choose('Sort By', 'B');
    expect(state()).toEqual(['b', 'sort-ascending', true]);
    // The exact class list shows that the former column has lost its sorting class.
    expect(grid.headerTableHeader('a').className).toBe('a-column sortable');
    await userEvent.click(grid.headerTableHeader('c'));
    // The click, the Enter key and the menu make three events. The click on the column that isn't
    // sortable adds none.
    expect(changed).toHaveBeenCalledTimes(3);
  });
});

describe('the tree of rows', () => {
  it('has rows in the table where they belong, however it was built', () => {
    show([{id: 'name', disclosure: true}]);
    fill(grid.rootNode(), {a: {b: {c: {}}}, z: {}});
    expect(texts()).toEqual(['a', 'z']);
    nodeOf('a').expandRecursively();
    // Closing the parent leaves `b` open inside it, so opening `a` again later brings back `c` as
    // well.
    nodeOf('a').collapse();
    // A row added below a closed parent must not appear until the parent opens.
    nodeOf('a').appendChild(new DataGridNode({name: 'late'}));
    grid.rootNode().insertChild(new DataGridNode({name: 'm'}), 1);
    expect(texts()).toEqual(['a', 'm', 'z']);
    nodeOf('a').expand();
    expect(texts()).toEqual(['a', 'b', 'c', 'late', 'm', 'z']);
    // The indentation is 15 pixels per level: `b` is one level below the top, `c` two.
    expect([nodeOf('b').leftPadding, nodeOf('c').leftPadding]).toEqual([15, 30]);
    nodeOf('b').remove();
    expect(texts()).toEqual(['a', 'late', 'm', 'z']);
  });

  it('moves a row within its parent by its place after removal', () => {
    show([{id: 'name'}]);
    fill(grid.rootNode(), {a: {}, b: {}, c: {}, d: {}});
    // The place 3 is counted while `b` is still in the list, which means before `d`. Once `b` has
    // left place 1, it ends up at place 2.
    grid.rootNode().insertChild(nodeOf('b'), 3);
    expect(texts()).toEqual(['a', 'c', 'b', 'd']);
    const moved = nodeOf('b');
    moved.savePosition();
    // The row disappears from the table because its new parent is closed, and its depth rises to
    // 1.
    nodeOf('a').appendChild(moved);
    expect([texts(), moved.depth]).toEqual([['a', 'c', 'd'], 1]);
    moved.restorePosition();
    expect([texts(), moved.depth]).toEqual([['a', 'c', 'b', 'd'], 0]);
    // After the restoring, the row is a child of the root again, so `a` has to refuse its removal.
    expect(() => nodeOf('a').removeChild(moved)).toThrow('removeChild: Node is not a child of this node.');
  });

  it('opens by its triangle only', async () => {
    show([{id: 'name', disclosure: true}]);
    fill(grid.rootNode(), {a: {b: {}}});
    const cell = nodeOf('a').element().firstElementChild!;
    // At 60 pixels the click is beside the triangle: it selects the row and leaves it closed. The
    // one at 9 pixels hits the triangle.
    await userEvent.click(cell, {position: {x: 60, y: 9}});
    expect([texts(), grid.selectedNode]).toEqual([['a'], nodeOf('a')]);
    await userEvent.click(cell, {position: {x: 9, y: 9}});
    expect(texts()).toEqual(['a', 'b']);
  });
});

describe('by keyboard', () => {
  const names = {a: {b: {c: {}}, d: {}}, e: {}};
  const log: string[] = [];

  beforeEach(() => {
    show([{id: 'name', disclosure: true}]);
    fill(grid.rootNode(), names);
    // The array is emptied in place, because the listeners and the expectations share this one
    // constant.
    log.length = 0;
    grid.addEventListener('SelectedNode', ({data}) => log.push(`+${data.data['name']}`));
    grid.addEventListener('DeselectedNode', () => log.push('-'));
    grid.element.focus();
  });

  // Each case gives the keys, the rows visible at the end, and the selection events, with + for a
  // selected row and - for a deselected one. In the first, Right opens `a`, a second Right enters
  // it at `b`, and Down passes `d` to `e`. Up without a selection starts at the last row. Alt
  // opens or closes the whole subtree, and Down together with Shift or Alt doesn't move.
  it.each([
    ['{ArrowDown}{ArrowRight}{ArrowRight}{ArrowDown}{ArrowDown}{ArrowUp}', 'a b d e', '+a - +b - +d - +e - +d'],
    ['{ArrowUp}{ArrowUp}{ArrowUp}', 'a e', '+e - +a'],
    ['{ArrowDown}{Alt>}{ArrowRight}{/Alt}{ArrowDown}{ArrowDown}{ArrowLeft}', 'a b c d e', '+a - +b - +c - +b'],
    ['{ArrowDown}{Alt>}{ArrowRight}{ArrowLeft}{/Alt}{ArrowRight}{ArrowLeft}{ArrowLeft}', 'a e', '+a'],
    ['{ArrowDown}{Shift>}{ArrowDown}{/Shift}{Alt>}{ArrowDown}{/Alt}', 'a e', '+a'],
  ])('%s', async (keys, rows, events) => {
    await userEvent.keyboard(keys);
    expect(texts().join(' ')).toBe(rows);
    expect(log.join(' ')).toBe(events);
  });

  it('closes a parent that can not be selected, and tells of opened rows', async () => {
    const opened = vi.fn();
    const outside = vi.fn();
    grid.addEventListener('OpenedNode', ({data}) => opened(data));
    // The body hears Enter just if the grid lets the event pass after reporting the opened row.
    document.body.addEventListener('keydown', outside, {once: true});
    nodeOf('a').selectable = false;
    nodeOf('a').expand();
    nodeOf('d').select();
    await userEvent.keyboard('{Enter}');
    expect([opened.mock.calls, outside.mock.calls.length]).toEqual([[[nodeOf('d')]], 1]);
    // Left on a leaf would normally select its parent. As `a` can't be selected, it is closed
    // instead.
    await userEvent.keyboard('{ArrowLeft}');
    expect(texts()).toEqual(['a', 'e']);
  });

  it('leaves a removed row for its successor', () => {
    nodeOf('a').expand();
    nodeOf('d').select();
    const root = grid.rootNode();
    nodeOf('d').remove();
    // The last child has no following sibling, so the selection goes on to the next row outside
    // its parent.
    expect(grid.selectedNode).toBe(nodeOf('e'));
    nodeOf('e').remove();
    // With nothing below `e`, the selection moves up to the nearest visible row, the child `b`.
    expect(grid.selectedNode).toBe(nodeOf('b'));
    nodeOf('a').select();
    nodeOf('a').removeChildren();
    // Removing the rows below a selected row leaves that row selected.
    expect(grid.selectedNode).toBe(nodeOf('a'));
    root.removeChildren();
    expect([grid.selectedNode, log.at(-1)]).toEqual([null, '-']);
  });
});

describe('editing', () => {
  const edited = vi.fn();

  beforeEach(() => {
    edited.mockReset();
    show([
      {id: 'name', title: 'Name', editable: true},
      {id: 'fixed'},
      {id: 'flag', editable: true, dataType: 'Boolean'},
    ]);
    // Records the row's name instead of the row. It is read after the new value was stored, which
    // is why the first call shows `x` and not `a`.
    grid.setEditCallback((node, columnId, before, text, direction) =>
      edited(node.data['name'], columnId, before, text, direction),
    );
    fill(grid.rootNode(), {a: {}, b: {}});
  });

  it('goes from cell to cell and tells what has changed', async () => {
    nodeOf('a').select();
    grid.element.focus();
    // Enter opens the name with its text selected, so `x` replaces it. Tab stores it and skips the
    // column that isn't editable.
    await userEvent.keyboard('{Enter}x{Tab}');
    await userEvent.keyboard(' {Tab}');
    // Walks to the flag of `b` and back without changing anything, which must not reach the
    // callback.
    await userEvent.keyboard('{Tab}{Shift>}{Tab}{/Shift}');
    // Goes back to the flag of the first row, where typing `y` has no effect, and leaves it by
    // Escape.
    await userEvent.keyboard('{Shift>}{Tab}{/Shift}y{Escape}');
    expect(edited.mock.calls).toEqual([
      ['x', 'name', 'a', 'x', 'forward'],
      ['x', 'flag', undefined, true, 'forward'],
    ]);
    expect([texts(), grid.editing]).toEqual([['x', 'b'], false]);
    // Cancelling has put the checkmark back in place of the checkbox.
    expect(nodeOf('x').element().querySelector('.flag-column')!.childElementCount).toBe(1);
    await userEvent.keyboard('{ArrowUp}');
    expect(grid.selectedNode).toBe(nodeOf('x'));
  });

  it('reads the row with its new values, and others as they are', async () => {
    // Joins the texts of all alert regions, whichever of them was used for the latest message.
    const heard = (): string => [...document.querySelectorAll('[role=alert]')].map(e => e.textContent).join('');
    grid.element.focus();
    await userEvent.keyboard('{ArrowDown}{Enter}x{Tab} {Tab}{Escape}');
    // Two of the columns have no title, so just a colon and an empty value are read for them.
    expect(heard()).toBe('Things Row  Name: b, : , : ');
    await userEvent.keyboard('{ArrowUp}{Enter}y{Enter}');
    expect(heard()).toBe('Name: y, : , : checked');
    // Enter in the checkbox commits and moves on to the name in the next row, so Escape has to end
    // that edit before the arrow key can select the row above.
    await userEvent.keyboard('{Enter}{Tab} {Enter}{Escape}{ArrowUp}');
    expect(heard()).toBe('Name: y, : , : ');
  });

  it('keeps the editor open when the row is refreshed meanwhile', async () => {
    await userEvent.dblClick(nodeOf('a').element().firstElementChild!);
    await userEvent.keyboard('new');
    // This refresh must wait: if the cell were rebuilt now, the typed "new" would be lost and "er"
    // would go nowhere.
    nodeOf('a').refresh();
    await userEvent.keyboard('er{Enter}');
    expect(edited.mock.calls).toEqual([['newer', 'name', 'a', 'newer', '']]);
  });

  it('ends with an empty row for new entries', async () => {
    grid.addCreationNode(false);
    const creationNode = grid.creationNode!;
    creationNode.select();
    grid.element.focus();
    // Tab without any input in the first cell of the new-entry row ends the editing.
    await userEvent.keyboard('{Enter}{Tab}');
    expect(grid.editing).toBe(false);
    await userEvent.keyboard('{Enter}c{Enter}');
    // The filled row has become a normal one, and another empty row follows it.
    expect([texts(), creationNode.isCreationNode, grid.creationNode === creationNode]).toEqual([
      ['a', 'b', 'c', ''],
      false,
      false,
    ]);
  });

  it('starts from the whole of a shortened text', async () => {
    const text = 'long'.repeat(1000);
    grid.columns['name'].longText = true;
    nodeOf('a').data = {name: text};
    const cell = nodeOf(text).element().firstElementChild!;
    // The 4000 characters are shown shortened, while the editor opened next starts with all of
    // them.
    expect(cell.textContent.length).toBeLessThan(2000);
    await userEvent.dblClick(cell);
    // End removes the initial selection, so the exclamation mark is appended instead of replacing
    // the text.
    await userEvent.keyboard('{End}!{Enter}');
    expect(edited.mock.calls[0][3]).toBe(`${text}!`);
  });
});

it('offers in the menu of a row what can be done with it', async () => {
  const refreshed = vi.fn();
  const deleted = vi.fn();
  show([{id: 'name', title: 'Name', editable: true}], {refreshCallback: refreshed, deleteCallback: deleted});
  grid.setEditCallback(vi.fn());
  grid.setRowContextMenuCallback((menu, node) =>
    menu.defaultSection().appendItem(`Own of ${node.data['name']}`, () => {}),
  );
  fill(grid.rootNode(), {a: {}});
  const cell = nodeOf('a').element().firstElementChild!;
  // Choosing an item closes the menu, so it is opened anew for each of the four items.
  rightClick(cell);
  await choose('Own of a');
  rightClick(cell);
  await choose('Refresh');
  rightClick(cell);
  await choose('Delete');
  expect([refreshed.mock.calls.length, deleted.mock.calls]).toEqual([1, [[nodeOf('a')]]]);
  rightClick(cell);
  await choose('Edit "Name"');
  expect(grid.editingNode).toBe(nodeOf('a'));
});

it('opens the menu of the selected row by keyboard, whichever cell has the focus', async () => {
  const deleted = vi.fn();
  show(
    [
      {id: 'name', title: 'Name', editable: true},
      {id: 'size', title: 'Size', editable: true},
    ],
    {
      deleteCallback: deleted,
    },
  );
  grid.setEditCallback(vi.fn());
  fill(grid.rootNode(), {a: {}, b: {}, c: {}});
  // Opens the menu with Shift+F10 and returns the labels as soon as there are any.
  const labels = async (): Promise<string[]> => {
    await userEvent.keyboard('{Shift>}{F10}{/Shift}');
    const items = await vi.waitFor(() => {
      const found = [...GlassPanePanes].flatMap(pane => [
        ...pane.contentElement.querySelectorAll('.soft-context-menu-item'),
      ]);
      expect(found).not.toEqual([]);
      return found;
    });
    return items.map(({textContent}) => textContent);
  };
  await userEvent.click(nodeOf('a').element().children[1]);
  // After a click, the menu offers to edit the column that was clicked.
  expect(await labels()).toContain('Edit "Size"');
  await userEvent.keyboard('{Escape}{ArrowDown}');
  // After moving to another row by key, the clicked column no longer counts, and the first
  // editable one is offered.
  expect(await labels()).toContain('Edit "Name"');
  await choose('Delete');
  // The row deleted is the one selected by key, not the one clicked before.
  expect(deleted.mock.calls).toEqual([[nodeOf('b')]]);
});
