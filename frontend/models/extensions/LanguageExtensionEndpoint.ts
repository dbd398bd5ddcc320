/*
 * Connects the debugger to a plugin that runs in an extension's page. handleScript() decides
 * whether the plugin takes a script; the methods for modules, locations, scopes and values then
 * pass their arguments as named fields to the endpoint, which returns the plugin's answer as a
 * promise. Local files are kept back in two places: when a script is chosen and when a module is
 * added. When the extension withdraws the plugin, its event arrives on the same port and leads to
 * unregister().
 */
import {urlString} from '#core/platform/RorEzuvuPath.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {ExtensionInitiator} from '#core/sdk/page/PageResourceLoader.ts';
import type {
  DebuggerLanguagePlugin,
  FunctionInfo,
  PluginOffsetRange,
  PluginRawLocation,
  PluginScopeInfo,
  PluginSourcePosition,
  PluginValue,
  PluginVariable,
  RawModule,
} from '#models/bindings/DebuggerLanguagePlugin.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {ExtensionEndpoint} from './ExtensionEndpoint.ts';

/**
 * A script must have this language and debug symbols of one of these types to be handled by the
 * plugin.
 */
export interface SupportedScriptTypes {
  language: string;
  symbol_types: string[];
}

export interface LanguagePluginDescription {
  name: string;
  extensionOrigin: string;
  allowFileAccess: boolean;
  supportedScriptTypes: SupportedScriptTypes;
  /** Whether the extension may read scripts of the page or worker that runs this one. */
  isAllowedOnScript?: (script: Script) => boolean;
}

/**
 * Carries the requests of one plugin and listens for its withdrawal. Other events are ignored.
 */
class LanguageExtensionChannel extends ExtensionEndpoint {
  readonly #plugin: LanguageExtensionEndpoint;

  constructor(plugin: LanguageExtensionEndpoint, port: MessagePort) {
    super(port);
    // Can only be set after super(), which already listens on the port. That is early enough,
    // because messages are delivered in a later task.
    this.#plugin = plugin;
  }

  protected override handleEvent({event}: {event: string}): void {
    if (event === 'unregisteredLanguageExtensionPlugin') {
      this.#plugin.unregister();
    }
  }
}

/** A plugin of an extension that maps compiled scripts to their sources. It gets local files only if that is allowed. */
export class LanguageExtensionEndpoint implements DebuggerLanguagePlugin {
  readonly name: string;
  readonly extensionOrigin: string;
  readonly allowFileAccess: boolean;
  readonly supportedScriptTypes: SupportedScriptTypes;
  readonly endpoint: ExtensionEndpoint;
  readonly #isAllowedOnScript: (script: Script) => boolean;

  constructor(description: LanguagePluginDescription, port: MessagePort) {
    this.name = description.name;
    this.extensionOrigin = description.extensionOrigin;
    this.allowFileAccess = description.allowFileAccess;
    this.supportedScriptTypes = description.supportedScriptTypes;
    // Without a check in the description, no script is refused on this ground.
    this.#isAllowedOnScript = description.isAllowedOnScript ?? (() => true);
    this.endpoint = new LanguageExtensionChannel(this, port);
  }

  /** Pending requests fail. */
  unregister(): void {
    // Disconnecting comes first, so requests that are still open have been rejected by the time
    // the manager lets go of the plugin.
    this.endpoint.disconnect();
    DebuggerWorkspaceBinding.instance().pluginManager.removePlugin(this);
  }

  canAccessURL(url: string): boolean {
    return !url || this.allowFileAccess || URL.parse(url)?.protocol !== 'file:';
  }

  handleScript(script: Script): boolean {
    const {debugSymbols} = script;
    // Each address counts by itself: a script from an https page whose symbols lie at a "file:"
    // URL is refused unless file access is allowed. Missing addresses become empty strings below
    // and don't matter.
    const urls = [script.contentURL(), script.sourceURL, debugSymbols?.externalURL];
    return (
      urls.every(url => this.canAccessURL(url ?? '')) &&
      script.scriptLanguage() === this.supportedScriptTypes.language &&
      debugSymbols !== null &&
      this.supportedScriptTypes.symbol_types.includes(debugSymbols.type) &&
      this.#isAllowedOnScript(script)
    );
  }

  createPageResourceLoadInitiator(): ExtensionInitiator {
    const {extensionOrigin} = this;
    // The load belongs to no target or frame, so the extension's origin serves both as its id and
    // as the initiator's URL.
    return {target: null, frameId: null, extensionId: extensionOrigin, initiatorUrl: urlString(extensionOrigin)};
  }

  async addRawModule(
    rawModuleId: string,
    symbolsURL: string,
    rawModule: RawModule,
  ): Promise<string[] | {missingSymbolFiles: string[]}> {
    // If either address is off limits, the plugin isn't asked and the caller gets an empty list,
    // not an error. Callers therefore can't tell a refusal from a module without sources.
    return this.canAccessURL(symbolsURL) && this.canAccessURL(rawModule.url)
      ? this.endpoint.sendRequest('addRawModule', {rawModuleId, symbolsURL, rawModule})
      : [];
  }

  removeRawModule(rawModuleId: string): Promise<void> {
    // Sent without a look at the module's addresses, so it also goes out for a module that
    // addRawModule() kept from the plugin.
    return this.endpoint.sendRequest('removeRawModule', {rawModuleId});
  }

  sourceLocationToRawLocation(
    sourceLocation: PluginSourcePosition & {rawModuleId: string},
  ): Promise<PluginOffsetRange[]> {
    return this.endpoint.sendRequest('sourceLocationToRawLocation', {sourceLocation});
  }

  rawLocationToSourceLocation(rawLocation: PluginRawLocation): Promise<PluginSourcePosition[]> {
    return this.endpoint.sendRequest('rawLocationToSourceLocation', {rawLocation});
  }

  getScopeInfo(type: string): Promise<PluginScopeInfo> {
    return this.endpoint.sendRequest('getScopeInfo', {type});
  }

  listVariablesInScope(rawLocation: PluginRawLocation): Promise<PluginVariable[]> {
    return this.endpoint.sendRequest('listVariablesInScope', {rawLocation});
  }

  getFunctionInfo(rawLocation: PluginRawLocation): Promise<FunctionInfo<string>> {
    return this.endpoint.sendRequest('getFunctionInfo', {rawLocation});
  }

  /**
   * The type leaves out the inline frame index, because the question concerns the whole function
   * at this location, not one of its inlined frames.
   */
  getInlinedFunctionRanges(rawLocation: Omit<PluginRawLocation, 'inlineFrameIndex'>): Promise<PluginOffsetRange[]> {
    return this.endpoint.sendRequest('getInlinedFunctionRanges', {rawLocation});
  }

  getInlinedCalleesRanges(rawLocation: Omit<PluginRawLocation, 'inlineFrameIndex'>): Promise<PluginOffsetRange[]> {
    return this.endpoint.sendRequest('getInlinedCalleesRanges', {rawLocation});
  }

  getMappedLines(rawModuleId: string, sourceFileURL: string): Promise<number[] | undefined> {
    return this.endpoint.sendRequest('getMappedLines', {rawModuleId, sourceFileURL});
  }

  evaluate(expression: string, context: PluginRawLocation, stopId: bigint): Promise<PluginValue | null | undefined> {
    // The request's name differs from the method's, and the plugin's side depends on it. The stop
    // id is a bigint, which a message port can carry but JSON can't.
    return this.endpoint.sendRequest('formatValue', {expression, context, stopId});
  }

  getProperties(objectId: string): Promise<Array<{name: string; value: PluginValue}> | undefined> {
    // The object id comes from the plugin's side and is handed back unchanged; releaseObject()
    // uses the same kind of id.
    return this.endpoint.sendRequest('getProperties', {objectId});
  }

  releaseObject(objectId: string): Promise<void> {
    return this.endpoint.sendRequest('releaseObject', {objectId});
  }
}
