/*
 * Publishes documents, images, fonts and fetched data of each target as workspace files, and
 * converts positions between a document and the scripts and style sheets inside it. Per target,
 * one record holds a project and a map from URL to binding, which resource and frame events keep
 * up to date. Towards the document, a lookup finds the file by URL and shifts the position by the
 * place of the inline part. In the other direction, it starts from the file's binding, selects the
 * inline parts that cover the position and shifts it back. Unknown files and targets lead to empty
 * or null results, not to exceptions.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {Location as RawLocation, LocationRange as RawLocationRange} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {CSSModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {type Position, TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {rawRange} from './DebuggerSourceMapping.ts';
import {DocumentResourceBinding} from './DocumentResourceBinding.ts';
import {effectiveRange, fromDocument, type Inline, toDocument} from './inlineRanges.ts';
import {NetworkProject} from './NetworkProject.ts';

/**
 * Creates files for resources that are neither scripts nor style sheets, and maps positions of inline scripts and
 * inline style sheets to their documents. The debugger binding and the CSS binding share one instance.
 */
export class ResourceMapping implements SDKModelObserver<ResourceTreeModel> {
  readonly workspace: WorkspaceImpl;
  readonly #infos = new Map<Target, ResourceModelInfo>();

  constructor(targetManager: TargetManager, workspace: WorkspaceImpl) {
    this.workspace = workspace;
    targetManager.observeModels(ResourceTreeModel, this);
  }

  modelAdded(model: ResourceTreeModel): void {
    this.#infos.set(model.target(), new ResourceModelInfo(this.workspace, model));
  }

  modelRemoved(model: ResourceTreeModel): void {
    this.#infos.get(model.target())?.dispose();
    this.#infos.delete(model.target());
  }

  /**
   * Null for a missing or empty URL, for a target without a resource model and for a URL that has
   * no file here.
   */
  #fileOf(target: Target, url: string | null): UISourceCode | null {
    return url ? (this.#infos.get(target)?.project.uiSourceCodeForURL(url) ?? null) : null;
  }

  /** Undefined if the file belongs to another mapping. */
  #bindingOf(file: UISourceCode): DocumentResourceBinding | undefined {
    const target = NetworkProject.targetForUISourceCode(file);
    const binding = target && this.#infos.get(target)?.bindings.get(file.url());
    // The URL alone isn't enough, because a file of another project can have the same one. The
    // binding counts only if it holds this very file object.
    return binding?.uiSourceCode === file ? binding : undefined;
  }

  uiSourceCodeForScript(script: Script): UISourceCode | null {
    return this.#fileOf(script.target(), script.sourceURL);
  }

  jsLocationToUILocation(rawLocation: RawLocation): UILocation | null {
    const script = rawLocation.script();
    return script && placeInDocument(this.#fileOf(script.target(), script.embedderName()), script, rawLocation);
  }

  /**
   * The range check uses document coordinates, so it comes before the conversion into those of the
   * script. The result is empty if no inline script covers the position.
   */
  uiLocationToJSLocations(uiSourceCode: UISourceCode, lineNumber: number, columnNumber: number): RawLocation[] {
    const position = TextRange.createFromLocation(lineNumber, columnNumber);
    return (this.#bindingOf(uiSourceCode)?.inlineScripts() ?? [])
      .filter(script => effectiveRange(script).containsLocation(lineNumber, columnNumber))
      .map(script => rawRange(script, fromDocument(script, position)).start);
  }

  uiLocationRangeToJSLocationRanges(uiSourceCode: UISourceCode, textRange: TextRange): RawLocationRange[] | null {
    const ranges = this.#bindingOf(uiSourceCode)
      ?.inlineScripts()
      .flatMap(script => {
        const shared = effectiveRange(script).intersection(textRange);
        // A collapsed `textRange` has an empty intersection with any script and so yields no
        // ranges.
        return shared.isEmpty() ? [] : rawRange(script, fromDocument(script, shared));
      });
    return ranges ?? null;
  }

  cssLocationToUILocation(cssLocation: CSSLocation): UILocation | null {
    const header = cssLocation.header();
    return header && placeInDocument(this.#fileOf(header.cssModel().target(), cssLocation.url), header, cssLocation);
  }

  uiLocationToCSSLocations({uiSourceCode, lineNumber, columnNumber = 0}: UILocation): CSSLocation[] {
    const position = TextRange.createFromLocation(lineNumber, columnNumber);
    return (this.#bindingOf(uiSourceCode)?.inlineStyleSheets() ?? [])
      .filter(header => effectiveRange(header).compareToPosition(lineNumber, columnNumber) === 0)
      .map(header => {
        const {startLine, startColumn} = fromDocument(header, position);
        return new CSSLocation(header, startLine, startColumn);
      });
  }
}

/** The files for one target's resources, with one file per URL. */
class ResourceModelInfo {
  readonly project: ContentProviderBasedProject;
  /**
   * Keyed by resource URL. Frames that load the same URL share one binding and thereby one file.
   */
  readonly bindings = new Map<string, DocumentResourceBinding>();
  readonly #target: Target;
  readonly #listeners: EventDescriptor[];

  /**
   * Takes in the resources that already exist and then listens for new ones. As this is
   * synchronous, none is lost in between.
   */
  constructor(workspace: WorkspaceImpl, model: ResourceTreeModel) {
    this.#target = model.target();
    this.project = NetworkProject.create(workspace, `resources:${this.#target.id()}`, 'network', this.#target);
    for (const resource of model.frames().flatMap(frame => frame.resources())) {
      this.#addResource(resource);
    }
    this.#listeners = [
      model.addEventListener('ResourceAdded', ({data}) => this.#addResource(data)),
      model.addEventListener('FrameWillNavigate', ({data}) => this.#removeResourcesOf(data)),
      model.addEventListener('FrameDetached', ({data}) => this.#removeResourcesOf(data.frame)),
    ];
    const cssModel = this.#target.model(CSSModel);
    if (cssModel) {
      this.#listeners.push(
        cssModel.addEventListener('StyleSheetChanged', ({data: {styleSheetId, edit}}) => {
          const header = cssModel.styleSheetHeaderForId(styleSheetId);
          // The text of a mutable sheet was set by a script and isn't in the document.
          if (header?.isInline && !header.isMutable) {
            // The sheet's resource URL is that of its document, which is the key of the binding.
            // The flag tells whether the change came with an edit.
            void this.bindings.get(header.resourceURL())?.styleSheetChanged(header, Boolean(edit));
          }
        }),
      );
    }
  }

  /**
   * The first resource for a URL creates the binding and its file; a later one can only join that
   * binding.
   */
  #addResource(resource: Resource): void {
    if (!isPublished(resource)) {
      return;
    }
    const existing = this.bindings.get(resource.url);
    if (existing) {
      // A document that its own scripts fetch again stays the one that runs.
      if (resource.frame()?.resourcesMap.get(resource.url) === resource) {
        existing.addResource(resource);
      }
      return;
    }
    const binding = new DocumentResourceBinding(this.#target, this.project, resource);
    // Added before the file is announced, because listeners map its positions immediately.
    this.bindings.set(resource.url, binding);
    binding.publish();
  }

  /**
   * A file lives as long as some frame uses it. If two frames show the same image, the first to go
   * merely withdraws its resource, and the second takes the file with it. URLs without a binding,
   * such as those of scripts, are skipped.
   */
  #removeResourcesOf(frame: ResourceTreeFrame): void {
    for (const {url, frameId} of frame.resources()) {
      const binding = this.bindings.get(url);
      if (binding?.isOnlyUsedBy(frameId)) {
        this.bindings.delete(url);
        binding.dispose();
      } else {
        binding?.removeResourceOf(frameId);
      }
    }
  }

  /**
   * Listeners go first, so that no event can add a binding during the teardown. The project goes
   * last, after the bindings that were created with it.
   */
  dispose(): void {
    removeEventListeners(this.#listeners);
    for (const binding of this.bindings.values()) {
      binding.dispose();
    }
    this.bindings.clear();
    this.project.dispose();
  }
}

/**
 * Expects a position in the coordinates of the inline part. Without a file the result is null, so
 * callers can pass on a failed lookup.
 */
function placeInDocument(
  file: UISourceCode | null,
  inline: Inline,
  {lineNumber, columnNumber}: Position,
): UILocation | null {
  const {startLine, startColumn} = toDocument(inline, TextRange.createFromLocation(lineNumber, columnNumber));
  return file?.uiLocation(startLine, startColumn) ?? null;
}

/**
 * Decides which resources get a file here. An image or font with a missing MIME type is accepted,
 * but one whose type contradicts its kind isn't, such as an image delivered as `text/html`. An
 * image with a `data:` URL gets no file either.
 */
function isPublished(resource: Resource): boolean {
  const {mimeType, url} = resource;
  switch (resource.resourceType()) {
    case resourceTypes.Image:
      return (!mimeType || mimeType.startsWith('image')) && !ParsedURL.schemeIs(url, 'data:');
    case resourceTypes.Font:
      // Tests with `includes`, because font types come both as `font/woff2` and as
      // `application/font-woff`.
      return (!mimeType || mimeType.includes('font')) && !ParsedURL.schemeIs(url, 'data:');
    case resourceTypes.Document:
    case resourceTypes.Manifest:
    case resourceTypes.Fetch:
    case resourceTypes.XHR:
      return true;
    default:
      return false;
  }
}
