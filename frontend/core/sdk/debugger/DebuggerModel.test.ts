/*
 * Tests the debugger model, with its frames, scopes and locations, against a `ProtocolPeer` that
 * plays the runtime. `start` creates a target and waits until its model is enabled. After that,
 * `parse` and `pause` send the events of a runtime, while `commands` and `peer.sent` show what the
 * model has asked for. The variables `target`, `peer`, `model` and `events` are shared by the
 * helpers and replaced for each use. Tests that need other settings or replies prepare them before
 * the model is created.
 */
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {ProtocolFailure, type ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {COND_BREAKPOINT_SOURCE_URL, DebuggerModel, type EventTypes} from './DebuggerModel.ts';
import {DebuggerPausedDetails} from './DebuggerPausedDetails.ts';
import {type Location, mergeLocationRanges} from './Location.ts';

const URL = 'http://shop.example/app.js';

let target: Target;
let peer: ProtocolPeer;
let model: DebuggerModel;
let events: string[];

/**
 * Starts a new list, so only events after this call count. All names share the list, which lets a
 * test check their order. The model has to exist already.
 */
function listen(...names: Array<keyof EventTypes>): void {
  events = [];
  for (const name of names) {
    model.addEventListener(name, () => events.push(name));
  }
}

async function start(type: Type = Type.FRAME): Promise<void> {
  ({target, peer} = createTarget({type}));
  // The reply has to be in place before the requests settle, as the model learns its id `d1` from
  // it.
  peer.on('Debugger.enable', {debuggerId: 'd1'});
  model = target.model(DebuggerModel)!;
  await peer.settled();
}

beforeEach(() => {
  // There is no page here. A plain event target is enough for the window event that a test of
  // pauses listens for.
  vi.stubGlobal('window', new EventTarget());
  // The model reads its settings when it is enabled. A test that needs other values calls
  // `createSettings` again before it creates the target.
  createSettings();
  registerModels();
  // The flag is static and would otherwise carry over from one test to the next.
  DebuggerModel.shouldResyncDebuggerId = false;
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * By default the script covers 0:0 to 9:5 of the same URL. Repeated calls with new ids thus give
 * several scripts for one URL.
 */
const parse = (scriptId: string, event: Partial<Protocol.Debugger.ScriptParsedEvent> = {}) =>
  peer.emit('Debugger.scriptParsed', {
    scriptId,
    url: URL,
    startLine: 0,
    startColumn: 0,
    endLine: 9,
    endColumn: 5,
    ...event,
  });
const frame = (functionName: string, scriptId = '1', more: object = {}) => ({
  callFrameId: functionName,
  functionName,
  location: {scriptId, lineNumber: 3},
  functionLocation: {scriptId, lineNumber: 2, columnNumber: 1},
  scopeChain: [],
  this: {type: 'undefined'},
  ...more,
});
/**
 * The model handles a pause in several asynchronous steps. Once the peer has settled, the pause is
 * either shown or passed over.
 */
async function pause(event: object = {}): Promise<void> {
  peer.emit('Debugger.paused', {callFrames: [frame('pay')], reason: 'other', ...event});
  await peer.settled();
}
const commands = () => peer.methods().filter(method => method.startsWith('Debugger.'));

describe('enabling', () => {
  test('sends the settings along and is ready with the reply', async () => {
    createSettings({'pause-on-caught-exception': true, 'breakpoints-active': false});
    // Set only while the model is being enabled and cleared right after, because the parameter is
    // shared by all tests.
    Runtime.setQueryParamForTesting('ws', 'somewhere');
    await start();
    Runtime.setQueryParamForTesting('ws', '');
    // The last command is there only because breakpoints are switched off. With the default
    // settings, the list ends with the depth of the asynchronous stacks.
    expect(commands()).toEqual([
      'Debugger.enable',
      'Debugger.setPauseOnExceptions',
      'Debugger.setAsyncCallStackDepth',
      'Debugger.setBreakpointsActive',
    ]);
    expect(peer.sent('Debugger.enable')).toEqual([{maxScriptsCacheSize: 10_000_000}]);
    expect([model.debuggerEnabled(), model.isReadyToPause(), model.scripts(), model.isPaused()]).toEqual([
      true,
      true,
      [],
      false,
    ]);
    expect(await DebuggerModel.modelForDebuggerId('d1')).toBe(model);

    // Start has sent `caught`. Uncaught exceptions now join them, which makes `all`, and the third
    // setting sends the same state once more. Switching off asynchronous traces changes the depth
    // from 32 to 0.
    moduleSetting('pause-on-uncaught-exception').set(true);
    moduleSetting('pause-on-exception-enabled').set(true);
    moduleSetting('disable-async-stack-traces').set(true);
    const states = peer.sent('Debugger.setPauseOnExceptions').map(({state}) => state);
    expect([states, peer.sent('Debugger.setAsyncCallStackDepth')]).toEqual([
      ['caught', 'all', 'all'],
      [{maxDepth: 32}, {maxDepth: 0}],
    ]);
    await peer.settled();
    target.dispose('');
    const count = peer.requests.length;
    // A disposed model must no longer listen to the settings, so this change may not cause another
    // request.
    moduleSetting('pause-on-uncaught-exception').set(false);
    expect([peer.requests.length, await DebuggerModel.modelForDebuggerId('d1')]).toEqual([count, null]);
  });

  test('pauses on all exceptions if the runtime knows no state for caught ones only', async () => {
    createSettings({'pause-on-caught-exception': true});
    ({target, peer} = createTarget());
    // Plays a runtime that refuses `caught`. The model then has to ask for `all`, as it would
    // otherwise miss the caught exceptions that the user wants to stop at.
    peer.on('Debugger.setPauseOnExceptions', ({state}) => {
      if (state === 'caught') {
        throw new ProtocolFailure('Unknown pause on exceptions mode: caught');
      }
      return {};
    });
    target.model(DebuggerModel);
    await peer.settled();
    expect(peer.sent('Debugger.setPauseOnExceptions').map(({state}) => state)).toEqual(['caught', 'all']);
  });

  test('that fails leaves the debugger disabled, and its events are ignored', async () => {
    ({target, peer} = createTarget());
    peer.on('Debugger.enable', () => {
      throw new ProtocolFailure('no');
    });
    model = target.model(DebuggerModel)!;
    // Added before the peer settles, so that an event sent during the failed attempt would be
    // noticed too.
    listen('DebuggerWasDisabled', 'DebuggerIsReadyToPause', 'ParsedScriptSource');
    await peer.settled();
    parse('1');
    expect([model.debuggerEnabled(), model.scripts(), events]).toEqual([false, [], []]);
  });

  test('happens again after a suspension, which forgets all scripts', async () => {
    await start();
    parse('1');
    await pause();
    // Listening starts after the script and the pause, so the list holds just what the suspension
    // and the return from it cause.
    listen('GlobalObjectCleared', 'DebuggerWasDisabled', 'DebuggerWasEnabled', 'DebuggerIsReadyToPause');
    await model.suspendModel();
    expect([model.scripts(), model.isPaused(), model.selectedCallFrame(), model.debuggerId()]).toEqual([
      [],
      false,
      null,
      null,
    ]);
    // The app was paused, so the suspension sends `resume` as well, after `disable`. The first of
    // the three commands is still from the start.
    expect(commands().slice(-3)).toEqual(['Debugger.setAsyncCallStackDepth', 'Debugger.disable', 'Debugger.resume']);
    await model.resumeModel();
    expect(events).toEqual([
      'GlobalObjectCleared',
      'DebuggerWasDisabled',
      'DebuggerWasEnabled',
      'DebuggerIsReadyToPause',
    ]);
  });

  test('frames that moved have their ids asked for again', async () => {
    await start();
    // From now on the peer answers with another id, but the model still knows itself as `d1`. The
    // lookup of `d2` finds nothing until the flag allows the ids to be asked for again. That
    // happens once, then the flag is false.
    peer.on('Debugger.enable', {debuggerId: 'd2'});
    expect(await DebuggerModel.modelForDebuggerId('d2')).toBeNull();
    DebuggerModel.shouldResyncDebuggerId = true;
    expect(await DebuggerModel.modelForDebuggerId('d2')).toBe(model);
    expect([DebuggerModel.shouldResyncDebuggerId, model.debuggerId()]).toEqual([false, 'd2']);
  });
});

describe('a pause', () => {
  beforeEach(async () => {
    await start();
    parse('1');
  });

  test('is announced with its frames, and over when the app runs', async () => {
    listen('DebuggerPaused', 'CallFrameSelected', 'DebuggerResumed');
    const heard = vi.fn();
    window.addEventListener('RorEzuvu.DebuggerPaused', heard);
    model.pause();
    // A skip that is still in force would swallow the pause, so `setSkipAllPauses` has to come
    // before the request.
    expect([model.isPausing(), commands().slice(-2)]).toEqual([true, ['Debugger.setSkipAllPauses', 'Debugger.pause']]);
    const thrown = {type: 'string', value: 'oops'};
    // No script has the id 9, so the middle frame is left out. The thrown value belongs to the
    // first frame only.
    await pause({callFrames: [frame('pay'), frame('unknown', '9'), frame('main')], reason: 'exception', data: thrown});
    expect(model.callFrames!.map(({functionName, exception}) => [functionName, exception?.value])).toEqual([
      ['pay', 'oops'],
      ['main', undefined],
    ]);
    expect([model.isPausing(), model.isPaused(), model.selectedCallFrame()]).toEqual([
      false,
      true,
      model.callFrames![0],
    ]);
    peer.emit('Debugger.resumed');
    expect([model.isPaused(), model.selectedCallFrame()]).toEqual([false, null]);
    // The selection changes twice: to the top frame when the pause is shown, and to none when the
    // app goes on.
    expect(events).toEqual(['DebuggerPaused', 'CallFrameSelected', 'CallFrameSelected', 'DebuggerResumed']);
    expect(heard).toHaveBeenCalledOnce();
    await expect(model.evaluateOnSelectedCallFrame({expression: '1'})).rejects.toThrow('No call frame selected');
  });

  test('that is over before its frames are known is never shown', async () => {
    listen('DebuggerPaused', 'DebuggerResumed');
    // Holds back the expanded frames until the test calls it, so that the app can resume in
    // between.
    let finish = () => {};
    model.setExpandCallFramesCallback(
      callFrames =>
        new Promise(resolve => {
          finish = () => resolve(callFrames);
        }),
    );
    await pause();
    peer.emit('Debugger.resumed');
    // The frames arrive when the pause is already over. Showing them now would present a running
    // app as paused.
    finish();
    await peer.settled();
    expect([events, model.isPaused()]).toEqual([['DebuggerResumed'], false]);
  });

  test('can be skipped; the model then repeats the step', async () => {
    listen('DebuggerPaused');
    // This pause comes before the callback is set, so it is shown. It gives the step a function to
    // start from.
    await pause();
    const before = vi.fn(async () => false);
    model.setBeforePausedCallback(before);
    await model.stepOver();
    await pause();
    expect(before).toHaveBeenCalledExactlyOnceWith(
      expect.any(DebuggerPausedDetails),
      expect.objectContaining({lineNumber: 2}),
    );
    // The callback answers false, so the second pause isn't shown. The step that led to it is sent
    // again, which makes two equal commands.
    expect([events, commands().slice(-2)]).toEqual([['DebuggerPaused'], ['Debugger.stepOver', 'Debugger.stepOver']]);
  });

  test('before a script runs is used to set breakpoints, then the script continues', async () => {
    listen('DebuggerPaused');
    const synchronize = vi.fn(async () => {});
    model.setSynchronizeBreakpointsCallback(synchronize);
    // The runtime stops here before the first statement of script 1. The user must not see this
    // stop, and the script may only go on after its breakpoints are set.
    await pause({reason: 'instrumentation', data: {scriptId: '1'}});
    expect(synchronize).toHaveBeenCalledExactlyOnceWith(model.scriptForId('1'));
    expect([events, commands().at(-1)]).toEqual([[], 'Debugger.resume']);
  });

  test('shows the functions of the source where its map knows them', async () => {
    experiments.enableForTest('use-source-map-scopes');
    // The map turns each frame into two, as if two functions had been merged into one. Script 2
    // has no map, so its frame stays single and the result is `pay`, `pay`, `main`.
    const sourceMap = {hasScopeInfo: () => true, expandCallFrame: vi.fn(callFrame => [callFrame, callFrame])};
    vi.spyOn(model.sourceMapManager(), 'sourceMapForClientPromise').mockImplementation(
      async script => (script.scriptId === '1' ? sourceMap : undefined) as never,
    );
    parse('2');
    await pause({callFrames: [frame('pay'), frame('main', '2')]});
    experiments.disableForTest('use-source-map-scopes');
    expect(model.callFrames!.map(({functionName}) => functionName)).toEqual(['pay', 'pay', 'main']);
  });

  test('at the location of "continue to here" is reported to the caller; anywhere else it is shown', async () => {
    listen('DebuggerPaused');
    const reached = vi.fn();
    // The same place as in the default frame, whose missing column counts as 0.
    const place = model.createRawLocationByURL(URL, 3, 0)!;
    place.continueToLocation(reached);
    await pause();
    expect([reached.mock.calls.length, events]).toEqual([1, []]);
    place.continueToLocation(reached);
    await pause({callFrames: [frame('main', '1', {location: {scriptId: '1', lineNumber: 4}})]});
    expect([reached.mock.calls.length, events]).toEqual([1, ['DebuggerPaused']]);
  });

  test('steps skip merged ranges; to do so, a step out becomes a step over', async () => {
    const range = (from: number, to: number) => ({
      start: model.createRawLocationByScriptId('1', from),
      end: model.createRawLocationByScriptId('1', to),
    });
    await pause();
    // Without ranges to skip, a step out is sent as it is.
    await model.stepOut();
    expect(commands().at(-1)).toBe('Debugger.stepOut');
    const compute = vi.fn(async () => [range(5, 6), range(2, 5)]);
    model.setComputeAutoStepRangesCallback(compute);
    const skipList = [{scriptId: '1', start: {lineNumber: 2, columnNumber: 0}, end: {lineNumber: 6, columnNumber: 0}}];
    // The protocol accepts a list of ranges to skip for steps over and into, but not for steps
    // out. That is why this step is sent as a step over.
    await model.stepOut();
    expect(peer.sent('Debugger.stepOver')).toEqual([{skipList}]);
    await model.stepInto();
    await model.scheduleStepIntoAsync();
    expect(peer.sent('Debugger.stepInto')).toEqual([
      {breakOnAsyncCall: false, skipList},
      {breakOnAsyncCall: true, skipList},
    ]);
    // The callback hears of the step that the user has chosen, even where another command is sent.
    expect(compute.mock.calls.map(([mode]: unknown[]) => mode)).toEqual(['StepOut', 'StepInto', 'StepInto']);
  });

  test('pauses can be skipped for a while', () => {
    vi.useFakeTimers();
    model.skipAllPausesUntilReloadOrTimeout(500);
    // The second call replaces the timer of the first. If the first were still running, pauses
    // would be allowed again after 500 ms, and the check at 999 ms would find a third command.
    model.skipAllPausesUntilReloadOrTimeout(1000);
    vi.advanceTimersByTime(999);
    expect(peer.sent('Debugger.setSkipAllPauses')).toEqual([{skip: true}, {skip: true}]);
    vi.advanceTimersByTime(1);
    expect(peer.sent('Debugger.setSkipAllPauses').at(-1)).toEqual({skip: false});
  });
});

describe('scripts', () => {
  beforeEach(() => start());

  test('are registered once, the newest of a URL first', () => {
    listen('ParsedScriptSource');
    // The first script ends exactly where the second begins, at 4:9. The third call repeats a
    // known id and must neither add a script nor send an event.
    parse('1', {endLine: 4, endColumn: 9});
    parse('2', {startLine: 4, startColumn: 9});
    parse('2');
    expect(model.scripts().map(({scriptId}) => scriptId)).toEqual(['1', '2']);
    expect(model.scriptsForSourceURL(URL).map(({scriptId}) => scriptId)).toEqual(['2', '1']);
    expect(events).toHaveLength(2);
    const found = (...place: [number, number?]) => model.createRawLocationByURL(URL, ...place)?.scriptId;
    expect([found(0, 0), found(4, 8), found(4, 9), found(4), found(10), found(9, 5)]).toEqual([
      '1',
      '1',
      '2',
      '2',
      undefined,
      undefined,
    ]);
    expect(model.createRawLocationByURL(URL, 99, 0, 0, true)?.scriptId).toBe('2');
  });

  test('that can never be shown are removed in batches', () => {
    listen('DiscardedAnonymousScriptSource');
    for (let id = 0; id < 1000; id++) {
      // Checked before each new script, so the first 999 must not remove anything. The thousandth
      // then removes the oldest 100 at once, which leaves 900, starting with id 100.
      expect(events).toEqual([]);
      peer.emit('Debugger.scriptFailedToParse', {scriptId: String(id), url: ''});
    }
    expect([events.length, model.scripts().length, model.scripts()[0].scriptId]).toEqual([100, 900, '100']);
  });

  test.each<[unknown, string | undefined, number]>([
    [null, undefined, 0],
    [[], undefined, 0],
    [{type: 'None'}, undefined, 0],
    [{type: 'SourceMap'}, 'SourceMap', 0],
    [[{type: 'SourceMap'}], 'SourceMap', 0],
    [[{type: 'SourceMap'}, {type: 'ExternalDWARF'}], 'ExternalDWARF', 1],
  ])('with symbols %j use %s', (symbols, type, warnings) => {
    // A warning is expected only where several sources compete. `ExternalDWARF` then wins over
    // `SourceMap`, although it comes second in the list.
    const warn = vi.spyOn(Console.instance(), 'warn');
    expect(DebuggerModel.selectSymbolSource(symbols as never)?.type).toBe(type);
    expect(warn).toHaveBeenCalledTimes(warnings);
  });

  test('lose their source maps with their context', () => {
    const detach = vi.spyOn(model.sourceMapManager(), 'detachSourceMap');
    parse('1', {executionContextId: 1});
    parse('2', {executionContextId: 2});
    peer.emit('Runtime.executionContextCreated', {context: {id: 2, name: '', origin: ''}});
    peer.emit('Runtime.executionContextDestroyed', {executionContextId: 2});
    // The script is still registered after its context is gone, it has only lost its map. Clearing
    // all contexts then detaches the maps of both scripts and forgets them, which makes 1 + 2 = 3
    // calls.
    expect(detach).toHaveBeenCalledExactlyOnceWith(model.scriptForId('2'));
    peer.emit('Runtime.executionContextsCleared');
    expect([model.scripts(), detach.mock.calls.length]).toEqual([[], 3]);
  });
});

describe('breakpoints', () => {
  test('are not set before the first column of an inline script', async () => {
    await start();
    peer.on('Debugger.setBreakpointByUrl', {breakpointId: 'b', locations: [{scriptId: '1', lineNumber: 4}]});
    parse('1', {startLine: 4, startColumn: 10});
    parse('2', {startLine: 4, startColumn: 0});
    parse('3', {url: 'other', startLine: 4, startColumn: 7});
    // Column 4 lies before the start of the first script at 4:10, where there is no code, so the
    // breakpoint is sent with column 10. Without a column, the one for `other` moves to column 7
    // in the same way.
    const result = await model.setBreakpointByURL(URL, 4, 4, 'x > 1');
    expect([result.breakpointId, result.locations.map(location => location.id())]).toEqual(['b', ['main:1:4:0']]);
    await model.setBreakpointByURL('other', 4);
    expect(peer.sent('Debugger.setBreakpointByUrl')).toEqual([
      {lineNumber: 4, url: URL, columnNumber: 10, condition: 'x > 1'},
      {lineNumber: 4, url: 'other', columnNumber: 7},
    ]);
  });

  test.each([
    ['linux', 'file:///app/a.js', '/app/a.js'],
    ['windows', 'file:///C:/app/a.js', 'c:\\app\\a.js'],
  ])('in Node on %s are set in a file by its path and its URL, but not in other code', async (platform, url, path) => {
    vi.spyOn(InspectorFrontendHostInstance, 'platform').mockReturnValue(platform);
    await start(Type.NODE);
    // Node can know a file by its path or by its URL, so the breakpoint is sent as a pattern for
    // both and not as a URL. The last argument names the source from which the code was made.
    await model.setBreakpointByURL(url, 1, 0, '', {source: 'file:///app/src/own.ts'});
    const [{urlRegex = '', url: sentURL}] = peer.sent('Debugger.setBreakpointByUrl') as Array<{
      urlRegex?: string;
      url?: string;
    }>;
    expect(sentURL).toBeUndefined();
    // A query doesn't make it another file. If the query has an id that names a project file, this
    // must be the source of the breakpoint.
    const own = [path, url, `${url}?v=2`, `${url}?id=2`, `${url}?id=%5Bproject%5D/src/own.ts+%5Bapp-rsc%5D`];
    // The first address merely contains the URL, and the second belongs to another source. A
    // breakpoint there would stop in code that the user hasn't chosen.
    const others = [`about://React/Server/${url}?0`, `${url}?id=%5Bproject%5D/src/other.ts+%5Bapp-rsc%5D`];
    expect([...own, ...others].filter(address => new RegExp(urlRegex).test(address))).toEqual(own);
  });

  test('have no location if they are refused; later locations are reported to their listeners', async () => {
    await start();
    peer.on('Debugger.setBreakpointByUrl', () => {
      throw new ProtocolFailure('no');
    });
    expect(await model.setBreakpointInAnonymousScript('hash', 1)).toEqual({locations: [], breakpointId: null});
    const places: string[] = [];
    const listener = ({data}: {data: Location}) => places.push(data.id());
    model.addBreakpointListener('b', listener);
    peer.emit('Debugger.breakpointResolved', {breakpointId: 'b', location: {scriptId: '1', lineNumber: 2}});
    model.removeBreakpointListener('b', listener);
    peer.emit('Debugger.breakpointResolved', {breakpointId: 'b', location: {scriptId: '1', lineNumber: 3}});
    expect(places).toEqual(['main:1:2:0']);
  });
});

describe('places and details', () => {
  beforeEach(async () => {
    await start();
    parse('1');
  });

  test('ranges that overlap or touch become one', () => {
    const range = (scriptId: string, ...[a, b, c, d]: number[]) => ({
      scriptId,
      start: {lineNumber: a, columnNumber: b},
      end: {lineNumber: c, columnNumber: d},
    });
    // Neither the scripts nor the starts are in order. In script `a`, 1:3 to 1:4 lies inside 1:0
    // to 2:0, which touches 2:0 to 3:5. Together they give 1:0 to 3:5, while the range of `b`
    // stays separate.
    const ranges = [range('b', 0, 0, 0, 1), range('a', 2, 0, 3, 5), range('a', 1, 0, 2, 0), range('a', 1, 3, 1, 4)];
    expect(mergeLocationRanges(ranges)).toEqual([range('a', 1, 0, 3, 5), range('b', 0, 0, 0, 1)]);
    expect(mergeLocationRanges([])).toEqual([]);
  });

  test('asynchronous traces skip their empty links, but for the first', async () => {
    const callFrames = [{functionName: 'load', scriptId: '1', lineNumber: 1, columnNumber: 2}];
    const empty = {callFrames: []};
    // Three empty links come before the one with a frame. The first stays because it is the trace
    // itself, and its parent becomes the link with `load`.
    await pause({asyncStackTrace: {...empty, parent: {...empty, parent: {...empty, parent: {callFrames}}}}});
    const {asyncStackTrace} = model.debuggerPausedDetails()!;
    expect(asyncStackTrace).toEqual({...empty, parent: {callFrames}});
    expect(model.createRawLocationsByStackTrace(asyncStackTrace!).map(place => place.id())).toEqual(['main:1:1:2']);
  });

  test('scopes have names, and the local one includes the return value or exception', async () => {
    const object = {type: 'object', objectId: '7', description: 'Window'};
    const start = {scriptId: '1', lineNumber: 1, columnNumber: 0};
    // The second scope ends in another script, so it can't have a range. The third has no places
    // at all, and the last has a type without a name, which gives an empty text.
    const scopeChain = [
      {type: 'local', object, startLocation: start, endLocation: {...start, lineNumber: 2}},
      {type: 'with', object, startLocation: start, endLocation: {...start, scriptId: '2'}},
      {type: 'eval', object},
      {type: 'new', object},
    ];
    const returnValue = {type: 'number', value: 3};
    await pause({callFrames: [frame('pay', '1', {scopeChain, returnValue})], reason: 'exception', data: returnValue});
    const scopes = model.callFrames![0].scopeChain();
    expect(scopes.map(scope => [scope.typeName(), scope.description(), scope.range()?.end.lineNumber])).toEqual([
      ['Local', '', 2],
      ['With block', 'Window', undefined],
      ['Eval', '', undefined],
      ['', '', undefined],
    ]);
    // Only the local scope has extra entries. The return value can be replaced while the function
    // is returning, but the exception can't be changed.
    expect(scopes.map(scope => scope.extraProperties().map(({name, writable}) => [name, writable]))).toEqual([
      [
        ['Exception', false],
        ['Return value', true],
      ],
      [],
      [],
      [],
    ]);
    // The object is created once and then kept, so both calls have to give the very same one.
    expect(scopes[0].object()).toBe(scopes[0].object());
  });

  test('the frame evaluates an expression if the plugin has no answer', async () => {
    peer.on('Debugger.evaluateOnCallFrame', {result: {type: 'number', value: 2}});
    await pause();
    const answer = {error: 'mine'};
    // The callback answers only the expression `mine`. For any other it gives null, which passes
    // the question on to the runtime.
    model.setEvaluateOnCallFrameCallback(async (_, {expression}) => (expression === 'mine' ? answer : null));
    expect(await model.evaluateOnSelectedCallFrame({expression: 'mine'})).toBe(answer);
    expect(await model.evaluateOnSelectedCallFrame({expression: '1 + 1'})).toMatchObject({object: {value: 2}});
    // A single request shows that the first expression never reached the runtime. Options that
    // weren't given are undefined, which `toEqual` passes over.
    expect(peer.sent('Debugger.evaluateOnCallFrame')).toEqual([{callFrameId: 'pay', expression: '1 + 1'}]);
  });

  test('scripts of breakpoint conditions are known by their URL', () => {
    // Script 1 has an ordinary URL and serves as the counterexample.
    parse('2', {url: COND_BREAKPOINT_SOURCE_URL});
    expect(model.scripts().map(script => script.isBreakpointCondition)).toEqual([false, true]);
  });
});
