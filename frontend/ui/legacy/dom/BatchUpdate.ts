// Work that many changes ask for and that one run after them does.

class PostponedCalls {
  readonly #methodsOf = new Map<object, Set<() => void>>();
  readonly #runsByItself: boolean;

  constructor(runsByItself: boolean) {
    this.#runsByItself = runsByItself;
  }

  add(object: object, method: () => void): void {
    const isFirst = !this.#methodsOf.size;
    let methods = this.#methodsOf.get(object);
    if (!methods) {
      methods = new Set();
      this.#methodsOf.set(object, methods);
    }
    methods.add(method);
    if (isFirst && this.#runsByItself) {
      this.schedule();
    }
  }

  schedule(): void {
    if (this.#methodsOf.size) {
      window.requestAnimationFrame(() => this.#run());
    }
  }

  #run(): void {
    const calls = [...this.#methodsOf];
    this.#methodsOf.clear();
    for (const [object, methods] of calls) {
      for (const method of methods) {
        method.call(object);
      }
    }
  }
}

let depth = 0;
let batch: PostponedCalls | null = null;
const unbatched = new PostponedCalls(true);

/** Until the matching `endBatchUpdate` no postponed call runs. */
export function startBatchUpdate(): void {
  if (!depth++) {
    batch = new PostponedCalls(false);
  }
}

export function endBatchUpdate(): void {
  if (--depth) {
    return;
  }
  batch?.schedule();
  batch = null;
}

/** Calls the method once in the next frame, or in the first one after the current batch, however often it is asked for. */
export function invokeOnceAfterBatchUpdate(object: object, method: () => void): void {
  (batch ?? unbatched).add(object, method);
}
