import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {VureClient} from '#core/host/VureClient.ts';
import {experiments} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {InsightModel} from '#models/trace/insights/Types.ts';
import {Model} from '#models/trace/ModelImpl.ts';
import {CallTreeContext} from '#panels/ai_assistance/contexts/CallTreeContext.ts';
import {InsightContext} from '#panels/ai_assistance/contexts/InsightContext.ts';
import {ActiveInsight} from '#panels/timeline/forward/ActiveInsight.ts';
import {AICallTree} from '#panels/timeline/utils/AICallTree.ts';
import {AiService} from '#testing/aiService.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {recordTrace} from '#testing/recordTrace.ts';
import {complete, pageStart, parseTrace} from '#testing/traces.ts';
import type {AiAgent} from './AiAgent.ts';
import {PerformanceAgent} from './PerformanceAgent.ts';
import {PerformanceAnnotationsAgent} from './PerformanceAnnotationsAgent.ts';
import {PerformanceInsightsAgent} from './PerformanceInsightsAgent.ts';

let service: AiService;
beforeEach(() => {
  setUpPage();
  registerModels();
  vi.spyOn(experiments, 'isEnabled').mockReturnValue(false);
});
afterEach(() => service.stop());

/** Only the categories that the agent needs, so that a busy machine can record them too. */
const CATEGORIES = [
  '-*',
  'loading',
  'blink.user_timing',
  'rorezuvu.timeline',
  'v8.execute',
  'disabled-by-default-rorezuvu.timeline',
  'disabled-by-default-v8.cpu_profiler',
];

const site = {
  'empty.html': '',
  'index.html': '<!doctype html><h1>Shop</h1><script src="/shop.js"></script>',
  'shop.js': `function countStock() {
    for (const start = performance.now(); performance.now() - start < 80; );
  }
  countStock();`,
};

async function ask<T>(agent: AiAgent<T>, ...args: Parameters<AiAgent<T>['run']>) {
  const items = [];
  for await (const item of agent.run(...args)) {
    items.push(item);
  }
  return items;
}

const partOf = (index: number) => Object.values(service.requests[index].current_message.parts[0])[0];

test('the trace of a real page is told as far as the service asks', async () => {
  const {target, page} = await attachToPage(site, {path: '/empty.html'});
  const navigate = async () => {
    await page.send('Page.navigate', {url: `${page.origin}/`});
    await vi.waitUntil(() =>
      page.evaluate(`document.readyState === 'complete' && 'countStock' in self`).catch(() => false),
    );
  };
  const model = Model.createWithAllHandlers();
  await model.parse(await recordTrace(target, navigate, CATEGORIES), {});
  const parsedTrace = model.parsedTrace()!;
  const {navigationId} = parsedTrace.Meta.mainFrameNavigations[0].args.data!;
  const insight = model.traceInsights()!.get(navigationId)!.model.DocumentLatency as InsightModel;

  const vureClient = new VureClient();
  const selected = new InsightContext(new ActiveInsight(insight, parsedTrace));
  const url = `${page.origin}/shop.js`;
  const call = (name: string, args = {}) => ({functionCall: {name, args}});
  service = new AiService(
    call('getNetworkActivitySummary'),
    call('getNetworkRequestDetail', {url}),
    call('getNetworkRequestDetail', {url: 'https://else.where/'}),
    call('getMainThreadActivity'),
    '`````\n**Fast.**\n`````',
    {result: {statusCode: 500}},
    'Yes.',
    'Yes.',
  );
  const agent = new PerformanceInsightsAgent({vureClient});
  const items = await ask(agent, 'Slow?', {selected});
  expect(agent.origin).toBe(page.origin);
  expect(items.at(-1)).toMatchObject({type: 'answer', text: '\n**Fast.**\n'});

  const question = partOf(0);
  expect(question).toMatch(/^## Insight Title: Document request latency\n\n## Insight Summary:\n/);
  expect(question).toContain(`## Document network request: ${page.origin}/\nTimings:\n- Start time: `);
  expect(question).toMatch(/\n- The request was not redirected: PASSED\n.*\n\n# User request:\nSlow\?$/s);
  const {requests} = partOf(1).response.result;
  expect(requests.join()).toContain(`## Network request: ${url}\n- Start time: `);
  const {request} = partOf(2).response.result;
  expect(request).toMatch(/\nRedirects: no redirects\nStatus code: 200\n/);
  const times = [...request.matchAll(/^- (?:Start time|.* at): ([\d.]+) ms$/gm)].map(([, time]) => Number(time));
  expect(times).toHaveLength(5);
  expect(times).toEqual(times.toSorted((one, other) => one - other));
  expect(partOf(3).response).toEqual({error: 'Request not found'});
  expect(partOf(4).response.result.activity).toMatch(/: http:\S+\/shop\.js\n.*\nNode: \d+ – Evaluate script\ndur: /s);

  // A failed run is removed from the history, so the next one sends the insight again. Later ones don't.
  const another = new PerformanceInsightsAgent({vureClient});
  for (const query of ['Slow?', 'Slow?', 'Sure?']) {
    await ask(another, query, {selected});
  }
  expect([5, 6, 7].map(partOf)).toEqual([question, question, '# User request:\nSure?']);
});

test('a call tree is told once, and gets a label', async () => {
  const trace = await parseTrace([pageStart(), complete('Layout', 1000, 5000)]);
  const callTree = AICallTree.fromEvent(trace.Renderer.allTraceEntries[0], trace)!;
  service = new AiService('It paints.', 'Yes.', ' Builds the page ', {});
  const selected = new CallTreeContext(callTree);
  const agent = new PerformanceAgent({vureClient: new VureClient()});
  await ask(agent, 'What?', {selected});
  await ask(agent, 'Sure?', {selected});
  expect([partOf(0), partOf(1)]).toEqual([`${callTree.serialize()}\n\n# User request\n\nWhat?`, 'Sure?']);

  const annotations = new PerformanceAnnotationsAgent({vureClient: new VureClient()});
  expect(await annotations.generateAIEntryLabel(callTree)).toBe('Builds the page');
  await expect(annotations.generateAIEntryLabel(callTree)).rejects.toThrow('No label was generated');
});
