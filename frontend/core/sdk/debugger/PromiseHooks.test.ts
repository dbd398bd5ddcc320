/*
 * Attaches to a Node process that runs a module with a top-level await, and checks that the top
 * frame of the pause is on the module's first line, which is 0.
 */
import {expect, test} from 'vitest';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';

test('a process that stops at its start does so in the program, also if that is a module with an await', async () => {
  createSettings();
  registerModels();
  const {target, node} = await attachToNode({'main.mjs': 'await null;'});
  const [frame] = target.model(DebuggerModel)!.callFrames!;
  expect([frame.script.sourceURL, frame.location().lineNumber]).toEqual([node.url, 0]);
});
