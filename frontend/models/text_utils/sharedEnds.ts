type Sequence = string | readonly string[];

/** How many characters or items two texts or lists have in common at the start, and how many at the end of the rest. */
export function sharedEnds<T extends Sequence>(a: T, b: T): [start: number, end: number] {
  const shorter = Math.min(a.length, b.length);
  let start = 0;
  while (start < shorter && a[start] === b[start]) {
    start++;
  }
  let end = 0;
  while (end < shorter - start && a[a.length - 1 - end] === b[b.length - 1 - end]) {
    end++;
  }
  return [start, end];
}
