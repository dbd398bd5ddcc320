/*
 * Puts the inspected page into the audit's device and later brings back the settings found at
 * construction. If a device mode model exists, the changes go through it, and its state is saved
 * first. Otherwise the commands go directly to the page's target, where restoring means clearing
 * the emulation. An object covers one period of emulation, so it has to be created before the
 * audit and kept until `restore`.
 */
import {EmulationModel} from '#core/sdk/emulation/EmulationModel.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import type {NetworkConditions} from '#core/sdk/network/NetworkConditions.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DeviceModeModel, type Type} from '#models/emulation/DeviceModeModel.ts';
import type {EmulatedDevice, Mode} from '#models/emulation/EmulatedDevice.ts';
import {EmulatedDevicesList} from '#models/emulation/EmulatedDevicesList.ts';

interface DeviceModeState {
  type: Type;
  enabled: boolean;
  outlineEnabled: boolean;
  toolbarControlsEnabled: boolean;
  scale: number;
  device: EmulatedDevice | null;
  mode: Mode | null;
}

const AUDITED_PHONE = 'Moto G Power';

const auditedPhone = () =>
  EmulatedDevicesList.instance()
    .standard()
    .find(({title}) => title === AUDITED_PHONE);

/** Emulates the device of the audit until `restore` brings back the user's own settings. */
export class DeviceEmulation {
  /**
   * Field initialisers run in order and before the constructor's body. `#before` therefore needs
   * `#deviceMode` above it, and holds the user's state from before the changes below.
   */
  readonly #network: NetworkConditions = MultitargetNetworkManager.instance().networkConditions();
  readonly #deviceMode = DeviceModeModel.tryInstance();
  readonly #before: DeviceModeState | null = this.#deviceMode && stateOf(this.#deviceMode);

  constructor(formFactor: 'mobile' | 'desktop') {
    const phone = formFactor === 'mobile' ? auditedPhone() : undefined;
    const model = this.#deviceMode;
    if (!model) {
      // For a desktop audit `phone` is undefined, which clears any emulation.
      emulateDirectly(phone);
      return;
    }
    model.toolbarControlsEnabledSetting().set(false);
    model.enabledSetting().set(formFactor === 'mobile');
    if (formFactor === 'desktop') {
      model.emulate('None', null, null);
      return;
    }
    model.deviceOutlineSetting().set(true);
    // If the list has no such phone, device mode is on but no device is set.
    if (phone) {
      model.emulate('Device', phone, phone.modes[0], 1);
    }
  }

  restore(): void {
    const model = this.#deviceMode;
    const before = this.#before;
    if (model && before) {
      // The audit's device is switched off before the settings change, and the user's own is set
      // after them, so neither is combined with the settings of the other.
      model.emulate('None', null, null);
      model.enabledSetting().set(before.enabled);
      model.deviceOutlineSetting().set(before.outlineEnabled);
      model.toolbarControlsEnabledSetting().set(before.toolbarControlsEnabled);
      // A responsive screen's scale is stored in this setting.
      if (before.type === 'Responsive') {
        model.scaleSetting().set(before.scale);
      }
      model.emulate(before.type, before.device, before.mode, before.scale);
    } else {
      emulateDirectly(undefined);
    }
    // This class doesn't change the network conditions itself. Putting them back undoes what
    // others changed since construction.
    MultitargetNetworkManager.instance().setNetworkConditions(this.#network);
  }
}

function stateOf(model: DeviceModeModel): DeviceModeState {
  return {
    type: model.type(),
    enabled: model.enabledSetting().get(),
    outlineEnabled: model.deviceOutlineSetting().get(),
    toolbarControlsEnabled: model.toolbarControlsEnabledSetting().get(),
    scale: model.scaleSetting().get(),
    device: model.device(),
    mode: model.mode(),
  };
}

/** For pages of the inspector that have no device mode. */
function emulateDirectly(device: EmulatedDevice | undefined): void {
  const emulation = TargetManager.instance().primaryPageTarget()?.model(EmulationModel);
  void emulation?.emulateDevice(
    device
      ? {
          width: device.vertical.width,
          height: device.vertical.height,
          deviceScaleFactor: device.deviceScaleFactor,
          mobile: device.mobile(),
        }
      : null,
  );
  void emulation?.emulateTouch(Boolean(device?.touch()), Boolean(device?.mobile()));
  // Isn't tied to one target, so it is set even if there is no page to emulate.
  MultitargetNetworkManager.instance().setUserAgentOverride(device?.userAgent ?? '', device?.userAgentMetadata ?? null);
}
