/** A module worker. What is sent to it before it has reported "workerReady" waits and arrives in order. */
export class WorkerWrapper {
  readonly #worker: Promise<Worker>;
  #disposed = false;

  private constructor(url: URL | string) {
    this.#worker = new Promise(resolve => {
      const worker = new Worker(url, {type: 'module'});
      worker.onmessage = event => {
        console.assert(event.data === 'workerReady');
        worker.onmessage = null;
        resolve(worker);
      };
    });
  }

  static fromURL(url: URL | string): WorkerWrapper {
    return new WorkerWrapper(url);
  }

  postMessage(message: unknown, transferList: Transferable[] = []): void {
    void this.#worker.then(worker => {
      if (!this.#disposed) {
        worker.postMessage(message, transferList);
      }
    });
  }

  dispose(): void {
    this.#disposed = true;
    void this.#worker.then(worker => worker.terminate());
  }

  terminate(): void {
    this.dispose();
  }

  // biome-ignore lint/suspicious/noExplicitAny: as the page's own workers type what arrives
  set onmessage(listener: (event: MessageEvent<any>) => void) {
    void this.#worker.then(worker => {
      worker.onmessage = listener;
    });
  }

  set onerror(listener: (event: ErrorEvent) => void) {
    void this.#worker.then(worker => {
      worker.onerror = listener;
    });
  }
}
