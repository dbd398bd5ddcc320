/*
 * Builds the object through which an extension's page talks to the inspector. Calls go out as
 * named commands over one channel, by `request` for a promised answer or by `post`, and events
 * come back by topic through `extensionEvent`. Resources and recorder views are thin objects that
 * hold the channel and a URL or id, which they send along with their commands. One plugin registry
 * is shared by the language and recorder parts, and recorder views ask it whether a replay is
 * starting. The default export creates the channel first, builds the API on it and then publishes
 * the result as a global.
 */
import type {
  EvaluateOptions,
  ExtensionDescription,
  FunctionRange,
  ReloadOptions,
  ResourceContent,
  ResourceRecord,
  WasmValue,
} from '#models/extensions/protocol.ts';
import {extensionEvent} from './ExtensionEvent.ts';
import {ExtensionPageChannel} from './ExtensionPageChannel.ts';
import {forwardKeys} from './forwardKeys.ts';
import {type LanguagePlugin, PluginRegistry, type RecorderPlugin} from './plugins.ts';
import {publicFacade} from './publicFacade.ts';
import {createPanel, createSidebarPane} from './views.ts';

/** A request of the inspected page, as a HAR entry. */
type RequestEntry = Record<string, unknown>;

/**
 * Holds an address, not the content. Two objects with the same URL are therefore interchangeable,
 * and neither goes stale when the file is edited.
 */
class ResourceImpl {
  readonly #channel: ExtensionPageChannel;
  readonly url: string;
  readonly type: string;

  constructor(channel: ExtensionPageChannel, {url, type}: ResourceRecord) {
    this.#channel = channel;
    this.url = url;
    this.type = type;
  }

  getContent(): Promise<ResourceContent> {
    // Asks anew on each call, since nothing is cached here.
    return this.#channel.request('getResourceContent', {url: this.url});
  }

  /** Edits the file in the inspector. With `commit` the page uses the new content. */
  setContent(content: string, commit: boolean): Promise<void> {
    return this.#channel.request('setResourceContent', {url: this.url, content, commit});
  }

  attachSourceMap(sourceMapURL: string): Promise<void> {
    return this.#channel.request('attachSourceMapToResource', {contentUrl: this.url, sourceMapURL});
  }

  /** Names the functions of a file that comes from a source map. */
  setFunctionRanges(ranges: FunctionRange[]): Promise<void> {
    return this.#channel.request('setFunctionRangesForScript', {scriptUrl: this.url, ranges});
  }
}
/**
 * The code below constructs this facade and uses `ResourceImpl` only as a type. The facade binds
 * the methods to a hidden implementation object, which they need because `#channel` can't be read
 * on any other `this`.
 */
const Resource = publicFacade(ResourceImpl);

class RecorderViewImpl {
  readonly #channel: ExtensionPageChannel;
  readonly #plugins: PluginRegistry;
  readonly #id: string;
  readonly onShown;
  readonly onHidden;

  constructor(channel: ExtensionPageChannel, plugins: PluginRegistry, id: string) {
    this.#channel = channel;
    this.#plugins = plugins;
    this.#id = id;
    // The id is part of the topic, so a view hears only of itself. It must be the id that was sent
    // with `createRecorderView`.
    this.onShown = extensionEvent(channel, `view-shown-${id}`);
    this.onHidden = extensionEvent(channel, `view-hidden-${id}`);
  }

  /** Only works while the plugin's `replay` is being called. */
  show(): Promise<void> {
    // The registry's flag is up only until the plugin's `replay` returns. A `replay` that first
    // awaits something and then calls this gets the error. It is thrown at once, not as a rejected
    // promise, because the method isn't async.
    if (!this.#plugins.isStartingReplay) {
      throw new Error('A recorder view can only be shown while a replay starts');
    }
    return this.#channel.request('showRecorderView', {id: this.#id});
  }
}
const RecorderView = publicFacade(RecorderViewImpl);

/**
 * Everything returned here closes over the same channel, registry and theme name, so one call
 * makes one independent API.
 */
function createAPI(channel: ExtensionPageChannel, tabId: string | null, initialTheme: string) {
  const plugins = new PluginRegistry(channel);
  // Gives a list of one because event listeners receive their arguments as a list. The same form
  // can be spread before further arguments, as for committed content, or flattened, as in
  // `getResources`.
  const toResource = (record: ResourceRecord): [ResourceImpl] => [new Resource(channel, record)];
  // Shared by the `themeName` getter and the theme handler, which replaces the value.
  let themeName = initialTheme;

  return {
    page: {
      tabId,
      onNavigated: extensionEvent<[url: string]>(channel, 'inspected-url-changed'),
      onResourceAdded: extensionEvent(channel, 'resource-added', toResource),
      onResourceContentCommitted: extensionEvent(
        channel,
        'resource-content-committed',
        (record: ResourceRecord, content: string): [ResourceImpl, string] => [...toResource(record), content],
      ),
      /** Resolves to the value as JSON, or rejects with what the expression throws. */
      async evaluate(expression: string, evaluateOptions?: EvaluateOptions): Promise<unknown> {
        // An expression that throws still gets a regular answer, marked with `isException`. The
        // mark is turned into a rejection here; otherwise the caller would take the thrown value
        // for a result.
        const {isException, value} = await channel.request<{isException?: boolean; value: unknown}>(
          'evaluateOnInspectedPage',
          {expression, evaluateOptions},
        );
        if (isException) {
          // The thrown value may be of any type, so it becomes text: a thrown 5 rejects with the
          // message "5".
          throw new Error(String(value));
        }
        return value;
      },
      reload: (options?: ReloadOptions) => channel.request('Reload', {options}),
      async getResources(): Promise<ResourceImpl[]> {
        // `flatMap` unwraps the lists of one. It also passes an index and the whole array, which
        // `toResource` ignores.
        return (await channel.request<ResourceRecord[]>('getPageResources', {})).flatMap(toResource);
      },
    },

    network: {
      onRequestFinished: extensionEvent<[RequestEntry]>(channel, 'network-request-finished'),
      getHAR: () => channel.request<{entries: RequestEntry[]}>('getHAR', {}),
      // Finds the content by the entry's `_requestId`, so the entry must be one that came from the
      // inspector with this field still in place. The cast checks nothing at runtime.
      getContent: (entry: RequestEntry) =>
        channel.request<ResourceContent>('getRequestContent', {id: entry._requestId as number}),
      /** Adds headers to all further requests of the page. Null removes a header. */
      addRequestHeaders: (headers: Record<string, string | null>) =>
        channel.post('addRequestHeaders', {extensionId: location.origin, headers}),
      show: (filter = '') => channel.request('showNetworkPanel', {filter}),
    },

    panels: {
      create: (title: string, page: string) => createPanel(channel, title, page),
      createSidebarPane: (panel: 'elements' | 'sources', title: string) => createSidebarPane(channel, panel, title),
      onElementSelected: extensionEvent(channel, 'panel-objectSelected-elements'),
      /** The lines and columns count from 0. */
      onSourceSelected: extensionEvent<[url: string, range: object]>(channel, 'panel-objectSelected-sources'),
      openResource: (url: string, lineNumber?: number, columnNumber?: number) =>
        channel.request('openResource', {url, lineNumber, columnNumber}),
      /** The user may choose it for the links of the inspector. */
      setOpenResourceHandler(handler: ((resource: ResourceImpl, lineNumber: number) => void) | null): void {
        // A null handler is passed on as null, which takes the place of the earlier handler.
        // Otherwise the wrapper turns the plain record into a resource object before the extension
        // sees it.
        channel.setHandler(
          'open-resource',
          handler && ((record, lineNumber) => handler(...toResource(record as ResourceRecord), lineNumber as number)),
        );
        // A function can't be sent in a message, so the inspector only learns whether there is
        // one. This comes after `setHandler`, so the handler is already in place when the
        // inspector starts to rely on it.
        channel.post('setOpenResourceHandler', {handlerPresent: Boolean(handler)});
      },
      // A getter, because a plain property would keep the initial theme for good.
      get themeName(): string {
        return themeName;
      },
      setThemeChangeHandler(handler: ((themeName: string) => void) | null): void {
        channel.setHandler(
          'theme-changed',
          handler &&
            (name => {
              // Stored before the handler runs, so that a handler which reads `themeName` from the
              // API sees the new name too.
              themeName = name as string;
              handler(themeName);
            }),
        );
        channel.post('setThemeChangeHandler', {handlerPresent: Boolean(handler)});
      },
    },

    performance: {
      onRecordingStarted: extensionEvent(channel, 'profiling-started'),
      onRecordingStopped: extensionEvent(channel, 'profiling-stopped'),
    },

    languageServices: {
      registerLanguageExtensionPlugin: plugins.registerLanguagePlugin.bind(plugins),
      // The event name goes to the plugin's own port, not over the channel. It differs from the
      // one for recorder plugins, although both kinds live in the same registry.
      unregisterLanguageExtensionPlugin: (plugin: LanguagePlugin) =>
        plugins.unregister(plugin, 'unregisteredLanguageExtensionPlugin'),
      async getWasmLinearMemory(offset: number, length: number, stopId: bigint): Promise<ArrayBuffer> {
        // The bytes arrive as a list of numbers. Copying them into a `Uint8Array` gives a buffer
        // with one byte per number: [1, 255] becomes a buffer of length 2.
        const bytes = await channel.request<number[]>('getWasmLinearMemory', {offset, length, stopId});
        return new Uint8Array(bytes).buffer;
      },
      getWasmGlobal: (global: number, stopId: bigint) =>
        channel.request<WasmValue | undefined>('getWasmGlobal', {global, stopId}),
      getWasmLocal: (local: number, stopId: bigint) =>
        channel.request<WasmValue | undefined>('getWasmLocal', {local, stopId}),
      getWasmOp: (op: number, stopId: bigint) => channel.request<WasmValue | undefined>('getWasmOp', {op, stopId}),
      /** Lists a file that the plugin has loaded by itself, or tried to. */
      reportResourceLoad: (resourceUrl: string, status: {success?: boolean; size?: number; errorMessage?: string}) =>
        channel.request('reportResourceLoad', {resourceUrl, extensionId: location.origin, status}),
    },

    recorder: {
      registerRecorderExtensionPlugin: plugins.registerRecorderPlugin.bind(plugins),
      unregisterRecorderExtensionPlugin: (plugin: RecorderPlugin) =>
        plugins.unregister(plugin, 'unregisteredRecorderExtensionPlugin'),
      async createView(title: string, pagePath: string): Promise<RecorderViewImpl> {
        // The page picks the id itself, because the command and the view's topics both need it.
        const id = channel.nextObjectId();
        // Awaited first, so that a failed request rejects and no view object exists without its
        // counterpart.
        await channel.request('createRecorderView', {id, title, pagePath});
        return new RecorderView(channel, plugins, id);
      },
    },
  };
}

/**
 * Derived from the function, so a change to the returned object changes the type as well.
 */
export type ExtensionAPI = ReturnType<typeof createAPI>;

/** Runs in every page of an extension and defines the global `rorezuvu` there. */
export default function extensionAPI(
  _description: ExtensionDescription,
  tabId: string | null,
  themeName: string,
  keysToForward: number[],
  testHook: (channel: ExtensionPageChannel, api: ExtensionAPI) => void,
  injectedScriptId: string | number,
): void {
  const channel = new ExtensionPageChannel(injectedScriptId);
  const api = createAPI(channel, tabId, themeName);
  forwardKeys(channel, keysToForward);
  // Scripts of the page can reach the API from here on, and by then it is complete.
  Object.assign(globalThis, {rorezuvu: api});
  testHook(channel, api);
}
