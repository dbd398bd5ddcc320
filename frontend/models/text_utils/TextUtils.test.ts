/*
 * Checks the text helpers by their results: splitting by patterns, parsing filters, cutting JSON
 * objects out of a stream, judging the layout of a text, and searching. Most tests are tables with
 * an input and the expected result in each row. Several rows hold input that is incomplete or no
 * valid pattern, which must give a result and not an exception.
 */
import {describe, expect, it} from 'vitest';
import {BalancedJSONTokenizer} from './BalancedJSONTokenizer.ts';
import {FilterParser} from './FilterParser.ts';
import {Text} from './Text.ts';
import {detectIndentation, isMinified, performSearchInContent, Utils} from './TextUtils.ts';

it('splits a text by patterns in their order', () => {
  const parts = Utils.splitStringByRegexes('a1b22c', [/\d+/, /b/]);
  // The index tells which pattern matched, with -1 for the text between matches. Positions count
  // from the start of the whole text, so '22' is at 3.
  expect(parts.map(part => [part.value, part.regexIndex, part.position])).toEqual([
    ['a', -1, 0],
    ['1', 0, 1],
    ['b', 1, 2],
    ['22', 0, 3],
    ['c', -1, 5],
  ]);
});

describe('FilterParser', () => {
  // The parser knows only the key `status`, so `domain:x` stays plain text. '/(/' isn't a valid
  // regular expression and becomes text too. Only the first hyphen negates, and a hyphen on its
  // own is text.
  it.each([
    [
      'status:404 -domain:x /fo+/ -bar',
      [
        {key: 'status', text: '404', negative: false},
        {text: 'domain:x', negative: true},
        {regex: /fo+/im, negative: false},
        {text: 'bar', negative: true},
      ],
    ],
    [
      '/(/ -/a b/',
      [
        {text: '/(/', negative: false},
        {regex: /a b/im, negative: true},
      ],
    ],
    ['/\\d/', [{text: '/\\d/', negative: false}]],
    [
      '- --x',
      [
        {text: '-', negative: false},
        {text: '-x', negative: true},
      ],
    ],
    ['  ', []],
  ])('reads %j', (query, filters) => expect(new FilterParser(['status']).parse(query)).toEqual(filters));
});

describe('BalancedJSONTokenizer', () => {
  it.each([
    ['a brace in a string that is split', ['{"a":"}', '"}'], false, ['{"a":"}"}'], ''],
    ['escaped quotes and backslashes', ['{"a\\"}":"\\\\"}'], false, ['{"a\\"}":"\\\\"}'], ''],
    ['one object for each piece', ['{"a":1},{"b":2}', ',{'], false, ['{"a":1}', ',{"b":2}'], ',{'],
    ['many objects', ['{},{"":{}},{'], true, ['{},{"":{}}'], ',{'],
  ])('reports %s', (_name, chunks, findMultiple, expected, remainder) => {
    const reported: string[] = [];
    const tokenizer = new BalancedJSONTokenizer(json => reported.push(json), findMultiple);
    // `every` stops at the first chunk for which `write` returns false, so this also proves that
    // all chunks were written.
    expect(chunks.every(chunk => tokenizer.write(chunk))).toBe(true);
    // With `findMultiple`, neighbouring objects are reported as one string. Without it each is
    // reported alone, and the second one keeps the comma before it. An object that is still open
    // stays in the remainder.
    expect([reported, tokenizer.remainder()]).toEqual([expected, remainder]);
  });

  it('ends at a bracket that nothing opened, after what was balanced', () => {
    const reported: string[] = [];
    const tokenizer = new BalancedJSONTokenizer(json => reported.push(json), true);
    expect(tokenizer.write('{}]')).toBe(false);
    expect(reported).toEqual(['{}']);
    expect(new BalancedJSONTokenizer(() => {}).write('}')).toBe(false);
  });
});

// The limit lies between 80 and 81 characters, and in the last case the line break makes the
// difference.
it.each([
  ['', false],
  ['a'.repeat(80), false],
  ['a'.repeat(81), true],
  [`${'a'.repeat(80)}\n`, true],
])('calls a text minified by its lines (%#)', (text, expected) => expect(isMinified(text)).toBe(expected));

// Indentations of 4, 8 and 4 spaces give a unit of 4. The result is null if no line is indented.
it.each([
  [['a', '    b', '        c', '    d'], '    '],
  [['\ta', '\ta', '\ta', 'a', '  b', 'c'], '\t'],
  [['\ta', '\ta', 'a', '    b', 'c'], '    '],
  [['a', '', 'b'], null],
])('detects the indentation of %j', (lines, expected) => expect(detectIndentation(lines)).toBe(expected));

it.each([
  [
    'a',
    false,
    false,
    [
      [0, 0, 1],
      [1, 1, 1],
    ],
  ],
  ['a', true, false, [[1, 1, 1]]],
  [
    '^.',
    false,
    true,
    [
      [0, 0, 1],
      [1, 0, 1],
    ],
  ],
  ['.', false, false, []],
  ['(', false, true, []],
])('searches for %j', (query, caseSensitive, isRegex, expected) => {
  // 'a' also finds the 'A' unless case matters. '^' matches at the start of each line, '.' is a
  // plain character unless it is a pattern, and the invalid pattern '(' finds nothing.
  const matches = performSearchInContent(new Text('A\r\nba'), query, caseSensitive, isRegex);
  expect(matches.map(match => [match.lineNumber, match.columnNumber, match.matchLength])).toEqual(expected);
});

it('finds every match in an endless line', () => {
  // The line has 400,000 characters, so a limit on the matches in one line would show here.
  expect(performSearchInContent(new Text('ab'.repeat(200_000)), 'a', true, false)).toHaveLength(200_000);
});
