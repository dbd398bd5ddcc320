// The user interface that the component panels show. This one connects to the app, but draws no component tree.

import * as i18n from '#core/i18n/i18n.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import {html, render} from '#ui/lit/lit.ts';
import styleSheet from './componentTreeBundle.css?inline';

const UIStrings = {
  noComponentTree: 'This workbench cannot draw the component tree',
  noRenderProfile: 'This workbench cannot draw render profiles',
  connected: 'The connection to the app works: {n, plural, =1 {# message} other {# messages}} received.',
} as const;
const str_ = i18n.registerUIStrings('panels/react_rorezuvu/componentTreeBundle', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export {styleSheet};

/**
 * The transport below a bridge. It knows nothing of event names beyond passing them on.
 */
export interface BridgeChannel {
  /** Returns the function that removes the listener. */
  listen(listener: (message: unknown) => void): () => void;
  send(event: string, payload?: unknown): void;
}

type BridgeListener = (payload: unknown) => void;

/** Sends and receives named events. */
export class Bridge {
  /** Subscribes to all events. */
  static readonly ANY = '*';
  readonly #channel: BridgeChannel;
  readonly #listeners = new Multimap<string, BridgeListener>();
  #stopListening: (() => void) | null;

  constructor(channel: BridgeChannel) {
    this.#channel = channel;
    this.#stopListening = channel.listen(message => {
      // The message must be an object, since null cannot be destructured; the model skips empty
      // messages before they get here. One without an event name reaches the listeners of '' and
      // of ANY.
      const {event = '', payload} = message as {event?: string; payload?: unknown};
      // The listeners are copied first, so one of them may add or remove listeners, or shut the
      // bridge down, during the loop. For 'x', those of 'x' run before those of ANY.
      for (const listener of [...this.#listeners.get(event), ...this.#listeners.get(Bridge.ANY)]) {
        listener(payload);
      }
    });
  }

  addListener(event: string, listener: BridgeListener): void {
    this.#listeners.set(event, listener);
  }

  removeListener(event: string, listener: BridgeListener): void {
    this.#listeners.delete(event, listener);
  }

  send(event: string, payload?: unknown): void {
    // After the shutdown a message is dropped silently, so late callers need no check of their
    // own.
    if (this.#stopListening) {
      this.#channel.send(event, payload);
    }
  }

  /** Notifies the app, then stops sending and receiving. */
  shutdown(): void {
    // This must come first: send() does nothing once #stopListening is null. A second shutdown
    // sends nothing for the same reason.
    this.send('shutdown');
    this.#stopListening?.();
    this.#stopListening = null;
    this.#listeners.clear();
  }
}

/** What one bridge has reported about the app. */
export class Store {
  readonly supportsReloadAndProfile: boolean;
  messageCount = 0;

  constructor(bridge: Bridge, {supportsReloadAndProfile}: {supportsReloadAndProfile: boolean}) {
    this.supportsReloadAndProfile = supportsReloadAndProfile;
    // The store subscribes when it is created, before any user interface is mounted with it, so
    // its count is ready for their drawing.
    bridge.addListener(Bridge.ANY, () => this.messageCount++);
  }
}

/** Lines and columns count from 1. */
export interface SourceLocation {
  sourceURL: string;
  line: number;
  column: number;
}

export interface MountOptions {
  bridge: Bridge;
  store: Store;
  theme: 'light' | 'dark';
  canViewElementSourceFunction(): boolean;
  viewElementSourceFunction(source: SourceLocation, symbolicatedSource?: SourceLocation | null): Promise<void>;
}

/**
 * Draws once at the start and again after each message. The subscription has no removal of its own
 * and lasts until the bridge shuts down and clears its listeners.
 */
function mountNotice(element: HTMLElement, heading: string, {bridge, store}: MountOptions): void {
  const draw = (): void => {
    render(
      html`<div class="bundle-notice">
        <h2>${i18nString(heading)}</h2>
        <p>${i18nString(UIStrings.connected, {n: store.messageCount})}</p>
      </div>`,
      element,
    );
  };
  bridge.addListener(Bridge.ANY, draw);
  draw();
}

export function initializeComponents(element: HTMLElement, options: MountOptions): void {
  mountNotice(element, UIStrings.noComponentTree, options);
}

export function initializeProfiler(element: HTMLElement, options: MountOptions): void {
  mountNotice(element, UIStrings.noRenderProfile, options);
}
