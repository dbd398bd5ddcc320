import {
  EmptyUrlString,
  type EncodedPathString,
  type RawPathString,
  type UrlString,
} from '#core/platform/RorEzuvuPath.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';

const MAX_DATA_URL_NAME_LENGTH = 20;
const SCHEME = /^[A-Za-z][A-Za-z0-9+.-]*:/;
// Scheme, user, host, port, path, query, fragment. A scheme has at least two characters, since "C:" is a drive.
const HIERARCHICAL_URL =
  /^([A-Za-z][A-Za-z0-9+.-]+):\/\/(?:([^/?#@]*)@)?(\[[^\]/?#]*\]|[^/?#:]*)(?::(\d*))?([^?#]*)(?:\?([^#]*))?(?:#(.*))?$/s;
const OPAQUE_URL = /^(about|blob|data|javascript|node):([^?#]*)(?:\?([^#]*))?(?:#(.*))?$/is;
const WASM_FUNCTION = /:wasm-function\[\d+\](?::0x([0-9a-f]+))?$/i;

/**
 * A parsed URL. Apps also report names that are no URLs: those are not valid and consist of a path only. All parts are
 * kept as they were written, percent-encoding included.
 */
export class ParsedURL {
  readonly url: UrlString;
  readonly isValid: boolean;
  /** Lower-case, without its colon. */
  readonly scheme: string = '';
  readonly user: string = '';
  readonly host: string = '';
  readonly port: string = '';
  readonly path: string;
  readonly queryParams: string = '';
  readonly fragment: string = '';
  /** The path without its last component: empty or beginning with "/". */
  readonly folderPathComponents: string;
  readonly lastPathComponent: string;
  readonly #blobOrigin: ParsedURL | null = null;

  constructor(url: string) {
    this.url = url as UrlString;
    const hierarchical = url.match(HIERARCHICAL_URL);
    const opaque = hierarchical ? null : url.match(OPAQUE_URL);
    this.isValid = Boolean(hierarchical || opaque);
    if (hierarchical) {
      const [, scheme, user = '', host, port = '', path, query = '', fragment = ''] = hierarchical;
      this.scheme = scheme.toLowerCase();
      this.user = user;
      this.host = host;
      this.port = port;
      this.path = path || '/';
      this.queryParams = query;
      this.fragment = fragment;
    } else if (opaque) {
      this.scheme = opaque[1].toLowerCase();
      this.path = opaque[2];
      this.queryParams = opaque[3] ?? '';
      this.fragment = opaque[4] ?? '';
    } else {
      this.path = url;
    }
    if (this.isBlobURL()) {
      // What follows is the address of the page that made the blob.
      this.#blobOrigin = ParsedURL.fromString(this.path);
      this.host = this.#blobOrigin?.host ?? '';
      this.port = this.#blobOrigin?.port ?? '';
      this.path = this.#blobOrigin?.path ?? this.path;
    }
    const nameStart = this.isDataURL() ? 0 : this.path.lastIndexOf('/') + 1;
    this.lastPathComponent = this.path.slice(nameStart);
    const folder = this.path.slice(0, Math.max(0, nameStart - 1));
    this.folderPathComponents = folder && !folder.startsWith('/') ? `/${folder}` : folder;
  }

  /** The parsed URL, or null when the text is not a URL. */
  static fromString(text: string): ParsedURL | null {
    const parsedURL = new ParsedURL(text);
    return parsedURL.isValid ? parsedURL : null;
  }

  get displayName(): string {
    if (this.isDataURL()) {
      return this.dataURLDisplayName();
    }
    if (this.isBlobURL() || this.isAboutBlank()) {
      return this.url;
    }
    return this.lastPathComponent || (this.host ? `${this.domain()}/` : this.url);
  }

  /** A module of Node itself, as "node:internal/url". Its path has no slash at the start. */
  isNodeBuiltin(): boolean {
    return this.scheme === 'node' && !this.path.startsWith('/');
  }

  /** A data URL's beginning; empty for other URLs. */
  dataURLDisplayName(): string {
    return this.isDataURL() ? trimMiddle(this.url, MAX_DATA_URL_NAME_LENGTH) : '';
  }

  /** The host and, where one is written, its port. */
  domain(): string {
    return this.port ? `${this.host}:${this.port}` : this.host;
  }

  securityOrigin(): UrlString {
    if (this.isDataURL()) {
      return 'data:' as UrlString;
    }
    if (!this.isValid) {
      return EmptyUrlString;
    }
    const scheme = this.#blobOrigin?.scheme ?? this.scheme;
    return `${scheme}://${this.domain()}` as UrlString;
  }

  lastPathComponentWithFragment(): string {
    return this.lastPathComponent + (this.fragment ? `#${this.fragment}` : '');
  }

  urlWithoutScheme(): string {
    return this.scheme ? this.url.slice(this.scheme.length + 1).replace(/^\/\//, '') : this.url;
  }

  isAboutBlank(): boolean {
    return this.url === 'about:blank';
  }

  isDataURL(): boolean {
    return this.scheme === 'data';
  }

  isBlobURL(): boolean {
    return this.scheme === 'blob';
  }

  /** The MIME type that a data URL names, in its two parts. */
  extractDataUrlMimeType(): {type: string | undefined; subtype: string | undefined} {
    const match = this.url.match(/^data:([^/,;]+)\/([^,;]+)/i);
    return {type: match?.[1], subtype: match?.[2]};
  }

  // ---- Questions about a URL's text

  /** The scheme is given with its colon. False for text that is no URL. */
  static schemeIs(url: string | null | undefined, scheme: string): boolean {
    // Uses the page's own parser, because whatever the page would run as "javascript:" must be recognised, however it
    // is written.
    return Boolean(url) && URL.parse(url!)?.protocol === scheme;
  }

  static isValidUrlString(text: string): boolean {
    return URL.canParse(text);
  }

  static isRelativeURL(text: string): boolean {
    return !SCHEME.test(text);
  }

  static urlWithoutHash(url: string): UrlString {
    const index = url.indexOf('#');
    return (index === -1 ? url : url.slice(0, index)) as UrlString;
  }

  /** The origin, or an empty text for URLs without one. */
  static extractOrigin(url: string): UrlString {
    return ParsedURL.fromString(url)?.securityOrigin() ?? EmptyUrlString;
  }

  /** The path of a URL, or null when the text is not a URL. */
  static extractPath(url: string): EncodedPathString | null {
    return (ParsedURL.fromString(url)?.path ?? null) as EncodedPathString | null;
  }

  /** The file name at the end of a path or URL; possibly empty. */
  static extractName(url: string): string {
    const path = url.replace(/[?#].*$/s, '');
    return path.slice(path.lastIndexOf('/') + 1);
  }

  /** The extension of the file name, without the dot. */
  static extractExtension(url: string): string {
    const name = ParsedURL.extractName(url);
    const dot = name.lastIndexOf('.');
    // The extension ends before an encoded character: "a.js%3Fv=1" is a script.
    return dot === -1 ? '' : name.slice(dot + 1).replace(/%.*$/s, '');
  }

  /**
   * The reference as an absolute URL, or null when it can't be resolved. An absolute reference is returned unchanged.
   */
  static completeURL(baseURL: string, href: string): UrlString | null {
    const trimmed = href.trim();
    if (!ParsedURL.isRelativeURL(trimmed)) {
      return trimmed as UrlString;
    }
    return (URL.parse(trimmed, baseURL)?.href ?? null) as UrlString | null;
  }

  /**
   * Takes the position off the end of "file.js:12:5"; the numbers count from 0 and are undefined when not written.
   * In WebAssembly the position is an offset into the module, which counts as a column of its first line.
   */
  static splitLineAndColumn(text: string): {
    url: UrlString;
    lineNumber: number | undefined;
    columnNumber: number | undefined;
  } {
    const offset = text.match(WASM_FUNCTION)?.[1];
    if (offset) {
      const url = text.slice(0, text.lastIndexOf(':')) as UrlString;
      return {url, lineNumber: 0, columnNumber: Number.parseInt(offset, 16)};
    }
    // In "http://localhost:8081" the number is a port, not a line.
    const pathStart = text.match(/^[^/:]+:\/\/[^/]*/)?.[0].length ?? 0;
    const position = text.slice(pathStart).match(/:(\d+)(?::(\d+))?$/);
    const zeroBased = (number: string | undefined) =>
      number === undefined ? undefined : Math.max(0, Number(number) - 1);
    return {
      url: (position ? text.slice(0, -position[0].length) : text) as UrlString,
      lineNumber: zeroBased(position?.[1]),
      columnNumber: zeroBased(position?.[2]),
    };
  }

  /** Drops the ":wasm-function[3]:0x1f" that stack traces put behind the URL of a WebAssembly module. */
  static removeWasmFunctionInfoFromURL(url: string): UrlString {
    return url.replace(WASM_FUNCTION, '') as UrlString;
  }

  // ---- Between platform paths and URLs

  /** Encodes the characters that would end or change the URL's path. */
  static preEncodeSpecialCharactersInPath(path: string): string {
    return path.replace(/[%;#?\s]/g, encodeURIComponent);
  }

  /** Percent-encodes the components of a path; slashes stay. */
  static rawPathToEncodedPathString(path: string): EncodedPathString {
    return path.toWellFormed().replace(/[\0- "#%<>?\\^`{}\x7F]|[^\0-\x7F]+/g, encodeURIComponent) as EncodedPathString;
  }

  /** Undoes percent-encoding. Text that is not properly encoded stays unchanged. */
  static encodedPathToRawPathString(path: string): RawPathString {
    return path.replace(/(?:%[0-9a-f]{2})+/gi, encoded => {
      try {
        return decodeURIComponent(encoded);
      } catch {
        return encoded;
      }
    }) as RawPathString;
  }

  /** The file URL of a platform path, for Windows and for other systems. */
  static rawPathToUrlString(path: string): UrlString {
    if (path.startsWith('file://')) {
      return path as UrlString;
    }
    const isWindowsPath = /^(?:[A-Za-z]:)?\\|^[A-Za-z]:(?:\/|$)/.test(path);
    const encoded = ParsedURL.rawPathToEncodedPathString(isWindowsPath ? path.replaceAll('\\', '/') : path);
    // A path on another machine (\\server\share) contains the host.
    const prefix =
      isWindowsPath && encoded.startsWith('//') ? 'file:' : encoded.startsWith('/') ? 'file://' : 'file:///';
    return (prefix + encoded) as UrlString;
  }

  /** The platform path of a file URL. */
  static urlToRawPathString(fileURL: string, isWindows?: boolean): RawPathString {
    const path = ParsedURL.encodedPathToRawPathString(fileURL.replace(/^file:\/\//i, ''));
    if (!isWindows) {
      return path;
    }
    const windowsPath = /^\/[A-Za-z]:/.test(path) ? path.slice(1) : path.startsWith('/') ? path : `//${path}`;
    return windowsPath.replaceAll('/', '\\') as RawPathString;
  }

  static relativePathToUrlString(relativePath: string, baseURL: string): UrlString {
    const path = ParsedURL.preEncodeSpecialCharactersInPath(relativePath);
    return (URL.parse(path, baseURL)?.href ?? EmptyUrlString) as UrlString;
  }

  static urlFromParentUrlAndName(parentURL: string, name: string): UrlString {
    return `${parentURL}/${ParsedURL.preEncodeSpecialCharactersInPath(name)}` as UrlString;
  }

  static encodedFromParentPathAndName(parentPath: string, name: string): EncodedPathString {
    return `${parentPath}/${ParsedURL.rawPathToEncodedPathString(name)}` as EncodedPathString;
  }

  static sliceUrlToEncodedPathString(url: string, start: number): EncodedPathString {
    return url.slice(start) as EncodedPathString;
  }

  // ---- Operations on texts that keep their type

  static concatenate<T extends string>(text: T, ...parts: string[]): T {
    return text.concat(...parts) as T;
  }

  static join<T extends string>(parts: readonly T[], separator?: string): T {
    return parts.join(separator) as T;
  }

  static split<T extends string>(text: T, separator: string | RegExp, limit?: number): T[] {
    return text.split(separator, limit) as T[];
  }

  static prepend<T extends string>(prefix: string, text: T): T {
    return (prefix + text) as T;
  }

  static slice<T extends string>(text: T, start?: number, end?: number): T {
    return text.slice(start, end) as T;
  }

  static substring<T extends string>(text: T, start: number, end?: number): T {
    return text.substring(start, end) as T;
  }

  static substr<T extends string>(text: T, start: number, length?: number): T {
    const from = start < 0 ? Math.max(0, text.length + start) : start;
    return text.slice(from, length === undefined ? undefined : from + Math.max(0, length)) as T;
  }

  static trim<T extends string>(text: T): T {
    return text.trim() as T;
  }

  static toLowerCase<T extends string>(text: T): T {
    return text.toLowerCase() as T;
  }
}
