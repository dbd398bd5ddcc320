/*
 * Drives a small concrete agent against a fake service that answers with prepared replies and
 * records the requests it gets. A test creates the service with its replies first, then runs the
 * agent and compares two things: the items that the run yields and the requests that reached the
 * service. The history in a later request shows what the agent remembered of earlier steps. The
 * service variable is shared, replaced by each test and stopped after it.
 */
import {afterEach, expect, test, vi} from 'vitest';
import {VureClient} from '#core/host/VureClient.ts';
import {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {AgentResponse} from '#models/ai_assistance/AgentResponse.ts';
import {AiService} from '#testing/aiService.ts';
import {type AgentFunction, NO_PARAMETERS} from './AgentFunction.ts';
import {AiAgent, type EmulatedCall} from './AiAgent.ts';

class Fruit extends AgentContext<string> {
  getOrigin = () => 'https://fruit.test';
  getItem = () => 'pear';
  getIcon = () => null as unknown as HTMLElement;
  getTitle = () => 'Pear';
}

/**
 * The tier and the emulation switch are plain writable fields, so a test can change them on an
 * existing agent.
 */
class FruitAgent extends AiAgent<string> {
  readonly type = 'patch';
  readonly preamble = 'You know fruit.';
  readonly clientFeature = 'VAVEZO_FILE_AGENT';
  userTier = 'TESTERS';
  options = {temperature: 0, modelId: ''};
  emulates = false;

  override get functionCallEmulationEnabled() {
    return this.emulates;
  }

  override async enhanceQuery(query: string) {
    return `About pears: ${query}`;
  }

  /**
   * Text that starts with CALL is held back until the reply is complete. For 'CALL eat' the run
   * therefore shows no partial answer, and the finished text becomes a call of eat.
   */
  override emulateFunctionCall({explanation, completed}: {explanation: string; completed: boolean}): EmulatedCall {
    return !explanation.startsWith('CALL')
      ? 'no-function-call'
      : completed
        ? {name: 'eat', args: {}}
        : 'wait-for-completion';
  }

  add(handler: AgentFunction<object, string>['handler']) {
    this.declareFunction('eat', {
      description: 'Eats',
      parameters: NO_PARAMETERS,
      // Emulated calls need this: without it there is no text to put in the history, and the call
      // throws.
      displayInfoFromArgs: () => ({title: 'Eating', thought: 'I am hungry', action: 'eat()'}),
      handler,
    });
    return this;
  }
}

let service: AiService;
afterEach(() => service.stop());

const create = () => new FruitAgent({vureClient: new VureClient()});

/**
 * The callback gets an item before the loop asks for the next one, so the run is still suspended
 * at that yield when a test confirms or aborts.
 */
async function run(agent: FruitAgent, signal?: AbortSignal, onItem?: (item: AgentResponse) => void) {
  const items: AgentResponse[] = [];
  for await (const item of agent.run('why?', {selected: new Fruit(), signal})) {
    items.push(item);
    onItem?.(item);
  }
  return items;
}

const eat = {functionCall: {name: 'eat', args: {bites: 2}}};
/**
 * Shortens the history to the role followed by the first value of each part: {role: 'USER', parts:
 * [{text: 'a'}]} becomes ['USER', 'a']. The result is undefined when the request had no history.
 */
const historyOf = (index: number) =>
  service.requests[index].historical_contexts?.map(({role, parts}) => [
    role,
    ...parts.map(part => Object.values(part)[0]),
  ]);

test('an answer streams, and the next question brings the history', async () => {
  service = new AiService({texts: ['Because', ' so.'], metadata: {rpcGlobalId: 7}}, 'Yes.');
  const agent = create();
  // The texts are cumulative, so an item replaces the one before it. The full text comes once more
  // as complete, now with the id.
  expect(await run(agent)).toEqual([
    {type: 'user-query', query: 'why?'},
    {type: 'querying'},
    {type: 'answer', text: 'Because', complete: false},
    {type: 'answer', text: 'Because so.', complete: false},
    {type: 'answer', text: 'Because so.', complete: true, rpcId: 7},
  ]);
  expect(agent.origin).toBe('https://fruit.test');
  expect(service.requests[0]).toMatchObject({
    current_message: {role: 'USER', parts: [{text: 'About pears: why?'}]},
    preamble: 'You know fruit.',
    options: {temperature: 0},
    metadata: {disable_user_content_logging: true},
    functionality_type: 'CHAT',
  });
  expect(Object.keys(service.requests[0])).not.toContain('historical_contexts');
  expect(service.requests[0].options).not.toHaveProperty('model_id');

  agent.userTier = 'PUBLIC';
  await run(agent);
  expect(service.requests[1]).not.toHaveProperty('preamble');
  expect(historyOf(1)).toEqual([
    ['USER', 'About pears: why?'],
    ['MODEL', 'Because so.'],
  ]);
});

test('a function runs and its outcome goes back, also when it failed', async () => {
  service = new AiService(eat, eat, 'Done.');
  const outcomes = [{result: {left: 1}}, {error: 'No teeth', success: false}];
  const items = await run(create().add(async () => outcomes.shift()!));
  // The slice drops the question in front and the answer at the end, which leaves three items for
  // each of the two calls.
  expect(items.filter(({type}) => type !== 'querying').slice(1, 7)).toEqual([
    {type: 'title', title: 'Eating'},
    {type: 'thought', thought: 'I am hungry'},
    {type: 'action', code: 'eat()', output: '{"left":1}', canceled: false},
    {type: 'title', title: 'Eating'},
    {type: 'thought', thought: 'I am hungry'},
    {type: 'action', code: 'eat()', output: 'No teeth', canceled: false},
  ]);
  expect(service.requests[0]).toMatchObject({
    functionality_type: 'AGENTIC_CHAT',
    function_declarations: [{name: 'eat'}],
  });
  // A returned error doesn't end the run: the service gets the outcome with its fields and goes
  // on.
  expect(service.requests.slice(1).map(({current_message}) => current_message)).toEqual([
    {role: 'ROLE_UNSPECIFIED', parts: [{functionResponse: {name: 'eat', response: {result: {left: 1}}}}]},
    {
      role: 'ROLE_UNSPECIFIED',
      parts: [{functionResponse: {name: 'eat', response: {error: 'No teeth', success: false}}}],
    },
  ]);
});

test('a call in the text of a reply is observed as text', async () => {
  service = new AiService('CALL eat', 'Done.');
  const agent = create().add(async () => ({error: 'Error: No teeth'}));
  agent.emulates = true;
  expect((await run(agent)).filter(({type}) => type === 'answer').at(-1)).toMatchObject({
    text: 'Done.',
    complete: true,
  });
  expect(service.requests[0]).not.toHaveProperty('function_declarations');
  expect(service.requests[1].current_message).toEqual({role: 'USER', parts: [{text: 'OBSERVATION: Error: No teeth'}]});
  // The history holds the text that was rebuilt from the display info, not the 'CALL eat' that the
  // service wrote.
  expect(historyOf(1)).toEqual([
    ['USER', 'About pears: why?'],
    ['MODEL', 'THOUGHT: I am hungry\nTITLE: Eating\nACTION\neat()\nSTOP'],
  ]);
});

test('what has side effects waits for the developer', async () => {
  for (const isAllowed of [true, false]) {
    service = new AiService(eat, 'Done.');
    const handler = vi.fn(async (_args: object, {approved}: {approved?: boolean}) =>
      approved ? {result: 'eaten'} : {requiresApproval: true as const},
    );
    const items = await run(create().add(handler), undefined, item => {
      if (item.type === 'side-effect') {
        // So far the handler has been asked once, without approval. The call that does the work
        // follows the confirmation.
        expect(handler).toHaveBeenCalledTimes(1);
        item.confirm?.(isAllowed);
      }
    });
    const denied = 'Error: User denied code execution with side effects.';
    expect(items.filter(({type}) => type === 'action').at(-1)).toEqual({
      type: 'action',
      code: 'eat()',
      output: isAllowed ? 'eaten' : denied,
      canceled: !isAllowed,
    });
    expect(handler).toHaveBeenCalledTimes(isAllowed ? 2 : 1);
    // A refusal goes back as a result, not as an error, and the run continues to 'Done.'.
    expect(service.requests[1].current_message.parts).toEqual([
      {functionResponse: {name: 'eat', response: {result: isAllowed ? 'eaten' : denied}}},
    ]);
    // The loop creates a second service, and afterEach would stop just the last one.
    service.stop();
  }
});

test('a run can be stopped while it streams and while it waits for the developer', async () => {
  service = new AiService({texts: ['Bec'], stays: true}, eat, 'Yes.');
  const agent = create().add(async () => ({requiresApproval: true}));
  for (const type of ['answer', 'side-effect']) {
    // An aborted signal stays aborted, so each run needs a controller of its own.
    const controller = new AbortController();
    const items = await run(agent, controller.signal, item => item.type === type && controller.abort());
    expect(items.at(-1)).toEqual({type: 'error', error: 'abort'});
  }
  // Neither question is remembered.
  await run(agent);
  // The first run stopped before its question got into the history. The second had stored its
  // question and the call, and the failure cut both out again.
  expect(service.requests[2]).not.toHaveProperty('historical_contexts');
});

test.each([
  ['an empty reply', {}, 'unknown'],
  ['a refusal of the host', {result: {error: 'Not implemented'}}, 'unknown'],
  ['a function that is not declared', {functionCall: {name: 'drink', args: {}}}, 'unknown'],
  [
    'a withheld answer',
    {texts: ['a'], metadata: {attributionMetadata: {attributionAction: 'BLOCK' as const, citations: []}}},
    'block',
  ],
])('%s ends the run with an error', async (_name, reply, error) => {
  // The undeclared function makes the agent log the exception that it catches.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  service = new AiService(reply);
  expect((await run(create())).at(-1)).toEqual({type: 'error', error});
});

test('a run takes ten steps at most', async () => {
  // Eleven replies are ready, so the run ends because of the limit and not for lack of replies.
  service = new AiService(...Array(11).fill(eat));
  const handler = vi.fn(async () => ({result: 'more'}));
  expect((await run(create().add(handler))).at(-1)).toEqual({type: 'error', error: 'max-steps'});
  // The tenth call is still executed, but the request with its outcome is not sent.
  expect([handler.mock.calls.length, service.requests.length]).toEqual([10, 10]);
});
