import {createHash} from 'node:crypto';

/** So many different wrong tokens are answered at once. */
const FREE_TRIES = 10;
/** After that, a token is checked at this interval. */
const CHECK_INTERVAL_MS = 5000;
const MAX_WAIT_MS = 30_000;
const FORGOTTEN_AFTER_MS = 600_000;
const MAX_TOKENS = 100;
const MAX_PEERS = 1000;

/** "busy" means that too many tokens wait already. */
type Verdict = 'right' | 'wrong' | 'busy';

interface Peer {
  /** Hashes of its wrong tokens. */
  wrong: Set<string>;
  lastWrongAt: number;
  nextCheckAt: number;
}

/**
 * Checks pairing tokens and keeps peers from trying them all. Only different tokens count: an app that sends an old one
 * again and again learns nothing from it and holds up nobody else at its address.
 */
export class TokenGuard {
  readonly #isRight: (token: unknown) => boolean;
  readonly #peers = new Map<string, Peer>();

  constructor(isRight: (token: unknown) => boolean) {
    this.#isRight = isRight;
  }

  /** Calls `answer` at once, unless the peer has sent too many wrong tokens. */
  check(token: unknown, address: string, answer: (verdict: Verdict) => void): void {
    const now = Date.now();
    const peer = this.#peers.get(address);
    if (!peer || peer.wrong.size < FREE_TRIES || now - peer.lastWrongAt > FORGOTTEN_AFTER_MS) {
      answer(this.#compare(token, address));
    } else if (peer.wrong.has(hashOf(token))) {
      answer('wrong');
    } else if (peer.nextCheckAt - now > MAX_WAIT_MS) {
      answer('busy');
    } else {
      peer.nextCheckAt = Math.max(peer.nextCheckAt, now) + CHECK_INTERVAL_MS;
      setTimeout(() => answer(this.#compare(token, address)), peer.nextCheckAt - now).unref();
    }
  }

  /** Call this when another token has become the right one. */
  reset(): void {
    this.#peers.clear();
  }

  #compare(token: unknown, address: string): Verdict {
    if (this.#isRight(token)) {
      return 'right';
    }
    const now = Date.now();
    let peer = this.#peers.get(address);
    if (!peer || now - peer.lastWrongAt > FORGOTTEN_AFTER_MS) {
      peer = {wrong: new Set(), lastWrongAt: now, nextCheckAt: now};
    }
    peer.lastWrongAt = now;
    peer.wrong.add(hashOf(token));
    // The peers with the latest wrong tokens are last.
    this.#peers.delete(address);
    this.#peers.set(address, peer);
    dropOldest(peer.wrong, MAX_TOKENS);
    dropOldest(this.#peers, MAX_PEERS);
    return 'wrong';
  }
}

function hashOf(token: unknown): string {
  return createHash('sha256')
    .update(typeof token === 'string' ? token : '')
    .digest('base64');
}

function dropOldest(entries: Set<string> | Map<string, unknown>, count: number): void {
  if (entries.size > count) {
    entries.delete(entries.keys().next().value!);
  }
}
