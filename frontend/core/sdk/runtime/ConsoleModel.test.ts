/*
 * Drives a console model through a scripted protocol peer and checks what it stores, counts and
 * announces. Before each test a new target is made with one execution context, and three listeners
 * write what the model announces into a shared log: "+" for an added message, "~" for an updated
 * one, "cleared" for an emptied console. The tests then emit protocol events or call the model
 * directly, and compare that log, the stored messages, the counters or the commands the peer
 * received. Since the listeners are attached once the target has settled, the log holds only what
 * the test itself causes.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {ConsoleMessage} from './ConsoleMessage.ts';
import {ConsoleModel} from './ConsoleModel.ts';
import type {ExecutionContext} from './ExecutionContext.ts';
import {RuntimeModel} from './RuntimeModel.ts';

let peer: ProtocolPeer;
let model: ConsoleModel;
let context: ExecutionContext;
let log: string[];

beforeEach(async () => {
  createSettings();
  registerModels();
  // The handler must be in place before the target is created, because enabling the runtime is
  // what makes the peer report the context. Without it there would be no default context to pick
  // up below.
  peer = new ProtocolPeer().on('Runtime.enable', () => {
    peer.emit('Runtime.executionContextCreated', {context: {id: 1, name: 'App', origin: '', uniqueId: 'u'}});
    return {};
  });
  const {target} = createTarget({peer});
  model = target.model(ConsoleModel) as ConsoleModel;
  // The context arrives asynchronously, so it can be looked up only after the peer has settled.
  await peer.settled();
  context = target.model(RuntimeModel)?.defaultExecutionContext() as ExecutionContext;
  log = [];
  model.addEventListener('MessageAdded', ({data}) => log.push(`+${data.messageText}`));
  model.addEventListener('MessageUpdated', ({data}) => log.push(`~${data.messageText}`));
  model.addEventListener('ConsoleCleared', () => log.push('cleared'));
});

/**
 * Emits a call with one argument. The fields in `more` are spread last, so they replace the
 * defaults, such as `args` or `timestamp`. The default timestamp is the same for each call, which
 * makes two calls with equal type and value count as one.
 */
const call = (type: string, value: unknown, more = {}) =>
  peer.emit('Runtime.consoleAPICalled', {
    type,
    args: [{type: typeof value, value}],
    executionContextId: 1,
    timestamp: 1,
    ...more,
  });
const levels = () => model.messages().map(({type, level}) => `${type}: ${level}`);

test('the type of a call decides its level', () => {
  // "warn" isn't a key of the level table and falls back to "info". "constructor" is there because
  // a plain lookup would find the function that each object inherits under that name.
  for (const type of ['log', 'debug', 'error', 'assert', 'warning', 'warn', 'constructor']) {
    call(type, type);
  }
  expect(levels()).toEqual([
    'log: info',
    'debug: verbose',
    'error: error',
    'assert: error',
    'warning: warning',
    'warn: info',
    'constructor: info',
  ]);
  // "error" and "assert" make two errors, and "warning" alone makes the one warning.
  expect([model.errors(), model.warnings(), ConsoleModel.allErrors()]).toEqual([2, 1, 2]);
});

test('the text of a call is that of its first argument', () => {
  // In turn: an unserializable value wins over the description, null is written out, an object is
  // shown by its description even if it has a value, and the last two have nothing to show.
  const args = [
    [{type: 'number', unserializableValue: 'NaN', description: 'x'}],
    [{type: 'object', subtype: 'null', value: null}],
    [{type: 'object', value: {a: 1}, description: 'Object'}],
    [{type: 'undefined'}],
    [],
  ];
  for (const list of args) {
    call('log', 0, {args: list});
  }
  expect(log).toEqual(['+NaN', '+null', '+Object', '+', '+']);
});

test('a call with an invalid time gets the time of its arrival', () => {
  // The clock stands still at 7000, so the arrival time can be compared exactly. The events are
  // handled within the loop, before the real clock returns.
  vi.useFakeTimers({now: 7000});
  for (const timestamp of ['5', 'noon', null, {}]) {
    call('log', String(timestamp), {timestamp});
  }
  vi.useRealTimers();
  // The string "5" is still read as a number. The other three aren't numbers and end up with the
  // clock's 7000.
  expect(model.messages().map(({timestamp}) => timestamp)).toEqual([5, 7000, 7000, 7000]);
});

test('two equal calls of one moment are one message', () => {
  call('log', 'a');
  call('log', 'a');
  call('log', 'a', {timestamp: 2});
  call('log', 'b');
  // The second call equals the first in time and content and is dropped. The third differs in
  // time, the fourth in text.
  expect(log).toEqual(['+a', '+a', '+b']);
});

test('a call to clear empties the console, unless the log is kept', () => {
  call('error', 'a');
  call('clear', 'b');
  // `splice(0)` also empties the log, so the check further down sees only what comes after. The
  // clearing comes before "+b" because the message that clears is added to the emptied console.
  expect(log.splice(0)).toEqual(['+a', 'cleared', '+b']);
  expect([model.messages().length, model.errors()]).toEqual([1, 0]);
  moduleSetting('preserve-console-log').set(true);
  call('clear', 'c');
  // With the log kept, a page load doesn't clear either, but it still raises the page load number.
  peer.emit('Runtime.executionContextsCleared');
  expect(log).toEqual(['+c']);
  const warning = new ConsoleMessage(null, 'other', 'warning', '');
  model.addMessage(warning);
  // The key ends with the page load number. The two clear calls and the one load have each raised
  // it, from 0 to 3.
  expect(warning.groupCategoryKey()).toBe('other:warning:log:3');
});

test('a recording, which suspends the debugger, leaves the messages, but a page that is loaded meanwhile does not', async () => {
  call('error', 'order');
  peer.emit('Debugger.scriptParsed', {scriptId: '1', url: 'app.js', executionContextId: 1});
  // Suspending the debugger must not be mistaken for a page load: the message and the error count
  // stay until the contexts are really cleared.
  await context.debuggerModel.suspendModel();
  expect([levels(), model.errors()]).toEqual([['error: error'], 1]);
  peer.emit('Runtime.executionContextsCleared');
  expect([levels(), model.errors()]).toEqual([[], 0]);
});

test('an exception that is handled later is no longer an error', () => {
  const exceptionDetails = {
    exceptionId: 4,
    text: 'Uncaught',
    exception: {type: 'object', subtype: 'error', objectId: 'e', description: 'Error: x\n  at a.js'},
    exceptionMetaData: {requestId: 'r'},
  };
  peer.emit('Runtime.exceptionThrown', {timestamp: 5, exceptionDetails});
  const [message] = model.messages();
  expect(message).toMatchObject({level: 'error', source: 'javascript', timestamp: 5});
  expect(message.getAffectedResources()).toEqual({requestId: 'r'});
  expect(message.parameters).toMatchObject([{value: 'Uncaught'}, {objectId: 'e'}]);
  peer.emit('Runtime.exceptionRevoked', {exceptionId: 4});
  // No message has the id 5, so this changes nothing: the log below has one update, and the count
  // is 0, not -1.
  peer.emit('Runtime.exceptionRevoked', {exceptionId: 5});
  expect([message.level, model.errors()]).toEqual(['verbose', 0]);
  expect(log).toEqual(['+Uncaught Error: x', '~Uncaught Error: x']);
});

test('violations are counted separately, and profiles of the app are announced', () => {
  model.addMessage(new ConsoleMessage(null, 'violation', 'error', 'slow'));
  // The source is checked before the level, so an error-level violation doesn't count as an error.
  expect([model.violations(), model.errors()]).toEqual([1, 0]);
  // The location has no column and names a script that was never reported, hence the column 0 and
  // the empty URL below.
  peer.emit('Profiler.consoleProfileStarted', {id: '1', title: 'run', location: {scriptId: '2', lineNumber: 3}});
  expect(model.messages()[1]).toMatchObject({
    messageText: "Profile 'run' started.",
    type: 'profile',
    stackTrace: {callFrames: [{scriptId: '2', lineNumber: 3, columnNumber: 0, url: ''}]},
  });
});

test('a command is shown and evaluated, and its result is announced when the console is visible', async () => {
  peer.on('Runtime.evaluate', {result: {type: 'number', value: 3}});
  const shown = vi.spyOn(Console.prototype, 'showPromise').mockResolvedValue();
  const command = model.addCommandMessage(context, '1 + 2');
  expect(command).toMatchObject({type: 'command', level: null, source: 'javascript'});
  // Subscribes before the evaluation starts, since the event is sent before the evaluating call
  // returns.
  const evaluated = model.once('CommandEvaluated');
  await model.evaluateCommandInConsole(context, command, '1 + 2', true);
  expect(await evaluated).toMatchObject({commandMessage: command, result: {value: 3}});
  expect(peer.sent('Runtime.evaluate')).toMatchObject([
    {expression: '1 + 2', objectGroup: 'console', includeCommandLineAPI: true, replMode: true, userGesture: true},
  ]);
  expect(shown).toHaveBeenCalledOnce();
  shown.mockRestore();
});

test('an object becomes a variable of the app', async () => {
  const shown = vi.spyOn(Console.prototype, 'showPromise').mockResolvedValue();
  // With the first two names taken, the object must go to `temp3` and leave the others as they
  // are.
  const global: Record<string, unknown> = {temp1: 1, temp2: 2};
  peer.on('Runtime.evaluate', {result: {type: 'object', objectId: 'global'}});
  peer.on('Runtime.callFunctionOn', ({functionDeclaration}: {functionDeclaration: string}) => {
    // Runs the function as the app's engine would.
    const save = new Function(`return (${functionDeclaration})`)();
    return {result: {type: 'string', value: save.call(global, 'saved')}};
  });
  const object = context.runtimeModel.createRemoteObject({type: 'object', objectId: 'o'});
  await model.saveToTempVariable(context, object);
  // Saving doesn't wait for the evaluation of the new variable, so the peer has to settle before
  // its commands are checked.
  await peer.settled();
  expect(global['temp3']).toBe('saved');
  expect(log).toEqual(['+temp3']);
  expect(peer.sent('Runtime.evaluate').at(-1)).toMatchObject({expression: 'temp3'});

  // A new console instance, so that only the two failures below are in its list.
  const messages = Console.instance({forceNew: true}).messages();
  peer.on('Runtime.callFunctionOn', {result: {type: 'object', description: 'TypeError'}, exceptionDetails: {}});
  await model.saveToTempVariable(context, object);
  // Without a context nothing is sent to the app, and the report has no description to append.
  await model.saveToTempVariable(null, object);
  expect(messages.map(({text}) => text)).toEqual([
    'Failed to save to temp variable. TypeError',
    'Failed to save to temp variable.',
  ]);
  shown.mockRestore();
});

test('clearing goes to the apps, too', () => {
  call('log', 'a');
  ConsoleModel.requestClearMessages();
  expect(ConsoleModel.allMessagesUnordered()).toEqual([]);
  expect(peer.methods().slice(-3)).toEqual([
    'Log.clear',
    'Runtime.discardConsoleEntries',
    'Runtime.releaseObjectGroup',
  ]);
});
