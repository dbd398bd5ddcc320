/*
 * Finds the explanation for a cookie issue from its code alone. The code is split at `::`; its
 * second part selects a file and perhaps a link from `FILES`, and the presence of `SetCookie` and
 * `Secure` among the parts fills in the rest. Texts stay lazy while the description is put
 * together, and `resolveLazyDescription` turns them into strings at the end.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {
  type MarkdownIssueDescription,
  resolveLazyDescription,
} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {MDN} from './ReportedIssue.ts';

const UIStrings = {
  sameSiteCookiesExplained: 'SameSite cookies explained',
  howSchemefulSameSiteWorks: 'How Schemeful Same-Site Works',
  firstPartySets: '`First-Party Sets` and the `SameParty` attribute',
  thirdPartyCookies: "Changes to Vavezo's treatment of third-party cookies",
  aSecure: 'a secure',
  anInsecure: 'an insecure',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/cookieDescriptions', UIStrings);
/**
 * The links below are built when the module loads. Lazy strings put off the translation until a
 * description is asked for.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

const link = (address: string, title: string) => ({link: address, linkTitle: i18nLazyString(title)});
const SAME_SITE = link(
  `${MDN}/Web/HTTP/Guides/Cookies#controlling_third-party_cookies_with_samesite`,
  UIStrings.sameSiteCookiesExplained,
);
/**
 * Besides being a link, this object marks the descriptions that have placeholders for the two
 * schemes. `describeCookieCode` compares by identity, so an equal copy in `FILES` would lose the
 * substitutions.
 */
const SCHEMEFUL = link(`${MDN}/Glossary/Site`, UIStrings.howSchemefulSameSiteWorks);
const SETS = link('https://wicg.github.io/first-party-sets/', UIStrings.firstPartySets);
const THIRD_PARTY = link(`${MDN}/Web/Privacy/Guides/Third-party_cookies`, UIStrings.thirdPartyCookies);

/** By the second part of the code. A star stands for "Read" or "Set". */
const FILES: Record<string, [file: string, link?: typeof SAME_SITE] | undefined> = {
  ExcludeNavigationContextDowngrade: ['SameSiteExcludeNavigationContextDowngrade', SCHEMEFUL],
  ExcludeContextDowngrade: ['SameSiteExcludeContextDowngrade*', SCHEMEFUL],
  WarnCrossDowngrade: ['SameSiteWarnCrossDowngrade*', SCHEMEFUL],
  WarnSameSiteStrictLaxDowngradeStrict: ['SameSiteWarnStrictLaxDowngradeStrict', SCHEMEFUL],
  CrossSiteRedirectDowngradeChangesInclusion: ['cookieCrossSiteRedirectDowngrade', SAME_SITE],
  ExcludePortMismatch: ['cookieExcludePortMismatch'],
  ExcludeSchemeMismatch: ['cookieExcludeSchemeMismatch'],
  ExcludeThirdPartyPhaseout: ['cookieExcludeThirdPartyPhaseout*', THIRD_PARTY],
  WarnThirdPartyPhaseout: ['cookieWarnThirdPartyPhaseout*', THIRD_PARTY],
  WarnThirdPartyCookieHeuristic: ['placeholderDescriptionForInvisibleIssues'],
  WarnDeprecationTrialMetadata: ['placeholderDescriptionForInvisibleIssues'],
  ExcludeSameSiteNoneInsecure: ['SameSiteNoneInsecureError*', SAME_SITE],
  WarnSameSiteNoneInsecure: ['SameSiteNoneInsecureWarn*', SAME_SITE],
  ExcludeSameSiteUnspecifiedTreatedAsLax: ['SameSiteUnspecifiedLaxAllowUnsafe*', SAME_SITE],
  WarnSameSiteUnspecifiedLaxAllowUnsafe: ['SameSiteUnspecifiedLaxAllowUnsafe*', SAME_SITE],
  WarnSameSiteUnspecifiedCrossSiteContext: ['SameSiteUnspecifiedLaxAllowUnsafe*', SAME_SITE],
  ExcludeInvalidSameParty: ['SameSiteInvalidSameParty', SETS],
  WarnAttributeValueExceedsMaxSize: ['CookieAttributeValueExceedsMaxSize'],
  ExcludeDomainNonASCII: ['cookieExcludeDomainNonAscii'],
  WarnDomainNonASCII: ['cookieWarnDomainNonAscii'],
  ExcludeThirdPartyCookieBlockedInFirstPartySet: ['cookieExcludeBlockedWithinRelatedWebsiteSet', SETS],
};

/**
 * Takes `CookieIssue::WarnCrossDowngrade::SetCookie::Secure` to
 * `SameSiteWarnCrossDowngradeSet.md`, with "a secure" as the destination and "an insecure" as the
 * origin.
 */
export function describeCookieCode(code: string): MarkdownIssueDescription | null {
  const parts = code.split('::');
  // The fallback covers codes without a second part as well as unknown ones; both leave `name`
  // undefined and lead to `null`.
  const [name, link] = FILES[parts[1]] ?? [];
  if (!name) {
    return null;
  }
  const schemes = [UIStrings.aSecure, UIStrings.anInsecure].map(text => i18nLazyString(text));
  // In a downgrade the two schemes differ, so one flag settles both. Without a `Secure` part the
  // order is swapped: the destination is insecure and the origin secure. Whole parts are compared,
  // so `Insecure` doesn't count as `Secure`.
  const [destination, origin] = parts.includes('Secure') ? schemes : schemes.toReversed();
  // Names without a star pass through `replace` unchanged. For the others, a code that lacks
  // `SetCookie` is taken to be about reading.
  return resolveLazyDescription({
    file: `${name.replace('*', parts.includes('SetCookie') ? 'Set' : 'Read')}.md`,
    substitutions:
      link === SCHEMEFUL
        ? new Map([
            ['PLACEHOLDER_destination', destination],
            ['PLACEHOLDER_origin', origin],
          ])
        : undefined,
    links: link ? [link] : [],
  });
}
