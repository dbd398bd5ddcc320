/*
 * Checks lookups in both directions, from compiled positions to sources and from sources back to
 * compiled ranges, as well as the handling of broken input. Maps come from `create`, which
 * completes a partial payload, or from `mapOf`, which writes the mapping text for absolute
 * positions. `short` and `edges` reduce results to plain numbers that fit into tables. A map is
 * decoded at its first lookup, so whatever influences decoding has to be set before that.
 */
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {experiments} from '#core/root/Runtime.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {createSettings} from '#testing/settings.ts';
import {vlq} from '#testing/vlq.ts';
import {type MappingEntry, SourceMap} from './SourceMap.ts';
import type {SourceMapPayload} from './SourceMapPayload.ts';

const COMPILED = 'http://shop.example/out/app.js';
const MAP = 'http://shop.example/maps/app.js.map';
const A = 'http://shop.example/maps/a.ts';
const B = 'http://shop.example/maps/b.ts';
/**
 * The end line and end column that the tests expect of a range without an end.
 */
const END = 2 ** 31 - 1;

beforeEach(() => {
  createSettings();
});

// Some tests silence `console.error`; without this, the later ones would run with it silenced as
// well.
afterEach(() => vi.restoreAllMocks());

/**
 * The payload is spread last, so a test can replace any default. If it has `sections`, the default
 * sources beside them are not read.
 */
const create = (payload: Partial<SourceMapPayload>, mapURL = MAP) =>
  new SourceMap(COMPILED, mapURL, {version: 3, sources: ['a.ts', 'b.ts'], names: [], mappings: '', ...payload});

/**
 * Each segment has a generated line and column, a source index, and a source line and column. The mappings contain the
 * differences between segments.
 */
function mapOf(...segments: number[][]): SourceMap {
  // The segments `[0, 4, 0, 0, 0]` and `[0, 8, 0, 2, 0]` are written as the differences 4, 0, 0, 0
  // and 4, 0, 2, 0. Segments must be given in ascending order of lines, because a line can't be
  // reopened.
  let text = '';
  let line = 0;
  let last = [0, 0, 0, 0];
  for (const [generatedLine, ...fields] of segments) {
    if (generatedLine > line) {
      text += ';'.repeat(generatedLine - line);
      // Only the generated column starts again on a new line. The source numbers continue from the
      // previous line.
      last[0] = 0;
      line = generatedLine;
    } else if (text) {
      text += ',';
    }
    text += vlq(...fields.map((field, i) => field - last[i]));
    // A segment without a source has only a column, so the other totals stay as they were for the
    // next segment that has one.
    last = last.map((field, i) => fields[i] ?? field);
  }
  return create({mappings: text});
}

/**
 * The last four characters are enough to tell `a.ts` from `b.ts`. Entries without a source give
 * undefined for the last three values.
 */
const short = ({lineNumber, columnNumber, sourceURL, sourceLineNumber, sourceColumnNumber}: MappingEntry) => [
  lineNumber,
  columnNumber,
  sourceURL?.slice(-4),
  sourceLineNumber,
  sourceColumnNumber,
];
const edges = (ranges: TextRange[]) => ranges.map(range => Object.values(range.serializeToObject()));

describe('mappings', () => {
  // In `A,CCAA`, the first segment has just a column and so no source. The second adds 1 to both
  // the column and the source index, which leads to `b.ts` at 0:1.
  test.each([
    [
      'AAAA;AACA',
      [
        [0, 0, 'a.ts', 0, 0],
        [1, 0, 'a.ts', 1, 0],
      ],
    ],
    [
      'A,CCAA',
      [
        [0, 0, undefined, undefined, undefined],
        [0, 1, 'b.ts', 0, 0],
      ],
    ],
    ['', []],
    [';;', []],
  ])('%j', (mappings, entries) => {
    expect(create({mappings}).mappings().map(short)).toEqual(entries);
  });

  // In order: nothing after the comma, two fields where only one, four or five are allowed, a
  // character that isn't a Base64 digit, and a digit that announces another one at the end of the
  // text. Sources are read in the constructor, so they survive the failure.
  test.each(['AAAA,', 'AA', 'AAAA,!', 'AAAAg'])('of %j are void; the sources stay', mappings => {
    const log = vi.spyOn(console, 'error').mockReturnValue();
    const map = create({mappings, sourcesContent: ['let a;']});
    expect([map.mappings(), map.findEntry(0, 0), map.embeddedContentByURL(A)]).toEqual([[], null, 'let a;']);
    expect(log).toHaveBeenCalledExactlyOnceWith('Failed to parse source map', expect.any(Error));
  });

  test('have names, and are decoded once, after which the payload is released', () => {
    const map = create({mappings: 'AAAAA,CAAAC', names: ['pay', 'total']});
    expect(map.json()).not.toBeNull();
    expect(map.mappings().map(({name}) => name)).toEqual(['pay', 'total']);
    expect(map.json()).toBeNull();
    // The flag is static and applies to all maps, so it is reset below for the tests that follow.
    SourceMap.retainRawSourceMaps = true;
    const kept = create({});
    kept.mappings();
    expect(kept.json()).not.toBeNull();
    SourceMap.retainRawSourceMaps = false;
  });
});

describe('sources', () => {
  // Only the scheme matters here: a data URL can't serve as a base, so sources are resolved
  // against the compiled file in `/out/`.
  const DATA = 'data:application/json;base64,e30=';
  test.each([
    [MAP, undefined, 'a.ts', A],
    [MAP, 'src', 'a.ts', 'http://shop.example/maps/src/a.ts'],
    [MAP, 'src/', 'a.ts', 'http://shop.example/maps/src/a.ts'],
    [MAP, '/src', '/a.ts', 'http://shop.example/src/a.ts'],
    [MAP, 'src', 'webpack:///a.ts', 'webpack:///a.ts'],
    [DATA, undefined, 'a.ts', 'http://shop.example/out/a.ts'],
  ])('of %s with root %s: %s is %s', (mapURL, sourceRoot, source, url) => {
    expect(create({sources: [source], sourceRoot}, mapURL).sourceURLs()).toEqual([url]);
  });

  test('of a module that webpack evaluates are files if it names their paths', () => {
    // The first source begins with a slash and becomes a file URL, with its space escaped. The
    // second has a scheme of its own and stays as it is.
    const payload = {version: 3, sources: ['/shop/a b.ts', 'webpack://shop/b.ts'], names: [], mappings: ''};
    const map = new SourceMap('webpack-internal:///(rsc)/./a b.ts', DATA, payload);
    expect(map.sourceURLs()).toEqual(['file:///shop/a%20b.ts', 'webpack://shop/b.ts']);
  });

  test('have ignore hints and contents, which must be equal for maps to be compatible', () => {
    // With both lists present, `ignoreList` wins, so only source 1 is marked. The older field
    // counts only when it stands alone.
    const map = create({ignoreList: [1], x_dureza_ignoreList: [0]});
    const older = create({x_dureza_ignoreList: [0], sourcesContent: [null, 'let b;']});
    expect([A, B, 'other'].map(url => map.hasIgnoreListHint(url))).toEqual([false, true, false]);
    expect([A, B, 'other'].map(url => older.hasIgnoreListHint(url))).toEqual([true, false, false]);
    // Each source differs in one respect: `a.ts` in the hint, `b.ts` in the content. Either is
    // enough to make the maps incompatible.
    expect([A, B].map(url => create({}).compatibleForURL(url, older))).toEqual([false, false]);
    expect(create({}).compatibleForURL(B, create({x_dureza_ignoreList: [0]}))).toBe(true);
  });
});

test('sections are combined, except those that only refer to another map', () => {
  const warn = vi.spyOn(Console.instance(), 'warn');
  const part = (source: string) => ({version: 3, sources: [source], mappings: 'AAAA;AACA'});
  // The section without a map adds no sources, so `b.ts` gets index 1. The column offset 7 applies
  // only to the first line of its section: the mappings land at 5:7 and 6:0.
  const map = create({
    sections: [
      {offset: {line: 0, column: 0}, map: part('a.ts')},
      {offset: {line: 4, column: 0}, url: 'http://shop.example/more.map'},
      {offset: {line: 5, column: 7}, map: part('b.ts')},
    ],
  });
  expect(map.mappings().map(short)).toEqual([
    [0, 0, 'a.ts', 0, 0],
    [1, 0, 'a.ts', 1, 0],
    [5, 7, 'b.ts', 0, 0],
    [6, 0, 'b.ts', 1, 0],
  ]);
  expect(warn).toHaveBeenCalledWith(`SourceMap "${MAP}" contains unsupported "URL" field in one of its sections.`);
});

describe('a place in the compiled code', () => {
  // Two entries share 0:8, and the one at 2:0 has no source. The map is built while tests are
  // being collected, but its mappings are decoded only when a test looks something up.
  const map = mapOf([0, 4, 0, 0, 0], [0, 8, 0, 2, 0], [0, 8, 1, 5, 5], [2, 0], [2, 6, 0, 1, 0]);

  test.each([
    [0, 3, null],
    [0, 4, [0, 4, 'a.ts', 0, 0]],
    [0, 7, [0, 4, 'a.ts', 0, 0]],
    [0, 8, [0, 8, 'b.ts', 5, 5]],
    [1, 0, [0, 8, 'b.ts', 5, 5]],
    [2, 3, [2, 0, undefined, undefined, undefined]],
    [9, 9, [2, 6, 'a.ts', 1, 0]],
  ])('%i:%i belongs to the last entry before it', (line, column, entry) => {
    const found = map.findEntry(line, column);
    expect(found && short(found)).toEqual(entry);
  });

  // The compiled range ends at the next entry of any kind, the source range at the next mapped
  // position of the same source. For 0:9 that is 2:0 in the compiled code, while nothing in `b.ts`
  // follows 5:5, so the source range is open.
  test.each([
    [0, 0, null],
    [2, 0, null],
    [0, 5, {range: [0, 4, 0, 8], sourceRange: [0, 0, 1, 0], sourceURL: A}],
    [0, 9, {range: [0, 8, 2, 0], sourceRange: [5, 5, END, END], sourceURL: B}],
    [3, 0, {range: [2, 6, END, END], sourceRange: [1, 0, 2, 0], sourceURL: A}],
  ])('%i:%i reaches as far as its entry', (line, column, expected) => {
    const found = map.findEntryRanges(line, column);
    const [range, sourceRange] = edges(found ? [found.range, found.sourceRange] : []);
    expect(found && {range, sourceRange, sourceURL: found.sourceURL}).toEqual(expected);
  });

  test('ranges of wanted sources end where others begin', () => {
    expect(edges(map.findRanges(url => url === A))).toEqual([
      [0, 4, 0, 8],
      [2, 6, END, END],
    ]);
    // With `isStartMatching`, the code before the first entry counts as wanted, which adds the
    // range from 0:0 to 0:4.
    expect(edges(map.findRanges(url => url === B, {isStartMatching: true}))).toEqual([
      [0, 0, 0, 4],
      [0, 8, 2, 0],
    ]);
    expect([map.mapsOrigin(), mapOf([1, 1, 0, 0, 0]).mapsOrigin(), create({}).mapsOrigin()]).toEqual([
      true,
      false,
      false,
    ]);
  });
});

describe('a place in a source', () => {
  // The compiled code contains source line 1 twice: at 0:10 with two consecutive entries, and at 3:0.
  const map = mapOf(
    [0, 0, 0, 0, 0],
    [0, 10, 0, 1, 4],
    [0, 12, 0, 1, 4],
    [0, 20, 0, 2, 0],
    [3, 0, 0, 1, 4],
    [4, 0, 0, 1, 9],
  );

  test('finds all entries of the last position before it', () => {
    // The last mapped position at or before 1:8 is 1:4, and three entries lead to it.
    expect(map.findReverseIndices(A, 1, 8)).toEqual([1, 2, 4]);
    expect(map.findReverseEntries(A, 1, 8).map(({lineNumber, columnNumber}) => [lineNumber, columnNumber])).toEqual([
      [0, 10],
      [0, 12],
      [3, 0],
    ]);
    // Entries 1 and 2 are neighbours and give one range up to 0:20. Entry 4 stands apart and gives
    // its own.
    expect(edges(map.findReverseRanges(A, 1, 4))).toEqual([
      [0, 10, 0, 20],
      [3, 0, 4, 0],
    ]);
    expect(edges(map.findReverseRanges(A, 1, 9))).toEqual([[4, 0, END, END]]);
    expect(map.findReverseIndices(B, 0, 0)).toEqual([]);
    // The only mapped position, 3:0, lies after the one asked for, so there is nothing to fall
    // back on.
    expect(mapOf([0, 0, 0, 3, 0]).findReverseIndices(A, 2, 9)).toEqual([]);
  });

  test.each([
    [1, 0, 4],
    [1, 5, 9],
    [1, 10, 9],
    [5, 0, undefined],
  ])('%i:%i maps within its line', (line, column, sourceColumn) => {
    expect(map.sourceLineMapping(A, line, column)?.sourceColumnNumber).toBe(sourceColumn);
  });

  // The end is exclusive, so the entry for 1:9 is left out of the first row. In the second, 0:3
  // lies inside the entry that begins at 0:0, which is therefore included. In the third, all six
  // ranges touch and merge into one.
  test.each([
    [
      [1, 4, 1, 9],
      [
        [0, 10, 0, 20],
        [3, 0, 4, 0],
      ],
    ],
    [[0, 3, 0, 9], [[0, 0, 0, 10]]],
    [[0, 0, 3, 0], [[0, 0, END, END]]],
  ])('%j stands in the compiled code at %j', ([a, b, c, d], ranges) => {
    expect(edges(map.reverseMapTextRanges(A, new TextRange(a, b, c, d)))).toEqual(ranges);
  });
});

describe('with scopes', () => {
  // The experiment is read during decoding, so it has to be on before the first lookup, not just
  // before the expectations.
  beforeEach(() => experiments.enableForTest('use-source-map-scopes'));
  afterEach(() => experiments.disableForTest('use-source-map-scopes'));

  const names = ['function', 'outer', 'inner'];
  // A function from line 0 to line 9. On line 4 it calls a function of b.ts, which was inlined at 0:10.
  const scope = (name: number) => [vlq(0, 0, 7, name, 0), vlq(9, 0)].join();
  const generatedRanges = [vlq(0, 5, 0, 0), vlq(10, 3, 1, 0, 0, 4, 2), vlq(10), vlq(10)].join();
  const part = {version: 3, sources: ['a.ts', 'b.ts'], names, mappings: 'AAAA', originalScopes: [scope(1), scope(2)]};

  test('an inlined function leads to where it is called, also in a later section', () => {
    // The first section lists the same file twice, which still counts as two sources, so `a.ts`
    // gets index 2. That section has no scopes, but its sources need empty places to keep the
    // indices aligned.
    const map = create({
      sections: [
        {offset: {line: 0, column: 0}, map: {version: 3, sources: ['first.ts', 'first.ts'], mappings: 'AAAA'}},
        {offset: {line: 7, column: 0}, map: {...part, generatedRanges}},
      ],
    });
    expect(map.findEntry(7, 12, 1)).toEqual({
      lineNumber: 7,
      columnNumber: 12,
      sourceIndex: 2,
      sourceURL: A,
      sourceLineNumber: 4,
      sourceColumnNumber: 2,
    });
    const log = vi.spyOn(console, 'error').mockReturnValue();
    // Only one function is inlined at this place, so there is no second call site. The lookup logs
    // this and returns null instead of throwing.
    expect(map.findEntry(7, 12, 2)).toBeNull();
    expect(log.mock.lastCall).toEqual(['Malformed source map. Expected to have a callsite info for index', 2]);
    // Column 12 is inside the inlined code that begins at column 10; column 2 is before it and
    // belongs to the surrounding function.
    expect(map.findOriginalFunctionName({line: 7, column: 12})).toBe('inner');
    expect(map.findOriginalFunctionName({line: 7, column: 2})).toBe('outer');
  });

  test('functions can be named by position, in the map or by others', () => {
    const named = create({
      names: ['pay'],
      sources: ['a.ts', 'b.ts'],
      mappings: 'AAAA;AAIA',
      x_com_bloomberg_sourcesFunctionMappings: [vlq(0, 4, 0, 2, 5), ''],
    });
    expect([0, 1].map(line => named.findOriginalFunctionName({line, column: 0}))).toEqual([null, 'pay']);

    const log = vi.spyOn(console, 'error').mockReturnValue();
    // One scope tree for two sources makes decoding throw. The error is caught and logged, and the
    // map then has no mappings at all.
    expect(create({mappings: 'AAAA', x_com_bloomberg_sourcesFunctionMappings: ['']}).mappings()).toEqual([]);
    expect(String(log.mock.lastCall?.[1])).toContain('must have 2 scope trees');
  });
});

test('functions that somebody else knows are added once', () => {
  const map = create({mappings: 'AAAA'});
  expect([map.hasScopeInfo(), map.findOriginalFunctionName({line: 0, column: 0})]).toEqual([false, null]);
  const range = (name: string) => [{start: {line: 0, column: 0}, end: {line: 5, column: 0}, name}];
  map.augmentWithScopes(A, range('pay'));
  // The source already has scopes from the call before, so these are ignored and the first name
  // remains.
  map.augmentWithScopes(A, range('other'));
  expect(map.findOriginalFunctionName({line: 0, column: 0})).toBe('pay');
  expect(() => map.augmentWithScopes('c.ts', [])).toThrow('Could not find sourceURL c.ts in sourceMap');
});
