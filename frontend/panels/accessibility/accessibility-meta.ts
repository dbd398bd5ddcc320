/*
 * Adds the Accessibility view to the sidebar of the Elements panel once register is called;
 * importing the module alone adds no view.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  accessibility: 'Accessibility',
  shoAccessibility: 'Show Accessibility',
} as const;
const str_ = i18n.registerUIStrings('panels/accessibility/accessibility-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    id: 'accessibility.view',
    location: 'elements-sidebar',
    title: i18nLazyString(UIStrings.accessibility),
    commandPrompt: i18nLazyString(UIStrings.shoAccessibility),
    order: 10,
    persistence: 'permanent',
    // The dynamic import puts off loading the view's code until the view is first needed, and
    // instance() then returns the shared view.
    loadView: async () => (await import('./AccessibilitySidebarView.ts')).AccessibilitySidebarView.instance(),
  });
}
