/*
 * Mirrors the plugin registry for the recorder panel. A change of plugins is passed on as one
 * event with the whole current list, while each registered view gets a frame that is kept under
 * the view's id. Whoever displays a view fetches it with getView, puts its frame into the document
 * and calls show and hide. From these calls and the frame's load events, ExtensionIframe works out
 * when to notify the extension.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {RecorderExtensionEndpoint} from '#models/extensions/RecorderExtensionEndpoint.ts';
import {RecorderPluginManager, type RecorderViewDescriptor} from '#models/extensions/RecorderPluginManager.ts';

export interface EventTypes {
  /** All current plugins. */
  extensionsUpdated: RecorderExtensionEndpoint[];
}

let instance: ExtensionManager | undefined;

/** The recorder plugins of all extensions, and a frame for each of their pages. */
export class ExtensionManager extends ObjectWrapper<EventTypes> {
  readonly #registry = RecorderPluginManager.instance();
  readonly #views = new Map<string, ExtensionIframe>();
  #listeners: EventDescriptor[] = [];

  constructor() {
    super();
    this.attach();
  }

  static instance(): ExtensionManager {
    instance ??= new ExtensionManager();
    return instance;
  }

  /**
   * Call detach before attaching again, or each change is announced twice.
   */
  attach(): void {
    const announce = () => this.dispatchEventToListeners('extensionsUpdated', this.extensions());
    this.#listeners.push(
      this.#registry.addEventListener('pluginAdded', announce),
      this.#registry.addEventListener('pluginRemoved', announce),
      this.#registry.addEventListener('viewRegistered', ({data}) => this.#addView(data)),
    );
    // Views that were registered earlier send no event any more, so they are fetched here.
    for (const descriptor of this.#registry.views()) {
      this.#addView(descriptor);
    }
  }

  detach(): void {
    removeEventListeners(this.#listeners);
    this.#listeners = [];
    this.#views.clear();
  }

  extensions(): RecorderExtensionEndpoint[] {
    return this.#registry.plugins();
  }

  getView(id: string): ExtensionIframe {
    const view = this.#views.get(id);
    if (!view) {
      throw new Error('View not found');
    }
    return view;
  }

  #addView(descriptor: RecorderViewDescriptor): void {
    // The first view with an id stays. Replacing it would orphan a frame that may be on display.
    if (!this.#views.has(descriptor.id)) {
      this.#views.set(descriptor.id, new ExtensionIframe(descriptor));
    }
  }
}

/** A page of an extension. The extension learns when the page is both loaded and visible, and when it is hidden. */
export class ExtensionIframe {
  readonly #descriptor: RecorderViewDescriptor;
  readonly #iframe = document.createElement('iframe');
  #isShown = false;
  #isLoaded = false;

  constructor(descriptor: RecorderViewDescriptor) {
    this.#descriptor = descriptor;
    // Nothing loads yet. The browser fetches the page once the frame is in a document.
    this.#iframe.src = descriptor.pagePath;
    this.#iframe.addEventListener('load', () => {
      this.#isLoaded = true;
      // If the page loads before show is called, show makes the report instead.
      if (this.#isShown) {
        descriptor.onShown();
      }
    });
  }

  show(): void {
    if (!this.#isShown) {
      this.#isShown = true;
      if (this.#isLoaded) {
        this.#descriptor.onShown();
      }
    }
  }

  hide(): void {
    if (this.#isShown) {
      this.#isShown = false;
      // Removing a frame from the document unloads its page. It loads again when the frame is back.
      this.#isLoaded = false;
      // This follows each effective show, even if the page never finished loading, so it can come
      // without an onShown before it.
      this.#descriptor.onHidden();
    }
  }

  frame(): HTMLIFrameElement {
    return this.#iframe;
  }
}
