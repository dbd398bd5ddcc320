/*
 * Gives each accepted script a file at its URL and translates positions between the two without
 * shifting them. A parsed script goes through #urlOf, which picks its URL or rejects it, and then
 * #addScript, which replaces the file of an older script, creates the project if needed and
 * announces the new file. #scriptFiles, #fileByScript and the counts in #projects are changed
 * together, by #addScript and #removeScripts alone. A destroyed context, a cleared global object,
 * a changed inspected URL and dispose all end in #removeScripts.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {getWithDefault, Multimap} from '#core/platform/MapUtilities.ts';
import type {Location as RawLocation, LocationRange as RawLocationRange} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import {SourceMapManager} from '#core/sdk/source_maps/SourceMapManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {type DebuggerSourceMapping, rawRange} from './DebuggerSourceMapping.ts';
import {NetworkProject} from './NetworkProject.ts';
import {ResourceScriptFile, type ResourceScriptFileOwner} from './ResourceScriptFile.ts';
import {metadataForURL} from './ResourceUtils.ts';

/**
 * Creates a file for each script that was loaded from a URL. Positions in the file and in the script are the same. Each
 * frame has a project of its own.
 */
export class ResourceScriptMapping implements DebuggerSourceMapping {
  readonly debuggerModel: DebuggerModel;
  readonly #workspace: WorkspaceImpl;
  readonly #binding: ResourceScriptFileOwner;
  readonly #scriptFiles = new Map<UISourceCode, ResourceScriptFile>();
  readonly #fileByScript = new Map<Script, UISourceCode>();
  /**
   * Keyed by the project id that #addScript builds. When fileCount falls to zero, the entry and
   * its project are removed together.
   */
  readonly #projects = new Map<string, {project: ContentProviderBasedProject; fileCount: number}>();
  readonly #listeners: EventDescriptor[];

  constructor(debuggerModel: DebuggerModel, workspace: WorkspaceImpl, binding: ResourceScriptFileOwner) {
    this.debuggerModel = debuggerModel;
    this.#workspace = workspace;
    this.#binding = binding;
    this.#listeners = [
      debuggerModel.addEventListener('ParsedScriptSource', ({data}) => this.#addScript(data)),
      debuggerModel.addEventListener('GlobalObjectCleared', this.#removeAllScripts, this),
      debuggerModel
        .runtimeModel()
        .addEventListener('ExecutionContextDestroyed', ({data}) =>
          this.#removeScripts(debuggerModel.scriptsForExecutionContext(data)),
        ),
      debuggerModel
        .target()
        .targetManager()
        .addEventListener('InspectedURLChanged', ({data}) => this.#inspectedURLChanged(data)),
    ];
  }

  uiSourceCodeForScript(script: Script): UISourceCode | null {
    return this.#fileByScript.get(script) ?? null;
  }

  scriptFile(uiSourceCode: UISourceCode): ResourceScriptFile | null {
    return this.#scriptFiles.get(uiSourceCode) ?? null;
  }

  /**
   * Null also while the ResourceScriptFile reports that the text differs from the VM's or is about
   * to, since equal positions would then point at different code.
   */
  rawLocationToUILocation(rawLocation: RawLocation): UILocation | null {
    const script = rawLocation.script();
    const uiSourceCode = script && this.#fileByScript.get(script);
    const file = uiSourceCode && this.#scriptFiles.get(uiSourceCode);
    if (!file || file.hasDivergedFromVM() || file.isDivergingFromVM()) {
      return null;
    }
    return uiSourceCode.uiLocation(rawLocation.lineNumber, rawLocation.columnNumber);
  }

  /**
   * At most one location, because a file belongs to one script. A file that this mapping doesn't
   * know gives an empty list, whereas the range method below gives null.
   */
  uiLocationToRawLocations(uiSourceCode: UISourceCode, lineNumber: number, columnNumber?: number): RawLocation[] {
    const script = this.#scriptFiles.get(uiSourceCode)?.script;
    return script ? [this.debuggerModel.createRawLocation(script, lineNumber, columnNumber)] : [];
  }

  uiLocationRangeToRawLocationRanges(uiSourceCode: UISourceCode, textRange: TextRange): RawLocationRange[] | null {
    const script = this.#scriptFiles.get(uiSourceCode)?.script;
    return script ? [rawRange(script, textRange)] : null;
  }

  /** Null if this mapping creates no file for the script. */
  #urlOf(script: Script): string | null {
    const {sourceURL} = script;
    if (!sourceURL || script.isLiveEdit() || script.isOfInspector || script.isStackFrameOfReact) {
      return null;
    }
    // A script that names itself is accepted here even if it is inline or a content script, so
    // this check must come before the last one.
    if (script.hasSourceURL) {
      return SourceMapManager.resolveRelativeSourceURL(script.target(), sourceURL);
    }
    return script.isInlineScript() || (script.isContentScript() && !ParsedURL.fromString(sourceURL)) ? null : sourceURL;
  }

  #addScript(script: Script): void {
    const url = this.#urlOf(script);
    if (url === null) {
      return;
    }
    const target = script.target();
    // In target T and frame F, a content script gets js:extensions:T:F and a page script js::T:F.
    // The same URL in two frames therefore gives two files.
    const id = `js:${script.isContentScript() ? 'extensions' : ''}:${target.id()}:${script.frameId ?? ''}`;
    // The file belongs to the newest script with its URL. Removing the old file may also remove the project.
    const oldFile = this.#projects.get(id)?.project.uiSourceCodeForURL(url);
    const oldScript = oldFile && this.#scriptFiles.get(oldFile)?.script;
    if (oldScript) {
      this.#removeScripts([oldScript]);
    }
    // Must come after the removal above. An entry fetched earlier could be one that #removeScripts
    // has just deleted, and the file would end up in a removed project.
    const entry = getWithDefault(this.#projects, id, () => ({
      project: NetworkProject.create(
        this.#workspace,
        id,
        script.isContentScript() ? 'contentscripts' : 'network',
        target,
      ),
      fileCount: 0,
    }));
    const contentProvider = script.originalContentProvider();
    const file = entry.project.createUISourceCode(url, contentProvider.contentType());
    NetworkProject.setInitialFrameAttribution(file, script.frameId);
    // Both maps are filled before the file is added to the project, so code that reacts to the new
    // file can already map its positions.
    this.#scriptFiles.set(file, new ResourceScriptFile(this.#binding, file, script));
    this.#fileByScript.set(script, file);
    entry.fileCount++;
    entry.project.addUISourceCodeWithProvider(
      file,
      contentProvider,
      metadataForURL(target, script.frameId, url),
      script.isWasm() ? 'application/wasm' : 'text/javascript',
    );
    void this.#binding.updateLocations(script);
  }

  /**
   * Scripts without a file are skipped, as a context can contain scripts that #urlOf has rejected.
   * Files are grouped by project first, so that a project losing its last files is removed as a
   * whole.
   */
  #removeScripts(scripts: Iterable<Script>): void {
    const filesByProject = new Multimap<Project, UISourceCode>();
    for (const script of scripts) {
      const file = this.#fileByScript.get(script);
      if (file) {
        this.#scriptFiles.get(file)?.dispose();
        this.#scriptFiles.delete(file);
        this.#fileByScript.delete(script);
        filesByProject.set(file.project(), file);
        // The maps have already forgotten the script, so its locations can't resolve to the old
        // file through this mapping.
        void this.#binding.updateLocations(script);
      }
    }
    for (const project of filesByProject.keys()) {
      const files = filesByProject.get(project);
      const entry = this.#projects.get(project.id())!;
      // With a count of 5 and 2 files to remove, 3 remain and the two are removed singly. With 2
      // of 2 the count is 0 and the project goes.
      entry.fileCount -= files.size;
      if (entry.fileCount) {
        for (const file of files) {
          entry.project.removeUISourceCode(file.url());
        }
      } else {
        this.#projects.delete(project.id());
        project.removeProject();
      }
    }
  }

  #removeAllScripts(): void {
    this.#removeScripts([...this.#fileByScript.keys()]);
  }

  /**
   * Relative source URLs now resolve differently. Other files are kept, because the user may have edited them without
   * saving.
   */
  #inspectedURLChanged(changedTarget: Target): void {
    let target: Target | null = this.debuggerModel.target();
    // Ends with null if the changed target is neither this target nor one of its ancestors.
    // Nothing is done then.
    while (target && target !== changedTarget) {
      target = target.parentTarget();
    }
    for (const [script, file] of target ? [...this.#fileByScript] : []) {
      // The loop runs over a copy because its body changes the map. A script may have lost its
      // file to an earlier one in this loop that now has the same URL, hence the first check. If
      // #urlOf now gives null, the file is removed without a replacement.
      if (this.#fileByScript.has(script) && this.#urlOf(script) !== file.url()) {
        this.#removeScripts([script]);
        this.#addScript(script);
      }
    }
  }

  dispose(): void {
    // Listeners go first, so that no event can add a script during the removal.
    removeEventListeners(this.#listeners);
    this.#removeAllScripts();
  }
}
