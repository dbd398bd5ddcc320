/*
 * Turns the reason codes that the backend gives for a cookie into a text for the user and, where
 * one attribute is to blame, into that attribute. Three tables cover separate questions: why a
 * cookie was not stored, why it was not sent, and why it was let through after all. The exported
 * functions differ only in the table they choose; the lookup and the translation are shared. The
 * tables hold untranslated texts from the time the module loads, and a text is translated only
 * when it is asked for. Nothing here changes after loading, so calls may come in any order.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {Attribute} from './Cookie.ts';

/**
 * The keys tell little about the direction. Those that begin with blockedReason or thisSetcookie,
 * and the ones about the scheme and the unknown error "when trying to store", belong to Set-Cookie
 * headers; short ones such as secureOnly belong to cookies that were not sent. Only two texts
 * contain {PH1}, both about storing, and each serves Strict as well as Lax. The texts about
 * sending spell the attribute out instead, so they need two entries for the same distinction. The
 * object has to stand above the tables, which read it while the module loads.
 */
const UIStrings = {
  blockedReasonSecureOnly:
    'This attempt to set a cookie via a Set-Cookie header was blocked because it had the "Secure" attribute but was not received over a secure connection.',
  blockedReasonSameSiteStrictLax:
    'This attempt to set a cookie via a Set-Cookie header was blocked because it had the "{PH1}" attribute but came from a cross-site response which was not the response to a top-level navigation.',
  blockedReasonSameSiteUnspecifiedTreatedAsLax:
    'This Set-Cookie header didn\'t specify a "SameSite" attribute and was defaulted to "SameSite=Lax," and was blocked because it came from a cross-site response which was not the response to a top-level navigation. The Set-Cookie had to have been set with "SameSite=None" to enable cross-site usage.',
  blockedReasonSameSiteNoneInsecure:
    'This attempt to set a cookie via a Set-Cookie header was blocked because it had the "SameSite=None" attribute but did not have the "Secure" attribute, which is required in order to use "SameSite=None".',
  thisSetcookieWasBlockedDueToUser:
    'This attempt to set a cookie via a Set-Cookie header was blocked due to user preferences.',
  thisSetcookieHadInvalidSyntax: 'This Set-Cookie header had invalid syntax.',
  theSchemeOfThisConnectionIsNot: 'The scheme of this connection is not allowed to store cookies.',
  blockedReasonOverwriteSecure:
    'This attempt to set a cookie via a Set-Cookie header was blocked because it was not sent over a secure connection and would have overwritten a cookie with the Secure attribute.',
  blockedReasonInvalidDomain:
    'This attempt to set a cookie via a Set-Cookie header was blocked because its Domain attribute was invalid with regards to the current host url.',
  blockedReasonInvalidPrefix:
    'This attempt to set a cookie via a Set-Cookie header was blocked because it used the "__Secure-" or "__Host-" prefix in its name and broke the additional rules applied to cookies with these prefixes as defined in https://datatracker.ietf.org/doc/html/draft-ietf-httpbis-rfc6265bis#name-cookie-name-prefixes.',
  anUnknownErrorWasEncounteredWhenTrying: 'An unknown error was encountered when trying to store this cookie.',
  thisSetcookieWasBlockedBecauseItHadTheSamesiteStrictLax:
    'This attempt to set a cookie via a Set-Cookie header was blocked because it had the "{PH1}" attribute but came from a cross-site response which was not the response to a top-level navigation. This response is considered cross-site because the URL has a different scheme than the current site.',
  thisSetcookieDidntSpecifyASamesite:
    'This Set-Cookie header didn\'t specify a "SameSite" attribute, was defaulted to "SameSite=Lax", and was blocked because it came from a cross-site response which was not the response to a top-level navigation. This response is considered cross-site because the URL has a different scheme than the current site.',
  thisSetcookieWasBlockedBecauseItHadTheSameparty:
    'This attempt to set a cookie via a Set-Cookie header was blocked because it had the "SameParty" attribute but the request was cross-party. The request was considered cross-party because the domain of the resource\'s URL and the domains of the resource\'s enclosing frames/documents are neither owners nor members in the same First-Party Set.',
  thisSetcookieWasBlockedBecauseItHadTheSamepartyAttribute:
    'This attempt to set a cookie via a Set-Cookie header was blocked because it had the "SameParty" attribute but also had other conflicting attributes. Vavezo requires cookies that use the "SameParty" attribute to also have the "Secure" attribute, and to not be restricted to "SameSite=Strict".',
  thisSetcookieWasBlockedBecauseTheNameValuePairExceedsMaxSize:
    'This attempt to set a cookie via a Set-Cookie header was blocked because the cookie was too large. The combined size of the name and value must be less than or equal to 4096 characters.',
  thisSetcookieHadADisallowedCharacter:
    'This Set-Cookie header contained a disallowed character (a forbidden ASCII control character, or the tab character if it appears in the middle of the cookie name, value, an attribute name, or an attribute value).',
  thisSetcookieWasBlockedDueThirdPartyPhaseout:
    'Setting this cookie was blocked either because of Vavezo flags or browser configuration. Learn more in the Issues panel.',
  secureOnly: 'This cookie was blocked because it had the "Secure" attribute and the connection was not secure.',
  notOnPath:
    "This cookie was blocked because its path was not an exact match for or a superdirectory of the request url's path.",
  domainMismatch:
    "This cookie was blocked because neither did the request URL's domain exactly match the cookie's domain, nor was the request URL's domain a subdomain of the cookie's Domain attribute value.",
  sameSiteStrict:
    'This cookie was blocked because it had the "SameSite=Strict" attribute and the request was made from a different site. This includes top-level navigation requests initiated by other sites.',
  sameSiteLax:
    'This cookie was blocked because it had the "SameSite=Lax" attribute and the request was made from a different site and was not initiated by a top-level navigation.',
  sameSiteUnspecifiedTreatedAsLax:
    'This cookie didn\'t specify a "SameSite" attribute when it was stored and was defaulted to "SameSite=Lax," and was blocked because the request was made from a different site and was not initiated by a top-level navigation. The cookie had to have been set with "SameSite=None" to enable cross-site usage.',
  sameSiteNoneInsecure:
    'This cookie was blocked because it had the "SameSite=None" attribute but was not marked "Secure". Cookies without SameSite restrictions must be marked "Secure" and sent over a secure connection.',
  userPreferences: 'This cookie was blocked due to user preferences.',
  unknownError: 'An unknown error was encountered when trying to send this cookie.',
  schemefulSameSiteStrict:
    'This cookie was blocked because it had the "SameSite=Strict" attribute but the request was cross-site. This includes top-level navigation requests initiated by other sites. This request is considered cross-site because the URL has a different scheme than the current site.',
  schemefulSameSiteLax:
    'This cookie was blocked because it had the "SameSite=Lax" attribute but the request was cross-site and was not initiated by a top-level navigation. This request is considered cross-site because the URL has a different scheme than the current site.',
  schemefulSameSiteUnspecifiedTreatedAsLax:
    'This cookie didn\'t specify a "SameSite" attribute when it was stored, was defaulted to "SameSite=Lax", and was blocked because the request was cross-site and was not initiated by a top-level navigation. This request is considered cross-site because the URL has a different scheme than the current site.',
  samePartyFromCrossPartyContext:
    'This cookie was blocked because it had the "SameParty" attribute but the request was cross-party. The request was considered cross-party because the domain of the resource\'s URL and the domains of the resource\'s enclosing frames/documents are neither owners nor members in the same First-Party Set.',
  nameValuePairExceedsMaxSize:
    'This cookie was blocked because it was too large. The combined size of the name and value must be less than or equal to 4096 characters.',
  thirdPartyPhaseout:
    'This cookie was blocked either because of Vavezo flags or browser configuration. Learn more in the Issues panel.',
  exemptionReasonUserSetting: 'This cookie is allowed by user preference.',
  exemptionReasonTPCDMetadata:
    'This cookie is allowed by a third-party cookie deprecation trial grace period. Learn more: https://developer.mozilla.org/docs/Web/Privacy/Guides/Third-party_cookies.',
  exemptionReasonTopLevelTPCDDeprecationTrial:
    'This cookie is allowed by top-level third-party cookie deprecation trial. Learn more: https://developer.mozilla.org/docs/Web/Privacy/Guides/Third-party_cookies.',
  exemptionReasonTPCDDeprecationTrial:
    'This cookie is allowed by third-party cookie deprecation trial. Learn more: https://developer.mozilla.org/docs/Web/Privacy/Guides/Third-party_cookies.',
  exemptionReasonTPCDHeuristics:
    'This cookie is allowed by third-party cookie heuristics. Learn more: https://developer.mozilla.org/docs/Web/Privacy/Guides/Third-party_cookies',
  exemptionReasonEnterprisePolicy:
    'This cookie is allowed by Vavezo Enterprise policy. Learn more: https://developer.mozilla.org/docs/Web/Privacy/Guides/Third-party_cookies',
  exemptionReasonStorageAccessAPI:
    'This cookie is allowed by the Storage Access API. Learn more: https://developer.mozilla.org/docs/Web/API/Storage_Access_API',
  exemptionReasonTopLevelStorageAccessAPI:
    'This cookie is allowed by the top-level Storage Access API. Learn more: https://developer.mozilla.org/docs/Web/API/Storage_Access_API',
  exemptionReasonScheme: 'This cookie is allowed by the top-level url scheme',
} as const;
/**
 * Registration happens once, while the module loads, and its result ties the later lookups to the
 * texts of this module. The first argument is the path of the module below the frontend folder,
 * without its extension.
 */
const str_ = i18n.registerUIStrings('core/sdk/network/cookieReasons', UIStrings);
/**
 * Binding the registered texts as the first argument leaves a function that takes just a text and
 * the values of its placeholders. The text itself is handed over, not its key in UIStrings, which
 * is why the tables can store UIStrings.secureOnly directly and need no second mapping from reason
 * to key.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * One row of a table. The two optional fields are independent of each other:
 * SameSiteUnspecifiedTreatedAsLax has an attribute but no value for a placeholder, because its
 * text names no variable part, and UserPreferences has neither. A row whose text contains {PH1}
 * must also set sameSite, since the compiler doesn't connect the two and the placeholder would
 * otherwise be given an empty string.
 */
interface Explanation {
  /**
   * The untranslated text, taken from UIStrings. The type is a plain string, so the compiler would
   * also accept a sentence written directly into a table, although that sentence would not be
   * among the registered ones.
   */
  text: string;
  /** The attribute that caused it, if there is just one. */
  attribute?: Attribute;
  /** The value for {PH1} in the text. */
  sameSite?: string;
}
/**
 * Any string is accepted as a key, because the reasons arrive as plain strings from the backend.
 * The price is that the compiler reports neither a missing reason nor a misspelt one, and that
 * indexing seems to give an Explanation for every key. Lookups therefore go through explanationOf,
 * whose return type admits that there may be none. Readonly holds at compile time only; the
 * objects are not frozen.
 */
type Explanations = Readonly<Record<string, Explanation>>;

/** Why a Set-Cookie header was ignored. */
const setCookieBlockedReasons: Explanations = {
  SecureOnly: {attribute: 'secure', text: UIStrings.blockedReasonSecureOnly},
  SameSiteStrict: {attribute: 'same-site', text: UIStrings.blockedReasonSameSiteStrictLax, sameSite: 'SameSite=Strict'},
  SameSiteLax: {attribute: 'same-site', text: UIStrings.blockedReasonSameSiteStrictLax, sameSite: 'SameSite=Lax'},
  SameSiteUnspecifiedTreatedAsLax: {
    attribute: 'same-site',
    text: UIStrings.blockedReasonSameSiteUnspecifiedTreatedAsLax,
  },
  SameSiteNoneInsecure: {attribute: 'same-site', text: UIStrings.blockedReasonSameSiteNoneInsecure},
  UserPreferences: {text: UIStrings.thisSetcookieWasBlockedDueToUser},
  SyntaxError: {text: UIStrings.thisSetcookieHadInvalidSyntax},
  SchemeNotSupported: {text: UIStrings.theSchemeOfThisConnectionIsNot},
  OverwriteSecure: {attribute: 'secure', text: UIStrings.blockedReasonOverwriteSecure},
  InvalidDomain: {attribute: 'domain', text: UIStrings.blockedReasonInvalidDomain},
  InvalidPrefix: {attribute: 'name', text: UIStrings.blockedReasonInvalidPrefix},
  UnknownError: {text: UIStrings.anUnknownErrorWasEncounteredWhenTrying},
  SchemefulSameSiteStrict: {
    attribute: 'same-site',
    text: UIStrings.thisSetcookieWasBlockedBecauseItHadTheSamesiteStrictLax,
    sameSite: 'SameSite=Strict',
  },
  SchemefulSameSiteLax: {
    attribute: 'same-site',
    text: UIStrings.thisSetcookieWasBlockedBecauseItHadTheSamesiteStrictLax,
    sameSite: 'SameSite=Lax',
  },
  SchemefulSameSiteUnspecifiedTreatedAsLax: {
    attribute: 'same-site',
    text: UIStrings.thisSetcookieDidntSpecifyASamesite,
  },
  SamePartyFromCrossPartyContext: {text: UIStrings.thisSetcookieWasBlockedBecauseItHadTheSameparty},
  SamePartyConflictsWithOtherAttributes: {text: UIStrings.thisSetcookieWasBlockedBecauseItHadTheSamepartyAttribute},
  NameValuePairExceedsMaxSize: {text: UIStrings.thisSetcookieWasBlockedBecauseTheNameValuePairExceedsMaxSize},
  DisallowedCharacter: {text: UIStrings.thisSetcookieHadADisallowedCharacter},
  ThirdPartyPhaseout: {text: UIStrings.thisSetcookieWasBlockedDueThirdPartyPhaseout},
};

/** Why a cookie was not sent. */
const cookieBlockedReasons: Explanations = {
  SecureOnly: {attribute: 'secure', text: UIStrings.secureOnly},
  NotOnPath: {attribute: 'path', text: UIStrings.notOnPath},
  DomainMismatch: {attribute: 'domain', text: UIStrings.domainMismatch},
  SameSiteStrict: {attribute: 'same-site', text: UIStrings.sameSiteStrict},
  SameSiteLax: {attribute: 'same-site', text: UIStrings.sameSiteLax},
  SameSiteUnspecifiedTreatedAsLax: {attribute: 'same-site', text: UIStrings.sameSiteUnspecifiedTreatedAsLax},
  SameSiteNoneInsecure: {attribute: 'same-site', text: UIStrings.sameSiteNoneInsecure},
  UserPreferences: {text: UIStrings.userPreferences},
  UnknownError: {text: UIStrings.unknownError},
  SchemefulSameSiteStrict: {attribute: 'same-site', text: UIStrings.schemefulSameSiteStrict},
  SchemefulSameSiteLax: {attribute: 'same-site', text: UIStrings.schemefulSameSiteLax},
  SchemefulSameSiteUnspecifiedTreatedAsLax: {
    attribute: 'same-site',
    text: UIStrings.schemefulSameSiteUnspecifiedTreatedAsLax,
  },
  SamePartyFromCrossPartyContext: {text: UIStrings.samePartyFromCrossPartyContext},
  NameValuePairExceedsMaxSize: {text: UIStrings.nameValuePairExceedsMaxSize},
  ThirdPartyPhaseout: {text: UIStrings.thirdPartyPhaseout},
};

/** Why a cookie was allowed although it would normally be blocked. */
const cookieExemptionReasons: Explanations = {
  UserSetting: {text: UIStrings.exemptionReasonUserSetting},
  TPCDMetadata: {text: UIStrings.exemptionReasonTPCDMetadata},
  TopLevelTPCDDeprecationTrial: {text: UIStrings.exemptionReasonTopLevelTPCDDeprecationTrial},
  TPCDDeprecationTrial: {text: UIStrings.exemptionReasonTPCDDeprecationTrial},
  TPCDHeuristics: {text: UIStrings.exemptionReasonTPCDHeuristics},
  EnterprisePolicy: {text: UIStrings.exemptionReasonEnterprisePolicy},
  StorageAccess: {text: UIStrings.exemptionReasonStorageAccessAPI},
  TopLevelStorageAccess: {text: UIStrings.exemptionReasonTopLevelStorageAccessAPI},
  Scheme: {text: UIStrings.exemptionReasonScheme},
};

/**
 * The single place where a table is read, so that texts and attributes agree on which reasons are
 * known. Undefined stands for both a reason that was not given and one that the table lacks;
 * callers turn it into their own empty result, '' for a text and null for an attribute.
 */
function explanationOf(reasons: Explanations, reason: string | undefined): Explanation | undefined {
  // The check for an own property matters because the tables are ordinary objects. Without it, a
  // reason such as "constructor" or "toString" would find the function inherited from
  // Object.prototype, which is truthy but has no text, and textOf would pass undefined on to the
  // translation. The comparison with undefined comes first, as hasOwn would turn undefined into
  // the key "undefined".
  return reason !== undefined && Object.hasOwn(reasons, reason) ? reasons[reason] : undefined;
}

/**
 * Looks the reason up and translates its text at the moment of the call. For SameSiteLax in the
 * table of Set-Cookie headers, the shared text with "{PH1}" is combined with the value
 * 'SameSite=Lax', and the sentence then says that the cookie had the "SameSite=Lax" attribute.
 * SameSiteStrict takes the same text with its own value.
 */
function textOf(reasons: Explanations, reason: string | undefined): string {
  const explanation = explanationOf(reasons, reason);
  // PH1 is passed for every row, also for those whose text has no such placeholder; there the
  // empty string has nothing to fill. This spares a distinction between the two kinds of rows. The
  // empty result for an unknown reason lets callers test the text for truth before they show it.
  return explanation ? i18nString(explanation.text, {PH1: explanation.sameSite ?? ''}) : '';
}

// Other versions of the backend may report reasons that aren't in the tables. These have neither a text nor an
// attribute.

export function setCookieBlockedReasonToUiString(reason: string): string {
  // Many codes, such as SecureOnly or SameSiteLax, occur in this table and in the one for cookies
  // that were not sent, with different sentences. A code alone doesn't tell which is meant, so the
  // caller must know whether a Set-Cookie header or a sent cookie is concerned. The wrong function
  // would still give a plausible text, but about the wrong direction.
  return textOf(setCookieBlockedReasons, reason);
}

/**
 * Names the part of the cookie that a view can point at. InvalidPrefix gives 'name', because the
 * prefix is part of the cookie's name, and OverwriteSecure gives 'secure', although there it is
 * the existing cookie that has this attribute.
 */
export function setCookieBlockedReasonToAttribute(reason: string): Attribute | null {
  // Null has two meanings here: the reason is unknown, or it is known but not tied to one
  // attribute, as with SyntaxError or UserPreferences. Whoever has to tell them apart can ask for
  // the text, which is empty only in the first case.
  return explanationOf(setCookieBlockedReasons, reason)?.attribute ?? null;
}

/**
 * Explains a cookie that was already stored but left out of a request. NotOnPath and
 * DomainMismatch exist only in this table, since they depend on the URL of the request; passed to
 * the function for Set-Cookie headers, they would give an empty text.
 */
export function cookieBlockedReasonToUiString(reason: string): string {
  return textOf(cookieBlockedReasons, reason);
}

/**
 * Codes that both tables of blocked cookies share have the same attribute in each, for instance
 * 'same-site' for SameSiteNoneInsecure. The functions are still not interchangeable:
 * DomainMismatch gives 'domain' here but null in the lookup for Set-Cookie headers, which knows
 * InvalidDomain instead.
 */
export function cookieBlockedReasonToAttribute(reason: string): Attribute | null {
  return explanationOf(cookieBlockedReasons, reason)?.attribute ?? null;
}

/**
 * Unlike the other functions this one accepts undefined, so a caller can pass on a reason that may
 * be absent and gets an empty text. There is no counterpart for attributes, because no row of the
 * table of exemptions has one.
 */
export function cookieExemptionReasonToUiString(reason: string | undefined): string {
  return textOf(cookieExemptionReasons, reason);
}
