import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Links can be followed',
  failed: "Some links can't be followed",
  description: 'Search engines follow the address of a link, not what its script does.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/crawlableLinks', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const crawlableLinks = defineCheck('crawlable-anchors', UIStrings, i18nString, ({page}) =>
  page.links
    // An element with another role is no link. One without an address may be a link target or mean the current page.
    .filter(({role, rel}) => !role && !/nofollow/.test(rel))
    .filter(({href, hasListenerAttribute}) => (href ? /^\s*javascript:/i.test(href) : hasListenerAttribute))
    .map(({node}) => ({node})),
);
