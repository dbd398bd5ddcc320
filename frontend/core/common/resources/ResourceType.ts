/*
 * Sorts resources into a fixed set of types, each tied to a filter category, a title and a flag
 * for text bodies. Static lookups lead from a MIME type, an address or a name to one of the shared
 * objects in the table at the end. A lookup by address first turns the extension into a MIME type
 * and, for most kinds, continues as a lookup by MIME type. The methods use that table before it is
 * defined in the text, which works as long as no lookup runs while the module is still loading.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {mimeTypeOfExtension, mimeTypeOfFileName} from './mimeTypes.ts';
import {ParsedURL} from './ParsedURL.ts';

const UIStrings = {
  fetchAndXHR: 'Fetch and XHR',
  javascript: 'JavaScript',
  js: 'JS',
  css: 'CSS',
  img: 'Img',
  media: 'Media',
  font: 'Font',
  doc: 'Doc',
  socketShort: 'Socket',
  webassembly: 'WebAssembly',
  wasm: 'Wasm',
  manifest: 'Manifest',
  other: 'Other',
  document: 'Document',
  stylesheet: 'Stylesheet',
  image: 'Image',
  script: 'Script',
  texttrack: 'TextTrack',
  fetch: 'Fetch',
  eventsource: 'EventSource',
  websocket: 'WebSocket',
  webtransport: 'WebTransport',
  directsocket: 'DirectSocket',
  signedexchange: 'SignedExchange',
  ping: 'Ping',
  cspviolationreport: 'CSPViolationReport',
  preflight: 'Preflight',
  webbundle: 'WebBundle',
} as const;
const str_ = i18n.registerUIStrings('core/common/ResourceType', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The kinds by which the Network panel filters. */
export class ResourceCategory {
  /** Stored in settings, so it must never change. */
  readonly name: string;
  /**
   * A function rather than a string, so that the text is worked out when it is shown and not while
   * the module loads.
   */
  readonly title: () => string;
  readonly shortTitle: () => string;

  constructor(name: string, title: () => string, shortTitle: () => string) {
    this.name = name;
    this.title = title;
    this.shortTitle = shortTitle;
  }
}

/**
 * The keys and the stored names differ in places: the key XHR has the name "Fetch and XHR", Script
 * has "JavaScript" and Wasm has "WebAssembly". Code that compares with a stored value has to use
 * the name.
 */
export const resourceCategories = Object.freeze({
  XHR: new ResourceCategory('Fetch and XHR', i18nLazyString(UIStrings.fetchAndXHR), i18n.lockedLazyString('Fetch/XHR')),
  Document: new ResourceCategory('Document', i18nLazyString(UIStrings.document), i18nLazyString(UIStrings.doc)),
  CSS: new ResourceCategory('CSS', i18nLazyString(UIStrings.css), i18nLazyString(UIStrings.css)),
  Script: new ResourceCategory('JavaScript', i18nLazyString(UIStrings.javascript), i18nLazyString(UIStrings.js)),
  Font: new ResourceCategory('Font', i18nLazyString(UIStrings.font), i18nLazyString(UIStrings.font)),
  Image: new ResourceCategory('Image', i18nLazyString(UIStrings.image), i18nLazyString(UIStrings.img)),
  Media: new ResourceCategory('Media', i18nLazyString(UIStrings.media), i18nLazyString(UIStrings.media)),
  Manifest: new ResourceCategory('Manifest', i18nLazyString(UIStrings.manifest), i18nLazyString(UIStrings.manifest)),
  Socket: new ResourceCategory(
    'Socket',
    i18n.lockedLazyString('WebSocket | WebTransport | DirectSocket'),
    i18nLazyString(UIStrings.socketShort),
  ),
  Wasm: new ResourceCategory('WebAssembly', i18nLazyString(UIStrings.webassembly), i18nLazyString(UIStrings.wasm)),
  Other: new ResourceCategory('Other', i18nLazyString(UIStrings.other), i18nLazyString(UIStrings.other)),
});

/** What kind of content a resource is. There is one object for each type: compare them by identity. */
export class ResourceType {
  readonly #name: string;
  readonly #title: () => string;
  readonly #category: ResourceCategory;
  /**
   * Set by hand for each type and not derived from a MIME type. An SVG picture, for example,
   * becomes an Image and so does not count as text.
   */
  readonly #isTextType: boolean;

  constructor(name: string, title: () => string, category: ResourceCategory, isTextType: boolean) {
    this.#name = name;
    this.#title = title;
    this.#category = category;
    this.#isTextType = isTextType;
  }

  /**
   * The first matching rule wins, so the narrow tests stand before the broad ones. The comparison
   * is case-sensitive, and prefixes are used so that parameters do no harm: "text/html;
   * charset=utf-8" is still a Document.
   */
  static fromMimeType(mimeType: string | null | undefined): ResourceType {
    if (!mimeType) {
      return resourceTypes.Other;
    }
    if (mimeType.startsWith('text/html')) {
      return resourceTypes.Document;
    }
    if (mimeType.startsWith('text/css')) {
      return resourceTypes.Stylesheet;
    }
    if (mimeType.startsWith('image/')) {
      return resourceTypes.Image;
    }
    // Takes the text types that are left, so "text/plain" is a Script too. Placed any higher, it
    // would swallow HTML and CSS.
    if (mimeType.startsWith('text/')) {
      return resourceTypes.Script;
    }
    // Has to come before the fallback for "application": "application/x-font-ttf" contains both
    // words and would otherwise end up as a Script.
    if (mimeType.includes('font')) {
      return resourceTypes.Font;
    }
    if (mimeType.includes('script')) {
      return resourceTypes.Script;
    }
    if (mimeType.includes('octet')) {
      return resourceTypes.Other;
    }
    // JSON arrives here and becomes a Script. Audio and video match no rule and become Other,
    // which is why fromURL tests for them itself.
    return mimeType.includes('application') ? resourceTypes.Script : resourceTypes.Other;
  }

  /** Some MIME types decide the type, whatever type the request was reported with. */
  static fromMimeTypeOverride(mimeType: string | null | undefined): ResourceType | null {
    // Compares the whole string, so a MIME type with parameters gets null, as do null and
    // undefined. Null means that the caller keeps the type it has.
    switch (mimeType) {
      case 'application/manifest+json':
        return resourceTypes.Manifest;
      case 'application/wasm':
        return resourceTypes.Wasm;
      case 'application/webbundle':
        return resourceTypes.WebBundle;
      default:
        return null;
    }
  }

  /** Goes by the URL's file extension, which is case-sensitive here. */
  static fromURL(url: string): ResourceType | null {
    const extension = ParsedURL.extractExtension(url);
    const mimeType = mimeTypeOfExtension(extension);
    if (!mimeType) {
      return null;
    }
    // The MIME type of this extension is "text/vtt", which the general rules would turn into a
    // Script.
    if (extension === 'vtt') {
      return resourceTypes.TextTrack;
    }
    // The override goes first because "application/wasm" would otherwise match the broad
    // "application" rule: "a.wasm" gives Wasm this way, not Script.
    return /^(?:audio|video)\//.test(mimeType)
      ? resourceTypes.Media
      : (ResourceType.fromMimeTypeOverride(mimeType) ?? ResourceType.fromMimeType(mimeType));
  }

  static fromName(name: string): ResourceType | null {
    // The names must stay unique, since the search stops at the first match. An unknown name gives
    // null, so callers have to choose their own fallback.
    return Object.values(resourceTypes).find(type => type.name() === name) ?? null;
  }

  static mimeFromURL(url: string): string | undefined {
    if (url.startsWith('snippet://') || url.startsWith('debugger://')) {
      return 'text/javascript';
    }
    const name = ParsedURL.extractName(url);
    // This double extension has an entry of its own in the MIME table. Looked up as plain "html",
    // an Angular template would pass for an ordinary HTML page.
    const extension = name.endsWith('.component.html')
      ? 'component.html'
      : ParsedURL.extractExtension(url).toLowerCase();
    // The whole name is asked first, in its original case, as "BUILD.gn" is listed that way. The
    // extension has been lowercased to fit the table's keys.
    return mimeTypeOfFileName(name) ?? mimeTypeOfExtension(extension);
  }

  static mimeFromExtension(extension: string): string | undefined {
    return mimeTypeOfExtension(extension);
  }

  /** Turns every kind of JSON into "application/json". */
  static simplifyContentType(contentType: string): string {
    // The first alternative takes types that end in "json", such as "application/vnd.api+json".
    // The second takes those that begin with "application/json" and go on, such as
    // "application/json; charset=utf-8".
    return /^application(.*json$|\/json+.*)/.test(contentType) ? 'application/json' : contentType;
  }

  /** How the script came about, for usage records. */
  static mediaTypeForMetrics(
    mimeType: string,
    isFromSourceMap: boolean,
    isMinified: boolean,
    isSnippet: boolean,
    isDebugger: boolean,
  ): string {
    if (mimeType !== 'text/javascript') {
      return mimeType;
    }
    // Several flags may be set at once, and the first in this order wins: a minified script from
    // the debugger is recorded as "text/javascript+minified".
    const origin = isFromSourceMap
      ? 'sourcemapped'
      : isMinified
        ? 'minified'
        : isSnippet
          ? 'snippet'
          : isDebugger
            ? 'eval'
            : 'plain';
    return `text/javascript+${origin}`;
  }

  name(): string {
    return this.#name;
  }

  title(): string {
    return this.#title();
  }

  category(): ResourceCategory {
    return this.#category;
  }

  isTextType(): boolean {
    return this.#isTextType;
  }

  isScript(): boolean {
    // Mapped sources are separate types with an "sm-" name, so each test by kind has to accept
    // both names.
    return this.#name === 'script' || this.#name === 'sm-script';
  }

  hasScripts(): boolean {
    return this.isScript() || this.isDocument();
  }

  isStyleSheet(): boolean {
    return this.#name === 'stylesheet' || this.#name === 'sm-stylesheet';
  }

  hasStyleSheets(): boolean {
    return this.isStyleSheet() || this.isDocument();
  }

  isDocument(): boolean {
    return this.#name === 'document';
  }

  isDocumentOrScriptOrStyleSheet(): boolean {
    return this.isDocument() || this.isScript() || this.isStyleSheet();
  }

  isFont(): boolean {
    return this.#name === 'font';
  }

  isImage(): boolean {
    return this.#name === 'image';
  }

  isFromSourceMap(): boolean {
    // The prefix is reserved for mapped sources. A new type whose name began with it would be
    // counted among them.
    return this.#name.startsWith('sm-');
  }

  isWebbundle(): boolean {
    return this.#name === 'webbundle';
  }

  /** The MIME type of documents, scripts and style sheets; empty for the others. */
  canonicalMimeType(): string {
    // Goes through the tests by kind, so mapped sources get a MIME type too: "sm-stylesheet" gives
    // "text/css".
    if (this.isDocument()) {
      return 'text/html';
    }
    if (this.isScript()) {
      return 'text/javascript';
    }
    return this.isStyleSheet() ? 'text/css' : '';
  }

  toString(): string {
    return this.#name;
  }
}

/**
 * Within this module these names now hide the browser's globals, such as Document and Image.
 * Below, a bare name is a category, while the property of the same name is a type.
 */
const {XHR, Document, CSS, Script, Font, Image, Media, Manifest, Socket, Wasm, Other} = resourceCategories;

/** The protocol's types under their protocol names, and those that the workbench adds. */
export const resourceTypes = Object.freeze({
  Document: new ResourceType('document', i18nLazyString(UIStrings.document), Document, true),
  Stylesheet: new ResourceType('stylesheet', i18nLazyString(UIStrings.stylesheet), CSS, true),
  Image: new ResourceType('image', i18nLazyString(UIStrings.image), Image, false),
  Media: new ResourceType('media', i18nLazyString(UIStrings.media), Media, false),
  Font: new ResourceType('font', i18nLazyString(UIStrings.font), Font, false),
  Script: new ResourceType('script', i18nLazyString(UIStrings.script), Script, true),
  TextTrack: new ResourceType('texttrack', i18nLazyString(UIStrings.texttrack), Other, true),
  // Answers to requests of the app's code count as text, so that searches look into them.
  XHR: new ResourceType('xhr', i18n.lockedLazyString('XHR'), XHR, true),
  Fetch: new ResourceType('fetch', i18nLazyString(UIStrings.fetch), XHR, true),
  Prefetch: new ResourceType('prefetch', i18nLazyString(UIStrings.document), Document, true),
  EventSource: new ResourceType('eventsource', i18nLazyString(UIStrings.eventsource), XHR, true),
  WebSocket: new ResourceType('websocket', i18nLazyString(UIStrings.websocket), Socket, false),
  WebTransport: new ResourceType('webtransport', i18nLazyString(UIStrings.webtransport), Socket, false),
  DirectSocket: new ResourceType('directsocket', i18nLazyString(UIStrings.directsocket), Socket, false),
  Wasm: new ResourceType('wasm', i18nLazyString(UIStrings.wasm), Wasm, false),
  Manifest: new ResourceType('manifest', i18nLazyString(UIStrings.manifest), Manifest, true),
  SignedExchange: new ResourceType('signed-exchange', i18nLazyString(UIStrings.signedexchange), Other, false),
  Ping: new ResourceType('ping', i18nLazyString(UIStrings.ping), Other, false),
  CSPViolationReport: new ResourceType(
    'csp-violation-report',
    i18nLazyString(UIStrings.cspviolationreport),
    Other,
    false,
  ),
  Preflight: new ResourceType('preflight', i18nLazyString(UIStrings.preflight), Other, true),
  FedCM: new ResourceType('fedcm', i18n.lockedLazyString('FedCM'), Other, false),
  WebBundle: new ResourceType('webbundle', i18nLazyString(UIStrings.webbundle), Other, false),
  Other: new ResourceType('other', i18nLazyString(UIStrings.other), Other, false),
  SourceMapScript: new ResourceType('sm-script', i18nLazyString(UIStrings.script), Script, true),
  SourceMapStyleSheet: new ResourceType('sm-stylesheet', i18nLazyString(UIStrings.stylesheet), CSS, true),
});
