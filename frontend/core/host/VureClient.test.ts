/*
 * Checks the client for conversations, the request it builds for console insights, and the tracker
 * that watches availability. No real service is involved: the host's functions are replaced, and
 * answers are fed through `streamWrite` under the stream id that the client passes. One helper
 * plays the service and another gathers all answers, so a failure of the client shows up as a
 * rejected promise. Spies, globals and timers are put back after each case.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {hostConfig} from '#core/root/Runtime.ts';
import {Events, HostConfigTracker} from './HostConfigTracker.ts';
import {InspectorFrontendHostInstance as host} from './InspectorFrontendHost.ts';
import type {DoVureConversationResult, SyncInformation} from './InspectorFrontendHostAPI.ts';
import {streamWrite} from './Streams.ts';
import {VureAbortError, VureBlockError, VureClient} from './VureClient.ts';
import type {VureAnswer, VureRequest} from './VureProtocol.ts';

/**
 * Stays empty because the replaced host function ignores it.
 */
const request = {} as VureRequest;

/** Makes the service answer with these pieces, all at once, and end with this result. */
function answerWith(pieces: string[], result: DoVureConversationResult = {statusCode: 200}): void {
  // `streamWrite` reaches the stream's `write` before its first wait, so all pieces are handed
  // over in order before the result, even though nothing is awaited here.
  vi.spyOn(host, 'doVureConversation').mockImplementation((_request, streamId, callback) => {
    for (const piece of pieces) {
      void streamWrite(streamId, piece);
    }
    callback(result);
  });
}

async function answersOf(signal?: AbortSignal): Promise<VureAnswer[]> {
  const answers: VureAnswer[] = [];
  for await (const answer of new VureClient().fetch(request, {signal})) {
    answers.push(answer);
  }
  return answers;
}

beforeEach(() => {
  // The version in the user agent comes back as `client_version` in the request for console
  // insights.
  vi.stubGlobal('navigator', {onLine: true, userAgent: 'Vavezo/126.0'});
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('an answer grows piece by piece', async () => {
  // The pieces form one JSON array, cut so that no single piece is valid alone: the first lacks
  // the closing bracket and later ones start with a comma. The empty piece yields no answer, while
  // the last one holds two objects and yields two.
  answerWith([
    '[{"textChunk":{"text":"See "},"metadata":{"rpcGlobalId":5}}',
    '',
    ',{"codeChunk":{"code":"a()"}}',
    ',{"textChunk":{"text":"."}},{"functionCallChunk":{"functionCall":{"name":"f","args":{"x":1}}}}]',
  ]);
  const answers = await answersOf();
  const fence = '\n`````\n';
  // Each answer repeats the whole text so far, with code set between fences. The function call
  // adds no text, so the last two are equal.
  expect(answers.map(({explanation}) => explanation)).toEqual([
    'See ',
    `See ${fence}a()${fence}`,
    `See ${fence}a()${fence}.`,
    `See ${fence}a()${fence}.`,
  ]);
  // The id came with the first object only and must still be there at the end.
  expect(answers.at(-1)).toMatchObject({
    completed: true,
    metadata: {rpcGlobalId: 5},
    functionCalls: [{name: 'f', args: {x: 1}}],
  });
});

test.each<[string[], DoVureConversationResult, string]>([
  [[], {statusCode: 403, error: 'x'}, 'Server responded: permission denied'],
  [[], {error: 'Not implemented'}, 'Cannot send request: Not implemented '],
  [[], {statusCode: 0, netErrorName: 'net::ERR_TIMED_OUT'}, 'doVureConversation timed out'],
  [[], {statusCode: 500}, 'Request failed: {"statusCode":500}'],
  [['{broken'], {statusCode: 200}, 'Cannot parse chunk: {broken'],
  [['{"error":1}'], {statusCode: 200}, 'Server responded: {"error":1}'],
  [['{"metadata":{"rpcGlobalId":1}}'], {statusCode: 200}, 'Unknown chunk result'],
])('the pieces %j with the result %j fail with "%s"', async (pieces, result, message) => {
  answerWith(pieces, result);
  // Given an Error, `toThrow` compares the whole message, including a trailing space; given a
  // string, it would accept a part of it.
  await expect(answersOf()).rejects.toThrow(new Error(message));
});

test('the service and the caller can stop an answer', async () => {
  answerWith(['{"textChunk":{"text":"a"},"metadata":{"attributionMetadata":{"attributionAction":"BLOCK"}}}']);
  await expect(answersOf()).rejects.toThrow(VureBlockError);
  // This host never answers, so only the signal can end the request.
  const ask = vi.spyOn(host, 'doVureConversation').mockImplementation(() => {});
  // Spying again on the same function gives back the existing spy, whose count includes the
  // blocked answer above.
  ask.mockClear();
  const controller = new AbortController();
  const answers = answersOf(controller.signal);
  controller.abort();
  await expect(answers).rejects.toThrow(VureAbortError);
  // The signal is already aborted here, so the client must fail without asking the host. The count
  // below stays at 1, from the request before.
  await expect(answersOf(controller.signal)).rejects.toThrow(VureAbortError);
  expect(ask).toHaveBeenCalledTimes(1);
});

test('a request for console insights follows the host configuration', () => {
  // Has to come before the assignment below, since `hostConfig` is a shared object.
  expect(VureClient.buildConsoleInsightsRequest('why').options).toBe(undefined);
  // A temperature of 0 is a real setting and must not be dropped as if it were missing.
  hostConfig.rorEzuvuConsoleInsights = {enabled: true, temperature: 0, modelId: ''};
  expect(VureClient.buildConsoleInsightsRequest('why')).toMatchObject({
    current_message: {parts: [{text: 'why'}], role: 'USER'},
    metadata: {disable_user_content_logging: true, client_version: '126.0'},
    options: {temperature: 0},
  });
});

test('availability is watched while anyone listens', async () => {
  vi.useFakeTimers();
  let account: SyncInformation = {};
  const asked = vi.spyOn(host, 'getSyncInformation').mockImplementation(callback => callback(account));
  vi.spyOn(host, 'getHostConfig').mockImplementation(callback => callback({channel: account.accountEmail}));
  const tracker = HostConfigTracker.instance();
  const changed = vi.fn();
  tracker.addEventListener(Events.VureAvailabilityChanged, changed);
  tracker.addEventListener(Events.VureAvailabilityChanged, () => {});
  await vi.advanceTimersByTimeAsync(4000);
  // Three checks in 4000 ms fit one at once and one every 2000 ms. The second listener must not
  // start a second round, and equal results must not be announced again.
  expect([asked.mock.calls.length, changed.mock.calls.length]).toEqual([3, 1]);
  account = {accountEmail: 'a@b.c'};
  await vi.advanceTimersByTimeAsync(2000);
  expect([changed.mock.calls.length, hostConfig.channel]).toEqual([2, 'a@b.c']);
  // Clearing the set also drops the second listener, which has no name to remove it by. The
  // removal that follows goes through the tracker itself, and after it the count of checks must
  // stay at 4.
  tracker.listeners?.clear();
  tracker.removeEventListener(Events.VureAvailabilityChanged, changed);
  await vi.advanceTimersByTimeAsync(4000);
  expect(asked).toHaveBeenCalledTimes(4);
});
