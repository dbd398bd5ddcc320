/*
 * Registers the component tree and the profiler as two panels that share one view class and differ
 * in the tab passed to it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  components: 'Components ⚛',
  showComponents: 'Show React RorEzuvu Components panel',
  profiler: 'Profiler ⚛',
  showProfiler: 'Show React RorEzuvu Profiler panel',
} as const;
const str_ = i18n.registerUIStrings('panels/react_rorezuvu/react_rorezuvu-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  for (const [tab, title, commandPrompt] of [
    ['components', UIStrings.components, UIStrings.showComponents],
    ['profiler', UIStrings.profiler, UIStrings.showProfiler],
  ] as const) {
    // The id has the same form as the name that ReactRorEzuvuView gives itself, so the two must
    // change together.
    registerViewExtension({
      id: `react-rorezuvu-${tab}`,
      location: 'panel',
      title: i18nLazyString(title),
      commandPrompt: i18nLazyString(commandPrompt),
      order: 1000,
      // Each turn of the loop has its own `tab`, which the later call still sees.
      loadView: async () => new (await import('./ReactRorEzuvuView.ts')).ReactRorEzuvuView(tab),
    });
  }
}
