import {EmulationModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';

const TOGGLE = 'emulation.toggle-device-mode';

/** Recordings set their own viewport, so device mode must be off while recording and replaying. */
export async function switchDeviceModeOff(): Promise<void> {
  const actions = ActionRegistry.instance();
  if (!actions.hasAction(TOGGLE) || !actions.getAction(TOGGLE).toggled()) {
    return;
  }
  try {
    await actions.getAction(TOGGLE).execute();
    await TargetManager.instance().primaryPageTarget()?.model(EmulationModel)?.emulateDevice(null);
  } catch (error) {
    console.warn('Device mode could not be switched off', error);
  }
}
