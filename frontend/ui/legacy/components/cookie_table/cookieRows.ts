/*
 * Converts between cookies and the texts of the table's columns. `rowOfCookie` produces a row for
 * display. On the way back, `completeRow` fills in defaults, `isValidCookieData` decides whether
 * the result can be a cookie, and `createCookieFromData` builds it. That order matters, since the
 * last step checks nothing and the check accepts keywords only in the spelling that the first step
 * gives them.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {secondsToString} from '#core/i18n/TimeUtilities.ts';
import {type Attribute, Cookie, Type} from '#core/sdk/network/Cookie.ts';

const UIStrings = {
  session: 'Session',
  na: 'N/A',
  timeAfter: 'after {date}',
  timeAfterTooltip: 'The expiration timestamp is {seconds}, which corresponds to a date after {date}',
  opaquePartitionKey: '(opaque)',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/cookie_table/CookiesTable', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A cookie as the table shows it: texts by column id. A flag is set if its text isn't empty. */
export interface CookieRow {
  name?: string;
  value?: string;
  domain?: string;
  path?: string;
  expires?: string;
  size?: string;
  'http-only'?: string;
  secure?: string;
  'same-site'?: string;
  'source-scheme'?: string;
  'source-port'?: string;
  'partition-key-site'?: string;
  'has-cross-site-ancestor'?: string;
  priority?: string;
  /**
   * The index in `PRIORITIES`: 0 for Low, 2 for High, -1 for an unknown one.
   */
  priorityValue?: number;
  /**
   * Present only if the expiry is too late to be written as a date.
   */
  expiresTooltip?: string;
  /** Icons before the texts, by column id. */
  icons?: Partial<Record<string, HTMLElement>>;
  flagged?: boolean;
  inactive?: boolean;
  dirty?: boolean;
  /**
   * Identifies the row. The table replaces it with a key that outlasts a renaming.
   */
  key?: string;
}

/** The largest valid timestamp. */
const MAX_DATE = 8_640_000_000_000_000;
/**
 * The order counts, because the index serves as the rank.
 */
const PRIORITIES = ['Low', 'Medium', 'High'];
const SAME_SITE_VALUES = ['Strict', 'Lax', 'None'];
const COPIED_ATTRIBUTES = ['http-only', 'secure', 'same-site', 'source-scheme', 'source-port'] as const;

export function rowOfCookie(cookie: Cookie): CookieRow {
  const isRequestCookie = cookie.type() === Type.REQUEST;
  // A request header carries only names and values, so a missing domain or path is unknown there
  // rather than empty.
  const absent = isRequestCookie ? i18nString(UIStrings.na) : '';
  const row: CookieRow = {
    name: cookie.name(),
    value: cookie.value(),
    domain: cookie.domain() || absent,
    path: cookie.path() || absent,
    ...expiryOf(cookie, isRequestCookie),
    size: `${cookie.size()}`,
    'partition-key-site': cookie.partitionKeyOpaque()
      ? i18nString(UIStrings.opaquePartitionKey)
      : cookie.topLevelSite(),
    'has-cross-site-ancestor': cookie.hasCrossSiteAncestor() ? 'true' : '',
    priority: cookie.priority(),
    priorityValue: PRIORITIES.indexOf(cookie.priority()),
    key: cookie.key(),
  };
  for (const attribute of COPIED_ATTRIBUTES) {
    if (cookie.hasAttribute(attribute)) {
      // An attribute without a value, as `secure` usually is, becomes `true`. One that is absent
      // stays undefined in the row.
      row[attribute] = `${cookie.getAttribute(attribute) ?? true}`;
    }
  }
  return row;
}

function expiryOf(cookie: Cookie, isRequestCookie: boolean): Pick<CookieRow, 'expires' | 'expiresTooltip'> {
  // Servers delete cookies with an age of 0 or a date in 1970. Only a cookie without either lasts for the session.
  const maxAge = Math.trunc(Number(cookie.maxAge() || Number.NaN));
  // An age takes precedence over a date. The text `0` counts as an age, while an empty text counts
  // as none.
  if (!Number.isNaN(maxAge)) {
    return {expires: secondsToString(maxAge)};
  }
  const stored = cookie.expires() ?? Number.NaN;
  // Headers contain a date as text. The protocol sends milliseconds, which are negative for session cookies.
  const expires = typeof stored === 'number' ? stored : Date.parse(stored);
  // `toISOString` throws for a later date, so the row names the limit and the tooltip gives the
  // stored value.
  if (expires > MAX_DATE) {
    const date = new Date(MAX_DATE).toISOString();
    return {
      expires: i18nString(UIStrings.timeAfter, {date}),
      expiresTooltip: i18nString(UIStrings.timeAfterTooltip, {seconds: stored, date}),
    };
  }
  // A negative number means a session, but a text that parses to one is a real date before 1970.
  // NaN fails both conditions.
  if (expires >= 0 || (typeof stored === 'string' && expires < 0)) {
    return {expires: new Date(expires).toISOString()};
  }
  // With no usable date, a request cookie shows that the expiry is unknown, and others count as
  // session cookies. The number -1 means a session for both.
  return {expires: i18nString(isRequestCookie && !(expires < 0) ? UIStrings.na : UIStrings.session)};
}

/** Adds required values that the user has left out, and writes keywords as the browser knows them. */
export function completeRow(row: CookieRow, domain: string): CookieRow {
  // Finds ` lax ` as `Lax`. An unknown word is returned as typed, so that the validation can
  // reject it.
  const spell = (keywords: string[], text?: string) =>
    keywords.find(keyword => keyword.toLowerCase() === text?.trim().toLowerCase()) ?? text;
  // The defaults also replace empty texts, so clearing the path of an existing cookie gives `/`.
  return {
    ...row,
    'same-site': spell(SAME_SITE_VALUES, row['same-site']),
    priority: spell(PRIORITIES, row.priority),
    name: row.name || '',
    value: row.value || '',
    domain: row.domain || domain,
    path: row.path || '/',
    expires: row.expires || i18nString(UIStrings.session),
  };
}

/**
 * Expects a row that has passed `isValidCookieData`; an unreadable date would be written into the
 * cookie as text.
 */
export function createCookieFromData(row: CookieRow): Cookie {
  const {name = '', value = '', expires} = row;
  const cookie = new Cookie(name, value, null, row.priority as ReturnType<Cookie['priority']>);
  for (const attribute of ['domain', 'path'] as const) {
    if (row[attribute] !== undefined) {
      cookie.addAttribute(attribute, row[attribute]);
    }
  }
  // The mere presence of one of these attributes has a meaning.
  for (const attribute of ['http-only', 'secure', 'same-site', 'source-scheme'] satisfies Attribute[]) {
    if (row[attribute]) {
      cookie.addAttribute(attribute, row[attribute]);
    }
  }
  // The session text is compared in the user's language, as it was written by `expiryOf` or
  // `completeRow`.
  if (expires && expires !== i18nString(UIStrings.session)) {
    cookie.addAttribute('expires', new Date(expires).toUTCString());
  }
  if (row['source-port'] !== undefined) {
    // `443` becomes a number. Text without a leading number, and 0, give an attribute without a
    // value.
    cookie.addAttribute('source-port', Number.parseInt(row['source-port'], 10) || undefined);
  }
  if (row['partition-key-site']) {
    cookie.setPartitionKey(row['partition-key-site'], Boolean(row['has-cross-site-ancestor']));
  }
  cookie.setSize(name.length + value.length);
  return cookie;
}

/**
 * Empty or missing fields pass, except that a name or a value is needed. The source scheme, source
 * port and flags aren't checked.
 */
export function isValidCookieData(row: CookieRow): boolean {
  return (
    Boolean(row.name || row.value) &&
    isValidDomain(row.domain) &&
    isValidPath(row.path) &&
    isValidDate(row.expires) &&
    (!row['same-site'] || SAME_SITE_VALUES.includes(row['same-site'])) &&
    (!row.priority || PRIORITIES.includes(row.priority)) &&
    isValidPartitionKey(row['partition-key-site'])
  );
}

function isValidDomain(domain: string | undefined): boolean {
  // The text must come back from the URL parser unchanged, which rules out ports, paths and the
  // like: `a.example/x` yields `a.example`.
  return !domain || (!/\s/.test(domain) && ParsedURL.fromString(`http://${domain}`)?.domain() === domain);
}

function isValidPath(path: string | undefined): boolean {
  // Without its slash, `x` would become part of the host, so the parsed path differs.
  return !path || ParsedURL.fromString(`http://example.com${path}`)?.path === path;
}

function isValidDate(date: string | undefined): boolean {
  // The session text isn't a date and has to be allowed separately.
  return !date || date === i18nString(UIStrings.session) || !Number.isNaN(Date.parse(date));
}

function isValidPartitionKey(site: string | undefined): boolean {
  // The label of an opaque key isn't a URL, so a row that shows it can't be saved.
  return !site || ParsedURL.fromString(site) !== null;
}
