/**
 * Combines the edits of two windows that both started from the `known` entries: `mine` is what this window wants to
 * store, `stored` what the other one has stored meanwhile. Equal entries are those with the same JSON.
 */
export function mergeLists(known: readonly unknown[], mine: readonly unknown[], stored: readonly unknown[]): unknown[] {
  // What both have added or removed counts once.
  const added = without(without(stored, known), without(mine, known));
  const removed = without(without(known, stored), without(known, mine));
  return [...without(mine, removed), ...added];
}

/** Each of the others takes away one entry, so that a list may hold the same entry several times. */
function without(entries: readonly unknown[], others: readonly unknown[]): unknown[] {
  const counts = new Map<string, number>();
  for (const other of others) {
    const text = JSON.stringify(other);
    counts.set(text, (counts.get(text) ?? 0) + 1);
  }
  return entries.filter(entry => {
    const text = JSON.stringify(entry);
    const count = counts.get(text) ?? 0;
    counts.set(text, count - 1);
    return count <= 0;
  });
}
