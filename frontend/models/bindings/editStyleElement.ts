import {type RawTextElement, rawTextElements} from '#models/text_utils/rawTextElements.ts';

/** Which of the style elements of its document a sheet comes from. */
export interface SheetPlace {
  index: number;
  count: number;
}

/** Documents may have CRLF, which the page's parser replaces. */
const textInPage = (element?: RawTextElement): string | undefined => element?.text.replaceAll('\r\n', '\n');

const styleElements = (markup: string) => rawTextElements(markup).filter(({name}) => name === 'style');

const elementAt = (elements: readonly RawTextElement[], {index, count}: SheetPlace): RawTextElement | undefined =>
  elements.length === count ? elements[index] : undefined;

/** What the page would have as this sheet if it loaded the document. Undefined if there are more or fewer sheets. */
export const sheetTextIn = (markup: string, place: SheetPlace): string | undefined =>
  textInPage(elementAt(styleElements(markup), place));

/**
 * Makes an edit of a page's sheet in the text of its document. The user may have changed that text meanwhile. Null if it
 * isn't certain where the edit belongs.
 */
export function editStyleElement(markup: string, place: SheetPlace, before: string, after: string): string | null {
  const elements = styleElements(markup);
  const equal = elements.filter(element => textInPage(element) === before);
  const element = equal.length === 1 ? equal[0] : elementAt(elements, place);
  const current = textInPage(element);
  if (!element || current === undefined) {
    return null;
  }
  const edited = current === before || current === after ? after : editRule(current, before, after);
  if (edited === null) {
    return null;
  }
  const {offset, text} = element;
  const newText = text.includes('\r\n') ? edited.replaceAll('\n', '\r\n') : edited;
  return markup.slice(0, offset) + newText + markup.slice(offset + text.length);
}

/** Edits another version of the sheet, if it has the edited rule unchanged and only once. */
function editRule(version: string, before: string, after: string): string | null {
  let from = 0;
  while (before[from] === after[from]) {
    from++;
  }
  let to = 0;
  while (to < Math.min(before.length, after.length) - from && before.at(-1 - to) === after.at(-1 - to)) {
    to++;
  }
  // From the selector to the closing brace, counted from the start and from the end.
  const start = before.lastIndexOf('}', from - 1) + 1;
  const head = start + before.slice(start).search(/\S|$/);
  const tail = before.length - 1 - before.indexOf('}', before.length - to);
  const rule = before.slice(head, before.length - tail);
  const [textBefore, ...rest] = rule ? version.split(rule) : [];
  return rest.length === 1 && /(?:^|[{};]|\*\/)\s*$/.test(textBefore)
    ? textBefore + after.slice(head, after.length - tail) + rest[0]
    : null;
}
