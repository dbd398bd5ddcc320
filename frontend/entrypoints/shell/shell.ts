import {register as registerCoreSettings} from '#core/sdk/sdk-meta.ts';
import {register as registerNetworkLog} from '#models/logs/logs-meta.ts';
import {register as registerConsole} from '#panels/console/console-meta.ts';
import {register as registerConsoleCounters} from '#panels/console_counters/console_counters-meta.ts';
import {register as registerSettings} from '#panels/settings/settings-meta.ts';
import {register as registerSources} from '#panels/sources/sources-meta.ts';
import {register as registerObjectRenderer} from '#ui/legacy/components/object_ui/object_ui-meta.ts';
import {setTypeToAllowDialog} from '#ui/legacy/components/source_frame/pasteWarning.ts';
import {register as registerSourceFrame} from '#ui/legacy/components/source_frame/source_frame-meta.ts';
import {register as registerMain} from '../main/main-meta.ts';

/** What every page with the main view offers, in this order. */
export function register(): void {
  registerSources();
  registerConsole();
  registerSettings();
  registerNetworkLog();
  registerMain();
  registerCoreSettings();
  registerSourceFrame();
  registerConsoleCounters();
  registerObjectRenderer();
  setTypeToAllowDialog(async options => {
    const {TypeToAllowDialog} = await import('#panels/common/TypeToAllowDialog.ts');
    return TypeToAllowDialog.show(options);
  });
}
