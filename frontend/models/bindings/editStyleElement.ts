import {sharedEnds} from '#models/text_utils/sharedEnds.ts';
import type {StyleElement} from './findStyleElements.ts';

/**
 * Makes an edit of a page's sheet in the text of its document. The user may have changed that text meanwhile. Null if it
 * isn't certain where the edit belongs.
 */
export function editStyleElement(
  markup: string,
  {offset, text, sheetText}: StyleElement,
  before: string,
  after: string,
): string | null {
  const edited = sheetText === before || sheetText === after ? after : editRule(sheetText, before, after);
  if (edited === null) {
    return null;
  }
  const newText = text.includes('\r\n') ? edited.replaceAll('\n', '\r\n') : edited;
  return markup.slice(0, offset) + newText + markup.slice(offset + text.length);
}

/** Edits another version of the sheet, if it has the edited rule unchanged and only once. */
function editRule(version: string, before: string, after: string): string | null {
  const [from, to] = sharedEnds(before, after);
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
