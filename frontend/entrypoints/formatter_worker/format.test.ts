// biome-ignore-all lint/suspicious/noTemplateCurlyInString: some of the code holds templates
import {readFileSync} from 'node:fs';
import {createRequire} from 'node:module';
import {parse, tokenizer} from 'acorn';
import {minifySync} from 'vite';
import {expect, it, vi} from 'vitest';
import {FormattedPositionMapping} from '#models/formatter/ScriptFormatter.ts';
import {format} from './format.ts';
import {LANGUAGE} from './parseJavaScript.ts';

// Each case compares only the text; the mapping of positions has its own test at the end.
it.each([
  ['a=1', 'a = 1\n'],
  ['var a=1,b=2;', 'var a = 1\n  , b = 2;\n'],
  ['for(var a=1,b=2;;);', 'for (var a = 1, b = 2; ; )\n    ;\n'],
  ['function f(a,b){return a+b}', 'function f(a, b) {\n    return a + b\n}\n'],
  ['function f(){debugger;return a}', 'function f() {\n    debugger;\n    return a\n}\n'],
  ['if(a);for(;b;);c', 'if (a)\n    ;\nfor (; b; )\n    ;\nc\n'],
  ['if(a)b;else c', 'if (a)\n    b;\nelse\n    c\n'],
  ['if(a){b}else if(c){d}', 'if (a) {\n    b\n} else if (c) {\n    d\n}\n'],
  ['try{a()}catch(e){b()}finally{c()}', 'try {\n    a()\n} catch (e) {\n    b()\n} finally {\n    c()\n}\n'],
  ['switch(a){case 1:b;default:c}', 'switch (a) {\ncase 1:\n    b;\ndefault:\n    c\n}\n'],
  ['do a();while(b);c={}', 'do\n    a();\nwhile (b);\nc = {}\n'],
  ['f({a:1,b(){}})', 'f({\n    a: 1,\n    b() {}\n})\n'],
  ['\n\na\n\n\n\nb', 'a\n\nb\n'],
  ['a=/*x*/b', 'a = /*x*/\nb\n'],
  ['`a${b?c:d}e f`', '`a${b ? c : d}e f`\n'],
  ['class A extends B{a=1\nstatic{b()}}', 'class A extends B {\n    a = 1\n    static {\n        b()\n    }\n}\n'],
  ['import a,{b}from"c";export*from"d"', 'import a, {b} from "c";\nexport * from "d"\n'],
])('lays out the script %j', (text, formatted) => {
  expect(format('text/javascript', text).content).toBe(formatted);
});

// A colon is followed by a space between a property and its value, but not in a selector such as
// `a:hover`, even where that rule is nested in a media query.
it.each([
  ['a{color:red;margin:0  1px}', 'a {\n    color: red;\n    margin: 0 1px\n}\n'],
  ['a{}b{}', 'a {\n}\n\nb {\n}\n'],
  [' \n/*x*/a b:hover{--c:d}', '/*x*/\na b:hover {\n    --c: d\n}\n'],
  ['@media (a:b){c{d:e}}', '@media (a: b) {\n    c {\n        d: e\n    }\n}\n'],
  ['@media (width:1px){a:hover{top:0}}', '@media (width: 1px) {\n    a:hover {\n        top: 0\n    }\n}\n'],
  ['@media (color){a:hover{top:0}}', '@media (color) {\n    a:hover {\n        top: 0\n    }\n}\n'],
])('lays out the style sheet %j', (text, formatted) => {
  expect(format('text/css', text).content).toBe(formatted);
});

// Unlike the other formats, JSON ends without a line break. Several values in a row are accepted,
// and each begins on a new line.
it.each([
  ['{}', '{}'],
  ['{ }', '{\n}'],
  ['[1,2]', '[\n    1,\n    2\n]'],
  ['{\r\n\t"a":\t1}\r\n', '{\n    "a": 1\n}'],
  // NDJSON
  ['{"a":1}\n{}\r\n[2\n]\n\n"b"\n-1\n', '{\n    "a": 1\n}\n{}\n[\n    2\n]\n"b"\n-1'],
  [
    '{"a b":\n[{"c":null}],"d":"{e}"}',
    '{\n    "a b": [\n        {\n            "c": null\n        }\n    ],\n    "d": "{e}"\n}',
  ],
])('lays out the JSON %j', (text, formatted) => {
  expect(format('application/json', text).content).toBe(formatted);
  // Both types must give the same text, as they share one formatter.
  expect(format('application/manifest+json', text).content).toBe(formatted);
});

// The content of a style or script element is laid out by the language that its type names, one
// level deeper than the tag. The type is recognized in capitals, too, and the content of an
// unknown type keeps its inner blanks.
it.each([
  ['<div><p>a</p></div>', '<div>\n    <p>a</p>\n</div>\n'],
  ['<a  href="b">c d</a>', '<a href="b">c d</a>\n'],
  ['<p>a<p>b', '<p>a\n<p>b\n'],
  ['<div>a<br><b>c</b></div>', '<div>\n    a<br>\n    <b>c</b>\n</div>\n'],
  ['<!doctype html><!-- a --><b>c</b>', '<!doctype html>\n<!-- a -->\n<b>c</b>\n'],
  ['<b>Q&amp;A &amp; x & y</b>', '<b>Q&amp;A &amp; x & y</b>\n'],
  ['<style>a{b:c}</style>', '<style>\n    a {\n        b: c\n    }\n</style>\n'],
  ['<script async>if(a)"</b>"</script>', '<script async>\n    if (a)\n        "</b>"\n</script>\n'],
  [
    '<script type=\'IMPORTMAP\'>{"a":1}</script>',
    '<script type=\'IMPORTMAP\'>\n    {\n        "a": 1\n    }</script>\n',
  ],
  ['<script async type="text/x">a  b</script>', '<script async type="text/x">\n    a  b\n</script>\n'],
  ['<script>a', '<script>\n    a\n'],
])('lays out the document %j', (text, formatted) => {
  expect(format('text/html', text).content).toBe(formatted);
});

it('gives back what it cannot read', () => {
  // Keeps the expected errors out of the test output and counts them.
  const log = vi.spyOn(console, 'error').mockReturnValue();
  // Nothing has moved, so the mapping consists of the single pair 0 and 0.
  const unchanged = (content: string) => ({content, mapping: {original: [0], formatted: [0]}});
  expect(format('text/javascript', 'a +')).toEqual(unchanged('a +'));
  // One script that doesn't parse is enough to give back the whole document, including the markup
  // before it.
  expect(format('text/html', '<b>a</b><script>a +</script>')).toEqual(unchanged('<b>a</b><script>a +</script>'));
  // One error for each of the two texts above. A plain text, which comes next, is no failure but
  // takes the default case.
  expect(log).toHaveBeenCalledTimes(2);
  expect(format('text/plain', ' a\n\n\n b')).toEqual(unchanged(' a\n\n\n b'));
  log.mockRestore();
});

it('indents as it is told, and with four spaces otherwise', () => {
  expect(format('application/json', '[1]', '\t').content).toBe('[\n\t1\n]');
  // An empty string counts as no indentation given.
  expect(format('application/json', '[1]', '').content).toBe('[\n    1\n]');
});

// With a blank for each level, 5000 nested arrays would need about 25 million characters of
// indentation, since the sum of the levels is some 12.5 million on the way in and as much on the
// way out. The expected text stops at 100 blanks a line, so its roughly 10,000 lines stay near one
// million characters.
it('does not make a long text of many brackets', () => {
  const {content} = format('application/json', '['.repeat(5000) + ']'.repeat(5000), ' ');
  const lines = content.split('\n');
  expect([lines[99], lines[100], lines[2000]].map(line => line.length)).toEqual([100, 101, 101]);
  expect(content.length).toBeLessThan(1_100_000);
});

// Where a line break or a missing space would make another program of it.
const DELICATE = [
  'function f(){return/*a*/b}',
  'function*f(){yield/*a*/b;throw/*a*//*b*/c}',
  'a=async/*a*/b=>c;d=(e)/*a*/=>f',
  'a;/*a*/b/*c*/++',
  'a=- -b+ +c- --d',
  '1 .a;1..b;1.5.c',
  'class A{a=1\nb\nc(){}}',
  '`${a in b}${class C extends D{}}$${e}`',
  'a?.5:b;a\n/b/c',
  'if(a)if(b)c;else d',
  '𝒳 instanceof 𝒴;𝒳 in a',
];

const {resolve} = createRequire(import.meta.url);
/**
 * The samples are taken from installed packages, so their content changes with the installed
 * version.
 */
const read = (file: string) => readFileSync(resolve(file), 'utf8');
const minified = (file: string) => minifySync(file, read(file)).code;

// A delicate piece of code serves as its own name; the long samples get a short one.
it.each([
  ...DELICATE.map(code => [code, code]),
  ['an editor', read('codemirror5/lib/codemirror.js')],
  ['a minified editor', minified('codemirror5/lib/codemirror.js')],
  ['a minified parser', minified('acorn')],
])('leaves the meaning of %s as it was, and leads from each token to its new place and back', (_name, text) => {
  const options = {...LANGUAGE, allowImportExportEverywhere: true};
  // Turns the syntax tree into a string without the offsets, which formatting is bound to change.
  // The replacer also drops `raw` inside template elements, but their `cooked` text is still
  // compared.
  const meaning = (code: string) =>
    JSON.stringify(parse(code, options), (key, value) => (['start', 'end', 'raw'].includes(key) ? undefined : value));
  const {content, mapping} = format('text/javascript', text);
  // Comparing to a boolean keeps a failure from printing two huge strings.
  expect(meaning(content) === meaning(text)).toBe(true);

  // Everything on one line, so that positions are offsets.
  const positions = new FormattedPositionMapping([text.length], [content.length], mapping);
  // In `a=1`, which becomes `a = 1`, the token `1` starts at 2 and must be found at 4, and 4 must
  // lead back to 2.
  const misplaced = [...tokenizer(text, options)].filter(({start, end}) => {
    const [, column] = positions.originalToFormatted(0, start);
    return !content.startsWith(text.slice(start, end), column) || positions.formattedToOriginal(0, column)[1] !== start;
  });
  // A failure lists the tokens that went astray.
  expect(misplaced).toEqual([]);
});
