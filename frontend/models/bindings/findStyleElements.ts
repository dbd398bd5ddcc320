import {type RawTextElement, rawTextElements} from '#models/text_utils/rawTextElements.ts';
import {Text} from '#models/text_utils/Text.ts';
import {SourceRange, type TextRange} from '#models/text_utils/TextRange.ts';
import {pairStyleSheets} from './pairStyleSheets.ts';

/** An element of a document that makes a style sheet. */
export interface StyleElement extends RawTextElement {
  /** Documents may have CRLF, which the page's parser replaces. */
  sheetText: string;
  range: TextRange;
}

function styleElements(markup: string): StyleElement[] {
  const lines = new Text(markup);
  return rawTextElements(markup)
    .filter(({name}) => name === 'style')
    .map(element => ({
      ...element,
      sheetText: element.text.replaceAll('\r\n', '\n'),
      range: lines.toTextRange(new SourceRange(element.offset, element.text.length)),
    }));
}

/**
 * Finds the page's sheets in a version of their document. They begin where their elements did in the text that the page
 * has loaded. They can't be counted instead: templates make no sheets, and scripts make more of them. `knownTexts` has
 * those of the sheets that were edited since.
 */
export function findStyleElements<Sheet extends Pick<TextRange, 'startLine' | 'startColumn'>>(
  sheets: readonly Sheet[],
  knownTexts: ReadonlyMap<Sheet, string>,
  loaded: string,
  markup: string,
): Map<Sheet, StyleElement> {
  const origins = styleElements(loaded).map(element => {
    const {startLine, startColumn} = element.range;
    const own = sheets.filter(sheet => sheet.startLine === startLine && sheet.startColumn === startColumn);
    const edited = own.find(sheet => knownTexts.has(sheet));
    return {own, text: element.startTag + ((edited && knownTexts.get(edited)) ?? element.sheetText)};
  });
  const elements = styleElements(markup);
  const pairs = pairStyleSheets(
    origins.map(({text}) => text),
    elements.map(({startTag, sheetText}) => startTag + sheetText),
  );
  return new Map(
    [...pairs].flatMap(([older, newer]) => origins[older].own.map(sheet => [sheet, elements[newer]] as const)),
  );
}
