import {Archive, type Archived} from './Archive.ts';

const MEMORY_BUDGET = 256 << 20;

/** The response bodies of all apps, for the life of the server; the message that brought a body is kept as it came. */
export class BodyStore {
  readonly #archive = new Archive(MEMORY_BUDGET);
  readonly #bodies = new Map<string, Map<string, Archived>>();

  set(runtimeId: string, requestId: string, message: Buffer): void {
    let bodies = this.#bodies.get(runtimeId);
    if (!bodies) {
      bodies = new Map();
      this.#bodies.set(runtimeId, bodies);
    }
    const earlier = bodies.get(requestId);
    bodies.set(requestId, this.#archive.add(message));
    if (earlier) {
      this.#archive.release(earlier);
    }
  }

  /** The body as the app sent it; the empty text when there is none. */
  get(runtimeId: string, requestId: string): unknown {
    const message = this.#bodies.get(runtimeId)?.get(requestId);
    return (message && JSON.parse(this.#archive.read(message).toString()).payload.body) || '';
  }

  close(): void {
    this.#archive.close();
  }
}
