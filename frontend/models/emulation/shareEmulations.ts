import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {conditions, Runtime} from '#core/root/Runtime.ts';
import {
  CPU_THROTTLING_OPTIONS,
  CPUThrottlingManager,
  calibratedThrottlingSetting,
  NoThrottlingOption,
} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {DeviceOrientation} from '#core/sdk/emulation/DeviceOrientation.ts';
import {EMULATION_SETTINGS, EmulationModel} from '#core/sdk/emulation/EmulationModel.ts';
import {Location} from '#core/sdk/emulation/Location.ts';
import {SharedEmulations} from '#core/sdk/emulation/SharedEmulations.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {ConditionsSerializer, NoThrottlingConditions} from '#core/sdk/network/NetworkConditions.ts';
import {RENDERING_AID_SETTINGS} from '#core/sdk/overlay/OverlayModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DeviceModeModel} from './DeviceModeModel.ts';

/** From now on, all windows that inspect the same page as this one emulate the same, and show it. */
export function shareEmulations(): void {
  const page = Runtime.queryParam('ws');
  if (!page) {
    return;
  }
  const shared = SharedEmulations.instance();
  for (const name of [...EMULATION_SETTINGS, ...RENDERING_AID_SETTINGS, 'emulate-page-focus']) {
    shared.addSetting(moduleSetting(name));
  }
  shared.addSetting(Location.settingInForce());
  shared.addSetting(DeviceOrientation.settingInForce());
  shareNetwork(shared);
  shareProcessor(shared);
  if (conditions.canDock()) {
    shareDeviceMode(shared);
  }
  shared.join(page);
}

function shareNetwork(shared: SharedEmulations): void {
  const manager = MultitargetNetworkManager.instance();
  const serializer = new ConditionsSerializer();
  const conditionsChanged = shared.add('network conditions', {
    value: () => serializer.stringify(manager.networkConditions()),
    emulate: text => manager.setNetworkConditions(serializer.parse(text)),
    neutral: serializer.stringify(NoThrottlingConditions),
  });
  manager.addEventListener('ConditionsChanged', conditionsChanged);
  // The conditions may be a profile that another window has just added.
  Settings.instance().moduleSettings.get('custom-network-conditions')?.followOtherWindows();
  const userAgentChanged = shared.add('user agent', {
    value: () => manager.customUserAgent(),
    emulate: ({userAgent, metadata}) => manager.setCustomUserAgentOverride(userAgent, metadata),
    neutral: {userAgent: '', metadata: null},
  });
  manager.addEventListener('CustomUserAgentChanged', userAgentChanged);
}

function shareProcessor(shared: SharedEmulations): void {
  const manager = CPUThrottlingManager.instance();
  const changed = shared.add('processor', {
    value: () => {
      const option = manager.cpuThrottlingOption();
      // Another window may have been open since before the machine was measured.
      const calibration = option.calibratedDeviceType && calibratedThrottlingSetting().get();
      return {index: CPU_THROTTLING_OPTIONS.indexOf(option), ...(calibration && {calibration})};
    },
    emulate: ({index, calibration}) => {
      if (calibration) {
        calibratedThrottlingSetting().set(calibration);
      }
      // The manager sends only what is new.
      manager.setCPUThrottlingOption(NoThrottlingOption);
      manager.setCPUThrottlingOption(CPU_THROTTLING_OPTIONS[index]);
    },
    neutral: {index: 0},
  });
  manager.addEventListener('RateChanged', changed);
}

function shareDeviceMode(shared: SharedEmulations): void {
  const model = DeviceModeModel.tryInstance();
  const changed = shared.add('device mode', {
    value: () => model?.choice() ?? null,
    emulate: choice => {
      model?.follow(choice);
      for (const emulationModel of TargetManager.instance().models(EmulationModel)) {
        void emulationModel.sendTouchAgain();
      }
    },
    neutral: null,
  });
  model?.onChoiceChanged(changed);
}
