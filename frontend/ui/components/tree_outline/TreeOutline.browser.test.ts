/*
 * Drives the tree in a real browser through clicks, keys and its public methods, and compares the
 * drawn rows, the focus and the ids from its selection events. nodesOf turns a nested object into
 * nodes whose children are asynchronous mocks, show hands them to the tree, and settle waits for
 * loading and drawing to end. Small helpers then read the shadow DOM as ids, so that expectations
 * are plain strings such as "a aa ab b c". Each test gets a new tree, since the element keeps what
 * is expanded and selected when its data change.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {type ItemSelectedEvent, TreeOutline, type TreeOutlineData} from './TreeOutline.ts';
import {getNodeChildren, type TreeNode} from './TreeOutlineUtils.ts';

/**
 * null is a leaf; an object, even an empty one, is a node that can be expanded.
 */
type Branch = {[id: string]: Branch | null};

const SHAPE: Branch = {
  a: {aa: {aaa: {aaaa: null}}, ab: null},
  b: {},
  c: {ca: null, cb: {cba: null}},
};

/**
 * Each call gives new records and unused mocks for the same ids, like an owner that rebuilds its
 * data. An empty object is truthy, so b gets a function that resolves to an empty list.
 */
function nodesOf(branch: Branch): Array<TreeNode<string>> {
  return Object.entries(branch).map(([id, below]) => ({
    treeNodeData: id,
    id,
    children: below ? vi.fn(async () => nodesOf(below)) : undefined,
  }));
}

let tree: TreeOutline<string>;
let selected: string[];

/**
 * The default renderer isn't what idOf reads: it takes data-node-key, made from treeNodeData, so
 * treeNodeData and id have to be equal in each node.
 */
async function show(data: Partial<TreeOutlineData<string>> = {}): Promise<void> {
  tree.data = {tree: nodesOf(SHAPE), defaultRenderer: ({treeNodeData}) => treeNodeData, ...data};
  await settle();
}

/** Until nothing is drawn or loaded any more. */
async function settle(): Promise<void> {
  // A draw starts loading what it lacks, and the end of that asks for another draw, which may lack
  // the next level. One round is therefore not enough: aaaa lies three loads below a.
  for (let round = 0; round < 6; round++) {
    await RenderCoordinator.read(() => {});
  }
  await RenderCoordinator.done();
}

const items = (): HTMLLIElement[] => [...tree.shadowRoot!.querySelectorAll('li')];
/**
 * A row contains the rows of its children, but its own key comes first in document order, so
 * querySelector finds that one.
 */
const idOf = (item?: Element | null): string | null =>
  item?.querySelector('.tree-node-key')?.getAttribute('data-node-key') ?? null;
const visible = (): string => items().map(idOf).join(' ');
const focused = (): string | null => idOf(tree.shadowRoot!.activeElement);
const itemOf = (id: string): HTMLLIElement => items().find(item => idOf(item) === id)!;

beforeEach(() => {
  setUpPage();
  selected = [];
  tree = new TreeOutline<string>();
  tree.addEventListener('itemselected', event => selected.push((event as ItemSelectedEvent<string>).data.node.id));
  document.body.append(tree);
});

afterEach(() => tree.remove());

describe('expanding', () => {
  it('shows children once they are loaded, and loads them once', async () => {
    const nodes = nodesOf(SHAPE);
    await show({tree: nodes});
    expect(visible()).toBe('a b c');
    expect(nodes[0]!.children).not.toHaveBeenCalled();
    // Opens, closes and opens again. The second opening has to use the children from the first,
    // and the arrow stops its click before the row can take it as a selection.
    for (const expected of ['a aa ab b c', 'a b c', 'a aa ab b c']) {
      await userEvent.click(itemOf('a').querySelector('.arrow-icon')!);
      await settle();
      expect(visible()).toBe(expected);
    }
    expect(nodes[0]!.children).toHaveBeenCalledOnce();
    expect(selected).toEqual([]);
    const levels = items().map(item => [item.ariaLevel, item.ariaPosInSet, item.ariaSetSize, item.ariaExpanded].join());
    // Level, position, set size and expanded state. The leaf ab has no aria-expanded, so join
    // leaves that place empty; b is empty too but counts as collapsed, since nothing has asked for
    // its children.
    expect(levels).toEqual(['1,1,3,true', '2,1,2,false', '2,2,2,', '1,2,3,false', '1,3,3,false']);
  });

  // Depth 0 expands just the roots, depth 1 also aa and cb. Without a depth the default of 2
  // applies, which reaches aaa and so shows aaaa.
  it.each([
    [0, 'a aa ab b c ca cb'],
    [1, 'a aa aaa ab b c ca cb cba'],
    [undefined, 'a aa aaa aaaa ab b c ca cb cba'],
  ])('down to depth %s', async (depth, expected) => {
    await show();
    await tree.expandRecursively(depth);
    await settle();
    expect(visible()).toBe(expected);
    // Must collapse aa along with a. If aa stayed expanded, opening a again would show aaa right
    // after aa, and the pattern below wouldn't match.
    await tree.collapseChildrenOfNode(itemOf('a'));
    await tree.expandNodeIds(['a']);
    expect(visible()).toMatch(/^a aa ab b/);
    await tree.collapseAllNodes();
    expect(visible()).toBe('a b c');
  });

  it('leads to a node that is deep in the tree', async () => {
    await show();
    await tree.expandToAndSelectTreeNodeId('aaa');
    await settle();
    // Only the ancestors a and aa are expanded, not aaa itself, so aaaa stays out of sight. The
    // first root is selected from the start without an event, hence the single entry.
    expect([visible(), focused(), selected]).toEqual(['a aa aaa ab b c', 'aaa', ['aaa']]);
    await expect(tree.expandToAndSelectTreeNodeId('x')).rejects.toThrow('Could not find node with id x in the tree.');
  });

  it('tries again after a failure', async () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    const children = vi.fn(async () => nodesOf({child: null}));
    children.mockRejectedValueOnce(new Error('no'));
    await show({tree: [{treeNodeData: 'root', id: 'root', children}]});
    await tree.expandNodeIds(['root']);
    await settle();
    // One error after several rounds shows that a failed load doesn't start the next draw by
    // itself. The second expandNodeIds draws again, and that draw asks again.
    expect([visible(), error.mock.calls.length]).toEqual(['root', 1]);
    await tree.expandNodeIds(['root']);
    await settle();
    expect(visible()).toBe('root child');
    error.mockRestore();
  });
});

describe('filtering', () => {
  // An id without a rule gives undefined, which hides the node. The roots aren't filtered, so a, b
  // and c show without a rule.
  const filter = (rule: Record<string, 'SHOW' | 'FLATTEN'>) => (id: string) => rule[id];
  // In the third case aa gives way to its child aaa, ab has no rule and goes, and ca goes because
  // a leaf has nothing to put in its place. In the first, no child of c passes, so ca and cb both
  // show.
  it.each([
    ['some', {ab: 'SHOW'}, [], 'a ab b c ca cb'],
    ['none, which shows all', {}, [], 'a aa ab b c ca cb'],
    ['those below one of them', {aa: 'FLATTEN', aaa: 'SHOW', ca: 'FLATTEN', cb: 'SHOW'}, [], 'a aaa b c cb'],
    ['what is expanded all the same', {ab: 'SHOW'}, ['aa'], 'a aa aaa ab b c ca cb'],
  ] as const)('lets through %s', async (_what, rule, expanded, expected) => {
    await show({filter: filter(rule)});
    await tree.expandNodeIds(['a', 'c', ...expanded]);
    await settle();
    expect(visible()).toBe(expected);
  });

  it('marks one row, also if it lets none through', async () => {
    await show({filter: filter({})});
    await tree.expandNodeIds(['a']);
    await settle();
    // The filter doesn't let aa through and it isn't expanded, so going on to b changes which rows
    // are due. That is the case where #moveMark returns false and the tree is drawn again.
    for (const id of ['aa', 'b']) {
      await userEvent.click(itemOf(id));
      await settle();
      expect(
        items()
          .filter(item => item.classList.contains('selected'))
          .map(idOf),
      ).toEqual([id]);
    }
  });
});

describe('keys', () => {
  it.each([
    ['a', '{ArrowDown}', 'aa'],
    ['ab', '{ArrowDown}', 'b'],
    // Expanded, yet without children
    ['b', '{ArrowDown}', 'c'],
    ['cb', '{ArrowDown}', 'cb'],
    ['a', '{ArrowUp}', 'a'],
    ['b', '{ArrowUp}', 'ab'],
    ['ca', '{ArrowUp}', 'c'],
    ['ab', '{ArrowLeft}', 'a'],
    ['a', '{ArrowRight}', 'aa'],
    ['ab', '{ArrowRight}', 'ab'],
    ['ab', '{Home}', 'a'],
    ['ab', '{End}', 'cb'],
  ])('from %s, %s leads to %s', async (from, key, to) => {
    // With these three expanded the rows are a aa ab b c ca cb, which is the order that the keys
    // move through.
    await show();
    await tree.expandNodeIds(['a', 'b', 'c']);
    await settle();
    await tree.focusNodeId(from);
    await settle();
    await userEvent.keyboard(key);
    await settle();
    // One event comes from focusNodeId and one from the key, even where the key has nowhere to go,
    // as with ArrowDown on cb.
    expect([focused(), selected.at(-1), selected.length]).toEqual([to, to, 2]);
  });

  // In the second case ArrowLeft collapses a, so ArrowDown has to lead to b and not to aa,
  // although no frame has passed. Enter does the same in the third, and two steps then reach c.
  it.each([
    [['ArrowDown', 'ArrowDown'], 'ab'],
    [['ArrowLeft', 'ArrowDown'], 'b'],
    [['Enter', 'ArrowDown', 'ArrowDown'], 'c'],
  ])('%s that follow each other in one frame count one by one', async (keys, to) => {
    await show();
    await tree.expandNodeIds(['a']);
    await settle();
    await userEvent.tab();
    for (const key of keys) {
      // Dispatched without an await in between, so no scheduled draw can run. The active element
      // is looked up for each key because the one before may have moved the focus.
      tree.shadowRoot!.activeElement!.dispatchEvent(new KeyboardEvent('keydown', {key, bubbles: true}));
    }
    await settle();
    expect([focused(), selected.at(-1)]).toEqual([to, to]);
  });

  it('expand and collapse without selecting another node', async () => {
    await show();
    await userEvent.tab();
    expect(focused()).toBe('a');
    for (const [key, expected] of [
      ['{ArrowRight}', 'a aa ab b c'],
      ['{ArrowLeft}', 'a b c'],
      ['{Enter}', 'a aa ab b c'],
      [' ', 'a b c'],
    ] as const) {
      await userEvent.keyboard(key);
      await settle();
      expect([visible(), focused()]).toEqual([expected, 'a']);
    }
    // Four keys but two events: the arrows select a again, while Enter and the space bar only
    // toggle it.
    expect(selected).toEqual(['a', 'a']);
  });
});

describe('the selection', () => {
  it('goes by a click, which may expand too, and stays with its id', async () => {
    await show();
    await userEvent.click(itemOf('c'));
    await settle();
    expect([selected, visible()]).toEqual([['c'], 'a b c']);
    tree.setAttribute('clickabletitle', '');
    await userEvent.click(itemOf('c').querySelector('.tree-node-key')!);
    await settle();
    expect(visible()).toBe('a b c ca cb');
    // c is a new record here and in second place, yet it keeps the tab stop by its id. In the next
    // data it is gone, and the first row takes over.
    await show({tree: nodesOf({x: null, c: null})});
    expect(items().map(item => item.tabIndex)).toEqual([-1, 0]);
    await show({tree: nodesOf({x: null, y: null})});
    expect(items().map(item => item.tabIndex)).toEqual([0, -1]);
  });
});

it('new records of the same nodes change neither the scroll offset nor the focus', async () => {
  const many = Object.fromEntries(Array.from({length: 100}, (_, index) => [`leaf ${index}`, null]));
  const scroller = document.createElement('div');
  scroller.style.cssText = 'height: 200px; overflow: auto';
  document.body.append(scroller);
  scroller.append(tree);
  const filter = (id: string) => (id === 'flat' ? ('FLATTEN' as const) : ('SHOW' as const));
  await show({tree: nodesOf({root: {flat: many}}), filter});
  // Expands root alone: flat is replaced by its leaves, which makes 101 rows, and 102 once "leaf
  // 100" is added.
  await tree.expandRecursively(1);
  await tree.focusNodeId('leaf 80');
  await settle();
  const place = scroller.scrollTop;
  expect(place).toBeGreaterThan(500);
  await show({tree: nodesOf({root: {flat: {...many, 'leaf 100': null}}}), filter});
  expect([scroller.scrollTop, focused(), items().length]).toEqual([place, 'leaf 80', 102]);
  // Root is row 0, so "leaf 80" is row 81. With it gone, row 81 is "leaf 81", which takes the
  // focus without scrolling.
  delete many['leaf 80'];
  await show({tree: nodesOf({root: {flat: many}}), filter});
  expect([scroller.scrollTop, focused()]).toEqual([place, 'leaf 81']);
  scroller.remove();
});

it('keys and clicks only move the mark, and draw no row again', async () => {
  const defaultRenderer = vi.fn(({id}: TreeNode<string>) => id);
  await show({defaultRenderer});
  await userEvent.click(itemOf('a'));
  await settle();
  // Forgets the calls from the first draw, so that only those caused by the keys are counted.
  defaultRenderer.mockClear();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}');
  await settle();
  expect(selected.at(-1)).toBe('b');
  const marked = items().filter(item => item.tabIndex === 0 || item.classList.contains('selected'));
  expect([focused(), ...marked.map(idOf)]).toEqual(['b', 'b']);
  expect(defaultRenderer).not.toHaveBeenCalled();
});

// Both draws are pending when show starts to wait. If the trees shared a render label, the later
// request would replace the earlier one and the other tree would have no rows.
it('two trees drawn in one frame are both drawn', async () => {
  const other = new TreeOutline<string>();
  document.body.append(other);
  other.data = {tree: nodesOf({z: null}), defaultRenderer: ({id}) => id};
  await show();
  expect([visible(), other.shadowRoot!.querySelectorAll('li').length]).toEqual(['a b c', 1]);
  other.remove();
});

it('a leaf has no children to ask for', async () => {
  await expect(getNodeChildren(nodesOf({z: null})[0]!)).rejects.toThrow(
    'Asked for children of node that does not have any children.',
  );
});
