/*
 * Runs a small program in Node, profiles it through the real models, and checks which line of its
 * file ends up with the greatest value. The samples pass through the line profiles into decoration
 * data, which is published later from a timer, so the expectations poll instead of reading once.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {CPUProfilerModel} from '#core/sdk/profiling/CPUProfilerModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {CPUProfileDataModel} from '#models/cpu_profile/CPUProfileDataModel.ts';
import {createBindings} from '#testing/bindings.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {Performance} from './LineLevelProfile.ts';
import {LiveHeapProfile} from './LiveHeapProfile.ts';

const PROGRAM = `setInterval(() => {}, 1000);
globalThis.hoard = () => void (globalThis.kept = Array.from({length: 50_000}, (_, index) => ({index})));
globalThis.spin = () => {
  for (let sum = 0, index = 0; index < 1e8; index++) globalThis.sum = sum ^= index;
};`;

beforeEach(() => {
  createSettings({'memory-live-heap-profile': false});
  registerModels();
});

async function startProgram() {
  const {workspace} = createBindings();
  const {target, node} = await attachToNode({'shop.js': PROGRAM}, {waits: false});
  const file = await vi.waitUntil(() => workspace.uiSourceCodes().find(each => each.url().endsWith('/shop.js')));
  // Sorts the pairs of line and value by descending value and takes the first line. Without
  // decoration data the result is undefined.
  const heaviestLine = (type: string) =>
    [...((file.getDecorationData(type) as Map<number, number>) ?? [])].sort((a, b) => b[1] - a[1])[0]?.[0];
  return {target, node, heaviestLine};
}

test('the time of a real profile goes to the line that took it', async () => {
  const {target, node, heaviestLine} = await startProgram();
  const profiler = target.model(CPUProfilerModel)!;
  await profiler.startRecording();
  await node.evaluate('spin()');
  Performance.instance().appendCPUProfile(new CPUProfileDataModel((await profiler.stopRecording())!), target);
  await expect.poll(() => heaviestLine('performance')).toBe(4);
});

test('while the live heap profile is on, a line shows what it has allocated', async () => {
  const {target, node, heaviestLine} = await startProgram();
  const setting = Settings.instance().moduleSetting<boolean>('memory-live-heap-profile');
  // Created while the setting is still off, so it is the change of the setting that starts the
  // sampling.
  const profile = LiveHeapProfile.instance({forceNew: true});
  setting.set(true);
  // A reply shows that the sampling has begun.
  await target.runtimeAgent().invoke_getIsolateId();
  await node.evaluate('hoard()');
  // Each attempt cuts short the pause between two rounds of the profile loop, so a fresh heap
  // profile is fetched before the next try.
  await vi.waitFor(() => {
    profile.loadEventFired();
    expect(heaviestLine('memory')).toBe(2);
  });
  setting.set(false);
  // Switching off empties the sums, and publishing them clears the decoration of the file.
  await expect.poll(() => heaviestLine('memory')).toBeUndefined();
});
