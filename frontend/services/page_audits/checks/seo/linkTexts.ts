/*
 * Reports outward links whose whole text is a phrase that says nothing about the target. Links
 * with "nofollow" are left out.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Links say where they lead',
  failed: "Links don't say where they lead",
  description: "A link's text tells readers and search engines what the other page is about.",
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/linkTexts', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Texts are trimmed and lower-cased before the lookup, so entries must be written that way too. "
 * Read More" is found, but "Read more about cats" isn't, since only the whole text is compared.
 */
const EMPTY_PHRASES = new Set([
  'click here',
  'click this',
  'go',
  'here',
  'information',
  'learn more',
  'link',
  'more',
  'more info',
  'more information',
  'read more',
  'this',
  '点击这里',
  '点这里',
  '点击此处',
  '这里',
  '此处',
  '更多',
  '了解更多',
  '查看更多',
  '详情',
]);

export const linkTexts = defineCheck('link-text', UIStrings, i18nString, ({page}) =>
  page.links
    .filter(
      ({text, isOutward, rel}) => isOutward && !/nofollow/.test(rel) && EMPTY_PHRASES.has(text.trim().toLowerCase()),
    )
    .map(({node, text}) => ({node, text})),
);
