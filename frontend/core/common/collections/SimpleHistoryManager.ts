/**
 * Keeps a list of visited places and the index of the active one, which is -1 while the list is
 * empty. Going back or forward moves the index to the nearest valid entry and reveals it. Pushes
 * and filtering are ignored while a lock is held.
 */
export interface HistoryEntry {
  valid(): boolean;
  reveal(): void;
}

/** Back and forward through at most `historyDepth` places. */
export class SimpleHistoryManager {
  readonly #historyDepth: number;
  #entries: HistoryEntry[] = [];
  #activeEntryIndex = -1;
  #readOnlyLocks = 0;

  constructor(historyDepth: number) {
    this.#historyDepth = historyDepth;
  }

  readOnlyLock(): void {
    // Locks are counted, so nested ones work; each needs its own release.
    this.#readOnlyLocks++;
  }

  releaseReadOnlyLock(): void {
    this.#readOnlyLocks--;
  }

  readOnly(): boolean {
    return this.#readOnlyLocks > 0;
  }

  getPreviousValidIndex(): number {
    return this.#findValidIndex(-1);
  }

  getNextValidIndex(): number {
    return this.#findValidIndex(1);
  }

  #findValidIndex(step: 1 | -1): number {
    // Invalid entries are skipped but stay in the list, as they may be valid at a later call.
    for (let i = this.#activeEntryIndex + step; i >= 0 && i < this.#entries.length; i += step) {
      if (this.#entries[i].valid()) {
        return i;
      }
    }
    return -1;
  }

  filterOut(predicate: (entry: HistoryEntry) => boolean): void {
    if (this.readOnly()) {
      return;
    }
    const removed = this.#entries.map(predicate);
    // The index must move down by the number of entries removed up to and including the active
    // one. With a, b, c, d and c active, removing a and c gives 2 - 2 = 0, which is b in the new
    // list.
    const removedUpToActive = removed.slice(0, this.#activeEntryIndex + 1).filter(Boolean).length;
    this.#entries = this.#entries.filter((_entry, index) => !removed[index]);
    this.#activeEntryIndex = this.#entries.length ? Math.max(0, this.#activeEntryIndex - removedUpToActive) : -1;
  }

  empty(): boolean {
    return !this.#entries.length;
  }

  active(): HistoryEntry | null {
    return this.#entries[this.#activeEntryIndex] ?? null;
  }

  push(entry: HistoryEntry): void {
    if (this.readOnly()) {
      return;
    }
    // A new place cuts off everything after the active one.
    this.#entries.splice(this.#activeEntryIndex + 1, Number.POSITIVE_INFINITY, entry);
    if (this.#entries.length > this.#historyDepth) {
      // One push adds one entry, so dropping the oldest is enough to keep the limit.
      this.#entries.shift();
    }
    this.#activeEntryIndex = this.#entries.length - 1;
  }

  canRollback(): boolean {
    return this.getPreviousValidIndex() >= 0;
  }

  canRollover(): boolean {
    return this.getNextValidIndex() >= 0;
  }

  rollback(): boolean {
    return this.#activate(this.getPreviousValidIndex());
  }

  rollover(): boolean {
    return this.#activate(this.getNextValidIndex());
  }

  #activate(index: number): boolean {
    if (index === -1) {
      return false;
    }
    // Revealing a place usually pushes it, which would cut off the way forward here.
    this.readOnlyLock();
    try {
      // Set before the reveal, so that active() already gives the new place while it runs.
      this.#activeEntryIndex = index;
      this.#entries[index].reveal();
    } finally {
      this.releaseReadOnlyLock();
    }
    return true;
  }
}
