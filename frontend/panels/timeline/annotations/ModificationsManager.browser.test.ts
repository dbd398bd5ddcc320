/*
 * Checks that hidden entries and annotations survive saving and loading a trace. The tests parse a
 * small made-up trace, change it through its modifications, write it to a file and parse that file
 * again. Some of them edit the saved keys in between, to imitate older or damaged files. The
 * helpers turn entries into names, so that results from two separately parsed traces can be
 * compared.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {registerExperiments} from '#entrypoints/main/experiments.ts';
import {type Event, isProfileCall} from '#models/trace/types/Events.ts';
import type {TraceFile} from '#models/trace/types/File.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {complete, instant, measure, pageStart, request, samples} from '#testing/traces.ts';
import {fileForTrace} from '../files/saveTrace.ts';
import {type LoadedTrace, parseTrace} from '../LoadedTrace.ts';
import type {FilterAction} from './EntriesFilter.ts';

/**
 * The samples form one nested stack, main, walk, visit, walk, leaf, inside FunctionCall. The
 * function walk occurs twice, so that repeating descendants can be tested.
 */
const EVENTS = [
  // Not saved in a plain file, so the positions of all later events change.
  instant('ScriptCatchup', 1, {data: {}}, {cat: 'disabled-by-default-some.v8-source-rundown-sources'}),
  pageStart(),
  complete('RunTask', 100, 1000),
  complete('FunctionCall', 110, 980, {data: {}}),
  samples([
    [200, 'main walk'],
    [300, 'main walk visit walk'],
    [400, 'main walk visit walk leaf'],
    [900, 'main'],
  ]),
  measure('checkout', 150, 500),
  request('https://shop.example/stock', 2000, 600),
].flat();

const nameOf = (event: Event): string => (isProfileCall(event) ? event.callFrame.functionName : event.name);
const parse = (file: TraceFile = {traceEvents: EVENTS, metadata: {}}) => parseTrace(file, {isFresh: false});
/**
 * Takes the first entry of that name, so "walk" means the outer of the two calls.
 */
const entry = ({parsedTrace}: LoadedTrace, name: string): Event =>
  parsedTrace.Renderer.allTraceEntries.find(event => nameOf(event) === name)!;

function apply(trace: LoadedTrace, type: FilterAction, name: string): void {
  trace.modifications.getEntriesFilter().applyFilterAction({type, entry: entry(trace, name)});
}

function filterOf({modifications}: LoadedTrace): {hidden: string; arrows: string} {
  const filter = modifications.getEntriesFilter();
  // Sets keep the order of insertion, so the expected strings also check in which order entries
  // were hidden.
  const names = (entries: Iterable<Event>) => Array.from(entries, nameOf).join(' ');
  return {hidden: names(filter.invisibleEntries()), arrows: names(filter.expandableEntries())};
}

function saved({rawEvents, metadata, modifications}: LoadedTrace): TraceFile {
  // Bound because it is handed over as a bare function and would lose its `this`.
  const serializeModifications = modifications.serialize.bind(modifications);
  const {pieces} = fileForTrace(rawEvents, metadata, {isEnhanced: false, serializeModifications});
  return JSON.parse([...pieces].join(''));
}

function annotationsOf({modifications}: LoadedTrace): string[] {
  return modifications.getAnnotations().map(annotation => {
    if (annotation.type === 'ENTRIES_LINK') {
      return `${nameOf(annotation.entryFrom)} → ${nameOf(annotation.entryTo!)}`;
    }
    return `${annotation.type === 'TIME_RANGE' ? annotation.bounds.range : nameOf(annotation.entry)}: ${annotation.label}`;
  });
}

/**
 * Covers entries with different kinds of keys: a raw event, a sampled call, and the synthetic
 * measure and request at the ends of the link. The time range has bounds and no entry.
 */
async function annotatedTrace(): Promise<LoadedTrace> {
  const trace = await parse();
  const {modifications, parsedTrace} = trace;
  const [entryFrom, entryTo] = [parsedTrace.UserTimings.performanceMeasures[0], parsedTrace.NetworkRequests.byTime[0]];
  modifications.createAnnotation({type: 'ENTRY_LABEL', entry: entry(trace, 'RunTask'), label: 'raw'});
  modifications.createAnnotation({type: 'ENTRY_LABEL', entry: entry(trace, 'visit'), label: 'sampled'});
  modifications.createAnnotation({type: 'TIME_RANGE', bounds: {min: 200, max: 300, range: 100}, label: 'range'});
  modifications.createAnnotation({type: 'ENTRIES_LINK', state: 'connected', entryFrom, entryTo});
  apply(trace, 'COLLAPSE_FUNCTION', 'visit');
  return trace;
}

registerExperiments();
beforeEach(() => {
  setUpPage({'annotations-hidden': false});
  createBindings();
});
// Brings console.warn back after the test that silences it.
afterEach(() => vi.restoreAllMocks());

// Each row holds the actions, the hidden names and the names with arrows. In the third, collapsing
// visit hides the inner walk and leaf, then collapsing main adds the outer walk and visit, and its
// arrow replaces the one on visit. In the last, resetting visit shows leaf again and removes the
// arrow on the inner walk, but main stays hidden because it lies outside visit.
test.each<[Array<[FilterAction, string]>, string, string]>([
  [[['MERGE_FUNCTION', 'visit']], 'visit', 'walk'],
  [[['COLLAPSE_REPEATING_DESCENDANTS', 'walk']], 'walk', 'walk'],
  [
    [
      ['COLLAPSE_FUNCTION', 'visit'],
      ['COLLAPSE_FUNCTION', 'main'],
    ],
    'walk leaf walk visit',
    'main',
  ],
  [
    [
      ['MERGE_FUNCTION', 'main'],
      ['MERGE_FUNCTION', 'leaf'],
      ['RESET_CHILDREN', 'visit'],
    ],
    'main',
    'FunctionCall',
  ],
])('%j hides "%s" behind an arrow on "%s"', async (actions, hidden, arrows) => {
  const trace = await parse();
  for (const [type, name] of actions) {
    apply(trace, type, name);
  }
  expect(filterOf(trace)).toEqual({hidden, arrows});
});

test('annotations and hidden entries name the same entries in a file that leaves events out', async () => {
  const trace = await annotatedTrace();
  const file = saved(trace);
  // One event is left out, so the later ones stand one place earlier in the file than in memory.
  // The keys have to follow the file.
  expect(file.traceEvents).toHaveLength(EVENTS.length - 1);
  const loaded = await parse(file);
  expect(annotationsOf(loaded)).toEqual([
    'RunTask: raw',
    'visit: sampled',
    '100: range',
    'checkout → SyntheticNetworkRequest',
  ]);
  expect(filterOf(loaded)).toEqual({hidden: 'walk leaf', arrows: 'visit'});
});

test('of two calls that began with events, each keeps its own label', async () => {
  // The id ties the event to the sample that carries the same number as its third item.
  const layout = (ts: number, sampleTraceId: number) => complete('Layout', ts, 10, {beginData: {sampleTraceId}});
  const traceEvents = [
    pageStart(),
    complete('FunctionCall', 100, 100, {data: {}}),
    layout(120, 1),
    complete('FunctionCall', 300, 100, {data: {}}),
    layout(320, 2),
    samples([
      [125, 'measure', 1],
      [325, 'measure', 2],
      [350, 'measure'],
    ]),
  ].flat();
  const trace = await parse({traceEvents, metadata: {}});
  for (const call of trace.parsedTrace.Renderer.allTraceEntries.filter(isProfileCall)) {
    trace.modifications.createAnnotation({type: 'ENTRY_LABEL', entry: call, label: `at ${call.ts}`});
  }
  const file = saved(trace);
  // The calls start at 120 and 320, with the Layout events, and not at 125 and 325, when their
  // samples were taken.
  const expected = [120, 320].map(ts => ({entry: {ts}, label: `at ${ts}`}));
  expect((await parse(file)).modifications.getAnnotations()).toMatchObject(expected);

  // Earlier versions could have the second call in two parts, and the label on the part that began with the last sample.
  const [, label] = file.metadata.modifications!.annotations.entryLabels;
  // Turns the sample index -2 into 2, the sample taken at 350. No call has that key, so the call
  // is looked up by time, and 350 lies within the one that starts at 320.
  label.entry = label.entry.replace('--2-', '-2-');
  expect((await parse(file)).modifications.getAnnotations()).toMatchObject(expected);

  // They also gave both calls the key of the first.
  label.entry = label.entry.replace('-2-', '--1-');
  // Both labels now name the first call. They are joined into one overlay, so neither text is
  // lost.
  expect((await parse(file)).modifications.getOverlays()).toMatchObject([{entry: {ts: 120}, label: 'at 120, at 320'}]);
});

test('a damaged item of a file costs that item alone', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const file = saved(await annotatedTrace());
  const {annotations, entriesModifications} = file.metadata.modifications!;
  // No event has this position, so the lookup of the key throws.
  annotations.entryLabels[0].entry = 'r-999';
  // The range started at 200, so it would now end before it begins.
  annotations.labelledTimeRanges[0].bounds.max = 0;
  // This replaces the key of the inner walk, so leaf is the only hidden entry that can still be
  // found.
  entriesModifications.hiddenEntries[0] = 'p-1-1-1-1';
  const loaded = await parse(file);
  expect(annotationsOf(loaded)).toEqual(['visit: sampled', 'checkout → SyntheticNetworkRequest']);
  expect(filterOf(loaded).hidden).toBe('leaf');
});
