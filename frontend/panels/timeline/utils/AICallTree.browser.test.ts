/*
 * Runs AICallTree and AIQueries on small traces that are built by hand and put through parseTrace.
 * Event times are given in microseconds, while the serialized tree speaks of milliseconds, so
 * 57,000 becomes 57. The expected trees are compared as whole strings, which means that a change
 * to numbering, rounding or blank lines in serialize() fails here.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {experiments} from '#core/root/Runtime.ts';
import type {InsightModel} from '#models/trace/insights/Types.ts';
import {isProfileCall} from '#models/trace/types/Events.ts';
import {setUpPage} from '#testing/page.ts';
import {
  complete,
  instant,
  navigationStart,
  PAGE_URL,
  pageStart,
  parseTrace,
  request,
  samples,
} from '#testing/traces.ts';
import {AICallTree} from './AICallTree.ts';
import {AIQueries} from './InsightAIContext.ts';

// With experiments reported as off, fromEvent also filters by visible event type.
beforeEach(() => {
  setUpPage();
  vi.spyOn(experiments, 'isEnabled').mockReturnValue(false);
});

test('an event is told with what it called, each URL once', async () => {
  const trace = await parseTrace([
    pageStart(),
    complete('RunTask', 1000, 100_000),
    complete('FunctionCall', 2000, 90_000),
    samples([
      [3000, 'main render'],
      [40_000, 'main'],
      [60_000, '(idle)'],
    ]),
    complete('V8.CompileCode', 70_000, 10_000),
  ]);
  const main = trace.Renderer.allTraceEntries
    .filter(isProfileCall)
    .find(call => call.callFrame.functionName === 'main')!;
  const tree = AICallTree.fromEvent(main, trace)!;
  expect([tree.event, tree.title()]).toEqual([main, 'main']);
  // The call to main lasts from 3000 to 60,000, hence 57 ms. Its ancestors show 57 too, not their
  // full 100 and 90, because the tree counts only time within the selected event. Of the 57,
  // render takes 37, which leaves 20 for main itself.
  expect(tree.serialize()).toBe(`
# All URL #s:

  * 0: ${PAGE_URL}app.js

# Call tree:

Node: 1 – Task
dur: 57
Children:
  * 2 – Function call

Node: 2 – Function call
dur: 57
Children:
  * 3 – main

Node: 3 – main
Selected: true
dur: 57
self: 20
URL #: 0
Children:
  * 4 – render

Node: 4 – render
dur: 37
self: 37
URL #: 0`);
});

test('an event has a tree if the panel shows it, also beside others of its kind and without a duration', async () => {
  const trace = await parseTrace([
    pageStart(),
    complete('FunctionCall', 1000, 1000),
    complete('FunctionCall', 2000, 1000),
    instant('TimeStamp', 2500, {data: {message: 'here'}}),
    request(PAGE_URL, 3000, 1000),
  ]);
  // The first call ends at 2000, exactly where the second starts, so this covers the rule that
  // keeps such a neighbour out.
  const [, second, mark] = trace.Renderer.allTraceEntries;
  expect([second, mark].map(event => AICallTree.fromEvent(event, trace)?.selectedNode?.event)).toEqual([second, mark]);
  expect(AICallTree.fromEvent(trace.NetworkRequests.byTime[0], trace)).toBe(null);
});

test('an insight is asked about the time from its navigation to the next', async () => {
  const trace = await parseTrace([
    pageStart(),
    navigationStart('first', 1000),
    request(`${PAGE_URL}inside`, 2000, 1000),
    request('data:text/plain,x', 2100, 10),
    complete('FunctionCall', 3000, 1000),
    request(`${PAGE_URL}across`, 5000, 6000),
    navigationStart('second', 10_000),
    complete('Layout', 20_000, 1000),
    request(`${PAGE_URL}after`, 30_000, 1000),
  ]);
  const insight = {insightKey: 'DocumentLatency', navigationId: 'first'} as InsightModel;
  expect(AIQueries.networkRequests(insight, trace).map(({args}) => args.data.url)).toEqual([`${PAGE_URL}inside`]);
  expect(AIQueries.mainThreadActivity(insight, trace)?.serialize()).toBe(
    '\n\n# Call tree:\n\nNode: 1 – Function call\ndur: 1\nself: 1',
  );
  // The lookup by URL takes no insight, so it also finds a request after the second navigation.
  expect(AIQueries.networkRequest(trace, `${PAGE_URL}after`)?.ts).toBe(30_000);
  expect(AIQueries.networkRequest(trace, PAGE_URL)).toBe(null);
});
