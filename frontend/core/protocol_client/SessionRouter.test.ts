/*
 * Tests the router with a fake connection that records requests and lets a test deliver messages
 * or a disconnection. Before each test a new router gets a mock root target under the empty
 * session id. Timers are fake, because the router answers failed calls and runs deferred work in
 * later tasks, so a test has to advance them to see the result. Errors on the console are recorded
 * instead of printed, and `reported` shortens them for comparison.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {Connection} from './Connection.ts';
import type {ProtocolMessage} from './ProtocolMessage.ts';
import {SessionRouter} from './SessionRouter.ts';
import type {TargetBase} from './TargetBase.ts';
import {test as hooks} from './testHooks.ts';

class Wire extends Connection {
  readonly sent: ProtocolMessage[] = [];

  override sendRawMessage(message: string): void {
    // Parsed again, so that fields that were undefined are absent, as they would be for a backend.
    this.sent.push(JSON.parse(message));
  }

  receive(message: object | string): void {
    // Objects are sent as text to take the router through its parser; a string goes unchanged,
    // which allows malformed messages.
    this.onMessage?.(typeof message === 'string' ? message : JSON.stringify(message));
  }

  close(): void {
    this.onDisconnect?.('websocket closed');
  }
}

/**
 * Has just the members that the router uses on a target. Without Node patching, messages reach
 * `dispatch` unchanged.
 */
const makeTarget = () => {
  const target = {dispatch: vi.fn(), dispose: vi.fn(), getNeedsNodeJSPatching: () => false};
  return target as typeof target & TargetBase;
};

let wire: Wire;
let router: SessionRouter;
let root: ReturnType<typeof makeTarget>;
let errors: ReturnType<typeof vi.spyOn>;
/**
 * Cuts each line at the first colon that is followed by a brace or a quote, which removes the
 * quoted message. The colon in `Protocol Error: the` is followed by a letter and stays.
 */
const reported = () => errors.mock.calls.map(([line]: unknown[]) => String(line).replace(/: \{.*|: ".*/, ''));

beforeEach(() => {
  vi.useFakeTimers();
  errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  wire = new Wire();
  router = new SessionRouter(wire);
  root = makeTarget();
  router.registerSession(root, '');
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // The hooks are one object for all tests, so those that a test has set would otherwise still be
  // called in the next one.
  Object.assign(hooks, {dumpProtocol: null, onMessageSent: null, onMessageReceived: null});
});

test('requests of all sessions share one count; only the other sessions are named', () => {
  router.registerSession(makeTarget(), 'S');
  router.sendMessage('', 'Page', 'Page.enable', null, () => {});
  router.sendMessage('S', 'Page', 'Page.navigate', {url: 'x'}, () => {});
  // The router's constructor installed this hook. Its session defaults to the root, and its empty
  // parameters are sent, unlike the null ones of the first request.
  hooks.sendRawMessage?.('Log.enable', {});
  expect(wire.sent).toEqual([
    {id: 1, method: 'Page.enable'},
    {id: 2, method: 'Page.navigate', params: {url: 'x'}, sessionId: 'S'},
    {id: 3, method: 'Log.enable', params: {}},
  ]);
});

test('replies and events find their session', () => {
  const child = makeTarget();
  router.registerSession(child, 'S');
  const callback = vi.fn();
  router.sendMessage('S', 'Page', 'Page.enable', null, callback);
  wire.receive({id: 1, result: {a: 1}, sessionId: 'S'});
  expect(callback).toHaveBeenCalledWith(null, {a: 1});
  wire.receive({method: 'Page.loadEventFired', params: {}, sessionId: 'S'});
  expect(child.dispatch).toHaveBeenCalledOnce();
  expect(root.dispatch).not.toHaveBeenCalled();
  expect(errors).not.toHaveBeenCalled();
});

// No request was sent, so id 7 is unknown. That is reported unless the reply itself says that the
// connection is closed. The text `null` is valid JSON but no object.
test.each([
  [{id: 7, error: {code: -32001, message: ''}}, []],
  [{id: 7, error: {code: -32601, message: ''}}, ['Protocol Error: the message with wrong id']],
  [{id: 7, result: {}, sessionId: 'gone'}, ['Protocol Error: the message with wrong session id']],
  [{params: {}}, ['Protocol Error: the message without method']],
  ['{"id": 1', ['Protocol Error: the message is no JSON object']],
  ['null', ['Protocol Error: the message is no JSON object']],
])('%j is reported as %j', (message, report) => {
  wire.receive(message);
  expect(reported()).toEqual(report);
});

test('when a session ends, its pending calls are answered in order in a later task', () => {
  const answers: string[] = [];
  for (const method of ['Page.enable', 'Page.reload']) {
    router.sendMessage('', 'Page', method, null, (error, result) =>
      answers.push(`${error?.code} ${error?.message} ${result}`),
    );
  }
  router.unregisterSession('');
  // The answers must not arrive inside `unregisterSession`, only once the timers run.
  expect(answers).toEqual([]);
  vi.runAllTimers();
  const text = "-32001 Session is unregistering, can't dispatch pending call to";
  expect(answers).toEqual([`${text} Page.enable null`, `${text} Page.reload null`]);
  // Both calls left the count when the session ended, without any reply from the backend.
  expect(router.hasOutstandingNonLongPollingRequests()).toBe(false);
});

test('a call to an unknown session is answered with an error and not sent', () => {
  const callback = vi.fn();
  router.sendMessage('gone', 'Page', 'Page.enable', null, callback);
  vi.runAllTimers();
  expect(wire.sent).toEqual([]);
  expect(callback).toHaveBeenCalledWith(expect.objectContaining({code: -32001}), null);
});

test('the end of the connection ends the root target', () => {
  const child = makeTarget();
  router.registerSession(child, 'S');
  wire.close();
  expect(root.dispose).toHaveBeenCalledWith('websocket closed');
  // The router disposes the root only; the child's end is not its task.
  expect(child.dispose).not.toHaveBeenCalled();
});

test('a proxy receives the messages of its session and observes all others', () => {
  const proxy = new Wire();
  const seen: unknown[] = [];
  proxy.setOnMessage(message => seen.push(message));
  const target = makeTarget();
  router.registerSession(target, 'P', proxy);
  wire.receive({method: 'Page.loadEventFired', sessionId: 'P'});
  // No call has id 99 and the next message names an unknown session, yet neither is reported,
  // because a proxy has received them.
  wire.receive({id: 99, result: {}});
  wire.receive({id: 99, result: {}, sessionId: 'unknown'});
  wire.receive({method: 'Page.loadEventFired'});
  expect(seen).toHaveLength(4);
  expect(target.dispatch).not.toHaveBeenCalled();
  expect(root.dispatch).toHaveBeenCalledOnce();
  expect(errors).not.toHaveBeenCalled();

  // The second proxy is registered in spite of the first error. It has no `onMessage`, so the next
  // message causes the second error.
  router.registerSession(target, 'Q', new Wire());
  wire.receive({method: 'Page.loadEventFired'});
  expect(reported()).toEqual([
    'Multiple simultaneous proxy connections are currently unsupported',
    'Protocol Error: the session has a proxyConnection with no _onMessage',
  ]);
});

test('deferred work waits for ordinary requests, but not for long-polling ones', () => {
  const work = vi.fn();
  router.sendMessage('', 'CSS', 'CSS.takeComputedStyleUpdates', null, () => {});
  router.deprecatedRunAfterPendingDispatches(work);
  vi.advanceTimersToNextTimer();
  // The unanswered request is a long-polling one: one outstanding, one long-polling, so nothing is
  // left to wait for.
  expect(work).toHaveBeenCalledTimes(1);

  router.sendMessage('', 'Page', 'Page.enable', null, () => {});
  router.deprecatedRunAfterPendingDispatches(work);
  vi.advanceTimersByTime(20);
  // Now two requests are outstanding and only one is long-polling, so the check repeats itself and
  // the work keeps waiting.
  expect(work).toHaveBeenCalledTimes(1);
  wire.receive({id: 2, result: {}});
  vi.advanceTimersByTime(1);
  // The reply schedules a further check besides the repeating one, but the work runs once, since
  // the first to succeed empties the list.
  expect(work).toHaveBeenCalledTimes(2);
});

test('the hooks see the traffic as copies', () => {
  const lines: string[] = [];
  hooks.dumpProtocol = line => lines.push(line);
  hooks.onMessageSent = vi.fn();
  // Changes its argument on purpose: the root must still get the original method below.
  hooks.onMessageReceived = vi.fn(message => Object.assign(message, {method: 'changed'}));
  const params = {url: 'x'};
  router.sendMessage('', 'Page', 'Page.navigate', params, () => {});
  wire.receive({method: 'Page.loadEventFired'});
  expect(lines).toEqual([
    'frontend: {"id":1,"method":"Page.navigate","params":{"url":"x"}}',
    'backend: {"method":"Page.loadEventFired"}',
  ]);
  const sent = {domain: 'Page', method: 'Page.navigate', params: {url: 'x'}, id: 1, sessionId: ''};
  expect(hooks.onMessageSent).toHaveBeenCalledWith(sent, root);
  expect(root.dispatch).toHaveBeenCalledWith({method: 'Page.loadEventFired'});
});
