import type {Completion} from '@codemirror/autocomplete';

/** Completions in order. Of two with one label the first stays: the nearer name hides the farther. */
export class CompletionSet {
  readonly #byLabel: Map<string, Completion>;

  constructor(completions: Iterable<Completion> = []) {
    this.#byLabel = new Map();
    for (const completion of completions) {
      this.add(completion);
    }
  }

  get completions(): Completion[] {
    return [...this.#byLabel.values()];
  }

  add(completion: Completion): void {
    if (!this.#byLabel.has(completion.label)) {
      this.#byLabel.set(completion.label, completion);
    }
  }

  copy(): CompletionSet {
    return new CompletionSet(this.#byLabel.values());
  }
}
