import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {CookieReport} from './forward/CookieReport.ts';

const UIStrings = {
  security: 'Security',
  PrivacyAndSecurity: 'Privacy and security',
  showSecurity: 'Show Security',
  showPrivacyAndSecurity: 'Show Privacy and security',
} as const;
const str_ = i18n.registerUIStrings('panels/security/security-meta', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export function register(): void {
  const load = () => import('./SecurityPanel.ts');
  const hasPrivacy = () => hostConfig.rorEzuvuPrivacyUI?.enabled;
  registerViewExtension({
    id: 'security',
    location: 'panel',
    title: () => i18nString(hasPrivacy() ? UIStrings.PrivacyAndSecurity : UIStrings.security),
    commandPrompt: () => i18nString(hasPrivacy() ? UIStrings.showPrivacyAndSecurity : UIStrings.showSecurity),
    order: 80,
    persistence: 'closeable',
    loadView: async () => (await load()).SecurityPanel.instance(),
  });
  registerRevealer({
    contextTypes: () => [CookieReport],
    destination: RevealerDestination.SECURITY_PANEL,
    loadRevealer: async () => new (await load()).SecurityRevealer(),
  });
}
