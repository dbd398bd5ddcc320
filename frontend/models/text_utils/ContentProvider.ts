import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {ContentDataOrError} from './ContentData.ts';
import type {StreamingContentDataOrError} from './StreamingContentData.ts';
import type {WasmDisassembly} from './WasmDisassembly.ts';

/** An object that provides the content of a resource. */
export interface ContentProvider {
  contentURL(): UrlString;
  contentType(): ResourceType;
  requestContent?(): Promise<DeferredContent>;
  requestContentData(): Promise<ContentDataOrError>;
  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]>;
}

export interface StreamingContentProvider extends ContentProvider {
  requestStreamingContent(): Promise<StreamingContentDataOrError>;
}

export interface DeferredContent {
  content: string | null;
  /** Whether the content is Base64. */
  isEncoded: boolean;
  error?: string;
  wasmDisassemblyInfo?: WasmDisassembly;
}

/** A search match in a text. Lines and columns start at 0. */
export class SearchMatch {
  readonly lineNumber: number;
  readonly lineContent: string;
  readonly columnNumber: number;
  readonly matchLength: number;

  constructor(lineNumber: number, lineContent: string, columnNumber: number, matchLength: number) {
    this.lineNumber = lineNumber;
    this.lineContent = lineContent;
    this.columnNumber = columnNumber;
    this.matchLength = matchLength;
  }

  static comparator(a: SearchMatch, b: SearchMatch): number {
    return a.lineNumber - b.lineNumber || a.columnNumber - b.columnNumber;
  }
}

const MAX_DATA_URL_CONTENT = 2 ** 20;

/** A data URL with the content. Null if there is no content or if it is too large for a URL. */
export function contentAsDataURL(
  content: string | null,
  mimeType: string,
  contentEncoded: boolean,
  charset?: string | null,
  limitSize = true,
): string | null {
  if (content === null || content === undefined || (limitSize && content.length > MAX_DATA_URL_CONTENT)) {
    return null;
  }
  const parameters = (charset ? `;charset=${charset}` : '') + (contentEncoded ? ';base64' : '');
  return `data:${mimeType}${parameters},${contentEncoded ? content : encodeURIComponent(content.toWellFormed())}`;
}

export function isStreamingContentProvider(provider: ContentProvider): provider is StreamingContentProvider {
  return 'requestStreamingContent' in provider;
}
