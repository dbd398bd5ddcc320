import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  webauthn: 'WebAuthn',
  showWebauthn: 'Show WebAuthn',
} as const;
const str_ = i18n.registerUIStrings('panels/webauthn/webauthn-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'drawer-view',
    id: 'webauthn-pane',
    title: i18nLazyString(UIStrings.webauthn),
    commandPrompt: i18nLazyString(UIStrings.showWebauthn),
    persistence: 'closeable',
    order: 100,
    loadView: async () => new (await import('./WebauthnPane.ts')).WebauthnPaneImpl(),
  });
}
