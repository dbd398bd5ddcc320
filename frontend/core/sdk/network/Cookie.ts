/*
 * Models one cookie, whether it was reported by the protocol or parsed from a header. Name and
 * value are fixed at construction, while addAttribute() collects the attributes in a map that the
 * getters read back. The priority, partition key, size and original line have fields of their own.
 * From these parts the class derives the cookie's identity, a URL, an expiry date and whether it
 * matches a host.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';

/** Whether a cookie comes from a request's Cookie header or from a response's Set-Cookie header. */
export const Type = Object.freeze({REQUEST: 0, RESPONSE: 1});
export type Type = (typeof Type)[keyof typeof Type];

/** The attributes. Their values are also the column ids of the cookie tables. */
export const Attribute = Object.freeze({
  NAME: 'name',
  VALUE: 'value',
  DOMAIN: 'domain',
  PATH: 'path',
  EXPIRES: 'expires',
  MAX_AGE: 'max-age',
  HTTP_ONLY: 'http-only',
  SECURE: 'secure',
  SAME_SITE: 'same-site',
  SOURCE_SCHEME: 'source-scheme',
  SOURCE_PORT: 'source-port',
  PRIORITY: 'priority',
  PARTITIONED: 'partitioned',
  PARTITION_KEY: 'partition-key',
});
export type Attribute = (typeof Attribute)[keyof typeof Attribute];

/** Represents a partition whose site the browser doesn't reveal. */
const OPAQUE_PARTITION_KEY = '<opaque>';

export class Cookie {
  readonly #name: string;
  readonly #value: string;
  readonly #type: Type | null;
  /**
   * A flag such as Secure is stored with the value undefined, so its presence must be tested with
   * has(), not with get().
   */
  readonly #attributes = new Map<Attribute, string | number | boolean | undefined>();
  #priority: Protocol.Network.CookiePriority;
  #partitionKey: Protocol.Network.CookiePartitionKey | null;
  #size = 0;
  #cookieLine: string | null = null;

  constructor(
    name: string,
    value: string,
    type?: Type | null,
    priority?: Protocol.Network.CookiePriority,
    partitionKey?: Protocol.Network.CookiePartitionKey | null,
  ) {
    this.#name = name;
    this.#value = value;
    this.#type = type ?? null;
    this.#priority = priority || 'Medium';
    this.#partitionKey = partitionKey ?? null;
  }

  static fromProtocolCookie(protocolCookie: Protocol.Network.Cookie): Cookie {
    const {expires, sameSite, partitionKey} = protocolCookie;
    const cookie = new Cookie(protocolCookie.name, protocolCookie.value, null, protocolCookie.priority);
    cookie.addAttribute('domain', protocolCookie.domain);
    cookie.addAttribute('path', protocolCookie.path);
    // A missing or zero time adds no attribute. Seconds become milliseconds, so the -1 of a
    // session cookie is stored as -1000, which expiresDate() turns into null.
    if (expires) {
      cookie.addAttribute('expires', expires * 1000);
    }
    // Flags are added only when true, because httpOnly() and secure() test for presence: a stored
    // false would read as true.
    if (protocolCookie.httpOnly) {
      cookie.addAttribute('http-only');
    }
    if (protocolCookie.secure) {
      cookie.addAttribute('secure');
    }
    if (sameSite) {
      cookie.addAttribute('same-site', sameSite);
    }
    // Tested with 'in' rather than for truth, so that a port of 0 is kept.
    if ('sourcePort' in protocolCookie) {
      cookie.addAttribute('source-port', protocolCookie.sourcePort);
    }
    if ('sourceScheme' in protocolCookie) {
      cookie.addAttribute('source-scheme', protocolCookie.sourceScheme);
    }
    if (partitionKey) {
      cookie.setPartitionKey(partitionKey.topLevelSite, partitionKey.hasCrossSiteAncestor);
    }
    // Comes after the partition key, because it overwrites any site set there with the
    // placeholder.
    if (protocolCookie.partitionKeyOpaque) {
      cookie.setPartitionKeyOpaque();
    }
    cookie.setSize(protocolCookie.size);
    return cookie;
  }

  /** Cookies with equal keys replace each other. */
  key(): string {
    // The ancestor flag is part of the identity, so cookies that differ only in it have different
    // keys. Without a partition, a key looks like 'example.com n / -'.
    const partition = this.#partitionKey
      ? `${this.topLevelSite()} ${this.hasCrossSiteAncestor() ? 'cross_site' : 'same_site'}`
      : '-';
    return `${this.domain() || '-'} ${this.name()} ${this.path() || '-'} ${partition}`;
  }

  name(): string {
    return this.#name;
  }

  value(): string {
    return this.#value;
  }

  type(): Type | null {
    return this.#type;
  }

  priority(): Protocol.Network.CookiePriority {
    return this.#priority;
  }

  /** In characters. */
  size(): number {
    return this.#size;
  }

  setSize(size: number): void {
    this.#size = size;
  }

  httpOnly(): boolean {
    return this.#attributes.has('http-only');
  }

  secure(): boolean {
    return this.#attributes.has('secure');
  }

  session(): boolean {
    return !this.#attributes.has('expires') && !this.#attributes.has('max-age');
  }

  sameSite(): Protocol.Network.CookieSameSite | undefined {
    return this.#attributes.get('same-site') as Protocol.Network.CookieSameSite | undefined;
  }

  path(): string | undefined {
    return this.#attributes.get('path') as string | undefined;
  }

  domain(): string | undefined {
    return this.#attributes.get('domain') as string | undefined;
  }

  /** Milliseconds since the epoch if it comes from the protocol, or the text of the header if the cookie was parsed. */
  expires(): string | number | undefined {
    return this.#attributes.get('expires') as string | number | undefined;
  }

  /** In seconds. */
  maxAge(): string | number | undefined {
    return this.#attributes.get('max-age') as string | number | undefined;
  }

  sourcePort(): number | undefined {
    return this.#attributes.get('source-port') as number | undefined;
  }

  sourceScheme(): Protocol.Network.CookieSourceScheme | undefined {
    return this.#attributes.get('source-scheme') as Protocol.Network.CookieSourceScheme | undefined;
  }

  // ---- The partition

  partitioned(): boolean {
    return this.#attributes.has('partitioned') || Boolean(this.#partitionKey) || this.partitionKeyOpaque();
  }

  partitionKey(): Protocol.Network.CookiePartitionKey | null {
    return this.#partitionKey;
  }

  /**
   * Also adds the attribute, so that hasAttribute('partitioned') agrees with partitioned(). One
   * that a header has already set is left alone.
   */
  setPartitionKey(topLevelSite: string, hasCrossSiteAncestor: boolean): void {
    this.#partitionKey = {topLevelSite, hasCrossSiteAncestor};
    if (!this.#attributes.has('partitioned')) {
      this.addAttribute('partitioned');
    }
  }

  topLevelSite(): string {
    return this.#partitionKey?.topLevelSite ?? '';
  }

  setTopLevelSite(topLevelSite: string, hasCrossSiteAncestor: boolean): void {
    this.setPartitionKey(topLevelSite, hasCrossSiteAncestor);
  }

  hasCrossSiteAncestor(): boolean {
    return this.#partitionKey?.hasCrossSiteAncestor ?? false;
  }

  /**
   * Without a site the call does nothing. Otherwise it stores a new object, so a key handed out
   * earlier by partitionKey() keeps its old flag.
   */
  setHasCrossSiteAncestor(hasCrossSiteAncestor: boolean): void {
    if (this.topLevelSite()) {
      this.#partitionKey = {topLevelSite: this.topLevelSite(), hasCrossSiteAncestor};
    }
  }

  partitionKeyOpaque(): boolean {
    return this.topLevelSite() === OPAQUE_PARTITION_KEY;
  }

  /**
   * The placeholder takes the place of the site, and topLevelSite() and key() return it like a
   * real one. Callers that need a real site must check partitionKeyOpaque() first.
   */
  setPartitionKeyOpaque(): void {
    this.addAttribute('partition-key', OPAQUE_PARTITION_KEY);
    this.#partitionKey = {topLevelSite: OPAQUE_PARTITION_KEY, hasCrossSiteAncestor: false};
  }

  // ---- Scope and lifetime

  /** A URL that the cookie belongs to. Null if its domain or path isn't known. */
  url(): string | null {
    if (!this.domain() || !this.path()) {
      return null;
    }
    const sourcePort = this.sourcePort();
    // Ports 80 and 443 are omitted whatever the scheme is, as is an unknown or zero port; 8443
    // gives ':8443'.
    const port = sourcePort && sourcePort !== 80 && sourcePort !== 443 ? `:${sourcePort}` : '';
    return `${this.secure() ? 'https' : 'http'}://${this.domain()}${port}${this.path()}`;
  }

  /** Null for a session cookie. */
  expiresDate(now: Date): Date | null {
    // Max-Age takes precedence over Expires. If now is 5 ms, '60' gives 60,005 ms. A parsed '0' is
    // a non-empty text and therefore truthy, so it gives the current time, not null.
    const maxAge = this.maxAge();
    if (maxAge) {
      return new Date(now.getTime() + 1000 * Number(maxAge));
    }
    const expires = this.expires();
    // The protocol gives session cookies a negative time.
    return expires && !(typeof expires === 'number' && expires < 0) ? new Date(expires) : null;
  }

  /**
   * Compares the host alone, so the scheme and port of the origin have no influence. An origin
   * that can't be parsed yields an empty host, not an exception.
   */
  matchesSecurityOrigin(securityOrigin: string): boolean {
    return Cookie.isDomainMatch(this.domain() ?? '', URL.parse(securityOrigin)?.hostname ?? '');
  }

  /** A domain with a leading dot also matches subdomains. */
  static isDomainMatch(domain: string, host: string): boolean {
    // '.example.com' matches example.com through slice(1) and api.example.com through endsWith().
    // Since the dot is part of the suffix, badexample.com doesn't match.
    return host === domain || (domain.startsWith('.') && (domain.slice(1) === host || host.endsWith(domain)));
  }

  // ---- The original text

  addAttribute(key: Attribute | null, value?: string | number | boolean): void {
    // Priority has its own field, so hasAttribute() and getAttribute() don't find it. A null key
    // is ignored, which lets the parser pass on unknown names and still keep the rest of the line.
    // If an attribute is repeated, the last value wins.
    if (key === 'priority') {
      this.#priority = value as Protocol.Network.CookiePriority;
    } else if (key) {
      this.#attributes.set(key, value);
    }
  }

  hasAttribute(key: Attribute): boolean {
    return this.#attributes.has(key);
  }

  /**
   * Undefined means either that the attribute is absent or that it is a flag without a value;
   * hasAttribute() tells these apart.
   */
  getAttribute(key: Attribute): string | number | boolean | undefined {
    return this.#attributes.get(key);
  }

  setCookieLine(cookieLine: string): void {
    this.#cookieLine = cookieLine;
  }

  /** The Set-Cookie line that the cookie was parsed from. */
  getCookieLine(): string | null {
    return this.#cookieLine;
  }
}
