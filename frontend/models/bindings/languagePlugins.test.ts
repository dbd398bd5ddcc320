/*
 * Checks how language plugins take part in debugging WebAssembly: loading modules, mapping
 * locations, inlined frames, stepping, scopes and evaluation. Most tests use a fake plugin and a
 * fake protocol peer: they parse a module, emit a pause, and look at what the model shows and
 * which commands it sent. The last one runs a small module in Node instead. The shared variables
 * are made anew before each test, and a plugin has to be added before the module is parsed in
 * order to get it.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {resolveScopeChain} from '#models/source_map_scopes/NamesResolver.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {createBindings} from '#testing/bindings.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {parseScript} from '#testing/scripts.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import type {DebuggerLanguagePlugin, PluginValue} from './DebuggerLanguagePlugin.ts';
import type {DebuggerWorkspaceBinding} from './DebuggerWorkspaceBinding.ts';

const SOURCE = 'https://a.test/main.c';
/**
 * The plugin counts bytes from the start of the code section, and the debugger from the start of
 * the module. Offset 25 for the plugin is therefore column 125 of a raw location.
 */
const CODE_OFFSET = 100;

let binding: DebuggerWorkspaceBinding;
let target: Target;
let peer: ProtocolPeer;
let model: DebuggerModel;

beforeEach(async () => {
  createSettings();
  registerModels();
  // Drops earlier messages, since the tests compare the whole log or its last entry.
  Console.removeInstance();
  vi.stubGlobal('window', new EventTarget());
  binding = createBindings().debuggerWorkspaceBinding;
  ({target, peer} = createTarget());
  model = target.model(DebuggerModel)!;
  // Lets the traffic caused by creating the target finish before a test begins.
  await peer.settled();
});

/**
 * Special cases of evaluation. The address 0 of `list` must still count as an address, `held` has
 * to be read by the runtime, and the index of `injected` is text that must never become part of an
 * expression.
 */
const values: Record<string, PluginValue> = {
  list: {type: 'array', description: 'int[1]', objectId: 'list', hasChildren: true, linearMemoryAddress: 0},
  held: {type: 'reftype', valueClass: 'operand', index: 2},
  injected: {type: 'reftype', valueClass: 'local', index: '0]; attack()//' as never},
};

/** The source has five lines, each with ten bytes of code. */
function addPlugin(overrides: Partial<DebuggerLanguagePlugin> = {}): DebuggerLanguagePlugin {
  const plugin: DebuggerLanguagePlugin = {
    name: 'C',
    handleScript: script => script.isWasm(),
    createPageResourceLoadInitiator: () => ({target, frameId: null, initiatorUrl: null}),
    addRawModule: vi.fn(async () => [SOURCE]),
    removeRawModule: vi.fn(async () => {}),
    rawLocationToSourceLocation: async ({codeOffset}) =>
      codeOffset <= 50 ? [{sourceFileURL: SOURCE, lineNumber: Math.floor(codeOffset / 10), columnNumber: -1}] : [],
    sourceLocationToRawLocation: async ({lineNumber}) =>
      lineNumber < 5 ? [{startOffset: lineNumber * 10, endOffset: lineNumber * 10 + 10}] : [],
    getScopeInfo: async type => ({type, typeName: type.toUpperCase()}),
    listVariablesInScope: async () => [
      {scope: 'local', name: 'ns::y', nestedName: ['ns', 'y']},
      ...Object.keys(values).map(name => ({scope: 'local', name})),
      {scope: 'global', name: 'broken'},
    ],
    // Two entries for one function mean that its physical frame is shown as two, the innermost
    // first.
    getFunctionInfo: async () => ({frames: [{name: 'inlined'}, {name: 'main'}]}),
    // Skipped when stepping out of the inlined function; the ranges of the callees below are
    // skipped when stepping over.
    getInlinedFunctionRanges: async () => [{startOffset: 10, endOffset: 30}],
    getInlinedCalleesRanges: async () => [{startOffset: 40, endOffset: 50}],
    getMappedLines: async () => [0, 1],
    // Names without an entry in `values` give an "int" that has the name as its description, so a
    // test can see which name was evaluated.
    evaluate: async name =>
      name === 'broken'
        ? Promise.reject(new Error('optimized out'))
        : (values[name] ?? {type: 'int', description: name}),
    getProperties: async () => [{name: '0', value: {type: 'int', description: '7'}}],
    releaseObject: async () => {},
    ...overrides,
  };
  binding.pluginManager.addPlugin(plugin);
  return plugin;
}

async function parseModule(): Promise<Script> {
  const script = parseScript(target, 'https://a.test/main.wasm', {
    scriptLanguage: 'WebAssembly',
    codeOffset: CODE_OFFSET,
  });
  // The plugin must have finished with the module before a test asks for locations.
  await binding.pluginManager.getSourcesForScript(script);
  return script;
}

function emitPause({scriptId}: Script, offset: number, reason = 'other'): void {
  const at = (offset: number) => ({scriptId, lineNumber: 0, columnNumber: CODE_OFFSET + offset});
  const frame = {
    callFrameId: 'top',
    functionName: '$main',
    location: at(offset),
    functionLocation: at(0),
    scopeChain: [],
  };
  peer.emit('Debugger.paused', {reason, callFrames: [frame]});
}

async function pause(script: Script, offset: number): Promise<CallFrame> {
  emitPause(script, offset);
  // The model announces the pause only after `emitPause` has returned, so listening from here on
  // is early enough.
  await model.once('DebuggerPaused');
  return model.callFrames![0];
}

const placeOf = async (script: Script, offset: number) =>
  (await binding.rawLocationToUILocation(model.createRawLocation(script, 0, CODE_OFFSET + offset)))?.linkText();
const logged = () =>
  Console.instance()
    .messages()
    .map(({level, text}) => `${level}: ${text}`);

test('the first plugin gets a module once for all its scripts; when it is removed, the next one gets it', async () => {
  const [first, second] = [addPlugin(), addPlugin({name: 'Empty', addRawModule: async () => []})];
  // Two scripts with the same URL share one module.
  const [, script] = [await parseModule(), await parseModule()];
  expect(first.addRawModule).toHaveBeenCalledOnce();
  expect([await placeOf(script, 25), await placeOf(script, 60)]).toEqual(['main.c:3', 'main.wasm:0xa0']);

  const file = await binding.uiSourceCodeForDebuggerLanguagePluginSourceURLPromise(model, SOURCE);
  const columns = (locations: Array<{columnNumber: number}>) => locations.map(({columnNumber}) => columnNumber);
  expect(columns(await binding.uiLocationToRawLocations(file, 2))).toEqual([120, 120]);
  expect(await binding.uiLocationToRawLocations(file, 7)).toEqual([]);
  const ranges = await binding.uiLocationRangeToRawLocationRanges(file, new TextRange(1, 0, 2, 0));
  expect(columns(ranges.map(({start}) => start))).toEqual([110, 110]);
  expect([await binding.getMappedLines(file), binding.supportsConditionalBreakpoints(file)]).toEqual([
    new Set([0, 1]),
    false,
  ]);

  // The second plugin now loads the module but finds no sources, so the same offset is shown in
  // the module.
  binding.pluginManager.removePlugin(first);
  expect(await placeOf(script, 25)).toMatch(/main.wasm/);
  expect(logged()).toEqual([
    'info: [C] Loading debug symbols for https://a.test/main.wasm...',
    'info: [C] Loaded debug symbols for https://a.test/main.wasm, found 1 source file(s)',
    'info: [Empty] Loading debug symbols for https://a.test/main.wasm...',
    "warning: [Empty] Loaded debug symbols for https://a.test/main.wasm, but didn't find any source files",
  ]);
  model.globalObjectCleared();
  // The removed plugin is no longer told that the module has gone; its successor is told once,
  // although there were two scripts.
  expect([first, second].map(plugin => vi.mocked(plugin.removeRawModule).mock.calls.length)).toEqual([0, 1]);
});

test.each<[keyof DebuggerLanguagePlugin, string]>([
  ['addRawModule', 'error: [C] Failed to load debug symbols for https://a.test/main.wasm (broken)'],
  ['rawLocationToSourceLocation', 'error: Error in debugger language plugin: broken'],
])('a failure in %s is logged, and the next layer answers', async (operation, message) => {
  addPlugin({[operation]: () => Promise.reject(new Error('broken'))});
  // With no answer from the plugin, offset 0 is shown as the module's byte 100, or 0x64.
  expect(await placeOf(await parseModule(), 0)).toBe('main.wasm:0x64');
  expect(logged().at(-1)).toBe(message);
});

test('a pause shows inlined frames, and steps skip code without a source of its own', async () => {
  addPlugin();
  const script = await parseModule();
  const frame = await pause(script, 15);
  const frames = () =>
    model.callFrames!.map(({functionName, inlineFrameIndex}) => `${inlineFrameIndex} ${functionName}`);
  // Setting the URL during the pause must not expand the frames a second time: there are still
  // two.
  await model.setDebugInfoURL(script, '');
  expect(frames()).toEqual(['0 inlined', '1 main']);
  const stopId = binding.pluginManager.stopIdForCallFrame(frame);

  // An inlined function has no physical frame to leave, so stepping out is sent as a step over
  // that skips its range, 10 to 30 plus 100.
  await model.stepOut();
  await model.stepOver();
  const range = (start: number, end: number) => ({start: {columnNumber: start}, end: {columnNumber: end}});
  expect(peer.sent('Debugger.stepOver')).toMatchObject([
    {skipList: [range(110, 130)]},
    {skipList: [range(110, 120), range(140, 150)]},
  ]);
  peer.emit('Debugger.resumed');
  // A stop ID is valid only during its pause.
  expect(binding.pluginManager.callFrameForStopId(stopId)).toBeUndefined();
  emitPause(script, 70, 'step');
  // Offset 70 has no source. As the pause came from a step, the model steps on by itself, which
  // makes the third command.
  await vi.waitFor(() => expect(peer.sent('Debugger.stepOver')).toHaveLength(3));
});

test('a frame tells which files of its debug information are missing', async () => {
  // Returned both for the module and for the function, because the script's file and the frame
  // report missing files separately.
  const missing = async () => ({missingSymbolFiles: ['main.dwo']});
  addPlugin({addRawModule: missing, getFunctionInfo: missing});
  const script = await parseModule();
  expect((await pause(script, 0)).missingDebugInfoDetails).toMatchObject({
    details: 'The debug information for function $main is incomplete',
    resources: [{resourceUrl: 'main.dwo'}],
  });
  expect(await binding.scriptFile(binding.uiSourceCodeForScript(script)!, model)?.missingSymbolFiles()).toHaveLength(1);
});

test('scopes and evaluations come from the plugin', async () => {
  // The variable "broken" makes its scope log one warning, which is expected here.
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
  peer.on('Debugger.evaluateOnCallFrame', {result: {type: 'number', value: 5}});
  addPlugin();
  const frame = await pause(await parseModule(), 0);
  const propertiesOf = async (object?: RemoteObject) => (await object!.getAllProperties(false, false)).properties!;
  const describe = async (object?: RemoteObject) =>
    (await propertiesOf(object)).map(({name, value}) => `${name}: ${value?.description}`);

  const [local, global] = await resolveScopeChain(frame);
  expect([local.typeName(), await describe(global.object())]).toEqual(['LOCAL', ['broken: undefined']]);
  // The namespace is last although the plugin lists "ns::y" first. The 5 for `held` is the peer's
  // answer.
  expect(await describe(local.object())).toEqual(['list: int[1]', 'held: 5', 'injected: undefined', 'ns: namespace']);
  // Only `held` led to a request. For `injected` no expression was made.
  expect(peer.sent('Debugger.evaluateOnCallFrame').map(({expression}) => expression)).toEqual([
    "(typeof stack === 'undefined' ? operands : stack)[2]",
  ]);
  // Skips `held` and `injected`, the second and third properties.
  const [{value: list}, , , {value: namespace}] = await propertiesOf(local.object());
  expect([list?.subtype, list?.isLinearMemoryInspectable(), await describe(list), await describe(namespace)]).toEqual([
    'array',
    true,
    ['0: 7'],
    ['y: ns::y'],
  ]);

  // Evaluated directly, the same failure is told as an exception instead of an undefined value.
  expect(await frame.evaluate({expression: 'broken'})).toMatchObject({
    object: {description: 'optimized out'},
    exceptionDetails: {text: 'Uncaught'},
  });
  // The plugin can't promise that an evaluation has no side effects, so it is refused even for a
  // variable that would work.
  expect(await frame.evaluate({expression: 'list', throwOnSideEffect: true})).toEqual({
    error: 'Cannot guarantee side-effect freedom',
  });
});

test('in a real module, a breakpoint in the source pauses, and the plugin reads values of the runtime', async () => {
  // The fake target makes way for the one of the Node process.
  target.dispose('closed');
  const plugin = addPlugin({
    // The offsets in the code section at which the function's first two instructions begin. Each is on a line of its
    // own.
    rawLocationToSourceLocation: async ({codeOffset}) => [
      {sourceFileURL: SOURCE, lineNumber: codeOffset < 5 ? 0 : 1, columnNumber: -1},
    ],
    sourceLocationToRawLocation: async ({lineNumber}) => [
      lineNumber ? {startOffset: 5, endOffset: 9} : {startOffset: 3, endOffset: 5},
    ],
    // Local 1 is the second parameter of `add`, here 22.
    evaluate: async () => ({type: 'reftype', valueClass: 'local', index: 1}),
  });
  // Exports `add`: local.get 0, local.get 1, i32.add.
  const hex = '0061736d0100000001070160027f7f017f030201000707010361646400000a09010700200020016a0b';
  const attached = await attachToNode(
    `const {add} = new WebAssembly.Instance(new WebAssembly.Module(Buffer.from('${hex}', 'hex'))).exports;
    debugger;
    add(20, 22);`,
  );
  model = attached.target.model(DebuggerModel)!;
  // Runs to the `debugger` statement. The module exists by then, but `add` hasn't been called, so
  // a breakpoint can still be set in time.
  model.resume();
  await model.once('DebuggerPaused');
  const file = await binding.uiSourceCodeForDebuggerLanguagePluginSourceURLPromise(model, SOURCE);
  // The plugin must receive the bytes of the module unchanged.
  expect(Buffer.from(vi.mocked(plugin.addRawModule).mock.calls[0][2].code!).toString('hex')).toBe(hex);

  // Awaits the update as well, so that the runtime has the breakpoint before the program goes on.
  await (
    await BreakpointManager.instance().setBreakpoint(file, 1, undefined, '', true, false, 'USER_ACTION')
  )?.updateBreakpoint();
  model.resume();
  const [frame] = (await model.once('DebuggerPaused')).callFrames!;
  expect([frame.functionName, (await binding.rawLocationToUILocation(frame.location()))?.linkText()]).toEqual([
    'inlined',
    'main.c:2',
  ]);
  const {object} = (await frame.evaluate({expression: 'second'})) as {object: RemoteObject};
  // The runtime presents a WebAssembly local as an object with the number in its property "value".
  expect((await object.getOwnProperties(false)).properties?.find(({name}) => name === 'value')?.value?.value).toBe(22);
});
