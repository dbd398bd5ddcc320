/*
 * Checks the structured header parser and serializer with texts that are written back, texts that
 * are refused, and brand lists going both ways.
 */
import {expect, test} from 'vitest';
import {parseItem, parseList, StructuredValueKind, serializeList} from './StructuredHeaders.ts';
import {parseBrandsList, serializeBrandsList} from './UserAgentMetadata.ts';

test.each([
  ['  ', ''],
  ['a ,\t"b\\"\\\\", -12', 'a, "b\\"\\\\", -12'],
  ['( a  ?0 );q, ()', '(a ?0);q, ()'],
  ['*t:/;x=1; y;x=2', '*t:/;y;x=2'],
  ['999999999999999', '999999999999999'],
])('%j is written back as %j', (text, written) => {
  // A failed parse makes the left side false, which does not match the expected object, so the
  // test fails instead of passing silently.
  const list = parseList(text);
  expect(list.kind === StructuredValueKind.List && serializeList(list)).toMatchObject({value: written});
});

// Mostly near misses of accepted texts: 16 digits where 15 are allowed, or 13 before a decimal
// point where 12 are.
test.each([
  'a,',
  '\ta',
  '(a\tb)',
  '(a',
  '("a""b")',
  '1234567890123456',
  '1234567890123.1',
  '1.2345',
  '1.',
  '-',
  '"\\n"',
  '"é"',
  '"a',
  '?2',
  'a;B',
  ':a-:',
])('%j is no list', text => {
  expect(parseList(text)).toEqual({kind: StructuredValueKind.Failure});
});

test('decimals and byte sequences are read', () => {
  expect([' -1.25 ', ':YQ==:'].map(parseItem)).toMatchObject([{value: {value: -1.25}}, {value: {value: 'YQ=='}}]);
});

test('brands are the same after writing and parsing, and a list of other values differs from a syntax error', () => {
  const brands = [
    {brand: 'A "B"', version: '1'},
    {brand: '', version: '2.0'},
  ];
  // The last two parse as lists but are no brands: one version is an integer, the other has an
  // extra parameter.
  const texts = [serializeBrandsList(brands), '"A', '"A";v=1', '"A";v="1";w'];
  expect(texts.map(text => parseBrandsList(text, 'syntax', 'structure'))).toEqual([
    brands,
    'syntax',
    'structure',
    'structure',
  ]);
  expect(serializeBrandsList([{brand: 'é', version: ''}])).toBe('');
});
