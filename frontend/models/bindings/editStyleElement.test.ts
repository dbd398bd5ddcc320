/*
 * Checks that an edit of a style sheet is carried over to the matching style element of a
 * document, whose markup may differ from what was loaded. Each case first looks for the element
 * and then edits it.
 */
import {expect, test} from 'vitest';
import {editStyleElement} from './editStyleElement.ts';
import {findStyleElements, styleElements} from './findStyleElements.ts';

const sheet = 'a{top:0}\n.b{top:0}\n@media print{a{left:0}}';
/**
 * Only the second rule differs. Cases in which the markup has that rule altered, narrowed or
 * doubled expect null.
 */
const edited = sheet.replace('.b{top:0}', '.b{top:1px}');

test.each<[what: string, markup: string, result: string | null]>([
  ['unchanged', `<style>${sheet}</style>`, `<style>${edited}</style>`],
  ['moved', `<p>\n<style media=">">${sheet}</style>`, `<p>\n<style media=">">${edited}</style>`],
  [
    'with CRLF',
    `<style>${sheet}</style>\n`.replaceAll('\n', '\r\n'),
    `<style>${edited}</style>\n`.replaceAll('\n', '\r\n'),
  ],
  ['beside a new one', `<style>i{}</style><style>${sheet}</style>`, `<style>i{}</style><style>${edited}</style>`],
  [
    'with another rule changed',
    `<style>i{}${sheet.replace('a{top:0}', 'a{}')}</style>`,
    `<style>i{}${edited.replace('a{top:0}', 'a{}')}</style>`,
  ],
  ['edited before', `<style>${edited}</style>`, `<style>${edited}</style>`],
  ['with the same rule changed', `<style>${sheet.replace('.b{', '.b{left:0;')}</style>`, null],
  ['with the rule narrowed', `<style>${sheet.replace('.b{', 'a .b{')}</style>`, null],
  ['with the rule twice', `<style>${sheet}.b{top:0}</style>`, null],
  ['removed', '<p></p>', null],
  ['only in a comment and a script', `<!--<style>${sheet}</style>--><script>'<style>${sheet}</style>'</script>`, null],
])('an edit of a sheet reaches its document, or leaves it alone: %s', (_, markup, result) => {
  // The opening style tag has seven characters, so the loaded sheet starts at column 7.
  const header = {startLine: 0, startColumn: 7};
  const loaded = styleElements(`<style>${sheet}</style>`);
  const element = findStyleElements([header], new Map(), loaded, styleElements(markup)).get(header);
  // Null means that the document is left alone, whether no element was found or the edit couldn't
  // be applied.
  expect(element ? editStyleElement(markup, element, sheet, edited) : null).toBe(result);
});
