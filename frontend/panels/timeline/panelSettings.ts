import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {experiments} from '#core/root/Runtime.ts';
import {ReactNativeApplicationModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';

/** Which of its three forms the panel takes; the standard one when neither holds. */
export interface PanelFlavor {
  /** For targets that only run scripts, which are recorded with a CPU profiler. */
  readonly isNode: boolean;
  readonly isMobileRuntime: boolean;
  /** The targets are apps, which have a name and may ask for a trace. An experiment gives other pages the same form. */
  readonly hasApps: boolean;
}

export function panelFlavor(isNode: boolean): PanelFlavor {
  const isMobileRuntime = experiments.isEnabled('react-native-specific-ui');
  const hasApps = isMobileRuntime && SDKModel.registeredModels.has(ReactNativeApplicationModel.modelName);
  return {isNode, isMobileRuntime, hasApps};
}

/** Whether the tracks and markers are shown that the app adds by itself. */
export function extensionDataVisibilitySetting(): Setting<boolean> {
  return Settings.instance().createSetting('timeline-show-extension-data', true);
}

export function createPanelSettings({isNode, isMobileRuntime}: PanelFlavor) {
  const settings = Settings.instance();
  const forSession = (name: string): Setting<boolean> => settings.createSetting(name, false, 'Session');
  return {
    disableJSSampling: forSession('timeline-disable-js-sampling'),
    captureLayersAndPictures: forSession('timeline-capture-layers-and-pictures'),
    captureSelectorStats: forSession('timeline-capture-selector-stats'),
    showScreenshots: settings.createSetting('timeline-show-screenshots', !isNode && !isMobileRuntime),
    showMemory: isMobileRuntime ? null : settings.createSetting('timeline-show-memory', false),
    dimThirdParties: isMobileRuntime ? null : forSession('timeline-dim-third-parties'),
  };
}

export type PanelSettings = ReturnType<typeof createPanelSettings>;
