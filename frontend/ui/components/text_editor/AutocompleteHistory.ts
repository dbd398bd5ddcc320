import type {Setting} from '#core/common/settings/Settings.ts';
import {newestThatFit} from '#core/platform/ArrayUtilities.ts';

const MAX_STORED_ENTRIES = 300;

/** In characters, of all entries together. The browser stores some 5 million for everything that the user keeps. */
const MAX_STORED_LENGTH = 1_000_000;

/** The texts sent from a prompt, and which of them the prompt shows now. The newest ones are stored in the setting. */
export class AutocompleteHistory {
  readonly #setting: Setting<string[]>;
  /** Oldest first. */
  #entries: string[];
  /** Counted from the end; at 1 the prompt shows its own text. */
  #position = 1;
  /** Whether the last entry is the unsent text that the prompt showed before it went back. */
  #hasUnsentText = false;

  constructor(setting: Setting<string[]>) {
    this.#setting = setting;
    this.#entries = [...setting.get()];
  }

  clear(): void {
    this.#entries = [];
    this.#setting.set([]);
    this.#position = 1;
    this.#hasUnsentText = false;
  }

  length(): number {
    return this.#entries.length;
  }

  pushHistoryItem(text: string): void {
    this.#dropUnsentText();
    this.#position = 1;
    if (text !== this.#entries.at(-1)) {
      this.#entries.push(text);
    }
    const newest = this.#entries.slice(-MAX_STORED_ENTRIES);
    this.#setting.set(newestThatFit(newest, MAX_STORED_LENGTH, ({length}) => length));
  }

  #dropUnsentText(): void {
    if (this.#hasUnsentText) {
      this.#entries.pop();
      this.#hasUnsentText = false;
    }
  }

  /** The next older entry. The first step back keeps the given text, so that `next` can bring it back. */
  previous(currentText: string): string | undefined {
    if (this.#position > this.#entries.length) {
      return undefined;
    }
    if (this.#position === 1) {
      this.#dropUnsentText();
      this.#entries.push(currentText);
      this.#hasUnsentText = true;
    }
    this.#position++;
    return this.#entries.at(-this.#position);
  }

  next(): string | undefined {
    if (this.#position === 1) {
      return undefined;
    }
    this.#position--;
    return this.#entries.at(-this.#position);
  }

  /** Newest first. */
  matchingEntries(prefix: string, limit = 50): Set<string> {
    const entries = new Set<string>();
    for (let index = this.#entries.length - 1; index >= 0 && entries.size < limit; index--) {
      if (this.#entries[index].startsWith(prefix)) {
        entries.add(this.#entries[index]);
      }
    }
    return entries;
  }
}
