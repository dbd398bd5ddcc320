/*
 * Describes small heaps by key, turns them into snapshot text, loads that through the real loader
 * and compares what the finished snapshot answers with values worked out by hand or by brute
 * force. `load` makes the round trip with both ends of the message channel in one thread, and
 * `build` adds lookups by key on top of it. Unless a description sets an id, the node at position
 * p gets id 2p + 1, which explains the ids in the expectations. The last test sends its requests
 * through the dispatcher instead.
 */
import {beforeEach, describe, expect, it, vi} from 'vitest';
import {
  baseSystemDistance,
  baseUnreachableDistance,
  comparatorConfig,
  type NodeFilter,
  type WorkerCommand,
  type WorkerEvent,
  type WorkerReply,
} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {type EdgeDescription, type HeapExtras, type NodeDescription, snapshotText} from '#testing/heapSnapshots.ts';
import {HeapSnapshotLoader} from './HeapSnapshotLoader.ts';
import {HeapSnapshotWorkerDispatcher} from './HeapSnapshotWorkerDispatcher.ts';
import type {JSHeapSnapshot} from './JSHeapSnapshot.ts';
import {SecondaryInitManager} from './SecondaryInitManager.ts';

/**
 * The order of the keys is the order of the nodes, and the first one is the root. A key also
 * serves as the name of a node that has none.
 */
type Heap = Record<string, NodeDescription>;

/**
 * Chunks are counted in UTF-16 units, so a small size can cut a surrogate pair in two. Empty text
 * writes no chunk at all, and the loader is just closed.
 */
async function load(text: string, chunkSize = text.length): Promise<JSHeapSnapshot> {
  const loader = new HeapSnapshotLoader();
  for (let start = 0; start < text.length; start += chunkSize) {
    loader.write(text.slice(start, start + chunkSize));
  }
  loader.close();
  const {port1, port2} = new MessageChannel();
  new SecondaryInitManager(port2);
  // The channel is closed after a failed load too, since many tests expect a rejection.
  return await loader.buildSnapshot(port1).finally(() => port2.close());
}

/** The snapshot, and its nodes by their keys. */
async function build(heap: Heap, extras?: HeapExtras) {
  const snapshot = await load(snapshotText(heap, extras));
  // Snapshots address a node by its offset in the flat list of fields. With 7 fields per node, the
  // third key has index 14.
  const index = (key: string) => Object.keys(heap).indexOf(key) * snapshot.nodeFieldCount;
  const node = (key: string) => snapshot.createNode(index(key)).serialize();
  // Aggregates are keyed by more than the name, so of two classes with the same name just the last
  // count would show here.
  const classes = (filter: NodeFilter = {}) =>
    Object.fromEntries(Object.values(snapshot.aggregatesWithFilter(filter)).map(({name, count}) => [name, count]));
  return {snapshot, index, node, classes};
}

/** A root that leads to one global object, which holds the given nodes. */
const globalWith = (...edges: Array<string | EdgeDescription>): Heap => ({
  root: {edges: [['shortcut', 'global', 'global']]},
  global: {edges},
});

// The reset drops warnings recorded by earlier tests. The test that compares the complete list of
// warnings depends on it.
beforeEach(() => {
  vi.spyOn(console, 'warn')
    .mockReset()
    .mockImplementation(() => {});
  vi.spyOn(console, 'timeEnd').mockImplementation(() => {});
  vi.spyOn(console, 'time').mockImplementation(() => {});
});

describe('loading', () => {
  // The quote, bracket, backslash and comma must not end a string or the list early. The last two
  // characters take several bytes in UTF-8, and the emoji is also a surrogate pair, which chunks
  // of one unit split.
  const awkward = 'a"]\\,\n汉😀';
  // The size exceeds the signed 32-bit range. `NumberScanner` passes it on as -1294967173, which
  // an unsigned element holds as 3000000123 again.
  const text = snapshotText(
    {...globalWith('a'), a: {type: 'string', name: awkward, size: 3_000_000_123, location: [4, 5, 6], traceNodeId: 2}},
    {functions: ['(root)', 'make'], traceTree: [1, 0, 0, 0, [2, 1, 1, 8, []]], samples: [1000, 9]},
  );

  it.each([1, 2, 7, text.length])('reads the same from chunks of %i characters', async chunkSize => {
    const snapshot = await load(text, chunkSize);
    expect(snapshot.createNode(14).serialize()).toMatchObject({name: awkward, selfSize: 3_000_000_123});
    expect(snapshot.getLocation(14)).toEqual({scriptId: 4, lineNumber: 5, columnNumber: 6});
    // Trace node 2 belongs to function 1, `make`, and its parent to function 0. The stack begins
    // with the innermost function.
    expect(snapshot.allocationStack(14)?.map(frame => frame.functionName)).toEqual(['make', '(root)']);
    // The sample was written with time 1000 and comes back as 1.
    expect(snapshot.getSamples()?.timestamps).toEqual([1]);
  });

  it('fails wherever the file is cut', async () => {
    // The loader stops at the bracket that closes the strings, so a text that lacks just its final
    // character may still load and is left out. Length 0 covers a file without any content.
    for (let length = 0; length < text.length - 1; length += 3) {
      await expect(load(text.slice(0, length), 50), `cut at ${length}`).rejects.toThrow();
    }
  });

  // The three nodes start at 0, 7 and 14. So 13 lies inside a node, and 21 is the first index
  // behind the last one. In the final case the announced edge count is 3, while the counts stored
  // with the nodes add up to 2.
  it.each([
    ['other JSON', '{"nodes": []}', 'Snapshot token not found'],
    ['no description', '{"snapshot": {"a": 1}}', 'does not describe'],
    ['an edge into the middle of a node', text.replace(',14]', ',13]'), 'Invalid toNodeIndex 13'],
    ['an edge to no node', text.replace(',14]', ',21]'), 'Invalid toNodeIndex 21'],
    ['a wrong number of edges', text.replace('"edge_count":2', '"edge_count":3'), 'The nodes have 2 edges'],
  ])('refuses %s', async (_, damaged, message) => {
    await expect(load(damaged)).rejects.toThrow(message);
  });
});

describe('dominators', () => {
  // The expected values come straight from the definition: a node dominates another if removing it
  // makes the other unreachable. That is far too slow for real heaps but simple enough to trust
  // for up to 41 nodes.
  it('equal those that removing each node in turn finds, on random graphs', async () => {
    // The fixed seed gives the same graphs in each run, so a failure can be repeated.
    let seed = 1;
    const random = (limit: number) => {
      seed = (Math.imul(seed, 1103515245) + 12345) >>> 0;
      // The low bits of such a generator repeat after short periods, so they are dropped. The
      // first call yields 4310654, and modulo 40 that is 14, so the first graph has 16 nodes.
      return (seed >>> 8) % limit;
    };
    for (let round = 0; round < 200; round++) {
      const count = 2 + random(40);
      // Holds the targets of the edges that retain. Weak edges go into `edges` alone, so the
      // snapshot has to ignore them to agree with the expectation.
      const strong: number[][] = Array.from({length: count}, () => []);
      const edges: EdgeDescription[][] = strong.map(() => []);
      const link = (from: number, to: number, type = 'property') => {
        // Inserts at a random place, so that the order of a node's edges says nothing about the
        // order of their targets.
        edges[from].splice(random(edges[from].length + 1), 0, [type, 'e', `n${to}`]);
        if (type !== 'weak') {
          strong[from].push(to);
        }
      };
      for (let node = 1; node < count; node++) {
        // Links each node from one of the up to four nodes before it, so all are reachable from
        // `n0` by strong edges. For node 2 and a random 3 the source would be -2, which becomes 0.
        link(Math.max(0, node - 1 - random(4)), node);
      }
      // Adds cycles, loops and repeated edges as they come. About one in four of them is weak.
      for (let extra = random(count * 2); extra > 0; extra--) {
        link(random(count), random(count), random(4) ? 'property' : 'weak');
      }
      const sizes = strong.map(() => random(100));
      const {snapshot} = await build(Object.fromEntries(edges.map((edges, i) => [`n${i}`, {edges, size: sizes[i]}])));

      const nodes = [...sizes.keys()];
      // For each node, lists what can't be reached once it is gone. The list includes the node
      // itself, and removing the root loses everything.
      const lostWithout = nodes.map(removed => {
        const reached = new Set(removed ? [0] : []);
        // Iterating a set also visits what is added on the way, so this loop walks the whole
        // reachable graph without a separate queue.
        for (const node of reached) {
          for (const target of strong[node].filter(target => target !== removed)) {
            reached.add(target);
          }
        }
        return nodes.filter(node => !reached.has(node));
      });
      // The dominators of a node form a chain in which a closer one loses fewer nodes, so the
      // shortest list belongs to the immediate one. The root has no other dominator and is
      // expected to point to itself.
      const immediateDominator = (node: number) =>
        nodes
          .filter(other => other !== node && lostWithout[other].includes(node))
          .sort((a, b) => lostWithout[a].length - lostWithout[b].length)[0] ?? 0;
      expect([...snapshot.retention.dominatorsTree]).toEqual(nodes.map(immediateDominator));
      // A retained size is the sum over all that is lost, the node's own size included.
      expect([...snapshot.retention.retainedSizes]).toEqual(
        lostWithout.map(lost => lost.reduce((sum, node) => sum + sizes[node], 0)),
      );
    }
  });

  // A recursive walk would overflow the stack at this depth.
  it('follow a chain that is deeper than the call stack', async () => {
    const length = 50_000;
    // The last link points back to the first, so the chain is a cycle with one entrance. `n0`
    // therefore retains all 50,000 nodes of size 1.
    const chain = Array.from({length}, (_, i) => [
      `n${i}`,
      {name: 'Link', size: 1, edges: [['property', 'next', `n${(i + 1) % length}`]]},
    ]);
    const {snapshot, node} = await build({...globalWith('n0'), ...Object.fromEntries(chain)});
    expect(node('n0').retainedSize).toBe(length);
    // The key consists of script, line, column and name, and the first three are empty without a
    // location. The distance is that of the nearest link, `n0`, two steps from the root.
    expect(snapshot.aggregatesWithFilter({})[',,,Link']).toMatchObject({count: length, maxRet: length, distance: 2});
  });

  // The sizes are powers of two, so a sum shows exactly which nodes it contains.
  it('put what the root does not reach under the root, and report it', async () => {
    const {node} = await build({
      ...globalWith(['weak', 'w', 'orphan'], 'live'),
      orphan: {size: 1, edges: ['child']},
      child: {size: 2},
      a: {size: 4, edges: ['b', 'live']},
      b: {size: 8, edges: ['a']},
      live: {size: 16},
    });
    // 31 is everything, and 3 is `orphan` with `child`. `a` and `b` hold each other, yet neither
    // retains the other, as both hang from the root. `live` still belongs to `global` alone,
    // although the unreachable `a` points to it.
    expect(['root', 'global', 'orphan', 'a', 'b'].map(key => node(key).retainedSize)).toEqual([31, 16, 3, 4, 8]);
    // Four nodes are unreachable at first. `orphan` has only a weak retainer and brings `child`
    // along, which leaves the cycle of `a` and `b` for the second message.
    expect(vi.mocked(console.warn).mock.calls.flat()).toEqual([
      'Heap snapshot: 4 nodes are unreachable from the root.\n  The following nodes have only weak retainers:\n  orphan @5',
      'Heap snapshot: Still found 2 unreachable nodes:\n  a @9\n  b @11',
    ]);
  });

  it('ignore what the engine holds of the app, and prefer distances from user roots', async () => {
    const {node} = await build({
      root: {
        edges: [
          ['element', 1, 'gc'],
          ['shortcut', 'global', 'global'],
        ],
      },
      gc: {type: 'synthetic', edges: ['held', 'internal']},
      global: {edges: ['owner']},
      owner: {edges: ['held']},
      held: {size: 10},
      internal: {},
    });
    // `gc` holds `held` too, but as a synthetic node it doesn't take it away from `owner`.
    expect(node('owner').retainedSize).toBe(10);
    // The way through `gc` to `held` would be shorter, but the one through `global` and `owner`
    // counts. `internal` can be reached through `gc` alone, so its distance builds on the system
    // base.
    expect([node('held').distance, node('internal').distance]).toEqual([3, baseSystemDistance + 2]);
  });
});

// The root has no edge to `global` here. It has to be found through the `global_object` edges of
// native nodes.
it('reads user roots and internals also as newer engines describe them', async () => {
  const {snapshot, index, node, classes} = await build({
    root: {edges: [['element', 1, 'gc']]},
    gc: {type: 'synthetic', edges: ['context', 'held']},
    context: {type: 'native', name: 'system / NativeContext / site', edges: [['internal', 'global_object', 'global']]},
    proxy: {type: 'native', name: 'Window / site', edges: [['shortcut', 'global_object', 'global']]},
    global: {size: 1, edges: ['proxy', 'owner']},
    owner: {size: 1, edges: ['held', ['internal', 'properties', 'part'], 'bytes']},
    held: {name: 'system / Context / scope @457', size: 10},
    part: {type: 'native', name: 'system / PropertyArray', size: 100},
    bytes: {type: 'native', name: 'system / JSArrayBufferData', size: 1000},
  });
  // The self size is 1 plus the 100 of the property array. Retained are also the 10 of `held` and
  // the 1000 of `bytes`.
  expect(node('owner')).toMatchObject({distance: 2, selfSize: 101, retainedSize: 1111, canBeQueried: true});
  expect(['root', 'global'].map(key => node(key).retainedSize)).toEqual([1112, 1112]);
  // `part` is of native type as well, but its 100 count as V8 heap, together with the 10 of `held`
  // and the 1 each of `global` and `owner`.
  expect(snapshot.getStatistics()).toMatchObject({native: {total: 1000}, v8heap: {total: 112}});
  // The class name drops the scope details that the node's own name carries.
  expect(classes()).toMatchObject({'system / Context': 1});
  // The root now contains `global` directly, although the file has no such edge.
  const contained = snapshot.createEdgesProvider(index('root')).serializeItemsRange(0, 9);
  expect(contained.items.map(edge => edge.node.name)).toEqual(['gc', 'global']);
});

it('charges a WeakMap value to its key, and drops both retainers when the key is ignored', async () => {
  // The ids in this text have to be those of the nodes: `table`, `key` and `value` are at
  // positions 2, 4 and 5, which gives 5, 9 and 11.
  const entry = ' / part of key (key @9) -> value (value @11) pair in WeakMap (table @5)';
  const {snapshot, index, node} = await build({
    ...globalWith('table', 'far'),
    table: {edges: [['internal', `1${entry}`, 'value']]},
    far: {edges: ['key']},
    key: {edges: [['internal', `2${entry}`, 'value']]},
    value: {size: 50},
  });
  const retainers = () =>
    snapshot
      .createRetainingEdgesProvider(index('value'))
      .serializeItemsRange(0, 9)
      .items.map(({node}) => [node.name, node.distance, node.ignored]);
  // The value is retained by the key and not by the table. Its distance of 4 also leads through
  // `far` and `key`, though the path through `table` would take 3 steps.
  expect([node('key').retainedSize, node('table').retainedSize, node('value').distance]).toEqual([50, 0, 4]);

  snapshot.ignoreNodeInRetainersView(index('key'));
  // Ignoring the key cuts off the table's edge as well, because the entry exists only while the
  // key lives. Just the key is marked as ignored.
  expect(retainers()).toEqual([
    ['key', baseUnreachableDistance, true],
    ['table', baseUnreachableDistance, false],
  ]);
  snapshot.unignoreAllNodesInRetainersView();
  expect(retainers()).toEqual([
    ['key', 3, false],
    ['table', 2, false],
  ]);
});

it('moves the size of internal parts to their only owner', async () => {
  const {snapshot, node} = await build(
    {
      ...globalWith('a', 'b', 'bytes', 'text'),
      a: {name: 'Array', size: 1, edges: [['internal', 'elements', 'own'], 'shared']},
      b: {size: 2, edges: ['shared']},
      own: {type: 'array', size: 10},
      shared: {type: 'hidden', size: 100, edges: ['deep']},
      deep: {type: 'hidden', size: 1000},
      bytes: {type: 'native', name: 'system / JSArrayBufferData', size: 7, id: 100},
      text: {type: 'string', size: 5},
    },
    {extraNativeBytes: 20},
  );
  // `own` has one owner and gives its 10 to `a`. `shared` has two and keeps its size, and `deep`,
  // which hangs from it, keeps its own too.
  expect(['a', 'b', 'own', 'shared', 'deep'].map(key => node(key).selfSize)).toEqual([11, 2, 0, 100, 1000]);
  // The nodes add up to 1125, and the 20 extra bytes make 1145. Native are those 20 and the 7 of
  // `bytes`. The system part is `shared` and `deep`, and the arrays count `a` with its elements.
  expect(snapshot.getStatistics()).toEqual({
    total: 1145,
    native: {total: 27, typedArrays: 7},
    v8heap: {total: 1118, code: 0, jsArrays: 11, strings: 5, system: 1100},
  });
  // 17 is the id of `text`, at position 8. The 100 of the native node `bytes` doesn't count.
  expect(snapshot.updateStaticData()).toMatchObject({totalSize: 1145, maxJSObjectId: 17});
});

/**
 * The shape depends on the property names alone, so all of them may lead to the same node.
 */
const plain = (properties: string[], id?: number): NodeDescription => ({
  name: 'Object',
  size: 1,
  id,
  edges: properties.map(name => ['property', name, 'global']),
});

describe('names and classes', () => {
  it('lists the properties of plain objects, and groups them by their most specific frequent shape', async () => {
    const many = Array.from({length: 40}, (_, i) => `property${i}`);
    const objects = [
      ['x', 'y'],
      ['x', 'y', '__proto__'],
      ['y', 'extra', 'x'],
      ['x', 'y', 'z'],
      ['x', 'y', 'z'],
      ['a,b'],
      [],
      many,
    ];
    const heap = Object.fromEntries(objects.map((properties, i) => [`o${i}`, plain(properties)]));
    const {snapshot, node, classes} = await build({...globalWith(...Object.keys(heap)), ...heap});
    // Names keep the order of the edges and leave out `__proto__`. A property whose name contains
    // a comma is quoted, so it can't be taken for two.
    expect(['o1', 'o2', 'o5', 'o6'].map(key => node(key).name)).toEqual(['{x, y}', '{y, extra, x}', '{"a,b"}', '{}']);
    expect(node('o7').name).toMatch(/^\{property0, .*, \.\.\., .*property39\}$/);
    // The first three objects share x and y, and the odd property of the third is no obstacle. The
    // two with z fit both shapes and go to the more specific one. Shapes that occur once stay
    // under `Object`.
    expect(classes()).toEqual({'{x, y}': 3, '{x, y, z}': 2, Object: 3});
    const config = {query: '{Y, e', caseSensitive: false, isRegex: false, shouldJump: false, jumpBackward: false};
    expect(snapshot.search(config, {})).toEqual([node('o2').id]);
    expect(snapshot.search({...config, caseSensitive: true}, {})).toEqual([]);
  });

  it('spreads the DOM state, attached first', async () => {
    const {node, classes} = await build({
      ...globalWith('gone', 'body'),
      gone: {type: 'native', name: '<div id=b>', size: 1, detachedness: 2, edges: ['child', 'both', 'data']},
      child: {type: 'native', name: '<p>', size: 1},
      both: {type: 'native', size: 1},
      body: {type: 'native', name: '<body class=a>', size: 1, detachedness: 1, edges: ['both']},
      data: {size: 1},
    });
    expect(node('gone')).toMatchObject({name: 'Detached <div id=b>', detachedDOMTreeNode: true, canBeQueried: true});
    // `child` gets its state from `gone`. `both` hangs from an attached and a detached node, and
    // attached wins. `data` is no native node, so it gets no prefix. Class names drop the
    // attributes.
    expect(classes()).toEqual({'Detached <div>': 1, 'Detached <p>': 1, both: 1, '<body>': 1, data: 1});
    // `data` belongs here because only the detached `gone` holds it, while `both` is also held by
    // `body`.
    expect(classes({filterName: 'objectsRetainedByDetachedDomNodes'})).toEqual({
      'Detached <div>': 1,
      'Detached <p>': 1,
      data: 1,
    });
  });

  it('filters by id range, by duplicated text and by what the console holds', async () => {
    // The second half comes first in the list, so text can only be joined correctly by the names
    // of the edges.
    const halves = (first: string, second: string): EdgeDescription[] => [
      ['internal', 'second', second],
      ['internal', 'first', first],
    ];
    const {node, classes} = await build({
      root: {
        edges: [
          ['element', 1, 'handles'],
          ['shortcut', 'global', 'global'],
        ],
      },
      handles: {type: 'synthetic', edges: [['internal', '3 / Inspector console', 'logged'], 'other']},
      global: {edges: ['joined', 'ab', 'flat']},
      logged: {size: 1},
      other: {size: 1},
      joined: {type: 'concatenated string', size: 1, edges: halves('a', 'b')},
      flat: {type: 'concatenated string', size: 1, edges: halves('a', 'empty')},
      ...Object.fromEntries(['a', 'b', 'ab'].map(text => [text, {type: 'string', size: 1}])),
      empty: {type: 'string', name: ''},
    });
    expect(node('joined').name).toBe('ab');
    // `joined` reads "ab" like the string `ab`, so both count. `flat` has an empty half and reads
    // "a", but it isn't taken for a copy of `a`.
    expect(classes({filterName: 'duplicatedStrings'})).toEqual({'(concatenated string)': 1, '(string)': 1});
    expect(classes({filterName: 'objectsRetainedByConsole'})).toEqual({logged: 1});
    // The lower bound is exclusive and the upper one inclusive.
    expect(classes({minNodeId: node('logged').id, maxNodeId: node('other').id})).toEqual({other: 1});
    expect(() => classes({filterName: 'nonsense'})).toThrow('Invalid filter name');
    expect(() => classes({allocationNodeId: 1})).toThrow('Unable to create filter');
  });
});

// The later nodes are deliberately not in the order of their ids, and `a` has changed its size, so
// matching must go by id alone.
it('compares by object id, by the place of the constructor and by the shapes of the later snapshot', async () => {
  const item = (id: number, line = 1): NodeDescription => ({name: 'Item', id, size: 10, location: [1, line, 0]});
  const withAll = (heap: Heap) => build({...globalWith(...Object.keys(heap)), ...heap});
  const base = await withAll({a: item(103), b: item(101), p: plain(['x'], 201), gone: {size: 3, id: 301}});
  // `x` occurs once in the base, too rarely for a class of its own there, but twice here. So the
  // base has to be grouped by the shapes of this snapshot, or `p` would look removed from one
  // class and added to another.
  const later = await withAll({
    p: plain(['x'], 201),
    q: plain(['x'], 203),
    c: item(107),
    a: {...item(103), size: 99},
    d: item(105),
    namesake: item(109, 2),
  });
  const diffs = later.snapshot.calculateSnapshotDiff(
    1,
    base.snapshot.aggregatesForDiff(later.snapshot.interfaceDefinitions()),
  );
  // For the first class, `c` and `d` are new and `b` is gone: 20 - 10 = 10. The new size of `a`
  // doesn't enter, as its id is in both. `namesake` has its constructor on another line and so
  // forms another class.
  expect(
    Object.fromEntries(
      Object.entries(diffs).map(([key, diff]) => [key, [diff.addedCount, diff.removedCount, diff.sizeDelta]]),
    ),
  ).toEqual({
    '1,1,0,Item': [2, 1, 10],
    '1,2,0,Item': [1, 0, 10],
    ',,,{x}': [1, 0, 1],
    ',,,gone': [0, 1, -3],
  });
  // The deleted indexes refer to nodes of the base, so the base must create this provider.
  const deleted = base.snapshot.createDeletedNodesProvider(diffs['1,1,0,Item'].deletedIndexes);
  expect(deleted.serializeItemsRange(0, 9).items.map(({id}) => id)).toEqual([101]);
  // Grouping by foreign shapes must not change the classes that the base itself shows.
  expect(base.classes()).toEqual({Item: 2, Object: 1, gone: 1});
});

describe('providers', () => {
  it('give windows of the full order, in whichever sequence they are asked', async () => {
    // As 37 and 50 have no common divisor, each size from 1 to 50 occurs six times. The ties make
    // the second sort key matter.
    const heap = Object.fromEntries(
      Array.from({length: 300}, (_, i) => [`n${i}`, {name: 'Item', size: 1 + ((i * 37) % 50)}]),
    );
    const {snapshot, node} = await build({...globalWith(...Object.keys(heap)), ...heap});
    const provider = snapshot.createNodesProviderForClass(',,,Item', {});
    for (const ascending of [true, false]) {
      const expected = Object.keys(heap)
        .map(node)
        .sort((a, b) => (a.selfSize - b.selfSize) * (ascending ? 1 : -1) || b.id - a.id);
      provider.sortAndRewind(comparatorConfig('selfSize', ascending, 'id', false));
      // Asks for a position before any window of this order has been read.
      expect(provider.nodePosition(expected[123].id)).toBe(123);
      // The windows jump back and forth and overlap. The one that ends at 400 must give just the
      // last 20 items.
      for (const [begin, end] of [
        [100, 150],
        [0, 20],
        [280, 400],
        [20, 120],
        [200, 290],
        [0, 300],
      ]) {
        expect(provider.serializeItemsRange(begin, end).items).toEqual(expected.slice(begin, end));
      }
    }
    // The ids here are all odd, so 2 belongs to no node.
    expect(provider.nodePosition(2)).toBe(-1);
    expect(() => provider.serializeItemsRange(5, 3)).toThrow('Start position > end position: 5 > 3');
  });

  it('sort edges by name, with elements behind names and the prototype last', async () => {
    const edges: EdgeDescription[] = [
      ['property', '__proto__', 'x'],
      ['element', 5, 'x'],
      ['property', 'b', 'x'],
      ['shortcut', '12abc', 'x'],
      ['property', 'a', 'x'],
    ];
    const {snapshot, index} = await build({...globalWith(...edges), x: {}});
    const provider = snapshot.createEdgesProvider(index('global'));
    const names = (ascending: boolean) => {
      provider.sortAndRewind(comparatorConfig('!edgeName', ascending, 'id', true));
      return provider.serializeItemsRange(0, 9).items.map(({name}) => name);
    };
    // The shortcut "12abc" is shown as the element 12. It comes before 5, as in text order.
    // `__proto__` stays last in both directions, so reversing the whole list would not do.
    expect(names(true)).toEqual(['a', 'b', '12', '5', '__proto__']);
    expect(names(false)).toEqual(['5', '12', 'b', 'a', '__proto__']);
    // The only retainer of `global` is the root, and that edge isn't listed.
    expect(snapshot.createRetainingEdgesProvider(index('global')).isEmpty()).toBe(true);
  });
});

it('tells which functions allocated what is alive, and through which callers', async () => {
  // A trace node is written as id, function index, count, size and list of children. Here `make`
  // is reached through `helper` on two paths, from `left` at trace node 4 and from `right` at 7.
  const {snapshot, index, classes} = await build(
    {...globalWith('x', 'y'), x: {size: 10, traceNodeId: 4, id: 7}, y: {size: 20, traceNodeId: 7, id: 13}},
    {
      functions: ['(root)', 'left', 'right', 'helper', 'make'],
      traceTree: [
        1,
        0,
        0,
        0,
        [2, 1, 0, 0, [3, 3, 0, 0, [4, 4, 2, 20, []]], 5, 2, 0, 0, [6, 3, 0, 0, [7, 4, 3, 60, []]]],
      ],
      samples: [1000, 5, 2000, 9, 3000, 12],
    },
  );
  const [top, ...others] = snapshot.allocationTracesTops();
  // The totals add both paths: 2 + 3 objects and 20 + 60 bytes. Alive are `x` and `y` with 10 +
  // 20. The other functions allocated nothing themselves and are not listed.
  expect([top, others]).toMatchObject([{name: 'make', count: 5, size: 80, liveCount: 2, liveSize: 30}, []]);
  const callers = snapshot.allocationNodeCallers(top.id);
  // `helper` is the single caller on both paths and is merged into one entry. The paths part
  // behind it.
  expect(callers).toMatchObject({
    nodesWithSingleCaller: [{name: 'helper', size: 80}],
    branchingCallers: [
      {name: 'left', liveSize: 10},
      {name: 'right', liveSize: 20},
    ],
  });
  // The filter takes the id of a caller found above. Of the living nodes only `y` was allocated by
  // way of `right`.
  expect(classes({allocationNodeId: callers.branchingCallers[1].id})).toEqual({y: 1});
  expect(snapshot.allocationStack(index('global'))).toBeNull();
  // A sample holds the last id given out by its time. `x` has id 7, between 5 and 9, and falls
  // into the second interval. `y` has 13, behind the last sample, and is counted nowhere.
  expect(snapshot.getSamples()?.sizes).toEqual([0, 10, 0]);
});

it('answers every request, and serves on after a failure', async () => {
  const messages: Array<WorkerReply | WorkerEvent> = [];
  const dispatcher = new HeapSnapshotWorkerDispatcher(message => messages.push(message));
  let callId = 0;
  const ask = async (command: Omit<WorkerCommand, 'callId'>, ...ports: MessagePort[]) => {
    await dispatcher.dispatchMessage({data: {callId: ++callId, ...command}, ports});
    // Events carry no `callId` and are passed over. The counter is read again after the wait, so
    // requests must not overlap here.
    return messages.find(message => 'callId' in message && message.callId === callId);
  };
  const {port1, port2} = new MessageChannel();
  await ask({disposition: 'createLoader', objectId: 1});
  expect(await ask({disposition: 'method', objectId: 9, methodName: 'write'})).toMatchObject({
    callId: 2,
    error: 'Error: No object with id 9',
    errorMethodName: 'write',
  });
  // The id is text this time and must still find the loader stored under the number 1.
  await ask({disposition: 'method', objectId: '1', methodName: 'write', methodArguments: [snapshotText(globalWith())]});
  // `close` returns nothing, so the factory registers no object and answers false.
  expect(await ask({disposition: 'factory', objectId: 1, methodName: 'close', newObjectId: 5})).toEqual({
    callId: 4,
    result: false,
  });
  await ask({disposition: 'setupForSecondaryInit', objectId: 2}, port2);
  // The port is appended to the arguments and so becomes the `secondWorker` of `buildSnapshot`.
  await ask({disposition: 'factory', objectId: 1, methodName: 'buildSnapshot', newObjectId: 3}, port1);
  // The reply comes behind the last progress event, as it is posted once the snapshot is complete.
  expect(messages.slice(-2)).toEqual([
    {eventName: 'ProgressUpdate', data: '{"string":"Finished processing.","values":{}}'},
    {callId: 6, result: true},
  ]);
  expect(await ask({disposition: 'getter', objectId: 3, methodName: 'nodeCount'})).toEqual({callId: 7, result: 2});
});
