/*
 * Checks how code is cut into pieces for many MIME types: the exact pieces for some of them, and
 * for the rest that some piece gets a class. Both go through one helper, which turns the calls of
 * the highlighter's callback into an array of strings.
 */
import {expect, it} from 'vitest';
import {create} from './CodeHighlighter.ts';

/** Pieces as "text" or "text:kind". */
async function pieces(code: string, mimeType: string, from = 0, to = code.length): Promise<string[]> {
  const result: string[] = [];
  (await create(code, mimeType)).highlightRange(from, to, (text, style) => {
    result.push(style ? `${text}:${style.replace('token-', '')}` : text);
  });
  return result;
}

// The last rows are edge cases: a type with parameters matches no language and stays one plain
// piece, and empty code gives no piece at all.
it.each([
  ['text/livescript', 'let a = 1', ['let:keyword', ' ', 'a:definition', ' = ', '1:number']],
  ['text/typescript', 'let a: B', ['let:keyword', ' ', 'a:definition', ': ', 'B:type']],
  ['text/typescript-jsx', '<b>a</b>', ['<', 'b:tag', '>a</', 'b:tag', '>']],
  ['application/json', '{"a": null}', ['{', '"a":string', ': ', 'null:keyword', '}']],
  ['text/css', 'a {top: 0}', ['a:tag', ' {', 'top:property', ': ', '0:number', '}']],
  ['text/html', '<b c="d">', ['<', 'b:tag', ' ', 'c:attribute', '=', '"d":attribute-value', '>']],
  ['text/x-scss', '$a: 1;', ['$a:variable', ': ', '1:number', ';']],
  ['text/plain', 'let a', ['let a']],
  ['text/javascript; charset=utf-8', 'let a', ['let a']],
  ['text/javascript', '', []],
])('highlights %s', async (mimeType, code, expected) => expect(await pieces(code, mimeType)).toEqual(expected));

it('highlights a part of the text, which may begin inside a token', async () => {
  // "total" spans 4 to 9, so offset 6 leaves "tal" of it, still with the class of the whole token.
  // The range ends at 11, right after the equals sign.
  expect(await pieces('let total = 1', 'text/javascript', 6, 11)).toEqual(['tal:definition', ' =']);
});

// Each of these types has a loader with a dynamic import, so the rows also prove that the module
// and its export are found.
it.each([
  ['application/xml', '<a/>'],
  ['application/wasm', '(module)'],
  ['text/x-c++src', 'return 1;'],
  ['text/x-go', 'package a'],
  ['text/x-java', 'class A {}'],
  ['text/x-kotlin', 'val a = 1'],
  ['application/x-httpd-php', '<?php echo 1;'],
  ['text/x-python', 'import a'],
  ['text/markdown', '# a'],
  ['text/x-sh', 'if true'],
  ['text/x-coffeescript', 'a = 1'],
  ['text/x-clojure', '(def a 1)'],
  ['application/vnd.dart', 'var a = 1'],
  ['text/x-gss', 'a {top: 0}'],
  ['text/x-less', 'a {top: 0}'],
  ['text/x-sass', 'a\n  top: 0'],
  ['text/x-scala', 'val a = 1'],
  ['text/x.angular', '<a></a>'],
  ['text/x.svelte', '<a></a>'],
  ['text/x.vue', '<a></a>'],
])('knows the language of %s', async (mimeType, code) => {
  expect((await pieces(code, mimeType)).some(piece => piece.includes(':'))).toBe(true);
});
