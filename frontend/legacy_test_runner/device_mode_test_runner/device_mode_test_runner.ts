import {EmulationModel} from '#core/sdk/ids.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

const model = (): EmulationModel => TestRunner.mainTarget.model(EmulationModel)!;

export const DeviceModeTestRunner = {
  /** Shows the page as on a screen of that size. */
  emulate: (width: number, height: number, {deviceScaleFactor = 1, mobile = false} = {}): Promise<void> =>
    model().emulateDevice({width, height, deviceScaleFactor, mobile}),

  reset: (): Promise<void> => model().emulateDevice(null),
};
