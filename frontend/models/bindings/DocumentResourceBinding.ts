import type {ResourceType} from '#core/common/ResourceType.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {ContentProvider, DeferredContent, SearchMatch} from '#models/text_utils/ContentProvider.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {DebuggerWorkspaceBinding} from './DebuggerWorkspaceBinding.ts';
import type {Inline} from './inlineRanges.ts';
import {NetworkProject} from './NetworkProject.ts';
import {resourceMetadata} from './ResourceUtils.ts';

/** The file of one URL that frames of a target have loaded, and its content provider. */
export class DocumentResourceBinding implements ContentProvider {
  readonly uiSourceCode: UISourceCode;
  readonly #target: Target;
  readonly #project: ContentProviderBasedProject;
  /** By frame; never empty. A frame that loads the URL again replaces its resource, so polling piles nothing up. */
  readonly #resources = new Map<string | null, Resource>();

  constructor(target: Target, project: ContentProviderBasedProject, resource: Resource) {
    this.#target = target;
    this.#project = project;
    this.#resources.set(resource.frameId, resource);
    this.uiSourceCode = project.createUISourceCode(resource.url, resource.contentType());
  }

  get #first(): Resource {
    return this.#resources.values().next().value as Resource;
  }

  /** Adds the file to its project. */
  publish(): void {
    const resource = this.#first;
    NetworkProject.setInitialFrameAttribution(this.uiSourceCode, resource.frameId);
    this.#project.addUISourceCodeWithProvider(this.uiSourceCode, this, resourceMetadata(resource), resource.mimeType);
    void updateLocations(this.#inlines());
  }

  addResource(resource: Resource): void {
    const isNewFrame = !this.#resources.has(resource.frameId);
    this.#resources.set(resource.frameId, resource);
    if (isNewFrame) {
      NetworkProject.addFrameAttribution(this.uiSourceCode, resource.frameId);
    }
  }

  isOnlyUsedBy(frameId: string | null): boolean {
    return this.#resources.size === 1 && this.#resources.has(frameId);
  }

  removeResourceOf(frameId: string | null): void {
    if (this.#resources.delete(frameId)) {
      NetworkProject.removeFrameAttribution(this.uiSourceCode, frameId);
    }
  }

  inlineScripts(): Script[] {
    const url = this.uiSourceCode.url();
    return (this.#target.model(DebuggerModel)?.scripts() ?? []).filter(script => script.embedderName() === url);
  }

  #inlines(): Inline[] {
    return this.inlineScripts();
  }

  dispose(): void {
    this.#project.removeUISourceCode(this.uiSourceCode.url());
    void updateLocations(this.#inlines());
  }

  contentURL(): UrlString {
    return this.#first.contentURL();
  }

  contentType(): ResourceType {
    return this.#first.contentType();
  }

  requestContent(): Promise<DeferredContent> {
    return this.#first.requestContent();
  }

  requestContentData(): Promise<ContentDataOrError> {
    return this.#first.requestContentData();
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    return this.#first.searchInContent(query, caseSensitive, isRegex);
  }
}

function updateLocations(inlines: readonly Inline[]): Promise<unknown> {
  return Promise.all(inlines.map(inline => DebuggerWorkspaceBinding.instance().updateLocations(inline)));
}
