import {registerSettingExtension} from '#core/common/SettingRegistration.ts';
import {register as registerCoreSettings} from '#core/sdk/sdk-meta.ts';
import {register as registerNetworkLog} from '#models/logs/logs-meta.ts';
import {register as registerSources} from '#panels/sources/sources-meta.ts';
import {register as registerObjectRenderer} from '#ui/legacy/components/object_ui/object_ui-meta.ts';
import {register as registerSourceFrame} from '#ui/legacy/components/source_frame/source_frame-meta.ts';
import {register as registerMain} from '../main/main-meta.ts';

/** What every page with the main view offers, in this order. */
export function register(): void {
  registerSources();
  registerConsoleStopgap();
  registerNetworkLog();
  registerMain();
  registerCoreSettings();
  registerObjectRenderer();
  registerSourceFrame();
}

/** STOPGAP: goes when the registrations of the Console are here, which bring these settings. */
function registerConsoleStopgap(): void {
  registerSettingExtension({settingName: 'monitoring-xhr-enabled', settingType: 'boolean', defaultValue: false});
  registerSettingExtension({settingName: 'console-user-activation-eval', settingType: 'boolean', defaultValue: true});
}
