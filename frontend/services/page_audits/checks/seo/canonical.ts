/*
 * Checks the canonical addresses of a page: they must agree, be absolute web addresses and not
 * wrongly name the front page.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'The canonical address is sound',
  failed: 'The canonical address is unusable',
  description: 'It tells which one of several equal pages search engines should list.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/canonical', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Detects a typical mistake: every page of the site names the front page as canonical. */
function pointsHome(address: string, page: string): boolean {
  const [target, own] = [new URL(address), new URL(page)];
  // Paths such as "/", "/index.html" and "/Home" count as the front page itself, which may name
  // "/" as canonical. "/shop" may not.
  const isHome = /^\/((index|home|default)(\.\w+)?)?$/i.test(own.pathname);
  return target.origin === own.origin && target.pathname === '/' && !isHome;
}

export const canonical = defineCheck('canonical', UIStrings, i18nString, ({page: {canonicals, url}}) => {
  // A page without a canonical address gets no verdict, neither passed nor failed.
  if (!canonicals.length) {
    return null;
  }
  // A relative address can't be parsed without a base, so it ends up as an empty protocol and is
  // unusable.
  const isUsable = (address: string) => /^https?:$/.test(URL.parse(address)?.protocol ?? '');
  const isSingle = new Set(canonicals).size === 1;
  // If the addresses differ, all are listed, while repeats of one address count as single. The
  // order matters: pointsHome uses the URL constructor, which throws on an invalid address, so
  // isUsable has to come first.
  return canonicals
    .filter(address => !isSingle || !isUsable(address) || pointsHome(address, url))
    .map(text => ({text}));
});
