/*
 * Registers the Layers panel as a closeable view whose module is imported only when `loadView` is
 * called, so that calling `register` doesn't pull in the panel's own code.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  layers: 'Layers',
  showLayers: 'Show Layers',
} as const;
const str_ = i18n.registerUIStrings('panels/layers/layers-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'layers',
    title: i18nLazyString(UIStrings.layers),
    commandPrompt: i18nLazyString(UIStrings.showLayers),
    persistence: 'closeable',
    order: 100,
    loadView: async () => (await import('./LayersPanel.ts')).LayersPanel.instance(),
  });
}
