import type {Text} from '@codemirror/state';
import {TextEdit} from '#models/text_utils/TextEdit.ts';

/** Texts of this length are compared within milliseconds, even if they have nothing in common. */
const MAX_COMPARED_LENGTH = 1000;

/**
 * Where the cursor belongs after the text has been replaced: at the same code, or near its line if that is gone. Only
 * the lines around the cursor are compared by character, which would take a second for a large text.
 */
export function placeInNewText(before: Text, after: Text, head: number): number {
  const line = before.lineAt(head);
  const [old, current] = [String(before), String(after)];
  if (current.startsWith(old.slice(0, line.to))) {
    return head;
  }
  if (current.endsWith(old.slice(line.from))) {
    return head + after.length - before.length;
  }

  const {first, last, newFirst, newLast} = linesAround(before, after, line.number);
  const [from, to] = [before.line(first).from, before.line(last).to];
  const [newFrom, newTo] = [after.line(newFirst).from, after.line(newLast).to];
  let [min, max] = [newFrom, newTo];
  if (Math.max(to - from, newTo - newFrom) <= MAX_COMPARED_LENGTH) {
    const {changes} = TextEdit.between(before.slice(from, to), after.slice(newFrom, newTo));
    const offset = head - from;
    // What is inserted right there goes behind the cursor, but not between it and the line that it begins.
    min = newFrom + changes.mapPos(offset, head === line.from ? 1 : -1);
    max = min;
    changes.iterChangedRanges((fromA, toA, fromB, toB) => {
      if (fromA < offset && offset <= toA) {
        [min, max] = [newFrom + fromB, newFrom + toB];
      }
    });
  }
  const newLine = after.line(Math.min(newFirst + line.number - first, newLast));
  return Math.max(min, Math.min(newLine.from + Math.min(head - line.from, newLine.length), max));
}

/** The nearest lines, from the given one on, that occur exactly once in each text, or else its first and last line. */
function linesAround(before: Text, after: Text, number: number) {
  const [lines, newLines] = [before, after].map(text => text.toJSON().map(line => line.trim()));
  const [places, newPlaces] = [lines, newLines].map(placesOfLines);
  const newPlace = (line: number) => {
    const text = lines[line - 1];
    return (text && places.get(text) && newPlaces.get(text)) || 0;
  };
  let first = number;
  while (first > 1 && !newPlace(first)) {
    first--;
  }
  const newFirst = newPlace(first) || 1;
  let last = number;
  while (last < before.lines && newPlace(last) < newFirst) {
    last++;
  }
  return {first, newFirst, last, newLast: newPlace(last) < newFirst ? after.lines : newPlace(last)};
}

/** Zero for lines that occur again. */
function placesOfLines(lines: readonly string[]): Map<string, number> {
  const places = new Map<string, number>();
  for (const [index, line] of lines.entries()) {
    places.set(line, places.has(line) ? 0 : index + 1);
  }
  return places;
}
