import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';

test('a process that only begins to wait for a debugger when one is there goes on', async () => {
  createSettings();
  registerModels();
  const program = `globalThis.begin = () => void setTimeout(() => {
  require('node:inspector').waitForDebugger();
  globalThis.goesOn = true;
});
setInterval(() => {}, 1000);`;
  const {node} = await attachToNode(program, {waits: false});
  await node.evaluate('begin()');
  await vi.waitFor(async () => expect(await node.evaluate('globalThis.goesOn')).toBe(true));
});
