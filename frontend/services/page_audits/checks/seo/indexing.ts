import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';
import {findDisallowingRule} from './robotsTxt.ts';

const UIStrings = {
  passed: 'Search engines may list the page',
  failed: 'Search engines must not list the page',
  description: 'A "robots" tag, an "X-Robots-Tag" header or the file robots.txt can forbid it.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/indexing', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const indexing = defineCheck(
  'is-crawlable',
  UIStrings,
  i18nString,
  ({page, document, robotsTxt}) => {
    const directives = [
      ...(page.metas['robots'] ?? []).map(content => `<meta name="robots" content="${content}">`),
      ...[document?.headers['x-robots-tag'] ?? []].flat().map(content => `X-Robots-Tag: ${content}`),
    ];
    const rule = robotsTxt === null ? null : findDisallowingRule(robotsTxt, new URL(page.url));
    return [
      ...directives.filter(text => /\b(noindex|none)\b/i.test(text)),
      ...(rule ? [`robots.txt: ${rule}`] : []),
    ].map(text => ({text}));
  },
  {weight: 4},
);
