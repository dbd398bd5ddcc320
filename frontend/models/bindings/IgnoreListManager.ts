/*
 * Turns five settings into decisions about which code is ignored, and keeps debuggers and views in
 * step with them. Methods that change the list only write settings. A change listener on each
 * setting then clears the cached decisions, sends patterns, script ranges and execution contexts
 * to the debuggers, and calls the registered listeners last. Views ask about a URL together with
 * what else is known of the file, and the menu builders use the same answers to offer adding or
 * removing. For a script with a source map, the ranges generated from ignored sources are worked
 * out again whenever a map is attached or detached.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {isExtensionScheme} from '#core/common/resources/extensionAddress.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {moduleSetting, type RegExpSetting, type RegExpSettingItem} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {escapeForRegExp} from '#core/platform/StringUtilities.ts';
import {INSPECTOR_SCRIPT_PATTERN} from '#core/sdk/debugger/inspectorScripts.ts';
import type {Position, Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {rawRangeInScript, type ScriptLocationUpdater} from './DebuggerSourceMapping.ts';

const UIStrings = {
  removeFromIgnoreList: 'Remove from ignore list',
  addScriptToIgnoreList: 'Add script to ignore list',
  addDirectoryToIgnoreList: 'Add directory to ignore list',
  addAllContentScriptsToIgnoreList: 'Add all extension scripts to ignore list',
  addAllThirdPartyScriptsToIgnoreList: 'Add all third-party scripts to ignore list',
  addAllAnonymousScriptsToIgnoreList: 'Add all anonymous scripts to ignore list',
} as const;
const str_ = i18n.registerUIStrings('models/bindings/IgnoreListManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Not a hard limit: the size is checked only when a debugger's global object is cleared or its
 * model is removed. 1024 entries stay, while 1025 empty the whole cache, which costs no more than
 * matching the URLs again.
 */
const MAX_CACHED_URLS = 1024;

export interface IgnoreListGeneralRules {
  isContentScript?: boolean;
  isKnownThirdParty?: boolean;
  /** For folders: whether every file in the folder is ignore-listed. */
  isCurrentlyIgnoreListed?: boolean;
}

export interface IgnoreListMenuItem {
  text: string;
  callback: () => void;
  jslogContext: string;
}

interface Options {
  forceNew?: boolean;
  debuggerWorkspaceBinding?: ScriptLocationUpdater;
}

let instance: IgnoreListManager | undefined;

/** Decides which code the debugger skips and views hide, and keeps the debuggers of all targets up to date. */
export class IgnoreListManager implements SDKModelObserver<DebuggerModel> {
  readonly #binding: ScriptLocationUpdater;
  readonly #enabled = moduleSetting<boolean>('enable-ignore-listing');
  readonly #patterns = moduleSetting('skip-stack-frames-pattern') as RegExpSetting;
  readonly #contentScripts = moduleSetting<boolean>('skip-content-scripts');
  readonly #thirdParty = moduleSetting<boolean>('automatically-ignore-list-known-third-party-scripts');
  readonly #anonymousScripts = moduleSetting<boolean>('skip-anonymous-scripts');
  readonly #changeListeners = new Set<() => void>();
  /**
   * Holds only the outcome of matching URLs against the patterns. The categories are tested before
   * the lookup, because the same URL can come with different rules.
   */
  readonly #decisionByURL = new Map<string, boolean>();
  /**
   * Filled even while content scripts aren't skipped, so that turning the setting on can send the
   * contexts that already exist.
   */
  readonly #contentScriptContexts = new Set<string>();
  /** The debugger never stops in the inspector's own scripts, whatever is on the list. */
  readonly #inspectorContexts = new Set<string>();
  readonly #sentRanges = new WeakMap<Script, Position[]>();
  readonly #modelListeners = new Map<DebuggerModel, EventDescriptor[]>();

  constructor(debuggerWorkspaceBinding: ScriptLocationUpdater) {
    this.#binding = debuggerWorkspaceBinding;
    for (const setting of [
      this.#enabled,
      this.#patterns,
      this.#contentScripts,
      this.#thirdParty,
      this.#anonymousScripts,
    ]) {
      setting.addChangeListener(() => void this.#patternChanged());
    }
    const targetManager = TargetManager.instance();
    const onCreated = ({data}: {data: ExecutionContext}) => this.#contextChanged(data, true);
    const onDestroyed = ({data}: {data: ExecutionContext}) => this.#contextChanged(data, false);
    targetManager.addModelListener(RuntimeModel, 'ExecutionContextCreated', onCreated, this, {scoped: true});
    targetManager.addModelListener(RuntimeModel, 'ExecutionContextDestroyed', onDestroyed, this, {scoped: true});
    targetManager.observeModels(DebuggerModel, this);
  }

  static instance({forceNew, debuggerWorkspaceBinding}: Options = {}): IgnoreListManager {
    if (!instance || forceNew) {
      if (!debuggerWorkspaceBinding) {
        throw new Error(`Unable to create settings: debuggerWorkspaceBinding must be provided: ${new Error().stack}`);
      }
      instance = new IgnoreListManager(debuggerWorkspaceBinding);
    }
    return instance;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  /** Listeners are called after every debugger has received the change. */
  addChangeListener(listener: () => void): void {
    this.#changeListeners.add(listener);
  }

  removeChangeListener(listener: () => void): void {
    this.#changeListeners.delete(listener);
  }

  // ---- Decisions

  get enableIgnoreListing(): boolean {
    return this.#enabled.get();
  }

  get skipContentScripts(): boolean {
    return this.enableIgnoreListing && this.#contentScripts.get();
  }

  get skipAnonymousScripts(): boolean {
    return this.enableIgnoreListing && this.#anonymousScripts.get();
  }

  get automaticallyIgnoreListKnownThirdPartyScripts(): boolean {
    return this.enableIgnoreListing && this.#thirdParty.get();
  }

  /**
   * The main switch overrides everything else. After that, a matching category is enough by
   * itself, and code without a URL depends on the anonymous setting. For example, a content script
   * whose URL matches no pattern is still ignored while content scripts are skipped.
   */
  isUserIgnoreListedURL(url: string | null | undefined, rules: IgnoreListGeneralRules = {}): boolean {
    if (!this.enableIgnoreListing) {
      return false;
    }
    if ((rules.isContentScript && this.#contentScripts.get()) || (rules.isKnownThirdParty && this.#thirdParty.get())) {
      return true;
    }
    if (!url) {
      return this.#anonymousScripts.get();
    }
    let decision = this.#decisionByURL.get(url);
    if (decision === undefined) {
      decision = this.getFirstMatchedRegex(url) !== null;
      this.#decisionByURL.set(url, decision);
    }
    return decision;
  }

  isUserOrSourceMapIgnoreListedUISourceCode(uiSourceCode: UISourceCode): boolean {
    return (
      uiSourceCode.isUnconditionallyIgnoreListed() ||
      this.isUserIgnoreListedURL(urlOf(uiSourceCode), rulesOf(uiSourceCode))
    );
  }

  canIgnoreListUISourceCode(uiSourceCode: UISourceCode): boolean {
    const url = urlOf(uiSourceCode);
    return Boolean(url && this.urlToRegExpString(url));
  }

  getFirstMatchedRegex(url: string): RegExp | null {
    const items = this.#patterns.getAsArray();
    // A URL that can't have a pattern of its own, such as about:blank, matches nothing here, even
    // if a broad pattern such as .* would cover it.
    if (!url || !items.length || !this.urlToRegExpString(url)) {
      return null;
    }
    for (const item of items) {
      // A rule that was switched off for this very URL is passed over. The order of the list
      // decides which expression is returned, but not whether there is one.
      const regex = item.disabledForUrl === url ? null : regexOf(item);
      if (regex?.test(url)) {
        return regex;
      }
    }
    return null;
  }

  /** The pattern that ignore-lists the file with this URL. Empty if the URL can't be ignore-listed. */
  urlToRegExpString(url: string): string {
    const parsedURL = new ParsedURL(url);
    if (parsedURL.isAboutBlank() || parsedURL.isDataURL()) {
      return '';
    }
    if (!parsedURL.isValid || parsedURL.isNodeBuiltin()) {
      return `^${escapeForRegExp(url)}$`;
    }
    const {scheme, host, folderPathComponents: folder, lastPathComponent: name} = parsedURL;
    // The file name is preferred, then the folder, then the host. A web file /js/app.js gives
    // /app\.js$, which also matches files of that name in other folders and on other hosts.
    const part = name ? `/${name}` : folder ? `${folder}/` : host;
    if (!part) {
      return '';
    }
    const isWeb = !scheme || scheme === 'http' || scheme === 'https';
    // Web URLs get no prefix. Other schemes are pinned to their own, and extension schemes to the
    // host as well, so a rule for /app.js of one extension leaves the same name in another
    // extension alone.
    const prefix = isWeb ? '' : `^${scheme}://${isExtensionScheme(scheme) ? `${host}\\b` : ''}.*`;
    // The end is anchored only if nothing follows the part. With a query, as in /app.js?v=2, the
    // pattern ends in a word boundary instead and still matches when the query becomes v=3.
    return prefix + escapeForRegExp(part) + (url.endsWith(part) ? '$' : '\\b');
  }

  ignoreListHasPattern(pattern: string, enabledOnly: boolean): boolean {
    return this.#patterns.getAsArray().some(item => item.pattern === pattern && !(enabledOnly && item.disabled));
  }

  // ---- Changing the list

  ignoreListUISourceCode(uiSourceCode: UISourceCode): void {
    const url = urlOf(uiSourceCode);
    if (url) {
      this.ignoreListURL(url);
    }
  }

  unIgnoreListUISourceCode(uiSourceCode: UISourceCode): void {
    this.unIgnoreListURL(urlOf(uiSourceCode), rulesOf(uiSourceCode));
  }

  ignoreListURL(url: string): void {
    const pattern = this.urlToRegExpString(url);
    if (pattern) {
      this.addRegexToIgnoreList(pattern, url);
    }
  }

  /** Enables the rules that have this pattern or were disabled for the URL. Adds a rule if there is none. */
  addRegexToIgnoreList(pattern: string, url?: string): void {
    // The check that there is a URL matters: without it, a call with a pattern alone would select
    // every rule that has no disabledForUrl, as undefined equals undefined, and enable them all.
    const isMeant = (item: RegExpSettingItem) => item.pattern === pattern || (url && item.disabledForUrl === url);
    const items = this.#patterns.getAsArray();
    this.#enable();
    // The new objects leave out disabledForUrl, since getFirstMatchedRegex would otherwise go on
    // skipping the rule for that URL. If a folder rule was switched off for a file, ignore-listing
    // the file again revives the folder rule and adds none for the file.
    this.#patterns.setAsArray(
      items.some(isMeant)
        ? items.map(item => (isMeant(item) ? {pattern: item.pattern, disabled: false} : item))
        : [...items, {pattern, disabled: false}],
    );
  }

  /** Removes the URL's own rule, and disables all other rules and categories that cover the URL. */
  unIgnoreListURL(url: string | null, rules: IgnoreListGeneralRules = {}): void {
    if (rules.isContentScript) {
      this.unIgnoreListContentScripts();
    }
    if (rules.isKnownThirdParty) {
      this.unIgnoreListThirdParty();
    }
    if (!url) {
      this.unIgnoreListAnonymousScripts();
      return;
    }
    const pattern = this.urlToRegExpString(url);
    if (pattern) {
      const others = this.#patterns.getAsArray().filter(item => item.pattern !== pattern);
      // A broader rule is disabled for all files it covers, not just this one. The URL is noted in
      // it, so that ignore-listing the same URL later finds and revives the rule. Rules that were
      // already disabled keep what they have, because regexOf gives null for them.
      this.#patterns.setAsArray(
        others.map(item => (regexOf(item)?.test(url) ? {...item, disabled: true, disabledForUrl: url} : item)),
      );
    }
  }

  removeIgnoreListPattern(pattern: string): void {
    this.#patterns.setAsArray(this.#patterns.getAsArray().filter(item => item.pattern !== pattern));
  }

  ignoreListContentScripts(): void {
    this.#enable();
    this.#contentScripts.set(true);
  }

  unIgnoreListContentScripts(): void {
    this.#contentScripts.set(false);
  }

  ignoreListAnonymousScripts(): void {
    this.#enable();
    this.#anonymousScripts.set(true);
  }

  unIgnoreListAnonymousScripts(): void {
    this.#anonymousScripts.set(false);
  }

  ignoreListThirdParty(): void {
    this.#enable();
    this.#thirdParty.set(true);
  }

  unIgnoreListThirdParty(): void {
    this.#thirdParty.set(false);
  }

  /**
   * Adding anything while ignore-listing is off switches it on, which also brings back the rules
   * and categories that were set before.
   */
  #enable(): void {
    if (!this.#enabled.get()) {
      this.#enabled.set(true);
    }
  }

  // ---- Menus

  getIgnoreListURLContextMenuItems(file: UISourceCode): IgnoreListMenuItem[] {
    if (file.project().type() === 'filesystem') {
      return [];
    }
    const rules = rulesOf(file);
    const canIgnoreList = this.canIgnoreListUISourceCode(file);
    const isAnonymous = !urlOf(file);
    if (this.isUserOrSourceMapIgnoreListedUISourceCode(file)) {
      const remove = () => this.unIgnoreListUISourceCode(file);
      // Nothing is offered if only the unconditional flag applies to a file that can't have a
      // pattern, since no setting could undo that.
      return canIgnoreList || isAnonymous || rules.isContentScript || rules.isKnownThirdParty
        ? [menuItem(UIStrings.removeFromIgnoreList, 'remove-script-from-ignorelist', remove)]
        : [];
    }
    const items = [];
    if (canIgnoreList) {
      const add = () => this.ignoreListUISourceCode(file);
      items.push(menuItem(UIStrings.addScriptToIgnoreList, 'add-script-to-ignorelist', add));
    } else if (isAnonymous) {
      const add = () => this.ignoreListAnonymousScripts();
      items.push(menuItem(UIStrings.addAllAnonymousScriptsToIgnoreList, 'add-anonymous-scripts-to-ignorelist', add));
    }
    return [...items, ...this.getIgnoreListGeneralContextMenuItems(rules)];
  }

  getIgnoreListGeneralContextMenuItems(rules: IgnoreListGeneralRules = {}): IgnoreListMenuItem[] {
    const items = [];
    if (rules.isContentScript) {
      const add = () => this.ignoreListContentScripts();
      items.push(menuItem(UIStrings.addAllContentScriptsToIgnoreList, 'add-content-scripts-to-ignorelist', add));
    }
    if (rules.isKnownThirdParty) {
      const add = () => this.ignoreListThirdParty();
      items.push(menuItem(UIStrings.addAllThirdPartyScriptsToIgnoreList, 'add-3p-scripts-to-ignorelist', add));
    }
    return items;
  }

  getIgnoreListFolderContextMenuItems(url: string, rules: IgnoreListGeneralRules = {}): IgnoreListMenuItem[] {
    // Expects the folder URL without a slash at its end. The anchor and the added slash keep a
    // rule for /lib from covering /library, while subfolders are included.
    const pattern = `^${escapeForRegExp(url)}/`;
    const removeItem = (remove: () => void) =>
      menuItem(UIStrings.removeFromIgnoreList, 'remove-from-ignore-list', remove);
    // Has to come first: the folder's rule requires the slash, which the URL itself lacks, so the
    // check by URL below wouldn't find it.
    if (this.ignoreListHasPattern(pattern, true)) {
      return [removeItem(() => this.removeIgnoreListPattern(pattern))];
    }
    if (this.isUserIgnoreListedURL(url, rules)) {
      return [removeItem(() => this.unIgnoreListURL(url, rules))];
    }
    // Every file is already covered by rules that don't match the folder itself, so there is
    // nothing to add, and no rule to remove on behalf of the folder.
    if (rules.isCurrentlyIgnoreListed) {
      return [];
    }
    const add = () => this.addRegexToIgnoreList(pattern);
    return [
      menuItem(UIStrings.addDirectoryToIgnoreList, 'add-directory-to-ignore-list', add),
      ...this.getIgnoreListGeneralContextMenuItems(rules),
    ];
  }

  // ---- Updating the debuggers

  modelAdded(model: DebuggerModel): void {
    void this.#sendPatterns(model);
    const sourceMaps = model.sourceMapManager();
    this.#modelListeners.set(model, [
      sourceMaps.addEventListener('SourceMapAttached', ({data}) =>
        this.updateScriptRanges(data.client, data.sourceMap),
      ),
      sourceMaps.addEventListener('SourceMapDetached', ({data}) => this.updateScriptRanges(data.client, undefined)),
      model.addEventListener('GlobalObjectCleared', this.#trimCache, this),
      // A debugger forgets its patterns when it is disabled.
      model.addEventListener('DebuggerWasEnabled', () => this.#sendPatterns(model)),
    ]);
  }

  modelRemoved(model: DebuggerModel): void {
    this.#trimCache();
    removeEventListeners(this.#modelListeners.get(model) ?? []);
    this.#modelListeners.delete(model);
  }

  #trimCache(): void {
    if (this.#decisionByURL.size > MAX_CACHED_URLS) {
      this.#decisionByURL.clear();
    }
  }

  #contextChanged(context: ExecutionContext, exists: boolean): void {
    const {isDefault, isOfInspector, uniqueId} = context;
    // Further contexts of Node run the user's own files, such as tests.
    if (isDefault || !uniqueId || context.target().type() === Type.NODE) {
      return;
    }
    const contexts = isOfInspector ? this.#inspectorContexts : this.#contentScriptContexts;
    contexts[exists ? 'add' : 'delete'](uniqueId);
    // Changes to the inspector's contexts are sent at once. Those of content scripts matter to the
    // debuggers only while they are skipped; otherwise the change is just recorded.
    for (const model of isOfInspector || this.skipContentScripts ? this.#modelListeners.keys() : []) {
      void this.#sendContexts(model);
    }
  }

  #sendPatterns(model: DebuggerModel): Promise<boolean> {
    // If a single pattern is invalid, the debugger refuses all of them.
    const items = this.enableIgnoreListing ? this.#patterns.getAsArray().filter(regexOf) : [];
    return model.setBlackboxPatterns(
      [INSPECTOR_SCRIPT_PATTERN, ...items.map(({pattern}) => pattern)],
      this.skipAnonymousScripts,
    );
  }

  #sendContexts(model: DebuggerModel): Promise<boolean> {
    return model.setBlackboxExecutionContexts([
      ...this.#inspectorContexts,
      ...(this.skipContentScripts ? this.#contentScriptContexts : []),
    ]);
  }

  async #patternChanged(): Promise<void> {
    // Must come before the updates, which decide about sources through this cache and would
    // otherwise send ranges for the old settings.
    this.#decisionByURL.clear();
    await Promise.all(
      [...this.#modelListeners.keys()].flatMap(model => [
        this.#sendPatterns(model),
        ...model.scripts().map(script => this.updateScriptRanges(script, script.sourceMap())),
        this.#sendContexts(model),
      ]),
    );
    for (const listener of [...this.#changeListeners]) {
      listener();
    }
  }

  /** Sends the parts of the script that were generated from ignore-listed sources to the debugger. */
  async updateScriptRanges(script: Script, sourceMap: SourceMap | undefined): Promise<void> {
    const positions = sourceMap ? this.#ignoredPositions(script, sourceMap) : [];
    const sent = this.#sentRanges.get(script) ?? [];
    // An empty list after a filled one counts as a change and is sent, as when a source map is
    // detached. A script that had no ranges and gets none causes no request.
    if (positions.length !== sent.length || positions.some((position, i) => !isSamePosition(position, sent[i]))) {
      // Stored before the reply arrives, so that a change in the meantime is compared with what the debugger will have.
      this.#sentRanges.set(script, positions);
      // If the debugger refuses, the previous list is put back, so that the next call sees a
      // difference and tries again. The identity check leaves the entry alone if an overlapping
      // call has stored a newer list.
      if (!(await script.setBlackboxedRanges(positions)) && this.#sentRanges.get(script) === positions) {
        this.#sentRanges.set(script, sent);
      }
    }
    await this.#binding.updateLocations(script);
  }

  /** Alternating start and end positions. */
  #ignoredPositions(script: Script, sourceMap: SourceMap): Position[] {
    const isIgnored = (url: string) =>
      this.isUserIgnoreListedURL(url, {isKnownThirdParty: sourceMap.hasIgnoreListHint(url)});
    // A script that is ignored as a whole needs no ranges, since the patterns or contexts sent to
    // the debugger already cover it.
    const isWhollyIgnored = this.isUserIgnoreListedURL(script.sourceURL, {isContentScript: script.isContentScript()});
    if (isWhollyIgnored || !sourceMap.sourceURLs().some(isIgnored)) {
      return [];
    }
    const positions: Position[] = [];
    for (const range of sourceMap.findRanges(isIgnored, {isStartMatching: true})) {
      const {start, end} = rawRangeInScript(script, range);
      for (const {lineNumber, columnNumber} of [start, end]) {
        // The debugger refuses lists with a repeated position. An end followed by the same start can be left out.
        if (isSamePosition({lineNumber, columnNumber}, positions.at(-1))) {
          // Ranges 0:0 to 0:100 and 0:100 to 0:250 push 0:0 and 0:100, drop 0:100 again and push
          // 0:250, which leaves a single range from 0:0 to 0:250. An empty range leaves nothing
          // behind, and the finished list has an even length.
          positions.pop();
        } else {
          positions.push({lineNumber, columnNumber});
        }
      }
    }
    return positions;
  }
}

/** "VM" files are treated as files without a URL. */
function urlOf(uiSourceCode: UISourceCode): string | null {
  return uiSourceCode.project().type() === 'debugger' ? null : uiSourceCode.url();
}

function rulesOf(uiSourceCode: UISourceCode): IgnoreListGeneralRules {
  return {
    isContentScript: uiSourceCode.project().type() === 'contentscripts',
    isKnownThirdParty: uiSourceCode.isKnownThirdParty(),
  };
}

/** Null if the rule is disabled, empty or invalid. */
function regexOf({pattern, disabled}: RegExpSettingItem): RegExp | null {
  try {
    // The expression is compiled anew on each call, which the decision cache saves for URLs seen
    // before. A pattern such as a lone ( throws and ends up in the catch.
    return pattern && !disabled ? new RegExp(pattern) : null;
  } catch {
    return null;
  }
}

function isSamePosition(a: Position, b: Position | undefined): boolean {
  return a.lineNumber === b?.lineNumber && a.columnNumber === b.columnNumber;
}

function menuItem(text: string, jslogContext: string, callback: () => void): IgnoreListMenuItem {
  return {text: i18nString(text), callback, jslogContext};
}
