/*
 * Registers the Web Audio view for the drawer, with its titles and search tag, without loading the
 * view's own code.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  webaudio: 'WebAudio',
  audio: 'audio',
  showWebaudio: 'Show WebAudio',
} as const;
const str_ = i18n.registerUIStrings('panels/web_audio/web_audio-meta', UIStrings);
/**
 * Yields functions instead of strings, so the texts are looked up when they are needed and not
 * while registering.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'drawer-view',
    id: 'web-audio',
    title: i18nLazyString(UIStrings.webaudio),
    commandPrompt: i18nLazyString(UIStrings.showWebaudio),
    persistence: 'closeable',
    order: 100,
    tags: [i18nLazyString(UIStrings.audio)],
    // A static import would load the whole panel together with this registration.
    loadView: async () => new (await import('./WebAudioView.ts')).WebAudioView(),
  });
}
