/*
 * Reads and sets the scroll position of a node in the page and reports its scrolling to callbacks.
 * Reads and writes are single function calls on the node. Reporting takes a longer path: a
 * listener placed in an isolated world sends the position and its id as JSON through a runtime
 * binding, and the handler here finds the callback by that id. The binding is shared by the
 * listeners of one instance and goes away when the last of them is removed.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';

const WORLD = 'RorEzuvu scroll listeners';

type ScrollPosition = 'scrollTop' | 'scrollLeft';
export type ScrollCallback = (position: Record<ScrollPosition, number>) => void;

/**
 * Shared by all instances, so an id is unique across nodes and two instances for the same element
 * don't overwrite each other's listener property.
 */
let lastAddedListenerId = 0;
let scrollNodeCount = 0;

const listenerName = (id: number) => `__rorezuvuScrollListener${id}`;

/** The element or document whose scrolling drives an animation. */
export class AnimationScrollNode {
  readonly #node: DOMNode;
  readonly #listeners = new Map<number, ScrollCallback>();
  /** A name of its own, because removing a binding removes it for everybody who uses the same name. */
  readonly #binding = `__rorezuvuScrolled${++scrollNodeCount}`;
  #hasBinding = false;

  constructor(node: DOMNode) {
    this.#node = node;
  }

  static get lastAddedListenerId(): number {
    return lastAddedListenerId;
  }

  scrollTop(): Promise<number | null> {
    return this.#position('scrollTop');
  }

  scrollLeft(): Promise<number | null> {
    return this.#position('scrollLeft');
  }

  setScrollTop(value: number): Promise<void> {
    return this.#setPosition('scrollTop', value);
  }

  setScrollLeft(value: number): Promise<void> {
    return this.#setPosition('scrollLeft', value);
  }

  verticalScrollRange(): Promise<number | null> {
    // The largest scroll position: content 1000 pixels high in a box of 400 gives 600. A document
    // is measured by its scrolling element and gives 0 if it has none.
    return this.#call(function (this: Element | Document) {
      const element = 'scrollingElement' in this ? this.scrollingElement : this;
      return element ? element.scrollHeight - element.clientHeight : 0;
    });
  }

  horizontalScrollRange(): Promise<number | null> {
    return this.#call(function (this: Element | Document) {
      const element = 'scrollingElement' in this ? this.scrollingElement : this;
      return element ? element.scrollWidth - element.clientWidth : 0;
    });
  }

  #position(name: ScrollPosition): Promise<number | null> {
    return this.#call(
      function (this: Element | Document, name: ScrollPosition) {
        return ('scrollingElement' in this ? this.scrollingElement : this)?.[name] ?? 0;
      },
      [name],
    );
  }

  async #setPosition(name: ScrollPosition, value: number): Promise<void> {
    await this.#call(
      function (this: Element | Document, name: ScrollPosition, value: number) {
        const element = 'scrollingElement' in this ? this.scrollingElement : this;
        if (element) {
          element[name] = value;
        }
      },
      [name, value],
    );
  }

  async #call<Result>(...args: Parameters<typeof DOMNode.prototype.callFunction<Result>>): Promise<Result | null> {
    // Only a missing result becomes null; a position of 0 is kept.
    return (await this.#node.callFunction(...args))?.value ?? null;
  }

  /** Returns an id for removing the listener; null when the node is gone. */
  async addScrollEventListener(callback: ScrollCallback): Promise<number | null> {
    const id = ++lastAddedListenerId;
    this.#listeners.set(id, callback);
    // The binding has to exist before the page's listener, which calls it on the first scroll.
    await this.#addBinding();
    const object = await this.#resolveInWorld();
    if (!object) {
      return null;
    }
    await object.callFunction(
      function (this: Element | Document, id: number, name: string, binding: string) {
        // The listener reads its position from the scrolling element and would throw without one,
        // so none is attached. The caller still gets an id.
        if ('scrollingElement' in this && !this.scrollingElement) {
          return;
        }
        const listener = () => {
          const {scrollTop, scrollLeft} = 'scrollingElement' in this ? (this.scrollingElement as Element) : this;
          Reflect.get(globalThis, binding)(JSON.stringify({scrollTop, scrollLeft, id}));
        };
        // Kept on the node because removal is a separate call and needs the identical function.
        Reflect.set(this, name, listener);
        this.addEventListener('scroll', listener, true);
      },
      [id, listenerName(id), this.#binding].map(value => ({value})),
    );
    // Frees only the handle; the node itself keeps the listener.
    object.release();
    return id;
  }

  async removeScrollEventListener(id: number): Promise<void> {
    const object = await this.#resolveInWorld();
    await object?.callFunction(
      function (this: Element | Document, name: string) {
        // The capture flag must match the one used for adding, or the listener would stay.
        this.removeEventListener('scroll', Reflect.get(this, name), true);
        Reflect.deleteProperty(this, name);
      },
      [{value: listenerName(id)}],
    );
    object?.release();
    this.#listeners.delete(id);
    if (!this.#listeners.size) {
      await this.#removeBinding();
    }
  }

  async #addBinding(): Promise<void> {
    if (!this.#hasBinding) {
      // Set before the first await, so that an overlapping call doesn't register the handler and
      // the binding again.
      this.#hasBinding = true;
      const runtime = this.#node.domModel().runtimeModel();
      runtime.addEventListener('BindingCalled', this.#onScroll, this);
      await runtime.addBinding({name: this.#binding, executionContextName: WORLD});
    }
  }

  async #removeBinding(): Promise<void> {
    const runtime = this.#node.domModel().runtimeModel();
    this.#hasBinding = false;
    runtime.removeEventListener('BindingCalled', this.#onScroll, this);
    await runtime.removeBinding({name: this.#binding});
  }

  #onScroll({data: {name, payload}}: EventTargetEvent<Protocol.Runtime.BindingCalledEvent>): void {
    // The event also reports calls of other bindings, such as those of other instances.
    if (name === this.#binding) {
      const {scrollTop, scrollLeft, id} = JSON.parse(payload);
      // A scroll reported after its listener was removed finds no callback and is dropped.
      this.#listeners.get(id)?.({scrollTop, scrollLeft});
    }
  }

  /** Uses an isolated world, so that the page sees neither the listener nor the binding. */
  async #resolveInWorld(): Promise<RemoteObject | null> {
    const frameId = this.#node.frameId();
    if (!frameId) {
      return null;
    }
    const page = this.#node.domModel().target().pageAgent();
    // Adding and removing must use the same world name, because a property set on a node in one
    // world can't be seen from another.
    const {executionContextId} = await page.invoke_createIsolatedWorld({frameId, worldName: WORLD});
    return executionContextId ? this.#node.resolveToObject(undefined, executionContextId) : null;
  }
}
