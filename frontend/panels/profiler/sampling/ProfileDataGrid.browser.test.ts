/*
 * Checks the call tree rows in both views, bottom-up ('Heavy') and top-down ('Tree'), against one
 * small heap profile. Apart from the idle node, the self sizes are different powers of two, so a
 * sum tells which nodes went into it: 48 can only be 16 and 32. build() makes a tree sorted by
 * name, rowAt() walks to a row by function names, and outline() turns rows into a string to
 * compare. The cases cover sample ranges, exclusion, focus, search and restoring.
 */
import {describe, expect, it, vi} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {BottomUpProfileDataGridTree} from './BottomUpProfileDataGrid.ts';
import {type ProfileDataGridNode, propertyComparator} from './ProfileDataGrid.ts';
import {SamplingHeapProfileTreeModel} from './SamplingHeapProfileTreeModel.ts';
import {TopDownProfileDataGridTree} from './TopDownProfileDataGrid.ts';

type Node = Protocol.HeapProfiler.SamplingHeapProfileNode;

/** A node's id is its self size. */
const call = (functionName: string, selfSize: number, ...children: Node[]): Node => ({
  callFrame: {functionName, scriptId: '1', url: 'app.js', lineNumber: 0, columnNumber: 0},
  id: selfSize,
  selfSize,
  children,
});

// `walk` calls itself by way of `visit`.
const head = call(
  '(root)',
  0,
  call('main', 1, call('walk', 2, call('visit', 4, call('walk', 8)), call('make', 16)), call('make', 32)),
  call('idle', 0),
);

function build(Tree: typeof BottomUpProfileDataGridTree | typeof TopDownProfileDataGridTree) {
  const {root, total} = new SamplingHeapProfileTreeModel({head, samples: []});
  const formatter = {
    formatValue: String,
    formatValueAccessibleText: String,
    formatPercent: String,
    linkifyNode: () => null,
  };
  const counter = {updateSearchMatchesCount: vi.fn(), updateCurrentMatchIndex: vi.fn()};
  const tree = new Tree(formatter, counter, root, total);
  // A fixed order keeps the expected strings independent of the order in which rows are built.
  tree.sort(propertyComparator('functionName', true));
  return tree;
}

/** `name self/total (children)` */
function outline(rows: readonly ProfileDataGridNode[], depth = 9): string {
  const describeRow = (row: ProfileDataGridNode) => {
    row.populate();
    // `depth` counts the levels still to be shown below: 1 gives the rows and their direct
    // children, 0 stops.
    return `${row.functionName} ${row.self}/${row.total}${depth && row.children.length ? ` (${outline(row.children, depth - 1)})` : ''}`;
  };
  return rows.map(describeRow).join(', ');
}

function rowAt(rows: readonly ProfileDataGridNode[], name: string, ...below: string[]): ProfileDataGridNode {
  const row = rows.find(row => row.functionName === name) as ProfileDataGridNode;
  // Children are built on demand, so this has to come before the step down into them.
  row.populate();
  return below.length ? rowAt(row.children, below[0], ...below.slice(1)) : row;
}

it('keeps only the branches whose samples lie in the range', () => {
  // The ordinals are 0, 1 and 2, so the range from 1 to 1 leaves only node 16, reached through
  // main and walk. Its value is the sample's size, 100, and not the node's selfSize.
  const samples = [8, 16, 32].map((nodeId, ordinal) => ({nodeId, ordinal, size: 100}));
  const {root, total} = new SamplingHeapProfileTreeModel({head, samples}, 1, 1);
  expect(total).toBe(100);
  expect(root.children).toMatchObject([{self: 0, children: [{self: 0, children: [{self: 100, children: []}]}]}]);
});

describe('Heavy', () => {
  it('sums self values, counts the total of a recursion once and lists callers', () => {
    const tree = build(BottomUpProfileDataGridTree);
    // walk has 2 + 8 = 10 for itself, but a total of 30 from the outer call alone, as the inner 8
    // is already in it.
    expect(outline(tree.children, 1)).toBe(
      'main 1/63, make 48/48 (main 32/32, walk 16/16), visit 4/12 (walk 4/12), walk 10/30 (main 2/30, visit 8/8)',
    );
  });

  it('joins the callers of an excluded function with those that are there', () => {
    const tree = build(BottomUpProfileDataGridTree);
    tree.exclude(rowAt(tree.children, 'walk'));
    // make was called by main with 32 and by walk with 16. Without walk, the 16 goes to walk's own
    // caller, main, which then has 48.
    expect(outline(tree.children)).toBe('main 1/63, make 48/48 (main 48/48), visit 4/12 (main 4/12)');
  });

  it('focuses on one path of callers', () => {
    const tree = build(BottomUpProfileDataGridTree);
    tree.focus(rowAt(tree.children, 'make', 'walk'));
    // Only the 16 that make spent below walk remains, so each row on the path shows 16, and 16 is
    // the new 100%.
    expect([outline(tree.children), tree.total]).toEqual(['make 16/16 (walk 16/16 (main 16/16))', 16]);
  });
});

describe('Tree', () => {
  it('gives what an excluded function spent to its caller, and lifts its callees', () => {
    const tree = build(TopDownProfileDataGridTree);
    tree.exclude(rowAt(tree.children, 'main', 'walk'));
    // main takes walk's own 2, visit takes the inner walk's 8, and the two rows for make become
    // one with 32 + 16.
    expect(outline(tree.children)).toBe('main 3/63 (make 48/48, visit 12/12)');
    tree.exclude(rowAt(tree.children, 'main'));
    expect(outline(tree.children)).toBe('make 48/48, visit 12/12');
  });

  // Percentages are of 63: 32 is about 50.8%, but walk's 30 only 47.6%. A bare 16 has no unit, so
  // it is looked for in names and urls only.
  it.each([
    ['>50%', ['main total', 'make self,total']],
    ['<=2ms', ['main self', 'walk self']],
    ['0.016s', ['make self,total']],
    ['16', []],
    ['VIS', ['visit function']],
  ])('finds %s', (query, expected) => {
    const tree = build(TopDownProfileDataGridTree);
    // Matches rows by their url, so the second search also has to clear old matches.
    tree.performSearch({query: 'app.js'}, false);
    tree.performSearch({query}, false);
    const all = (row: ProfileDataGridNode): ProfileDataGridNode[] => [row, ...row.children.flatMap(all)];
    const matched = tree.children.flatMap(all).filter(row => row.matchedColumns.length);
    expect(matched.map(row => `${row.functionName} ${row.matchedColumns}`)).toEqual(expected);
  });
});

it.each([
  ['Heavy', BottomUpProfileDataGridTree, ['walk', 'visit'], ['walk', 'visit', 'walk']],
  ['Tree', TopDownProfileDataGridTree, ['main', 'walk'], ['walk', 'visit']],
])('%s is as at first after two focuses, an exclusion and a restore', (_, Tree, first, second) => {
  const tree = build(Tree);
  for (const [name, ...below] of [first, second]) {
    tree.focus(rowAt(tree.children, name, ...below));
    // As the view does when it makes it a top row.
    tree.children[0].remove();
  }
  tree.exclude(rowAt(build(Tree).children, 'main'));
  tree.restore();
  expect([outline(tree.children), tree.total]).toEqual([outline(build(Tree).children), 63]);
});
