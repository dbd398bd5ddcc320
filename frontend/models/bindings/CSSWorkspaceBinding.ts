import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {StyleSheetEdit} from '#core/sdk/css/StyleSheetEdit.ts';
import {CSSModel} from '#core/sdk/ids.ts';
import type {SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {BindingOptions} from './DebuggerWorkspaceBinding.ts';
import {type LiveLocationPool, LiveLocationWithPool, PendingChanges, type UpdateDelegate} from './LiveLocation.ts';
import type {ResourceMapping} from './ResourceMapping.ts';
import {SASSSourceMapping, type StyleSheetLocationUpdater} from './SASSSourceMapping.ts';
import {StylesSourceMapping} from './StylesSourceMapping.ts';

let instance: CSSWorkspaceBinding | undefined;

/** Maps positions in style sheets to positions in files of the workspace and back, and keeps live locations up to date. */
export class CSSWorkspaceBinding implements SDKModelObserver<CSSModel> {
  readonly #resourceMapping: ResourceMapping;
  readonly #modelToInfo = new Map<CSSModel, ModelInfo>();
  readonly #pendingChanges = new PendingChanges();

  constructor(resourceMapping: ResourceMapping, targetManager: TargetManager) {
    this.#resourceMapping = resourceMapping;
    targetManager.observeModels(CSSModel, this);
  }

  static instance({forceNew, resourceMapping, targetManager}: BindingOptions = {}): CSSWorkspaceBinding {
    if (!instance || forceNew) {
      if (!resourceMapping || !targetManager) {
        throw new Error(
          `Unable to create CSSWorkspaceBinding: resourceMapping and targetManager must be provided: ${new Error().stack}`,
        );
      }
      instance = new CSSWorkspaceBinding(resourceMapping, targetManager);
    }
    return instance;
  }

  /** False in pages that don't bind style sheets to files. */
  static hasInstance(): boolean {
    return Boolean(instance);
  }

  static removeInstance(): void {
    instance = undefined;
  }

  get modelToInfo(): ReadonlyMap<CSSModel, ModelInfo> {
    return this.#modelToInfo;
  }

  /** Undefined once the model's target has been removed. */
  getCSSModelInfo(cssModel: CSSModel): ModelInfo | undefined {
    return this.#modelToInfo.get(cssModel);
  }

  modelAdded(cssModel: CSSModel): void {
    this.#modelToInfo.set(cssModel, new ModelInfo(cssModel, this.#resourceMapping, this));
  }

  modelRemoved(cssModel: CSSModel): void {
    this.#modelToInfo.get(cssModel)?.dispose();
    this.#modelToInfo.delete(cssModel);
  }

  rawLocationToUILocation(rawLocation: CSSLocation): UILocation | null {
    return this.getCSSModelInfo(rawLocation.cssModel())?.rawLocationToUILocation(rawLocation) ?? null;
  }

  /** Includes the locations in all targets. */
  uiLocationToRawLocations(uiLocation: UILocation): CSSLocation[] {
    return [...this.#modelToInfo.values()].flatMap(info => info.uiLocationToRawLocations(uiLocation));
  }

  /** The location of the property's name or value. Null if the property isn't in a style sheet. */
  propertyRawLocation(property: CSSProperty, forName: boolean): CSSLocation | null {
    const style = property.ownerStyle;
    const header =
      style.type === 'Regular' && style.styleSheetId && style.cssModel().styleSheetHeaderForId(style.styleSheetId);
    const range = forName ? property.nameRange() : property.valueRange();
    if (!header || !range) {
      return null;
    }
    const {startLine, startColumn} = range;
    return new CSSLocation(
      header,
      header.lineNumberInSource(startLine),
      header.columnNumberInSource(startLine, startColumn),
    );
  }

  propertyUILocation(property: CSSProperty, forName: boolean): UILocation | null {
    const rawLocation = this.propertyRawLocation(property, forName);
    return rawLocation && this.rawLocationToUILocation(rawLocation);
  }

  /**
   * The delegate has been called once when this resolves, unless the sheet doesn't exist. Null if the target has been
   * removed.
   */
  async createLiveLocation(
    rawLocation: CSSLocation,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<LiveLocation | null> {
    const info = this.getCSSModelInfo(rawLocation.cssModel());
    return info ? this.#pendingChanges.track(info.createLiveLocation(rawLocation, updateDelegate, locationPool)) : null;
  }

  /** Call this after every change that can move positions in the sheet. */
  async updateLocations(header: CSSStyleSheetHeader): Promise<void> {
    const info = this.getCSSModelInfo(header.cssModel());
    await (info && this.#pendingChanges.track(info.updateLocations(header)));
  }

  recordLiveLocationChange(change: Promise<unknown>): void {
    void this.#pendingChanges.track(change);
  }

  /** Completes when all changes that are in progress have settled. */
  pendingLiveLocationChangesPromise(): Promise<void> {
    return this.#pendingChanges.settled();
  }
}

/**
 * The mappings and live locations of one CSS model. Source maps have priority over the sheet's file, which has priority
 * over the document.
 */
export class ModelInfo {
  /** The locations by the sheet to which they are bound. */
  readonly locations = new Multimap<CSSStyleSheetHeader, LiveLocation>();
  /** Locations that wait for a sheet, by its URL. */
  readonly #unboundLocations = new Multimap<string, LiveLocation>();
  readonly #resourceMapping: ResourceMapping;
  readonly #stylesMapping: StylesSourceMapping;
  readonly #sassMapping: SASSSourceMapping;
  readonly #listeners: EventDescriptor[];

  constructor(cssModel: CSSModel, resourceMapping: ResourceMapping, binding: StyleSheetLocationUpdater) {
    const {workspace} = resourceMapping;
    this.#resourceMapping = resourceMapping;
    // These listeners are registered first, so that locations are bound to a sheet before its file is announced.
    this.#listeners = [
      cssModel.addEventListener('StyleSheetAdded', ({data}) => this.#bindLocations(data)),
      cssModel.addEventListener('StyleSheetRemoved', ({data}) => this.#unbindLocations(data)),
      cssModel.addEventListener('StyleSheetChanged', ({data: {edit}}) => edit && this.#moveLocations(edit)),
    ];
    this.#stylesMapping = new StylesSourceMapping(cssModel, workspace);
    this.#sassMapping = new SASSSourceMapping(cssModel.target(), cssModel.sourceMapManager(), workspace, binding);
    // This listener is registered last, so that the file exists when the locations are updated.
    this.#listeners.push(cssModel.addEventListener('StyleSheetAdded', ({data}) => binding.updateLocations(data)));
  }

  rawLocationToUILocation(rawLocation: CSSLocation): UILocation | null {
    return (
      this.#sassMapping.rawLocationToUILocation(rawLocation) ??
      this.#stylesMapping.rawLocationToUILocation(rawLocation) ??
      this.#resourceMapping.cssLocationToUILocation(rawLocation)
    );
  }

  uiLocationToRawLocations(uiLocation: UILocation): CSSLocation[] {
    // A file belongs to at most one of the three.
    return [
      ...this.#sassMapping.uiLocationToRawLocations(uiLocation),
      ...this.#stylesMapping.uiLocationToRawLocations(uiLocation),
      ...this.#resourceMapping.uiLocationToCSSLocations(uiLocation),
    ].filter(location => location.cssModel() === this.#stylesMapping.cssModel);
  }

  /** Attaches a source map that the user specifies to the sheets with that URL. */
  addSourceMap(url: string, sourceMapURL: string): void {
    this.#stylesMapping.addSourceMap(url, sourceMapURL);
  }

  async createLiveLocation(
    rawLocation: CSSLocation,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<LiveLocation> {
    const location = new LiveLocation(rawLocation, this, updateDelegate, locationPool);
    const header = rawLocation.header();
    if (header) {
      location.setHeader(header);
      this.locations.set(header, location);
      await location.update();
    } else {
      this.#unboundLocations.set(location.url, location);
    }
    return location;
  }

  disposeLocation(location: LiveLocation): void {
    const header = location.header();
    if (!header || !this.locations.delete(header, location)) {
      this.#unboundLocations.delete(location.url, location);
    }
  }

  async updateLocations(header: CSSStyleSheetHeader): Promise<void> {
    await Promise.all(Array.from(this.locations.get(header), location => location.update()));
  }

  #bindLocations(header: CSSStyleSheetHeader): void {
    if (!header.sourceURL) {
      return;
    }
    for (const location of this.#unboundLocations.get(header.sourceURL)) {
      location.setHeader(header);
      this.locations.set(header, location);
    }
    this.#unboundLocations.deleteAll(header.sourceURL);
  }

  #unbindLocations(header: CSSStyleSheetHeader): void {
    const locations = this.locations.get(header);
    this.locations.deleteAll(header);
    for (const location of locations) {
      this.#unboundLocations.set(location.url, location);
      void location.update();
    }
  }

  /** Source maps describe the sheet as it was loaded, so its positions stay as they were then. */
  #moveLocations(edit: StyleSheetEdit): void {
    const header = this.#stylesMapping.cssModel.styleSheetHeaderForId(edit.styleSheetId);
    for (const location of header && !header.sourceMapURL ? this.locations.get(header) : []) {
      if (location.move(edit)) {
        void location.update();
      }
    }
  }

  /** Doesn't dispose of live locations, which belong to their creators. */
  dispose(): void {
    removeEventListeners(this.#listeners);
    this.#stylesMapping.dispose();
    this.#sassMapping.dispose();
  }
}

/**
 * A position in a style sheet. When the sheet is removed, the location is empty until another sheet with the same URL
 * is added.
 */
export class LiveLocation extends LiveLocationWithPool {
  readonly url: UrlString;
  readonly #info: ModelInfo;
  /** Holds again when the sheet is loaded anew, without the edits that have moved the place. */
  readonly #firstPlace: TextRange;
  #place: TextRange;
  #header: CSSStyleSheetHeader | null = null;

  constructor(
    rawLocation: CSSLocation,
    info: ModelInfo,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ) {
    super(updateDelegate, locationPool);
    this.url = rawLocation.url;
    this.#firstPlace = TextRange.createFromLocation(rawLocation.lineNumber, rawLocation.columnNumber);
    this.#place = this.#firstPlace;
    this.#info = info;
  }

  /** The sheet to which the location was last bound. */
  header(): CSSStyleSheetHeader | null {
    return this.#header;
  }

  setHeader(header: CSSStyleSheetHeader | null): void {
    this.#header = header;
    this.#place = this.#firstPlace;
  }

  /** Follows the text after an edit of its sheet. Returns whether that has moved. */
  move(edit: StyleSheetEdit): boolean {
    const {startLine = 0, startColumn = 0} = this.#header ?? {};
    const before = this.#place;
    this.#place = edit.move(before.relativeTo(startLine, startColumn)).relativeFrom(startLine, startColumn);
    return !this.#place.equal(before);
  }

  /** Where the browser has the place now. */
  rawLocation(): CSSLocation | null {
    return this.#header && new CSSLocation(this.#header, this.#place.startLine, this.#place.startColumn);
  }

  async uiLocation(): Promise<UILocation | null> {
    const rawLocation = this.rawLocation();
    return rawLocation && this.#info.rawLocationToUILocation(rawLocation);
  }

  async isIgnoreListed(): Promise<boolean> {
    return false;
  }

  override dispose(): void {
    super.dispose();
    this.#info.disposeLocation(this);
  }
}
