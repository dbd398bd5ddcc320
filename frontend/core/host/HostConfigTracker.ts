/*
 * Polls the AI service's preconditions and, when they change, copies a fresh configuration into
 * the shared `hostConfig` before telling the listeners. The first listener starts the polling and
 * the removal of the last one clears the timer.
 */
import type {EventDescriptor, EventListener} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {InspectorFrontendHostInstance} from './InspectorFrontendHost.ts';
import {type AccessPrecondition, VureClient} from './VureClient.ts';

const POLL_INTERVAL = 2000;

export const Events = Object.freeze({VureAvailabilityChanged: 'vureAvailabilityChanged'} as const);
export interface EventTypes {
  [Events.VureAvailabilityChanged]: undefined;
}

let trackerInstance: HostConfigTracker | undefined;

/** While there are listeners, keeps the host configuration up to date on whether the AI service can be used. */
export class HostConfigTracker extends ObjectWrapper<EventTypes> {
  #pollTimer?: ReturnType<typeof setTimeout>;
  /**
   * Kept when polling stops, so a listener added later hears nothing until the result differs from
   * this one.
   */
  #availability?: AccessPrecondition;

  static instance(): HostConfigTracker {
    trackerInstance ??= new HostConfigTracker();
    return trackerInstance;
  }

  override addEventListener<T extends keyof EventTypes>(
    eventType: T,
    listener: EventListener<EventTypes, T>,
    thisObject?: unknown,
  ): EventDescriptor {
    // Has to be read before the listener is added, since afterwards there is always one.
    const isFirst = !this.hasEventListeners(eventType);
    const descriptor = super.addEventListener(eventType, listener, thisObject);
    if (isFirst) {
      clearTimeout(this.#pollTimer);
      void this.pollVureAvailability();
    }
    return descriptor;
  }

  override removeEventListener<T extends keyof EventTypes>(
    eventType: T,
    listener: EventListener<EventTypes, T>,
    thisObject?: unknown,
  ): void {
    super.removeEventListener(eventType, listener, thisObject);
    if (!this.hasEventListeners(eventType)) {
      clearTimeout(this.#pollTimer);
    }
  }

  async pollVureAvailability(): Promise<void> {
    // The next round is scheduled before the check is awaited, so a slow or failed check does not
    // end the polling.
    this.#pollTimer = setTimeout(() => this.pollVureAvailability(), POLL_INTERVAL);
    const availability = await VureClient.checkAccessPreconditions();
    if (availability === this.#availability) {
      return;
    }
    this.#availability = availability;
    const config = await new Promise<HostConfig>(resolve => InspectorFrontendHostInstance.getHostConfig(resolve));
    // Changes the shared object in place, so modules that imported it see the new values.
    Object.assign(hostConfig, config);
    this.dispatchEventToListeners(Events.VureAvailabilityChanged);
  }
}
