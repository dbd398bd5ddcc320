/*
 * Pauses a real Node target inside a small WebAssembly function and checks what the debugger
 * commands for extensions answer about that frame. A single stop supplies a local, an operand, a
 * global and memory. The same stop then serves the calls that must be refused: a malformed index,
 * a denied permission and an unknown stop id.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {createBindings} from '#testing/bindings.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import type {ExtensionServer} from '../ExtensionServer.ts';
import {debuggerCommands} from './debuggerCommands.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

/** A memory that starts with 5, a global of 2^53 + 1, and a function that adds 7 to what it gets. */
const MODULE = [
  ...[0, 97, 115, 109, 1, 0, 0, 0, 1, 6, 1, 96, 1, 127, 1, 127, 3, 2, 1, 0, 5, 3, 1, 0, 1],
  ...[6, 13, 1, 126, 1, 66, 129, 128, 128, 128, 128, 128, 128, 16, 11, 7, 5, 1, 1, 102, 0, 0],
  ...[10, 9, 1, 7, 0, 32, 0, 65, 7, 106, 11, 11, 7, 1, 0, 65, 0, 11, 1, 5],
];
const ADD = 106;

test('A plugin reads the memory and the exact values of a paused WebAssembly frame', async () => {
  const {debuggerWorkspaceBinding} = createBindings();
  const {target} = await attachToNode(`
    const module = new WebAssembly.Module(new Uint8Array([${MODULE}]));
    const {f} = new WebAssembly.Instance(module).exports;
    f(3);`);
  const model = target.model(DebuggerModel)!;
  // In a WebAssembly script the line is 0 and the column is a byte offset, so the first ADD byte
  // stops the function just before it adds. By then 3 and 7 are both on the operand stack, hence 7
  // for operand 1.
  const at = {lineNumber: 0, columnNumber: MODULE.indexOf(ADD)};
  await target.debuggerAgent().invoke_setBreakpointByUrl({urlRegex: '^wasm:', ...at});
  // The breakpoint must be in place before this, or f(3) could finish without a stop.
  model.resume();
  const frame = await vi.waitUntil(() => model.callFrames?.find(({script}) => script.isWasm()));
  const stopId = debuggerWorkspaceBinding.pluginManager.stopIdForCallFrame(frame);

  const commands = debuggerCommands({} as ExtensionServer);
  // The fields are spread last, so a call can replace stopId, as the last check does with 99n.
  const read = (command: keyof typeof commands, fields: object, isAllowed = true) =>
    commands[command].handle({command, stopId, ...fields} as never, null as never, () => isAllowed);
  // The global has to arrive as a bigint, since a number would round 2^53 + 1 to 2^53.
  expect(
    await Promise.all([
      read('getWasmLocal', {local: 0}),
      read('getWasmOp', {op: 1}),
      read('getWasmGlobal', {global: 0}),
      read('getWasmLinearMemory', {offset: 0, length: 2}),
    ]),
  ).toEqual([{type: 'i32', value: 3}, {type: 'i32', value: 7}, {type: 'i64', value: 2n ** 53n + 1n}, [5, 0]]);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await read('getWasmLocal', {local: '0]; attack()//'})).toMatchObject({code: 'E_BADARG'});
  for (const name of ['getWasmLocal', 'getWasmOp', 'getWasmGlobal', 'getWasmLinearMemory'] as const) {
    // Fields for all four commands are passed together, so one object fits each of them.
    expect(await read(name, {local: 0, op: 0, global: 0, offset: 0, length: 2}, false)).toMatchObject({
      details: ['Permission denied'],
    });
  }
  expect(await read('getWasmLocal', {local: 0, stopId: 99n})).toMatchObject({code: 'E_BADARG'});
});
