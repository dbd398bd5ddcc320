/*
 * Turns the source maps of style sheets into files for the original sources and translates
 * positions in both directions. When a map is attached or detached, it is added to or removed from
 * one OriginalStyleSource for each of its source URLs. That object rebuilds its file, and the
 * binding is then asked to update the sheets concerned. The event handlers find these objects by
 * URL in #sources, while the reverse mapping and uiSourceOrigin find them by file in sourceByFile.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {PageResourceLoadInitiator} from '#core/sdk/page/PageResourceLoader.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import type {SourceMapManager} from '#core/sdk/source_maps/SourceMapManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {NetworkProject} from './NetworkProject.ts';
import {addAuthoredFile} from './sourceMapFiles.ts';

export interface StyleSheetLocationUpdater {
  updateLocations(header: CSSStyleSheetHeader): Promise<void>;
}

/**
 * Shared by all instances, which lets the static uiSourceOrigin work without one. The keys are
 * weak, so files that a rebuild has replaced can be garbage collected.
 */
const sourceByFile = new WeakMap<UISourceCode, OriginalStyleSource>();

/** Creates a file for every source in the source maps of style sheets, and maps positions with these maps. */
export class SASSSourceMapping {
  readonly #sourceMapManager: SourceMapManager<CSSStyleSheetHeader>;
  readonly #binding: StyleSheetLocationUpdater;
  readonly #project: ContentProviderBasedProject;
  /**
   * Keyed by source URL. #detached drops a source once it has lost its last map.
   */
  readonly #sources = new Map<string, OriginalStyleSource>();
  readonly #listeners: EventDescriptor[];

  constructor(
    target: Target,
    sourceMapManager: SourceMapManager<CSSStyleSheetHeader>,
    workspace: WorkspaceImpl,
    binding: StyleSheetLocationUpdater,
  ) {
    this.#sourceMapManager = sourceMapManager;
    this.#binding = binding;
    this.#project = NetworkProject.create(workspace, `cssSourceMaps:${target.id()}`, 'network', target);
    this.#listeners = [
      sourceMapManager.addEventListener('SourceMapAttached', ({data}) => this.#attached(data.client, data.sourceMap)),
      sourceMapManager.addEventListener('SourceMapDetached', ({data}) => this.#detached(data.client, data.sourceMap)),
    ];
  }

  /** The URLs of the sheets that were compiled from this file. */
  static uiSourceOrigin(uiSourceCode: UISourceCode): UrlString[] {
    // A file that isn't an original source gives an empty list. A URL is repeated if several maps
    // have the same compiled URL.
    return sourceByFile.get(uiSourceCode)?.referringSourceMaps.map(sourceMap => sourceMap.compiledURL()) ?? [];
  }

  rawLocationToUILocation(rawLocation: CSSLocation): UILocation | null {
    const header = rawLocation.header();
    const sourceMap = header && this.#sourceMapManager.sourceMapForClient(header);
    if (!sourceMap) {
      return null;
    }
    const position = TextRange.createFromLocation(rawLocation.lineNumber, rawLocation.columnNumber);
    // The lookup needs a position as the map counts it, which can differ from the position in the
    // document. See originOf.
    const {startLine, startColumn} = position.relativeTo(...originOf(header, sourceMap));
    const entry = sourceMap.findEntry(startLine, startColumn);
    const file = entry?.sourceURL ? this.#project.uiSourceCodeForURL(entry.sourceURL) : null;
    return (entry && file?.uiLocation(entry.sourceLineNumber ?? 0, entry.sourceColumnNumber)) || null;
  }

  uiLocationToRawLocations({uiSourceCode, lineNumber, columnNumber = 0}: UILocation): CSSLocation[] {
    // One position can give many locations: each referring map adds one for every reverse entry it
    // finds. A map without a sheet adds none.
    return (sourceByFile.get(uiSourceCode)?.referringSourceMaps ?? []).flatMap(sourceMap => {
      const header = this.#sourceMapManager.clientForSourceMap(sourceMap);
      if (!header) {
        return [];
      }
      return sourceMap.findReverseEntries(uiSourceCode.url(), lineNumber, columnNumber).map(entry => {
        const position = TextRange.createFromLocation(entry.lineNumber, entry.columnNumber);
        // Undoes the shift made in rawLocationToUILocation, so both must use the same origin.
        const {startLine, startColumn} = position.relativeFrom(...originOf(header, sourceMap));
        return new CSSLocation(header, startLine, startColumn);
      });
    });
  }

  #attached(header: CSSStyleSheetHeader, sourceMap: SourceMap): void {
    for (const url of sourceMap.sourceURLs()) {
      // Runs only for a URL that is not yet known. The source therefore keeps the initiator of the
      // first sheet that brought it, even when later sheets add maps.
      const create = () => new OriginalStyleSource(this.#project, url, header.createPageResourceLoadInitiator());
      getWithDefault(this.#sources, url, create).addSourceMap(sourceMap, header.frameId);
    }
    this.#updateLocations(header, sourceMap);
  }

  #detached(header: CSSStyleSheetHeader, sourceMap: SourceMap): void {
    for (const url of sourceMap.sourceURLs()) {
      const source = this.#sources.get(url);
      source?.removeSourceMap(sourceMap, header.frameId);
      // Without a file, no map refers to the source any more. A later map with this URL starts
      // with a new object.
      if (!source?.uiSourceCode) {
        this.#sources.delete(url);
      }
    }
    this.#updateLocations(header, sourceMap);
  }

  /** Includes sheets that share a source with this one, because the source has a new file. */
  #updateLocations(header: CSSStyleSheetHeader, sourceMap: SourceMap): void {
    const related = sourceMap.sourceURLs().flatMap(url => this.#sources.get(url)?.referringSourceMaps ?? []);
    // The sheet is listed itself because, after a detach, its map is no longer among the related
    // ones. If sheets A and B share two sources, related holds four maps, but the set leaves two
    // sheets to update.
    for (const moved of new Set([
      header,
      ...related.flatMap(map => this.#sourceMapManager.clientForSourceMap(map) ?? []),
    ])) {
      void this.#binding.updateLocations(moved);
    }
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
    // The sources need no cleanup of their own, since their files are all in this project.
    this.#project.dispose();
  }
}

/**
 * The position of the map's first line. For an inline sheet, maps count lines either from the sheet or from the
 * document.
 */
function originOf(header: CSSStyleSheetHeader, sourceMap: SourceMap): [line: number, column: number] {
  return header.isInline && sourceMap.mapsOrigin() ? [header.startLine, header.startColumn] : [0, 0];
}

/**
 * One original source. Its file is created again whenever a map is added or removed, and the newest map provides the
 * content.
 */
export class OriginalStyleSource {
  /**
   * In the order in which they were added, so the last one is the newest. A map that was added
   * twice must be removed twice.
   */
  readonly referringSourceMaps: SourceMap[] = [];
  /** Null while no map refers to it. */
  uiSourceCode: UISourceCode | null = null;
  readonly #project: ContentProviderBasedProject;
  readonly #url: string;
  readonly #initiator: PageResourceLoadInitiator;

  constructor(project: ContentProviderBasedProject, url: string, initiator: PageResourceLoadInitiator) {
    this.#project = project;
    this.#url = url;
    this.#initiator = initiator;
  }

  addSourceMap(sourceMap: SourceMap, frameId: string): void {
    if (this.uiSourceCode) {
      // Must happen before #rebuild, which copies the attribution from the old file to the new
      // one. Without an old file, #rebuild starts it with this frame.
      NetworkProject.addFrameAttribution(this.uiSourceCode, frameId);
    }
    this.referringSourceMaps.push(sourceMap);
    this.#rebuild(frameId);
  }

  removeSourceMap(sourceMap: SourceMap, frameId: string): void {
    const index = this.referringSourceMaps.lastIndexOf(sourceMap);
    // An unknown map changes nothing, so no frame loses its attribution for a map that was never
    // added.
    if (this.uiSourceCode && index !== -1) {
      NetworkProject.removeFrameAttribution(this.uiSourceCode, frameId);
      this.referringSourceMaps.splice(index, 1);
      this.#rebuild(frameId);
    }
  }

  #rebuild(frameId: string): void {
    const old = this.uiSourceCode;
    const sourceMap = this.referringSourceMaps.at(-1);
    const file = sourceMap ? this.#project.createUISourceCode(this.#url, resourceTypes.SourceMapStyleSheet) : null;
    this.uiSourceCode = file;
    // Removes by URL, and the old and the new file have the same one. This must therefore happen
    // before addAuthoredFile below, or the new file would be hit.
    this.#project.removeUISourceCode(this.#url);
    if (!sourceMap || !file) {
      return;
    }
    // Registered before the file is added below, so that its positions can be mapped from the
    // start.
    sourceByFile.set(file, this);
    if (old) {
      NetworkProject.cloneInitialFrameAttribution(old, file);
    } else {
      NetworkProject.setInitialFrameAttribution(file, frameId);
    }
    addAuthoredFile(this.#project, file, sourceMap.embeddedContentByURL(this.#url), this.#initiator);
  }
}
