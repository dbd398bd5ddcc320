import {expect, test} from 'vitest';
import {editStyleElement} from './editStyleElement.ts';

const sheet = 'a{top:0}\n.b{top:0}\n@media print{a{left:0}}';
const edited = sheet.replace('.b{top:0}', '.b{top:1px}');

test.each<[what: string, markup: string, count: number, result: string | null]>([
  ['unchanged', `<style>${sheet}</style>`, 1, `<style>${edited}</style>`],
  ['moved', `<p>\n<style media=">">${sheet}</style>`, 1, `<p>\n<style media=">">${edited}</style>`],
  [
    'with CRLF',
    `<style>${sheet}</style>\n`.replaceAll('\n', '\r\n'),
    1,
    `<style>${edited}</style>\n`.replaceAll('\n', '\r\n'),
  ],
  ['beside a new one', `<style>i{}</style><style>${sheet}</style>`, 1, `<style>i{}</style><style>${edited}</style>`],
  [
    'beside its copy',
    `<style>${sheet}</style><style>${sheet}</style>`,
    2,
    `<style>${edited}</style><style>${sheet}</style>`,
  ],
  ['beside a new copy', `<style>${sheet}</style><style>${sheet}</style>`, 1, null],
  [
    'with another rule changed',
    `<style>i{}${sheet.replace('a{top:0}', 'a{}')}</style>`,
    1,
    `<style>i{}${edited.replace('a{top:0}', 'a{}')}</style>`,
  ],
  ['with the same rule changed', `<style>${sheet.replace('.b{', '.b{left:0;')}</style>`, 1, null],
  ['with the rule narrowed', `<style>${sheet.replace('.b{', 'a .b{')}</style>`, 1, null],
  ['with the rule twice', `<style>${sheet}.b{top:0}</style>`, 1, null],
  ['removed', '<p></p>', 1, null],
  [
    'only in a comment and a script',
    `<!--<style>${sheet}</style>--><script>'<style>${sheet}</style>'</script>`,
    1,
    null,
  ],
])('an edit of a sheet reaches its document, or leaves it alone: %s', (_, markup, count, result) => {
  expect(editStyleElement(markup, {index: 0, count}, sheet, edited)).toBe(result);
});
