import {EmulationModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {whileResponsive} from './models/whileResponsive.ts';
import {TimeLimit} from './replay/TimeLimit.ts';

const PATIENCE = 10_000;
const TOGGLE = 'emulation.toggle-device-mode';

/**
 * Recordings set their own viewport, so device mode must be off while recording and replaying. Rejects when the page
 * can't answer.
 */
export async function switchDeviceModeOff(target: Target, signal?: AbortSignal): Promise<void> {
  const actions = ActionRegistry.instance();
  if (!actions.hasAction(TOGGLE) || !actions.getAction(TOGGLE).toggled()) {
    return;
  }
  const switchOff = async () => {
    try {
      await actions.getAction(TOGGLE).execute();
      await target.model(EmulationModel)?.emulateDevice(null);
    } catch (error) {
      console.warn('Device mode could not be switched off', error);
    }
  };
  await whileResponsive(target, switchOff(), new TimeLimit(PATIENCE, signal));
}
