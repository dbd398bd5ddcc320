import {isExtensionScheme} from '#core/common/resources/extensionAddress.ts';

const SCHEMES: ReadonlySet<string> = new Set(['*', 'http', 'https', 'ftp', 'vavezo']);
const DEFAULT_PORTS: ReadonlyMap<string, string> = new Map([
  ['http', '80'],
  ['https', '443'],
  ['ftp', '21'],
]);

export function defaultPortForScheme(scheme: string): string | undefined {
  return DEFAULT_PORTS.get(scheme);
}

/** As URLs write it: lower case, punycode, no dot at the end. */
function canonicalHost(parsed: URL): string {
  return parsed.hostname.replaceAll(/%2a/gi, '*').replace(/\.$/, '');
}

interface Fields {
  matchesAll: boolean;
  scheme: string;
  /** "*", a domain after "*." with all below it, or one host. */
  host: string;
  port: string;
}

/** A pattern for hosts that an extension may or may not access, such as "https://*.example.com/*". */
export class HostUrlPattern {
  readonly #fields: Fields;

  private constructor(fields: Fields) {
    this.#fields = fields;
  }

  /** Undefined if the text is no valid pattern. */
  static parse(pattern: string): HostUrlPattern | undefined {
    if (pattern === '<all_urls>') {
      return new HostUrlPattern({matchesAll: true, scheme: '*', host: '*', port: '*'});
    }
    const schemeEnd = pattern.indexOf('://');
    const scheme = pattern.slice(0, schemeEnd).toLowerCase();
    // The test for -1 is needed because slice(0, -1) only cuts off the last character: "*x" would
    // otherwise pass as the scheme "*".
    if (schemeEnd === -1 || !(SCHEMES.has(scheme) || isExtensionScheme(scheme))) {
      return undefined;
    }
    // The expression matches any text, so the result is never null. Without the "s" flag, a line
    // break in the path would make it fail.
    const [, host, path] = /^([^/]*)(.*)$/s.exec(pattern.slice(schemeEnd + 3))!;
    const place = ['', '/', '/*'].includes(path) ? parseHostAndPort(host.replace(/:\*$/, '')) : undefined;
    if (!place || (place.port !== '*' && !DEFAULT_PORTS.has(scheme))) {
      return undefined;
    }
    return new HostUrlPattern({matchesAll: false, scheme, ...place});
  }

  get scheme(): string {
    return this.#fields.scheme;
  }

  get host(): string {
    return this.#fields.host;
  }

  get port(): string {
    return this.#fields.port;
  }

  matchesAllUrls(): boolean {
    return this.#fields.matchesAll;
  }

  matchesUrl(url: string): boolean {
    const parsed = URL.parse(url);
    if (!parsed || this.#fields.matchesAll) {
      return Boolean(parsed);
    }
    const scheme = parsed.protocol.slice(0, -1);
    const port = parsed.port || defaultPortForScheme(scheme);
    return (
      this.matchesScheme(scheme) && this.matchesHost(parsed.hostname) && (port === undefined || this.matchesPort(port))
    );
  }

  matchesScheme(scheme: string): boolean {
    // The wildcard covers these two schemes only, not "ftp" or the others that a pattern may name.
    return this.scheme === '*' ? scheme === 'http' || scheme === 'https' : this.scheme === scheme;
  }

  matchesHost(host: string): boolean {
    if (this.host === '*') {
      return true;
    }
    const parsed = URL.parse(`http://${host}`);
    if (!parsed) {
      return false;
    }
    const canonical = canonicalHost(parsed);
    // "*.example.com" matches "example.com" and "a.example.com". The comparison keeps the dot, so
    // "badexample.com" doesn't match.
    return this.host.startsWith('*.')
      ? canonical === this.host.slice(2) || canonical.endsWith(this.host.slice(1))
      : canonical === this.host;
  }

  matchesPort(port: string): boolean {
    return this.port === '*' || this.port === port;
  }
}

function parseHostAndPort(text: string): Pick<Fields, 'host' | 'port'> | undefined {
  const includesSubdomains = text.startsWith('*.');
  const parsed = URL.parse(`http://${includesSubdomains ? text.slice(2) : text}`);
  // The parser would silently drop an empty port, as in "example.com:". If parsing fails, the path
  // is undefined and the text is refused too.
  if (text.endsWith(':') || parsed?.pathname !== '/') {
    return undefined;
  }
  const host = canonicalHost(parsed);
  if (host !== '*' && host.includes('*')) {
    return undefined;
  }
  return {
    host: includesSubdomains && host !== '*' ? `*.${host}` : host,
    // Parsed URLs lack the default port, so look for it in the text.
    port: text.endsWith(':80') ? '80' : parsed.port || '*',
  };
}
