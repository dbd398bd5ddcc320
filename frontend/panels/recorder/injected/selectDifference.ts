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

/** The element that holds a place, such as a mention, and can't be edited, although what is around it can. */
function fixedAround({node}: Place): Element | null {
  let fixed: Element | null = null;
  let around = node instanceof Element ? node : node.parentElement;
  while (around && !(around as HTMLElement).isContentEditable) {
    fixed = around;
    around = around.parentElement;
  }
  return around && fixed;
}

const characters = new Intl.Segmenter();

/**
 * Where a selection can begin or end before a character: not within one as users see it, nor within an element that
 * can't be edited.
 */
function findBorder(text: string, places: Place[], index: number): Place | null {
  const fixed = fixedAround(places[index]);
  if (!fixed) {
    const character = characters.segment(text).containing(index);
    return character && character.index < index ? null : places[index];
  }
  const range = new Range();
  range.selectNode(fixed);
  const {startContainer: node, startOffset, endOffset} = range;
  const previous = places[index - 1];
  const fixedBefore = previous && fixedAround(previous);
  if (fixedBefore === fixed) {
    return index === text.length ? {node, offset: endOffset} : null;
  }
  // Next to a text, since some editors take the place before a mention for the mention itself.
  return fixedBefore === null && text[index - 1] !== '\n'
    ? {node: previous.node, offset: previous.offset + 1}
    : {node, offset: startOffset};
}

/** Whether a selection holds only text, and neither pictures nor parts of a table. */
function isPlain(editor: Element, start: Place, end: Place): boolean {
  const range = new Range();
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  const others = [...editor.querySelectorAll(':empty:not(br), td, th')];
  return !(fixedAround(start) || fixedAround(end) || others.some(element => range.intersectsNode(element)));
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
  let start = take(Operation.Equal);
  const rest = take(Operation.Equal, -1);
  let end = start + take(Operation.Delete);
  let wantedEnd = start + take(Operation.Insert);
  let others = parts.filter(([operation]) => operation !== Operation.Equal).length;
  places[0] ??= {node: editor, offset: 0};
  const startBorder = () => findBorder(text, places, start);
  const endBorder = () => (end > start && text[end - 1] === '\n' ? places[end] : findBorder(text, places, end));
  if (others > mostOthers || !endBorder()) {
    [end, wantedEnd, others] = [text.length - rest, wanted.length - rest, 0];
  }
  // If a line goes, the next one keeps its format only without the break before.
  const caret = selected?.end ?? 0;
  const isLine = start === wantedEnd && text[start - 1] === '\n' && text[end - 1] === '\n';
  const isEmptied = caret < start || caret === end - 1 || caret > end;
  if (isLine && isEmptied && isPlain(editor, places[start - 1], places[end - 1])) {
    [start, end, wantedEnd] = [start - 1, end - 1, wantedEnd - 1];
  }
  while (!startBorder()) {
    start--;
  }
  while (!endBorder()) {
    end++;
    wantedEnd++;
  }
  await select(startBorder()!, endBorder()!);
  return {typing: value.slice(start, wantedEnd), others};
}
