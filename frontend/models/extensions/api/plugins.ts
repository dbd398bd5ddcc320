/*
 * Connects plugin objects of an extension's page with the inspector by one message port per
 * plugin. Registering creates a channel, keeps one end here and sends the other along with the
 * plugin's name and abilities. Requests then arrive on the kept end, are turned into calls of the
 * plugin's methods and are answered with a result or an error text under the same request id.
 * Unregistering sends a last event over that port and forgets it.
 */
import type {DebuggerLanguagePlugin} from '#models/bindings/DebuggerLanguagePlugin.ts';
import type {SupportedScriptTypes} from '#models/extensions/LanguageExtensionEndpoint.ts';
import type {RecorderCapability} from '#models/extensions/RecorderExtensionEndpoint.ts';
import type {ExtensionPageChannel} from './ExtensionPageChannel.ts';

type Operation = (...args: unknown[]) => unknown;
/** A plugin may lack any of its operations. */
type PluginMembers<Name extends string> = Partial<Record<Name, Operation>>;

interface PluginRequest {
  requestId: number;
  method: string;
  parameters: Record<string, unknown>;
}

export type LanguagePlugin = PluginMembers<keyof DebuggerLanguagePlugin>;
export type RecorderPlugin = PluginMembers<'stringify' | 'stringifyStep' | 'replay'>;

/** For each method the names of its parameters, in the order of the plugin's arguments. */
const LANGUAGE_METHODS: Readonly<Record<string, readonly string[]>> = {
  addRawModule: ['rawModuleId', 'symbolsURL', 'rawModule'],
  removeRawModule: ['rawModuleId'],
  sourceLocationToRawLocation: ['sourceLocation'],
  rawLocationToSourceLocation: ['rawLocation'],
  getScopeInfo: ['type'],
  listVariablesInScope: ['rawLocation'],
  getFunctionInfo: ['rawLocation'],
  getInlinedFunctionRanges: ['rawLocation'],
  getInlinedCalleesRanges: ['rawLocation'],
  getMappedLines: ['rawModuleId', 'sourceFileURL'],
  formatValue: ['expression', 'context', 'stopId'],
  getProperties: ['objectId'],
  releaseObject: ['objectId'],
};

/**
 * Turns named parameters into positional ones. For `getMappedLines` with {sourceFileURL: 'a.c',
 * rawModuleId: 'm'} the plugin is called with ('m', 'a.c'), whatever the order of the fields.
 */
function callLanguagePlugin(plugin: LanguagePlugin, method: string, parameters: Record<string, unknown>): unknown {
  // The own-property check keeps a method such as "toString" from finding a member that every
  // object inherits.
  const names = Object.hasOwn(LANGUAGE_METHODS, method) ? LANGUAGE_METHODS[method] : null;
  // `formatValue` is the one request whose name differs from the plugin's method, `evaluate`.
  const operation = names && plugin[(method === 'formatValue' ? 'evaluate' : method) as keyof LanguagePlugin];
  if (operation) {
    // The plugin stays `this`, so its methods can use its state. A missing parameter is passed as
    // undefined and doesn't shift the later ones.
    return operation.apply(
      plugin,
      names.map(name => parameters[name]),
    );
  }
  // Plugins that only map positions lack these operations.
  if (['getMappedLines', 'formatValue'].includes(method) || (method === 'getProperties' && !plugin.evaluate)) {
    return undefined;
  }
  // Reached for names outside the table and also for known ones that the plugin lacks, such as
  // `releaseObject`.
  throw new Error(`Unknown language plugin method ${method}`);
}

/** The plugins that a page has registered. Each has its own port. */
export class PluginRegistry {
  readonly #channel: ExtensionPageChannel;
  /**
   * Keyed by the identity of the plugin object and holding the page's end of the port.
   */
  readonly #ports = new Map<object, MessagePort>();
  #isStartingReplay = false;

  constructor(channel: ExtensionPageChannel) {
    this.#channel = channel;
  }

  /** Whether a plugin is just now asked to replay a recording. */
  get isStartingReplay(): boolean {
    return this.#isStartingReplay;
  }

  registerLanguagePlugin(
    plugin: LanguagePlugin,
    pluginName: string,
    supportedScriptTypes: SupportedScriptTypes,
  ): Promise<void> {
    const port = this.#openPort(plugin, pluginName, async ({requestId, method, parameters}) => {
      // The request id keeps the timers of overlapping calls to the same method apart.
      const label = `${requestId}: ${method}`;
      console.time(label);
      try {
        // Without `await` the timer would stop when the plugin returns its promise, not when the
        // work is done.
        return await callLanguagePlugin(plugin, method, parameters);
      } finally {
        console.timeEnd(label);
      }
    });
    // The port is listed a second time because a port can only be sent by transferring it.
    // Afterwards it belongs to the inspector.
    return this.#channel.request('registerLanguageExtensionPlugin', {pluginName, port, supportedScriptTypes}, [port]);
  }

  registerRecorderPlugin(plugin: RecorderPlugin, pluginName: string, mediaType?: string): Promise<void> {
    const port = this.#openPort(plugin, pluginName, async ({method, parameters}) => {
      switch (method) {
        case 'stringify':
          return plugin.stringify!(parameters.recording);
        case 'stringifyStep':
          return plugin.stringifyStep!(parameters.step);
        case 'replay':
          this.#isStartingReplay = true;
          try {
            // Deliberately not awaited: `finally` lowers the flag as soon as `replay` returns,
            // even if its promise is still pending.
            return plugin.replay!(parameters.recording);
          } finally {
            this.#isStartingReplay = false;
          }
        default:
          throw new Error(`'${method}' is not recognized`);
      }
    });
    const capabilities: RecorderCapability[] = [];
    // Exporting needs both methods; with only one of them nothing is announced.
    if (plugin.stringify && plugin.stringifyStep) {
      capabilities.push('export');
    }
    if (plugin.replay) {
      capabilities.push('replay');
    }
    const fields = {pluginName, mediaType, capabilities, port};
    return this.#channel.request('registerRecorderExtensionPlugin', fields, [port]);
  }

  unregister(plugin: object, event: string): void {
    // For a plugin that isn't registered this does nothing. After the deletion the same object may
    // be registered again.
    this.#ports.get(plugin)?.postMessage({event});
    this.#ports.delete(plugin);
  }

  /** Returns the inspector's end of the new port. */
  #openPort(plugin: object, pluginName: string, answer: (request: PluginRequest) => Promise<unknown>): MessagePort {
    if (this.#ports.has(plugin)) {
      // Reaches the caller of the register methods as a direct throw, since they aren't async.
      throw new Error(`Tried to register plugin '${pluginName}' twice`);
    }
    const {port1, port2} = new MessageChannel();
    this.#ports.set(plugin, port1);
    // Setting `onmessage` also starts the port, so no call of `start` is needed.
    port1.onmessage = async ({data}: MessageEvent<PluginRequest>) => {
      const {requestId} = data;
      try {
        // Inside the `try`, so that a result which can't be cloned is answered with an error too,
        // and the inspector isn't left waiting.
        port1.postMessage({requestId, result: await answer(data)});
      } catch (error) {
        port1.postMessage({requestId, error: {message: error instanceof Error ? error.message : String(error)}});
      }
    };
    return port2;
  }
}
