/*
 * Translates between places in compiled code and places in its sources. The constructor reads only
 * the list of sources; the first question that needs mappings decodes them, sorts them by compiled
 * position and builds an index by source position for each source. Both directions then use binary
 * search over these two orders. Scope data is decoded in the same pass if its experiment is on, or
 * can be added later from outside. Methods that need decoded data therefore call `mappings()`
 * before they touch the shared fields.
 */
import {Console} from '#core/common/Console.ts';
import {ParsedURL} from '#core/common/ParsedURL.ts';
import {lowerBound, upperBound} from '#core/platform/ArrayUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {experiments} from '#core/root/Runtime.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {CallFrame} from './CallFrame.ts';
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
import {VLQReader} from './VLQReader.ts';

/** One place of the compiled code; with a source, also where that place comes from. All numbers count from 0. */
export interface MappingEntry {
  lineNumber: number;
  columnNumber: number;
  /**
   * Counts through the sources of all sections, not just those of the entry's own section.
   */
  sourceIndex?: number;
  /**
   * Undefined if the index points to no source; such an entry is treated as one without a source.
   */
  sourceURL?: UrlString;
  sourceLineNumber?: number;
  sourceColumnNumber?: number;
  name?: string;
}

/** An entry that has a source. */
type SourceEntry = Required<Omit<MappingEntry, 'name'>> & MappingEntry;

/**
 * What is known of one source. `reverseMappings` stays empty until the mappings are decoded.
 */
interface SourceInfo {
  sourceURL: UrlString;
  content: string | null;
  ignoreListHint: boolean;
  /** Indices of the mappings, by their source positions. */
  reverseMappings: number[];
}

export interface EntryRanges {
  /** In the compiled code. */
  range: TextRange;
  /**
   * Reaches up to the next greater position that is mapped in the same source.
   */
  sourceRange: TextRange;
  sourceURL: UrlString;
}

/** Calls back for each map, with how many sources came before it and where its code begins. */
type SectionCallback = (map: SourceMapPayload, sourceOffset: number, lineOffset: number, columnOffset: number) => void;

/** Ties the places of compiled code to those of its sources. Nothing is decoded before it is needed. */
export class SourceMap {
  /** Whether maps keep what they were made from. */
  static retainRawSourceMaps = false;

  /**
   * Needed until the mappings are decoded, then dropped to free memory unless raw maps are
   * retained.
   */
  #json: SourceMapPayload | null;
  readonly #compiledURL: UrlString;
  readonly #sourceMappingURL: UrlString;
  readonly #baseURL: UrlString;
  #mappings: MappingEntry[] | null = null;
  /**
   * One item for each listed source, duplicates included, so that the indices in the mappings fit.
   */
  readonly #sourceInfos: SourceInfo[] = [];
  /**
   * If several sources share a URL, the first one stands for all and collects their mappings.
   */
  readonly #sourceInfoByURL = new Map<string, SourceInfo>();
  /**
   * Null as long as the scopes experiment was off during decoding and nobody has added scopes.
   */
  #scopesInfo: SourceMapScopesInfo | null = null;

  constructor(compiledURL: string, sourceMappingURL: string, payload: SourceMapPayload) {
    this.#json = payload;
    this.#compiledURL = compiledURL as UrlString;
    this.#sourceMappingURL = sourceMappingURL as UrlString;
    // Relative source paths cannot be resolved against a data: URL, so the compiled file's address
    // serves instead.
    this.#baseURL = ParsedURL.schemeIs(sourceMappingURL, 'data:') ? this.#compiledURL : this.#sourceMappingURL;
    // This only warns. Sections without a `map` are passed over later, and the others still count.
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

  /**
   * Null both for an unknown source and for one whose content the map does not carry.
   */
  embeddedContentByURL(sourceURL: string): string | null {
    return this.#sourceInfoByURL.get(sourceURL)?.content ?? null;
  }

  hasIgnoreListHint(sourceURL: string): boolean {
    return this.#sourceInfoByURL.get(sourceURL)?.ignoreListHint ?? false;
  }

  /** Whether both maps say the same of the source. */
  compatibleForURL(sourceURL: string, other: SourceMap): boolean {
    return (
      this.embeddedContentByURL(sourceURL) === other.embeddedContentByURL(sourceURL) &&
      this.hasIgnoreListHint(sourceURL) === other.hasIgnoreListHint(sourceURL)
    );
  }

  #parseSources(map: SourceMapPayload): void {
    const root = map.sourceRoot ?? '';
    // The second field is used only if `ignoreList` is missing; an empty list counts as given.
    const ignored = new Set(map.ignoreList ?? map.x_dureza_ignoreList);
    for (const [index, source] of map.sources.entries()) {
      let href = source;
      if (ParsedURL.isRelativeURL(href)) {
        // Root 'src' and source 'a.js' give 'src/a.js'. No slash is added if the root is empty or
        // if either side already has one.
        const needsSlash = root && !root.endsWith('/') && href && !href.startsWith('/');
        href = root + (needsSlash ? '/' : '') + href;
      }
      // If the address cannot be completed, the path itself serves as the URL, so the source keeps
      // its index.
      const sourceInfo: SourceInfo = {
        sourceURL: ParsedURL.completeURL(this.#baseURL, href) ?? (href as UrlString),
        content: map.sourcesContent?.[index] ?? null,
        ignoreListHint: ignored.has(index),
        reverseMappings: [],
      };
      this.#sourceInfos.push(sourceInfo);
      // Content and ignore hint of a later duplicate are therefore not reachable by URL.
      if (!this.#sourceInfoByURL.has(sourceInfo.sourceURL)) {
        this.#sourceInfoByURL.set(sourceInfo.sourceURL, sourceInfo);
      }
    }
  }

  // ---- Decoding

  /** In the order of the compiled code. */
  mappings(): MappingEntry[] {
    // Decoding reads `#json`, so it must come before the field is cleared below. The result is
    // kept, and later calls do not need the payload.
    this.#mappings ??= this.#decode();
    if (!SourceMap.retainRawSourceMaps) {
      this.#json = null;
    }
    return this.#mappings;
  }

  /**
   * Runs once. Any error, in whichever section or in its scopes, leaves the map without mappings
   * instead of reaching the caller.
   */
  #decode(): MappingEntry[] {
    let mappings: MappingEntry[] = [];
    try {
      eachSection(this.#json!, (map, sourceOffset, lineOffset, columnOffset) => {
        this.#decodeMappings(mappings, map, sourceOffset, lineOffset, columnOffset);
        // The experiment must be registered by now. Otherwise isEnabled() throws inside this try,
        // and the map ends up without mappings.
        if (experiments.isEnabled('use-source-map-scopes')) {
          this.#decodeScopes(map, sourceOffset, lineOffset, columnOffset);
        }
      });
    } catch (error) {
      console.error('Failed to parse source map', error);
      mappings = [];
    }
    // The binary searches need this order, while the deltas of a map may also lead backwards.
    // Entries at the same place keep their decoded order.
    mappings.sort((a, b) => a.lineNumber - b.lineNumber || a.columnNumber - b.columnNumber);
    // Must follow the sort, because it stores indices into the sorted array.
    this.#indexSources(mappings);
    return mappings;
  }

  /**
   * Each field is a difference from the previous value of its kind. Segments [0,0,0,0] and
   * [4,0,0,4], then [0,0,1,0] on the next line, give compiled places 0:0, 0:4 and 1:0 with source
   * places 0:0, 0:4 and 1:4. Only the compiled column starts again on a new line; the source
   * position and the name index run on.
   */
  #decodeMappings(
    mappings: MappingEntry[],
    map: SourceMapPayload,
    sourceOffset: number,
    lineOffset: number,
    columnOffset: number,
  ): void {
    const {names = []} = map;
    const reader = new VLQReader(map.mappings);
    let sourceIndex = sourceOffset;
    let lineNumber = lineOffset;
    // The column offset shifts only the first line of a section, since every later line starts
    // again at 0.
    let columnNumber = columnOffset;
    let sourceLineNumber = 0;
    let sourceColumnNumber = 0;
    let nameIndex = 0;
    // Set in advance, because a first segment with a source difference of 0 does not look it up
    // below.
    let sourceURL = this.#sourceInfos[sourceIndex]?.sourceURL;

    while (true) {
      if (reader.peek() === ',') {
        reader.next();
      } else {
        // Several semicolons in a row are lines without mappings; ';;' moves on by two lines.
        while (reader.peek() === ';') {
          lineNumber++;
          columnNumber = 0;
          reader.next();
        }
        if (!reader.hasNext()) {
          return;
        }
      }
      columnNumber += reader.nextVLQ();
      // A segment with one field marks code that comes from no source. It still matters, as it
      // ends the reach of the entry before it.
      if (isAtSeparator(reader)) {
        mappings.push({lineNumber, columnNumber});
        continue;
      }
      const sourceIndexDelta = reader.nextVLQ();
      if (sourceIndexDelta) {
        sourceIndex += sourceIndexDelta;
        sourceURL = this.#sourceInfos[sourceIndex]?.sourceURL;
      }
      sourceLineNumber += reader.nextVLQ();
      sourceColumnNumber += reader.nextVLQ();
      let name: string | undefined;
      // The fifth field is optional. Without it the entry has no name, and the name index stays
      // for the next segment that has one.
      if (!isAtSeparator(reader)) {
        nameIndex += reader.nextVLQ();
        name = names[nameIndex];
      }
      mappings.push({lineNumber, columnNumber, sourceIndex, sourceURL, sourceLineNumber, sourceColumnNumber, name});
    }
  }

  #indexSources(mappings: MappingEntry[]): void {
    for (const [index, {sourceURL}] of mappings.entries()) {
      if (sourceURL !== undefined) {
        // An entry takes its URL from the list of sources, and each URL there was also entered in
        // this map, so the lookup succeeds.
        this.#sourceInfoByURL.get(sourceURL)!.reverseMappings.push(index);
      }
    }
    for (const {reverseMappings} of this.#sourceInfoByURL.values()) {
      reverseMappings.sort((a, b) => {
        const entryA = mappings[a] as SourceEntry;
        const entryB = mappings[b] as SourceEntry;
        // Equal source positions are ordered by compiled position; findReverseRanges() relies on
        // this to find neighbours.
        return compareSources(entryA.sourceLineNumber, entryA.sourceColumnNumber, entryB) || a - b;
      });
    }
  }

  // ---- From the compiled code to the sources

  /** What the place belongs to: the last entry at or before it. */
  findEntry(lineNumber: number, columnNumber: number, inlineFrameIndex = 0): MappingEntry | null {
    // Also decodes the scopes, so it has to run before `#scopesInfo` is tested.
    const mappings = this.mappings();
    if (inlineFrameIndex && this.#scopesInfo) {
      return this.#findCallsite(this.#scopesInfo, lineNumber, columnNumber, inlineFrameIndex);
    }
    return mappings[this.#findEntryIndex(lineNumber, columnNumber)] ?? null;
  }

  /**
   * Finds the first entry behind the place and steps back by one. With entries at 0:0, 0:5 and
   * 1:0, the place 0:7 gives 2 - 1 = 1, the entry at 0:5. A place before the first entry, or an
   * empty map, gives -1, which callers read as no entry.
   */
  #findEntryIndex(lineNumber: number, columnNumber: number): number {
    const compare = (_: null, entry: MappingEntry) =>
      lineNumber - entry.lineNumber || columnNumber - entry.columnNumber;
    return upperBound(this.mappings(), null, compare) - 1;
  }

  /** Where the function that was merged into this place is called. */
  #findCallsite(
    scopesInfo: SourceMapScopesInfo,
    lineNumber: number,
    columnNumber: number,
    inlineFrameIndex: number,
  ): MappingEntry | null {
    const {inlinedFunctions} = scopesInfo.findInlinedFunctions(lineNumber, columnNumber);
    // Index 0 is the frame itself and never gets here, so index 1 reads the first inlined
    // function.
    const callsite = inlinedFunctions[inlineFrameIndex - 1]?.callsite;
    if (!callsite) {
      console.error('Malformed source map. Expected to have a callsite info for index', inlineFrameIndex);
      return null;
    }
    // Made for this answer and not part of `mappings()`. Its compiled position is the place asked
    // for, not the start of an entry.
    return {
      lineNumber,
      columnNumber,
      sourceIndex: callsite.sourceIndex,
      sourceURL: this.#sourceInfos[callsite.sourceIndex]?.sourceURL,
      sourceLineNumber: callsite.line,
      sourceColumnNumber: callsite.column,
    };
  }

  /** How far the entry of that place reaches, on both sides. */
  findEntryRanges(lineNumber: number, columnNumber: number): EntryRanges | null {
    const index = this.#findEntryIndex(lineNumber, columnNumber);
    const entry = this.mappings()[index];
    // Covers both a place before all entries and an entry without a source.
    if (entry?.sourceURL === undefined) {
      return null;
    }
    const {sourceURL, sourceLineNumber, sourceColumnNumber} = entry as SourceEntry;
    const reverseMappings = this.reversedMappings(sourceURL);
    // Skips all entries with the same source position, since one place in a source can produce
    // several pieces of compiled code.
    const behind = upperBound(reverseMappings, null, this.#compareToSource(sourceLineNumber, sourceColumnNumber));
    const next = this.mappings()[reverseMappings[behind]] as SourceEntry | undefined;
    const sourceRange = next
      ? new TextRange(sourceLineNumber, sourceColumnNumber, next.sourceLineNumber, next.sourceColumnNumber)
      : TextRange.createUnboundedFromLocation(sourceLineNumber, sourceColumnNumber);
    return {range: this.#generatedRange(index), sourceRange, sourceURL};
  }

  /** From the first entry up to the one behind the last. */
  #generatedRange(firstIndex: number, lastIndex = firstIndex): TextRange {
    const {lineNumber, columnNumber} = this.mappings()[firstIndex];
    // An entry reaches to the start of the next one, even on another line. With entries at 0:0 and
    // 0:5 the first covers 0:0 to 0:5, and the last has no end.
    const next = this.mappings().at(lastIndex + 1);
    return next
      ? new TextRange(lineNumber, columnNumber, next.lineNumber, next.columnNumber)
      : TextRange.createUnboundedFromLocation(lineNumber, columnNumber);
  }

  /** The compiled code that comes from sources of a kind. */
  findRanges(
    isWanted: (sourceURL: UrlString) => boolean,
    {isStartMatching = false}: {isStartMatching?: boolean} = {},
  ): TextRange[] {
    // Neighbouring wanted entries share one range. For entries at 0:0 from a, 0:5 and 0:9 from b,
    // and 1:0 without a source, asking for b gives the single range 0:5 to 1:0.
    const ranges: TextRange[] = [];
    const [first] = this.mappings();
    if (!first) {
      return ranges;
    }
    let open: TextRange | null = null;
    const openAt = (lineNumber: number, columnNumber: number) => {
      // Enters the list before its end is known; a range that nothing closes stays unbounded.
      open = TextRange.createUnboundedFromLocation(lineNumber, columnNumber);
      ranges.push(open);
    };
    // Code ahead of the first entry belongs to no source. With this option it counts as wanted,
    // and the range goes on if the first entry is wanted too.
    if (isStartMatching && (first.lineNumber || first.columnNumber)) {
      openAt(0, 0);
    }
    for (const {sourceURL, lineNumber, columnNumber} of this.mappings()) {
      if (sourceURL !== undefined && isWanted(sourceURL)) {
        if (!open) {
          openAt(lineNumber, columnNumber);
        }
      } else if (open) {
        // Changes the object that is already in the list.
        Object.assign(open, {endLine: lineNumber, endColumn: columnNumber});
        open = null;
      }
    }
    return ranges;
  }

  /** Whether the code is mapped from its beginning. */
  mapsOrigin(): boolean {
    const [first] = this.mappings();
    return Boolean(first) && (first.lineNumber === 0 || first.columnNumber === 0);
  }

  // ---- From the sources to the compiled code

  /** Indices of `mappings()`, in the order of the source. */
  reversedMappings(sourceURL: string): number[] {
    // Called for its effect: decoding fills the lists read below. The list is handed out uncopied,
    // so callers must not change it.
    this.mappings();
    return this.#sourceInfoByURL.get(sourceURL)?.reverseMappings ?? [];
  }

  /**
   * Makes the comparator for searches in a list of reverse mappings. The position sought sits in
   * the closure, which is why the needle is null. lowerBound() then finds the first entry at or
   * after it, upperBound() the first one behind it.
   */
  #compareToSource(lineNumber: number, columnNumber: number): (needle: null, index: number) => number {
    const mappings = this.mappings();
    return (_, index) => compareSources(lineNumber, columnNumber, mappings[index] as SourceEntry);
  }

  /** The first entry of the line at or after the column, or the line's last one. */
  sourceLineMapping(sourceURL: string, lineNumber: number, columnNumber: number): MappingEntry | null {
    const mappings = this.mappings();
    const reverseMappings = this.reversedMappings(sourceURL);
    const index = lowerBound(reverseMappings, null, this.#compareToSource(lineNumber, columnNumber));
    // If a line has entries at columns 2 and 9, column 5 finds 9 as the first candidate. Column 12
    // finds a later line or nothing there, and falls back to 9 as the second. An index outside the
    // list yields undefined, which the search passes over.
    const candidates = [reverseMappings[index], reverseMappings[index - 1]].map(candidate => mappings[candidate]);
    return candidates.find(entry => entry?.sourceLineNumber === lineNumber) ?? null;
  }

  /** All entries of the last source position at or before the given one, as indices of `mappings()`. */
  findReverseIndices(sourceURL: string, lineNumber: number, columnNumber: number): number[] {
    const mappings = this.mappings();
    const reverseMappings = this.reversedMappings(sourceURL);
    const end = upperBound(reverseMappings, null, this.#compareToSource(lineNumber, columnNumber));
    // Nothing in the source is mapped at or before the position.
    if (!end) {
      return [];
    }
    const {sourceLineNumber, sourceColumnNumber} = mappings[reverseMappings[end - 1]] as SourceEntry;
    // Searches again with the position that was found. For source positions 1:0, 1:4, 1:4 and 2:0,
    // asking for 1:6 gives end 3 and start 1, so both entries at 1:4 are returned.
    const start = lowerBound(reverseMappings, null, this.#compareToSource(sourceLineNumber, sourceColumnNumber));
    return reverseMappings.slice(start, end);
  }

  findReverseEntries(sourceURL: string, lineNumber: number, columnNumber: number): MappingEntry[] {
    const mappings = this.mappings();
    return this.findReverseIndices(sourceURL, lineNumber, columnNumber).map(index => mappings[index]);
  }

  findReverseRanges(sourceURL: string, lineNumber: number, columnNumber: number): TextRange[] {
    const indices = this.findReverseIndices(sourceURL, lineNumber, columnNumber);
    const ranges = [];
    for (let i = 0; i < indices.length; i++) {
      const first = indices[i];
      // Joins entries that follow each other in the compiled code. Indices 3, 4 and 7 give one
      // range over entries 3 and 4 and another for 7. This works because indices of equal source
      // position are in ascending order.
      while (indices[i + 1] === indices[i] + 1) {
        i++;
      }
      ranges.push(this.#generatedRange(first, indices[i]));
    }
    return ranges;
  }

  /** The compiled code of a stretch of a source. */
  reverseMapTextRanges(sourceURL: string, {startLine, startColumn, endLine, endColumn}: TextRange): TextRange[] {
    const reverseMappings = this.reversedMappings(sourceURL);
    if (!reverseMappings.length) {
      return [];
    }
    const compareToStart = this.#compareToSource(startLine, startColumn);
    let start = lowerBound(reverseMappings, null, compareToStart);
    // The search found the first entry at or after the start. If none exists, or if it lies behind
    // the start, the entry before it covers the beginning. The length test comes first so that no
    // missing entry is compared.
    if (start && (start === reverseMappings.length || compareToStart(null, reverseMappings[start]) < 0)) {
      // The range begins within an entry.
      start--;
    }
    // Entries that begin at or after the end are left out. Searching from `start + 1` keeps at
    // least one entry, even for an empty range. With source positions 0:0, 0:4 and 0:8, the range
    // 0:5 to 0:8 gives start 1 and end 2, which is the entry at 0:4 alone.
    const end = lowerBound(reverseMappings, null, this.#compareToSource(endLine, endColumn), start + 1);
    const ranges = reverseMappings.slice(start, end).map(index => this.#generatedRange(index));
    // The slice follows the source, whereas merging needs neighbours in the compiled code side by
    // side.
    ranges.sort(TextRange.comparator);

    const merged: TextRange[] = [];
    for (const range of ranges) {
      const last = merged.at(-1);
      if (last?.immediatelyPrecedes(range)) {
        // Extends the range already in the result. It was made for this call, so nobody else sees
        // the change.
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
    // Created by the first section and shared by the later ones, whether or not the map holds
    // scope data.
    this.#scopesInfo ??= new SourceMapScopesInfo(this, [], []);
    if (map.originalScopes && map.generatedRanges) {
      // The offsets place this section's scopes within the whole map, as they do for its mappings.
      const {originalScopes, generatedRanges} = decodeScopes(map, {line, column}, sourceOffset);
      this.#scopesInfo.addOriginalScopes(originalScopes);
      this.#scopesInfo.addGeneratedRanges(generatedRanges);
    } else if (map.x_com_bloomberg_sourcesFunctionMappings) {
      this.#scopesInfo.addOriginalScopes(parseBloombergScopes(map));
    } else {
      // One null for each source keeps the list of scopes in step with the source indices of later
      // sections.
      this.#scopesInfo.addOriginalScopes(map.sources.map(() => null));
    }
  }

  hasScopeInfo(): boolean {
    // Decoding may create `#scopesInfo`, so it has to come first, here and in the methods below.
    this.mappings();
    return this.#scopesInfo !== null;
  }

  /** The frame, or those of the source that the compiler merged into it, innermost first. */
  expandCallFrame(callFrame: CallFrame): CallFrame[] {
    this.mappings();
    return this.#scopesInfo?.expandCallFrame(callFrame) ?? [callFrame];
  }

  /** The scopes of the source at the frame's place. */
  resolveScopeChain(callFrame: CallFrame): SourceMapScopeChainEntry[] | null {
    this.mappings();
    return this.#scopesInfo?.resolveMappedScopeChain(callFrame) ?? null;
  }

  findOriginalFunctionName(position: {line: number; column: number}): string | null {
    this.mappings();
    return this.#scopesInfo?.findOriginalFunctionName(position) ?? null;
  }

  /** Adds what somebody else knows of a source's functions; what the map itself says of them stays. */
  augmentWithScopes(scriptURL: string, ranges: NamedFunctionRange[]): void {
    // The map's own scopes must be in place first, or the test below could not tell that they
    // exist.
    this.mappings();
    if (this.#json && this.#json.version > 3) {
      throw new Error('Only support augmenting source maps up to version 3.');
    }
    const sourceIndex = this.#sourceInfos.findIndex(({sourceURL}) => sourceURL === scriptURL);
    if (sourceIndex === -1) {
      throw new Error(`Could not find sourceURL ${scriptURL} in sourceMap`);
    }
    // Needed when decoding created none, as with the experiment switched off.
    this.#scopesInfo ??= new SourceMapScopesInfo(this, [], []);
    if (!this.#scopesInfo.hasOriginalScopes(sourceIndex)) {
      this.#scopesInfo.addOriginalScopesAtIndex(sourceIndex, buildOriginalScopes(ranges));
    }
  }
}

/**
 * Treats a map without sections as a single one at offset zero. The constructor and the decoder
 * both walk through here, so they agree on the source offsets: after a section with two sources,
 * the next one starts at 2.
 */
function eachSection(payload: SourceMapPayload, callback: SectionCallback): void {
  if (!payload.sections) {
    callback(payload, 0, 0, 0);
    return;
  }
  let sourceOffset = 0;
  for (const {map, offset} of payload.sections) {
    // A section without a map adds no sources and so does not move the offset.
    if (map) {
      callback(map, sourceOffset, offset.line, offset.column);
      sourceOffset += map.sources.length;
    }
  }
}

function isAtSeparator(reader: VLQReader): boolean {
  const character = reader.peek();
  // The empty string stands for the end of the text.
  return character === '' || character === ',' || character === ';';
}

/**
 * Positive if the position lies behind the entry's source position, negative if before. Columns
 * count only on equal lines: 3:9 against 4:0 gives -1.
 */
function compareSources(lineNumber: number, columnNumber: number, entry: SourceEntry): number {
  return lineNumber - entry.sourceLineNumber || columnNumber - entry.sourceColumnNumber;
}

function parseBloombergScopes(map: SourceMapPayload): Array<OriginalScope | null> {
  const functions = map.x_com_bloomberg_sourcesFunctionMappings ?? [];
  // Trees are matched to sources by index alone, so a different count would attach them to the
  // wrong ones. The error makes the whole decoding fail.
  if (functions.length !== map.sources.length) {
    throw new Error(`x_com_bloomberg_sourcesFunctionMappings must have ${map.sources.length} scope trees`);
  }
  // A source with an empty or missing entry gets null, which keeps its place in the list.
  return functions.map(encoded => (encoded ? buildOriginalScopes(decodePastaRanges(encoded, map.names ?? [])) : null));
}
