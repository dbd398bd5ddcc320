import {type RawTextElement, rawTextElements} from '#models/text_utils/rawTextElements.ts';
import {Text} from '#models/text_utils/Text.ts';
import {SourceRange, type TextRange} from '#models/text_utils/TextRange.ts';
import {pairStyleSheets} from './pairStyleSheets.ts';

/** An element of a document that makes a style sheet. */
export interface StyleElement extends RawTextElement {
  /** Documents may have CRLF, which the page's parser replaces. */
  sheetText: string;
  range: TextRange;
  /** Of the start tag. */
  tagRange: TextRange;
}

export function styleElements(markup: string): StyleElement[] {
  const lines = new Text(markup);
  const rangeOf = (offset: number, {length}: string) => lines.toTextRange(new SourceRange(offset, length));
  return rawTextElements(markup)
    .filter(({name}) => name === 'style')
    .map(element => ({
      ...element,
      sheetText: element.text.replaceAll('\r\n', '\n'),
      range: rangeOf(element.offset, element.text),
      tagRange: rangeOf(element.offset - element.startTag.length, element.startTag),
    }));
}

type SheetStart = Pick<TextRange, 'startLine' | 'startColumn'>;

/**
 * The sheets that the page has made of an element. HTML parsers place them at the beginning of its text, and XML parsers
 * somewhere in its tag. A script right before the element may have made sheets that seem to begin there, too.
 */
function sheetsOf<Sheet extends SheetStart>({range, tagRange}: StyleElement, sheets: readonly Sheet[]): Sheet[] {
  const near = sheets.filter(({startLine, startColumn}) => !tagRange.compareToPosition(startLine, startColumn));
  const exact = near.filter(
    ({startLine, startColumn}) => startLine === range.startLine && startColumn === range.startColumn,
  );
  return exact.length ? exact : near;
}

/**
 * Finds the page's sheets in a version of their document. They tell where they began in the text that the page has loaded.
 * They can't be counted instead: templates make no sheets, and scripts make more of them. `knownTexts` has those of the
 * sheets that were edited since.
 */
export function findStyleElements<Sheet extends SheetStart>(
  sheets: readonly Sheet[],
  knownTexts: ReadonlyMap<Sheet, string>,
  loaded: readonly StyleElement[],
  current: readonly StyleElement[],
): Map<Sheet, StyleElement> {
  const origins = loaded.map(element => {
    const own = sheetsOf(element, sheets);
    const edited = own.find(sheet => knownTexts.has(sheet));
    return {own, text: element.startTag + ((edited && knownTexts.get(edited)) ?? element.sheetText)};
  });
  const pairs = pairStyleSheets(
    origins.map(({text}) => text),
    current.map(({startTag, sheetText}) => startTag + sheetText),
  );
  return new Map(
    [...pairs].flatMap(([older, newer]) => origins[older].own.map(sheet => [sheet, current[newer]] as const)),
  );
}
