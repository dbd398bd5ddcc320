/*
 * Drives a real `BreakpointManager` against a simulated debugger backend that can delay or refuse
 * its replies. Tests compare three views of the same breakpoint: where the UI shows it, which ids
 * the backend holds, and which records the settings keep. `start` replaces the bindings, backend,
 * target and model but leaves the settings alone, so calling it again within a test acts as a
 * restart. Setting a breakpoint doesn't wait for the backend, so tests let it settle before they
 * check the outcome. Lines and columns are zero-based in requests and records, but one-based in
 * the shown texts.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import * as NamesResolver from '#models/source_map_scopes/NamesResolver.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {type Bindings, createBindings} from '#testing/bindings.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {parseMappedScript, parseScript} from '#testing/scripts.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import type {StoredBreakpoint} from './BreakpointStorage.ts';

const URL = 'https://a.test/app.js';

/** A debugger that handles breakpoints like a real one. It can pause only at column 2 of even lines. */
class Backend extends ProtocolPeer {
  readonly breakpoints = new Map<string, string | undefined>();
  /** While this is set, replies to new breakpoints wait for it. */
  gate: Promise<void> | null = null;
  /**
   * Read when a request arrives, not when its reply is sent, so a change doesn't affect requests
   * that are already waiting at the gate.
   */
  refuses = false;

  constructor() {
    super();
    this.on('Debugger.enable', {debuggerId: 'debugger'});
    // Disabling forgets the breakpoints, so the frontend has to send them again after it enables
    // the debugger.
    this.on('Debugger.disable', () => void this.breakpoints.clear());
    this.on(
      'Debugger.removeBreakpoint',
      ({breakpointId}: {breakpointId: string}) => void this.breakpoints.delete(breakpointId),
    );
    this.on('Debugger.setBreakpointByUrl', async (request: Protocol.Debugger.SetBreakpointByUrlRequest) => {
      const {urlRegex = '', lineNumber, condition} = request;
      // Undoes the escaping if the request has a pattern instead of a URL: `^app\.js$` becomes
      // `app.js`.
      const url = request.url ?? urlRegex.replace(/^\^|\\|\$$/g, '');
      const breakpointId = `${url.split('/').pop()}:${lineNumber}`;
      // A second breakpoint with the same id is refused, so a test fails if the frontend sets one
      // again before it has removed the old one.
      const isRefused = this.refuses || this.breakpoints.has(breakpointId);
      // Registered before the reply is released. While the gate is closed, the backend already
      // holds a breakpoint that the frontend has no answer for.
      if (!isRefused) {
        this.breakpoints.set(breakpointId, condition);
      }
      // This yields even when there is no gate, so `model` below is read after `start` has
      // assigned it.
      await this.gate;
      if (isRefused) {
        throw new Error('Refused');
      }
      const place = {lineNumber: lineNumber + (lineNumber % 2), columnNumber: 2};
      // Scripts that end before the requested line get no location. The list may be empty, and the
      // breakpoint is set nevertheless.
      return {
        breakpointId,
        locations: model
          .scriptsForSourceURL(url)
          .filter(({endLine}) => endLine >= lineNumber)
          .map(({scriptId}) => ({scriptId, ...place})),
      };
    });
  }

  ids(): string[] {
    return [...this.breakpoints.keys()];
  }

  /** Returns a function that releases the replies. */
  slowDown(): () => void {
    // The gate stays in place after its release, but as a resolved promise it no longer holds up
    // later requests.
    const {promise, resolve} = withResolvers<void>();
    this.gate = promise;
    return resolve;
  }
}

let bindings: Bindings;
let backend: Backend;
let target: Target;
let model: DebuggerModel;
/**
 * Only `beforeEach` assigns the script and `app`. After another `start` within a test, they still
 * belong to the previous target and workspace.
 */
let script: Script;
let app: UISourceCode;

const setting = () => Settings.instance().createLocalSetting<StoredBreakpoint[]>('breakpoints', []);
/**
 * The order matters: the record that was changed last comes last.
 */
const storedLines = () =>
  setting()
    .get()
    .map(({lineNumber}) => lineNumber);
const shown = () =>
  bindings.breakpointManager.allBreakpointLocations().map(({uiLocation}) => uiLocation.linkText(true, true));
const record = (lineNumber: number, more: Partial<StoredBreakpoint> = {}): StoredBreakpoint => ({
  url: URL,
  resourceTypeName: 'script',
  lineNumber,
  condition: '',
  enabled: true,
  isLogpoint: false,
  ...more,
});
/**
 * Sets an enabled, ordinary breakpoint without a column. The promise completes without the
 * backend's reply, unless an earlier breakpoint at the same position is still being removed.
 */
const set = async (line: number, condition = '', file = app) =>
  (await bindings.breakpointManager.setBreakpoint(file, line, undefined, condition, true, false, 'USER_ACTION'))!;
/**
 * Waits until the backend has accepted a breakpoint. Refused requests are not enough, because they
 * leave its map empty.
 */
const sentAgain = () =>
  vi.waitUntil(() => backend.sent('Debugger.setBreakpointByUrl').length && backend.breakpoints.size);

/**
 * A test can pass a peer that it has prepared, because requests may go out as soon as the target
 * exists.
 */
function start(peer = new Backend()): void {
  TargetManager.removeInstance();
  bindings = createBindings();
  backend = peer;
  target = createTarget({peer}).target;
  model = target.model(DebuggerModel)!;
}

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The settings must exist before `start`, because the manager restores stored breakpoints in its
  // constructor.
  createSettings();
  registerModels();
  start();
  await backend.settled();
  script = parseScript(target, URL);
  app = bindings.workspace.uiSourceCodeForURL(URL)!;
});

describe('a breakpoint', () => {
  test('shows at its own place until it is resolved, and again while it is disabled', async () => {
    const answer = backend.slowDown();
    const breakpoint = await set(3);
    expect([shown(), breakpoint.bound()]).toEqual([['app.js:4:1'], false]);
    answer();
    await backend.settled();
    expect([shown(), breakpoint.bound()]).toEqual([['app.js:5:3'], true]);

    // An update without a change must not send anything.
    const requests = backend.requests.length;
    await breakpoint.updateBreakpoint();
    expect(backend.requests).toHaveLength(requests);

    breakpoint.setEnabled(false);
    await backend.settled();
    expect([shown(), backend.ids()]).toEqual([['app.js:4:1'], []]);
    expect(setting().get()).toEqual([record(3, {columnNumber: 0, enabled: false})]);
    // The argument tells whether to keep the stored record. With `false`, it goes as well.
    await breakpoint.remove(false);
    expect([shown(), storedLines()]).toEqual([[], []]);
  });

  test('that resolves to the position of another one is removed, with its record', async () => {
    await set(4);
    await backend.settled();
    await set(3);
    await backend.settled();
    expect([shown(), backend.ids(), storedLines()]).toEqual([['app.js:5:3'], ['app.js:4'], [4]]);
  });

  test('stays shown while one of the scripts that resolved it is there', async () => {
    const text = {sourcesContent: ['']};
    const second = await parseMappedScript(target, 'https://a.test/second.js', ['shared.ts'], text);
    await parseMappedScript(target, 'https://a.test/third.js', ['shared.ts'], text);
    await set(10, '', bindings.workspace.uiSourceCodeForURL('https://a.test/shared.ts')!);
    await backend.settled();
    expect([shown(), backend.ids()]).toEqual([['shared.ts:11:1'], ['third.js:0', 'second.js:0']]);
    model.sourceMapManager().detachSourceMap(second);
    await backend.settled();
    expect(shown().sort()).toEqual(['second.js:1:3', 'shared.ts:11:1']);
  });

  test('is set again after a live edit, and stays in the running script while its file is edited', async () => {
    backend.on('Debugger.getScriptSource', {scriptSource: 'old'}).on('Debugger.setScriptSource', {status: 'Ok'});
    const breakpoint = await set(4);
    await backend.settled();
    await script.editSource('new');
    await backend.settled();
    // One request is from the start and one from after the edit.
    expect(backend.sent('Debugger.setBreakpointByUrl')).toHaveLength(2);
    app.setWorkingCopy('newer');
    await bindings.debuggerWorkspaceBinding.scriptFile(app, model)!.once('DidDivergeFromVM');
    breakpoint.setEnabled(false);
    breakpoint.setEnabled(true);
    await backend.settled();
    expect([shown(), backend.ids()]).toEqual([['*app.js:5:3'], ['app.js:4']]);
  });

  test('is shown where its code is in a text that nobody has typed here, and stays in the old script', async () => {
    backend.on('Debugger.getScriptSource', {scriptSource: 'one;\ntwo;\nthree;'});
    backend.on('Debugger.setScriptSource', () => Promise.reject(new Error('Not supported')));
    await set(2);
    await backend.settled();
    app.addRevision('zero;\none;\ntwo;\nthree;');
    await vi.waitFor(() => expect(shown()).toEqual(['app.js:4:3']));
    expect(backend.ids()).toEqual(['app.js:2']);
    await bindings.breakpointManager.adoptSavedText(app);
    expect([storedLines(), backend.ids()]).toEqual([[3], ['app.js:3']]);
  });

  test('keeps its condition as typed when the names in it cannot be replaced', async () => {
    vi.spyOn(NamesResolver, 'substituteNamesAtPosition').mockRejectedValueOnce(new Error('no worker'));
    await parseMappedScript(target, 'https://a.test/min.js', ['shop.ts']);
    const breakpoint = await set(10, 'net > 1', bindings.workspace.uiSourceCodeForURL('https://a.test/shop.ts')!);
    await sentAgain();
    expect(backend.sent('Debugger.setBreakpointByUrl')[0]['condition']).toBe(
      'net > 1\n\n//# sourceURL=debugger://breakpoint',
    );
    // A logpoint's text becomes the argument of `console.log`, which returns undefined, so the
    // condition is never true and doesn't pause.
    breakpoint.setCondition('net', true);
    expect(breakpoint.backendCondition()).toBe(
      '/** ROREZUVU_LOGPOINT */ console.log(net)\n\n//# sourceURL=debugger://logpoint',
    );
  });
});

test('the stored breakpoints are in the order of their last change', async () => {
  const first = await set(2);
  await set(4);
  // Changing a condition moves the record to the end. Restoring counts from there, so a recently
  // changed breakpoint is among the first hundred again.
  first.setCondition('x', false);
  expect(storedLines()).toEqual([4, 2]);
});

test('a breakpoint that another window has stored meanwhile stays stored', async () => {
  const first = await set(2);
  const {storage, name} = setting();
  // Writes to the storage behind the setting, as another window would. Later changes here must
  // merge with this text instead of overwriting it with what this window remembers.
  storage.set(name, JSON.stringify([...setting().get(), record(9)]));
  await set(4);
  expect(storedLines()).toEqual([2, 9, 4]);
  await first.remove(false);
  expect(storedLines()).toEqual([9, 4]);
});

test('a breakpoint that another window sets where one of this window was before a move stays stored', async () => {
  await set(2);
  await backend.settled();
  const [before] = setting().get();
  await bindings.breakpointManager.adoptText(URL, 'zero;\none;\ntwo;', 'new;\nzero;\none;\ntwo;');
  expect(storedLines()).toEqual([3]);
  const {storage, name} = setting();
  // The other window's record equals the one that has just moved away. It must count as a new
  // breakpoint, not as a leftover of the move.
  storage.set(name, JSON.stringify([...setting().get(), before]));
  await set(6);
  expect(storedLines()).toEqual([3, 2, 6]);
});

describe('with a target that', () => {
  test('is slow, the last of many changes applies', async () => {
    const answer = backend.slowDown();
    const first = await set(4, 'a');
    await sentAgain();
    first.setCondition('b', false);
    void first.remove(false);
    // Not awaited yet: setting waits for the removal of the first breakpoint, which waits for the
    // held reply. Awaiting it before `answer` would never end.
    const second = set(4, 'c');
    answer();
    (await second).setCondition('d', false);
    await backend.settled();
    // Just one breakpoint is left, with the last condition. The line break after `d` starts the
    // appended source URL.
    expect([...backend.breakpoints.values()]).toEqual([expect.stringMatching(/^d\n/)]);
    expect([
      shown(),
      setting()
        .get()
        .map(({condition}) => condition),
    ]).toEqual([['app.js:5:3'], ['d']]);
  });

  test('refuses, the breakpoint is removed but restored after a restart', async () => {
    backend.refuses = true;
    await set(4);
    await backend.settled();
    // A refusal takes away the breakpoint but not its record, which the restart needs.
    expect([shown(), storedLines()]).toEqual([[], [4]]);
    start();
    await backend.settled();
    expect(backend.ids()).toEqual(['app.js:4']);
  });

  test('refuses until it is ready, it is asked again', async () => {
    await set(4);
    const ready = withResolvers<object>();
    const peer = new Backend().on('Debugger.enable', () => ready.promise);
    // Has to be set before `start`, which already leads to requests although the reply to
    // `Debugger.enable` is still pending.
    peer.refuses = true;
    start(peer);
    // More than two requests for one breakpoint show that the frontend keeps trying while the
    // debugger isn't ready.
    await vi.waitUntil(() => peer.sent('Debugger.setBreakpointByUrl').length > 2);
    peer.refuses = false;
    await sentAgain();
    ready.resolve({debuggerId: 'late'});
    await peer.settled();
    expect(peer.ids()).toEqual(['app.js:4']);
  });

  test.each(['set', 'being set', 'being refused', 'disabled'])(
    'disables its debugger while the breakpoint is %s, it works afterwards',
    async state => {
      const answer = state.startsWith('being') ? backend.slowDown() : null;
      backend.refuses = state === 'being refused';
      const breakpoint = await set(4);
      // The request has to be under way before the debugger is disabled, or the two slow cases
      // would not test a late reply.
      await vi.waitUntil(() => backend.sent('Debugger.setBreakpointByUrl').length);
      breakpoint.setEnabled(state !== 'disabled');
      // In the slow cases, the reply must still be outstanding when the debugger is disabled. It
      // is released only afterwards.
      await (answer ? null : backend.settled());
      await model.disableDebugger();
      answer?.();
      await backend.settled();
      // Neither a late success nor a late refusal may bind or remove the breakpoint.
      expect([breakpoint.bound(), breakpoint.getIsRemoved()]).toEqual([false, false]);

      backend.refuses = false;
      await model.enableDebugger();
      parseScript(target, URL);
      // Changes something only in the disabled case. The others are still enabled.
      breakpoint.setEnabled(true);
      await backend.settled();
      expect([shown(), backend.ids()]).toEqual([['app.js:5:3'], ['app.js:4']]);
      await breakpoint.remove(false);
      expect(backend.ids()).toEqual([]);
    },
  );

  test('answers too late for its document, the breakpoint shows in the next one and can be removed', async () => {
    // The id is taken, so the backend refuses the request as a duplicate while it holds such a
    // breakpoint. The frontend can learn of it from the events below.
    backend.breakpoints.set('app.js:4', '');
    await set(4);
    await backend.settled();
    model.globalObjectCleared();
    // A frame has loaded it, too.
    for (const {scriptId} of [parseScript(target, URL), parseScript(target, URL)]) {
      const location = {scriptId, lineNumber: 4, columnNumber: 2};
      backend.emit('Debugger.breakpointResolved', {breakpointId: 'app.js:4', location});
    }
    await backend.settled();
    const [{breakpoint}] = bindings.breakpointManager.allBreakpointLocations();
    const isSetIn = model.scripts().map(script => breakpoint.modelBreakpoint(model)!.wasSetIn(script.scriptId));
    expect([shown(), isSetIn]).toEqual([expect.arrayContaining(['app.js:5:3']), [true, true]]);
    // This works only if the breakpoint has adopted the backend's id from the events.
    await breakpoint.remove(false);
    expect(backend.ids()).toEqual([]);
  });

  test('disappears halfway, the next one gets the breakpoint', async () => {
    // The gate is never opened, so the first target closes with the request unanswered.
    backend.slowDown();
    await set(4);
    await sentAgain();
    target.dispose('closed');
    backend = new Backend();
    model = createTarget({peer: backend}).target.model(DebuggerModel)!;
    await backend.settled();
    expect(backend.ids()).toEqual(['app.js:4']);
  });
});

describe('stored breakpoints', () => {
  test('are set at the start if they are among the newest hundred, and else with their file', async () => {
    // The lines are 0, 2, up to 204. Even lines resolve to themselves; odd ones would coincide
    // with their neighbours and be removed.
    const records = Array.from({length: 103}, (_, index) => record(index * 2));
    setting().set([null as never, ...records]);
    start();
    await backend.settled();
    expect(backend.ids()).toHaveLength(100);
    expect(backend.ids()[0]).toBe('app.js:6');
    parseScript(target, URL, {endLine: 300});
    await backend.settled();
    expect([backend.ids().length, shown().length]).toEqual([103, 103]);
  });

  test('are kept if their positions from an older build coincide', async () => {
    const resolvedState = (lineNumber: number) => [{url: URL, lineNumber, columnNumber: 0, condition: ''}];
    const authored = {url: 'https://a.test/app.ts', resourceTypeName: 'sm-script'};
    setting().set([3, 4].map(line => record(line * 10, {...authored, resolvedState: resolvedState(line)})));
    start();
    await backend.settled();
    const {scriptId} = parseScript(target, URL);
    for (const breakpointId of backend.ids()) {
      backend.emit('Debugger.breakpointResolved', {breakpointId, location: {scriptId, lineNumber: 4, columnNumber: 2}});
      await backend.settled();
    }
    expect([storedLines(), backend.ids()]).toEqual([
      [30, 40],
      ['app.js:3', 'app.js:4'],
    ]);
  });

  test('of an inline script have positions in its document, and are restored only in that script', async () => {
    const page = 'https://a.test/page.html';
    const inline = (startLine: number) =>
      bindings.debuggerWorkspaceBinding.uiSourceCodeForScript(
        parseScript(target, page, {scriptId: `at${startLine}`, startLine, startColumn: 8, endLine: startLine + 5}),
      )!;
    await set(2, '', inline(10));
    expect(setting().get()).toMatchObject([{url: page, lineNumber: 12}]);
    model.globalObjectCleared();
    expect(shown()).toEqual([]);
    inline(1);
    inline(10);
    await backend.settled();
    expect(shown()).toEqual([expect.stringMatching(/^VMat10 page.html:3/)]);
  });

  test('are copied to another file, or only as records if that was removed', async () => {
    await set(4, 'a');
    const project = new MemoryProject('folder', 'filesystem');
    const [present, gone] = ['present', 'gone'].map(name => project.add(`file:///${name}.js`));
    project.removeUISourceCode(gone.url());
    await bindings.breakpointManager.copyBreakpoints(app, present);
    await bindings.breakpointManager.copyBreakpoints(app, gone);
    await backend.settled();
    // No script belongs to present.js, so its copy shows at its own place, column 0. The original
    // shows where it was resolved.
    expect(shown().sort()).toEqual(['app.js:5:3', 'present.js:5:1']);
    expect(bindings.breakpointManager.storage.breakpointItems(gone.url())).toMatchObject([
      {lineNumber: 4, condition: 'a'},
    ]);
  });
});
