import {sharedEnds} from './sharedEnds.ts';
import {lineDiff, Operation} from './TextDiff.ts';

/**
 * Tells which text of a later list each text of a list has become, by their indexes. Some may have been added, deleted,
 * moved or edited.
 */
export function pairVersions(before: readonly string[], after: readonly string[]): Map<number, number> {
  const pairs = new Map<number, number>();
  const added = new Set(after.keys());
  const pair = (older: number, newer: number) => {
    pairs.set(older, newer);
    added.delete(newer);
  };

  // Those that are equal, or were replaced one by one between equal ones.
  let [older, newer, passed] = [0, 0, 0];
  for (const [operation, {length}] of lineDiff(before, after)) {
    if (operation !== Operation.Insert) {
      older += length;
      passed = length;
    }
    if (operation !== Operation.Delete) {
      for (let i = 0; i < length && length === passed; i++) {
        pair(older - length + i, newer + i);
      }
      newer += length;
      passed = 0;
    }
  }

  // Each of the others has become the one that is most like it.
  const likeness = (a: string, b: string) => sharedEnds(a, b).reduce((start, end) => start + end);
  for (const [index, text] of added.size ? before.entries() : []) {
    if (!pairs.has(index) && added.size) {
      const scores = Array.from(added, candidate => [likeness(text, after[candidate]), candidate]);
      pair(index, scores.reduce((best, score) => (score[0] > best[0] ? score : best))[1]);
    }
  }
  return pairs;
}
