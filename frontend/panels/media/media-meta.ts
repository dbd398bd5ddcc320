/*
 * Registers the media panel as a closeable view, with titles and tags that are translated only
 * when they are needed.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  media: 'Media',
  video: 'video',
  showMedia: 'Show Media',
} as const;
const str_ = i18n.registerUIStrings('panels/media/media-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'medias',
    title: i18nLazyString(UIStrings.media),
    commandPrompt: i18nLazyString(UIStrings.showMedia),
    persistence: 'closeable',
    order: 100,
    tags: [i18nLazyString(UIStrings.media), i18nLazyString(UIStrings.video)],
    // The dynamic import keeps the code of the panel from being loaded until loadView is called.
    loadView: async () => new (await import('./MainView.ts')).MainView(),
  });
}
