import type {Text} from '@codemirror/state';

/** Both count from zero. */
export interface Location {
  lineNumber: number;
  columnNumber: number;
}

const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high));

/** An offset outside the document counts as its nearest end. */
export function toLineColumn(doc: Text, offset: number): Location {
  const position = clamp(offset, 0, doc.length);
  const line = doc.lineAt(position);
  return {lineNumber: line.number - 1, columnNumber: position - line.from};
}

/** A location outside the document, or beyond its line, counts as the nearest one that is there. */
export function toOffset(doc: Text, {lineNumber, columnNumber}: Location): number {
  if (lineNumber < 0) {
    return 0;
  }
  if (lineNumber >= doc.lines) {
    return doc.length;
  }
  const line = doc.line(lineNumber + 1);
  return line.from + clamp(columnNumber, 0, line.length);
}
