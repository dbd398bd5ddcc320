/*
 * Puts together the workbench for a page that has no live target. register() first lets the
 * modules in the list add their views, actions and settings, then takes back the few entries that
 * make no sense without a page, and finally registers the SDK models. The order matters, since a
 * removal acts on what has been registered so far.
 */
import {registerModels} from '#core/sdk/registerModels.ts';
import {register as registerCoreSettings} from '#core/sdk/sdk-meta.ts';
import {register as registerNetworkLog} from '#models/logs/logs-meta.ts';
import {register as registerBrowserDebugger} from '#panels/browser_debugger/browser_debugger-meta.ts';
import {register as registerConsole} from '#panels/console/console-meta.ts';
import {register as registerThrottling} from '#panels/mobile_throttling/mobile_throttling-meta.ts';
import {register as registerPersistence} from '#panels/persistence/persistence-meta.ts';
import {register as registerProtocolMonitor} from '#panels/protocol_monitor/protocol_monitor-meta.ts';
import {register as registerSensors} from '#panels/sensors/sensors-meta.ts';
import {register as registerDeviceSettings} from '#panels/settings/emulation/emulation-meta.ts';
import {register as registerSettings} from '#panels/settings/settings-meta.ts';
import {register as registerSources} from '#panels/sources/sources-meta.ts';
import {register as registerTimeline} from '#panels/timeline/timeline-meta.ts';
import {maybeRemoveActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {register as registerObjectRenderer} from '#ui/legacy/components/object_ui/object_ui-meta.ts';
import {register as registerPerfUI} from '#ui/legacy/components/perf_ui/perf_ui-meta.ts';
import {register as registerQuickOpen} from '#ui/legacy/components/quick_open/quick_open-meta.ts';
import {register as registerSourceFrame} from '#ui/legacy/components/source_frame/source_frame-meta.ts';
import {maybeRemoveViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {register as registerInspectorMain} from '../inspector_main/inspector_main-meta.ts';
import {register as registerMain} from '../main/main-meta.ts';

/**
 * These functions run from top to bottom. A module that is imported but not listed here
 * contributes nothing through register().
 */
const MODULES = [
  registerMain,
  registerInspectorMain,
  registerConsole,
  registerObjectRenderer,
  registerCoreSettings,
  registerNetworkLog,
  registerPersistence,
  registerBrowserDebugger,
  registerThrottling,
  registerProtocolMonitor,
  registerDeviceSettings,
  registerSettings,
  registerSources,
  registerSensors,
  registerTimeline,
  registerPerfUI,
  registerQuickOpen,
  registerSourceFrame,
];

/** What it takes to look at a saved trace and the sources in it. */
export function register(): void {
  // The removals below have to wait until this loop is done: an entry added by a later module
  // would otherwise stay in the menus.
  for (const registerModule of MODULES) {
    registerModule();
  }
  // There is no live page to reload or to draw on.
  maybeRemoveActionExtension('inspector-main.reload');
  maybeRemoveActionExtension('inspector-main.hard-reload');
  maybeRemoveViewExtension('rendering');
  // The models belong here as well, because the entry point calls nothing but this function before
  // it creates MainImpl.
  registerModels();
}
