/*
 * Checks the records that parseCSS() makes of style sheets: their positions, order, ancestors and
 * division into pieces. The helper parse() collects the pieces as they come, and most tests
 * flatten them.
 */
import {expect, it} from 'vitest';
import type {CSSRule} from '#models/formatter/FormatterActions.ts';
import {parseCSS} from './CSSRuleParser.ts';

function parse(text: string): CSSRule[][] {
  const chunks: CSSRule[][] = [];
  const isLast: boolean[] = [];
  parseCSS(text, ({chunk, isLastChunk}) => {
    chunks.push(chunk);
    isLast.push(isLastChunk);
  });
  // The first piece marked as last must also be the final one, so none before it may carry the
  // mark.
  expect(isLast.indexOf(true)).toBe(isLast.length - 1);
  return chunks;
}

const range = (startLine: number, startColumn: number, endLine: number, endColumn: number) => ({
  startLine,
  startColumn,
  endLine,
  endColumn,
});

it('tells where a rule and its declarations stand, also those in comments', () => {
  // Lines and columns count from 0. The style range runs from just after "{" in column 2 to the
  // "}" in column 16, and a declaration's range includes its semicolon.
  expect(parse('a,\nb { color: red; }')).toEqual([
    [
      {
        selectorText: 'a,\nb',
        lineNumber: 0,
        columnNumber: 0,
        styleRange: range(1, 3, 1, 16),
        properties: [
          {
            name: 'color',
            value: ' red',
            range: range(1, 4, 1, 15),
            nameRange: range(1, 4, 1, 9),
            valueRange: range(1, 10, 1, 14),
          },
        ],
        ancestors: [],
      },
    ],
  ]);
  // The range of a disabled declaration covers the whole comment, while its name and value keep
  // their own places in it. The comment "none" holds no declaration and leaves no trace.
  const [[rule]] = parse('.a{\n /*b: c;*/\n /* none */ -webkit-d:e}');
  expect(rule).toMatchObject({
    properties: [
      {
        name: 'b',
        value: ' c',
        disabled: true,
        range: range(1, 1, 1, 10),
        nameRange: range(1, 3, 1, 4),
        valueRange: range(1, 5, 1, 7),
      },
      {name: '-webkit-d', value: 'e', range: range(2, 12, 2, 23)},
    ],
  });
});

it.each([
  ['', []],
  ['@import "a"; @media (b) { #c{d:e} } .f{}', ['@import "a"', '@media (b)', '#c', '.f']],
  ['*{a:b} c{d:e', ['*', 'c']],
])('finds the rules of %j', (text, names) => {
  const rules = parse(text).flat();
  expect(rules.map(rule => ('atRule' in rule ? rule.atRule : rule.selectorText))).toEqual(names);
});

it('tells in which selectors and conditions a declaration stands', () => {
  const sheet = `@layer a { .b { c: d; e:hover { f: g } @media (h: i) { j: k } --l:hover { m: n }; o: p } }
    @font-face { q: r } .s { /* t: u; */ }`;
  const declarations = parse(sheet)
    .flat()
    .flatMap(rule =>
      'properties' in rule
        ? rule.properties.map(({name}) => [...rule.ancestors, rule.selectorText, name].filter(Boolean).join(' > '))
        : [],
    );
  // Inner rules end first and so come before ".b". "--l:hover { m: n }" is a custom property with
  // a block as its value, so "m" isn't listed.
  expect(declarations).toEqual([
    '@layer a > .b > e:hover > f',
    '@layer a > .b > @media (h: i) > j',
    '@layer a > .b > c',
    '@layer a > .b > --l',
    '@layer a > .b > o',
    '@font-face > q',
    '.s > t',
  ]);
});

it('hands over a long sheet in pieces', () => {
  // About 349,000 characters, which at 100,000 a piece makes four. With one rule per line, the
  // line numbers reveal any rule lost or repeated between pieces.
  const chunks = parse(Array.from({length: 20_000}, (_, index) => `.a${index} { b: c; }`).join('\n'));
  expect(chunks.length).toBeGreaterThan(2);
  expect(chunks.flat().map(({lineNumber}) => lineNumber)).toEqual(Array.from({length: 20_000}, (_, index) => index));
});
