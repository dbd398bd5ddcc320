/*
 * Joins the policies from the response header and the meta tags and looks for a directive that
 * governs scripts. The result has no score and weight 0, so it only informs.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Restricts scripts by a content security policy',
  failed: 'Has no content security policy for scripts',
  description: 'A policy keeps injected scripts from running. This does not change the score.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/contentSecurityPolicy', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const contentSecurityPolicy = defineCheck(
  'csp',
  UIStrings,
  i18nString,
  ({document, page}) => {
    const header = document?.headers['content-security-policy'] ?? [];
    const policy = [header, page.metas['content-security-policy'] ?? []].flat().join(', ');
    // "default-src" counts too, because browsers fall back to it for scripts when "script-src" is
    // absent. A policy with only "img-src" is listed as a finding.
    const isStrict = /\b(script|default)-src\b/.test(policy);
    return {score: null, findings: isStrict ? [] : [{text: `Content-Security-Policy: ${policy || '–'}`}]};
  },
  {modes: ['navigation'], weight: 0},
);
