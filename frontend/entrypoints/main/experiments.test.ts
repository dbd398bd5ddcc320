/*
 * Checks one registration run from the address parameter through to the finished registry.
 */
import {expect, test, vi} from 'vitest';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {registerExperiments} from './experiments.ts';

test("the page's address turns experiments on; one that doesn't exist is passed over with a warning", () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  Runtime.setQueryParamForTesting('enabledExperiments', 'font-editor;no-such-thing;apca');
  registerExperiments();
  const isOn = (name: string) => experiments.isEnabled(name);
  // The first two are on through the address and the last by default, while 'contrast-issues' is
  // named in neither.
  expect(['font-editor', 'apca', 'contrast-issues', 'full-accessibility-tree'].map(isOn)).toEqual([
    true,
    true,
    false,
    true,
  ]);
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('no-such-thing'));
  const all = experiments.allConfigurableExperiments();
  // These are the sizes of the DOCUMENTED and FEEDBACK_WANTED sets.
  expect([all.filter(({docLink}) => docLink).length, all.filter(({feedbackLink}) => feedbackLink).length]).toEqual([
    7, 3,
  ]);
  // The copied experiments follow the frontend's own, so the last title carries their prefix.
  expect(experiments.allConfigurableExperiments().at(-1)?.title).toBe('[React Native] Enable performance frames track');
});
