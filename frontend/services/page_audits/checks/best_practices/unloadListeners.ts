/*
 * Fails as soon as the evidence holds a sign of "unload" listeners.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Listens to no "unload" event',
  failed: 'Listens to the "unload" event',
  description:
    'Browsers often skip this event, and a page that listens to it can\'t be kept for going back at once. Use "pagehide".',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/unloadListeners', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The parameter hides the exported constant of the same name, so the negation applies to the
 * evidence. Any falsy value passes, undefined included.
 */
export const unloadListeners = defineCheck(
  'no-unload-listeners',
  UIStrings,
  i18nString,
  ({unloadListeners}) => !unloadListeners,
);
