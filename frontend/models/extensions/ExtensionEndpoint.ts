/**
 * Exchanges messages with a plugin over a MessagePort and pairs each answer with its request. A
 * request gets a number, and its promise callbacks wait in a map under that number until an answer
 * takes them out or disconnect() rejects them. Messages that name an event go to the subclass
 * instead.
 */
interface PendingRequest {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

interface ExtensionMessage {
  event?: string;
  requestId?: number;
  result?: unknown;
  error?: {message?: string};
}

/**
 * Sends requests to one plugin of an extension. They have no time limit: each settles with its answer, or fails when
 * the endpoint disconnects.
 */
export abstract class ExtensionEndpoint {
  readonly #port: MessagePort;
  #nextRequestId = 0;
  readonly #pendingRequests = new Map<number, PendingRequest>();
  #disconnected = false;

  constructor(port: MessagePort) {
    this.#port = port;
    port.onmessage = ({data}) => this.#onMessage(data ?? {});
  }

  sendRequest<Result>(method: string, parameters: object): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (this.#disconnected) {
        reject(disconnectedError());
        return;
      }
      const requestId = this.#nextRequestId++;
      this.#port.postMessage({requestId, method, parameters});
      // Stored only after posting: if the parameters can't be cloned, postMessage throws, the
      // promise rejects and no entry stays behind. The answer can't come too early, because
      // messages arrive in a later task.
      this.#pendingRequests.set(requestId, {resolve: result => resolve(result as Result), reject});
    });
  }

  disconnect(): void {
    this.#disconnected = true;
    for (const {reject} of this.#pendingRequests.values()) {
      reject(disconnectedError());
    }
    this.#pendingRequests.clear();
    this.#port.close();
  }

  protected abstract handleEvent(message: {event: string}): void;

  #onMessage({event, requestId, result, error}: ExtensionMessage): void {
    if (event !== undefined) {
      this.handleEvent({event});
      return;
    }
    const pending = this.#pendingRequests.get(requestId!);
    if (!pending) {
      console.error(`No pending request ${requestId}`);
      return;
    }
    // Removed before it settles, so a second answer with the same number is only logged.
    this.#pendingRequests.delete(requestId!);
    if (error) {
      pending.reject(new Error(error.message));
    } else {
      pending.resolve(result);
    }
  }
}

function disconnectedError(): Error {
  return new Error('Extension endpoint disconnected');
}
