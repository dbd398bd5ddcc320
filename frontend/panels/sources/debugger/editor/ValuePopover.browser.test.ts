/*
 * Runs the popover in a browser against a simulated paused WebAssembly program whose source
 * belongs to a fake language plugin. The pause reaches the model through the protocol peer, the
 * resulting frame is put into the context, and hovering the editor then triggers the evaluation.
 * Two spies tell apart what the frame was asked and what the plugin was asked.
 */
import {cpp} from '@codemirror/lang-cpp';
import {expect, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {DebuggerLanguagePlugin} from '#models/bindings/DebuggerLanguagePlugin.ts';
import {createBindings} from '#testing/bindings.ts';
import {openEditor} from '#testing/editors.ts';
import {setUpPage} from '#testing/page.ts';
import {parseScript} from '#testing/scripts.ts';
import {createTarget} from '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ScriptEditor} from './ScriptEditor.ts';
import {ValuePopover} from './ValuePopover.ts';

test('in a source of a language plugin, pointing at a variable shows its value, but never runs a call', async () => {
  setUpPage();
  registerModels();
  const {debuggerWorkspaceBinding} = createBindings();
  // Each expression yields 42, so this number in the page proves that the value came from the
  // plugin.
  const evaluate = vi.fn(async () => ({type: 'number', value: 42, description: '42'}));
  debuggerWorkspaceBinding.pluginManager.addPlugin({
    name: 'C',
    handleScript: () => true,
    addRawModule: async () => ['https://a.test/main.cc'],
    getFunctionInfo: async () => ({frames: [{name: 'main'}]}),
    rawLocationToSourceLocation: async () => [{sourceFileURL: 'main.cc', lineNumber: 0, columnNumber: -1}],
    evaluate,
  } as Partial<DebuggerLanguagePlugin> as DebuggerLanguagePlugin);

  const {target, peer} = createTarget();
  const model = target.model(DebuggerModel)!;
  const {scriptId} = parseScript(target, 'https://a.test/main.wasm', {scriptLanguage: 'WebAssembly'});
  const location = {scriptId, lineNumber: 0, columnNumber: 0};
  const callFrames = [{callFrameId: 'top', functionName: '', location, scopeChain: []}];
  peer.emit('Debugger.paused', {reason: 'other', callFrames});
  // The frame can be read only once the model has handled the pause.
  await model.once('DebuggerPaused');
  const [frame] = model.callFrames!;
  Context.instance({forceNew: true}).setFlavor(CallFrame, frame);

  const project = new MemoryProject();
  project.mime = 'text/x-c++src';
  // Editor and file hold the same text here, so positions map to themselves.
  const identity = {
    uiLocationToEditorLocation: (lineNumber: number, columnNumber = 0) => ({lineNumber, columnNumber}),
    editorLocationToUILocation: (lineNumber: number, columnNumber = 0) => ({lineNumber, columnNumber}),
  };
  const editor = new ScriptEditor(project.add('https://a.test/main.cc'), identity);
  editor.textEditor = openEditor('int total = first; launch();', cpp());
  const popover = new ValuePopover(editor);
  popover.install(editor.textEditor);
  const pointAt = (x: number) =>
    userEvent.hover(editor.textEditor!.editor.contentDOM.querySelector('.cm-line')!, {position: {x, y: 8}});
  await pointAt(40);
  await expect.poll(() => document.body.deepTextContent()).toContain('42');
  expect(evaluate).toHaveBeenCalledExactlyOnceWith('total', expect.anything(), expect.anything());

  popover.hide();
  const asked = vi.spyOn(frame, 'evaluate');
  // Selects all 28 characters. A selection takes precedence over the syntax, so the text to
  // evaluate now contains `(` and `=`.
  editor.textEditor.dispatch({selection: {anchor: 0, head: 28}});
  await pointAt(60);
  // The popover opens after a delay, so the call has to be awaited before its result can be read.
  await expect.poll(() => asked.mock.results.length).toBe(1);
  expect(await asked.mock.results[0].value).toHaveProperty('error');
  // Still the one call for `total`: the selected text ended in an error without reaching the
  // plugin.
  expect(evaluate).toHaveBeenCalledOnce();
  popover.dispose();
});
