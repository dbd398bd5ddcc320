/** Negative when `a` sorts before `b`, positive when it sorts after it, 0 when they are equal. */
export type Comparator<A, B = A> = (a: A, b: B) => number;

export function DEFAULT_COMPARATOR<T extends number | string | bigint>(a: T, b: T): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

/** Removes the element in place: all its occurrences or only the first. Returns whether there was one. */
export function removeElement<T>(array: T[], element: T, firstOnly = false): boolean {
  let index = array.indexOf(element);
  if (index === -1) {
    return false;
  }
  if (firstOnly) {
    array.splice(index, 1);
    return true;
  }
  for (let i = index + 1; i < array.length; ++i) {
    if (array[i] !== element) {
      array[index++] = array[i];
    }
  }
  array.length = index;
  return true;
}

/** The first index from `left` on for which `isBehind` is true. From there on it must be true for all indexes. */
function bisect(left: number, right: number, isBehind: (index: number) => boolean): number {
  let low = left;
  let high = right;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (isBehind(middle)) {
      high = middle;
    } else {
      low = middle + 1;
    }
  }
  return low;
}

/** The first index in [left, right) whose element does not sort before the needle; `right` when there is none. */
export function lowerBound(array: ArrayLike<number>, needle: number, comparator?: Comparator<number>): number;
export function lowerBound<S, T>(
  array: ArrayLike<T>,
  needle: S,
  comparator: Comparator<S, T>,
  left?: number,
  right?: number,
): number;
export function lowerBound<S, T>(
  array: ArrayLike<T>,
  needle: S,
  comparator: Comparator<S, T> = DEFAULT_COMPARATOR as unknown as Comparator<S, T>,
  left = 0,
  right = array.length,
): number {
  return bisect(left, right, index => comparator(needle, array[index]) <= 0);
}

/** The first index in [left, right) whose element sorts after the needle; `right` when there is none. */
export function upperBound(array: ArrayLike<number>, needle: number, comparator?: Comparator<number>): number;
export function upperBound<S, T>(
  array: ArrayLike<T>,
  needle: S,
  comparator: Comparator<S, T>,
  left?: number,
  right?: number,
): number;
export function upperBound<S, T>(
  array: ArrayLike<T>,
  needle: S,
  comparator: Comparator<S, T> = DEFAULT_COMPARATOR as unknown as Comparator<S, T>,
  left = 0,
  right = array.length,
): number {
  return bisect(left, right, index => comparator(needle, array[index]) < 0);
}

/** The index of an element that compares equal, or a negative number. */
export function binaryIndexOf<S, T>(array: ArrayLike<T>, needle: S, comparator: Comparator<S, T>): number {
  const index = lowerBound(array, needle, comparator);
  return index < array.length && comparator(needle, array[index]) === 0 ? index : -1;
}

/**
 * The index of the first element that passes the test, or null. The test must fail for a leading run of elements and
 * pass for all others.
 */
export function nearestIndexFromBeginning<T>(array: ArrayLike<T>, test: (element: T) => boolean): number | null {
  const index = bisect(0, array.length, i => test(array[i]));
  return index < array.length ? index : null;
}

/**
 * The index of the last element that passes the test, or null. The test must pass for a leading run of elements and
 * fail for all others.
 */
export function nearestIndexFromEnd<T>(array: ArrayLike<T>, test: (element: T) => boolean): number | null {
  const index = bisect(0, array.length, i => !test(array[i])) - 1;
  return index >= 0 ? index : null;
}

function combineOrdered<T>(first: readonly T[], second: readonly T[], comparator: Comparator<T>, all: boolean): T[] {
  const result: T[] = [];
  let i = 0;
  let j = 0;
  while (i < first.length && j < second.length) {
    const order = comparator(first[i], second[j]);
    if (all || order === 0) {
      result.push(order <= 0 ? first[i] : second[j]);
    }
    if (order <= 0) {
      i++;
    }
    if (order >= 0) {
      j++;
    }
  }
  return all ? result.concat(first.slice(i), second.slice(j)) : result;
}

/** The ordered union of two ordered lists. Elements that are in both appear once. */
export function mergeOrdered<T>(first: readonly T[], second: readonly T[], comparator: Comparator<T>): T[] {
  return combineOrdered(first, second, comparator, true);
}

/** The elements that two ordered lists have in common, in order. */
export function intersectOrdered<T>(first: readonly T[], second: readonly T[], comparator: Comparator<T>): T[] {
  return combineOrdered(first, second, comparator, false);
}

function swap<T>(array: T[], i: number, j: number): void {
  const element = array[i];
  array[i] = array[j];
  array[j] = element;
}

/**
 * Sorts the elements from `left` to `right` (inclusive) only as far as needed for the positions from `windowLeft` to
 * `windowRight` to hold what a full sort would put there. That is enough to show one screen of a long list.
 */
export function sortRange<T>(
  array: T[],
  comparator: Comparator<T>,
  left: number,
  right: number,
  windowLeft: number,
  windowRight: number,
): T[] {
  if (left === 0 && right === array.length - 1 && windowLeft <= 0 && windowRight >= right) {
    return array.sort(comparator);
  }
  // Partitions are kept in a list rather than on the call stack, which an unfavourable order could exhaust.
  const pending = [[left, right]];
  for (let range = pending.pop(); range; range = pending.pop()) {
    const [low, high] = range;
    if (low >= high || high < windowLeft || low > windowRight) {
      continue;
    }
    const pivot = array[low + Math.floor(Math.random() * (high - low + 1))];
    let less = low;
    let greater = high;
    for (let i = low; i <= greater; ) {
      const order = comparator(array[i], pivot);
      if (order < 0) {
        swap(array, i++, less++);
      } else if (order > 0) {
        swap(array, i, greater--);
      } else {
        i++;
      }
    }
    pending.push([low, less - 1], [greater + 1, high]);
  }
  return array;
}

/**
 * The newest of the entries, which are sorted from old to new, that fit into the room together. One that is too long is
 * replaced with what `shorten` makes of it, or else passed over, rather than give up the older ones for it.
 */
export function newestThatFit<T>(
  entries: readonly T[],
  room: number,
  sizeOf: (entry: T) => number,
  shorten = (entry: T): T => entry,
): T[] {
  let left = room;
  const fitting: T[] = [];
  for (const whole of entries.toReversed()) {
    const entry = sizeOf(whole) > left ? shorten(whole) : whole;
    if (sizeOf(entry) <= left) {
      left -= sizeOf(entry);
      fitting.unshift(entry);
    }
  }
  return fitting;
}
