import type {Match, Substitutions} from './CSSPropertyParser.ts';

interface ComputedTextSegment {
  match: Match;
  offset: number;
  end: number;
  computedText: string | null;
}

type Pieces = string | undefined | ReadonlyArray<string | Node>;

function textOf(pieces: Pieces): string {
  const list = typeof pieces === 'string' ? [pieces] : (pieces ?? []);
  return list.map(piece => (typeof piece === 'string' ? piece : piece.textContent)).join('');
}

/** Whether a space is needed between two texts or rendered nodes to keep their tokens apart. */
export function requiresSpace(left: Pieces, right: Pieces): boolean {
  return /[^\s([{};]$/.test(textOf(left)) && /^[^\s()\]{},:;]/.test(textOf(right));
}

/** A text in which matches are replaced by their computed texts. Of nested matches, only the outermost is replaced. */
export class ComputedTextStore {
  readonly text: string;
  #segments: ComputedTextSegment[] = [];
  #isSorted = true;

  constructor(text: string) {
    this.text = text;
  }

  get chunkCount(): number {
    return this.#segments.length;
  }

  clear(): void {
    this.#segments = [];
  }

  /** Asks the match for its computed text immediately. Matches without one are ignored. */
  push(match: Match, offset: number): void {
    const end = offset + match.text.length;
    if (match.computedText && offset >= 0 && offset < this.text.length && end <= this.text.length) {
      this.#segments.push({match, offset, end, computedText: match.computedText()});
      this.#isSorted = false;
    }
  }

  /** The outermost segments inside a range, left to right. */
  #within(begin: number, end: number): ComputedTextSegment[] {
    if (!this.#isSorted) {
      this.#segments.sort((a, b) => a.offset - b.offset || b.end - a.end);
      this.#isSorted = true;
    }
    const found: ComputedTextSegment[] = [];
    for (const segment of this.#segments) {
      if (segment.offset >= (found.at(-1)?.end ?? begin) && segment.end <= end) {
        found.push(segment);
      }
    }
    return found;
  }

  hasUnresolvedVars(begin: number, end: number): boolean {
    return this.#within(begin, end).some(({computedText}) => computedText === null);
  }

  /** Unresolved pieces appear as they were written. */
  get(begin: number, end: number, substitutions?: Substitutions): string {
    let result = '';
    let position = begin;
    const append = (piece: string) => {
      result += requiresSpace(result.slice(-1), piece) ? ` ${piece}` : piece;
    };
    for (const {match, offset, end: segmentEnd, computedText} of this.#within(begin, end)) {
      append(this.text.slice(position, offset));
      append(substitutions?.get(match) ?? computedText ?? match.text);
      position = segmentEnd;
    }
    append(this.text.slice(position, end));
    return result;
  }
}
