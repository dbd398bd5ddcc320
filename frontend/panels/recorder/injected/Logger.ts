/** Logs in the page's console, or nowhere. */
export class ClientLogger {
  readonly #isDebugging: boolean;

  constructor(level: 'debug' | 'silent') {
    this.#isDebugging = level === 'debug';
  }

  log(...values: unknown[]): void {
    if (this.#isDebugging) {
      console.log(...values);
    }
  }

  /**
   * Runs the action once and returns its result in either mode.
   */
  timed<T>(label: string, action: () => T): T {
    if (!this.#isDebugging) {
      return action();
    }
    console.time(label);
    try {
      return action();
    } finally {
      // Stops the timer also if the action throws, so the label is free for the next call.
      console.timeEnd(label);
    }
  }
}
