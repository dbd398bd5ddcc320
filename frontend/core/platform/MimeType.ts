// Text types that `isTextType` doesn't recognise by their form.
const OTHER_TEXT_TYPES = new Set([
  'application/ecmascript',
  'application/graphql',
  'application/javascript',
  'application/json',
  'application/json5',
  'application/jsonl',
  'application/mpegurl',
  'application/ndjson',
  'application/rtf',
  'application/sql',
  'application/toml',
  'application/typescript',
  'application/vnd.apple.mpegurl',
  'application/vnd.dart',
  'application/x-aspx',
  'application/x-ecmascript',
  'application/x-httpd-php',
  'application/x-javascript',
  'application/x-json',
  'application/x-jsp',
  'application/x-mpegurl',
  'application/x-ndjson',
  'application/x-sh',
  'application/x-www-form-urlencoded',
  'application/x-yaml',
  'application/xml',
  'application/xml-dtd',
  'application/yaml',
  'audio/mpegurl',
  'audio/x-mpegurl',
  'image/svg',
]);

/** Whether content of this MIME type (in lower case) can be shown as text. */
export function isTextType(mimeType: string): boolean {
  // The exact look-up needs the bare type: `application/json; charset=utf-8` would not match, so
  // parameters must be cut off first.
  return (
    mimeType.startsWith('text/') ||
    mimeType.startsWith('multipart/') ||
    mimeType.includes('+json') ||
    mimeType.endsWith('+xml') ||
    OTHER_TEXT_TYPES.has(mimeType)
  );
}

/** The MIME type and the charset in a Content-Type header, in lower case. Whatever is missing is null. */
export function parseContentType(headerValue: string): {mimeType: string | null; charset: string | null} {
  const value = headerValue.trim();
  // The `$` alternative matches at the end at the latest, so the result is never -1. An empty
  // header gives an empty type, which the check for a slash turns into nulls.
  const typeEnd = value.search(/[ \t;(]|$/);
  const mimeType = value.slice(0, typeEnd).toLowerCase();
  if (value === '*/*' || !mimeType.includes('/')) {
    return {mimeType: null, charset: null};
  }
  return {mimeType, charset: findCharset(value, value.indexOf(';', typeEnd))};
}

/** The first charset among the parameters that begin at the semicolon at this position. */
function findCharset(value: string, semicolon: number): string | null {
  const skipBlanks = (from: number) => from + value.slice(from).search(/[^ \t]|$/);
  // Gives the length instead of -1 when nothing is found, so that positions can be compared and
  // the loop ends.
  const find = (character: string, from: number) => {
    const index = value.indexOf(character, from);
    return index === -1 ? value.length : index;
  };
  let position = semicolon === -1 ? value.length : semicolon;
  while (position < value.length) {
    const nameStart = skipBlanks(position + 1);
    const next = find(';', nameStart);
    const equals = find('=', nameStart);
    // Set before any `continue`, so that a parameter without a value, as in `text/html; a;
    // charset=utf-8`, is stepped over.
    position = next;
    if (next < equals || equals === value.length) {
      continue;
    }
    const isCharset = value.slice(nameStart, equals).toLowerCase() === 'charset';
    const valueStart = skipBlanks(equals + 1);
    // A quoted value may contain semicolons, so `next` can lie inside it. In `x="a;b";
    // charset=utf-8` the search for the next parameter has to resume after the closing quote.
    if (value[valueStart] === '"') {
      let text = '';
      let i = valueStart + 1;
      for (; i < value.length && value[i] !== '"'; ++i) {
        // A backslash is dropped and the character after it taken literally, so an escaped quote
        // doesn't end the value.
        if (value[i] === '\\' && i + 1 < value.length) {
          i++;
        }
        text += value[i];
      }
      if (isCharset) {
        return text.toLowerCase().trim();
      }
      position = find(';', i);
    } else if (isCharset && valueStart < next) {
      // An unquoted empty charset doesn't get here, so a later one can still count; a quoted empty
      // one has already returned an empty string.
      return value.slice(valueStart, next).toLowerCase().trim();
    }
  }
  return null;
}
