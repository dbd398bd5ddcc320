import {upperBound} from '#core/platform/ArrayUtilities.ts';
import {filterRegex} from '#core/platform/StringUtilities.ts';
import type {Provider} from './Provider.ts';

const BEST_ITEMS = 100;
/** Items that the filter rejects don't count towards a slice, so a slice also ends after this many milliseconds. */
const SLICE_TIME = 12;

/** One pass over a provider's items, in slices. Only the best hundred are kept sorted. */
export class Ranking {
  readonly #provider: Provider;
  readonly #query: string;
  readonly #filter: RegExp | null;
  readonly #sliceSize: number;
  readonly #best: number[] = [];
  readonly #bestScores: number[] = [];
  /** Items that were among the best and have been pushed out. */
  readonly #overflow: number[] = [];
  readonly #rest: number[] = [];
  #next = 0;

  constructor(provider: Provider, query: string) {
    this.#provider = provider;
    this.#query = query;
    this.#filter = query ? filterRegex(query) : null;
    this.#sliceSize = Math.min(Math.max(Math.floor(provider.itemCount() / 10), 10), 500);
  }

  /** Returns whether all items have been seen. */
  scoreSlice(): boolean {
    const count = this.#provider.itemCount();
    const deadline = performance.now() + SLICE_TIME;
    for (let scored = 0; this.#next < count && scored < this.#sliceSize; ) {
      const index = this.#next++;
      if (!this.#filter || this.#filter.test(this.#provider.itemKeyAt(index))) {
        this.#add(index, this.#provider.itemScoreAt(index, this.#query));
        scored += this.#query ? 1 : 0;
      }
      if (this.#next % 256 === 0 && performance.now() > deadline) {
        break;
      }
    }
    return this.#next >= count;
  }

  fractionDone(): number {
    return this.#next / this.#provider.itemCount();
  }

  /** The indices of what has been ranked so far, best first. */
  result(): number[] {
    return this.#best.concat(this.#overflow, this.#rest);
  }

  #add(index: number, score: number): void {
    if (this.#best.length === BEST_ITEMS && score <= this.#bestScores[BEST_ITEMS - 1]) {
      this.#rest.push(index);
      return;
    }
    const position = upperBound(this.#bestScores, score, (a, b) => b - a);
    this.#best.splice(position, 0, index);
    this.#bestScores.splice(position, 0, score);
    if (this.#best.length > BEST_ITEMS) {
      this.#overflow.push(this.#best.pop()!);
      this.#bestScores.pop();
    }
  }
}
