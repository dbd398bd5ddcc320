/*
 * Checks in which file and on which line errors and warnings from the Console appear, with a real
 * message manager on a test target. The tests log messages, then parse scripts, clear the Console
 * or suspend the debugger, and compare the markers that `placed` collects from the whole
 * workspace. Target and manager are created anew before each test.
 */
import {beforeEach, expect, test} from 'vitest';
import {ConsoleModel, DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {
  ConsoleMessage,
  type ConsoleMessageDetails,
  type MessageLevel,
  type MessageSource,
} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {createBindings} from '#testing/bindings.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {lineMapURL, parseScript} from '#testing/scripts.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {PresentationConsoleMessageManager} from './PresentationConsoleMessageHelper.ts';

const URL = 'https://a.test/app.js';

let target: Target;
let peer: ProtocolPeer;

// The manager looks up the workspace when it is constructed, so the bindings come first. The
// target comes last, so that its models reach the manager as newly added ones.
beforeEach(async () => {
  createSettings();
  registerModels();
  createBindings();
  new PresentationConsoleMessageManager();
  ({target, peer} = createTarget());
  await peer.settled();
});

function log(level: MessageLevel, details: ConsoleMessageDetails, source: MessageSource = 'javascript'): void {
  const runtimeModel = target.model(DebuggerModel)!.runtimeModel();
  target.model(ConsoleModel)!.addMessage(new ConsoleMessage(runtimeModel, source, level, level, details));
}

/**
 * Placing is asynchronous, so the peer has to settle first. A marker consists of project id, file
 * name, line and level, as in `memory app.js:0 Error`.
 */
async function placed(): Promise<string[]> {
  await peer.settled();
  return WorkspaceImpl.instance()
    .uiSourceCodes()
    .flatMap(file =>
      [...file.messages()].map(
        message => `${file.project().id()} ${file.name()}:${message.lineNumber()} ${message.level()}`,
      ),
    );
}

test('an error waits for its file, then follows its script into the authored source', async () => {
  log('error', {url: URL, line: 0});
  log('info', {url: URL, line: 1});
  // Filtered out by its source although its level would qualify; the message before it is filtered
  // out by its level.
  log('warning', {url: URL, line: 2}, 'violation');
  new MemoryProject().add(URL);
  expect(await placed()).toEqual(['memory app.js:0 Error']);
  const script = parseScript(target, URL);
  expect(await placed()).toEqual(['js::main: app.js:0 Error']);
  script.debuggerModel.setSourceMapURL(script, lineMapURL(['app.ts']));
  await script.debuggerModel.sourceMapManager().sourceMapForClientPromise(script);
  expect(await placed()).toEqual(['jsSourceMaps::main app.ts:10 Error']);
});

test('clearing the Console takes all messages out, also those without a URL and those still being placed', async () => {
  const {scriptId} = parseScript(target, '', {scriptId: '7'});
  log('warning', {stackTrace: {callFrames: [{scriptId, url: '', functionName: '', lineNumber: 3, columnNumber: 0}]}});
  expect(await placed()).toEqual(['debugger:main VM7:3 Warning']);
  // Not awaited, so that the message is cleared while its placement is still under way. A late
  // update must not bring it back.
  log('error', {scriptId, line: 4});
  target.model(ConsoleModel)!.dispatchEventToListeners('ConsoleCleared');
  expect(await placed()).toEqual([]);
});

test('an error is marked again after a recording, during which the debugger knows no scripts', async () => {
  const {scriptId, debuggerModel} = parseScript(target, URL);
  log('error', {scriptId, url: URL, line: 3});
  await debuggerModel.suspendModel();
  expect(await placed()).toEqual([]);
  await debuggerModel.resumeModel();
  // The id has to be the same, because the message names its script by id and is placed again only
  // if its location lies in the script just parsed.
  parseScript(target, URL, {scriptId});
  expect(await placed()).toEqual(['js::main: app.js:3 Error']);
});
