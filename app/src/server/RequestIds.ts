import {createHash} from 'node:crypto';
import {exchangeRoles} from './exchangeRoles.ts';
import {textOf} from './json/values.ts';

interface Use {
  /** The suffix of the id; 1 stands for none. */
  number: number;
  /** The last session with a message about the id. */
  session: number;
  hasEnded: boolean;
}

/** Longer ids are remembered by their hash. */
const MAX_KEY_LENGTH = 200;

/**
 * Distinguishes requests and WebSockets that an app reports under the same id, for example after a restart or because it
 * counts both from 1. The first one keeps the id. Later ones get a suffix, which inspectors and the body store use.
 */
export class RequestIds {
  readonly #requests = new Map<string, Use>();
  readonly #sockets = new Map<string, Use>();
  #session = 0;

  /** Call this when the app says hello again. It may only have reconnected, so unfinished requests keep their ids. */
  beginSession(): void {
    this.#session++;
  }

  /** Returns the id that replaces the reported one in this message, if any. Call it once per message, in order. */
  replacementFor(type: string, reported: unknown): string | undefined {
    const id = textOf(reported);
    if (!id) {
      return undefined;
    }
    const key = id.length > MAX_KEY_LENGTH ? createHash('sha256').update(id).digest('base64') : id;
    const uses = type.startsWith('http.') ? this.#requests : this.#sockets;
    const role = exchangeRoles[type];
    let use = uses.get(key);
    // The message that began it may have been dropped before the hello.
    if (!use || role === 'begins' || (use.hasEnded && use.session !== this.#session)) {
      const last = Math.max(this.#requests.get(key)?.number ?? 0, this.#sockets.get(key)?.number ?? 0);
      use = {number: last + 1, session: this.#session, hasEnded: false};
      uses.set(key, use);
    }
    use.session = this.#session;
    use.hasEnded ||= role === 'ends';
    return use.number > 1 ? `${id}#${use.number}` : undefined;
  }
}
