/**
 * A module worker. Messages sent before the worker has reported "workerReady" wait and arrive in order. A worker that
 * can't start is reported to `onerror`.
 */
export class WorkerWrapper {
  readonly #worker: Worker;
  readonly #ready: Promise<void>;
  #disposed = false;

  private constructor(url: URL | string) {
    this.#worker = new Worker(url, {type: 'module'});
    this.#ready = new Promise(resolve => {
      this.#worker.onmessage = event => {
        console.assert(event.data === 'workerReady');
        this.#worker.onmessage = null;
        resolve();
      };
    });
  }

  static fromURL(url: URL | string): WorkerWrapper {
    return new WorkerWrapper(url);
  }

  postMessage(message: unknown, transferList: Transferable[] = []): void {
    void this.#ready.then(() => {
      if (!this.#disposed) {
        this.#worker.postMessage(message, transferList);
      }
    });
  }

  dispose(): void {
    this.#disposed = true;
    void this.#ready.then(() => this.#worker.terminate());
  }

  terminate(): void {
    this.dispose();
  }

  // biome-ignore lint/suspicious/noExplicitAny: as the page's own workers type what arrives
  set onmessage(listener: (event: MessageEvent<any>) => void) {
    void this.#ready.then(() => {
      this.#worker.onmessage = listener;
    });
  }

  set onerror(listener: (event: ErrorEvent) => void) {
    this.#worker.onerror = listener;
  }
}
