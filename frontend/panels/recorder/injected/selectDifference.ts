import {charDiff, Operation} from '#models/text_utils/TextDiff.ts';
import {editableText, type Place} from './editableText.ts';

/** In milliseconds. */
const SELECTION_SETTLES_AFTER = 100;

/** What real input has to type over the selection. */
export interface Difference {
  typing: string;
  /** How much differs elsewhere. */
  others: number;
}

/** Completes when the page has heard of it: editors that keep the selection themselves would replace another text. */
async function select(start: Place, end: Place): Promise<void> {
  const isAnnounced = new Promise(resolve => {
    document.addEventListener('selectionchange', resolve, {once: true});
    // The text may be selected already.
    setTimeout(resolve, SELECTION_SETTLES_AFTER);
  });
  getSelection()?.setBaseAndExtent(start.node, start.offset, end.node, end.offset);
  await isAnnounced;
}

/** The part of the text that is selected, or null if the selection is elsewhere. */
function selectedPart(editor: Element, places: Place[]): {start: number; end: number} | null {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  if (!range || !editor.contains(range.commonAncestorContainer)) {
    return null;
  }
  const countBefore = (node: Node, offset: number) => {
    const point = new Range();
    point.setStart(node, offset);
    return places.filter(place => point.comparePoint(place.node, place.offset) < 0).length;
  };
  return {
    start: countBefore(range.startContainer, range.startOffset),
    end: countBefore(range.endContainer, range.endOffset),
  };
}

/** Browsers keep spaces from collapsing by making them non-breaking ones. */
const withPlainSpaces = (text: string) => text.replaceAll('\u00a0', ' ');

/**
 * Selects what an editor has instead of the recorded text, so that all else keeps its format. Null if it has that text.
 * If more than `mostOthers` differ elsewhere, it selects all from the first to the last difference.
 */
export async function selectDifference(editor: Element, value: string, mostOthers: number): Promise<Difference | null> {
  const places: Place[] = [];
  const text = withPlainSpaces(editableText(editor, places));
  const wanted = withPlainSpaces(value);
  if (text === wanted) {
    return null;
  }
  // The steps before have most likely led to where the user typed, and may have switched on a format there.
  const selected = selectedPart(editor, places);
  if (selected) {
    const {start, end} = selected;
    const wantedEnd = wanted.length - (text.length - end);
    if (start <= wantedEnd && text.slice(0, start) + wanted.slice(start, wantedEnd) + text.slice(end) === wanted) {
      return {typing: value.slice(start, wantedEnd), others: 0};
    }
  }
  const parts = charDiff(text, wanted, true);
  const take = (operation: Operation, index = 0) =>
    parts.at(index)?.[0] === operation ? parts.splice(index, 1)[0][1].length : 0;
  const start = take(Operation.Equal);
  const rest = take(Operation.Equal, -1);
  let end = start + take(Operation.Delete);
  let wantedEnd = start + take(Operation.Insert);
  let others = parts.filter(([operation]) => operation !== Operation.Equal).length;
  if (others > mostOthers) {
    [end, wantedEnd, others] = [text.length - rest, wanted.length - rest, 0];
  }
  const startOfEmpty = {node: editor, offset: 0};
  await select(places[start] ?? startOfEmpty, places[end] ?? startOfEmpty);
  return {typing: value.slice(start, wantedEnd), others};
}
