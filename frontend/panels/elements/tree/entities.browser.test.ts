/*
 * Checks the entity and quote helpers against the browser's own HTML parser: most cases write
 * markup, parse it and compare the outcome with the value that went in. The remaining ones look at
 * the text itself, for readability and for the offsets of the entities.
 */
import {expect, test} from 'vitest';
import {
  convertUnicodeCharsToHTMLEntities,
  escapeAttributeValue,
  markupWithEntities,
  repairTypedQuotes,
} from './entities.ts';

const parse = (markup: string) => new DOMParser().parseFromString(`<body>${markup}`, 'text/html').body;

// The parser decodes "&copy" at the end of a value and "&not" before "_", so these need escaping,
// but in "?a=1&copy=2" the "=" keeps it from decoding.
test.each(['&lt;', '&copy', '&#60', '&amp;amp;', 'say "hi"', '&not_this', '?a=1&copy=2'])(
  'the attribute value %s parses back to itself',
  value => {
    expect(parse(`<p a="${escapeAttributeValue(value, false)}">`).firstElementChild?.getAttribute('a')).toBe(value);
  },
);

// In the third case the value is 5" wide, which is written as title="5&quot; wide". The fourth
// only lacks its closing quote.
test.each([
  ['style="font-family: "Fira Sans", serif"', {style: 'font-family: "Fira Sans", serif'}],
  ['onclick="say("a b")"', {onclick: 'say("a b")'}],
  ['title="5" wide"', {title: '5" wide'}],
  ['hidden class="a b', {hidden: '', class: 'a b'}],
  ['title="a" hidden data-b=\'"c"\' d=e', {title: 'a', hidden: '', 'data-b': '"c"', d: 'e'}],
])('typed as %s, quotes belong to the value unless they delimit attributes', (text, attributes) => {
  const element = parse(`<p ${repairTypedQuotes(text)}>`).firstElementChild!;
  expect(Object.fromEntries([...element.attributes].map(({name, value}) => [name, value]))).toEqual(attributes);
});

test('a query stays readable', () => {
  expect(escapeAttributeValue('?a=1&b=2 & more', false)).toBe('?a=1&b=2 & more');
});

test('invisible characters become entities only where parsing gives them back', () => {
  const markup = '<p>a\u00A0b</p><script>"\u00A0"</script><style media="all">/*\u200B*/</style><!--\u00AD-->\u200D';
  const shown = markupWithEntities(markup);
  expect(shown.match(/&\w+;/g)).toEqual(['&nbsp;', '&zwj;']);
  expect(parse(shown).isEqualNode(parse(markup))).toBe(true);
});

// The text becomes "a&nbsp;b&#xFEFF;". The second character was at index 3, and the first entity
// added 5, so its range starts at 8.
test('the ranges cover the entities', () => {
  const {text, entityRanges} = convertUnicodeCharsToHTMLEntities('a\u00A0b\uFEFF');
  expect(entityRanges.map(({offset, length}) => text.slice(offset, offset + length))).toEqual(['&nbsp;', '&#xFEFF;']);
});
