/*
 * Checks how a raw profile becomes node times and how `forEachFrame` replays its samples as calls.
 * Each test builds a small tree with `node`, passes raw microseconds to the constructor, and
 * compares results in milliseconds. Expected values follow from the gaps between timestamps, with
 * the profile's end closing the last sample.
 */
import {expect, test} from 'vitest';
import {CPUProfileDataModel, type RawProfileNode} from './CPUProfileDataModel.ts';

/**
 * Script and position are the same everywhere, so `callUID` differs only by function name. Nodes
 * with equal names count as the same function, which the recursion cases rely on.
 */
const node = (id: number, functionName: string, links: Partial<RawProfileNode>): RawProfileNode => ({
  id,
  callFrame: {functionName, scriptId: '0', url: '', lineNumber: -1, columnNumber: -1},
  ...links,
});
/** main calls load, which calls parse. */
const nodes = [
  node(1, '(root)', {children: [2, 3, 4]}),
  node(2, 'main', {children: [5]}),
  node(3, '(garbage collector)', {}),
  node(4, '(idle)', {}),
  node(5, 'load', {children: [6]}),
  node(6, 'parse', {}),
];

/**
 * Lists openings and closings in one array, so that their order is checked too. In `times`, index
 * 2 is the total and index 3 the self time.
 */
function played(profile: CPUProfileDataModel): unknown[] {
  const calls: unknown[] = [];
  profile.forEachFrame(
    (depth, {functionName}, sampleIndex, time) => calls.push([depth, functionName, sampleIndex, time]),
    (depth, {functionName}, ...times) => calls.push([depth, functionName, 'total', times[2], 'self', times[3]]),
  );
  return calls;
}

test('a profile sums up its samples and plays them back', () => {
  const profile = new CPUProfileDataModel({
    startTime: 1000,
    endTime: 8000,
    nodes,
    samples: [2, 6, 3, 6, 5, 4],
    timeDeltas: [0, 1000, 1000, 1000, 1000, 1000],
    traceIds: {7: 5},
  });
  const times = (id: number) => [profile.nodeById(id)?.self, profile.nodeById(id)?.total, profile.nodeById(id)?.depth];
  expect(profile.timestamps).toEqual([1, 2, 3, 4, 5, 6]);
  // `parse` runs from 2 to 3 and from 4 to 5, so its self time is 2. The idle sample lasts from 6
  // until the end at 8.
  expect([1, 2, 5, 6, 4].map(times)).toEqual([
    [0, 7, -1],
    [1, 4, 0],
    [1, 3, 1],
    [2, 2, 2],
    [2, 2, 0],
  ]);
  expect([profile.total, profile.maxDepth, profile.gcNode?.id, profile.idleNode?.id, profile.programNode]).toEqual([
    7,
    2,
    3,
    4,
    undefined,
  ]);
  // The collector is stacked on `parse`, so its 1 ms counts in the replayed total of `main`, which
  // is 5. The tree above gives 4, because there the collector is a child of the root.
  expect(played(profile)).toEqual([
    [0, 'main', 0, 1],
    [1, 'load', 1, 2],
    [2, 'parse', 1, 2],
    [3, '(garbage collector)', 2, 3],
    [3, '(garbage collector)', 'total', 1, 'self', 1],
    [2, 'parse', 'total', 3, 'self', 2],
    [1, 'load', 'total', 4, 'self', 1],
    [0, 'main', 'total', 5, 'self', 1],
    [0, '(idle)', 5, 6],
    [0, '(idle)', 'total', 2, 'self', 2],
  ]);
});

test('a trace names parents instead of children, and functions can be renamed', () => {
  const profile = new CPUProfileDataModel({
    startTime: 0,
    endTime: 1000,
    nodes: [node(1, '(root)', {}), node(2, 'a', {parent: 1}), node(3, 'b', {parent: 2}), node(4, 'a', {parent: 3})],
    samples: [4, 9],
    timeDeltas: [500, 2000],
  });
  const [, first, , second] = profile.nodes;
  // The end time of 1 ms lies before the last sample at 2.5 ms, which therefore ends the profile.
  // Node 4 gets 2.5 - 0.5 = 2. The unknown id 9 adds no time, but still ends the sample before it.
  expect([second.depth, second.callUID === first.callUID, profile.nodeByIndex(0)]).toEqual([2, true, second]);
  expect([profile.nodeByIndex(1), profile.total]).toEqual([null, 2]);
  first.setFunctionName('pay');
  expect([first.functionName, first.callFrame.functionName]).toEqual(['pay', 'a']);
  first.setFunctionName(null);
  expect(first.functionName).toBe('a');
});

test.each([
  ['a single sample of "(program)"', [2, 2, 3, 2, 2], [[0, 5]]],
  [
    'several close together',
    [2, 3, 2, 3, 2],
    [
      [0, 1],
      [2, 1],
      [4, 1],
    ],
  ],
  ['one before another function', [2, 2, 3, 4, 4], [[0, 2]]],
  ['the last function of a recursion', [6, 6, 7, 6, 6], [[0, 5]]],
  [
    'a function that was no recursion',
    [5, 5, 7, 5, 5],
    [
      [0, 2],
      [3, 2],
    ],
  ],
])(
  '%s: in the middle of a call it is a stack that could not be read, else it ends the call',
  (_, samples, expected) => {
    const profile = new CPUProfileDataModel({
      startTime: 0,
      endTime: 5000,
      nodes: [
        node(1, '(root)', {children: [2, 3, 4, 7]}),
        node(2, 'a', {children: [5]}),
        node(3, '(program)', {}),
        node(4, 'b', {}),
        node(5, 'f', {children: [6]}),
        node(6, 'f', {}),
        node(7, 'f', {}),
      ],
      samples,
      timeDeltas: [0, 1000, 1000, 1000, 1000],
    });
    const calls: unknown[] = [];
    // Records start and total for `a` only. One entry means that the call went on across the odd
    // sample, and several mean that it was closed and opened again.
    profile.forEachFrame(
      () => {},
      (_depth, {id}, _sampleIndex, time, total) => id === 2 && calls.push([time, total]),
    );
    expect(calls).toEqual(expected);
  },
);

test('deeply nested calls are processed without a stack overflow', () => {
  const depth = 50_000;
  const deep = Array.from({length: depth}, (_, id) => node(id, 'f', id ? {parent: id - 1} : {}));
  const profile = new CPUProfileDataModel({startTime: 0, endTime: 10, nodes: deep, samples: [depth - 1]});
  // The root has depth -1, so the last of 50,000 nodes has depth 49,998. The root is never
  // replayed, which leaves 49,999 openings and as many closings.
  expect([profile.maxDepth, profile.total]).toEqual([depth - 2, 0.01]);
  expect(played(profile)).toHaveLength(2 * (depth - 1));
});
