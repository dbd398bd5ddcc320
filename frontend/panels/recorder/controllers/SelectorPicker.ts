/*
 * Installs a script in the page's frame targets that reports the element the user clicks, and
 * passes the report on as an event. `start` asks the owner for the selector attribute, builds the
 * script and observes targets; `targetAdded` then installs a client per frame target. A click
 * comes back through the binding to `#onPicked`, which dispatches the event and stops the picker.
 * A mutex keeps starting and stopping from overlapping, and the work on each target is queued for
 * all pickers together.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {CaptureMessage} from '../injected/messages.ts';
import {frameOfBindingCall, getTargetFrameContext, type TargetFrameContext} from '../models/SDKUtils.ts';
import {accessibilityFunctions} from '../util/accessibilityFunctions.ts';
import {InjectedClient} from '../util/InjectedClient.ts';
import {InjectedScript} from '../util/InjectedScript.ts';
import {isDebugBuild} from '../util/isDebugBuild.ts';

/**
 * Milliseconds that a listener has to answer before starting fails.
 */
const ATTRIBUTE_PATIENCE = 1000;

export type PickedElement = CaptureMessage & TargetFrameContext;

export class SelectorPickedEvent extends Event {
  static readonly eventName = 'selectorpicked';

  readonly data: PickedElement;

  constructor(data: PickedElement) {
    super(SelectorPickedEvent.eventName, {bubbles: true, composed: true, cancelable: true});
    this.data = data;
  }
}

/** The listener that knows the recording calls `send` with its selector attribute, if it has one. */
export class RequestSelectorAttributeEvent extends Event {
  static readonly eventName = 'requestselectorattribute';

  readonly send: (attribute?: string) => void;

  constructor(send: (attribute?: string) => void) {
    super(RequestSelectorAttributeEvent.eventName, {bubbles: true, composed: true});
    this.send = send;
  }
}

/** Dispatches the events and shows whether the picker is active. */
export interface PickerOwner extends EventTarget {
  requestUpdate(): void;
}

/**
 * Shared by all pickers, so one picker's removal also comes before another's later install. Weak
 * keys don't keep a target alive.
 */
const lastWork = new WeakMap<Target, Promise<void>>();

/** Runs work on a target in order: the old picker must be removed before the next one is installed. */
function inTurn(target: Target, work: () => Promise<void>): void {
  const last = lastWork.get(target);
  // A new target starts its scripts as soon as this returns, so nothing may delay its first client.
  const current = last ? last.then(work) : work();
  // Errors come from targets that have gone.
  lastWork.set(
    target,
    current.catch(() => {}),
  );
}

/** Lets the user click an element in the page, in any of its frames. The first click ends it everywhere. */
export class SelectorPicker {
  readonly #owner: PickerOwner;
  readonly #switching = new Mutex();
  readonly #clients = new Map<Target, InjectedClient>();
  #source = '';
  #isActive = false;

  constructor(owner: PickerOwner) {
    this.#owner = owner;
  }

  get active(): boolean {
    return this.#isActive;
  }

  toggle(): Promise<void> {
    return this.active ? this.stop() : this.start();
  }

  start(): Promise<void> {
    return this.#switching.run(async () => {
      // Checked again here, as an earlier call may have started it while this one waited for the
      // mutex.
      if (this.active) {
        return;
      }
      // Set before the first await, so that a `toggle` during the start asks for a stop, which
      // waits its turn.
      this.#isActive = true;
      const [client, attribute] = await Promise.all([InjectedScript.get(), this.#requestSelectorAttribute()]).catch(
        error => {
          // Nothing is observed yet, so resetting the flag is enough to allow another start.
          this.#isActive = false;
          throw error;
        },
      );
      // Goes into the source as a quoted literal; without an attribute the template writes the
      // word undefined.
      const attributeArgument = attribute ? JSON.stringify(attribute) : undefined;
      this.#source = `${client};RorEzuvuRecorder.startSelectorPicker(${accessibilityFunctions}, ${attributeArgument}, ${isDebugBuild});`;
      // The source must be complete by now, since `targetAdded` reads it.
      TargetManager.instance().observeTargets(this);
      this.#owner.requestUpdate();
    });
  }

  async #requestSelectorAttribute(): Promise<string | undefined> {
    const {promise, resolve, reject} = withResolvers<string | undefined>();
    // Without an answer the promise rejects with undefined, as the timer passes no reason. Calling
    // `send` after that has no effect.
    const timer = setTimeout(reject, ATTRIBUTE_PATIENCE);
    this.#owner.dispatchEvent(new RequestSelectorAttributeEvent(resolve));
    return promise.finally(() => clearTimeout(timer));
  }

  stop(): Promise<void> {
    return this.#switching.run(() => {
      if (!this.active) {
        return;
      }
      this.#isActive = false;
      TargetManager.instance().unobserveTargets(this);
      // `targetRemoved` deletes from the map, so the loop goes over a copy of its keys.
      for (const target of [...this.#clients.keys()]) {
        this.targetRemoved(target);
      }
      this.#owner.requestUpdate();
    });
  }

  targetAdded(target: Target): void {
    if (target.type() === Type.FRAME) {
      const client = new InjectedClient(target, ['captureSelectors'], event => this.#onPicked(target, event));
      this.#clients.set(target, client);
      // Kept for this client, because the install may run after a later start has replaced the
      // field.
      const source = this.#source;
      inTurn(target, () => client.install(source));
    }
  }

  targetRemoved(target: Target): void {
    const client = this.#clients.get(target);
    if (client) {
      this.#clients.delete(target);
      inTurn(target, () => client.remove('RorEzuvuRecorder.stopSelectorPicker()'));
    }
  }

  #onPicked(target: Target, event: Protocol.Runtime.BindingCalledEvent): void {
    const frame = frameOfBindingCall(target, event);
    if (!frame) {
      throw new Error('Frame is not found');
    }
    const context = getTargetFrameContext(target, frame);
    // Listeners get the event before the picker stops. The frame's context wins over payload
    // fields of the same name.
    this.#owner.dispatchEvent(new SelectorPickedEvent({...JSON.parse(event.payload), ...context}));
    void this.stop();
  }
}
