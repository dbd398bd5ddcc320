/*
 * Describes one event listener as it was when it was read from the page, and can remove it or
 * switch its passive flag there. Both changes send a function to the page, to be called on the
 * event target with the listener's type, handler and flags as arguments. Listeners registered with
 * a framework are the exception: they can only be removed, through the function that came with
 * them. The stored flags don't follow such changes.
 */
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {DOMDebuggerModel} from './DOMDebuggerModel.ts';

export const Origin = Object.freeze({
  RAW: 'Raw',
  /** A framework's own listener, which calls the listeners of the framework's users. */
  FRAMEWORK: 'Framework',
  /** Registered with a framework; the page itself doesn't know it. */
  FRAMEWORK_USER: 'FrameworkUser',
} as const);
export type Origin = (typeof Origin)[keyof typeof Origin];

type Handler = () => void;

/** One listener of an object in the page. */
export class EventListener {
  readonly #domDebuggerModel: DOMDebuggerModel;
  readonly #eventTarget: RemoteObject;
  readonly #type: string;
  readonly #useCapture: boolean;
  readonly #passive: boolean;
  readonly #once: boolean;
  readonly #handler: RemoteObject | null;
  readonly #originalHandler: RemoteObject | null;
  readonly #location: Location;
  readonly #customRemoveFunction: RemoteObject | null;
  #origin: Origin;

  constructor(
    domDebuggerModel: DOMDebuggerModel,
    eventTarget: RemoteObject,
    type: string,
    useCapture: boolean,
    passive: boolean,
    once: boolean,
    handler: RemoteObject | null,
    originalHandler: RemoteObject | null,
    location: Location,
    customRemoveFunction: RemoteObject | null,
    origin: Origin = 'Raw',
  ) {
    this.#domDebuggerModel = domDebuggerModel;
    this.#eventTarget = eventTarget;
    this.#type = type;
    this.#useCapture = useCapture;
    this.#passive = passive;
    this.#once = once;
    this.#handler = handler;
    // Falls back to the plain handler, so this is null only if both are. The page has to be given
    // this function, since a listener is found by the identity of its callback.
    this.#originalHandler = originalHandler ?? handler;
    this.#location = location;
    this.#customRemoveFunction = customRemoveFunction;
    this.#origin = origin;
  }

  domDebuggerModel(): DOMDebuggerModel {
    return this.#domDebuggerModel;
  }

  type(): string {
    return this.#type;
  }

  useCapture(): boolean {
    return this.#useCapture;
  }

  passive(): boolean {
    return this.#passive;
  }

  once(): boolean {
    return this.#once;
  }

  handler(): RemoteObject | null {
    return this.#handler;
  }

  originalHandler(): RemoteObject | null {
    return this.#originalHandler;
  }

  location(): Location {
    return this.#location;
  }

  origin(): Origin {
    return this.#origin;
  }

  sourceURL(): UrlString {
    // Empty if the location has no script.
    return this.#location.script()?.contentURL() ?? ('' as UrlString);
  }

  markAsFramework(): void {
    this.#origin = 'Framework';
  }

  /** Whether listeners of this type block scrolling unless they are passive. */
  isScrollBlockingType(): boolean {
    return ['touchstart', 'touchmove', 'mousewheel', 'wheel'].includes(this.#type);
  }

  /**
   * The order must match the parameters of the functions that run in the page. `removeListener`
   * declares three of the four and ignores the passive flag.
   */
  #callArguments() {
    return [this.#type, this.#originalHandler, this.#useCapture, this.#passive].map(RemoteObject.toCallArgument);
  }

  /**
   * A framework user's listener needs its own remove function; without one, `remove` does nothing.
   */
  canRemove(): boolean {
    return this.#customRemoveFunction !== null || this.#origin !== 'FrameworkUser';
  }

  async remove(): Promise<void> {
    // Runs in the page, so it can use only its arguments and `this`, not variables of this module.
    function removeListener(this: EventTarget, type: string, handler: Handler, capture: boolean): void {
      this.removeEventListener(type, handler, capture);
      // The property may contain another handler by now.
      if (Reflect.get(this, `on${type}`) === handler) {
        // A handler assigned as a property, such as `onclick`, isn't found by
        // `removeEventListener`; clearing the property removes it.
        Reflect.set(this, `on${type}`, null);
      }
    }
    // Here `this` is the custom remove function itself, which is called without a receiver.
    function callRemover(this: (...args: unknown[]) => void, ...args: unknown[]): void {
      this.call(null, ...args);
    }
    await (this.#origin === 'FrameworkUser'
      ? this.#customRemoveFunction?.callFunction(callRemover, this.#callArguments())
      : this.#eventTarget.callFunction(removeListener, this.#callArguments()));
  }

  canTogglePassive(): boolean {
    return this.#origin !== 'FrameworkUser';
  }

  /** Changes the listener in the page. Request the listeners again to see the result. */
  async togglePassive(): Promise<void> {
    function toggle(
      this: EventTarget,
      type: string,
      handler: Handler,
      capture: boolean,
      passive: boolean,
      once: boolean,
    ): void {
      // The old listener has to go first: adding the same type, handler and capture flag again is
      // ignored, whatever the passive flag says. Capture is the only option that counts for the
      // removal.
      this.removeEventListener(type, handler, {capture});
      // The flag is inverted from the stored value, so a second call on this object would set the
      // same state again.
      this.addEventListener(type, handler, {capture, once, passive: !passive});
    }
    await this.#eventTarget.callFunction(toggle, [...this.#callArguments(), {value: this.#once}]);
  }
}
