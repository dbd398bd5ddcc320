import {createHash} from 'node:crypto';
import {textOf} from './values.ts';

interface Use {
  /** How many requests have used the id so far. */
  count: number;
  /** The last session with a message about the id. */
  session: number;
  hasEnded: boolean;
}

/** Longer ids are remembered by their hash. */
const MAX_KEY_LENGTH = 200;

/**
 * Distinguishes requests that an app reports under the same id, for example after a restart. The first one keeps the
 * id. Later ones get a suffix, which inspectors and the body store use.
 */
export class RequestIds {
  readonly #uses = new Map<string, Use>();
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
    let use = this.#uses.get(key);
    // The message that started the request may have been dropped before the hello.
    if (!use || type === 'http.request.started' || (use.hasEnded && use.session !== this.#session)) {
      use = {count: (use?.count ?? 0) + 1, session: this.#session, hasEnded: false};
      this.#uses.set(key, use);
    }
    use.session = this.#session;
    use.hasEnded ||= type === 'http.request.completed' || type === 'http.request.failed';
    return use.count > 1 ? `${id}#${use.count}` : undefined;
  }
}
