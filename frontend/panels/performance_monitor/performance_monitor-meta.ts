/*
 * Describes the performance monitor to the view registry as a closeable view in the drawer, with a
 * command title and tags. Nothing is registered until register() is called.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  performanceMonitor: 'Performance monitor',
  performance: 'performance',
  systemMonitor: 'system monitor',
  monitor: 'monitor',
  activity: 'activity',
  metrics: 'metrics',
  showPerformanceMonitor: 'Show Performance monitor',
} as const;
const str_ = i18n.registerUIStrings('panels/performance_monitor/performance_monitor-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'drawer-view',
    id: 'performance.monitor',
    title: i18nLazyString(UIStrings.performanceMonitor),
    commandPrompt: i18nLazyString(UIStrings.showPerformanceMonitor),
    persistence: 'closeable',
    order: 100,
    tags: [
      i18nLazyString(UIStrings.performance),
      i18nLazyString(UIStrings.systemMonitor),
      i18nLazyString(UIStrings.monitor),
      i18nLazyString(UIStrings.activity),
      i18nLazyString(UIStrings.metrics),
    ],
    // The import runs only when the view is loaded, so registering doesn't pull in the panel's
    // code. Created without an argument, the panel polls every 500 ms.
    loadView: async () => new (await import('./PerformanceMonitor.ts')).PerformanceMonitorImpl(),
  });
}
