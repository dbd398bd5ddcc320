import {Console} from '#core/common/events/Console.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {lowerBound, upperBound} from '#core/platform/ArrayUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {MappingTable} from './MappingTable.ts';
import type {SourceMapPayload} from './SourceMapPayload.ts';
import type {SourceMapScopeChainEntry} from './SourceMapScopeChainEntry.ts';
import {
  buildOriginalScopes,
  decodePastaRanges,
  decodeScopes,
  type NamedFunctionRange,
  type OriginalScope,
} from './SourceMapScopes.ts';
import {SourceMapScopesInfo} from './SourceMapScopesInfo.ts';

/** A position in the compiled code and, if it has a source, the original position. All numbers start at 0. */
export interface MappingEntry {
  lineNumber: number;
  columnNumber: number;
  sourceIndex?: number;
  sourceURL?: UrlString;
  sourceLineNumber?: number;
  sourceColumnNumber?: number;
  name?: string;
}

interface SourceInfo {
  sourceURL: UrlString;
  content: string | null;
  ignoreListHint: boolean;
}

export interface EntryRanges {
  /** The range in the compiled code. */
  range: TextRange;
  sourceRange: TextRange;
  sourceURL: UrlString;
}

/** Called for each map with the number of sources before it and the position where its code begins. */
type SectionCallback = (map: SourceMapPayload, sourceOffset: number, lineOffset: number, columnOffset: number) => void;

/**
 * Maps positions of compiled code to positions in its sources and back. Everything is decoded only when it is needed.
 */
export class SourceMap {
  /** Whether source maps keep their JSON after decoding. */
  static retainRawSourceMaps = false;

  #json: SourceMapPayload | null;
  readonly #compiledURL: UrlString;
  readonly #sourceMappingURL: UrlString;
  readonly #baseURL: UrlString;
  #table: MappingTable | null = null;
  #mappings: MappingEntry[] | null = null;
  /** The first entry means that there is no name. */
  #names: Array<string | undefined> = [undefined];
  readonly #reverseMappings = new Map<string, number[]>();
  readonly #sourceInfos: SourceInfo[] = [];
  readonly #sourceInfoByURL = new Map<string, SourceInfo>();
  #scopesInfo: SourceMapScopesInfo | null = null;

  constructor(compiledURL: string, sourceMappingURL: string, payload: SourceMapPayload) {
    this.#json = payload;
    this.#compiledURL = compiledURL as UrlString;
    this.#sourceMappingURL = sourceMappingURL as UrlString;
    this.#baseURL = ParsedURL.schemeIs(sourceMappingURL, 'data:') ? this.#compiledURL : this.#sourceMappingURL;
    if (payload.sections?.some(section => 'url' in section)) {
      Console.instance().warn(
        `SourceMap "${sourceMappingURL}" contains unsupported "URL" field in one of its sections.`,
      );
    }
    eachSection(payload, map => this.#parseSources(map));
  }

  /** Null once the map has been decoded. */
  json(): SourceMapPayload | null {
    return this.#json;
  }

  compiledURL(): UrlString {
    return this.#compiledURL;
  }

  url(): UrlString {
    return this.#sourceMappingURL;
  }

  // ---- Sources

  sourceURLs(): UrlString[] {
    return [...this.#sourceInfoByURL.values()].map(({sourceURL}) => sourceURL);
  }

  embeddedContentByURL(sourceURL: string): string | null {
    return this.#sourceInfoByURL.get(sourceURL)?.content ?? null;
  }

  hasIgnoreListHint(sourceURL: string): boolean {
    return this.#sourceInfoByURL.get(sourceURL)?.ignoreListHint ?? false;
  }

  /** Whether both maps have the same information about the source. */
  compatibleForURL(sourceURL: string, other: SourceMap): boolean {
    return (
      this.embeddedContentByURL(sourceURL) === other.embeddedContentByURL(sourceURL) &&
      this.hasIgnoreListHint(sourceURL) === other.hasIgnoreListHint(sourceURL)
    );
  }

  #parseSources(map: SourceMapPayload): void {
    const root = map.sourceRoot ?? '';
    const ignored = new Set(map.ignoreList ?? map.x_dureza_ignoreList);
    for (const [index, source] of map.sources.entries()) {
      let href = source;
      if (ParsedURL.isRelativeURL(href)) {
        const needsSlash = root && !root.endsWith('/') && href && !href.startsWith('/');
        href = root + (needsSlash ? '/' : '') + href;
      }
      // Modules that webpack evaluates have a made-up address, but the path of their source is a real one.
      const isPath = href.startsWith('/') && ParsedURL.schemeIs(this.#baseURL, 'webpack-internal:');
      const sourceInfo: SourceInfo = {
        sourceURL: ParsedURL.completeURL(isPath ? 'file:///' : this.#baseURL, href) ?? (href as UrlString),
        content: map.sourcesContent?.[index] ?? null,
        ignoreListHint: ignored.has(index),
      };
      this.#sourceInfos.push(sourceInfo);
      if (!this.#sourceInfoByURL.has(sourceInfo.sourceURL)) {
        this.#sourceInfoByURL.set(sourceInfo.sourceURL, sourceInfo);
      }
    }
  }

  // ---- Decoding

  /** Sorted by position in the compiled code. */
  mappings(): MappingEntry[] {
    const {length} = this.#process();
    this.#mappings ??= Array.from({length}, (_, index) => this.mappingAt(index)!);
    return this.#mappings;
  }

  /** One of `mappings()`, without keeping them all: a large map has millions. Null beyond the last one. */
  mappingAt(index: number): MappingEntry | null {
    const table = this.#process();
    if (index < 0 || index >= table.length) {
      return null;
    }
    const entry: MappingEntry = {lineNumber: table.line(index), columnNumber: table.column(index)};
    if (table.hasSource(index)) {
      entry.sourceIndex = table.sourceIndex(index);
      entry.sourceURL = this.#sourceInfos[entry.sourceIndex]?.sourceURL;
      entry.sourceLineNumber = table.sourceLine(index);
      entry.sourceColumnNumber = table.sourceColumn(index);
      entry.name = this.#names[table.nameIndex(index)];
    }
    return entry;
  }

  #process(): MappingTable {
    this.#table ??= this.#decode();
    if (!SourceMap.retainRawSourceMaps) {
      this.#json = null;
    }
    return this.#table;
  }

  #decode(): MappingTable {
    const table = new MappingTable();
    try {
      eachSection(this.#json!, (map, sourceOffset, lineOffset, columnOffset) => {
        const {mappings, names = []} = map;
        const nameOffset = this.#names.length;
        this.#names = this.#names.concat(names);
        table.addSection({text: mappings, lineOffset, columnOffset, sourceOffset, nameOffset, nameCount: names.length});
        if (experiments.isEnabled('use-source-map-scopes')) {
          this.#decodeScopes(map, sourceOffset, lineOffset, columnOffset);
        }
      });
    } catch (error) {
      console.error('Failed to parse source map', error);
      return new MappingTable();
    }
    table.sort();
    return table;
  }

  // ---- From the compiled code to the sources

  /** The entry that covers the position: the last one at or before it. */
  findEntry(lineNumber: number, columnNumber: number, inlineFrameIndex = 0): MappingEntry | null {
    const table = this.#process();
    if (inlineFrameIndex && this.#scopesInfo) {
      return this.#findCallsite(this.#scopesInfo, lineNumber, columnNumber, inlineFrameIndex);
    }
    return this.mappingAt(table.lastIndexAt(lineNumber, columnNumber));
  }

  /** The position where the function that was inlined here is called. */
  #findCallsite(
    scopesInfo: SourceMapScopesInfo,
    lineNumber: number,
    columnNumber: number,
    inlineFrameIndex: number,
  ): MappingEntry | null {
    const {inlinedFunctions} = scopesInfo.findInlinedFunctions(lineNumber, columnNumber);
    const callsite = inlinedFunctions[inlineFrameIndex - 1]?.callsite;
    if (!callsite) {
      console.error('Malformed source map. Expected to have a callsite info for index', inlineFrameIndex);
      return null;
    }
    return {
      lineNumber,
      columnNumber,
      sourceIndex: callsite.sourceIndex,
      sourceURL: this.#sourceInfos[callsite.sourceIndex]?.sourceURL,
      sourceLineNumber: callsite.line,
      sourceColumnNumber: callsite.column,
    };
  }

  /** The range that the entry covers, both in the compiled code and in the source. */
  findEntryRanges(lineNumber: number, columnNumber: number): EntryRanges | null {
    const table = this.#process();
    const index = table.lastIndexAt(lineNumber, columnNumber);
    const sourceURL = this.mappingAt(index)?.sourceURL;
    if (sourceURL === undefined) {
      return null;
    }
    const [line, column] = [table.sourceLine(index), table.sourceColumn(index)];
    const reverseMappings = this.reversedMappings(sourceURL);
    const next = reverseMappings[upperBound(reverseMappings, null, this.#compareToSource(line, column))];
    const sourceRange =
      next === undefined
        ? TextRange.createUnboundedFromLocation(line, column)
        : new TextRange(line, column, table.sourceLine(next), table.sourceColumn(next));
    return {range: this.#generatedRange(index), sourceRange, sourceURL};
  }

  /** The range from the first entry to the one after the last. */
  #generatedRange(firstIndex: number, lastIndex = firstIndex): TextRange {
    const table = this.#process();
    const [line, column] = [table.line(firstIndex), table.column(firstIndex)];
    const next = lastIndex + 1;
    return next < table.length
      ? new TextRange(line, column, table.line(next), table.column(next))
      : TextRange.createUnboundedFromLocation(line, column);
  }

  /** The parts of the compiled code whose sources meet the condition. */
  findRanges(
    isWanted: (sourceURL: UrlString) => boolean,
    {isStartMatching = false}: {isStartMatching?: boolean} = {},
  ): TextRange[] {
    const table = this.#process();
    const wanted = this.#sourceInfos.map(({sourceURL}) => isWanted(sourceURL));
    const ranges: TextRange[] = [];
    let isOpen = isStartMatching && table.length > 0 && Boolean(table.line(0) || table.column(0));
    if (isOpen) {
      ranges.push(TextRange.createUnboundedFromLocation(0, 0));
    }
    for (let index = 0; index < table.length; index++) {
      const isWantedHere = table.hasSource(index) && Boolean(wanted[table.sourceIndex(index)]);
      if (isWantedHere && !isOpen) {
        ranges.push(TextRange.createUnboundedFromLocation(table.line(index), table.column(index)));
      } else if (isOpen && !isWantedHere) {
        const range = ranges[ranges.length - 1];
        range.endLine = table.line(index);
        range.endColumn = table.column(index);
      }
      isOpen = isWantedHere;
    }
    return ranges;
  }

  /** Whether the mappings start at the beginning of the code. */
  mapsOrigin(): boolean {
    const table = this.#process();
    return table.length > 0 && (table.line(0) === 0 || table.column(0) === 0);
  }

  // ---- From the sources to the compiled code

  /** Indices of `mappings()`, sorted by position in the source. */
  reversedMappings(sourceURL: string): number[] {
    return getWithDefault(this.#reverseMappings, sourceURL, () => {
      const table = this.#process();
      // Several sections may refer to the same source.
      const sources = this.#sourceInfos.flatMap((info, index) => (info.sourceURL === sourceURL ? index : []));
      return table
        .indicesOfSources(sources)
        .sort(
          (a, b) => table.sourceLine(a) - table.sourceLine(b) || table.sourceColumn(a) - table.sourceColumn(b) || a - b,
        );
    });
  }

  /** The lines of the source for which there is compiled code. */
  mappedLines(sourceURL: string): Set<number> {
    const table = this.#process();
    return new Set(this.reversedMappings(sourceURL).map(index => table.sourceLine(index)));
  }

  #compareToSource(line: number, column: number): (needle: null, index: number) => number {
    const table = this.#process();
    return (_, index) => line - table.sourceLine(index) || column - table.sourceColumn(index);
  }

  /** The first entry on the line at or after the column; otherwise the last entry on the line. */
  sourceLineMapping(sourceURL: string, lineNumber: number, columnNumber: number): MappingEntry | null {
    const table = this.#process();
    const reverseMappings = this.reversedMappings(sourceURL);
    const position = lowerBound(reverseMappings, null, this.#compareToSource(lineNumber, columnNumber));
    const index = [reverseMappings[position], reverseMappings[position - 1]].find(
      candidate => candidate !== undefined && table.sourceLine(candidate) === lineNumber,
    );
    return index === undefined ? null : this.mappingAt(index);
  }

  /** All entries for the last source position at or before the given one, as indices of `mappings()`. */
  findReverseIndices(sourceURL: string, lineNumber: number, columnNumber: number): number[] {
    const table = this.#process();
    const reverseMappings = this.reversedMappings(sourceURL);
    const end = upperBound(reverseMappings, null, this.#compareToSource(lineNumber, columnNumber));
    if (!end) {
      return [];
    }
    const last = reverseMappings[end - 1];
    const compareToLast = this.#compareToSource(table.sourceLine(last), table.sourceColumn(last));
    return reverseMappings.slice(lowerBound(reverseMappings, null, compareToLast), end);
  }

  findReverseEntries(sourceURL: string, lineNumber: number, columnNumber: number): MappingEntry[] {
    return this.findReverseIndices(sourceURL, lineNumber, columnNumber).map(index => this.mappingAt(index)!);
  }

  findReverseRanges(sourceURL: string, lineNumber: number, columnNumber: number): TextRange[] {
    const indices = this.findReverseIndices(sourceURL, lineNumber, columnNumber);
    const ranges = [];
    for (let i = 0; i < indices.length; i++) {
      const first = indices[i];
      while (indices[i + 1] === indices[i] + 1) {
        i++;
      }
      ranges.push(this.#generatedRange(first, indices[i]));
    }
    return ranges;
  }

  /** The compiled code for a range of a source. */
  reverseMapTextRanges(sourceURL: string, {startLine, startColumn, endLine, endColumn}: TextRange): TextRange[] {
    const reverseMappings = this.reversedMappings(sourceURL);
    if (!reverseMappings.length) {
      return [];
    }
    const compareToStart = this.#compareToSource(startLine, startColumn);
    let start = lowerBound(reverseMappings, null, compareToStart);
    if (start && (start === reverseMappings.length || compareToStart(null, reverseMappings[start]) < 0)) {
      // The range begins in the middle of an entry.
      start--;
    }
    const end = lowerBound(reverseMappings, null, this.#compareToSource(endLine, endColumn), start + 1);
    const ranges = reverseMappings.slice(start, end).map(index => this.#generatedRange(index));
    ranges.sort(TextRange.comparator);

    const merged: TextRange[] = [];
    for (const range of ranges) {
      const last = merged.at(-1);
      if (last?.immediatelyPrecedes(range)) {
        last.endLine = range.endLine;
        last.endColumn = range.endColumn;
      } else {
        merged.push(range);
      }
    }
    return merged;
  }

  // ---- Scopes

  #decodeScopes(map: SourceMapPayload, sourceOffset: number, line: number, column: number): void {
    this.#scopesInfo ??= new SourceMapScopesInfo(this, [], []);
    if (map.originalScopes && map.generatedRanges) {
      const {originalScopes, generatedRanges} = decodeScopes(map, {line, column}, sourceOffset);
      this.#scopesInfo.addOriginalScopes(originalScopes);
      this.#scopesInfo.addGeneratedRanges(generatedRanges);
    } else if (map.x_com_bloomberg_sourcesFunctionMappings) {
      this.#scopesInfo.addOriginalScopes(parseBloombergScopes(map));
    } else {
      this.#scopesInfo.addOriginalScopes(map.sources.map(() => null));
    }
  }

  hasScopeInfo(): boolean {
    this.#process();
    return this.#scopesInfo !== null;
  }

  /** The frame itself, or the original frames that the compiler merged into it, starting with the innermost. */
  expandCallFrame(callFrame: CallFrame): CallFrame[] {
    this.#process();
    return this.#scopesInfo?.expandCallFrame(callFrame) ?? [callFrame];
  }

  /** The original scopes at the frame's position. */
  resolveScopeChain(callFrame: CallFrame): SourceMapScopeChainEntry[] | null {
    this.#process();
    return this.#scopesInfo?.resolveMappedScopeChain(callFrame) ?? null;
  }

  findOriginalFunctionName(position: {line: number; column: number}): string | null {
    this.#process();
    return this.#scopesInfo?.findOriginalFunctionName(position) ?? null;
  }

  /** Adds information about a source's functions from elsewhere. What the map itself says about them is kept. */
  augmentWithScopes(scriptURL: string, ranges: NamedFunctionRange[]): void {
    this.#process();
    if (this.#json && this.#json.version > 3) {
      throw new Error('Only support augmenting source maps up to version 3.');
    }
    const sourceIndex = this.#sourceInfos.findIndex(({sourceURL}) => sourceURL === scriptURL);
    if (sourceIndex === -1) {
      throw new Error(`Could not find sourceURL ${scriptURL} in sourceMap`);
    }
    this.#scopesInfo ??= new SourceMapScopesInfo(this, [], []);
    if (!this.#scopesInfo.hasOriginalScopes(sourceIndex)) {
      this.#scopesInfo.addOriginalScopesAtIndex(sourceIndex, buildOriginalScopes(ranges));
    }
  }
}

function eachSection(payload: SourceMapPayload, callback: SectionCallback): void {
  if (!payload.sections) {
    callback(payload, 0, 0, 0);
    return;
  }
  let sourceOffset = 0;
  for (const {map, offset} of payload.sections) {
    if (map) {
      callback(map, sourceOffset, offset.line, offset.column);
      sourceOffset += map.sources.length;
    }
  }
}

function parseBloombergScopes(map: SourceMapPayload): Array<OriginalScope | null> {
  const functions = map.x_com_bloomberg_sourcesFunctionMappings ?? [];
  if (functions.length !== map.sources.length) {
    throw new Error(`x_com_bloomberg_sourcesFunctionMappings must have ${map.sources.length} scope trees`);
  }
  return functions.map(encoded => (encoded ? buildOriginalScopes(decodePastaRanges(encoded, map.names ?? [])) : null));
}
