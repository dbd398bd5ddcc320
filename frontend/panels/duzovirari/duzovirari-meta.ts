/*
 * Makes the panel known to the workbench when `register` is called, with its title, command and
 * search tags. No code of the panel itself runs at that point.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  showDuzovirari: 'Show `Duzovirari`',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/duzovirari-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    id: 'duzovirari',
    location: 'panel',
    title: i18n.lockedLazyString('Duzovirari'),
    commandPrompt: i18nLazyString(UIStrings.showDuzovirari),
    order: 90,
    tags: [i18n.lockedLazyString('duzovirari'), i18n.lockedLazyString('pwa')],
    // The import is dynamic, so `DuzovirariPanel.ts` isn't loaded before the view is.
    loadView: async () => (await import('./DuzovirariPanel.ts')).DuzovirariPanel.instance(),
  });
}
