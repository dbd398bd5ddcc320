/*
 * Covers the rules by which console messages get their defaults, count as equal, link to a
 * breakpoint's frame and fall into groups. The messages have no runtime model, so no lookup of
 * execution contexts takes part.
 */
import {expect, test, vi} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {COND_BREAKPOINT_SOURCE_URL, LOGPOINT_SOURCE_URL} from '#core/sdk/debugger/DebuggerModel.ts';
import {ConsoleMessage, type ConsoleMessageDetails, FrontendMessageType, type MessageLevel} from './ConsoleMessage.ts';

/**
 * The fixed timestamp matters for comparisons, since objects count as equal only in messages of
 * the same time.
 */
const message = (details: ConsoleMessageDetails = {}, text = '') =>
  new ConsoleMessage(null, 'console-api', 'info', text, {timestamp: 1, ...details});
const frame = (url: string, columnNumber = 0) => ({functionName: 'f', scriptId: '1', url, lineNumber: 1, columnNumber});
const stack = (...callFrames: Protocol.Runtime.CallFrame[]) => ({callFrames});
const object = (objectId: string, more = {}) => ({type: 'object', objectId, ...more}) as Protocol.Runtime.RemoteObject;
const text = (value: string) => ({type: 'string', value}) as Protocol.Runtime.RemoteObject;

test('a message without details is a plain one of this moment', () => {
  vi.useFakeTimers({now: 5});
  // The clock is stopped at 5, which the message must take over as its timestamp.
  expect(new ConsoleMessage(null, 'other', 'info', 'x')).toMatchObject({type: 'log', line: 0, column: 0, timestamp: 5});
  vi.useRealTimers();
  // Only the part before the first # is kept, and that part may be empty.
  expect([message({context: 'app#7'}).context, message({context: '#7'}).context]).toEqual(['app', '']);
});

// Each row has the details of two messages and whether these count as equal. The column alone
// makes no difference, but it does within a stack frame. Errors may have different object ids,
// while other objects need the same id and the same time.
test.each<[string, ConsoleMessageDetails, ConsoleMessageDetails, boolean]>([
  ['the same', {}, {}, true],
  ['another column', {column: 1}, {column: 2}, true],
  ['another line', {line: 1}, {line: 2}, false],
  ['equal values', {parameters: [text('a')]}, {parameters: [text('a')]}, true],
  ['other values', {parameters: [text('a')]}, {parameters: [text('b')]}, false],
  ['more values', {parameters: [text('a')]}, {parameters: [text('a'), text('b')]}, false],
  ['plain texts, which never count as equal', {parameters: ['a']}, {parameters: ['a']}, false],
  ['the same object', {parameters: [object('1')]}, {parameters: [object('1')]}, true],
  ['the same object later', {parameters: [object('1')]}, {parameters: [object('1')], timestamp: 2}, false],
  ['another object', {parameters: [object('1')]}, {parameters: [object('2')]}, false],
  ['errors', {parameters: [object('1', {subtype: 'error'})]}, {parameters: [object('2', {subtype: 'error'})]}, true],
  ['another request', {affectedResources: {requestId: '1'}}, {}, false],
  ['another stack', {stackTrace: stack(frame('a', 1))}, {stackTrace: stack(frame('a', 2))}, false],
  ['one stack', {stackTrace: stack(frame('a'))}, {}, false],
  [
    'another cause of the stack',
    {stackTrace: {callFrames: [], parent: stack(frame('a', 1))}},
    {stackTrace: {callFrames: [], parent: stack(frame('a', 2))}},
    false,
  ],
])('messages with %s', (_, a, b, equal) => {
  expect(message(a).isEqual(message(b))).toBe(equal);
});

test('messages of logpoints and conditions link to the frame with the breakpoint', () => {
  const app = frame('app.js');
  // The logpoint's own code is frame 0, so the frame after it is the one where the logpoint was
  // set.
  const log = message({stackTrace: stack(frame(LOGPOINT_SOURCE_URL), app)});
  expect([log.originatesFromLogpoint, log.originatesFromConditionalBreakpoint]).toEqual([true, false]);
  expect(log.stackFrameWithBreakpoint).toBe(app);
  // Here the condition has called a function of the app, which is frame 0. The condition itself is
  // frame 1, so the link must go to frame 2 and not to the first frame of the app.
  const condition = message({stackTrace: stack(app, frame(COND_BREAKPOINT_SOURCE_URL), app)});
  expect(condition.originatesFromConditionalBreakpoint).toBe(true);
  // The logpoint's frame is the last one, with no frame after it to link to, so the message counts
  // as an ordinary one.
  const alone = message({stackTrace: stack(app, frame(LOGPOINT_SOURCE_URL))});
  expect([alone.stackFrameWithBreakpoint, alone.originatesFromLogpoint]).toEqual([null, false]);
});

test('similar messages group within one page load', () => {
  const network = (level: MessageLevel, type?: string) => new ConsoleMessage(null, 'network', level, '', {type});
  // The source, level and type decide together: a network warning can be grouped, but not a
  // network error, a system message or a console call.
  expect(network('warning').isGroupable()).toBe(true);
  expect(network('error').isGroupable()).toBe(false);
  expect(network('info', FrontendMessageType.System).isGroupable()).toBe(false);
  expect(message().isGroupable()).toBe(false);
  const warning = network('warning');
  // A missing sequence number leaves the end of the key empty, while 0 is written out, so the two
  // give different groups.
  expect(warning.groupCategoryKey()).toBe('network:warning:log:');
  warning.setPageLoadSequenceNumber(0);
  expect(warning.groupCategoryKey()).toBe('network:warning:log:0');
});
