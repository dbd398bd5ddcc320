/*
 * Holds the security origins of a target together with its main origin, and tells listeners how
 * they change. An update replaces the whole set, compares it with the one before, and sends one
 * event for each origin that went or came. The main origin is stored separately: setting it
 * neither reads nor changes the set.
 */
import {SDKModel} from '#core/sdk/SDKModel.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  SecurityOriginAdded: 'SecurityOriginAdded',
  SecurityOriginRemoved: 'SecurityOriginRemoved',
  MainSecurityOriginChanged: 'MainSecurityOriginChanged',
});

export interface MainSecurityOriginChangedEvent {
  mainSecurityOrigin: string;
  unreachableMainSecurityOrigin: string | null;
}

export interface EventTypes {
  SecurityOriginAdded: string;
  SecurityOriginRemoved: string;
  MainSecurityOriginChanged: MainSecurityOriginChangedEvent;
}

/** The origins of a target's frames. The resource tree keeps them up to date. */
export class SecurityOriginManager extends SDKModel<EventTypes> {
  static readonly modelName = 'SecurityOriginManager';

  #mainSecurityOrigin = '';
  /**
   * An empty string only until the first call of the setter, which stores null in place of an
   * empty one.
   */
  #unreachableMainSecurityOrigin: string | null = '';
  #securityOrigins: ReadonlySet<string> = new Set();

  updateSecurityOrigins(securityOrigins: ReadonlySet<string>): void {
    const old = this.#securityOrigins;
    // Stored before any event goes out, so a listener that asks for the origins sees the new
    // state. Going from {a, b} to {b, c} sends a removal for a, then an addition for c, and
    // nothing for b.
    this.#securityOrigins = securityOrigins;
    for (const origin of [...old].filter(value => !securityOrigins.has(value))) {
      this.dispatchEventToListeners('SecurityOriginRemoved', origin);
    }
    for (const origin of [...securityOrigins].filter(value => !old.has(value))) {
      this.dispatchEventToListeners('SecurityOriginAdded', origin);
    }
  }

  securityOrigins(): string[] {
    return [...this.#securityOrigins];
  }

  mainSecurityOrigin(): string {
    return this.#mainSecurityOrigin;
  }

  /** The origin of a URL that failed to load. */
  unreachableMainSecurityOrigin(): string | null {
    return this.#unreachableMainSecurityOrigin;
  }

  setMainSecurityOrigin(mainSecurityOrigin: string, unreachableMainSecurityOrigin: string): void {
    this.#mainSecurityOrigin = mainSecurityOrigin;
    this.#unreachableMainSecurityOrigin = unreachableMainSecurityOrigin || null;
    // Sent on every call, even if both values are the same as before.
    this.dispatchEventToListeners('MainSecurityOriginChanged', {
      mainSecurityOrigin: this.#mainSecurityOrigin,
      unreachableMainSecurityOrigin: this.#unreachableMainSecurityOrigin,
    });
  }
}
