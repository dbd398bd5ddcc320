/*
 * Keeps a sorted list of half-open segments, in which the latest one wins. Appending finds the
 * place by `begin`, settles the overlap with the segment before, skips those that are fully
 * covered, settles the one after, and replaces what is left between `start` and `end` in one
 * splice.
 */
import {lowerBound} from '#core/platform/ArrayUtilities.ts';

export class Segment<T> {
  begin: number;
  end: number;
  data: T;

  constructor(begin: number, end: number, data: T) {
    this.begin = begin;
    this.end = end;
    this.data = data;
  }

  /** Whether the segments overlap. Segments that only touch don't. */
  intersects(other: Segment<T>): boolean {
    return this.begin < other.end && other.begin < this.end;
  }
}

/** Sorted segments that never overlap: a new one clips or covers those before it, or merges with them. */
export class SegmentedRange<T> {
  #segments: Array<Segment<T>> = [];
  readonly #mergeFunction?: (first: Segment<T>, second: Segment<T>) => Segment<T> | null;

  constructor(mergeFunction?: (first: Segment<T>, second: Segment<T>) => Segment<T> | null) {
    this.#mergeFunction = mergeFunction;
  }

  append(segment: Segment<T>): void {
    let added = segment;
    let start = lowerBound(this.#segments, added, (a, b) => a.begin - b.begin);
    let end = start;
    if (start > 0) {
      const previous = this.#segments[start - 1];
      const merged = this.tryMerge(previous, added);
      if (merged) {
        start--;
        added = merged;
      } else if (previous.end >= added.begin) {
        // The new segment lies inside the previous one, whose tail must survive as its own
        // segment. Adding 3–5 to 0–10 gives 0–3, 3–5 and 5–10.
        if (added.end < previous.end) {
          this.#segments.splice(start, 0, new Segment(added.end, previous.end, previous.data));
        }
        previous.end = added.begin;
      }
    }
    while (end < this.#segments.length && this.#segments[end].end <= added.end) {
      end++;
    }
    if (end < this.#segments.length) {
      const next = this.#segments[end];
      const merged = this.tryMerge(added, next);
      if (merged) {
        end++;
        added = merged;
      } else if (added.intersects(next)) {
        next.begin = added.end;
      }
    }
    this.#segments.splice(start, end - start, added);
  }

  segments(): Array<Segment<T>> {
    // This is the live array, so a caller that changes it must keep it sorted and free of
    // overlaps.
    return this.#segments;
  }

  tryMerge(first: Segment<T>, second: Segment<T>): Segment<T> | null {
    // The function is asked about neighbours even if there is a gap between them, and a merged
    // segment covers that gap. It must return null where that is unwanted.
    const merged = this.#mergeFunction?.(first, second);
    if (!merged) {
      return null;
    }
    merged.begin = first.begin;
    merged.end = Math.max(first.end, second.end);
    return merged;
  }
}
