/*
 * Mirrors the scripts of one debugger model as files in a project of their own and translates
 * positions between the two. Parse events create the files; discard and clear events remove them.
 * Each instance maps its scripts to files, while the way back goes through a weak map shared by
 * all instances, so both have to be updated together. Once a file is added, the binding refreshes
 * the script's live locations, which may now resolve to it.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {Location as RawLocation, LocationRange as RawLocationRange} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {
  type DebuggerSourceMapping,
  rawLocationInScript,
  rawRangeInScript,
  type ScriptLocationUpdater,
} from './DebuggerSourceMapping.ts';

/** Covers the files of all debugger models. */
const scriptByFile = new WeakMap<UISourceCode, Script>();

/** The last layer. It gives every script a "VM" file with its own text, so that every position can be shown. */
export class DefaultScriptMapping implements DebuggerSourceMapping {
  readonly #binding: ScriptLocationUpdater;
  readonly #project: ContentProviderBasedProject;
  /**
   * Entries go before their files leave the project, so a lookup during the removal no longer
   * leads to a file that is going away.
   */
  readonly #fileByScript = new Map<Script, UISourceCode>();
  readonly #listeners: EventDescriptor[];

  constructor(debuggerModel: DebuggerModel, workspace: WorkspaceImpl, binding: ScriptLocationUpdater) {
    this.#binding = binding;
    const id = `debugger:${debuggerModel.target().id()}`;
    this.#project = new ContentProviderBasedProject(workspace, id, 'debugger', '', true);
    this.#listeners = [
      debuggerModel.addEventListener('GlobalObjectCleared', this.#reset, this),
      debuggerModel.addEventListener('ParsedScriptSource', ({data}) => this.#addScript(data)),
      debuggerModel.addEventListener('DiscardedAnonymousScriptSource', ({data}) => this.#removeScript(data)),
    ];
  }

  /**
   * The id keeps scripts with equal names apart: script 42 with the extracted name "app.js" ends
   * in "VM42 app.js", and without a name just in "VM42".
   */
  static createV8ScriptURL({scriptId, sourceURL}: Script): UrlString {
    const name = ParsedURL.extractName(sourceURL);
    return `debugger:///VM${scriptId}${name ? ` ${name}` : ''}` as UrlString;
  }

  /** The script of a "VM" file in any target. */
  static scriptForUISourceCode(uiSourceCode: UISourceCode): Script | null {
    return scriptByFile.get(uiSourceCode) ?? null;
  }

  uiSourceCodeForScript(script: Script): UISourceCode | null {
    return this.#fileByScript.get(script) ?? null;
  }

  rawLocationToUILocation(rawLocation: RawLocation): UILocation | null {
    const script = rawLocation.script();
    const file = script && this.#fileByScript.get(script);
    if (!file) {
      return null;
    }
    const {lineNumber, columnNumber} = script.rawLocationToRelativeLocation(rawLocation);
    return file.uiLocation(lineNumber, columnNumber);
  }

  uiLocationToRawLocations(uiSourceCode: UISourceCode, lineNumber: number, columnNumber?: number): RawLocation[] {
    const script = this.#ownScript(uiSourceCode);
    return script ? [rawLocationInScript(script, lineNumber, columnNumber)] : [];
  }

  /**
   * Null, unlike an empty list, lets the binding go on to the next layer.
   */
  uiLocationRangeToRawLocationRanges(uiSourceCode: UISourceCode, textRange: TextRange): RawLocationRange[] | null {
    const script = this.#ownScript(uiSourceCode);
    return script ? [rawRangeInScript(script, textRange)] : null;
  }

  #ownScript(uiSourceCode: UISourceCode): Script | undefined {
    // The weak map also knows the files of other models, so the project decides whether this
    // mapping may answer.
    return uiSourceCode.project() === this.#project ? scriptByFile.get(uiSourceCode) : undefined;
  }

  #addScript(script: Script): void {
    const file = this.#project.createUISourceCode(DefaultScriptMapping.createV8ScriptURL(script), resourceTypes.Script);
    if (script.isOfInspector) {
      file.markAsUnconditionallyIgnoreListed();
    }
    // Both maps are filled before the file is added, so that listeners for the addition can
    // already look up either side.
    scriptByFile.set(file, script);
    this.#fileByScript.set(script, file);
    const mimeType = script.isWasm() ? 'application/wasm' : 'text/javascript';
    this.#project.addUISourceCodeWithProvider(file, script, null, mimeType);
    void this.#binding.updateLocations(script);
  }

  #removeScript(script: Script): void {
    const file = this.#fileByScript.get(script);
    if (file) {
      this.#fileByScript.delete(script);
      this.#project.removeUISourceCode(file.url());
      scriptByFile.delete(file);
    }
  }

  #reset(): void {
    this.#removeFiles(() => this.#project.reset());
  }

  /** Listeners for the removal can still request the files' scripts. */
  #removeFiles(emptyProject: () => void): void {
    // Copied first, because the map is already empty when the reverse entries are deleted.
    const files = [...this.#fileByScript.values()];
    this.#fileByScript.clear();
    emptyProject();
    for (const file of files) {
      scriptByFile.delete(file);
    }
  }

  dispose(): void {
    // Comes first, so that no later event adds a file to the disposed project.
    removeEventListeners(this.#listeners);
    this.#removeFiles(() => this.#project.dispose());
  }
}
