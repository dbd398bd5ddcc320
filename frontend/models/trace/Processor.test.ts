/*
 * Covers the order of handlers, the states of a processor, the turns that parallel parses take,
 * the names and data of stored traces, and the choice of insight sets. Most tests parse small
 * made-up traces through `Model`, while handlers that do nothing serve where only order or failure
 * matters.
 */
import {expect, test, vi} from 'vitest';
import {complete, instant, navigationStart, pageStart, parseTrace, request} from '#testing/traces.ts';
import type {Handler} from './handlers/Handler.ts';
import {ModelHandlers} from './handlers/ModelHandlers.ts';
import {computeInsightSets} from './insights/InsightSets.ts';
import type {InsightModel} from './insights/Types.ts';
import {Model, type ModelUpdateEvent} from './ModelImpl.ts';
import {sortHandlers, TraceProcessor} from './Processor.ts';
import {NO_NAVIGATION} from './types/Events.ts';

/**
 * A handler that does nothing. `more` can replace its methods or add others such as `finalize`.
 */
const handler = (deps: string[] = [], more: Partial<Handler> = {}): Handler => ({
  reset() {},
  handleEvent() {},
  data: () => null,
  deps: () => deps,
  ...more,
});

/**
 * Progress is rounded because the shares are rarely even: 50,000 of 100,001 events give 0.099999,
 * which becomes 0.1.
 */
function updatesOf(model: EventTarget): unknown[] {
  const updates: unknown[] = [];
  model.addEventListener('modelupdate', event => {
    const {data} = (event as ModelUpdateEvent).data;
    updates.push(data === 'done' ? data : Number(data.percent.toFixed(3)));
  });
  return updates;
}

test('handlers run after what they depend on; cycles and missing dependencies are refused', () => {
  // `C` moves ahead of `A`, which needs it. Sorting passes over `Meta`, which isn't in the set; it
  // is the constructor that refuses missing dependencies.
  expect([...sortHandlers({A: handler(['C']), B: handler(), C: handler(['Meta'])}).keys()]).toEqual(['C', 'A', 'B']);
  expect(() => sortHandlers({A: handler(['B']), B: handler(['A'])})).toThrow(
    'Found dependency cycle in trace event handlers: A->B->A',
  );
  expect(() => new TraceProcessor({Scripts: ModelHandlers.Scripts})).toThrow(
    'Required handler NetworkRequests not provided.',
  );
});

test('a long parse reports its progress, and the next one needs a reset', async () => {
  const model = Model.createWithSubsetOfHandlers({Screenshots: ModelHandlers.Screenshots});
  const updates = updatesOf(model);
  // One event more than two full slices, so there are two pauses between slices. The promise isn't
  // awaited yet, as the reset below has to come during the parse.
  const parse = model.parse(Array.from({length: 100_001}, (_, index) => instant('Tick', index + 1)));
  expect(() => model.resetProcessor()).toThrow("Trace processor can't reset while parsing.");
  await parse;
  // The first two values come from the pauses, the next two from the handlers `Meta` and
  // `Screenshots`, and 1 follows the copying of their data.
  expect(updates).toEqual([0.1, 0.2, 0.2, 0.5, 1, 'done']);
  expect(Object.keys(model.parsedTrace()!)).toEqual(['Meta', 'Screenshots']);
  await expect(model.parse([])).rejects.toThrow("can't start parsing when not idle. Current state: FINISHED_PARSING");
  // The refused parse stored nothing but still sent its "done", the seventh update.
  expect([model.size(), updates.length]).toEqual([1, 7]);
});

test('a handler that throws fails the parse, and nothing is stored', async () => {
  const model = new Model({Broken: handler([], {finalize: () => Promise.reject(new Error('broken'))})});
  const updates = updatesOf(model);
  await expect(model.parse([])).rejects.toThrow('broken');
  expect([model.parsedTrace(), updates.at(-1)]).toEqual([null, 'done']);
  // A failed parse must not hold up later ones.
  await expect(parseTrace(pageStart())).resolves.toBeTruthy();
});

test('stored traces keep their data and their names when more are parsed', async () => {
  const model = Model.createWithAllHandlers();
  for (const url of ['https://www.a.example/', 'about:blank', 'https://a.example/next']) {
    await model.parse([...pageStart(1, url), ...request('https://cdn.example/x.js', 10, 10)]);
    model.resetProcessor();
  }
  expect(model.getRecordingsAvailable()).toEqual(['a.example (1)', 'Trace 2', 'a.example (2)']);
  // The first trace is read after two more parses have reset and refilled the same handlers, so it
  // must have containers of its own.
  const {NetworkRequests, Renderer} = model.parsedTrace(0)!;
  expect(Renderer.entityMappings.entityByEvent.get(NetworkRequests.byTime[0])?.name).toBe('cdn.example');
  expect(model.syntheticTraceEventsManager(0)?.syntheticEventForRawEventIndex(2)).toBe(NetworkRequests.byTime[0]);
  model.deleteTraceByIndex(0);
  // Two traces are left, so -2 is the first of them and 2 is past the end.
  expect([model.parsedTrace(-2)?.Meta.mainFrameURL, model.parsedTrace(2)]).toEqual(['about:blank', null]);
});

test('two models that parse at the same time get their own traces', async () => {
  const models = [Model.createWithAllHandlers(), Model.createWithAllHandlers()];
  // Both parses are started before either can finish, so the second has to wait for its turn with
  // the shared handlers.
  const parses = models.map((model, index) =>
    model.parse([...pageStart(1, `https://${index}.example/`), ...request(`https://${index}.example/x`, 10, 10)]),
  );
  // Creating and resetting a third processor during a parse must not disturb the handlers in use.
  models[0].addEventListener('modelupdate', () => Model.createWithAllHandlers().resetProcessor());
  await Promise.all(parses);
  for (const [index, model] of models.entries()) {
    expect(model.parsedTrace()?.Meta.mainFrameURL).toBe(`https://${index}.example/`);
    expect(model.syntheticTraceEventsManager()?.syntheticEventForRawEventIndex(2).args?.data?.url).toBe(
      `https://${index}.example/x`,
    );
  }
});

// Times are in microseconds. With a trace that starts at 1, a navigation at 50,001 comes exactly
// 50 ms later, and the time before it gets no set of its own. At 50,002 it does.
test.each([
  ['no navigation', [], [NO_NAVIGATION]],
  ['50 ms before the first', [navigationStart('a', 50_001), navigationStart('b', 90_000)], ['a', 'b']],
  ['more than 50 ms before the first', [navigationStart('a', 50_002)], [NO_NAVIGATION, 'a']],
  ['an invalid URL', [navigationStart('a', 2), navigationStart('b', 9, 'not a URL')], ['a']],
])('insight sets with %s', async (_, navigations, ids) => {
  const model = Model.createWithAllHandlers();
  await model.parse([...pageStart(), ...navigations, complete('RunTask', 100_000, 1)]);
  expect([...model.traceInsights()!.keys()]).toEqual(ids);
});

test('an insight that throws is stored as its error, and the others still run', async () => {
  const trace = await parseTrace([pageStart(), navigationStart('a', 5), complete('RunTask', 10, 10)]);
  const error = new Error('broken');
  // Returns an empty object, so the ids expected below must come from `computeInsightSets`.
  const generateInsight = vi.fn(() => ({}) as InsightModel);
  const broken = () => {
    throw error;
  };
  const sets = computeInsightSets(trace, {Broken: {generateInsight: broken}, Sound: {generateInsight}}, {});
  // The set reaches from the navigation at 5 to the end of the task, 10 + 10.
  expect(sets.get('a')).toMatchObject({
    bounds: {min: 5, max: 20},
    model: {Broken: error, Sound: {frameId: 'MAIN', navigationId: 'a'}},
  });
});
