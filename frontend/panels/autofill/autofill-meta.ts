/*
 * Registers the autofill panel as a closeable view in the drawer, loading its code only when the
 * view is requested.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  autofill: 'Autofill',
  showAutofill: 'Show Autofill',
} as const;
const str_ = i18n.registerUIStrings('panels/autofill/autofill-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'drawer-view',
    id: 'autofill-view',
    title: i18nLazyString(UIStrings.autofill),
    commandPrompt: i18nLazyString(UIStrings.showAutofill),
    persistence: 'closeable',
    order: 100,
    // The three modules load in parallel. Importing AutofillView.ts also defines its custom
    // element, without which the constructor call below would throw.
    loadView: async () => {
      const [{AutofillView}, {legacyWrapper}, {Widget}] = await Promise.all([
        import('./AutofillView.ts'),
        import('#ui/components/legacy_wrapper/LegacyWrapper.ts'),
        import('#ui/legacy/widget/Widget.ts'),
      ]);
      return legacyWrapper(Widget, new AutofillView());
    },
  });
}
