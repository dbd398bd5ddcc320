/*
 * Runs the calibration on a real page whose scores are computed instead of measured. `setUp`
 * starts a controller, then makes each score a chosen number divided by the last rate set, so that
 * the ideal rates are known. The tests step through the iterator, call `end`, and check the result
 * and the rate left behind.
 */
import {expect, test, vi} from 'vitest';
import {CPUThrottlingManager, MidTierThrottlingOption} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {EmulationModel} from '#core/sdk/emulation/EmulationModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {CalibrationController} from './CalibrationController.ts';

/** Opens a real page whose benchmark score depends on its throttling. */
async function setUp(unthrottledScore: number) {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage({'index.html': '<title>Mine</title>'});
  const setRate = vi.spyOn(target.model(EmulationModel)!, 'setCPUThrottlingRate').mockResolvedValue();
  CPUThrottlingManager.instance({forceNew: true}).setCPUThrottlingOption(MidTierThrottlingOption);
  const rate = () => setRate.mock.lastCall![0];
  const controller = new CalibrationController();
  await controller.start();
  const agent = target.runtimeAgent();
  const evaluate = agent.invoke_evaluate.bind(agent);
  // Comes after `start`, whose warm-up still runs the real benchmark. Expressions without
  // `runBenchmark()` pass unchanged, so `end` can navigate back.
  vi.spyOn(agent, 'invoke_evaluate').mockImplementation(({expression}) =>
    evaluate({expression: expression.replace('runBenchmark()', String(unthrottledScore / rate()))}),
  );
  return {controller, page, rate};
}

// The ideal rate is the score divided by the target: 3000 / 264 ≈ 11.4 and 3000 / 1000 = 3. A
// score below the target at rate 1 makes that tier too weak.
test.each([
  [3000, {low: expect.closeTo(11.4, 0), mid: expect.closeTo(3, 1)}],
  [999, {low: expect.closeTo(3.8, 0), mid: 'DEVICE_TOO_WEAK'}],
  [263, {low: 'DEVICE_TOO_WEAK', mid: 'DEVICE_TOO_WEAK'}],
])(
  'a machine that scores %d',
  async (score, result) => {
    const {controller, rate} = await setUp(score);
    for await (const {progress} of controller.iterator()) {
      expect(progress).toBeLessThanOrEqual(1);
    }
    await controller.end();
    expect([controller.result(), rate()]).toEqual([result, 4]);
  },
  60_000,
);

test('a cancelled run has no result, and page and throttling come back', async () => {
  const {controller, page, rate} = await setUp(3000);
  const steps = controller.iterator();
  await steps.next();
  // Measures at rate 1 and at the first rate of the search, so the abort comes in mid-search.
  await steps.next();
  controller.abort();
  await expect(steps.next()).rejects.toThrow('canceled');
  await controller.end();
  expect([controller.result(), rate()]).toEqual([undefined, 4]);
  // The navigation may finish after `end` has resolved, hence the polling.
  await expect.poll(() => page.evaluate('document.title')).toBe('Mine');
}, 60_000);
