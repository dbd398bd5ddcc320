import {Mutex} from '#core/common/async/Mutex.ts';
import {Console} from '#core/common/events/Console.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Script} from '#core/sdk/debugger/Script.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {MissingDebugFile} from './DebuggerLanguagePlugin.ts';
import type {DebuggerLanguagePluginManager} from './DebuggerLanguagePluginManager.ts';
import type {ScriptLocationUpdater} from './DebuggerSourceMapping.ts';

const UIStrings = {
  liveEditFailed: '`LiveEdit` failed: {PH1}',
  liveEditCompileFailed: '`LiveEdit` compile failed: {PH1}',
  blockedByActiveFunction: 'Functions that are on the stack (currently being executed) can not be edited',
  blockedByActiveGenerator: 'Async functions/generators that are active can not be edited',
  blockedByTopLevelEsModuleChange: 'The top-level of ES modules can not be edited',
} as const;
const str_ = i18n.registerUIStrings('models/bindings/ResourceScriptFile', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const refusals: Readonly<Record<string, string>> = {
  BlockedByActiveFunction: UIStrings.blockedByActiveFunction,
  BlockedByActiveGenerator: UIStrings.blockedByActiveGenerator,
  BlockedByTopLevelEsModuleChange: UIStrings.blockedByTopLevelEsModuleChange,
};

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({DidDivergeFromVM: 'DidDivergeFromVM', DidMergeToVM: 'DidMergeToVM'});

/** Live locations have already been updated when these are dispatched. */
export interface EventTypes {
  DidDivergeFromVM: undefined;
  DidMergeToVM: undefined;
}

export interface ResourceScriptFileOwner extends ScriptLocationUpdater {
  readonly pluginManager: DebuggerLanguagePluginManager;
}

/** Tracks whether a script's file still has the same text as the running script, and applies saved edits to it. */
export class ResourceScriptFile extends ObjectWrapper<EventTypes> {
  readonly uiSourceCode: UISourceCode;
  readonly script: Script;
  readonly #owner: ResourceScriptFileOwner;
  readonly #listeners: EventDescriptor[];
  #mutex?: Mutex;
  /** The text of the running script. Undefined until it is read; null if it can't be read. */
  #scriptSource?: string | null;
  #state: 'in-sync' | 'diverging' | 'diverged' | 'merging' = 'in-sync';
  #lastLiveEdit = Promise.resolve();

  constructor(owner: ResourceScriptFileOwner, uiSourceCode: UISourceCode, script: Script) {
    super();
    this.#owner = owner;
    this.uiSourceCode = uiSourceCode;
    this.script = script;
    this.#listeners = [
      uiSourceCode.addEventListener('WorkingCopyChanged', this.#update, this),
      uiSourceCode.addEventListener('WorkingCopyCommitted', () => {
        this.#lastLiveEdit = this.#liveEdit();
      }),
    ];
  }

  hasDivergedFromVM(): boolean {
    return this.#state === 'diverged';
  }

  isDivergingFromVM(): boolean {
    return this.#state === 'diverging';
  }

  isMergingToVM(): boolean {
    return this.#state === 'merging';
  }

  /** Null if it isn't known. */
  runningText(): string | null {
    return this.#scriptSource ?? null;
  }

  /** Completes when the target has taken over the text that was saved last, or has refused it. */
  async takesSavedText(): Promise<boolean> {
    await this.#lastLiveEdit;
    return !this.hasDivergedFromVM();
  }

  /** Reads the running script's text, once, and compares it with the file. */
  async checkMapping(): Promise<void> {
    await this.#readScriptSource();
    await this.#update();
  }

  async #readScriptSource(): Promise<void> {
    if (this.#scriptSource === undefined) {
      const content = await this.script.requestContentData();
      this.#scriptSource ??= !ContentData.isError(content) && content.isTextContent ? content.text : null;
    }
  }

  #isDiverged(): boolean {
    if (this.uiSourceCode.isDirty()) {
      return true;
    }
    const source = this.#scriptSource;
    if (typeof source !== 'string') {
      return false;
    }
    const workingCopy = this.uiSourceCode.workingCopy();
    if (!workingCopy) {
      // The file's content hasn't been loaded.
      return false;
    }
    const rest = workingCopy.slice(source.length).trim();
    return !workingCopy.startsWith(source.trimEnd()) || (rest !== '' && !Script.sourceURLRegex.test(rest));
  }

  #update(): Promise<void> {
    this.#mutex ??= new Mutex();
    return this.#mutex.run(async () => {
      const isDiverged = this.#isDiverged();
      if (isDiverged === this.hasDivergedFromVM()) {
        return;
      }
      this.#state = isDiverged ? 'diverging' : 'merging';
      await this.#owner.updateLocations(this.script);
      this.#state = isDiverged ? 'diverged' : 'in-sync';
      this.dispatchEventToListeners(isDiverged ? 'DidDivergeFromVM' : 'DidMergeToVM');
    });
  }

  async #liveEdit(): Promise<void> {
    if (this.uiSourceCode.project().canSetFileContent()) {
      return;
    }
    const text = this.uiSourceCode.workingCopy();
    // After a failed edit, the file is compared with the old text.
    await this.#readScriptSource();
    // Current browsers can't edit running scripts at all. The saved text then runs after the next load.
    const result = await this.script.editSource(text).catch(() => null);
    if (result?.status === 'Ok') {
      this.#scriptSource = text;
    }
    await this.#update();
    if (!result || result.status === 'Ok') {
      return;
    }
    if (result.exceptionDetails) {
      const {text, lineNumber, columnNumber} = result.exceptionDetails;
      const message = i18nString(UIStrings.liveEditCompileFailed, {PH1: text});
      this.uiSourceCode.addLineMessage('Error', message, lineNumber, columnNumber);
    } else {
      const reason = Object.hasOwn(refusals, result.status) ? i18nString(refusals[result.status]) : result.status;
      Console.instance().warn(i18nString(UIStrings.liveEditFailed, {PH1: reason}));
    }
  }

  hasSourceMapURL(): boolean {
    return Boolean(this.script.sourceMapURL);
  }

  addSourceMapURL(sourceMapURL: string): void {
    this.script.debuggerModel.setSourceMapURL(this.script, sourceMapURL);
  }

  addDebugInfoURL(debugInfoURL: string): void {
    this.#owner.pluginManager.setDebugInfoURL(this.script, debugInfoURL);
  }

  /** The files that the script's language plugin couldn't load. */
  async missingSymbolFiles(): Promise<MissingDebugFile[] | null> {
    const sources = await this.#owner.pluginManager.getSourcesForScript(this.script);
    return sources && 'missingSymbolFiles' in sources ? sources.missingSymbolFiles : null;
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
  }
}
