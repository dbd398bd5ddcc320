/*
 * Checks the arithmetic of ranges and the conversions of Text between positions, offsets and
 * lines. Ranges are written as four numbers, which `range` and `fields` convert from and to a
 * TextRange, so that the tables of cases stay readable. The cases concentrate on borders: touching
 * ranges, exclusive and inclusive ends, and line breaks.
 */
import {describe, expect, it} from 'vitest';
import {Text} from './Text.ts';
import {SourceRange, TextRange} from './TextRange.ts';

type Fields = [number, number, number, number];
const range = (fields: Fields) => new TextRange(...fields);
const fields = ({startLine, startColumn, endLine, endColumn}: TextRange): Fields => [
  startLine,
  startColumn,
  endLine,
  endColumn,
];

describe('TextRange', () => {
  it.each([
    ['ab', [2, 5, 2, 7]],
    ['x\nyz', [2, 5, 3, 2]],
    ['x\n', [2, 5, 3, 0]],
  ])('spans %j after an edit', (text, expected) => {
    // The old end (9, 9) has no influence. Text without a line break adds to the start column, 5 +
    // 2 = 7, while after a line break the end column is just the length of the last line.
    expect(fields(TextRange.fromEdit(range([2, 5, 9, 9]), text))).toEqual(expected);
  });

  it.each([
    ['on the line of the edit', [0, 7, 0, 9], [2, 5, 2, 7]],
    ['right after the edit', [0, 5, 1, 2], [2, 3, 3, 2]],
    ['on a later line', [1, 4, 1, 8], [3, 4, 3, 8]],
    ['inside the edit', [0, 4, 0, 9], [0, 4, 0, 9]],
  ] as Array<[string, Fields, Fields]>)('follows its text when it lies %s', (_name, before, after) => {
    // The edit replaces 5 characters with text that ends at (2, 3), so lines shift by 2 and
    // columns by 3 - 5 = -2. Columns shift only on the line where the edit ends: (0, 7) becomes
    // (2, 5), but (1, 4) becomes (3, 4).
    expect(fields(range(before).rebaseAfterTextEdit(range([0, 0, 0, 5]), range([0, 0, 2, 3])))).toEqual(after);
  });

  it.each([
    [
      [1, 2, 3, 4],
      [2, 0, 9, 9],
      [2, 0, 3, 4],
    ],
    [
      [1, 2, 3, 4],
      [0, 0, 1, 5],
      [1, 2, 1, 5],
    ],
    [
      [1, 2, 3, 4],
      [3, 4, 5, 0],
      [0, 0, 0, 0],
    ],
    [
      [1, 2, 1, 4],
      [1, 6, 1, 8],
      [0, 0, 0, 0],
    ],
  ] as Fields[][])('%j has in common with %j', (a, b, common) => {
    expect(fields(range(a).intersection(range(b)))).toEqual(common);
    // The result must not depend on which of the two ranges starts first.
    expect(fields(range(b).intersection(range(a)))).toEqual(common);
  });

  it('distinguishes positions inside and outside', () => {
    const {containsLocation, compareToPosition} = TextRange.prototype;
    const at = (r: Fields, line: number, column: number) => [
      containsLocation.call(range(r), line, column),
      compareToPosition.call(range(r), line, column),
    ];
    expect(at([1, 4, 3, 2], 1, 3)).toEqual([false, -1]);
    expect(at([1, 4, 3, 2], 1, 4)).toEqual([true, 0]);
    expect(at([1, 4, 3, 2], 2, 99)).toEqual([true, 0]);
    // At the end of the range the two methods differ: the position is no longer contained, but it
    // doesn't count as after the range either.
    expect(at([1, 4, 3, 2], 3, 2)).toEqual([false, 0]);
    expect(at([1, 4, 3, 2], 3, 3)).toEqual([false, 1]);
    // An empty range contains nothing, not even its own position.
    expect(at([1, 4, 1, 4], 1, 4)).toEqual([false, 0]);
    expect(TextRange.createUnboundedFromLocation(3, 4).containsLocation(1000, 0)).toBe(true);
  });

  it('converts to relative coordinates and back', () => {
    for (const r of [
      [3, 7, 3, 9],
      [3, 7, 5, 1],
      [4, 1, 6, 2],
    ] as Fields[]) {
      expect(fields(range(r).relativeTo(3, 5).relativeFrom(3, 5))).toEqual(r);
    }
    expect(fields(range([3, 7, 4, 6]).relativeTo(3, 5))).toEqual([0, 2, 1, 6]);
  });

  it('puts its start first and prints compactly', () => {
    expect(range([5, 1, 2, 0]).normalize().toString()).toBe(
      '{"startLine":2,"startColumn":0,"endLine":5,"endColumn":1}',
    );
  });
});

describe('Text', () => {
  it('finds lines and positions across both kinds of line ends', () => {
    const text = new Text('a\r\nb\n');
    expect([0, 1, 2].map(line => text.lineAt(line))).toEqual(['a', 'b', '']);
    const positions = [0, 1, 2, 3, 4, 5].map(offset => Object.values(text.positionFromOffset(offset)));
    expect(positions).toEqual([
      [0, 0],
      [0, 1],
      [0, 2],
      [1, 0],
      [1, 1],
      [2, 0],
    ]);
    expect(text.offsetFromPosition(1, 0)).toBe(3);
    expect([new Text('').lineCount(), new Text('').lineAt(0)]).toEqual([1, '']);
  });

  it('converts, extracts and replaces ranges', () => {
    const text = new Text('one\ntwo\nthree');
    const middle = range([0, 2, 2, 1]);
    expect(text.toSourceRange(middle)).toEqual(new SourceRange(2, 7));
    expect(fields(text.toTextRange(new SourceRange(2, 7)))).toEqual([0, 2, 2, 1]);
    expect(text.extract(middle)).toBe('e\ntwo\nt');
    expect(text.replaceRange(middle, '-')).toBe('on-hree');
  });
});
