/*
 * Walks through one start-up in a single test, because the copied flag is module state that
 * nothing resets, so a second test here would find configuration already closed.
 */
import {expect, test} from 'vitest';
import {ExperimentsSupport} from '#core/root/ExperimentsSupport.ts';
import '#testing/locale.ts';
import {Instance, setIsReactNativeEntryPoint} from './RNExperimentsImpl.ts';

test('an entry page can configure the experiments until the start-up copies them', () => {
  const main = new ExperimentsSupport();
  main.register('apca', 'APCA');
  setIsReactNativeEntryPoint(true);
  // 'apca' belongs to the main registry and is passed on during the copy. The heap profiler would
  // be off for this entry point, so its true below comes from this call.
  Instance.enableExperimentsByDefault(['js-heap-profiler-enable', 'apca']);
  Instance.copyInto(main, '[React Native] ');
  expect(main.allConfigurableExperiments().map(experiment => [experiment.title, experiment.isEnabled()])).toEqual([
    ['APCA', true],
    ['[React Native] Enable Heap Profiler (Memory Panel)', true],
    ['[React Native] Show React Native-specific UI', true],
    ['[React Native] Enable performance frames track', false],
  ]);
  expect(() => setIsReactNativeEntryPoint(false)).toThrow('before constructing MainImpl');
  expect(() => Instance.enableExperimentsByDefault(['apca'])).toThrow('before constructing MainImpl');
});
