import type {Setting} from '#core/common/settings/Settings.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import {randomId} from '#core/platform/randomId.ts';

/** Something that a page is made to believe. Its value is plain data. */
export interface Emulation<T = unknown> {
  value(): T;
  /** Is also called with the value in force, to send it again. */
  emulate(value: T): void;
  /** The value that has no effect. */
  readonly neutral: T;
}

interface Message {
  from: string;
  /** The sender has just opened, and wants to know what the others emulate. */
  isNew?: boolean;
  /** By name, what the sender emulates. */
  values?: Record<string, unknown>;
  /** The sender emulates what it was told last. */
  hasFollowed?: boolean;
}

/** In milliseconds. A window that the browser has frozen doesn't answer. */
const PATIENCE = 500;

let instance: SharedEmulations | undefined;

/**
 * A browser has each emulation once for a page: the last command counts, whichever window has sent it, and when one of
 * these windows closes, the browser drops what it had set. So all windows that inspect a page emulate the same.
 */
export class SharedEmulations {
  readonly #id = randomId();
  readonly #emulations = new Map<string, Emulation>();
  /** By name, the value that all windows know, as JSON. */
  readonly #known = new Map<string, string>();
  readonly #others = new Set<string>();
  /** The others that have not followed the last change yet. */
  readonly #late = new Set<string>();
  #followed = withResolvers<void>();
  #channel?: BroadcastChannel;
  #isFollowing = false;

  static instance(): SharedEmulations {
    instance ??= new SharedEmulations();
    return instance;
  }

  /** The returned function is to be called after each change in this window. */
  add<T>(name: string, emulation: Emulation<T>): () => void {
    this.#emulations.set(name, emulation as Emulation);
    return () => this.#changed();
  }

  addSetting(setting: Setting<unknown>): void {
    const changed = this.add(setting.name, {
      value: () => setting.get(),
      emulate: value => setting.set(value),
      neutral: setting.defaultValue,
    });
    setting.addChangeListener(changed);
  }

  /** To be called once, when all emulations are known. Other machines lack the locks, so there each window is alone. */
  join(page: string): void {
    if (!globalThis.navigator?.locks) {
      return;
    }
    this.#takeNews();
    this.#channel = new BroadcastChannel(`emulations of ${page}`);
    this.#channel.onmessage = ({data}) => this.#receive(data);
    void navigator.locks.request(lockOf(this.#id), () => {
      this.#send({isNew: true});
      return new Promise(() => {});
    });
  }

  /** Completes when the other windows emulate what was changed here last. */
  async followed(): Promise<void> {
    // The change may just be announced to its listeners, of which the caller is one.
    await null;
    if (this.#late.size) {
      await Promise.race([this.#followed.promise, new Promise(resolve => setTimeout(resolve, PATIENCE))]);
    }
  }

  #send(message: Omit<Message, 'from'>): void {
    this.#channel?.postMessage({...message, from: this.#id});
  }

  /** The values that have changed since the last call. */
  #takeNews(): Record<string, unknown> {
    const news: Record<string, unknown> = {};
    for (const [name, emulation] of this.#emulations) {
      const value = emulation.value();
      const text = JSON.stringify(value);
      if (text !== this.#known.get(name)) {
        this.#known.set(name, text);
        news[name] = value;
      }
    }
    return news;
  }

  #changed(): void {
    if (this.#isFollowing || !this.#channel) {
      return;
    }
    const values = this.#takeNews();
    if (Object.keys(values).length) {
      for (const other of this.#others) {
        this.#late.add(other);
      }
      this.#send({values});
    }
  }

  #receive({from, isNew, values, hasFollowed}: Message): void {
    if (!this.#others.has(from)) {
      this.#others.add(from);
      // The browser gives the lock away when the other window has gone, and with it what that had set.
      void navigator.locks.request(lockOf(from), () => this.#left(from));
    }
    if (isNew) {
      this.#send({values: Object.fromEntries([...this.#emulations].map(([name, {value}]) => [name, value()]))});
    }
    if (values) {
      this.#follow(Object.entries(values).filter(([name, value]) => JSON.stringify(value) !== this.#known.get(name)));
      this.#send({hasFollowed: true});
    }
    if (hasFollowed) {
      this.#hasFollowed(from);
    }
  }

  #follow(values: Array<[name: string, value: unknown]>): void {
    this.#isFollowing = true;
    for (const [name, value] of values) {
      this.#emulations.get(name)?.emulate(value);
    }
    this.#isFollowing = false;
    this.#takeNews();
  }

  #hasFollowed(window: string): void {
    if (this.#late.delete(window) && !this.#late.size) {
      this.#followed.resolve();
      this.#followed = withResolvers();
    }
  }

  #left(window: string): void {
    this.#others.delete(window);
    this.#hasFollowed(window);
    const values = [...this.#emulations].map(([name, {value}]): [string, unknown] => [name, value()]);
    this.#follow(
      values.filter(([name, value]) => JSON.stringify(value) !== JSON.stringify(this.#emulations.get(name)?.neutral)),
    );
  }
}

const lockOf = (window: string): string => `emulations of window ${window}`;
