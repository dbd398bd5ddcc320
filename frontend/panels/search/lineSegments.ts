import {createSearchRegex} from '#core/platform/StringUtilities.ts';
import type {SearchConfig} from '#models/workspace/SearchConfig.ts';
import type {HighlightRange} from '#ui/legacy/dom/Highlighting.ts';

/** The part of a line that a row shows, with its highlighted ranges. */
export interface LineSegment {
  text: string;
  ranges: HighlightRange[];
}

const DEFAULT_OPTIONS = {prefixLength: 25, maxLength: 1000};
/** If the first match lies beyond this column, the beginning of the line is cut. */
const LONG_BEGINNING = 20;
const DROPPED_BEGINNING = 15;

/** The part of the line around the match, which must be seen in a narrow row. */
export function lineSegmentForMatch(
  line: string,
  match: HighlightRange,
  {prefixLength, maxLength}: Partial<typeof DEFAULT_OPTIONS> = DEFAULT_OPTIONS,
): LineSegment {
  const indentation = line.length - line.trimStart().length;
  const skipped = Math.min(match.offset, indentation);
  const start = Math.max(skipped, match.offset - (prefixLength ?? DEFAULT_OPTIONS.prefixLength));
  const ellipsis = start > skipped ? '…' : '';
  const text = ellipsis + line.slice(start, start + (maxLength ?? DEFAULT_OPTIONS.maxLength));
  const offset = match.offset - start + ellipsis.length;
  return {text, ranges: [{offset, length: Math.min(match.length, text.length - offset)}]};
}

/** The line with all matches of the queries highlighted, for results that have no column. */
export function lineSegmentForQueries(line: string, searchConfig: SearchConfig): LineSegment {
  const trimmed = line.trim();
  const ranges = searchConfig.queries().flatMap(query => {
    const regex = createSearchRegex(query, !searchConfig.ignoreCase(), searchConfig.isRegex());
    return Array.from(trimmed.matchAll(regex), ({index, 0: text}) => ({offset: index, length: text.length}));
  });
  const merged = mergeRanges(ranges);
  if (!merged.length || merged[0].offset <= LONG_BEGINNING) {
    return cutToFit(trimmed, merged);
  }
  const shift = 1 - DROPPED_BEGINNING;
  return cutToFit(
    `…${trimmed.slice(DROPPED_BEGINNING)}`,
    merged.map(({offset, length}) => ({offset: offset + shift, length})),
  );
}

function cutToFit(text: string, ranges: readonly HighlightRange[]): LineSegment {
  const segment = text.slice(0, DEFAULT_OPTIONS.maxLength + (text.startsWith('…') ? 1 : 0));
  return {
    text: segment,
    ranges: ranges
      .filter(({offset}) => offset < segment.length)
      .map(({offset, length}) => ({offset, length: Math.min(length, segment.length - offset)})),
  };
}

/** Returns the ranges sorted, without empty ones and without overlaps. */
function mergeRanges(ranges: readonly HighlightRange[]): HighlightRange[] {
  const merged: Array<{offset: number; length: number}> = [];
  for (const {offset, length} of ranges.filter(({length}) => length).sort((a, b) => a.offset - b.offset)) {
    const last = merged.at(-1);
    if (last && offset <= last.offset + last.length) {
      last.length = Math.max(last.length, offset + length - last.offset);
    } else {
      merged.push({offset, length});
    }
  }
  return merged;
}
