import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {upperBound} from '#core/platform/ArrayUtilities.ts';
import {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import {Script} from '#core/sdk/debugger/Script.ts';
import type {CorrectedText} from '#core/sdk/page/MisreadCharacters.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import {Text} from '#models/text_utils/Text.ts';
import {mergeSegments, type SourceSpan, type UsageSegment, usedRanges, usedSizeBySource} from './segments.ts';

/** Bits. `JsPerFunction` is always set together with `Js`. */
export const CoverageKind = Object.freeze({Css: 1, Js: 2, JsPerFunction: 4});

export interface ExportEntry {
  url: string;
  ranges: Array<{start: number; end: number}>;
  text: string | null;
}

/** Null when the content cannot be had, or is no text. */
export async function textOf(provider: ContentProvider | null): Promise<string | null> {
  const content = await provider?.requestContentData();
  return content && !ContentData.isError(content) && content.isTextContent ? content.text : null;
}

/** The text of a style sheet that the browser has misread. Its coverage counts the misread characters. */
export async function correctedTextOf(provider: ContentProvider | null): Promise<CorrectedText | null> {
  return provider instanceof CSSStyleSheetHeader ? provider.correctedText() : null;
}

/** The coverage of one script or style sheet. Offsets and sizes count UTF-16 code units. */
export class CoverageInfo {
  readonly #contentProvider: ContentProvider | null;
  readonly #size: number;
  readonly #offsets: {lineOffset: number; columnOffset: number};
  #type: number;
  #usedSize = 0;
  #segments: UsageSegment[] = [];
  /** What this record has added to the used size of each source. */
  readonly sourceUsedSizeMap = new Map<string, number>();

  constructor(provider: ContentProvider | null, size: number, lineOffset: number, columnOffset: number, type: number) {
    this.#contentProvider = provider;
    this.#size = size;
    this.#offsets = {lineOffset, columnOffset};
    this.#type = type;
  }

  getContentProvider(): ContentProvider | null {
    return this.#contentProvider;
  }

  url(): string {
    return this.#contentProvider?.contentURL() ?? '';
  }

  type(): number {
    return this.#type;
  }

  addCoverageType(type: number): void {
    this.#type |= type;
  }

  /** Where the content starts in its URL's document. */
  getOffsets(): {lineOffset: number; columnOffset: number} {
    return this.#offsets;
  }

  getSize(): number {
    return this.#size;
  }

  getUsedSize(): number {
    return this.#usedSize;
  }

  /** Returns by how much the used size has changed. */
  mergeCoverage(segments: readonly UsageSegment[]): number {
    const before = this.#usedSize;
    this.#segments = mergeSegments(this.#segments, segments);
    this.#usedSize = usedRanges(this.#segments).reduce((sum, {start, end}) => sum + end - start, 0);
    return this.#usedSize - before;
  }

  /** By how much the used size of each source has changed since the last call. */
  takeSourceDeltas(spans: readonly SourceSpan[]): Map<string, number> {
    const deltas = new Map<string, number>();
    for (const [url, size] of usedSizeBySource(this.#segments, spans)) {
      deltas.set(url, size - (this.sourceUsedSizeMap.get(url) ?? 0));
      this.sourceUsedSizeMap.set(url, size);
    }
    return deltas;
  }

  /** Whether any part of the range was used. */
  usageForRange(start: number, end: number): boolean {
    const segments = this.#segments;
    let index = upperBound(segments, start, (offset, segment) => offset - segment.end);
    while (index < segments.length && segments[index].end < end && !segments[index].count) {
      index++;
    }
    return Boolean(segments[index]?.count);
  }

  rangesForExport(offset = 0): ExportEntry['ranges'] {
    return usedRanges(this.#segments, offset);
  }
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({SizesChanged: 'SizesChanged'});

/** The coverage of one URL: of a file, or of all inline scripts and style sheets of a document. */
export class URLCoverageInfo extends ObjectWrapper<{SizesChanged: undefined}> {
  /** The files that the URL's source map names. */
  readonly sourcesURLCoverageInfo = new Map<string, SourceURLCoverageInfo>();
  sourceSegments: SourceSpan[] = [];
  readonly #url: string;
  /** By "line:column" of their start. */
  readonly #entries = new Map<string, CoverageInfo>();
  #size = 0;
  #usedSize = 0;
  #type = 0;
  #isContentScript = false;

  constructor(url: string) {
    super();
    this.#url = url;
  }

  url(): string {
    return this.#url;
  }

  type(): number {
    return this.#type;
  }

  size(): number {
    return this.#size;
  }

  usedSize(): number {
    return this.#usedSize;
  }

  unusedSize(): number {
    return this.#size - this.#usedSize;
  }

  /** From 0 to 1. An empty file counts as wholly unused. */
  usedPercentage(): number {
    return this.#size ? this.#usedSize / this.#size : 0;
  }

  unusedPercentage(): number {
    return this.#size ? this.unusedSize() / this.#size : 1;
  }

  isContentScript(): boolean {
    return this.#isContentScript;
  }

  entries(): CoverageInfo[] {
    return [...this.#entries.values()];
  }

  numberOfEntries(): number {
    return this.#entries.size;
  }

  ensureEntry(
    provider: ContentProvider | null,
    contentLength: number,
    lineOffset: number,
    columnOffset: number,
    type: number,
  ): CoverageInfo {
    if (type & CoverageKind.Js && !this.#entries.size && provider instanceof Script) {
      this.#isContentScript = provider.isContentScript();
    }
    this.#type |= type;
    const key = `${lineOffset}:${columnOffset}`;
    let entry = this.#entries.get(key);
    if (!entry) {
      entry = new CoverageInfo(provider, contentLength, lineOffset, columnOffset, type);
      this.#entries.set(key, entry);
      this.addToSizes(0, contentLength);
    }
    entry.addCoverageType(type);
    return entry;
  }

  removeCoverageEntry(entry: CoverageInfo): void {
    const {lineOffset, columnOffset} = entry.getOffsets();
    if (this.#entries.delete(`${lineOffset}:${columnOffset}`)) {
      this.addToSizes(-entry.getUsedSize(), -entry.getSize());
    }
  }

  addToSizes(usedSize: number, size: number): void {
    this.#usedSize += usedSize;
    this.#size += size;
    if (usedSize || size) {
      this.dispatchEventToListeners('SizesChanged');
    }
  }

  setSourceSegments(spans: SourceSpan[]): void {
    this.sourceSegments = spans;
  }

  /** Brings the used sizes of the sources up to date with one of this URL's records. */
  updateSources(entry: CoverageInfo): void {
    for (const [url, delta] of this.sourceSegments.length ? entry.takeSourceDeltas(this.sourceSegments) : []) {
      this.sourcesURLCoverageInfo.get(url)?.addToSizes(delta, 0);
    }
  }

  /** A document is one entry with its whole text, if that can be found; else each record is one. */
  async entriesForExport(): Promise<ExportEntry[]> {
    const url = this.#url;
    const entries = this.entries().sort(
      (a, b) =>
        a.getOffsets().lineOffset - b.getOffsets().lineOffset ||
        a.getOffsets().columnOffset - b.getOffsets().columnOffset,
    );
    const hasInlineContent = entries.some(entry => entry.getOffsets().lineOffset || entry.getOffsets().columnOffset);
    const documentText = hasInlineContent ? await textOf(ResourceTreeModel.resourceForURL(url)) : null;
    if (documentText === null) {
      return Promise.all(
        entries.map(async entry => {
          const provider = entry.getContentProvider();
          const corrected = await correctedTextOf(provider);
          const place = (offset: number) => corrected?.fromReported(offset) ?? offset;
          const ranges = entry.rangesForExport().map(({start, end}) => ({start: place(start), end: place(end)}));
          return {url, ranges, text: corrected?.text ?? (await textOf(provider))};
        }),
      );
    }
    const text = new Text(documentText);
    const ranges = entries.flatMap(entry => {
      const {lineOffset, columnOffset} = entry.getOffsets();
      return entry.rangesForExport(text.offsetFromPosition(lineOffset, columnOffset));
    });
    return [{url, ranges, text: documentText}];
  }
}

/** A file that a source map names. Its used size follows from the generated file's coverage. */
export class SourceURLCoverageInfo extends URLCoverageInfo {
  readonly generatedURLCoverageInfo: URLCoverageInfo;

  constructor(sourceUrl: string, generatedURLCoverageInfo: URLCoverageInfo) {
    super(sourceUrl);
    this.generatedURLCoverageInfo = generatedURLCoverageInfo;
  }
}
