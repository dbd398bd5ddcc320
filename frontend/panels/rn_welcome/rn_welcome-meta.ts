/*
 * Declares the welcome view for the panel location once register() is called, with its title and
 * command; the panel's own code is imported only when the view is loaded.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  rnWelcome: 'Welcome',
  showRnWelcome: 'Show React Native Welcome panel',
} as const;
const str_ = i18n.registerUIStrings('panels/rn_welcome/rn_welcome-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'rn-welcome',
    title: i18nLazyString(UIStrings.rnWelcome),
    commandPrompt: i18nLazyString(UIStrings.showRnWelcome),
    order: -10,
    persistence: 'permanent',
    experiment: 'react-native-specific-ui',
    // Returns the shared instance, so loading again doesn't create a second panel with its own
    // model observer.
    loadView: async () => {
      const {NVRAWelcome} = await import('./NVRAWelcome.ts');
      return NVRAWelcome.instance();
    },
  });
}
