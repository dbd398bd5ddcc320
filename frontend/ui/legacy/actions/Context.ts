import type {EventListener} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {ContextFlavorListener} from './ContextFlavorListener.ts';

/** Any class, also an abstract one or one whose constructor is private. */
export interface ContextType<T = unknown> {
  readonly name: string;
  readonly prototype: T;
  [Symbol.hasInstance](value: unknown): boolean;
}

export interface FlavorEvents<T> {
  FlavorChanged: T | null;
}

export interface FlavorListenerRegistration {
  contextTypes: () => readonly ContextType[];
  loadListener: () => Promise<ContextFlavorListener>;
}

const registeredListeners: FlavorListenerRegistration[] = [];

/** Declares a listener whose module is loaded only once a flavor of one of its classes changes. */
export function registerListener(registration: FlavorListenerRegistration): void {
  registeredListeners.push(registration);
}

let contextInstance: Context | null = null;

/**
 * What is selected or active at the moment: for each class at most one object, its flavor. Classes are told apart by
 * identity; an object stored under a class is not found under its base class. Whoever sets a flavor clears it.
 */
export class Context {
  readonly #flavors = new Map<ContextType, unknown>();
  readonly #emitters = new Map<ContextType, ObjectWrapper<FlavorEvents<unknown>>>();

  static instance({forceNew = false}: {forceNew?: boolean} = {}): Context {
    if (!contextInstance || forceNew) {
      contextInstance = new Context();
    }
    return contextInstance;
  }

  static removeInstance(): void {
    contextInstance = null;
  }

  setFlavor<T>(type: ContextType<T>, object: T | null): void {
    if ((this.#flavors.get(type) ?? null) === object) {
      return;
    }
    if (object === null) {
      this.#flavors.delete(type);
    } else {
      this.#flavors.set(type, object);
    }
    for (const {contextTypes, loadListener} of registeredListeners) {
      if (contextTypes().includes(type)) {
        void loadListener().then(listener => listener.flavorChanged(object));
      }
    }
    this.#emitters.get(type)?.dispatchEventToListeners('FlavorChanged', object);
  }

  flavor<T>(type: ContextType<T>): T | null {
    return (this.#flavors.get(type) as T | undefined) ?? null;
  }

  /** The classes that have a flavor now. */
  flavors(): Set<ContextType> {
    return new Set(this.#flavors.keys());
  }

  addFlavorChangeListener<T>(
    type: ContextType<T>,
    listener: EventListener<FlavorEvents<T>, 'FlavorChanged'>,
    thisObject?: unknown,
  ): void {
    let emitter = this.#emitters.get(type);
    if (!emitter) {
      emitter = new ObjectWrapper();
      this.#emitters.set(type, emitter);
    }
    (emitter as ObjectWrapper<FlavorEvents<T>>).addEventListener('FlavorChanged', listener, thisObject);
  }

  removeFlavorChangeListener<T>(
    type: ContextType<T>,
    listener: EventListener<FlavorEvents<T>, 'FlavorChanged'>,
    thisObject?: unknown,
  ): void {
    const emitter = this.#emitters.get(type);
    if (emitter) {
      (emitter as ObjectWrapper<FlavorEvents<T>>).removeEventListener('FlavorChanged', listener, thisObject);
      if (!emitter.hasEventListeners('FlavorChanged')) {
        this.#emitters.delete(type);
      }
    }
  }
}
