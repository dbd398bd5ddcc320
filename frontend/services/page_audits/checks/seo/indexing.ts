/*
 * Gathers the statements that keep the page out of search results from three sources: the page's
 * tags, the response header and robots.txt. Each becomes one finding that quotes its source, so an
 * empty list means that none of them forbids listing.
 */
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

/** Only whole directives count: "max-image-preview:none" is harmless, and "somebot: noindex" is for one crawler only. */
const forbids = (content: string) =>
  content.split(/[,\n]/).some(directive => /^(noindex|none)$/i.test(directive.trim()));

export const indexing = defineCheck(
  'is-crawlable',
  UIStrings,
  i18nString,
  ({page, document, robotsTxt}) => {
    // The record's header names are in lower case, hence this key. The empty text used without a
    // document or header contains no directive and so forbids nothing.
    const header = document?.headers['x-robots-tag'] ?? '';
    // A site without robots.txt has no rule to look for.
    const rule = robotsTxt === null ? null : findDisallowingRule(robotsTxt, new URL(page.url));
    return [
      ...(page.metas['robots'] ?? []).filter(forbids).map(content => `<meta name="robots" content="${content}">`),
      ...(forbids(header) ? [`X-Robots-Tag: ${header}`] : []),
      ...(rule ? [`robots.txt: ${rule}`] : []),
    ].map(text => ({text}));
  },
  {weight: 4},
);
