/*
 * Decodes the bytes that encodeForPage makes with the charset under test, so a character lost on
 * the way shows up as a different text. Where a text should get no bytes, the result is compared
 * with undefined instead.
 */
import {expect, test} from 'vitest';
import {encodeForPage} from './encodeForPage.ts';

const decode = async (blob: Blob | undefined, charset: string) =>
  blob && new TextDecoder(charset).decode(await blob.arrayBuffer());

test.each(['gbk', 'big5', 'shift_jis', 'euc-kr', 'windows-1251'])('a page keeps its charset %s', async charset => {
  const text = charset === 'windows-1251' ? 'чай' : '茶 ～';
  expect(await decode(encodeForPage(`<p>${text}`, 'Document', charset), charset)).toBe(`<p>${text}`);
  const markup = `<meta http-equiv="Content-Type" content="text/html; charset=${charset}"><p>${text}`;
  expect(await decode(encodeForPage(markup, 'Document', null), charset)).toBe(markup);
});

test('characters that the charset lacks are escaped as each part of a page reads them', async () => {
  // GBK has 茶, but no one or two bytes give 🍵 (U+1F375, decimal 127861), so only the latter is
  // escaped. JSON takes script escapes; the template and the script tag inside a comment count as
  // markup.
  const markup = `<meta charset=gbk><a title="茶🍵">🍵</a><style>a::after{content:"🍵茶"}</style><script>'🍵'</script>
    <script type="application/json">"🍵"</script><script type="text/template">🍵</script><!--<script>🍵--><b>🍵`;
  const json = '\\ud83c\\udf75';
  expect(
    await decode(encodeForPage(markup, 'Document', null), 'gbk'),
  ).toBe(`<meta charset=gbk><a title="茶&#127861;">&#127861;</a><style>a::after{content:"\\1f375 茶"}</style><script>'${json}'</script>
    <script type="application/json">"${json}"</script><script type="text/template">&#127861;</script><!--<script>&#127861;--><b>&#127861;`);
});

test('a style sheet keeps its charset for those that it imports, and other texts come with their own', async () => {
  expect(await decode(encodeForPage('@charset "gbk";/*茶*/', 'Stylesheet', null), 'gbk')).toBe('@charset "gbk";/*茶*/');
  expect(await decode(encodeForPage('@import "a.css";/*茶*/', 'Stylesheet', null), 'utf-8')).toBe(
    '@import "a.css";/*\\8336 */',
  );
  // The last three name a charset, but UTF8 means UTF-8 itself, UTF-16 doesn't read bytes 65 and
  // 66 as "AB", and TextDecoder throws for the unknown label.
  for (const [text, type, charset] of [
    ['茶', 'Stylesheet', null],
    ['茶', 'Script', 'gbk'],
    ['茶', 'Document', null],
    ['<meta charset="UTF8">茶', 'Document', null],
    ['茶', 'Document', 'utf-16le'],
    ['茶', 'Document', 'unheard-of'],
  ] as const) {
    expect(encodeForPage(text, type, charset)).toBeUndefined();
  }
});
