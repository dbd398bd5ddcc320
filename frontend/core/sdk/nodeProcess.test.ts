/*
 * Drives the debugger, runtime and console models against a small program in a Node process.
 * Before each test, the program is started and run to its first `debugger` statement, so each test
 * begins paused inside `price`. The tests then step, evaluate, set breakpoints or edit the script,
 * and compare the outcome with values that follow from the program's text. Line numbers are
 * zero-based and count from the start of that text.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {EvaluationResult} from '#core/sdk/runtime/RuntimeModel.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {canEditScripts} from '#testing/canEditScripts.ts';
import type {RealNode} from '#testing/real/launch.mjs';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {registerModels} from './registerModels.ts';

// Tests against a real engine: a Node process with its inspector enabled.

const sourceMap = {version: 3, sources: ['shop.ts'], sourcesContent: ['let net: number;'], names: [], mappings: 'AAAA'};
const source = `function price(item, factor) {
  let net = item.net * factor;
  debugger;
  net++;
  return net;
}
let factor = 0, sold = 0; globalThis.paid = []; globalThis.state = () => [factor, sold];
globalThis.selling = setInterval(() => { paid.push(price({net: 2}, 3)); }, 10);
//# ${'sourceMappingURL'}=data:application/json;base64,${btoa(JSON.stringify(sourceMap))}
`;

let node: RealNode;
let url: string;
let model: DebuggerModel;

beforeEach(async () => {
  createSettings();
  registerModels();
  const attached = await attachToNode({'shop.js': source});
  ({node} = attached);
  ({url} = node);
  model = attached.target.model(DebuggerModel) as DebuggerModel;
  // Leaves the program in the first call of `price`, with `net` at 6 and `paid` still empty.
  await nextPause(() => model.resume());
}, 60_000);

/** Runs the action and waits for the next pause. */
async function nextPause(act: () => unknown): Promise<void> {
  // Listens before acting; a pause that came during the action would otherwise be missed and the
  // test would hang.
  const paused = model.once('DebuggerPaused');
  act();
  await paused;
}

/**
 * Gives the error instead of throwing, so a failed evaluation shows up in the comparison.
 */
const resultOf = (result: EvaluationResult) => ('object' in result ? result.object.value : result.error);
const evaluate = async (expression: string) => resultOf(await model.evaluateOnSelectedCallFrame({expression}));
/**
 * Maps names to plain values. An object has no value here and is represented by its type, as in
 * `item: 'object'`.
 */
const variables = async (object: RemoteObject) =>
  Object.fromEntries(
    (await object.getAllProperties(false, false)).properties!.map(({name, value}) => [
      name,
      value?.value ?? value?.type,
    ]),
  );
const topLine = () => model.debuggerPausedDetails()!.callFrames[0].location().lineNumber;
const theScript = () => model.scriptsForSourceURL(url)[0] as Script;

test('pauses at a debugger statement, steps, and reads and changes variables', async () => {
  const [top] = model.callFrames!;
  expect([top.functionName, top.script, topLine()]).toEqual(['price', theScript(), 2]);
  expect(model.selectedCallFrame()).toBe(top);
  expect(top.scopeChain().map(scope => scope.typeName())).toEqual(['Local', 'Closure', 'Global']);

  const scope = top.localScope()!;
  expect(await variables(scope.object())).toEqual({item: 'object', factor: 3, net: 6});
  expect(await evaluate('net + factor')).toBe(9);
  // The new value is an expression evaluated in the frame: 12 * 3 + 5 = 41. No result means no
  // error.
  expect(await scope.object().setPropertyValue('net', '12 * factor + 5')).toBeUndefined();
  expect(await evaluate('net')).toBe(41);
  expect(await scope.object().setPropertyValue('item', '({net: 8})')).toBeUndefined();
  // The properties are fetched again to get the object that has just been assigned.
  const item = (await scope.object().getAllProperties(false, false)).properties!.find(({name}) => name === 'item')!;
  expect(await variables(item.value!)).toMatchObject({net: 8});

  await nextPause(() => model.stepOver());
  await nextPause(() => model.stepOver());
  expect(topLine()).toBe(4);
  // At the return, the innermost scope offers the pending result as an extra property: 41 + 1 =
  // 42.
  const [returnValue] = model.callFrames![0].scopeChain()[0].extraProperties();
  expect([returnValue.name, returnValue.value?.value]).toEqual(['Return value', 42]);
  // Replaces what the caller receives, which `paid[0]` confirms below.
  expect(await returnValue.setSyntheticValue('7')).toBe(true);

  await nextPause(() => model.stepOut());
  expect(topLine()).toBe(7);
  // The first call has to finish and push its result before it can be read, so this runs on to the
  // pause in the second call.
  await nextPause(() => model.resume());
  expect(await evaluate('paid[0]')).toBe(7);
  const resumed = model.once('DebuggerResumed');
  model.resume();
  await resumed;
});

test('a step into asynchronous code ends in the program, not in what Node runs for each promise', async () => {
  await model
    .target()
    .runtimeAgent()
    .invoke_evaluate({
      expression: `clearInterval(selling); setTimeout(async () => {
      debugger;
      await load();
      await new Promise(resolve => resolve());
    });
    async function load() {
      await null;
    }`,
    });
  await nextPause(() => model.resume());
  const lines = [];
  for (let step = 0; step < 7; step++) {
    await nextPause(() => model.scheduleStepIntoAsync());
    lines.push(topLine());
  }
  expect(lines).toEqual([2, 6, 7, 3, 3, 3, 4]);

  // Behind the program's last line, there may be hundreds of hooks before its next one.
  await nextPause(() => model.scheduleStepIntoAsync());
  expect(model.callFrames![0].script.sourceURL).toBe('node:internal/async_hooks');
});

test('a command in the Console shows in the scopes, also where an inner variable hides one', async () => {
  // These scope objects are read both before and after the command, without a new pause in
  // between.
  const [local, closure] = model.callFrames![0].scopeChain();
  expect(await variables(closure.object())).toMatchObject({factor: 0, sold: 0});
  const invalidated = vi.fn();
  model.addEventListener('ScopesInvalidated', invalidated);
  // Lets the command run without bringing up the Console.
  vi.spyOn(Console.prototype, 'showPromise').mockResolvedValue();
  const [context] = model.runtimeModel().executionContexts();
  const command = 'net = 41; factor = 5; sold = 9';
  const consoleModel = model.target().model(ConsoleModel)!;
  const message = consoleModel.addCommandMessage(context, command);
  await consoleModel.evaluateCommandInConsole(context, message, command, true);
  expect(invalidated).toHaveBeenCalledOnce();
  // The assignment to `factor` reaches the parameter, the innermost variable of that name. The
  // outer one stays 0, while `sold` exists only outside and changes there.
  expect(await variables(local.object())).toEqual({item: 'object', factor: 5, net: 41});
  expect(await variables(closure.object())).toMatchObject({factor: 0, sold: 9});
});

test('breakpoints work in a file, and "continue to here" shows no other pause', async () => {
  // The condition sees the parameter, which is 3. Without a column, the breakpoint lands on the
  // first statement of the line, after two spaces.
  const {breakpointId, locations} = await model.setBreakpointByURL(url, 3, undefined, 'factor === 3');
  expect(locations.map(({lineNumber, columnNumber}) => [lineNumber, columnNumber])).toEqual([[3, 2]]);
  await nextPause(() => model.resume());
  expect([topLine(), model.debuggerPausedDetails()!.breakpointIds]).toEqual([3, [breakpointId]]);
  // Otherwise later calls would stop here too.
  await model.removeBreakpoint(breakpointId!);

  const script = theScript();
  const possible = await model.getPossibleBreakpoints(
    model.createRawLocation(script, 4),
    model.createRawLocation(script, 5),
    false,
  );
  expect(possible.map(({columnNumber, type}) => [columnNumber, type])).toEqual([[13, 'return']]);
  const pauses = vi.fn();
  model.addEventListener('DebuggerPaused', pauses);
  // Reaching the location is reported through the callback, and no `DebuggerPaused` is dispatched.
  await new Promise<void>(resolve => possible[0].continueToLocation(resolve));
  expect(pauses).not.toHaveBeenCalled();
});

test('scripts have their text, their source map and their functions, and are edited as they run if the engine can', async () => {
  const script = theScript();
  expect(ContentData.textOr(await script.requestContentData(), '')).toContain('let net = item.net * factor');
  // The search ignores case and takes `++` literally, not as a regular expression.
  expect((await script.searchInContent('NET++', false, false)).map(({lineNumber}) => lineNumber)).toEqual([3]);
  const map = await model.sourceMapManager().sourceMapForClientPromise(script);
  // The source name in the map is relative and resolves against the address of the script.
  const typescript = url.replace('.js', '.ts');
  expect(map?.sourceURLs()).toEqual([typescript]);
  expect(map?.embeddedContentByURL(typescript)).toBe('let net: number;');

  const result = await model.evaluateOnSelectedCallFrame({expression: 'price'});
  const details = 'object' in result ? await model.functionDetailsPromise(result.object) : null;
  expect([details?.functionName, details?.location?.script(), details?.location?.lineNumber]).toEqual([
    'price',
    script,
    0,
  ]);

  // Leaves `price` before the edit, so the function to be changed is no longer on the stack.
  await nextPause(() => model.stepOut());
  const edited = vi.fn();
  model.addEventListener('ScriptSourceWasEdited', edited);
  const newSource = source.replace('net++', 'net += 100');
  const canEdit = await canEditScripts(node);
  if (canEdit) {
    expect(await script.editSource(newSource)).toMatchObject({changed: true, status: 'Ok'});
    // The same text again changes nothing and dispatches no second event.
    expect(await script.editSource(newSource)).toEqual({changed: false, status: 'Ok'});
  } else {
    await expect(script.editSource(newSource)).rejects.toThrow('Script#editSource failed');
  }
  expect(edited).toHaveBeenCalledTimes(canEdit ? 1 : 0);
  expect(ContentData.textOr(await script.requestContentData(), '')).toBe(canEdit ? newSource : source);
  // The first resumption ends in the second call, the next one lets that call finish. With the
  // edit it pushes 6 + 100 = 106, without it 7.
  await nextPause(() => model.resume());
  await nextPause(() => model.resume());
  expect(await evaluate('paid.at(-1)')).toBe(canEdit ? 106 : 7);
});
