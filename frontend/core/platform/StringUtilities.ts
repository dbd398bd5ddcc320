const REGEX_SPECIAL_CHARACTERS = '^[]{}()\\.^$*+?|-';

/** The characters that mean something in a regular expression. @public */
export function regexSpecialCharacters(): string {
  return REGEX_SPECIAL_CHARACTERS;
}

/** The text as a regular expression that matches exactly this text. */
export function escapeForRegExp(text: string): string {
  return text.replace(/[\^[\]{}()\\.$*+?|\-/]/g, '\\$&');
}

/** A pattern that matches the query literally. Without flags it is case-sensitive and not global. */
export function createPlainTextSearchRegex(query: string, flags = ''): RegExp {
  return new RegExp(escapeForRegExp(query), flags);
}

/** A global pattern for a search box. An invalid regular expression is searched for literally. */
export function createSearchRegex(query: string, caseSensitive: boolean, isRegex: boolean, wholeWord = false): RegExp {
  const flags = caseSensitive ? 'g' : 'gi';
  const compile = (source: string) => new RegExp(wholeWord ? `\\b(?:${source})\\b` : source, flags);
  if (isRegex) {
    try {
      return compile(query);
    } catch {
      // The query may be incomplete because the user is still typing.
    }
  }
  return compile(escapeForRegExp(query));
}

/** A pattern for keys that contain the characters of the query in order, ignoring case. */
export function filterRegex(query: string): RegExp {
  const steps = query.split('').map(character => {
    const escaped = escapeForRegExp(character);
    return `[^${escaped}]*${escaped}`;
  });
  return new RegExp(`^${steps.join('')}`, 'i');
}

/** Moves an index that would split a surrogate pair back by one. */
function characterStart(text: string, index: number): number {
  return index > 0 && /^[\uDC00-\uDFFF]/.test(text[index] ?? '') && /^[\uD800-\uDBFF]/.test(text[index - 1])
    ? index - 1
    : index;
}

/** Shortens a longer text to `maxLength` by replacing its middle with "…". */
export function trimMiddle(text: string, maxLength: number): string {
  if (text.length <= maxLength) {
    return text;
  }
  if (maxLength < 1) {
    return '';
  }
  const left = maxLength >> 1;
  let rightStart = text.length - (maxLength - left - 1);
  if (characterStart(text, rightStart) !== rightStart) {
    rightStart++;
  }
  return `${text.slice(0, characterStart(text, left))}…${text.slice(rightStart)}`;
}

/** Shortens a longer text to `maxLength` by replacing its end with "…". */
export function trimEndWithMaxLength(text: string, maxLength: number): string {
  if (text.length <= maxLength) {
    return text;
  }
  return maxLength < 1 ? '' : `${text.slice(0, characterStart(text, maxLength - 1))}…`;
}

/** A URL shortened for display: without its scheme if that is http, https or file, and without the given host. */
export function trimURL(url: string, host?: string): string {
  const result = url.replace(/^(?:https?|file):\/\//i, '');
  if (!host || !result.toLowerCase().startsWith(host.toLowerCase())) {
    return result;
  }
  const rest = result.slice(host.length);
  return rest === '' ? '/' : /^[/?#]/.test(rest) ? rest : result;
}

export function removeURLFragment(url: string): string {
  const index = url.indexOf('#');
  return index === -1 ? url : url.slice(0, index);
}

/**
 * Lower-case words joined by hyphens: "backgroundFetch" and "Background fetch" both give "background-fetch". Dots,
 * which separate groups of words, stay. A name in kebab-case is returned unchanged.
 */
export function toKebabCase(text: string): string {
  return text
    .replace(/([\p{Ll}\p{N}])(\p{Lu})/gu, '$1-$2')
    .replace(/(\p{Lu})(\p{Lu}\p{Ll})/gu, '$1-$2')
    .replace(/[^\p{L}\p{M}\p{N}.]+/gu, '-')
    .replace(/^-+|-+$|-*(\.)-*/g, '$1')
    .toLowerCase();
}

/** The object with its keys in kebab-case. */
export function toKebabCaseKeys<T>(object: Readonly<Record<string, T>>): Record<string, T> {
  return Object.fromEntries(Object.entries(object).map(([key, value]) => [toKebabCase(key), value]));
}

/** Whether the text is a valid id of a view or an action: kebab-case words in groups separated by dots. */
export function isExtendedKebabCase(text: string): boolean {
  return /^[a-z0-9]+(?:[-.][a-z0-9]+)*$/.test(text);
}

export function toTitleCase(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export function toLowerCaseString(text: string): Lowercase<string> {
  return text.toLowerCase() as Lowercase<string>;
}

/** Fills "%s" and "%d" (whole numbers) with the values in order; "%%" gives a percent sign. */
export function sprintf(format: string, ...values: unknown[]): string {
  let next = 0;
  return format.replace(/%([%sd])/g, (directive, kind: string) => {
    if (kind === '%') {
      return '%';
    }
    if (next >= values.length) {
      return directive;
    }
    const value = values[next++];
    return kind === 's' ? String(value) : String(Math.trunc(Number(value)) || 0);
  });
}

/** The number with at most this many decimals, without trailing zeros. */
export function stringifyWithPrecision(value: number, precision = 2): string {
  return String(Number(value.toFixed(precision)) || 0);
}

/** Numbers with a fraction get three decimals; any other text is returned unchanged. */
export function toFixedIfFloating(text: string): string {
  const value = Number(text);
  return Number.isFinite(value) && !Number.isInteger(value) ? value.toFixed(3) : text;
}

/** Compares by code units, so the order is the same for every user: -1, 0 or 1. */
export function compare(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

export function caseInsensetiveComparator(a: string, b: string): number {
  return compare(a.toUpperCase(), b.toUpperCase());
}

/** Orders texts with the numbers in them by value: "item 2" comes before "item 10". */
export function naturalOrderComparator(a: string, b: string): number {
  let i = 0;
  let j = 0;
  while (i < a.length && j < b.length) {
    const x = a.charCodeAt(i);
    const y = b.charCodeAt(j);
    if (isDigit(x) && isDigit(y)) {
      while (a[i] === '0') {
        i++;
      }
      while (b[j] === '0') {
        j++;
      }
      // Compared by digit, because long numbers would lose digits.
      let order = 0;
      while (isDigit(a.charCodeAt(i)) && isDigit(b.charCodeAt(j))) {
        order ||= a.charCodeAt(i) - b.charCodeAt(j);
        i++;
        j++;
      }
      order = Number(isDigit(a.charCodeAt(i))) - Number(isDigit(b.charCodeAt(j))) || order;
      if (order) {
        return order;
      }
    } else if (x === y) {
      i++;
      j++;
    } else {
      // A word comes before its continuations, whatever number follows it.
      const isInWord = i > 0 && !isDigit(a.charCodeAt(i - 1));
      return isInWord && isDigit(x) !== isDigit(y) ? (isDigit(x) ? -1 : 1) : x - y;
    }
  }
  return a.length - i - (b.length - j) || compare(a, b);
}

const isDigit = (code: number) => code >= 48 && code <= 57;

/**
 * A whole number from 0 to 2^32 - 1. It must stay the same for a text forever, since names that were stored are found
 * by it.
 */
export function hashCode(text: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; ++i) {
    hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  }
  return hash >>> 0;
}

/** The index of every line feed, then the length of the text. This makes one entry per line. */
export function findLineEndingIndexes(text: string): number[] {
  const endings: number[] = [];
  for (let index = text.indexOf('\n'); index !== -1; index = text.indexOf('\n', index + 1)) {
    endings.push(index);
  }
  endings.push(text.length);
  return endings;
}

/** @public */
export function isWhitespace(text: string): boolean {
  return /^\s*$/.test(text);
}

/** Replaces each run of white space with one blank. */
export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ');
}

export function stripLineBreaks(text: string): string {
  return text.replace(/[\r\n]+/g, '');
}

/** Shows control characters by their symbols ("␀"); tabs and line breaks keep their effect. */
export function replaceControlCharacters(text: string): string {
  return text.replace(/[\0-\x08\x0B\x0C\x0E-\x1F\x7F-\x9F]/g, character => {
    const code = character.charCodeAt(0);
    return code < 0x20 ? String.fromCharCode(0x2400 + code) : code === 0x7f ? '\u2421' : '\uFFFD';
  });
}

/** Replaces the last occurrence. A text without one is returned unchanged. */
export function replaceLast(text: string, search: string, replacement: string): string {
  const index = text.lastIndexOf(search);
  return index === -1 ? text : text.slice(0, index) + replacement + text.slice(index + search.length);
}

/** The quote that would close an open string in this CSS text, or an empty text. */
export function findUnclosedCssQuote(text: string): string {
  let open = '';
  for (let i = 0; i < text.length; ++i) {
    const character = text[i];
    if (character === '\\') {
      i++;
    } else if (open) {
      open = character === open ? '' : open;
    } else if (character === '"' || character === "'") {
      open = character;
    }
  }
  return open;
}

const LITERAL_ESCAPES: Readonly<Record<string, string>> = {
  '\b': '\\b',
  '\f': '\\f',
  '\n': '\\n',
  '\r': '\\r',
  '\t': '\\t',
  '\v': '\\v',
  '\\': '\\\\',
};

/** The text as a JavaScript string literal, in the quotes that need the fewest escapes. */
export function formatAsJSLiteral(text: string): string {
  const quote = !text.includes("'") ? "'" : !text.includes('"') ? '"' : /`|\$\{/.test(text) ? "'" : '`';
  const body = text.replace(/[\0-\x1F\\\x7F-\x9F\u2028\u2029\uFEFF]|\p{Surrogate}/gu, character => {
    const code = character.charCodeAt(0);
    return (
      LITERAL_ESCAPES[character] ??
      (code < 0x100 ? `\\x${code.toString(16).padStart(2, '0')}` : `\\u${code.toString(16).padStart(4, '0')}`)
    );
  });
  return quote + (quote === "'" ? body.replaceAll("'", "\\'") : body) + quote;
}

/** The size of the text in UTF-8. Each unpaired surrogate counts as 3 bytes. */
export function countWtf8Bytes(text: string): number {
  let bytes = 0;
  for (let i = 0; i < text.length; ++i) {
    const code = text.charCodeAt(i);
    if (code < 0x80) {
      bytes += 1;
    } else if (code < 0x800) {
      bytes += 2;
    } else if (code >= 0xd800 && code < 0xdc00 && (text.charCodeAt(i + 1) & 0xfc00) === 0xdc00) {
      bytes += 4;
      i++;
    } else {
      bytes += 3;
    }
  }
  return bytes;
}

export function bytesToBase64(bytes: Uint8Array): string {
  let binary = '';
  // In chunks, because a function accepts only a limited number of arguments.
  for (let i = 0; i < bytes.length; i += 0x8000) {
    binary += String.fromCharCode(...bytes.subarray(i, i + 0x8000));
  }
  return btoa(binary);
}

/** Base64 of the text's UTF-8 bytes. */
export function toBase64(text: string): string {
  return bytesToBase64(new TextEncoder().encode(text));
}

/** The number of bytes that a Base64 text decodes to. */
export function base64ToSize(text: string | null): number {
  if (!text) {
    return 0;
  }
  const padding = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0;
  return Math.floor((text.length * 3) / 4) - padding;
}

/** Base64 of the bytes of all the texts, one after the other. */
export function concatBase64(parts: Iterable<string>): string {
  const encoded: string[] = [];
  // The one or two bytes that don't make a group of four characters yet.
  let rest = '';
  for (const part of parts) {
    if (rest) {
      const bytes = rest + atob(part);
      const whole = bytes.length - (bytes.length % 3);
      encoded.push(btoa(bytes.slice(0, whole)));
      rest = bytes.slice(whole);
    } else {
      const whole = part.length - (part.length % 4 || (part.endsWith('=') ? 4 : 0));
      encoded.push(part.slice(0, whole));
      rest = atob(part.slice(whole));
    }
  }
  encoded.push(btoa(rest));
  return encoded.join('');
}
