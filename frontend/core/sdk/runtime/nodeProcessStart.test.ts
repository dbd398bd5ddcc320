/*
 * Checks with real Node processes that waiting for a debugger holds up neither a program that
 * already has one nor its workers. Only a second debugger that asks for it makes a new worker
 * wait, and that one has to let it run.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {attach, attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('a process that only begins to wait for a debugger when one is there goes on', async () => {
  // The timer lets the evaluation of `begin()` answer before the program starts to wait.
  const program = `globalThis.begin = () => void setTimeout(() => {
  require('node:inspector').waitForDebugger();
  globalThis.goesOn = true;
});
setInterval(() => {}, 1000);`;
  const {node} = await attachToNode(program, {waits: false});
  await node.evaluate('begin()');
  await vi.waitFor(async () => expect(await node.evaluate('globalThis.goesOn')).toBe(true));
});

test('the workers of a process that has waited for a debugger run, unless another debugger makes them wait', async () => {
  // A worker posts a message as soon as its code runs, and its name then appears in `running`. A
  // held worker is missing there.
  const program = `const {Worker} = require('node:worker_threads');
const code = 'require("node:worker_threads").parentPort.postMessage("runs")';
globalThis.running = [];
globalThis.start = name => void new Worker(code, {eval: true}).on('message', () => running.push(name));
start('first');
setInterval(() => {}, 1000);`;
  const {target, node} = await attachToNode(program);
  target.model(DebuggerModel)!.resume();
  const running = () => node.evaluate('running');
  await vi.waitFor(async () => expect(await running()).toEqual(['first']));

  const otherTarget = attach(node.address, Type.NODE);
  const other = otherTarget.getAgent('NodeWorker');
  const attached = vi.fn();
  otherTarget.registerDispatcher('NodeWorker', {attachedToWorker: attached});
  // From here on, new workers wait until this second debugger lets them run.
  await other.invoke_enable({waitForDebuggerOnStart: true});
  await node.evaluate("start('held')");
  await vi.waitFor(() => expect(attached).toHaveBeenCalledOnce());
  // Half a second in which a worker that isn't held would have reported.
  await node.evaluate('new Promise(resolve => setTimeout(resolve, 500))');
  expect(await running()).toEqual(['first']);
  const [{sessionId}] = attached.mock.lastCall!;
  // Messages to a worker travel as text within the parent's session, so this one is written out as
  // the protocol wants it.
  const message = JSON.stringify({id: 1, method: 'Runtime.runIfWaitingForDebugger'});
  await vi.waitFor(async () => {
    // A busy machine may need longer until the worker waits.
    await other.invoke_sendMessageToWorker({sessionId, message});
    expect(await running()).toEqual(['first', 'held']);
  });
});
