import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {Connection} from './Connection.ts';
import {TargetBase} from './TargetBase.ts';

let peer: ProtocolPeer;
let target: TargetBase;
let errors: ReturnType<typeof vi.spyOn>;
let warnings: ReturnType<typeof vi.spyOn>;

beforeEach(() => {
  // The empty implementations keep expected reports out of the test output while the spies still
  // record them.
  errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  peer = new ProtocolPeer();
  // Has to come before the target is built: with neither parent nor connection, the constructor
  // asks this factory for one.
  Connection.setFactory(() => peer);
  target = new TargetBase(false, null, null, null);
});

// Puts the real console methods back, so the next beforeEach spies on them afresh with no calls
// counted.
afterEach(() => vi.restoreAllMocks());

/** Commands with parameters by position, as tests and developers' consoles call them. */
const byPosition = (agent: object) => agent as Record<string, (...args: unknown[]) => Promise<unknown>>;

describe('an agent', () => {
  // The invoke_ form resolves to the whole reply with getError() added, while the positional form
  // resolves to the value of the first returned field, here result without exceptionDetails. Both
  // send the same parameters object.
  test('gives the whole reply, or only its first field', async () => {
    peer.on('Runtime.evaluate', {result: {type: 'number', value: 2}, exceptionDetails: {text: 'x'}});
    const response = await target.runtimeAgent().invoke_evaluate({expression: '1 + 1'});
    expect(response).toMatchObject({result: {value: 2}, exceptionDetails: {text: 'x'}});
    expect(response.getError()).toBeUndefined();
    expect(await byPosition(target.runtimeAgent()).evaluate('1 + 1')).toEqual({type: 'number', value: 2});
    expect(peer.sent('Runtime.evaluate')).toEqual([{expression: '1 + 1'}, {expression: '1 + 1'}]);
  });

  // A positional call without arguments leaves params out altogether, while the invoke_ form sends
  // an empty object even when called with nothing.
  test('sends parameters only when there are any; an object always', async () => {
    await byPosition(target.pageAgent()).reload();
    await target.pageAgent().invoke_reload();
    expect(peer.requests.map(({params}) => params)).toEqual([undefined, {}]);
  });

  // A refused call resolves to null, logs exactly one error and sends nothing. Undefined passes
  // for an optional parameter but null does not, since its typeof is 'object'. In the last row
  // five arguments meet three parameters, which leaves two extra.
  test.each([
    [[], /^Protocol Error: Invalid number of arguments for method 'Runtime\.awaitPromise' call\. .*\[\{"name"/],
    [[7], /^Protocol Error: Invalid type of argument 'promiseObjectId' .* must be 'string' but it is 'number'\.$/],
    [['id', null], /argument 'returnByValue' .* must be 'boolean' but it is 'object'\.$/],
    [
      ['id', undefined, true, 1, 2],
      /^Protocol Error: Extra 2 arguments in a call to method 'Runtime\.awaitPromise'\.$/,
    ],
  ])('refuses the arguments %j', async (args, message) => {
    expect(await byPosition(target.runtimeAgent()).awaitPromise(...args)).toBeNull();
    expect(errors.mock.calls).toEqual([[expect.stringMatching(message)]]);
    expect(peer.requests).toEqual([]);
  });

  // The same code is reported or kept quiet depending on the message: -32602 is logged with 'no'
  // but not with the three longer texts. The caller gets the message through getError() in every
  // row.
  test.each([
    [-32602, 'no', 1],
    [-32601, 'no', 0],
    [-32000, 'no', 0],
    [-32015, 'no', 0],
    [-32602, 'No frame found for given storage key', 0],
    [-32602, 'Frame tree node for given frame not found', 0],
    [-32602, 'No script for id: 5', 0],
  ])('an error with code %i and the message "%s" is reported %i times', async (code, message, times) => {
    // A handler that throws makes the peer answer with an error; the code is attached because a
    // plain Error has none.
    peer.on('Page.reload', () => {
      throw Object.assign(new Error(message), {code});
    });
    const response = await target.pageAgent().invoke_reload({});
    expect(response.getError()).toBe(message);
    expect(errors).toHaveBeenCalledTimes(times);
    if (times) {
      // The literal text fits because the one row with a count above zero is the first, with code
      // -32602 and message 'no'.
      expect(errors).toHaveBeenCalledWith('Request Page.reload failed. {"code":-32602,"message":"no"}');
    }
  });

  test('of a disposed target answers that the connection is closed', async () => {
    // Not awaited yet, so that the call is still pending when the target is disposed.
    const pending = target.pageAgent().invoke_reload({});
    target.dispose('');
    expect((await pending).getError()).toMatch(/^Session is unregistering/);
    // Agents can still be fetched after disposal; the call then resolves with an error instead of
    // throwing.
    const late = await target.pageAgent().invoke_reload({});
    expect(late.getError()).toBe("Connection is closed, can't dispatch pending call to Page.reload");
    expect(errors).not.toHaveBeenCalledWith(expect.stringMatching(/^Request/));
    expect(target.isDisposed()).toBe(true);
  });
});

describe('events', () => {
  test('reach every dispatcher with a matching method, including new ones', () => {
    const heard: string[] = [];
    const late = {loadEventFired: () => heard.push('late')};
    target.registerPageDispatcher({
      loadEventFired: ({timestamp}) => {
        heard.push(`first ${timestamp}`);
        // Registers while the event is being delivered, so the test also pins that a dispatcher
        // added by a handler still hears the current event.
        target.registerPageDispatcher(late);
      },
    });
    target.registerPageDispatcher({frameNavigated: () => heard.push('never')});
    peer.emit('Page.loadEventFired', {timestamp: 5});
    expect(heard).toEqual(['first 5', 'late']);
  });

  test('that nobody knows are reported', () => {
    // With no Page dispatcher registered, an unknown event of a known domain passes silently. Once
    // one exists, even an empty one, the same event causes a warning, and an unknown domain is an
    // error.
    peer.emit('Page.madeUp', {});
    expect(warnings).not.toHaveBeenCalled();
    target.registerPageDispatcher({});
    peer.emit('Page.madeUp', {});
    peer.emit('MadeUp.event', {});
    expect(warnings.mock.calls[0][0]).toMatch(/^Protocol Warning: Attempted to dispatch .* 'Page\.madeUp': \{/);
    expect(errors.mock.calls[0][0]).toMatch(/^Protocol Error: the message MadeUp\.event is for non-existing domain/);
  });

  test('do not reach a removed dispatcher', () => {
    const dispatcher = {paused: vi.fn()};
    target.registerDebuggerDispatcher(dispatcher);
    target.unregisterDebuggerDispatcher(dispatcher);
    // Removing a dispatcher a second time must do nothing rather than throw.
    target.unregisterDebuggerDispatcher(dispatcher);
    peer.emit('Debugger.paused', {});
    expect(dispatcher.paused).not.toHaveBeenCalled();
  });
});

test('a child shares the connection by its session or brings its own', () => {
  expect(new TargetBase(false, target, 'S', null).router()).toBe(target.router());
  expect(new TargetBase(false, target, null, new ProtocolPeer()).router()).not.toBe(target.router());
  const wrong = 'Either connection or sessionId (but not both) must be supplied for a child target';
  // The three refused combinations: a session without a parent, a connection without a parent, and
  // both together with a parent.
  expect(() => new TargetBase(false, null, 'S', null)).toThrow(wrong);
  expect(() => new TargetBase(false, null, null, new ProtocolPeer())).toThrow(wrong);
  expect(() => new TargetBase(false, target, 'S', new ProtocolPeer())).toThrow(wrong);
});

test('every accessor has its agent', () => {
  // The pattern also matches getAgent itself, which needs a domain argument and is therefore
  // filtered out below.
  const accessors = Object.getOwnPropertyNames(TargetBase.prototype).filter(name => /Agent$|^systemInfo$/.test(name));
  expect(accessors.filter(name => name !== 'getAgent')).toHaveLength(43);
  for (const name of accessors.filter(accessor => accessor !== 'getAgent')) {
    // Calling by name proves that a prototype is registered for the domain, because getAgent
    // throws for one it cannot find.
    expect(() => (target as unknown as Record<string, () => object>)[name]()).not.toThrow();
  }
});
