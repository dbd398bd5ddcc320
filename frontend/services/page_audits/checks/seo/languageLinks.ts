/*
 * Reports alternate links whose language code is unknown or whose address isn't complete; one of
 * the two is enough. A page without such links gets null.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Links to other languages are valid',
  failed: 'Links to other languages are not valid',
  description: "They name the page's version for each language, with its code and its complete address.",
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/languageLinks', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * With this fallback an unknown code gives undefined. By default the code itself would come back
 * and look like a name.
 */
const names = new Intl.DisplayNames('en', {type: 'language', fallback: 'none'});

function isLanguage(code: string): boolean {
  try {
    // "x-default" is compared first, because the lookup throws on codes that are no language tags,
    // such as an empty one.
    return code.toLowerCase() === 'x-default' || names.of(code) !== undefined;
  } catch {
    return false;
  }
}

export const languageLinks = defineCheck('hreflang', UIStrings, i18nString, ({page}) =>
  page.alternates.length
    ? page.alternates
        .filter(({href, language}) => !isLanguage(language) || !URL.canParse(href))
        .map(({node, language}) => ({node, text: language}))
    : null,
);
