/*
 * Runs declarations through the tokenizer and the matchers and compares the pieces found with
 * literal texts; further tests cover the style formatter and the property table. The matcher tests
 * share `matchesOf`, which turns a declaration string into the matches of a single matcher plus a
 * function that reads ranges of nodes. Their variables come from a small fixed table, so no style
 * sheet is involved. The inheritance test needs a real engine: it writes inline styles on live
 * elements and reads computed styles back.
 */
import {expect, test} from 'vitest';
import {CSSMetadata, cssMetadata} from './CSSMetadata.ts';
import {
  type Matcher,
  matchDeclaration,
  parseFontFamily,
  parseFontVariationSettings,
  type SyntaxNode,
  TreeSearch,
  tokenizeDeclaration,
} from './CSSPropertyParser.ts';
import * as M from './CSSPropertyParserMatchers.ts';
import {formatStyle} from './formatStyle.ts';

/**
 * Each of the longer values brings something that a matcher must see through the variable: `--mix`
 * a color with its percentage, `--flex` half of a two-word `display`, and `--row` line names
 * together with a string.
 */
const variables: Record<string, string> = {'--a': '1px', '--mix': 'red 0%', '--flex': 'flex', '--row': '[x] "a"'};
/**
 * A name outside the table takes its fallback; without one the result is null, which marks the
 * variable as unresolved. The cases with `--none` and `--b` depend on that.
 */
const variableMatcher = new M.BaseVariableMatcher(match => variables[match.name] ?? match.fallbackValue());

function matchesOf(matcher: Matcher, declaration: string) {
  const [name, value] = declaration.split(/: (.*)/s);
  const matching = matchDeclaration(name, value, [variableMatcher, matcher])!;
  const matches = TreeSearch.findAll(matching.ast, () => true).map(node => matching.getMatch(node));
  const textOf = (nodes: SyntaxNode[]) => matching.ast.textRange(nodes[0], nodes.at(-1));
  // Matches are stored by text span, so nested nodes that cover the same text return one match,
  // which the set keeps once. Comparing constructors exactly drops plain text matches and nodes
  // without a match.
  return {matches: [...new Set(matches)].filter(match => match?.constructor === matcher.matchType), textOf};
}

// Expected texts are as written and in tree order. In the first row only the last `var()`
// survives: the others have three arguments, an empty fallback or a name without dashes. In the
// second `color-mix` row `--mix` becomes `red 0%`, so both shares are zero, and the other call
// lacks `in`.
test.each<[Matcher, string, string[]]>([
  [variableMatcher, 'top: var(--x, a, b) var(--x,) var(x) var(--x, red)', ['var(--x, red)']],
  [new M.ColorMatcher(), 'border: 1px red #fff oklch(1 0 0) currentcolor Red', ['red', '#fff', 'oklch(1 0 0)']],
  [new M.ColorMatcher(() => 'blue'), 'color: CurrentColor', ['CurrentColor']],
  [new M.ColorMatcher(), 'width: red', []],
  [new M.ColorMixMatcher(), 'color: color-mix(in srgb, red 40%, blue)', ['color-mix(in srgb, red 40%, blue)']],
  [new M.ColorMixMatcher(), 'color: color-mix(in srgb, var(--mix), blue 0%) color-mix(srgb, red, blue)', []],
  [new M.URLMatcher(), 'mask: url( a.png ), url("b"), url()', ['url( a.png )', 'url("b")']],
  [new M.LengthMatcher(), 'margin: 10px 2em 1Q 3dvmin 4%', ['2em', '1Q', '3dvmin']],
  [new M.AngleMatcher(), 'rotate: 1 0 .5turn', ['.5turn']],
  [new M.BezierMatcher(), 'transition: a ease-in, b linear(0, 1), c steps(2)', ['ease-in', 'linear(0, 1)']],
  [new M.MathFunctionMatcher(), 'top: min(var(--a), 2px) calc(var(--none)) max()', ['min(var(--a), 2px)']],
  [new M.FlexGridMatcher(), 'display: inline var(--flex) !important', ['display: inline var(--flex) !important']],
  [new M.FlexGridMatcher(), 'display: inline-block', []],
  [new M.LinkableNameMatcher(), 'animation: linear 1s linear, fade 1s both', ['linear', 'fade']],
  [new M.LinkableNameMatcher(), 'position-try: most-width --a', ['--a']],
  [
    new M.AnchorFunctionMatcher(),
    'inset: anchor(top) anchor() anchor(--a top) anchor-size()',
    ['anchor(top)', '--a', 'anchor-size()'],
  ],
  [new M.PositionTryMatcher(), 'position-try: inherit', []],
  [new M.ShadowMatcher(), 'box-shadow: 0 0 red, 1px 1px', ['0 0 red, 1px 1px']],
  [new M.FontMatcher(), 'font-family: "A b", serif', ['"A b", serif']],
  [new M.FontMatcher(), 'font-size: calc(1px)', []],
  [new M.CSSWideKeywordMatcher(null!, null!), 'top: /* a */ inherit', ['inherit']],
  [new M.CSSWideKeywordMatcher(null!, null!), 'top: inherit !important', []],
])('finds its pieces, case %#', (matcher, declaration, texts) => {
  expect(matchesOf(matcher, declaration).matches.map(match => match?.text)).toEqual(texts);
});

// In the last case `--row` stands for `[x] "a"`. Its line names open a row because `[w]` has
// closed the one before, and `[z]` opens another because `[y]` already ends the second row.
test.each([
  ['grid-template-areas: "a b" "c d"', ['"a b"', '"c d"']],
  ['grid-template: [x] "a" 1fr [y] "b" 2fr / auto', ['[x] "a" 1fr [y]', '"b" 2fr / auto']],
  ['grid: "z" [w] var(--row) 1fr [y] [z] "b"', ['"z" [w]', 'var(--row) 1fr [y]', '[z] "b"']],
])('cuts %s into rows', (declaration, rows) => {
  const {matches, textOf} = matchesOf(new M.GridTemplateMatcher(), declaration);
  expect((matches[0] as M.GridTemplateMatch).lines.map(textOf)).toEqual(rows);
});

test('the keyword for the order of position fallbacks is not one of them', () => {
  const {matches, textOf} = matchesOf(new M.PositionTryMatcher(), 'position-try: most-width --a, --b');
  const {preamble, fallbacks} = matches[0] as M.PositionTryMatch;
  expect([preamble, ...fallbacks].map(textOf)).toEqual(['most-width', '--a', '--b']);
});

test('computed text substitutes the outermost pieces and keeps tokens apart', () => {
  const matching = matchDeclaration('top', 'var(--a)var(--b) calc(var(--c, var(--a)))', [variableMatcher])!;
  // `--b` has neither a value nor a fallback, so its call stays as written. `--c` takes its
  // fallback. A space is added where `1px` would otherwise touch the next piece.
  expect(matching.getComputedPropertyValueText()).toBe('1px var(--b) calc(1px)');
  const [a, b] = TreeSearch.findAll(matching.ast, node => node.name === 'CallExpression');
  expect([a, b].map(node => matching.hasUnresolvedVars(node))).toEqual([false, true]);
  expect(matching.getComputedTextRange(a, b, new Map([[matching.getMatch(b)!, '2px']]))).toBe('1px 2px');
});

test('a declaration has one name and a value; further nodes are trailing nodes', () => {
  expect(['a b', '', 'a:b', '}'].map(name => tokenizeDeclaration(name, 'red'))).toEqual([null, null, null, null]);
  // The tokenizer appends `;}` itself and removes those last two nodes, so just what the value
  // added after `red` remains.
  const {ast} = matchDeclaration('color', 'red; top: 0', [])!;
  expect(ast.trailingNodes.map(node => ast.text(node))).toEqual([';', 'top: 0']);
  expect(parseFontFamily('"A, b", Some Font , serif !important')).toEqual(['A, b', 'Some Font', 'serif']);
  expect(parseFontVariationSettings('"wght" 400, "slnt" -2.5')).toEqual([
    {tag: 'wght', value: 400},
    {tag: 'slnt', value: -2.5},
  ]);
});

// Semicolons inside strings, `url()`, `if()` and braces don't end a declaration, and empty
// declarations disappear. Rows of a grid template get their own lines with double indentation.
// Without any indentation the result stays on one line.
test.each([
  [';a: b;;color: red', '  ', '', '\n  a: b;\n  color: red\n'],
  ['top: 0; /* left: 1px; */ /* note */', '    ', '  ', '\n    top: 0;\n    /* left: 1px; */ /* note */\n  '],
  ['top: 0;;left: 0;', '', '', 'top: 0;left: 0;'],
  ['grid: "a" 1fr "b";', '  ', '', '\n  grid:\n    "a" 1fr\n    "b";\n'],
  [
    'top: if(media(print): 0; else: 1px);--x: {a:b;c:d};',
    '  ',
    '',
    '\n  top: if(media(print): 0; else: 1px);\n  --x: {a:b;c:d};\n',
  ],
  [
    'background: url(data:a;b);content: ";";--e:;',
    '  ',
    '',
    '\n  background: url(data:a;b);\n  content: ";";\n  --e: ;\n',
  ],
  [
    '\n  top: 0;\n  & p:hover { margin-inline: 0; left: 0 }\n;right: 0;;\n  @media (width > 1px) { top: 1px }\n',
    '  ',
    '',
    '\n  top: 0;\n  & p:hover { margin-inline: 0; left: 0 }\n  right: 0;\n  @media (width > 1px) { top: 1px }\n',
  ],
])('formats %j', (text, indentation, endIndentation, expected) => {
  expect(formatStyle(text, indentation, endIndentation)).toBe(expected);
});

test('the property table agrees with the engine on what the common properties inherit', () => {
  const metadata = cssMetadata();
  const parent = document.body.appendChild(document.createElement('div'));
  const child = parent.appendChild(document.createElement('div'));
  const wrong: string[] = [];
  for (const name of metadata.allProperties().filter(common => metadata.propertyUsageWeight(common))) {
    // The parent is cleared first, or the value left from the previous property could influence
    // the initial value read here.
    parent.style.cssText = '';
    const initial = getComputedStyle(child).getPropertyValue(name);
    for (const value of metadata.specificPropertyValues(name)) {
      parent.style.cssText = `${name}: ${value}`;
      const [ofParent, ofChild] = [parent, child].map(element => getComputedStyle(element).getPropertyValue(name));
      // A value is conclusive only if the engine reports it back unchanged and it differs from the
      // initial value, which a child that inherits nothing would show as well.
      if (ofParent === value && value !== initial) {
        if ((ofChild === value) !== metadata.isPropertyInherited(name)) {
          wrong.push(`${name} is ${ofChild === value ? '' : 'not '}inherited`);
        }
        // One conclusive value settles a property; a property without any is passed over silently.
        break;
      }
    }
  }
  parent.remove();
  expect(wrong).toEqual([]);
});

test('names and values for completion', () => {
  const metadata = cssMetadata();
  expect(
    ['--Main', '-WEBKIT-Transform', '-webkit-foo', 'word-wrap'].map(name => metadata.canonicalPropertyName(name)),
  ).toEqual(['--Main', 'transform', '-webkit-foo', 'overflow-wrap']);
  expect(
    ['unset', '-webkit-a', 'b', 'inherit', '-moz-x', 'Z'].sort(CSSMetadata.sortPrefixesAndCSSWideKeywordsToEnd),
  ).toEqual(['-moz-x', 'Z', 'b', '-webkit-a', 'inherit', 'unset']);
  expect(metadata.getPropertyValues('COLOR')).toEqual(expect.arrayContaining(['currentColor', 'teal', 'unset']));
  expect(metadata.getPropertyValues('position').slice(0, 5)).toEqual([
    'absolute',
    'fixed',
    'relative',
    'static',
    'sticky',
  ]);
  expect(metadata.getPropertyValues('box-shadow')).toContain('inset');
  // The columns select `1.5`, which begins at offset 7, right after `scaleX(`.
  expect(metadata.getValuePreset('transform', 'scaleX')).toEqual({text: 'scaleX(1.5)', startColumn: 7, endColumn: 10});
  expect(metadata.nameValuePresets(false)).toContain('display: flex');
  expect([false, true].map(svg => metadata.nameValuePresets(svg).includes('fill-rule: evenodd'))).toEqual([
    false,
    true,
  ]);
  expect(metadata.getShorthands('margin-top')).toEqual(['margin']);
  expect(new CSSMetadata([{name: 'no-such'}, {name: 'top'}]).allProperties()).toEqual(['top']);
});
