const SLASH = '/'.charCodeAt(0);
const WORD_SEPARATORS = '_-/. ';

/** Keeps letters whose capital is longer, such as "ß", so that indexes stay valid. */
function toUpperCase(text: string): string {
  const upperCase = text.toUpperCase();
  return upperCase.length === text.length
    ? upperCase
    : text.replace(/./gs, letter => (letter.toUpperCase().length === 1 ? letter.toUpperCase() : letter));
}

/** How well paths match one query: runs of characters, starts of words and the file name count most. */
export class FilePathScoreFunction {
  readonly query: string;
  readonly #queryUpperCase: string;
  /** A cell for each pair of a query character and a path character, reused from path to path. */
  #scores = new Int32Array(2000);
  #runs = new Int32Array(2000);
  #path = '';
  #pathUpperCase = '';
  #lastSlash = -1;

  constructor(query: string) {
    this.query = query;
    this.#queryUpperCase = toUpperCase(query);
  }

  /** Of equally good paths the shorter scores higher. `matchIndexes` gets the matched characters, in order. */
  calculateScore(path: string, matchIndexes?: number[] | null): number {
    const n = this.query.length;
    const m = path.length;
    if (!n || !m) {
      return 0;
    }
    if (this.#scores.length < n * m) {
      this.#scores = new Int32Array(2 * n * m);
      this.#runs = new Int32Array(2 * n * m);
    }
    const scores = this.#scores;
    const runs = this.#runs;
    const upperCase = toUpperCase(path);
    this.#path = path;
    this.#pathUpperCase = upperCase;
    this.#lastSlash = path.lastIndexOf('/');
    for (let i = 0, cell = 0; i < n; i++) {
      const wanted = this.#queryUpperCase.charCodeAt(i);
      for (let j = 0; j < m; j++, cell++) {
        scores[cell] = j ? scores[cell - 1] : 0;
        runs[cell] = 0;
        if (upperCase.charCodeAt(j) !== wanted) {
          continue;
        }
        const run = i && j ? runs[cell - m - 1] : 0;
        const score =
          (i && j ? scores[cell - m - 1] : 0) + (run ? this.#runScore(j - run, run) : this.#singleScore(i, j));
        if (score >= scores[cell]) {
          scores[cell] = score;
          runs[cell] = run + 1;
        }
      }
    }
    if (matchIndexes) {
      const matched = [];
      for (let i = n - 1, j = m - 1; i >= 0 && j >= 0; j--) {
        if (runs[i * m + j]) {
          matched.push(j);
          i--;
        }
      }
      matchIndexes.push(...matched.reverse());
    }
    return 256 * scores[n * m - 1] + 256 - m;
  }

  #startsComponent(index: number): boolean {
    return index === 0 || this.#path.charCodeAt(index - 1) === SLASH;
  }

  #startsWord(index: number): boolean {
    const path = this.#path;
    const upperCase = this.#pathUpperCase;
    return (
      index === 0 ||
      WORD_SEPARATORS.includes(path[index - 1]) ||
      (path[index - 1] !== upperCase[index - 1] && path[index] === upperCase[index])
    );
  }

  #runScore(start: number, length: number): number {
    return 10 + (start > this.#lastSlash ? 4 : 0) + (this.#startsComponent(start) ? 5 : 0) + 4 * length;
  }

  #singleScore(queryIndex: number, index: number): number {
    const typed = this.query[queryIndex];
    const isInName = index > this.#lastSlash;
    let score = 10;
    score += this.#startsComponent(index) ? 4 : 0;
    score += this.#startsWord(index) ? (isInName ? 5 : 2) : 0;
    score += typed === this.#path[index] && typed === this.#queryUpperCase[queryIndex] ? 6 : 0;
    score += isInName ? 4 : 0;
    score += queryIndex === 0 && index === this.#lastSlash + 1 ? 5 : 0;
    return score;
  }
}
