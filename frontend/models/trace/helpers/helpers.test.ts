/*
 * Checks the trace helpers against small hand-made events whose times can be followed by eye.
 * Outside the samples block the helpers are called directly. That block parses a whole trace
 * instead and reads the main thread's entries, so it covers the path from a recorded profile to
 * the finished calls. The constants at the top are shared by several tests, so a changed time
 * there moves expected numbers in more than one place; a test that needs a variant spreads a copy.
 */
import {describe, expect, test} from 'vitest';
import {type Configuration, defaults} from '#models/trace/types/Configuration.ts';
import {type Event, isProfileCall, type ProfileChunk} from '#models/trace/types/Events.ts';
import {complete, instant, MAIN_TID, PID, pageStart, parseTrace, samples} from '#testing/traces.ts';
import {parseCacheControl} from './Network.ts';
import {SamplesIntegrator} from './SamplesIntegrator.ts';
import {SyntheticEventsManager} from './SyntheticEvents.ts';
import {expandWindowByPercentOrToOneMillisecond, traceWindowFromMicroSeconds as windowOf} from './Timing.ts';
import {forEachEvent, getZeroIndexedStackTraceForEvent, makeProfileCall, sortTraceEventsInPlace} from './Trace.ts';
import {canBuildTreesFromEvents, treify, walkEntireTree} from './TreeHelpers.ts';

/**
 * A runs 0-100 and encloses B (10-20) and C (20-30), which touch but don't overlap. D runs 90-110,
 * so it starts inside A and outlasts it by 10.
 */
const [A, B, C, D] = [complete('A', 0, 100), complete('B', 10, 10), complete('C', 20, 10), complete('D', 90, 20)];
const frame = {functionName: 'f', scriptId: '1', url: 'a.js', lineNumber: 3, columnNumber: 5};

test('entries nest, and one that outlasts its parent is left out', () => {
  const {tree, entryToNode} = treify([A, B, C, D]);
  // A keeps 80 of its 100 because each child takes 10. C is a sibling of B, since an entry is
  // closed when the next one starts exactly at its end.
  expect(entryToNode.get(A)).toMatchObject({
    id: 0,
    selfTime: 80,
    children: [
      {entry: B, id: 1, depth: 1},
      {entry: C, id: 2},
    ],
  });
  // `maxDepth` counts levels, so a root with children gives 2. D ends at 110, past A's end at 100,
  // and gets no node.
  expect([tree.maxDepth, entryToNode.has(D)]).toEqual([2, false]);
  // The check has to agree with `treify`: D ends at 110 while A's end at 100 is still open.
  expect(
    [
      [A, B, C],
      [A, B, D],
    ].map(canBuildTreesFromEvents),
  ).toEqual([true, false]);
  // An entry that is filtered out can't become a parent, so without A the entry B turns into a
  // root.
  expect([...treify([A, B, C], {filter: new Set('B')}).tree.roots]).toMatchObject([{entry: B}]);
});

test('walks report starts and ends properly nested, within their window', () => {
  const log: string[] = [];
  // All three callbacks write to one log, so the order between starts, ends and instants is
  // checked too.
  const [onStartEvent, onEndEvent, onInstantEvent] = ['+', '-', '!'].map(
    sign => (event: Event) => log.push(sign + event.name),
  );
  const events = [A, B, C, instant('I', 30), complete('E', 200, 5)];
  forEachEvent(events, {onStartEvent, onEndEvent, onInstantEvent, startTime: 21, endTime: 150});
  // `splice(0)` empties the log while reading it, so the second walk starts from nothing.
  expect(log.splice(0).join(' ')).toBe('+A +C -C !I -A');
  const {tree, entryToNode} = treify(events);
  walkEntireTree(entryToNode, tree, onStartEvent, onEndEvent, windowOf(21, 300), 6);
  expect(log.join(' ')).toBe('+A +C -C -A');
});

test('at one time, what is longer comes first, and a call before an event', () => {
  // The duration of 20 replaces the 0 from `makeProfileCall`, so the call ties with B and only the
  // comparator's last rule can separate them. It is passed last, so a stable sort alone would not
  // put it first.
  const call = {...makeProfileCall({id: 1, callFrame: frame}, '1', 0, 5, 1, 1), dur: 20};
  expect(sortTraceEventsInPlace([complete('A', 5, 10), complete('B', 5, 20), call]).map(({name}) => name)).toEqual([
    'ProfileCall',
    'B',
    'A',
  ]);
});

test.each([
  ['an event with a stack', instant('TimerInstall', 1, {data: {stackTrace: [{...frame, scriptId: 1}]}}), 2],
  ['a layout', complete('Layout', 1, 1, {beginData: {stackTrace: [frame]}}), 2],
  ['a function call', complete('FunctionCall', 1, 1, {data: frame}), 2],
  ['a function call without a script', complete('FunctionCall', 1, 1, {data: {...frame, scriptId: undefined}}), null],
  ['a sampled call', makeProfileCall({id: 1, callFrame: frame}, '1', 0, 5, 1, 1), 3],
])('the stack of %s counts from 0', (_, event, line) => {
  expect(getZeroIndexedStackTraceForEvent(event)).toEqual(
    line && [{...frame, lineNumber: line, columnNumber: line + 2}],
  );
});

// Each row is a window and its expansion by 10 percent on each side, within 0 to 50,000. The first
// grows by 1000 both ways. The empty one at 5000 becomes 1000 wide around its middle, and the two
// near the limits get their 1000 without crossing them.
test.each([
  [
    [10_000, 20_000],
    [9000, 21_000],
  ],
  [
    [5000, 5000],
    [4500, 5500],
  ],
  [
    [10, 20],
    [0, 1000],
  ],
  [
    [49_990, 50_000],
    [49_000, 50_000],
  ],
])('the window %j expands to %j', ([min, max], [newMin, newMax]) => {
  expect(expandWindowByPercentOrToOneMillisecond(windowOf(min, max), windowOf(0, 50_000), 10)).toEqual(
    windowOf(newMin, newMax),
  );
});

test('Cache-Control is read in any case and spacing', () => {
  // The quoted 60 becomes a number and a directive without a value becomes true, while `x` is no
  // number and leaves no value for `s-maxage`.
  expect(parseCacheControl('Public , max-age="60",no-cache, s-maxage=x')).toEqual({
    public: true,
    'max-age': 60,
    'no-cache': true,
  });
});

test('synthetic events are found by the index of their source, the latest one first', () => {
  const manager = SyntheticEventsManager.createAndActivate([A, B]);
  // `first` and `second` share the source B, which has index 1. C isn't in the manager's list, so
  // the source of `stray` can't be found.
  const [first, second, stray] = [B, B, C].map(rawSourceEvent => ({...rawSourceEvent, rawSourceEvent}));
  SyntheticEventsManager.registerSyntheticEvent(first);
  // The static call lets an unknown source pass; the same event throws when it is registered on
  // the instance below.
  SyntheticEventsManager.registerSyntheticEvent(stray);
  manager.registerSyntheticEvent(second);
  expect(manager.syntheticEventForRawEventIndex(1)).toBe(second);
  expect(() => manager.registerSyntheticEvent(stray)).toThrow('paired to an unknown raw event');
  // A is in the raw list at index 0, but no synthetic event was registered for it, and that counts
  // as unknown too.
  expect(() => manager.syntheticEventForRawEventIndex(0)).toThrow('unknown raw event index: 0');
});

describe('samples become calls', () => {
  const script = complete('FunctionCall', 100, 100);
  // A row holds the rest of a title, the events, the samples and the expected calls. A sample is a
  // time, a stack from the outermost function inwards and, where needed, an id that an event can
  // name. In the first row `c` replaces `b` at 130, so `b` runs 110-130, while `a` is in every
  // sample and lasts until the event ends at 200. Several titles continue the one before, so the
  // order of the rows matters to a reader.
  const cases: Array<[string, Event[], Parameters<typeof samples>[0], string]> = [
    [
      'until the stack changes or the event ends',
      [script],
      [
        [110, 'a b'],
        [120, 'a b'],
        [130, 'a c'],
      ],
      'a 110-200, b 110-130, c 130-200',
    ],
    [
      'which the garbage collector does not end',
      [script],
      [
        [110, 'a'],
        [120, '(garbage collector)'],
        [130, 'a'],
        [140, '(idle)'],
      ],
      'a 110-140',
    ],
    [
      'outside any event, until the next task',
      [complete('RunTask', 100, 10)],
      [
        [50, 'a'],
        [60, 'a'],
      ],
      'a 50-100',
    ],
    [
      'without any event',
      [],
      [
        [50, 'a b'],
        [60, 'a'],
        [70, 'a'],
      ],
      'a 50-70, b 50-60',
    ],
    [
      'which a nested event cannot end',
      [script, complete('FunctionCall', 120, 30)],
      [
        [110, 'a'],
        [125, 'a b'],
        [130, '(program)'],
        [160, 'c'],
      ],
      'a 110-160, b 125-150, c 160-200',
    ],
    [
      'or, without a sample of their end, until the event that they are no part of',
      [script, complete('v8.callFunction', 120, 40), complete('v8.callFunction', 130, 20)],
      [
        [110, 'a b c'],
        [140, 'a d e f g'],
        [170, 'a'],
      ],
      'a 110-200, b 110-120, c 110-120, d 140-150, e 140-150, f 140-150, g 140-150',
    ],
    [
      'but not inside a layout',
      [script, complete('Layout', 120, 30)],
      [
        [110, 'a'],
        [130, 'b'],
      ],
      'a 110-200',
    ],
    [
      "from the start of the engine's own work",
      [script, complete('V8.StackGuard', 120, 30), complete('V8.CompileCode', 130, 15)],
      [
        [110, 'a b'],
        [140, 'a c d'],
        [147, 'a c d'],
        [160, 'a c'],
      ],
      'a 110-200, b 110-120, c 120-200, d 120-160',
    ],
    [
      'from the start of an event that names its sample',
      [script, complete('Layout', 120, 30, {beginData: {sampleTraceId: 7}})],
      [
        [125, 'a b', 7],
        [160, 'a'],
      ],
      'a 120-200, b 120-160',
    ],
    [
      'which unreadable stacks do not end',
      [script, complete('Layout', 125, 3)],
      [
        [110, 'a b'],
        [120, '(program)'],
        [130, '(program)'],
        [140, '(garbage collector)'],
        [150, 'a c'],
      ],
      'a 110-200, b 110-150, c 150-200',
    ],
    [
      'nor does one in a microtask',
      [complete('RunMicrotasks', 100, 100)],
      [
        [110, 'a'],
        [120, '(program)'],
        [130, 'a'],
      ],
      'a 110-200',
    ],
    [
      'but the time between microtasks does',
      [complete('RunMicrotasks', 100, 100)],
      [
        [110, 'a'],
        [120, '(program)'],
        [130, 'a'],
        [140, '(program)'],
        [150, 'a'],
      ],
      'a 110-120, a 130-140, a 150-200',
    ],
    [
      'and so does the time between two events',
      [complete('FunctionCall', 100, 40), complete('FunctionCall', 160, 40)],
      [
        [110, 'a'],
        [150, '(program)'],
        [170, 'a'],
      ],
      'a 110-140, a 170-200',
    ],
    [
      'nor does one of a recursion that lacks the callers',
      [script],
      [
        [110, 'a f f'],
        [120, 'f'],
        [130, 'a f f'],
      ],
      'a 110-200, f 110-200, f 110-200',
    ],
    [
      'and one so deep that it lacks some of them ends only what it tells of',
      [script],
      [
        [110, 'a b c d'],
        [120, 'b c e'],
        [130, 'a b'],
      ],
      'a 110-200, b 110-200, c 110-130, d 110-120, e 120-130',
    ],
    [
      'and one so deep that it lacks them all leaves the function that the event runs',
      [script],
      [
        [110, 'a b'],
        [120, 'f '.repeat(250).trim()],
        [130, 'a'],
      ],
      `a 110-200, b 110-120${', f 120-130'.repeat(250)}`,
    ],
    [
      'after a mark in code that no event runs',
      [complete('RunTask', 100, 100), instant('mark', 105, {data: {sampleTraceId: 7}})],
      [
        [106, 'a mark', 7],
        [120, 'a b'],
        [130, 'a b'],
        [150, '(program)'],
        [151, '(program)'],
      ],
      'a 105-150, mark 105-120, b 120-150',
    ],
    [
      'in the order of time',
      [script],
      [
        [110, 'a'],
        [130, 'c'],
        [120, 'b'],
      ],
      'a 110-120, b 120-130, c 130-200',
    ],
  ];
  const threadOf = async (events: Event[], list: Parameters<typeof samples>[0], config?: Configuration) =>
    (await parseTrace([pageStart(), events, samples(list)], {}, config)).Renderer.processes
      .get(PID)!
      .threads.get(MAIN_TID)!;

  test.each(cases)('%s', async (_, events, list, expected) => {
    const {entries} = await threadOf(events, list);
    // Entries come in trace order, so the string also fixes that a caller is listed before what it
    // calls.
    expect(
      entries
        .filter(isProfileCall)
        .map(({callFrame, ts, dur}) => `${callFrame.functionName} ${ts}-${ts + dur}`)
        .join(', '),
    ).toBe(expected);
  });

  test('and those of unnamed functions on one line are told apart', async () => {
    const profile = samples([
      [110, 'a b'],
      [130, 'a c'],
    ]);
    for (const {callFrame} of (profile[1] as ProfileChunk).args.data.cpuProfile!.nodes!) {
      // The old line moves to the column, which is then all that tells these functions apart. The
      // new values are read before any is assigned, so `callFrame.lineNumber` is still the old one
      // here. The change must come before parsing.
      Object.assign(callFrame, {functionName: '', lineNumber: 0, columnNumber: callFrame.lineNumber});
    }
    const {Renderer} = await parseTrace([pageStart(), script, profile]);
    const {entries} = Renderer.processes.get(PID)!.threads.get(MAIN_TID)!;
    // `a` lasts 110-200, `b` 110-130 until `c` replaces it, and `c` 130-200.
    expect(entries.filter(isProfileCall).map(({callFrame, dur}) => [callFrame.columnNumber, dur])).toEqual([
      [0, 90],
      [1, 20],
      [2, 70],
    ]);
  });

  test('and in debug mode events too', async () => {
    const {entries} = await threadOf([script], [[110, 'a b']], {...defaults(), debugMode: true});
    // A sampled call yields a stack of one frame, so two frames show that the last entry is
    // another kind of event, with the innermost function first.
    expect(getZeroIndexedStackTraceForEvent(entries.at(-1)!)?.map(({functionName}) => functionName)).toEqual([
      'b',
      'a',
    ]);
  });
});

test.each([
  [{}, 'main'],
  [{includeRuntimeCallStats: true}, 'main ParseA Compile'],
  [{showAllEvents: true}, 'main ParseA ParseB Other Compile Recompile'],
])("the engine's frames with %j", (config, expected) => {
  // Index 0 is falsy, so only `main` gets the URL of a script.
  const stack = 'main ParseA ParseB Other Compile Recompile'
    .split(' ')
    .map((functionName, index) => ({callFrame: {...frame, functionName, url: index ? 'native V8Runtime' : 'a.js'}}));
  // The array is edited in place, which is why `stack` itself is compared afterwards. With call
  // stats on, ParseB gives way to ParseA and Recompile to Compile, and Other is dropped.
  SamplesIntegrator.filterStackFrames(stack, {...defaults(), ...config});
  expect(stack.map(({callFrame}) => callFrame.functionName).join(' ')).toBe(expected);
});
