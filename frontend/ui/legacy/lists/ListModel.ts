import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as ArrayUtilities from '#core/platform/ArrayUtilities.ts';

export const Events = {ItemsReplaced: 'ItemsReplaced'} as const;

/** One contiguous replacement: `inserted` new items stand from `index` on, where `removed` stood before. */
export interface ItemsReplacedEvent<T> {
  index: number;
  removed: T[];
  inserted: number;
  /** Asks lists to keep their selection at the same index. */
  keepSelectedIndex?: boolean;
}

export interface EventTypes<T> {
  ItemsReplaced: ItemsReplacedEvent<T>;
}

// From this many new items on, a splice with one argument for each could overflow the stack.
const LARGE_REPLACEMENT = 10_000;

/** An ordered sequence that announces every change as one replacement. */
export class ListModel<T> extends ObjectWrapper<EventTypes<T>> implements Iterable<T> {
  #items: T[];

  /** Adopts the given array as its storage. */
  constructor(items: T[] = []) {
    super();
    this.#items = items;
  }

  [Symbol.iterator](): Iterator<T> {
    return this.#items[Symbol.iterator]();
  }

  get length(): number {
    return this.#items.length;
  }

  at(index: number): T {
    return this.#items[index] as T;
  }

  every(callback: (item: T) => boolean): boolean {
    return this.#items.every(callback);
  }

  filter(callback: (item: T) => boolean): T[] {
    return this.#items.filter(callback);
  }

  find(callback: (item: T) => boolean): T | undefined {
    return this.#items.find(callback);
  }

  findIndex(callback: (item: T) => boolean): number {
    return this.#items.findIndex(callback);
  }

  some(callback: (item: T) => boolean): boolean {
    return this.#items.some(callback);
  }

  indexOf(value: T, fromIndex?: number): number {
    return this.#items.indexOf(value, fromIndex);
  }

  join(separator?: string): string {
    return this.#items.join(separator);
  }

  slice(start?: number, end?: number): T[] {
    return this.#items.slice(start, end);
  }

  insert(index: number, value: T): void {
    this.#items.splice(index, 0, value);
    this.#replaced(index, [], 1);
  }

  /** Keeps a sorted model sorted; the new item goes before those that compare equal to it. */
  insertWithComparator(value: T, comparator: (a: T, b: T) => number): void {
    this.insert(ArrayUtilities.lowerBound(this.#items, value, comparator), value);
  }

  remove(index: number): T {
    const removed = this.#items.splice(index, 1);
    this.#replaced(index, removed, 0);
    return removed[0] as T;
  }

  replace(index: number, value: T, keepSelectedIndex?: boolean): T {
    const oldValue = this.#items[index] as T;
    this.#items[index] = value;
    this.#replaced(index, [oldValue], 1, keepSelectedIndex);
    return oldValue;
  }

  /** Puts `items` in the place of the items from `from` up to, not including, `to`. */
  replaceRange(from: number, to: number, items: T[]): T[] {
    let removed: T[];
    if (items.length < LARGE_REPLACEMENT) {
      removed = this.#items.splice(from, to - from, ...items);
    } else {
      removed = this.#items.slice(from, to);
      this.#items = this.#items.slice(0, from).concat(items, this.#items.slice(to));
    }
    this.#replaced(from, removed, items.length);
    return removed;
  }

  /** Adopts the given array as its storage. */
  replaceAll(items: T[]): T[] {
    const oldItems = this.#items.slice();
    this.#items = items;
    this.#replaced(0, oldItems, items.length);
    return oldItems;
  }

  #replaced(index: number, removed: T[], inserted: number, keepSelectedIndex?: boolean): void {
    this.dispatchEventToListeners(Events.ItemsReplaced, {
      index,
      removed,
      inserted,
      ...(keepSelectedIndex !== undefined && {keepSelectedIndex}),
    });
  }
}
