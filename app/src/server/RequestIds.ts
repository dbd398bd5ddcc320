import {createHash} from 'node:crypto';
import {textOf} from './values.ts';

interface Use {
  /** How many requests have had the id so far. */
  count: number;
  /** The session that last reported on it. */
  session: number;
  hasEnded: boolean;
}

/** Longer ids are remembered by their hash. */
const MAX_KEY_LENGTH = 200;

/**
 * Tells apart the requests that one app reports under the same id, as it does after a restart. The first keeps the id; later
 * ones get a suffix, under which inspectors know them and their bodies are stored.
 */
export class RequestIds {
  readonly #uses = new Map<string, Use>();
  #session = 0;

  /** The app has said hello again. It may only have reconnected, so requests that are under way keep their ids. */
  beginSession(): void {
    this.#session++;
  }

  /** The id that replaces the reported one in a message of this type, if any. To be called once per message, in order. */
  replacementFor(type: string, reported: unknown): string | undefined {
    const id = textOf(reported);
    if (!id) {
      return undefined;
    }
    const key = id.length > MAX_KEY_LENGTH ? createHash('sha256').update(id).digest('base64') : id;
    let use = this.#uses.get(key);
    // The start of a request may have been dropped before the hello.
    if (!use || type === 'http.request.started' || (use.hasEnded && use.session !== this.#session)) {
      use = {count: (use?.count ?? 0) + 1, session: this.#session, hasEnded: false};
      this.#uses.set(key, use);
    }
    use.session = this.#session;
    use.hasEnded ||= type === 'http.request.completed' || type === 'http.request.failed';
    return use.count > 1 ? `${id}#${use.count}` : undefined;
  }
}
