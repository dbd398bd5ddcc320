/*
 * Turns a partly typed filter word into suggestions. Without a colon the word is matched with the
 * fixed keys, behind one with the values that `addItem` has collected for that key. `clear`
 * forgets the values but not the keys.
 */
import type {Suggestions} from './SuggestBox.ts';

/** Sorts the values of a key in place. */
export type ValueSorter = (key: string, values: string[]) => void;

/** Completes filter texts of keys and values, as `method:GET`, from what its owner has recorded. */
export class FilterSuggestionBuilder {
  readonly #keys: readonly string[];
  readonly #valueSorter: ValueSorter;
  readonly #valuesOfKey = new Map<string, Set<string>>();

  constructor(keys: readonly string[], valueSorter: ValueSorter = (_key, values) => values.sort()) {
    this.#keys = keys;
    this.#valueSorter = valueSorter;
  }

  async completions(_textBefore: string, word: string, force?: boolean): Promise<Suggestions> {
    if (!word && !force) {
      return [];
    }
    // "-Method:p" splits into "-", the key "method" and the prefix "p", and gives "-method:POST"
    // and "-method:PUT" if those are recorded.
    const negation = word.startsWith('-') ? '-' : '';
    const term = word.slice(negation.length);
    const startsWith = (text: string, start: string): boolean => text.toLowerCase().startsWith(start.toLowerCase());
    const colon = term.indexOf(':');
    if (colon === -1) {
      return this.#keys.filter(key => startsWith(key, term)).map(key => ({text: `${negation}${key}:`}));
    }
    const key = term.slice(0, colon).toLowerCase();
    const prefix = term.slice(colon + 1);
    // A copy, because the sorter works in place; a key without values gives an empty list.
    const values = [...(this.#valuesOfKey.get(key) ?? [])];
    this.#valueSorter(key, values);
    // A value typed in full has nothing left to complete, but the case counts: "method:get" still
    // offers "method:GET".
    return values
      .filter(value => startsWith(value, prefix) && value !== prefix)
      .map(value => ({text: `${negation}${key}:${value}`}));
  }

  /** Keys are recorded in lower case. */
  addItem(key: string, value: string): void {
    if (!value) {
      return;
    }
    let values = this.#valuesOfKey.get(key);
    if (!values) {
      values = new Set();
      this.#valuesOfKey.set(key, values);
    }
    values.add(value);
  }

  clear(): void {
    this.#valuesOfKey.clear();
  }
}
