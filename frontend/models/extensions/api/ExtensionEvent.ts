/*
 * Gives extension pages event objects with methods to add and remove listeners. Each listener is
 * wrapped in a function that converts the raw arguments of a message, and the wrapper is what the
 * channel stores under the topic.
 */
import type {ExtensionPageChannel} from './ExtensionPageChannel.ts';
import {publicFacade} from './publicFacade.ts';

class ExtensionEventImpl<Arguments extends unknown[]> {
  readonly #channel: ExtensionPageChannel;
  readonly #topic: string;
  readonly #convert: (...args: never[]) => Arguments;
  /**
   * Maps each listener to its wrapper, since the channel can only remove the very function that it
   * was given.
   */
  readonly #wrappers = new Map<(...args: Arguments) => void, (...args: unknown[]) => void>();

  constructor(channel: ExtensionPageChannel, topic: string, convert?: (...args: never[]) => Arguments) {
    this.#channel = channel;
    this.#topic = topic;
    // Without a converter, the arguments are passed on as they came.
    this.#convert = convert ?? ((...args) => args as unknown as Arguments);
  }

  addListener(listener: (...args: Arguments) => void): void {
    // Adding the same listener twice has no effect, so one removal is enough.
    if (!this.#wrappers.has(listener)) {
      // The conversion runs anew for each listener and message, so listeners don't share objects
      // that it creates.
      const wrapper = (...args: unknown[]) => listener(...this.#convert(...(args as never[])));
      this.#wrappers.set(listener, wrapper);
      this.#channel.addListener(this.#topic, wrapper);
    }
  }

  removeListener(listener: (...args: Arguments) => void): void {
    const wrapper = this.#wrappers.get(listener);
    if (wrapper) {
      this.#wrappers.delete(listener);
      this.#channel.removeListener(this.#topic, wrapper);
    }
  }
}

/** An event for extension pages. The inspector only sends it while there are listeners. */
export type ExtensionEvent<Arguments extends unknown[]> = Pick<
  ExtensionEventImpl<Arguments>,
  'addListener' | 'removeListener'
>;

export function extensionEvent<Arguments extends unknown[] = []>(
  channel: ExtensionPageChannel,
  topic: string,
  convert?: (...args: never[]) => Arguments,
): ExtensionEvent<Arguments> {
  return new (publicFacade(ExtensionEventImpl<Arguments>))(channel, topic, convert);
}
