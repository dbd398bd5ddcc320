/*
 * Connects scripts to language plugins through one record per module id, which holds the chosen
 * plugin, the module's scripts and the promise of its source list. A parsed script is offered to
 * the plugins, the chosen one loads the module, and the sources found are added to the model's
 * info before the script's locations are updated. Queries about positions, frames and scopes go to
 * the plugin of that record, with byte offsets converted to raw locations and back. Modules,
 * models and plugins can disappear while a plugin is working, so code that has waited looks up the
 * record again before it relies on it.
 */
import {Console, type MessageLevel} from '#core/common/events/Console.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {removeElement} from '#core/platform/ArrayUtilities.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Location as RawLocation, LocationRange as RawLocationRange} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {EvaluationOptions, EvaluationResult} from '#core/sdk/runtime/RuntimeModel.ts';
import type {SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {
  type DebuggerLanguagePlugin,
  type FunctionInfo,
  type MissingDebugFile,
  messageOf,
  type PluginOffsetRange,
  pluginRawLocation,
  rawModuleIdForScript,
} from './DebuggerLanguagePlugin.ts';
import type {ScriptLocationUpdater} from './DebuggerSourceMapping.ts';
import {LanguagePluginModelInfo} from './LanguagePluginModelInfo.ts';
import type {SourceScope} from './languagePluginValues.ts';

/**
 * In the messages about loading, PH1 is the plugin's name, PH2 the script's URL, and PH3 the
 * symbols URL, the number of sources or the failure, depending on the text.
 */
const UIStrings = {
  errorInDebuggerLanguagePlugin: 'Error in debugger language plugin: {PH1}',
  loadingDebugSymbolsForVia: '[{PH1}] Loading debug symbols for {PH2} (via {PH3})...',
  loadingDebugSymbolsFor: '[{PH1}] Loading debug symbols for {PH2}...',
  loadedDebugSymbolsForButDidnt: "[{PH1}] Loaded debug symbols for {PH2}, but didn't find any source files",
  loadedDebugSymbolsForFound: '[{PH1}] Loaded debug symbols for {PH2}, found {PH3} source file(s)',
  failedToLoadDebugSymbolsFor: '[{PH1}] Failed to load debug symbols for {PH2} ({PH3})',
  failedToLoadDebugSymbolsForFunction: 'No debug information for function "{PH1}"',
  debugSymbolsIncomplete: 'The debug information for function {PH1} is incomplete',
} as const;
const str_ = i18n.registerUIStrings('models/bindings/DebuggerLanguagePluginManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The URLs of a module's sources, or the missing files that are needed to find them. */
export type ModuleSources = string[] | {missingSymbolFiles: MissingDebugFile[]};

/**
 * Shared by scripts with the same URL and hash, even if they belong to different models. Code that
 * has waited compares records by identity, because a new record may meanwhile exist under the same
 * id.
 */
interface RawModuleRecord {
  readonly rawModuleId: string;
  readonly plugin: DebuggerLanguagePlugin;
  scripts: Script[];
  /**
   * A failed load resolves to an empty list rather than rejecting, so those who wait for it need
   * no error handling.
   */
  addRawModulePromise: Promise<ModuleSources>;
}

/**
 * Offers every script to the language plugins. The plugin that accepts a script then provides its source files,
 * positions, frames and scopes. If a plugin fails, this is logged in the Console and treated as an empty answer.
 */
export class DebuggerLanguagePluginManager implements SDKModelObserver<DebuggerModel> {
  readonly #workspace: WorkspaceImpl;
  readonly #binding: ScriptLocationUpdater;
  /** The first plugin that accepts a script gets it. */
  readonly #plugins: DebuggerLanguagePlugin[] = [];
  readonly #models = new Map<DebuggerModel, {info: LanguagePluginModelInfo; listeners: EventDescriptor[]}>();
  readonly #rawModules = new Map<string, RawModuleRecord>();
  /**
   * This map and the next one are inverses of each other and must be changed together.
   */
  readonly #callFrameByStopId = new Map<bigint, CallFrame>();
  readonly #stopIdByCallFrame = new Map<CallFrame, bigint>();
  #nextStopId = 0n;

  constructor(targetManager: TargetManager, workspace: WorkspaceImpl, binding: ScriptLocationUpdater) {
    this.#workspace = workspace;
    this.#binding = binding;
    targetManager.observeModels(DebuggerModel, this);
  }

  // ---- Models and plugins

  modelAdded(model: DebuggerModel): void {
    const listeners = [
      model.addEventListener('GlobalObjectCleared', () => {
        // Starts over with an empty info object and no scripts, since the old ones belong to the
        // cleared global object.
        this.modelRemoved(model);
        this.modelAdded(model);
      }),
      model.addEventListener('ParsedScriptSource', ({data}) => this.#offerScript(data)),
      model.addEventListener('DebuggerResumed', () => this.#forgetStopIds(model)),
    ];
    this.#models.set(model, {info: new LanguagePluginModelInfo(model.target(), this.#workspace), listeners});
    model.setEvaluateOnCallFrameCallback(this.evaluateOnCallFrame.bind(this));
    model.setExpandCallFramesCallback(this.expandCallFrames.bind(this));
  }

  /**
   * The entry leaves the map before its info is disposed, so a module that finishes loading later
   * finds no info to add files to.
   */
  modelRemoved(model: DebuggerModel): void {
    const entry = this.#models.get(model);
    this.#models.delete(model);
    removeEventListeners(entry?.listeners ?? []);
    model.setEvaluateOnCallFrameCallback(null);
    model.setExpandCallFramesCallback(null);
    entry?.info.dispose();
    this.#forgetStopIds(model);
    for (const [rawModuleId, record] of this.#rawModules) {
      // A module that is also used by another model stays loaded with the remaining scripts. Only
      // when the last script is gone is the plugin told to drop it.
      record.scripts = record.scripts.filter(script => script.debuggerModel !== model);
      if (!record.scripts.length) {
        this.#rawModules.delete(rawModuleId);
        void guarded('error', undefined, () => record.plugin.removeRawModule(rawModuleId));
      }
    }
  }

  addPlugin(plugin: DebuggerLanguagePlugin): void {
    this.#plugins.push(plugin);
    for (const script of [...this.#models.keys()].flatMap(model => model.scripts())) {
      // Scripts that already have a plugin keep it, even if the new plugin would accept them too.
      if (!this.hasPluginForScript(script)) {
        this.#offerScript(script);
      }
    }
  }

  /** The plugin's scripts are offered to the other plugins. */
  removePlugin(plugin: DebuggerLanguagePlugin): void {
    // The plugin must leave the list first, or the offers below could choose it again.
    removeElement(this.#plugins, plugin);
    const records = [...this.#rawModules.values()].filter(record => record.plugin === plugin);
    // All records go before any script is offered again, because an offer reuses a record that it
    // finds under the script's module id.
    for (const {rawModuleId} of records) {
      this.#rawModules.delete(rawModuleId);
    }
    for (const script of records.flatMap(({scripts}) => scripts)) {
      this.#models.get(script.debuggerModel)?.info.removeScript(script);
      this.#offerScript(script);
      // Needed even if no other plugin accepts the script, because its positions must stop
      // pointing to the removed files.
      void this.#binding.updateLocations(script);
    }
  }

  /** True even while the script's debug information is still loading. */
  hasPluginForScript(script: Script): boolean {
    // A record alone is not enough: a script with the same URL and hash may have created it before
    // this script was offered. The size check spares building the id when there are no modules at
    // all.
    return this.#rawModules.size > 0 && Boolean(this.#recordOf(script)?.scripts.includes(script));
  }

  /**
   * Finds the module by URL and hash only, without checking that this very script has been added
   * to it.
   */
  #recordOf(script: Script): RawModuleRecord | undefined {
    return this.#rawModules.get(rawModuleIdForScript(script));
  }

  /** Waits until the script's debug information has been loaded. */
  async #pluginOf(script: Script | null): Promise<DebuggerLanguagePlugin | null> {
    const record = script && this.#recordOf(script);
    if (!record) {
      return null;
    }
    await record.addRawModulePromise;
    // While this was waiting, the module may have been removed or replaced, or its load may have
    // failed, which also deletes the record. The caller then proceeds as if there were no plugin.
    return this.#recordOf(script) === record ? record.plugin : null;
  }

  // ---- Modules and their files

  #offerScript(script: Script): void {
    const plugin = script.sourceURL ? this.#plugins.find(candidate => candidate.handleScript(script)) : undefined;
    if (!plugin) {
      return;
    }
    // An existing module is reused together with its plugin, whichever plugin has just accepted
    // the script. If a page and a worker run the same module, it is loaded once and its record
    // lists two scripts.
    const record = this.#recordOf(script) ?? this.#addModule(plugin, script);
    record.scripts.push(script);
    void record.addRawModulePromise.then(sources => {
      const {debuggerModel, scriptId} = script;
      // By now the script may have been discarded, or its module may belong to another plugin.
      // Adding files then would bring back stale sources.
      const isCurrent = debuggerModel.scriptForId(scriptId) === script && this.#recordOf(script) === record;
      // An answer that names missing symbol files is not an array, so it adds no files. It stays
      // available through getSourcesForScript.
      if (isCurrent && Array.isArray(sources)) {
        this.#models.get(debuggerModel)?.info.addSourceFiles(script, sources);
        void this.#binding.updateLocations(script);
      }
    });
  }

  #addModule(plugin: DebuggerLanguagePlugin, script: Script): RawModuleRecord {
    const rawModuleId = rawModuleIdForScript(script);
    // The record enters the map with a placeholder promise because #loadModule runs synchronously
    // up to its first await. If the plugin throws at once, the record must already be there to be
    // deleted.
    const record: RawModuleRecord = {rawModuleId, plugin, scripts: [], addRawModulePromise: Promise.resolve([])};
    this.#rawModules.set(rawModuleId, record);
    record.addRawModulePromise = this.#loadModule(record, script);
    return record;
  }

  async #loadModule(record: RawModuleRecord, script: Script): Promise<ModuleSources> {
    const {plugin, rawModuleId} = record;
    const {sourceURL: url} = script;
    const symbolsURL = script.debugSymbols?.externalURL ?? '';
    const log = (level: MessageLevel, text: string, PH3: string | number = '') =>
      Console.instance().addMessage(i18nString(text, {PH1: plugin.name, PH2: url, PH3}), level);
    const isCurrent = () => this.#rawModules.get(rawModuleId) === record;

    log('info', symbolsURL ? UIStrings.loadingDebugSymbolsForVia : UIStrings.loadingDebugSymbolsFor, symbolsURL);
    try {
      // The bytes are fetched only if there is no separate symbols URL and the script has a
      // "wasm:" URL. In other cases the plugin gets no code and has just the URLs to work with.
      const code = !symbolsURL && ParsedURL.schemeIs(url, 'wasm:') ? await script.getWasmBytecode() : undefined;
      const sources = await plugin.addRawModule(rawModuleId, symbolsURL, {url, code});
      // The module was dropped while the plugin was working, so the result is discarded without a
      // message.
      if (!isCurrent()) {
        return [];
      }
      if ('missingSymbolFiles' in sources) {
        return {missingSymbolFiles: missingFiles(plugin, sources.missingSymbolFiles)};
      }
      if (sources.length) {
        log('info', UIStrings.loadedDebugSymbolsForFound, sources.length);
      } else {
        log('warning', UIStrings.loadedDebugSymbolsForButDidnt);
      }
      return sources;
    } catch (failure) {
      log('error', UIStrings.failedToLoadDebugSymbolsFor, messageOf(failure));
      // Deleting the record lets the script be offered again later, for example when another
      // plugin is added. A newer record under the same id must stay.
      if (isCurrent()) {
        this.#rawModules.delete(rawModuleId);
      }
      return [];
    }
  }

  /** Uses debug information that the user specifies for a script that no plugin has accepted. */
  setDebugInfoURL(script: Script, externalURL: string): void {
    if (!this.hasPluginForScript(script)) {
      // Must be set before the offer, because loading reads the external URL from the script right
      // away.
      script.debugSymbols = {type: 'ExternalDWARF', externalURL};
      this.#offerScript(script);
      void script.debuggerModel.setDebugInfoURL(script, externalURL);
    }
  }

  /**
   * Undefined means that the script has no module. Otherwise this waits until loading has ended.
   */
  async getSourcesForScript(script: Script): Promise<ModuleSources | undefined> {
    return this.#recordOf(script)?.addRawModulePromise;
  }

  uiSourceCodeForURL(debuggerModel: DebuggerModel, url: string): UISourceCode | null {
    return this.#models.get(debuggerModel)?.info.project.uiSourceCodeForURL(url) ?? null;
  }

  scriptsForUISourceCode(uiSourceCode: UISourceCode): Script[] {
    // One source file can belong to several scripts, also across models.
    return [...this.#models.values()].flatMap(({info}) => [...info.uiSourceCodeToScripts.get(uiSourceCode)]);
  }

  // ---- Positions

  async rawLocationToUILocation(rawLocation: RawLocation): Promise<UILocation | null> {
    const script = rawLocation.script();
    const plugin = await this.#pluginOf(script);
    if (!script || !plugin) {
      return null;
    }
    return guarded('error', null, async () => {
      const positions = await plugin.rawLocationToSourceLocation(pluginRawLocation(script, rawLocation));
      // The first position whose file exists in the model's project wins. Positions in unknown
      // files are skipped.
      for (const {sourceFileURL, lineNumber, columnNumber} of positions) {
        const file = this.uiSourceCodeForURL(script.debuggerModel, sourceFileURL);
        if (file) {
          // A column of -1 becomes undefined and so stands for the whole line, while column 0 is
          // kept.
          return file.uiLocation(lineNumber, columnNumber >= 0 ? columnNumber : undefined);
        }
      }
      return null;
    });
  }

  /** Without a column, covers the whole line. Null if the file doesn't come from a plugin. */
  async uiLocationToRawLocationRanges(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber = -1,
  ): Promise<RawLocationRange[] | null> {
    const scripts = this.scriptsForUISourceCode(uiSourceCode).filter(script => this.#recordOf(script));
    if (!scripts.length) {
      return null;
    }
    const position = {sourceFileURL: uiSourceCode.url(), lineNumber, columnNumber};
    const rangesIn = async (script: Script) => {
      // The record surely exists, since nothing is awaited between the filter above and this
      // lookup.
      const {plugin, rawModuleId} = this.#recordOf(script)!;
      return toRawRanges(script, await plugin.sourceLocationToRawLocation({rawModuleId, ...position}));
    };
    // If the plugin fails for one script, the answer for all of them is null.
    return guarded('error', null, async () => (await Promise.all(scripts.map(rangesIn))).flat());
  }

  async uiLocationToRawLocations(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber?: number,
  ): Promise<RawLocation[] | null> {
    const ranges = await this.uiLocationToRawLocationRanges(uiSourceCode, lineNumber, columnNumber);
    // Null stays null, while a line without code gives an empty list.
    return ranges?.map(({start}) => start) ?? null;
  }

  /**
   * Plugins are asked by line, which can yield code outside the text range. So each range found is
   * mapped back to the source and kept only if it overlaps the requested text.
   */
  async uiLocationRangeToRawLocationRanges(
    uiSourceCode: UISourceCode,
    textRange: TextRange,
  ): Promise<RawLocationRange[] | null> {
    if (!this.scriptsForUISourceCode(uiSourceCode).length) {
      return null;
    }
    const lines = await Promise.all(
      Array.from({length: textRange.linesCount + 1}, (_, index) =>
        this.uiLocationToRawLocationRanges(uiSourceCode, textRange.startLine + index),
      ),
    );
    if (lines.includes(null)) {
      return null;
    }
    const ranges = lines.flatMap(line => line ?? []);
    const overlaps = await Promise.all(
      ranges.map(async range => {
        const [start, end] = await Promise.all([range.start, range.end].map(at => this.rawLocationToUILocation(at)));
        // A range with an end that has no source position can't be compared and is left out.
        if (!start || !end) {
          return false;
        }
        const shown = new TextRange(
          start.lineNumber,
          start.columnNumber ?? 0,
          end.lineNumber,
          end.columnNumber ?? Infinity,
        );
        return !textRange.intersection(shown).isEmpty();
      }),
    );
    return ranges.filter((_, index) => overlaps[index]);
  }

  /** Rejects if a plugin fails. */
  async getMappedLines(uiSourceCode: UISourceCode): Promise<Set<number> | null> {
    const answers = await Promise.all(
      this.scriptsForUISourceCode(uiSourceCode).map(async script =>
        (await this.#pluginOf(script))?.getMappedLines(rawModuleIdForScript(script), uiSourceCode.url()),
      ),
    );
    // An empty list still counts as an answer. The answers [1, 2], [2, 5] and undefined give the
    // set 1, 2, 5, but null and undefined alone give null.
    return answers.some(Boolean) ? new Set(answers.flatMap(lines => lines ?? [])) : null;
  }

  // ---- Frames

  async getFunctionInfo(script: Script, location: RawLocation): Promise<FunctionInfo | null> {
    const plugin = await this.#pluginOf(script);
    if (!plugin) {
      return null;
    }
    // A failure yields an empty frame list, not null, so that expandCallFrames still marks the
    // frame as lacking debug information.
    return guarded<FunctionInfo>('warning', {frames: []}, async () => {
      // The answer covers all functions inlined at the position, so the question is always put for
      // index 0.
      const place = {...pluginRawLocation(script, location), inlineFrameIndex: 0};
      const {missingSymbolFiles, ...info} = await plugin.getFunctionInfo(place);
      return missingSymbolFiles ? {...info, missingSymbolFiles: missingFiles(plugin, missingSymbolFiles)} : info;
    });
  }

  /** Replaces each frame with the frames of the functions that were inlined into it. */
  async expandCallFrames(callFrames: CallFrame[]): Promise<CallFrame[]> {
    // The frames are handled concurrently, but the order of the stack is kept because the results
    // are joined by position.
    const expanded = callFrames.map(async frame => {
      // When more debug information arrives, the stack is expanded again. Its inlined frames are then created again.
      if (frame.inlineFrameIndex && this.hasPluginForScript(frame.script)) {
        return [];
      }
      const info = await this.getFunctionInfo(frame.script, frame.location());
      if (info?.frames?.length) {
        // For the names "inner" and "outer", this creates frames 0 and 1. The check above drops
        // only nonzero indexes, so frame 0 remains to be expanded the next time.
        return info.frames.map(({name}, index) => frame.createVirtualCallFrame(index, name));
      }
      // Without a plugin, info is null and the frame is returned unmarked.
      if (info) {
        const resources = info.missingSymbolFiles ?? [];
        const text = resources.length
          ? UIStrings.debugSymbolsIncomplete
          : UIStrings.failedToLoadDebugSymbolsForFunction;
        frame.missingDebugInfoDetails = {details: i18nString(text, {PH1: frame.functionName}), resources};
      }
      return frame;
    });
    return (await Promise.all(expanded)).flat();
  }

  /** The code of the inlined function that contains the location. */
  getInlinedFunctionRanges(rawLocation: RawLocation): Promise<RawLocationRange[]> {
    return this.#inlinedRanges('getInlinedFunctionRanges', rawLocation);
  }

  /** The code of all functions that were inlined into the function at this location. */
  getInlinedCalleesRanges(rawLocation: RawLocation): Promise<RawLocationRange[]> {
    return this.#inlinedRanges('getInlinedCalleesRanges', rawLocation);
  }

  async #inlinedRanges(
    operation: 'getInlinedFunctionRanges' | 'getInlinedCalleesRanges',
    rawLocation: RawLocation,
  ): Promise<RawLocationRange[]> {
    const script = rawLocation.script();
    const plugin = await this.#pluginOf(script);
    if (!script || !plugin) {
      return [];
    }
    const {rawModuleId, codeOffset} = pluginRawLocation(script, rawLocation);
    return guarded('warning', [], async () => toRawRanges(script, await plugin[operation]({rawModuleId, codeOffset})));
  }

  /** Identifies a paused frame for plugins until its model resumes. Ids are never reused. */
  stopIdForCallFrame(callFrame: CallFrame): bigint {
    let stopId = this.#stopIdByCallFrame.get(callFrame);
    // Compared with undefined because the first id is 0n, which is falsy. A plain truth test would
    // give that frame a new id on each call.
    if (stopId === undefined) {
      stopId = this.#nextStopId++;
      this.#stopIdByCallFrame.set(callFrame, stopId);
      this.#callFrameByStopId.set(stopId, callFrame);
    }
    return stopId;
  }

  callFrameForStopId(stopId: bigint): CallFrame | undefined {
    return this.#callFrameByStopId.get(stopId);
  }

  /**
   * Other models may still be paused, so their ids are kept.
   */
  #forgetStopIds(model: DebuggerModel): void {
    for (const [callFrame, stopId] of this.#stopIdByCallFrame) {
      if (callFrame.debuggerModel === model) {
        this.#stopIdByCallFrame.delete(callFrame);
        this.#callFrameByStopId.delete(stopId);
      }
    }
  }

  // ---- Scopes and values

  /** Null if no plugin knows the frame's source. */
  async resolveScopeChain(callFrame: CallFrame): Promise<SourceScope[] | null> {
    return guarded('error', null, async () => {
      const plugin = await this.#pluginThatMaps(callFrame);
      if (!plugin) {
        return null;
      }
      const stopId = this.stopIdForCallFrame(callFrame);
      // The module that handles values is loaded on first use.
      return (await import('./languagePluginValues.ts')).listScopes(callFrame, stopId, plugin);
    });
  }

  /** Null means that the runtime should evaluate the expression. */
  async evaluateOnCallFrame(callFrame: CallFrame, options: EvaluationOptions): Promise<EvaluationResult | null> {
    const plugin = await this.#pluginThatMaps(callFrame);
    if (!plugin) {
      return null;
    }
    // Returns an error instead of null here and below, because null would pass the expression on
    // to the runtime.
    if (options.returnByValue) {
      return {error: 'Cannot return by value'};
    }
    if (options.throwOnSideEffect) {
      return {error: 'Cannot guarantee side-effect freedom'};
    }
    const stopId = this.stopIdForCallFrame(callFrame);
    return (await import('./languagePluginValues.ts')).evaluateInPlugin(callFrame, stopId, plugin, options.expression);
  }

  /**
   * A plugin may own the script and still have no source for this position. An empty answer then
   * gives null, and the runtime's own scopes and evaluation apply.
   */
  async #pluginThatMaps(callFrame: CallFrame): Promise<DebuggerLanguagePlugin | null> {
    const {script} = callFrame;
    const plugin = await this.#pluginOf(script);
    const positions = await plugin?.rawLocationToSourceLocation(pluginRawLocation(script, callFrame.location()));
    return positions?.length ? plugin : null;
  }
}

async function guarded<T>(level: MessageLevel, fallback: T, askPlugin: () => Promise<T>): Promise<T> {
  try {
    // The await is essential: if the promise were returned directly, its rejection would bypass
    // the catch block.
    return await askPlugin();
  } catch (failure) {
    Console.instance().addMessage(
      i18nString(UIStrings.errorInDebuggerLanguagePlugin, {PH1: messageOf(failure)}),
      level,
    );
    return fallback;
  }
}

function missingFiles(plugin: DebuggerLanguagePlugin, urls: readonly string[]): MissingDebugFile[] {
  return urls.map(resourceUrl => ({resourceUrl, initiator: plugin.createPageResourceLoadInitiator()}));
}

function toRawRanges(script: Script, ranges: readonly PluginOffsetRange[]): RawLocationRange[] {
  const at = (offset: number) =>
    script.debuggerModel.createRawLocation(script, 0, Number(offset) + (script.codeOffset() ?? 0));
  return ranges.map(({startOffset, endOffset}) => ({start: at(startOffset), end: at(endOffset)}));
}
