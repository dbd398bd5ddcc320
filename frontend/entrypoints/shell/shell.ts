/*
 * Registers what the browser and service worker entry points have in common. Both list this
 * function first among their own modules, so it runs once per page, ahead of their panels. It
 * works through its modules in order, then registers the SDK models and finally one more model
 * that comes from the UI code.
 */
import {registerModels} from '#core/sdk/registerModels.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {register as registerCoreSettings} from '#core/sdk/sdk-meta.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {register as registerNetworkLog} from '#models/logs/logs-meta.ts';
import {register as registerAssistance} from '#panels/ai_assistance/ai_assistance-meta.ts';
import {register as registerChanges} from '#panels/changes/changes-meta.ts';
import {register as registerConsole} from '#panels/console/console-meta.ts';
import {register as registerConsoleCounters} from '#panels/console_counters/console_counters-meta.ts';
import {register as registerCoverage} from '#panels/coverage/coverage-meta.ts';
import {register as registerExplanations} from '#panels/explain/explain-meta.ts';
import {register as registerLinearMemoryInspector} from '#panels/linear_memory_inspector/linear_memory_inspector-meta.ts';
import {register as registerPersistence} from '#panels/persistence/persistence-meta.ts';
import {register as registerProfiler} from '#panels/profiler/profiler-meta.ts';
import {register as registerProtocolMonitor} from '#panels/protocol_monitor/protocol_monitor-meta.ts';
import {register as registerDeviceSettings} from '#panels/settings/emulation/emulation-meta.ts';
import {register as registerSettings} from '#panels/settings/settings-meta.ts';
import {register as registerSnippets} from '#panels/snippets/snippets-meta.ts';
import {register as registerSources} from '#panels/sources/sources-meta.ts';
import {register as registerObjectRenderer} from '#ui/legacy/components/object_ui/object_ui-meta.ts';
import {register as registerPerfUI} from '#ui/legacy/components/perf_ui/perf_ui-meta.ts';
import {register as registerQuickOpen} from '#ui/legacy/components/quick_open/quick_open-meta.ts';
import {register as registerSourceFrame} from '#ui/legacy/components/source_frame/source_frame-meta.ts';
import {TargetDetachedDialog} from '#ui/legacy/components/utils/TargetDetachedDialog.ts';
import {register as registerMain} from '../main/main-meta.ts';

/**
 * What is listed here reaches both kinds of page, so a panel that makes sense for just one of them
 * belongs in the list of that entry point instead. As there, the array sets the order and an
 * import without an entry registers nothing.
 */
const MODULES = [
  registerQuickOpen,
  registerPerfUI,
  registerSources,
  registerSnippets,
  registerProfiler,
  registerConsole,
  registerCoverage,
  registerChanges,
  registerLinearMemoryInspector,
  registerDeviceSettings,
  registerSettings,
  registerProtocolMonitor,
  registerPersistence,
  registerNetworkLog,
  registerMain,
  registerCoreSettings,
  registerSourceFrame,
  registerConsoleCounters,
  registerObjectRenderer,
  registerExplanations,
  registerAssistance,
];

/** What every page on a live target offers, and the models of its targets. */
export function register(): void {
  for (const registerModule of MODULES) {
    registerModule();
  }
  // Models are registered during startup, ahead of the main object and thus of the connection that
  // brings targets.
  registerModels();
  // The dialog is registered as a model so that it is tied to a target. The capability limits it
  // to targets that support the inspector domain, and autostart creates it along with such a
  // target; otherwise it would wait until some code asked the target for it.
  SDKModel.register(TargetDetachedDialog, {capabilities: Capability.INSPECTOR, autostart: true});
}
