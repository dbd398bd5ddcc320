import {type Attribute, Cookie, Type} from './Cookie.ts';

/** Matches at any position, if only an empty text. */
const PAIR = /[ \t]*([^=;\n]*)(?:(=)[ \t]*([^;\n]*))?/y;
const DELIMITER = /\s*[;\n]\s*/y;

const ATTRIBUTES: Readonly<Record<string, Attribute>> = {
  domain: 'domain',
  expires: 'expires',
  'max-age': 'max-age',
  httponly: 'http-only',
  name: 'name',
  path: 'path',
  samesite: 'same-site',
  secure: 'secure',
  value: 'value',
  priority: 'priority',
  sourceport: 'source-port',
  sourcescheme: 'source-scheme',
  partitioned: 'partitioned',
};

/**
 * Parses Set-Cookie headers with one cookie per line. Invalid input is reported on the developer console and never
 * throws.
 */
export class CookieParser {
  readonly #domain?: string;
  #cookies: Cookie[] = [];
  #cookie: Cookie | null = null;
  #start = 0;

  /** The domain for cookies that don't specify one. */
  constructor(domain?: string) {
    this.#domain = domain?.toLowerCase().replace(/^\./, '');
  }

  static parseSetCookie(header: string | null | undefined, domain?: string): Cookie[] | null {
    return new CookieParser(domain).parseSetCookie(header);
  }

  cookies(): Cookie[] {
    return this.#cookies;
  }

  /** Null if there is no text. */
  parseSetCookie(header: string | null | undefined): Cookie[] | null {
    if (typeof header !== 'string') {
      return null;
    }
    this.#cookies = [];
    this.#cookie = null;
    let position = 0;
    while (position < header.length) {
      PAIR.lastIndex = position;
      const [, name, equals, value] = PAIR.exec(header)!;
      if (this.#cookie && equals && !name) {
        console.error(`Failed parsing cookie header before: ${header.slice(position)}`);
      } else if (name || value) {
        this.#addPair(name.trim(), equals && value.trim(), position);
      }
      position = PAIR.lastIndex;
      DELIMITER.lastIndex = position;
      const delimiter = DELIMITER.exec(header)?.[0] ?? '';
      position += delimiter.length;
      if (delimiter.includes('\n')) {
        this.#flush(header, position);
      }
    }
    this.#flush(header, position);
    return this.#cookies;
  }

  /** The attribute that a name in a header stands for. */
  getCookieAttribute(name: string): Attribute | null {
    if (!name) {
      return null;
    }
    const key = name.toLowerCase();
    if (!Object.hasOwn(ATTRIBUTES, key)) {
      console.error(`Failed getting cookie attribute: ${name}`);
      return null;
    }
    return ATTRIBUTES[key];
  }

  #addPair(key: string, value: string | undefined, position: number): void {
    if (this.#cookie) {
      this.#cookie.addAttribute(this.getCookieAttribute(key), value);
      return;
    }
    // A word without "=" is the value of a cookie without a name.
    this.#cookie = value === undefined ? new Cookie('', key, Type.RESPONSE) : new Cookie(key, value, Type.RESPONSE);
    if (this.#domain) {
      this.#cookie.addAttribute('domain', this.#domain);
    }
    this.#start = position;
  }

  #flush(header: string, position: number): void {
    if (this.#cookie) {
      const line = header.slice(this.#start, position).replace('\n', '');
      this.#cookie.setSize(line.length);
      this.#cookie.setCookieLine(line);
      this.#cookies.push(this.#cookie);
      this.#cookie = null;
    }
  }
}

/** The cookies of a request's Cookie header. */
export function parseCookieHeader(header = ''): Cookie[] {
  const pairs = header.split(';').map(pair => pair.trim());
  return pairs.filter(Boolean).map(pair => {
    // Browsers send a cookie without a name as its mere value.
    const equals = pair.indexOf('=');
    const cookie = new Cookie(pair.slice(0, Math.max(0, equals)), pair.slice(equals + 1), Type.REQUEST);
    cookie.setSize(pair.length);
    return cookie;
  });
}
