/*
 * Checks that sheets are matched with the style elements of a later version of their document. A
 * sheet is given only by the position where it began in the loaded text, and the tests compare the
 * text of the element found for it.
 */
import {expect, test} from 'vitest';
import {findStyleElements, styleElements} from './findStyleElements.ts';

// An item such as "a2" is version 2 of a style element on a line of its own.
const textOf = (item: string) => `.${item[0]}{left:0}.${item[0]}{top:${item[1]}}`;
/**
 * Versions of one letter share their first rule and differ in the second, so a changed element
 * still resembles its older self.
 */
const markupOf = (items: string) =>
  items
    .split(' ')
    .map(item => `<style>${textOf(item)}</style>`)
    .join('\n');

test.each<[what: string, loaded: string, markup: string, found: string]>([
  ['with a new one before them', 'a1 b1', 'n1 a1 b1', 'a1 b1'],
  ['with a new one before a changed one', 'a1 b1', 'n1 a2 b1', 'a2 b1'],
  ['with a changed one among equal ones', 'a1 a1 a1', 'a1 a2 a1', 'a1 a2 a1'],
  ['with one replaced by another', 'a1 b1 c1', 'a1 n1 c1', 'a1 n1 c1'],
  ['with one moved', 'a1 b1 c1', 'b1 c1 a1', 'a1 b1 c1'],
  ['with one deleted', 'a1 b1 c1', 'a1 c1', 'a1 - c1'],
])('sheets are found in a later version of their document: %s', (_, loaded, markup, found) => {
  // Each element has its own line, so the index is the line, and the text begins right after the
  // tag, at column 7.
  const sheets = loaded.split(' ').map((_, startLine) => ({startLine, startColumn: '<style>'.length}));
  const elements = findStyleElements(
    sheets,
    new Map(),
    styleElements(markupOf(loaded)),
    styleElements(markupOf(markup)),
  );
  // A sheet whose element is gone, written as "-", must be absent from the map.
  expect(sheets.map(sheet => elements.get(sheet)?.text)).toEqual(
    found.split(' ').map(item => (item === '-' ? undefined : textOf(item))),
  );
});

test('templates have no sheets, and those of scripts are not in the document', () => {
  const loaded = '<template><style>a{}</style></template>\n<style>a{}</style>';
  // Column 39 is the end of the first line, right after the template, so this sheet begins in no
  // style element.
  const [ofScript, own] = [
    {startLine: 0, startColumn: 39},
    {startLine: 1, startColumn: 7},
  ];
  // The lookahead refuses a match with a line break after it, so only the second element changes.
  const markup = loaded.replace(/a{}(?!.*\n)/, 'a{top:0}');
  const elements = findStyleElements(
    [ofScript, own],
    new Map([[own, 'a{}']]),
    styleElements(loaded),
    styleElements(markup),
  );
  expect([...elements].map(([sheet, {text}]) => [sheet, text])).toEqual([[own, 'a{top:0}']]);
});

// As a browser tells them for an SVG and an XHTML document.
test.each([
  ['<svg xmlns="http://www.w3.org/2000/svg"><style>a{top:0}</style></svg>', 40],
  ['<html xmlns="http://www.w3.org/1999/xhtml"><head><style>a{top:0}</style></head></html>', 55],
])('the sheets of XML documents begin in their tags: %s', (markup, startColumn) => {
  // Column 40 is the first character of the `<style>` tag, and column 55 is the last one of its
  // tag. Both are before the text.
  const sheet = {startLine: 0, startColumn};
  const elements = styleElements(markup);
  expect(findStyleElements([sheet], new Map(), elements, elements).get(sheet)?.text).toBe('a{top:0}');
});
