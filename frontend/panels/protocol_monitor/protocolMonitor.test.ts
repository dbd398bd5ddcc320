/*
 * Checks that command parameters come back unchanged after being turned into editor records and
 * back, and that the message log stays bounded and outlives a listener that throws. The log is fed
 * through the protocol client's test hooks, so no message goes over a connection.
 */
import {afterEach, expect, test, vi} from 'vitest';
import {test as hooks} from '#core/protocol_client/testHooks.ts';
import '#testing/targets.ts';
import {MessageLog} from './MessageLog.ts';
import {buildProtocolMetadata, readRecords, toObject} from './parameterRecords.ts';

afterEach(() => new MessageLog(() => {}).setRecording(false));

// The cases cover members without known fields, an empty object that must not vanish, a null
// inside a value, and text where a list belongs.
test.each([
  ['Network.setExtraHTTPHeaders', {headers: {'X-Shop': 'open', count: 3, nested: {a: [1]}}}],
  ['Network.setExtraHTTPHeaders', {headers: {}}],
  ['Runtime.callFunctionOn', {functionDeclaration: 'a\nb', arguments: [{value: {a: null}}, {}], silent: false}],
  ['Fetch.enable', {patterns: [{urlPattern: '*', requestStage: 'Response'}]}],
  ['Debugger.setBlackboxPatterns', {patterns: 'no list'}],
])('%s is resent as it was', (command, parameters) => {
  expect(toObject(readRecords(buildProtocolMetadata().get(command)!.parameters, parameters))).toEqual(parameters);
});

test('the log keeps its last 10,000 records, and a failing view stops no message', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const onChange = vi.fn().mockImplementationOnce(() => {
    throw new Error('cannot draw');
  });
  const log = new MessageLog(onChange);
  log.setRecording(true);
  for (let id = 1; id <= 25_000; id++) {
    hooks.onMessageSent?.({domain: 'A', method: 'A.b', params: {}, id, sessionId: ''}, null);
  }
  // Record 1 was dropped long ago, so its late answer must not add a record; 25,000 is still kept.
  hooks.onMessageReceived?.({id: 1, result: {}}, null);
  hooks.onMessageReceived?.({id: 25_000, result: {done: true}}, null);
  const records = log.records();
  expect([records.length, records[0].id, records.at(-1)?.result]).toEqual([10_000, 15_001, {done: true}]);
});
