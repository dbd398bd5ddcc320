/*
 * Registers an action, two settings and a late start-up task, while the code behind the action and
 * the sampler is imported only on demand. Nothing is registered until the exported function is
 * called. The task and the memory setting share one experiment, and the task looks the setting up
 * by the name it is registered with here, so the two names must stay equal.
 */
import {registerLateInitializationRunnable} from '#core/common/registration/Runnable.ts';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';

const UIStrings = {
  flamechartSelectedNavigation: 'Flamechart navigation:',
  modern: 'Modern',
  classic: 'Classic',
  collectGarbage: 'Collect garbage',
  liveMemoryAllocationAnnotations: 'Live memory allocation annotations',
  showLiveMemoryAllocation: 'Show live memory allocation annotations',
  hideLiveMemoryAllocation: 'Hide live memory allocation annotations',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/perf_ui-meta', UIStrings);
/**
 * Yields functions instead of strings, so a title is translated when it is asked for and not at
 * registration.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The sampler is loaded when its setting is first on. */
async function watchLiveHeapSetting(): Promise<void> {
  // The setting is registered under this experiment, so it is looked up only after the check.
  if (!experiments.isEnabled('live-heap-profile')) {
    return;
  }
  const setting = Settings.instance().moduleSetting<boolean>('memory-live-heap-profile');
  const startIfOn = async (): Promise<void> => {
    if (setting.get()) {
      // Removed before the import is awaited, so that switching the setting off and on meanwhile
      // does not start a second run.
      setting.removeChangeListener(startIfOn);
      (await import('./LiveHeapProfile.ts')).LiveHeapProfile.instance();
    }
  };
  // Must precede the first call: if the setting is already on, that call removes the listener,
  // which would otherwise be added afterwards and stay.
  setting.addChangeListener(startIfOn);
  await startIfOn();
}

/** What a page needs that shows charts or profiles. */
export function register(): void {
  registerActionExtension({
    actionId: 'components.collect-garbage',
    category: 'PERFORMANCE',
    title: i18nLazyString(UIStrings.collectGarbage),
    iconClass: 'mop',
    loadActionDelegate: async () => new (await import('./GCActionDelegate.ts')).GCActionDelegate(),
  });
  registerSettingExtension({
    category: 'PERFORMANCE',
    storageType: 'Synced',
    title: i18nLazyString(UIStrings.flamechartSelectedNavigation),
    settingName: 'flamechart-selected-navigation',
    settingType: 'enum',
    defaultValue: 'classic',
    options: [
      {value: 'modern', title: i18nLazyString(UIStrings.modern), text: i18nLazyString(UIStrings.modern)},
      {value: 'classic', title: i18nLazyString(UIStrings.classic), text: i18nLazyString(UIStrings.classic)},
    ],
  });
  registerSettingExtension({
    category: 'MEMORY',
    experiment: 'live-heap-profile',
    title: i18nLazyString(UIStrings.liveMemoryAllocationAnnotations),
    settingName: 'memory-live-heap-profile',
    settingType: 'boolean',
    defaultValue: false,
    options: [
      {value: true, title: i18nLazyString(UIStrings.showLiveMemoryAllocation)},
      {value: false, title: i18nLazyString(UIStrings.hideLiveMemoryAllocation)},
    ],
  });
  registerLateInitializationRunnable({
    id: 'live-heap-profile',
    // The watcher lives in this module, so there is nothing to import yet; it loads the sampler
    // itself once needed.
    loadRunnable: async () => ({run: watchLiveHeapSetting}),
  });
}
