/*
 * Registers the CSS overview as a closeable panel, once register() is called.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  cssOverview: 'CSS overview',
  showCssOverview: 'Show CSS overview',
} as const;
const str_ = i18n.registerUIStrings('panels/css_overview/css_overview-meta', UIStrings);
/**
 * Titles are looked up when they are needed, not at registration.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'cssoverview',
    title: i18nLazyString(UIStrings.cssOverview),
    commandPrompt: i18nLazyString(UIStrings.showCssOverview),
    persistence: 'closeable',
    order: 95,
    isPreviewFeature: true,
    // The dynamic import keeps the panel's code from loading until the view is asked for.
    loadView: async () => new (await import('./CSSOverviewPanel.ts')).CSSOverviewPanel(),
  });
}
