/*
 * Checks the text helpers, mostly with tables of inputs and exact results, picked so that each row
 * hits a different branch. Where it can, a case compares with an independent source instead of
 * fixed text: the platform's own encoder for byte counts, evaluation for literals, and the
 * encoding of the joined text for joined Base64. The cases share no state.
 */
import {describe, expect, it} from 'vitest';
import * as StringUtilities from './StringUtilities.ts';

const {
  base64ToSize,
  concatBase64,
  countWtf8Bytes,
  createSearchRegex,
  filterRegex,
  findUnclosedCssQuote,
  formatAsJSLiteral,
  hashCode,
  isExtendedKebabCase,
  naturalOrderComparator,
  sprintf,
  stringifyWithPrecision,
  toBase64,
  toKebabCase,
  trimEndWithMaxLength,
  trimMiddle,
  trimURL,
} = StringUtilities;

// In "XHRBreakpoints" the split falls before the last capital of the run, because a small letter
// follows it. "://" becomes one hyphen, and hyphens at the ends are dropped.
it.each([
  ['backgroundFetch', 'background-fetch'],
  ['XHRBreakpoints', 'xhr-breakpoints'],
  ['showUAShadowDOM', 'show-ua-shadow-dom'],
  ['Background  fetch (all)', 'background-fetch-all'],
  ['Inspector.drawerSplitViewState', 'inspector.drawer-split-view-state'],
  ['network-log.preserve-log', 'network-log.preserve-log'],
  ['data-grid-3-column-weights', 'data-grid-3-column-weights'],
  ['panel_selectedTab', 'panel-selected-tab'],
  ['https://a.b/c/', 'https-a.b-c'],
  ['“元素”面板', '元素-面板'],
])('writes %j in kebab-case', (text, expected) => {
  expect(toKebabCase(text)).toBe(expected);
  // Names already in kebab-case must survive a second pass, so each expected value also serves as
  // an input.
  expect(toKebabCase(expected)).toBe(expected);
});

it.each([
  ['main.toggle-dock', true],
  ['sources.js-breakpoints', true],
  ['heap-profiler', true],
  ['mainToggle', false],
  ['main..dock', false],
  ['main-', false],
  ['', false],
])('checks the id %j', (id, expected) => expect(isExtendedKebabCase(id)).toBe(expected));

describe('trimming', () => {
  it('never exceeds the length or splits a character', () => {
    const text = 'ab😀cd😀ef😀gh';
    // At length 7 the cuts at 3 and 11 both fall inside an emoji. They move outwards to 2 and 12,
    // which gives "ab…gh", shorter than allowed but whole.
    for (let length = 0; length <= text.length + 1; ++length) {
      for (const trimmed of [trimMiddle(text, length), trimEndWithMaxLength(text, length)]) {
        expect(trimmed.length).toBeLessThanOrEqual(length);
        expect(trimmed.isWellFormed()).toBe(true);
      }
    }
    expect(trimMiddle(text, text.length)).toBe(text);
    expect([trimMiddle('abcdef', 5), trimEndWithMaxLength('abcdef', 5)]).toEqual(['ab…ef', 'abcd…']);
  });

  it.each([
    ['https://Host.com/a', 'host.com', '/a'],
    ['https://host.com', 'host.com', '/'],
    ['https://host.com.cn/a', 'host.com', 'host.com.cn/a'],
    ['http://host.com/a', '', 'host.com/a'],
    ['ws://host.com/a', 'host.com', 'ws://host.com/a'],
  ])('shortens %s seen from "%s"', (url, host, expected) => expect(trimURL(url, host)).toBe(expected));
});

describe('searching', () => {
  // "(" doesn't compile and is searched for literally. For "a|b" the word boundaries must enclose
  // both alternatives; otherwise the letters inside "ab" would match too.
  it.each([
    ['a.b', false, false, false, 'A.B a-b', ['A.B']],
    ['a.b', true, true, false, 'A.B a-b', ['a-b']],
    ['(', false, true, false, 'f()', ['(']],
    ['a|b', false, true, true, 'a ab b', ['a', 'b']],
    ['-/^$', false, false, false, 'x-/^$', ['-/^$']],
  ])('finds %j', (query, caseSensitive, isRegex, wholeWord, text, found) => {
    expect(text.match(createSearchRegex(query, caseSensitive, isRegex, wholeWord))).toEqual(found);
  });

  it('filters by characters in their order', () => {
    expect(['ResourceType', 'receipt', 'TypeResource'].filter(key => filterRegex('rety').test(key))).toEqual([
      'ResourceType',
    ]);
    expect(filterRegex('[^]\\-').test('a[b^c]d\\e-f')).toBe(true);
  });
});

it('orders numbers in texts by their value', () => {
  // The two 20-digit numbers would be equal after conversion to a number; only a comparison by
  // digit tells them apart.
  const sorted = ['a', 'a1b', 'a01c', 'a2', 'a10', 'a10b', 'a99999999999999999998', 'a99999999999999999999', 'b1'];
  // Sorting is stable, so starting from the reverse order exposes a pair that wrongly compares as
  // equal.
  expect([...sorted].reverse().sort(naturalOrderComparator)).toEqual(sorted);
  // Both numbers are 1, so the code units decide. A tie would fail here as well, since `toBe`
  // distinguishes 0 from -0.
  expect(naturalOrderComparator('a01', 'a1')).toBe(-naturalOrderComparator('a1', 'a01'));
});

it('fills templates', () => {
  // "%%" uses up no value, and the last "%s" stays because none is left.
  expect(sprintf('%s of %d (%s%%) %s', 'a', 3.7, 50)).toBe('a of 3 (50%) %s');
  expect(['1.23456', '12', '', 'auto'].map(StringUtilities.toFixedIfFloating)).toEqual(['1.235', '12', '', 'auto']);
  expect([0.1 + 0.2, -0.001, 5].map(value => stringifyWithPrecision(value))).toEqual(['0.3', '0', '5']);
});

it.each([
  ["it's", '"it\'s"'],
  [`'"`, '`\'"`'],
  [`'"\${a}`, `'\\'"\${a}'`],
  ['a\n\0\u2028\\', "'a\\n\\x00\\u2028\\\\'"],
  ['\uD800😀', "'\\ud800😀'"],
])('writes %j as a literal that reads back', (text, literal) => {
  expect(formatAsJSLiteral(text)).toBe(literal);
  // Evaluating the literal proves that the escapes restore the text, even the unpaired surrogate.
  expect(new Function(`return ${literal}`)()).toBe(text);
});

it('measures bytes', () => {
  // The last text has its surrogates in the wrong order, so they form no pair and count 3 bytes
  // each, as does the replacement character that the encoder writes for each.
  for (const text of ['', 'aé汉😀', '\uD800a', '\uDC00\uD800']) {
    expect(countWtf8Bytes(text)).toBe(new TextEncoder().encode(text).length);
    expect(base64ToSize(toBase64(text))).toBe(countWtf8Bytes(text));
  }
});

it('joins Base64 texts whether padded or not', () => {
  for (const parts of [
    ['abc', 'de'],
    ['a', 'b', 'c', 'd'],
    ['', 'ab', '', 'cde'],
    ['a'.repeat(7), 'b'.repeat(8)],
    [],
  ]) {
    expect(concatBase64(parts.map(toBase64))).toBe(toBase64(parts.join('')));
  }
  // "YQ" has no full group, so its byte is carried over and encoded together with that of "Yg".
  expect(concatBase64(['YQ', 'Yg'])).toBe('YWI=');
});

it('hashes never change, because stored files are found by them', () => {
  // An empty text gives the starting value. Both results exceed 2^31, so they would be negative
  // without the final unsigned shift.
  expect([hashCode(''), hashCode('a')]).toEqual([2166136261, 3826002220]);
});

it.each([
  ['url("a', '"'],
  ['"a\\"', '"'],
  [`"it's"`, ''],
  ["'", "'"],
])('closes the quote of %j', (text, quote) => expect(findUnclosedCssQuote(text)).toBe(quote));

it('shows control characters and keeps line breaks', () => {
  expect(StringUtilities.replaceControlCharacters('\0\t\r\n\x1B\x7F\x85')).toBe('␀\t\r\n␛␡\uFFFD');
});
