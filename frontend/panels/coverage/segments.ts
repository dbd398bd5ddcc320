import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import type {Text} from '#models/text_utils/Text.ts';

/** Starts where the previous segment ends; its own `end` is exclusive. A count of 0 means unused. */
export interface UsageSegment {
  end: number;
  count: number;
  stamp: number;
}

export interface RawRange {
  startOffset: number;
  endOffset: number;
  count: number;
}

/** A stretch of a generated file that comes from one source; the URL is empty where it comes from none. */
export interface SourceSpan {
  end: number;
  sourceUrl: string;
}

/** Flattens nested ranges: the innermost one decides. */
export function convertToDisjointSegments(ranges: readonly RawRange[], stamp: number): UsageSegment[] {
  const segments: UsageSegment[] = [];
  const emit = (end: number, count: number): void => {
    const last = segments.at(-1);
    if (last?.end === end) {
      return;
    }
    if (last?.count === count) {
      last.end = end;
    } else {
      segments.push({end, count, stamp});
    }
  };
  const open: RawRange[] = [];
  const closeUpTo = (offset: number): void => {
    for (let top = open.at(-1); top && top.endOffset <= offset; top = open.at(-1)) {
      emit(top.endOffset, top.count);
      open.pop();
    }
  };
  for (const range of ranges.toSorted((a, b) => a.startOffset - b.startOffset)) {
    closeUpTo(range.startOffset);
    emit(range.startOffset, open.at(-1)?.count ?? 0);
    open.push(range);
  }
  closeUpTo(Number.POSITIVE_INFINITY);
  return segments;
}

/** Adds the counts of two lists. */
export function mergeSegments(a: readonly UsageSegment[], b: readonly UsageSegment[]): UsageSegment[] {
  const merged: UsageSegment[] = [];
  let [i, j] = [0, 0];
  while (i < a.length && j < b.length) {
    const count = a[i].count + b[j].count;
    const end = Math.min(a[i].end, b[j].end);
    const stamp = Math.min(a[i].stamp, b[j].stamp);
    const last = merged.at(-1);
    if (last?.count === count && last.stamp === stamp) {
      last.end = end;
    } else {
      merged.push({end, count, stamp});
    }
    i += a[i].end === end ? 1 : 0;
    j += b[j].end === end ? 1 : 0;
  }
  return merged.concat(a.slice(i), b.slice(j));
}

/** The used stretches; those that touch are one. */
export function usedRanges(segments: readonly UsageSegment[], offset = 0): Array<{start: number; end: number}> {
  const ranges: Array<{start: number; end: number}> = [];
  let start = offset;
  for (const segment of segments) {
    const end = segment.end + offset;
    const last = ranges.at(-1);
    if (segment.count && last?.end === start) {
      last.end = end;
    } else if (segment.count) {
      ranges.push({start, end});
    }
    start = end;
  }
  return ranges;
}

export function usedSizeBySource(segments: readonly UsageSegment[], spans: readonly SourceSpan[]): Map<string, number> {
  const sizes = new Map<string, number>();
  let index = 0;
  for (const {start, end} of usedRanges(segments)) {
    for (; index < spans.length; index++) {
      const {end: spanEnd, sourceUrl} = spans[index];
      const overlap = Math.min(end, spanEnd) - Math.max(start, spans[index - 1]?.end ?? 0);
      sizes.set(sourceUrl, (sizes.get(sourceUrl) ?? 0) + Math.max(overlap, 0));
      if (spanEnd >= end) {
        break;
      }
    }
  }
  return sizes;
}

/** The end of the selector or condition in front of the block that the brace closes. */
export function endOfPrelude(css: string, closingBrace: number): number {
  let offset = closingBrace;
  for (let depth = 1; depth && offset > 0; ) {
    offset--;
    depth += css[offset] === '}' ? 1 : css[offset] === '{' ? -1 : 0;
  }
  while (offset > 0 && /[\s{]/.test(css[offset])) {
    offset--;
  }
  return offset;
}

/** How much of the generated text comes from each source, and where. Empty when the text could not be read. */
export function calculateSizeForSources(
  sourceMap: SourceMap,
  text: Text,
  contentLength: number,
): [Map<string, number>, SourceSpan[]] {
  const sizes = new Map<string, number>();
  const spans: SourceSpan[] = [];
  const mappings = text.value() ? sourceMap.mappings() : [];
  let sourceUrl = '';
  const endSpan = (offset: number): void => {
    const start = spans.at(-1)?.end ?? 0;
    const end = Math.max(start, Math.min(offset, contentLength));
    sizes.set(sourceUrl, (sizes.get(sourceUrl) ?? 0) + end - start);
    spans.push({end, sourceUrl});
  };
  for (const {lineNumber, columnNumber, sourceURL = ''} of mappings) {
    if (lineNumber < text.lineCount() && (sourceURL !== sourceUrl || !spans.length)) {
      endSpan(text.offsetFromPosition(lineNumber, columnNumber));
      sourceUrl = sourceURL;
    }
  }
  if (spans.length) {
    endSpan(contentLength);
  }
  return [sizes, spans];
}
