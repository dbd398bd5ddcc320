/** How a trie splits words and joins them again. */
interface WordType<E, W extends Iterable<E> & {readonly length: number}> {
  empty(): W;
  append(word: W, element: E): W;
  slice(word: W, start: number, end: number): W;
}

/** A prefix tree over texts or lists. Node 0 is the root; freed nodes are used again. */
export class Trie<E, W extends Iterable<E> & {readonly length: number}> {
  readonly #type: WordType<E, W>;
  /**
   * For each node, the child reached by each element. Elements are matched as Map keys, so objects
   * in a list are equal only when they are the same object.
   */
  #edges: Array<Map<E, number>> = [];
  #isWord: boolean[] = [];
  /** How many stored words pass through each node. */
  #wordsInSubtree: number[] = [];
  #freeNodes: number[] = [];
  /**
   * The number of node ids handed out, freed ones included; also the next new id.
   */
  #size = 0;

  private constructor(type: WordType<E, W>) {
    this.#type = type;
    this.clear();
  }

  static newStringTrie(): Trie<string, string> {
    return new Trie<string, string>({
      empty: () => '',
      append: (word, element) => word + element,
      slice: (word, start, end) => word.slice(start, end),
    });
  }

  static newArrayTrie<T>(): Trie<T, T[]> {
    return new Trie<T, T[]>({
      empty: () => [],
      // Copies the list, since sibling branches in `#collect` extend the same prefix.
      append: (word, element) => [...word, element],
      slice: (word, start, end) => word.slice(start, end),
    });
  }

  /**
   * The word must not be stored yet: a second call raises the counts again, while `remove` lowers
   * them once and then finds no word.
   */
  add(word: W): void {
    let node = 0;
    this.#wordsInSubtree[0]++;
    for (const element of elementsOf<E, W>(word)) {
      let next = this.#edges[node].get(element);
      if (next === undefined) {
        next = this.#freeNodes.pop() ?? this.#size++;
        this.#resetNode(next);
        this.#edges[node].set(element, next);
      }
      this.#wordsInSubtree[next]++;
      node = next;
    }
    this.#isWord[node] = true;
  }

  remove(word: W): boolean {
    // Checked before the counts change: with just 'abc' stored, removing 'ab' must not lower the
    // counts of 'a' and 'b'.
    if (!this.has(word)) {
      return false;
    }
    let node = 0;
    this.#wordsInSubtree[0]--;
    for (const element of elementsOf<E, W>(word)) {
      const next = this.#edges[node].get(element)!;
      // A count of 0 means that no other word uses this node. The walk goes on through the
      // detached node, whose edges stay readable until its id is used again, so the rest of the
      // branch is freed as well. With 'ab' and 'abc' stored, removing 'abc' frees just the last
      // node.
      if (!--this.#wordsInSubtree[next]) {
        this.#edges[node].delete(element);
        this.#freeNodes.push(next);
      }
      node = next;
    }
    this.#isWord[node] = false;
    return true;
  }

  has(word: W): boolean {
    const node = this.#findNode(word);
    return node !== null && this.#isWord[node];
  }

  words(prefix: W = this.#type.empty()): W[] {
    const results: W[] = [];
    const start = this.#findNode(prefix);
    if (start !== null) {
      this.#collect(start, prefix, results);
    }
    return results;
  }

  /** The longest prefix of the word that is a stored word itself or, unless `fullWordOnly`, the prefix of one. */
  longestPrefix(word: W, fullWordOnly: boolean): W {
    // `walked` counts the elements followed, `length` those up to the last acceptable node. With
    // 'a' and 'abc' stored, 'abd' walks 2 elements: the result is 'a' for full words and 'ab'
    // otherwise. Without a match it is the empty word.
    let node = 0;
    let length = 0;
    let walked = 0;
    for (const element of elementsOf<E, W>(word)) {
      const next = this.#edges[node].get(element);
      if (next === undefined) {
        break;
      }
      node = next;
      walked++;
      if (!fullWordOnly || this.#isWord[node]) {
        length = walked;
      }
    }
    return this.#type.slice(word, 0, length);
  }

  clear(): void {
    this.#size = 1;
    this.#edges = [];
    this.#isWord = [];
    this.#wordsInSubtree = [];
    this.#freeNodes = [];
    this.#resetNode(0);
  }

  #resetNode(node: number): void {
    this.#edges[node] = new Map();
    this.#isWord[node] = false;
    this.#wordsInSubtree[node] = 0;
  }

  #findNode(prefix: W): number | null {
    let node = 0;
    for (const element of elementsOf<E, W>(prefix)) {
      const next = this.#edges[node].get(element);
      if (next === undefined) {
        return null;
      }
      node = next;
    }
    return node;
  }

  /**
   * Goes depth first: a word comes before its extensions, and branches follow the order in which
   * their edges were added.
   */
  #collect(node: number, prefix: W, results: W[]): void {
    if (this.#isWord[node]) {
      results.push(prefix);
    }
    for (const [element, next] of this.#edges[node]) {
      this.#collect(next, this.#type.append(prefix, element), results);
    }
  }
}

/** Reads by index, because iterating over a text would join surrogate pairs and lengths would no longer match. */
function* elementsOf<E, W extends Iterable<E> & {readonly length: number}>(word: W): Generator<E> {
  for (let i = 0; i < word.length; ++i) {
    yield (word as unknown as ArrayLike<E>)[i];
  }
}
