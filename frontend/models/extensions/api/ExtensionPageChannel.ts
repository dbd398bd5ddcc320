/*
 * Links an extension page to the inspector through a message channel, one end of which is sent to
 * the inspector's window on creation. Commands go out either without an answer or with a number
 * under which their promise waits. Incoming messages are answers, which settle those promises, or
 * notifications, which go to the listeners of their topic.
 */
import {
  type CallbackMessage,
  type CommandFields,
  type CommandName,
  type NotificationMessage,
  REGISTRATION_MESSAGE,
} from '#models/extensions/protocol.ts';

interface PendingRequest {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

interface FailureRecord {
  isError?: boolean;
  code: string;
  description: string;
  details: unknown[];
}

type Listener = (...args: unknown[]) => void;

/** The page may be in a frame of another page of the extension. */
function inspectorWindow(): Window {
  let ancestor = window.parent;
  // Climbs while the ancestor has this page's origin and stops at the first foreign one. The top
  // window is its own parent, which ends the loop there.
  while (ancestor !== ancestor.parent && hasOwnOrigin(ancestor)) {
    ancestor = ancestor.parent;
  }
  return ancestor;
}

function hasOwnOrigin(other: Window): boolean {
  try {
    // Reading the location of a window from another origin throws, which counts as a foreign
    // origin.
    return other.location.origin === location.origin;
  } catch {
    return false;
  }
}

/** The connection of an extension page to the inspector. */
export class ExtensionPageChannel {
  readonly #port: MessagePort;
  readonly #objectIdPrefix: string;
  readonly #requests = new Map<number, PendingRequest>();
  readonly #listeners = new Map<string, Set<Listener>>();
  #lastRequestId = 0;
  #lastObjectId = 0;

  constructor(injectedScriptId: string | number) {
    this.#objectIdPrefix = `${location.origin}/${injectedScriptId}/`;
    const {port1, port2} = new MessageChannel();
    this.#port = port1;
    port1.onmessage = ({data}: MessageEvent<CallbackMessage | NotificationMessage>) => {
      if (data.command === 'callback') {
        this.#onAnswer(data);
      } else {
        // Loops over a copy, so that listeners may add or remove listeners meanwhile. One added
        // now first hears the next message.
        for (const listener of [...(this.#listeners.get(data.topic) ?? [])]) {
          listener(...data.arguments);
        }
      }
    };
    inspectorWindow().postMessage(REGISTRATION_MESSAGE, '*', [port2]);
  }

  /** An id that is unique among the objects of all extensions. */
  nextObjectId(): string {
    // The first id looks like "<origin>/<script id>/1".
    return this.#objectIdPrefix + ++this.#lastObjectId;
  }

  /** For commands whose answer nobody needs. */
  post<Name extends CommandName>(command: Name, fields: CommandFields[Name]): void {
    this.#port.postMessage({command, ...fields});
  }

  request<Answer = void, Name extends CommandName = CommandName>(
    command: Name,
    fields: CommandFields[Name],
    transfers: Transferable[] = [],
  ): Promise<Answer> {
    return new Promise((resolve, reject) => {
      const requestId = ++this.#lastRequestId;
      this.#port.postMessage({command, requestId, ...fields}, transfers);
      // Comes after posting, so that a command that can't be cloned rejects its promise and leaves
      // no entry.
      this.#requests.set(requestId, {resolve: answer => resolve(answer as Answer), reject});
    });
  }

  #onAnswer({requestId, result}: CallbackMessage): void {
    const request = this.#requests.get(requestId);
    this.#requests.delete(requestId);
    const {isError, code, description, details} = (result ?? {}) as FailureRecord;
    // An answer without a result is a success too, hence the empty object above.
    if (!isError) {
      request?.resolve(result);
      return;
    }
    const remaining = [...details];
    // "Object not found: %s" with the detail "a" becomes "Object not found: a". The code stays
    // readable on the error.
    const message = description.replaceAll('%s', () => String(remaining.shift()));
    request?.reject(Object.assign(new Error(message), {code}));
  }

  /** Sets the only listener of a topic that needs no subscription. */
  setHandler(topic: string, handler: Listener | null): void {
    // Nothing is sent to the inspector, and null leaves an empty set. Don't use addListener() for
    // the same topic: with a handler present it wouldn't subscribe.
    this.#listeners.set(topic, new Set(handler ? [handler] : []));
  }

  addListener(topic: string, listener: Listener): void {
    const listeners = this.#listeners.get(topic) ?? new Set();
    this.#listeners.set(topic, listeners);
    // Must be tested before the listener is added, as only the first one subscribes.
    if (!listeners.size) {
      this.post('subscribe', {type: topic});
    }
    listeners.add(listener);
  }

  removeListener(topic: string, listener: Listener): void {
    const listeners = this.#listeners.get(topic);
    // An unknown listener sends nothing. The empty set stays, so the next listener subscribes
    // again.
    if (listeners?.delete(listener) && !listeners.size) {
      this.post('unsubscribe', {type: topic});
    }
  }
}
