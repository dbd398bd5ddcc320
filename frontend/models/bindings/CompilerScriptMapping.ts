/*
 * Links compiled scripts to the files named in their source maps and translates positions in both
 * directions. Source map events drive it: while a map loads, a placeholder file stands in for the
 * script, and once the map attaches, its sources get new files or the map is recorded as an older
 * text of an existing file. Lookups go from script to map to entry to file, or from a file through
 * its maps back to the scripts. Both directions rest on two tables, one for maps with the file's
 * text and one for maps with another text. Answers for the second kind are promises, since texts
 * may have to be compared first.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {getWithDefault, Multimap} from '#core/platform/MapUtilities.ts';
import type {Location as RawLocation, LocationRange as RawLocationRange} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import type {SourceMapManager} from '#core/sdk/source_maps/SourceMapManager.ts';
import type {NamedFunctionRange} from '#core/sdk/source_maps/SourceMapScopes.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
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
import {IgnoreListManager} from './IgnoreListManager.ts';
import {NetworkProject} from './NetworkProject.ts';
import {type KeptLines, OlderVersions} from './OlderVersions.ts';
import {addAuthoredFile} from './sourceMapFiles.ts';

/**
 * The text has nothing to do with the script's own lines, yet locations in a placeholder carry the
 * line and column of the compiled script.
 */
const PLACEHOLDER_TEXT =
  '\n\n\n\n\n// Please wait a bit.\n// Compiled script is not shown while source map is being loaded!';

/**
 * Scripts that React makes for stack frames are skipped when going from a file to scripts. They
 * still count as backers of the file, and their own locations still map to it.
 */
const hasCode = ({script}: {script: Script}) => !script.isStackFrameOfReact;

/**
 * Creates a file for every source in the source maps of scripts, and maps positions with these maps. Maps with the same
 * content for a source share its file. If the contents differ, the newest script gets the file.
 *
 * After a hot update, a page may still run functions of older scripts. These have no part in the file except for positions
 * in the lines that its text has kept, which may have to wait for a comparison.
 */
export class CompilerScriptMapping implements DebuggerSourceMapping {
  readonly #sourceMapManager: SourceMapManager<Script>;
  readonly #workspace: WorkspaceImpl;
  readonly #binding: ScriptLocationUpdater;
  readonly #placeholderProject: ContentProviderBasedProject;
  /** The placeholder files of scripts whose maps are still loading. */
  readonly #placeholders = new Map<Script, UISourceCode>();
  /** The projects for content scripts (true) and for other scripts (false). */
  readonly #projects = new Map<boolean, ContentProviderBasedProject>();
  /**
   * The maps whose text for the source is the text of the file. A file stays in its project only
   * as long as it has an entry here; entries in the table of older maps don't keep it.
   */
  readonly #sourceMapsByFile = new Multimap<UISourceCode, SourceMap>();
  /** The maps of older scripts with another text of the file's source. */
  readonly #olderMapsByFile = new Multimap<UISourceCode, SourceMap>();
  /**
   * Keyed by the file object, not by its URL: when a newer text replaces the file, the comparisons
   * made against the old text are left behind with the old object.
   */
  readonly #olderVersions = new WeakMap<UISourceCode, OlderVersions>();
  /** Files whose text isn't in the source map and couldn't be loaded. Their code is shown as it was compiled. */
  readonly #missingFiles = new WeakSet<UISourceCode>();
  readonly #listeners: EventDescriptor[];

  /**
   * Only the placeholder project is made here. The projects for authored files are created when
   * the first map of their kind attaches.
   */
  constructor(debuggerModel: DebuggerModel, workspace: WorkspaceImpl, binding: ScriptLocationUpdater) {
    const manager = debuggerModel.sourceMapManager();
    this.#sourceMapManager = manager;
    this.#workspace = workspace;
    this.#binding = binding;
    const id = `jsSourceMaps:stub:${debuggerModel.target().id()}`;
    this.#placeholderProject = new ContentProviderBasedProject(workspace, id, 'service', '', true);
    this.#listeners = [
      manager.addEventListener('SourceMapWillAttach', ({data}) => this.#willAttach(data.client)),
      manager.addEventListener('SourceMapFailedToAttach', ({data}) => this.#failedToAttach(data.client)),
      manager.addEventListener('SourceMapAttached', ({data}) => this.#attached(data.client, data.sourceMap)),
      manager.addEventListener('SourceMapDetached', ({data}) => this.#detached(data.client, data.sourceMap)),
    ];
  }

  // ---- Positions

  rawLocationToUILocation(rawLocation: RawLocation): UILocation | null {
    const script = rawLocation.script();
    // The placeholder comes first: as long as it is registered, the script's locations point into
    // it and no map is asked. The position is relative to the start of the script, which matters
    // for scripts that begin in the middle of a document.
    const placeholder = script && this.#placeholders.get(script);
    if (placeholder) {
      const {lineNumber, columnNumber} = script.rawLocationToRelativeLocation(rawLocation);
      return placeholder.uiLocation(lineNumber, columnNumber);
    }
    return script && this.#authoredLocation(script, rawLocation, rawLocation.inlineFrameIndex);
  }

  /**
   * Answers only for maps with the file's text. For an older map the line numbers may be off, so
   * the result is null here and locationInNewerText has to be asked.
   */
  #authoredLocation(script: Script, rawLocation: RawLocation, inlineFrameIndex: number): UILocation | null {
    const {sourceMap, entry, file} = this.#findSource(script, rawLocation, inlineFrameIndex) ?? {};
    return sourceMap && file && this.#sourceMapsByFile.hasValue(file, sourceMap)
      ? file.uiLocation(entry?.sourceLineNumber ?? 0, entry?.sourceColumnNumber)
      : null;
  }

  /**
   * The common first half of the lookups that start at a script location. It gives null if there
   * is no map, no entry, no source for the entry, no file for the source, or if the file's text
   * couldn't be loaded. It doesn't check whether the map has the file's text, so callers must look
   * in the tables themselves.
   */
  #findSource(script: Script, rawLocation: RawLocation, inlineFrameIndex: number) {
    const sourceMap = this.#sourceMapManager.sourceMapForClient(script);
    const {lineNumber, columnNumber} = script.rawLocationToRelativeLocation(rawLocation);
    const entry = sourceMap?.findEntry(lineNumber, columnNumber, inlineFrameIndex);
    const file = entry?.sourceURL ? this.uiSourceCodeForURL(entry.sourceURL, script.isContentScript()) : null;
    return sourceMap && entry && file && !this.#missingFiles.has(file) ? {sourceMap, entry, file} : null;
  }

  /**
   * A file shared by several scripts gives up to one location for each of them. The result is
   * empty if no map has an entry for the position.
   */
  uiLocationToRawLocations(uiSourceCode: UISourceCode, lineNumber: number, columnNumber = 0): RawLocation[] {
    return this.#backersWithCode(uiSourceCode).flatMap(({sourceMap, script}) => {
      const entry = sourceMap.sourceLineMapping(uiSourceCode.url(), lineNumber, columnNumber);
      return entry ? rawLocationInScript(script, entry.lineNumber, entry.columnNumber) : [];
    });
  }

  /**
   * Null means that the file has no source map behind it, while an empty array means that it has
   * one but no code was generated from the range.
   */
  uiLocationRangeToRawLocationRanges(uiSourceCode: UISourceCode, textRange: TextRange): RawLocationRange[] | null {
    if (!this.#sourceMapsByFile.has(uiSourceCode)) {
      return null;
    }
    return this.#backersWithCode(uiSourceCode).flatMap(({sourceMap, script}) =>
      sourceMap.reverseMapTextRanges(uiSourceCode.url(), textRange).map(range => rawRangeInScript(script, range)),
    );
  }

  /** All generated code that belongs to the same source position as this location. */
  getLocationRangesForSameSourceLocation(rawLocation: RawLocation): RawLocationRange[] {
    const script = rawLocation.script();
    const {sourceMap, entry, file} = (script && this.#findSource(script, rawLocation, 0)) ?? {};
    // Older maps are accepted too. The search starts and ends in the same map and script, so its
    // line numbers agree with each other whatever text the file has now.
    if (!script || !sourceMap || !entry?.sourceURL || !file || !this.#hasPart(file, sourceMap)) {
      return [];
    }
    const {sourceURL, sourceLineNumber = 0, sourceColumnNumber = 0} = entry;
    const ranges = sourceMap.findReverseRanges(sourceURL, sourceLineNumber, sourceColumnNumber);
    return ranges.map(range => rawRangeInScript(script, range));
  }

  /** The lines from which code was generated. Null if the file doesn't come from a source map. */
  getMappedLines(uiSourceCode: UISourceCode): Set<number> | null {
    if (!this.#sourceMapsByFile.has(uiSourceCode)) {
      return null;
    }
    // Scripts may contain different parts of the same source, so a line counts as mapped if at
    // least one of the maps has it.
    const sourceMaps = [...this.#sourceMapsByFile.get(uiSourceCode)];
    return new Set(sourceMaps.flatMap(sourceMap => [...sourceMap.mappedLines(uiSourceCode.url())]));
  }

  // ---- Positions in scripts with an older text

  #hasPart(file: UISourceCode, sourceMap: SourceMap): boolean {
    return this.#sourceMapsByFile.hasValue(file, sourceMap) || this.#olderMapsByFile.hasValue(file, sourceMap);
  }

  /** Null at once unless the location's source has a newer text by now. */
  locationInNewerText(rawLocation: RawLocation): Promise<UILocation | null> | null {
    // With no older maps at all, which is checked first, the script isn't even looked up. The
    // method isn't async, so that callers can tell a plain null from a promise and go on without
    // waiting.
    const script = this.#olderMapsByFile.size ? rawLocation.script() : null;
    const {sourceMap, entry, file} =
      (script && this.#findSource(script, rawLocation, rawLocation.inlineFrameIndex)) ?? {};
    return sourceMap && file && this.#olderMapsByFile.hasValue(file, sourceMap)
      ? this.#keptLines(file, sourceMap).then(({toNewer}) => {
          const lineNumber = toNewer.get(entry?.sourceLineNumber ?? 0);
          return lineNumber === undefined ? null : file.uiLocation(lineNumber, entry?.sourceColumnNumber);
        })
      : null;
  }

  /** Null at once unless there are scripts with an older text of the file. */
  locationsInOlderScripts(file: UISourceCode, lineNumber: number, columnNumber = 0): Promise<RawLocation[]> | null {
    return this.#olderMapsByFile.has(file) ? this.#findInOlderScripts(file, lineNumber, columnNumber) : null;
  }

  async #findInOlderScripts(file: UISourceCode, lineNumber: number, columnNumber: number): Promise<RawLocation[]> {
    const locations: RawLocation[] = [];
    // The list of scripts is complete before the first await, so maps that come or go during a
    // comparison don't disturb the loop.
    for (const {sourceMap, script} of this.#withScripts(this.#olderMapsByFile.get(file)).filter(hasCode)) {
      const olderLine = (await this.#keptLines(file, sourceMap)).toOlder.get(lineNumber);
      const entry = olderLine === undefined ? null : sourceMap.sourceLineMapping(file.url(), olderLine, columnNumber);
      if (entry) {
        locations.push(rawLocationInScript(script, entry.lineNumber, entry.columnNumber));
      }
    }
    return locations;
  }

  /**
   * Compares a map's text with that of the file. The object that holds the newest text is made
   * once for a file and reused for its other older maps.
   */
  async #keptLines(file: UISourceCode, sourceMap: SourceMap): Promise<KeptLines> {
    const versions = getWithDefault(this.#olderVersions, file, () => {
      // Whichever map comes first will do, since all maps in this table have the same text for the
      // source.
      const [newest] = this.#sourceMapsByFile.get(file);
      return new OlderVersions(newest?.embeddedContentByURL(file.url()) ?? '');
    });
    return versions.keptLines(sourceMap.embeddedContentByURL(file.url()) ?? '');
  }

  // ---- Files

  uiSourceCodeForURL(url: string, isContentScript: boolean): UISourceCode | null {
    // The same URL can have one file among content scripts and another among the other scripts, so
    // the flag is part of the key. The result is null until a map of that kind has attached.
    return this.#projects.get(isContentScript)?.uiSourceCodeForURL(url) ?? null;
  }

  scriptsForUISourceCode(uiSourceCode: UISourceCode): Script[] {
    return this.#backersWithCode(uiSourceCode).map(({script}) => script);
  }

  /**
   * The ranges are positions in the file's present text, so the older maps don't get them.
   */
  setFunctionRanges(uiSourceCode: UISourceCode, ranges: NamedFunctionRange[]): void {
    for (const sourceMap of this.#sourceMapsByFile.get(uiSourceCode)) {
      sourceMap.augmentWithScopes(uiSourceCode.url(), ranges);
    }
  }

  #backers(uiSourceCode: UISourceCode): Array<{sourceMap: SourceMap; script: Script}> {
    return this.#withScripts(this.#sourceMapsByFile.get(uiSourceCode));
  }

  /**
   * Maps that no longer belong to a script drop out, because flatMap adds nothing for an empty
   * array.
   */
  #withScripts(sourceMaps: Iterable<SourceMap>): Array<{sourceMap: SourceMap; script: Script}> {
    return [...sourceMaps].flatMap(sourceMap => {
      const script = this.#sourceMapManager.clientForSourceMap(sourceMap);
      return script ? {sourceMap, script} : [];
    });
  }

  #backersWithCode(uiSourceCode: UISourceCode): Array<{sourceMap: SourceMap; script: Script}> {
    return this.#backers(uiSourceCode).filter(hasCode);
  }

  #willAttach(script: Script): void {
    const url = `${script.sourceURL}:sourcemap`;
    const provider = StaticContentProvider.fromString(url, resourceTypes.Script, PLACEHOLDER_TEXT);
    // The placeholder is registered before the locations are updated, so that the update finds it.
    // A second script with the same URL gets an object of its own here, although the project keeps
    // the first one.
    this.#placeholders.set(script, this.#placeholderProject.addContentProvider(url, provider, 'text/javascript'));
    void this.#binding.updateLocations(script);
    const isContentScript = script.isContentScript();
    // Loading is called off for scripts that the user's ignore list covers. This stays last: if
    // cancelling reports a failure at once, the placeholder must already be registered to be
    // removed again.
    if (IgnoreListManager.instance().isUserIgnoreListedURL(script.sourceURL, {isContentScript})) {
      this.#sourceMapManager.cancelAttachSourceMap(script);
    }
  }

  #removePlaceholder(script: Script): void {
    const placeholder = this.#placeholders.get(script);
    // The entry goes in every case, even if the project holds another script's placeholder. If it
    // stayed, rawLocationToUILocation would keep answering with the placeholder and never reach
    // the map.
    this.#placeholders.delete(script);
    // If several scripts have the same URL, only the first has a placeholder in the project.
    if (placeholder && this.#placeholderProject.uiSourceCodeForURL(placeholder.url()) === placeholder) {
      this.#placeholderProject.removeUISourceCode(placeholder.url());
    }
  }

  #failedToAttach(script: Script): void {
    this.#removePlaceholder(script);
    void this.#binding.updateLocations(script);
  }

  /**
   * Gives every source of the map a new file object that takes over the backers of the old one,
   * unless a later script already has another text for it. In that case the file stays and this
   * map is only recorded as older.
   */
  #attached(script: Script, sourceMap: SourceMap): void {
    this.#removePlaceholder(script);
    const target = script.target();
    const project = getWithDefault(this.#projects, script.isContentScript(), isContentScript => {
      const id = `jsSourceMaps:${isContentScript ? 'extensions' : ''}:${target.id()}`;
      return NetworkProject.create(this.#workspace, id, isContentScript ? 'contentscripts' : 'network', target);
    });
    const initiator = script.createPageResourceLoadInitiator();
    // Collects the scripts whose files are replaced below. As a set it names a script once, even
    // if it shares many sources with the new map.
    const movedScripts = new Set([script]);
    // Maps may load in another order than their scripts, and what React makes after a hot update may have the old text.
    const isLater = (other: Script) =>
      script.isStackFrameOfReact === other.isStackFrameOfReact
        ? Number(other.scriptId) > Number(script.scriptId)
        : script.isStackFrameOfReact;
    for (const url of sourceMap.sourceURLs()) {
      const oldFile = project.uiSourceCodeForURL(url);
      const backers = oldFile ? this.#backers(oldFile) : [];
      // If the map of script 9 attaches after that of script 10 and their texts differ, 10 is
      // later, so the file stays as it is. The IDs are compared as numbers because "9" sorts after
      // "10" as a string. If the texts are equal, the order doesn't matter and both maps end up
      // with the new file.
      if (oldFile && backers.some(old => isLater(old.script) && !sourceMap.compatibleForURL(url, old.sourceMap))) {
        this.#olderMapsByFile.set(oldFile, sourceMap);
        continue;
      }
      const file = project.createUISourceCode(url, resourceTypes.SourceMapScript);
      if (sourceMap.hasIgnoreListHint(url)) {
        file.markKnownThirdParty();
      }
      this.#sourceMapsByFile.set(file, sourceMap);
      NetworkProject.setInitialFrameAttribution(file, script.frameId);

      if (oldFile) {
        // Older maps are compared again because a text can come back. If script 1 has text A,
        // script 2 text B and script 3 text A again, the map of 1 returns to the current ones and
        // that of 2 becomes older.
        for (const old of [...backers, ...this.#withScripts(this.#olderMapsByFile.get(oldFile))]) {
          NetworkProject.removeFrameAttribution(oldFile, old.script.frameId);
          if (sourceMap.compatibleForURL(url, old.sourceMap)) {
            this.#sourceMapsByFile.set(file, old.sourceMap);
            NetworkProject.addFrameAttribution(file, old.script.frameId);
          } else {
            this.#olderMapsByFile.set(file, old.sourceMap);
          }
          movedScripts.add(old.script);
        }
        this.#sourceMapsByFile.deleteAll(oldFile);
        this.#olderMapsByFile.deleteAll(oldFile);
        // The old file must leave before the new one is added, because a project keeps the file it
        // already has for a URL.
        project.removeUISourceCode(url);
      }
      // From then on #findSource gives null for this file, so locations that already point into it
      // must be updated. The backers are read at the time of the failure, as they may have changed
      // since the map attached.
      const onFailure = () => {
        this.#missingFiles.add(file);
        for (const backer of this.#backers(file)) {
          void this.#binding.updateLocations(backer.script);
        }
      };
      addAuthoredFile(project, file, sourceMap.embeddedContentByURL(url), initiator, onFailure);
    }
    // Done only after the loop, when all sources of the map have their final files and table
    // entries.
    for (const movedScript of movedScripts) {
      void this.#binding.updateLocations(movedScript);
    }
  }

  #detached(script: Script, sourceMap: SourceMap): void {
    const project = this.#projects.get(script.isContentScript());
    for (const url of sourceMap.sourceURLs()) {
      // Looking the file up by URL is enough, since #attached moves all maps of a replaced file to
      // its successor.
      const file = project?.uiSourceCodeForURL(url);
      if (file) {
        this.#olderMapsByFile.delete(file, sourceMap);
      }
      if (file && this.#sourceMapsByFile.delete(file, sourceMap)) {
        NetworkProject.removeFrameAttribution(file, script.frameId);
        // The last map with the file's text takes the file with it, even if older maps remain,
        // since none of them has the text that the file shows.
        if (!this.#sourceMapsByFile.has(file)) {
          this.#olderMapsByFile.deleteAll(file);
          project?.removeUISourceCode(url);
        }
      }
    }
    void this.#binding.updateLocations(script);
  }

  dispose(): void {
    // The listeners go first, so that no later source map event can add files to a disposed
    // project.
    removeEventListeners(this.#listeners);
    for (const project of [...this.#projects.values(), this.#placeholderProject]) {
      project.dispose();
    }
  }
}
