import {lineDiff, Operation} from '#models/text_utils/TextDiff.ts';

/**
 * Tells which style sheet of a later list each one of a list has become, by their indexes. Some may have been added,
 * deleted, moved or edited.
 */
export function pairStyleSheets(before: readonly string[], after: readonly string[]): Map<number, number> {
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

  // Of the others, those that share the most selectors and declarations which no other new one has.
  const owners = new Map<string, number>();
  for (const index of added) {
    for (const part of partsOf(after[index])) {
      owners.set(part, owners.has(part) ? -1 : index);
    }
  }
  const likenesses = [...before.keys()].flatMap(index => {
    const counts = new Map<number, number>();
    for (const part of owners.size && !pairs.has(index) ? partsOf(before[index]) : []) {
      const owner = owners.get(part) ?? -1;
      counts.set(owner, (counts.get(owner) ?? 0) + 1);
    }
    return Array.from(counts, ([candidate, count]) => ({index, candidate, count}));
  });
  for (const {index, candidate} of likenesses.sort((a, b) => b.count - a.count)) {
    if (!pairs.has(index) && added.has(candidate)) {
      pair(index, candidate);
    }
  }
  return pairs;
}

const partsOf = (text: string): Set<string> => new Set(text.match(/[^{};\s][^{};]*/g));
