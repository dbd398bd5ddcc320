import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {RecorderExtensionEndpoint} from './RecorderExtensionEndpoint.ts';

/** A page of an extension that the Recorder shows beside a recording. */
export interface RecorderViewDescriptor {
  id: string;
  title: string;
  /** The page's whole URL. */
  pagePath: string;
  /** To be called when the view's page has loaded and is visible. */
  onShown(): void;
  onHidden(): void;
}

export interface EventTypes {
  pluginAdded: RecorderExtensionEndpoint;
  pluginRemoved: RecorderExtensionEndpoint;
  viewRegistered: RecorderViewDescriptor;
  /** An extension asks for one of its views. */
  showViewRequested: RecorderViewDescriptor;
}

let instance: RecorderPluginManager | undefined;

/** The extensions' plugins and views for the Recorder. */
export class RecorderPluginManager extends ObjectWrapper<EventTypes> {
  readonly #plugins = new Set<RecorderExtensionEndpoint>();
  readonly #views = new Map<string, RecorderViewDescriptor>();

  static instance(): RecorderPluginManager {
    instance ??= new RecorderPluginManager();
    return instance;
  }

  addPlugin(plugin: RecorderExtensionEndpoint): void {
    this.#plugins.add(plugin);
    this.dispatchEventToListeners('pluginAdded', plugin);
  }

  removePlugin(plugin: RecorderExtensionEndpoint): void {
    if (this.#plugins.delete(plugin)) {
      this.dispatchEventToListeners('pluginRemoved', plugin);
    }
  }

  plugins(): RecorderExtensionEndpoint[] {
    return [...this.#plugins];
  }

  /** A view with the id of an earlier one replaces it. */
  registerView(descriptor: RecorderViewDescriptor): void {
    this.#views.set(descriptor.id, descriptor);
    this.dispatchEventToListeners('viewRegistered', descriptor);
  }

  views(): RecorderViewDescriptor[] {
    return [...this.#views.values()];
  }

  getViewDescriptor(id: string): RecorderViewDescriptor | undefined {
    return this.#views.get(id);
  }

  showView(id: string): void {
    const descriptor = this.#views.get(id);
    if (!descriptor) {
      throw new Error(`View with id ${id} is not found.`);
    }
    this.dispatchEventToListeners('showViewRequested', descriptor);
  }
}
