// The layout of the overrides folder. A path has three forms: as in the URL, on disk (encoded once more), and in the
// URL of the stored file (encoded a third time).
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {isWin} from '#core/host/Platform.ts';
import {hashCode} from '#core/platform/StringUtilities.ts';

const MAX_PATH_LENGTH = 200;
export const LONG_URLS_FOLDER = 'longurls';
const WINDOWS_DEVICE = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.|$)/i;

const escapeAll = (text: string): string =>
  text.replace(/./g, character => `%${character.charCodeAt(0).toString(16).toUpperCase()}`);

function encodeComponent(component: string): string {
  let name = encodeURI(component.toWellFormed()).replace(/[/*]/g, escapeAll);
  // These two names would lead outside the folder.
  if (name === '.' || name === '..') {
    return escapeAll(name);
  }
  if (isWin()) {
    name = name.replace(/[:?]/g, escapeAll).replace(WINDOWS_DEVICE, escapeAll).replace(/\.$/, escapeAll);
  }
  return name;
}

/** The file and folder names for a URL without its scheme. The query becomes part of the last name. */
export function encodeEncodedPathToLocalPathParts(urlWithoutScheme: string): string[] {
  const queryStart = urlWithoutScheme.includes('?') ? urlWithoutScheme.indexOf('?') : urlWithoutScheme.length;
  const components = urlWithoutScheme.slice(0, queryStart).split('/');
  components[components.length - 1] += urlWithoutScheme.slice(queryStart);
  return components.filter(Boolean).map(encodeComponent);
}

function withoutScheme(url: string): string {
  const path: string = ParsedURL.urlWithoutHash(url.replace(/^https?:\/\//, ''));
  return path.endsWith('/') && !path.includes('?') ? `${path}index.html` : path;
}

/** The path inside the folder at which the response for a URL is stored. Never leads outside the folder. */
export function localPathOfURL(url: string, folderURL: string): string {
  const path = withoutScheme(url);
  const components = encodeEncodedPathToLocalPathParts(path);
  const joined = components.join('/');
  if (folderURL.length + joined.length <= MAX_PATH_LENGTH) {
    return joined;
  }
  const start = components.at(-1)?.slice(0, 10);
  const extension = encodeComponent(ParsedURL.extractExtension(path).slice(0, 10));
  const name = `${start ? `${start}-` : ''}${hashCode(joined).toString(16)}${extension ? `.${extension}` : ''}`;
  return [components[0], LONG_URLS_FOLDER, name].join('/');
}

/**
 * Where the response is stored if its path is taken, since "/users" needs a file and "/users/1" a folder of that name. The
 * file is directly in the host's folder, and one letter is escaped, so that no other URL has this path.
 */
export function flatPathOfURL(url: string): string {
  const parts = /^([^/]*)\/*(\W*)(\w?)(.*)$/s.exec(withoutScheme(url)) ?? [];
  const [host, start, letter, end] = parts.slice(1);
  return `${encodeComponent(host)}/${encodeComponent(start)}${escapeAll(letter)}${encodeComponent(end)}`;
}

/** The name in the URL, without any encoding, of a file or folder that is stored as an override. */
export function readableNameOf(storedName: string): string {
  return ParsedURL.encodedPathToRawPathString(ParsedURL.encodedPathToRawPathString(storedName));
}

/** The name under which the override for a file with this name is stored. Escapes in the name stay as they are. */
export function storedNameOf(readableName: string): string {
  return encodeComponent(encodeURI(readableName.toWellFormed()).replace(/%25(?=[0-9a-f]{2})/gi, '%'));
}

/** Removes one level of encoding. */
export function decodeLocalPathToUrlPath(path: string): string {
  return path.replace(/%(?:u([0-9a-f]{4})|([0-9a-f]{2}))/gi, (_, unit, byte) =>
    String.fromCharCode(Number.parseInt(unit ?? byte, 16)),
  );
}

export const decodeTwice = (path: string): string => decodeLocalPathToUrlPath(decodeLocalPathToUrlPath(path));

/** The interception pattern for a path in its URL form. In these patterns, "?" can also match no character. */
export function patternOfPath(path: string): string {
  return path.startsWith('file:/') ? `file:///${path.slice('file:/'.length)}` : `http?://${path}`;
}

/**
 * The pattern of requests that a stored file answers. The components are the parts of its URL inside the folder. Empty
 * for files in the root folder.
 */
export function patternOfStoredFile(components: readonly string[]): string {
  if (components.length < 2) {
    return '';
  }
  const isLong = components[1] === LONG_URLS_FOLDER && components.length > 2;
  return patternOfPath(decodeTwice(isLong ? `${components[0]}/*` : components.join('/')));
}

/** If the last part is "index.html", returns the path of its folder, which serves the same file; otherwise null. */
export function directoryOfIndex(path: string): string | null {
  return /(?:^|\/)index\.html$/.test(path) ? path.slice(0, -'index.html'.length) : null;
}

/** The browser's own pages can't be overridden. */
export function isForbiddenNetworkUrl(url: string): boolean {
  return ParsedURL.schemeIs(url, 'vavezo:');
}

export function isForbiddenStoredFile(components: readonly string[]): boolean {
  return decodeTwice(components[0]) === 'vavezo:';
}
