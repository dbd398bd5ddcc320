/*
 * Checks how MessageBuilder turns sequences of agent responses into the messages of a chat. The
 * helper build plays a sequence to its end and returns the model's message, on which the tests
 * compare steps, text and errors. The cases cover complete, stopped, failed and withheld answers,
 * and chats stored halfway.
 */
import {expect, it, vi} from 'vitest';
import type {AgentResponse} from '#models/ai_assistance/AgentResponse.ts';
import {type ChatMessage, MessageBuilder, type ModelChatMessage} from './ChatMessage.ts';

/**
 * Puts a question first, because that response is what adds the user's message and the model's
 * empty one to the list. The model's message is therefore the last entry.
 */
function build(...items: AgentResponse[]): {messages: ChatMessage[]; answer: ModelChatMessage; update: () => void} {
  const messages: ChatMessage[] = [];
  const update = vi.fn();
  const builder = new MessageBuilder(messages, update);
  for (const item of [{type: 'user-query', query: 'Why?'} as const, ...items]) {
    builder.add(item);
  }
  builder.finish();
  return {messages, answer: messages.at(-1) as ModelChatMessage, update};
}

const querying = {type: 'querying'} as const;
const action = {type: 'action', code: 'a', output: '1', canceled: false} as const;

it('makes a step of each function that was called, and none of a plain answer', () => {
  const {answer} = build(
    {type: 'context', title: 'Looking', details: []},
    querying,
    {type: 'title', title: 'Reading'},
    {type: 'thought', thought: 'Hm'},
    action,
    querying,
    {type: 'answer', text: 'Be', complete: false},
    {type: 'answer', text: 'Because', complete: true, rpcId: 3, suggestions: ['And?']},
  );
  // The last querying adds no step, as steps exist already and no function follows. toEqual
  // ignores undefined keys, such as the sideEffect that the builder resets.
  expect(answer.steps).toEqual([
    {isLoading: false, title: 'Looking', contextDetails: []},
    {isLoading: false, title: 'Reading', thought: 'Hm', code: 'a', output: '1', canceled: false},
  ]);
  expect(answer).toMatchObject({answer: 'Because', rpcId: 3, suggestions: ['And?']});
  // Here querying does add a waiting step, being the first, and the answer removes it again.
  expect(build(querying, {type: 'answer', text: 'Yes', complete: true}).answer.steps).toEqual([]);
});

it.each<[name: string, items: AgentResponse[], expected: Partial<ModelChatMessage>]>([
  [
    'a stopped answer keeps its canceled step and its text',
    [querying, {type: 'answer', text: 'Be', complete: false}, action, {type: 'error', error: 'abort'}],
    {error: 'abort', answer: 'Be', steps: [{isLoading: false, code: 'a', output: '1', canceled: true}]},
  ],
  [
    'a failure has no step that still waits',
    [querying, {type: 'error', error: 'unknown'}],
    {error: 'unknown', steps: []},
  ],
  [
    'a withheld answer loses its text',
    [querying, {type: 'answer', text: 'Be', complete: false}, {type: 'error', error: 'block'}],
    {error: 'block', answer: undefined, steps: []},
  ],
  [
    'a chat that was stored while it waited for the service waits no more',
    [querying],
    {steps: [{isLoading: false, canceled: true}]},
  ],
  [
    'a chat that was stored while it waited for the developer asks nothing',
    [querying, {type: 'side-effect', code: 'b'}],
    {steps: [{isLoading: false, code: 'b', canceled: true}]},
  ],
])('%s', (_, items, expected) => {
  // toMatchObject compares just the listed keys, so each row names what matters to it.
  expect(build(...items).answer).toMatchObject(expected);
});

it('passes the approval on once', () => {
  const confirm = vi.fn();
  const {answer, update} = build(querying, {type: 'side-effect', confirm});
  const [step] = answer.steps;
  // The builder changes steps in place, so this object also shows the cleared request afterwards.
  step.sideEffect!.onAnswer(true);
  expect([confirm.mock.calls, step.sideEffect]).toEqual([[[true]], undefined]);
  expect(update).toHaveBeenCalledOnce();
});
