/*
 * Keeps two views of the same words: a map from word to count, and a trie that holds a word once
 * while its count is above 0. Prefix queries go to the trie.
 */
import {Trie} from './Trie.ts';

/** Counts words and finds them by their beginnings. */
export class TextDictionary {
  readonly words = new Map<string, number>();
  readonly index = Trie.newStringTrie();

  addWord(word: string): void {
    const count = this.wordCount(word);
    this.words.set(word, count + 1);
    // The trie would count a second `add` again, but `remove` undoes just one, so nodes would be
    // left behind.
    if (!count) {
      this.index.add(word);
    }
  }

  removeWord(word: string): void {
    const count = this.wordCount(word);
    if (count > 1) {
      this.words.set(word, count - 1);
    } else if (count === 1) {
      this.words.delete(word);
      this.index.remove(word);
    }
  }

  wordsWithPrefix(prefix: string): string[] {
    return this.index.words(prefix);
  }

  hasWord(word: string): boolean {
    return this.words.has(word);
  }

  wordCount(word: string): number {
    return this.words.get(word) ?? 0;
  }

  reset(): void {
    this.words.clear();
    this.index.clear();
  }
}
