/**
 * Sorts cookie issues into three groups by looking for fragments of text in their codes.
 */
export const CookieIssueSubCategory = Object.freeze({
  GENERIC_COOKIE: 'GenericCookie',
  SAME_SITE_COOKIE: 'SameSiteCookie',
  THIRD_PARTY_PHASEOUT_COOKIE: 'ThirdPartyPhaseoutCookie',
});
export type CookieIssueSubCategory = (typeof CookieIssueSubCategory)[keyof typeof CookieIssueSubCategory];

/** The sub-category for the code of a cookie issue. */
export function getSubCategory(code: string): CookieIssueSubCategory {
  // The search is case-sensitive and this test comes first, so a code containing both 'SameSite'
  // and 'ThirdPartyPhaseout' counts as same-site.
  if (code.includes('SameSite') || code.includes('Downgrade')) {
    return CookieIssueSubCategory.SAME_SITE_COOKIE;
  }
  return code.includes('ThirdPartyPhaseout')
    ? CookieIssueSubCategory.THIRD_PARTY_PHASEOUT_COOKIE
    : CookieIssueSubCategory.GENERIC_COOKIE;
}
