/*
 * Checks text helpers and layout hints from tables of inputs and expected results, without opening
 * a pane. The cases cover escaping, the completion of half-typed declarations, the validators'
 * hints and the direction of icons.
 */
import {expect, test} from 'vitest';
import {findIcon} from '#panels/elements/components/CSSPropertyIconResolver.ts';
import {cssRuleValidatorsMap} from './CSSRuleValidator.ts';
import {completeDeclaration, getCssDeclarationAsJavascriptProperty, unescapeCssString} from './cssText.ts';
import '#testing/locale.ts';

test.each([
  ['-webkit-box-shadow', 'none', `WebkitBoxShadow: 'none'`],
  ['--my-text', `'\\201C'\n"b"`, `'--my-text': '\\'\\\\201C\\'\\n"b"'`],
])('%s is copied as JavaScript', (name, value, expected) => {
  // Custom properties keep their name as a quoted key; others turn "-w" into "W". Backslashes,
  // quotes and line breaks of the value are escaped.
  expect(getCssDeclarationAsJavascriptProperty({name, value})).toBe(expected);
});

test.each([
  ['a\\26 b', 'a&b'],
  ['\\0', '\uFFFD'],
  ['\\\\26', '\\26'],
  ['a\\" b', 'a" b'],
])('%s is unescaped', (text, expected) => {
  expect(unescapeCssString(text)).toBe(expected);
});

// In "width: calc((1px + 2px" two parentheses are open, so "))" and a semicolon are added. A quote
// within an open comment opens nothing, and blank input stays empty instead of becoming a lone
// semicolon.
test.each([
  ['content: ":("', 'content: ":(";'],
  ['width: calc((1px + 2px', 'width: calc((1px + 2px));'],
  ['background: url(//a/*.png', 'background: url(//a/*.png);'],
  ['--x: {a: [") \\"', '--x: {a: [") \\""]};'],
  ['top: 0 /* "why', 'top: 0 /* "why*/;'],
  ['\u00A0content:\u00A0"a\u00A0b"\t;', 'content: "a\u00A0b" ;'],
  [' ', ''],
])('%j is completed', (typed, expected) => {
  expect(completeDeclaration(typed)).toBe(expected);
});

test.each<[string, Record<string, string>, string, string | undefined]>([
  ['flex-grow', {}, 'block', 'display: block'],
  ['align-content', {display: 'flex', 'flex-wrap': 'nowrap'}, 'block', 'flex-wrap: nowrap'],
  ['justify-content', {display: 'block'}, 'grid', 'justify-self'],
  ['gap', {display: 'block', 'column-count': '2'}, 'block', undefined],
  ['grid-column-end', {display: 'block'}, 'grid', undefined],
  ['grid-column-end', {display: 'grid'}, 'block', 'parent'],
  ['z-index', {position: 'static'}, 'inline-flex', undefined],
  ['width', {display: 'inline'}, 'block', 'display: inline'],
  ['gap', {display: '<b>'}, 'block', '&#60;b&#62;'],
])('the hint for %s with %o in a %s', (property, styles, parent, expected) => {
  const subject = {
    property,
    styles: new Map(Object.entries(styles)),
    parentStyles: new Map([['display', parent]]),
    nodeName: 'span',
  };
  const hint = cssRuleValidatorsMap.get(property)!.getHint(subject);
  // An undefined expectation means that the validator must give no hint. Otherwise the fragment
  // may stand in the message or in the proposed fix.
  expect(hint ? hint.getMessage() + hint.getPossibleFixMessage() : undefined).toEqual(
    expected && expect.stringContaining(expected),
  );
});

// The triples hold rotate, scaleX and scaleY; a scale of -1 mirrors the icon. Reversing the row
// mirrors it for "flex-start" but not for "start".
test.each([
  ['justify-content: flex-start', {'flex-direction': 'row'}, [0, 1, 1]],
  ['justify-content: flex-start', {'flex-direction': 'row-reverse'}, [0, -1, 1]],
  ['justify-content: start', {'flex-direction': 'row-reverse'}, [0, 1, 1]],
  ['align-items: flex-end', {'flex-direction': 'column'}, [90, 1, -1]],
  ['flex-direction: row', {'writing-mode': 'vertical-rl', direction: 'rtl'}, [90, -1, 1]],
])('the icon of %s follows %o', (text, styles, expected) => {
  const icon = findIcon(text, new Map(Object.entries({display: 'flex', ...styles})), null);
  expect([icon?.rotate, icon?.scaleX, icon?.scaleY]).toEqual(expected);
});
