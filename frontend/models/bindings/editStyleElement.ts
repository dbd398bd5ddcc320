import {sharedEnds} from '#models/text_utils/sharedEnds.ts';
import {lineDiff, Operation} from '#models/text_utils/TextDiff.ts';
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
  const edited =
    sheetText === before || sheetText === after
      ? after
      : editRule(sheetText, before, withoutInsertedRules(before, after));
  if (edited === null) {
    return null;
  }
  const newText = text.includes('\r\n') ? edited.replaceAll('\n', '\r\n') : edited;
  return markup.slice(0, offset) + newText + markup.slice(offset + text.length);
}

/** Scripts may have inserted rules since the last edit, far from the one that the user has changed now. */
function withoutInsertedRules(before: string, after: string): string {
  const [rulesBefore, rulesAfter] = [before, after].map(text => text.split(/(?<=})/));
  const diff = lineDiff(rulesBefore, rulesAfter);
  const isReplacement = (index: number) => diff[index - 1]?.[0] === Operation.Delete;
  return diff.some(([operation]) => operation === Operation.Delete)
    ? diff
        .filter(([operation], index) => operation === Operation.Equal || isReplacement(index))
        .flatMap(([, rules]) => rules)
        .join('')
    : after;
}

/** Edits another version of the sheet, if it has the edited rule unchanged and only once. */
export function editRule(version: string, before: string, after: string): string | null {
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
