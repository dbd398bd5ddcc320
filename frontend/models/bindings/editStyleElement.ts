import {type RawTextElement, rawTextElements} from '#models/text_utils/rawTextElements.ts';

/** Which of the style elements of its document a sheet comes from. */
export interface SheetPlace {
  index: number;
  count: number;
}

/** Documents may have CRLF, which the page's parser replaces. */
const textInPage = (element?: RawTextElement): string | undefined => element?.text.replaceAll('\r\n', '\n');

/** What tells the sheet's element: its place, if there are as many as before, and its text, if no other has the same. */
function findStyleElement(markup: string, sheet: string, place: SheetPlace) {
  const elements = rawTextElements(markup).filter(({name}) => name === 'style');
  const equal = elements.filter(element => textInPage(element) === sheet);
  return {
    atPlace: elements.length === place.count ? elements[place.index] : undefined,
    withText: equal.length === 1 ? equal[0] : undefined,
  };
}

/** The text that the page would give the sheet if it loaded this document. Undefined if that isn't certain. */
export function sheetTextIn(markup: string, sheet: string, place: SheetPlace): string | undefined {
  const {atPlace, withText} = findStyleElement(markup, sheet, place);
  return textInPage(atPlace ?? withText);
}

/**
 * Makes an edit of a page's sheet in the text of its document. The user may have changed that text meanwhile. Null if it
 * isn't certain where the edit belongs.
 */
export function editStyleElement(markup: string, place: SheetPlace, before: string, after: string): string | null {
  const {atPlace, withText} = findStyleElement(markup, before, place);
  const element = withText ?? atPlace;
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
