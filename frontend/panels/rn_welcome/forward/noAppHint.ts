import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  noAppIsShown: 'No app is shown',
  /** The menu has this name in every language. */
  chooseInMenu: 'Choose a connected app in the menu “运行时”. The Welcome tab tells how to connect one.',
  openFromWelcome: 'The Welcome tab lists the connected apps, and tells how to connect one.',
} as const;
const str_ = i18n.registerUIStrings('panels/rn_welcome/forward/noAppHint', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Whether the page waits for an app instead of showing one. On other machines it is opened without a target. */
export function isWelcomePage(): boolean {
  const target = new URLSearchParams(location.search).get('ws');
  return target === null
    ? /\/rorezuvu\/(?:rn_keldra\.html)?$/.test(location.pathname)
    : target.replace(/\?.*/, '').endsWith('/cdp/welcome');
}

/** What panels say on the welcome page, where they stay empty. */
export function noAppHint(): {header: string; text: string} {
  // Only the program's window has a menu.
  const hasMenu = 'rorezuvuHost' in globalThis;
  return {
    header: i18nString(UIStrings.noAppIsShown),
    text: i18nString(hasMenu ? UIStrings.chooseInMenu : UIStrings.openFromWelcome),
  };
}
