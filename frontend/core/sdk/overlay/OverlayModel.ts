/*
 * Connects the front end to what the backend draws over a page. Highlight requests go through a
 * replaceable highlighter, while rectangles, rendering aids, the paused banner and emulated
 * hardware are sent straight to the agent. Layout overlays are kept by a helper object that saves
 * and restores them, and its changes are passed on as events. Notifications from the backend come
 * in through the dispatcher methods and become events too. The domain is disabled during a
 * suspension, so state that changes meanwhile is remembered and sent when the model resumes.
 */
import {parse} from '#core/common/color/ColorParser.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {OverlayApi, OverlayDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DebuggerModel, DOMModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {AgentHighlighter, type Highlighter, type HighlightRequest} from './Highlighter.ts';
import {buildHighlightConfig, type HighlightMode} from './highlightConfig.ts';
import {type OverlayState, PersistentOverlayHighlights} from './PersistentOverlayHighlights.ts';
import {SourceOrderOverlay} from './SourceOrderOverlay.ts';
import {WindowControlsOverlayEmulator} from './WindowControlsOverlayEmulator.ts';

const UIStrings = {
  pausedInDebugger: 'Paused in debugger',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/overlay/OverlayModel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type NodeId = Protocol.DOM.NodeId;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  InspectModeWillBeToggled: 'InspectModeWillBeToggled',
  InspectModeExited: 'InspectModeExited',
  HighlightNodeRequested: 'HighlightNodeRequested',
  ScreenshotRequested: 'ScreenshotRequested',
  PersistentGridOverlayStateChanged: 'PersistentGridOverlayStateChanged',
  PersistentFlexContainerOverlayStateChanged: 'PersistentFlexContainerOverlayStateChanged',
  PersistentScrollSnapOverlayStateChanged: 'PersistentScrollSnapOverlayStateChanged',
  PersistentContainerQueryOverlayStateChanged: 'PersistentContainerQueryOverlayStateChanged',
});

/**
 * What listeners receive with each event. `InspectModeWillBeToggled` carries the model itself, so
 * that a listener can ask it for the new state.
 */
export interface EventTypes {
  InspectModeWillBeToggled: OverlayModel;
  InspectModeExited: undefined;
  HighlightNodeRequested: DOMNode;
  ScreenshotRequested: Protocol.Page.Viewport;
  PersistentGridOverlayStateChanged: OverlayState;
  PersistentFlexContainerOverlayStateChanged: OverlayState;
  PersistentScrollSnapOverlayStateChanged: OverlayState;
  PersistentContainerQueryOverlayStateChanged: OverlayState;
}

/**
 * A rectangle without colours is drawn in translucent magenta, see `highlightRect()`.
 */
export interface HighlightRect extends Protocol.DOM.Rect {
  color?: Protocol.DOM.RGBA;
  outlineColor?: Protocol.DOM.RGBA;
}

export interface Hinge extends Protocol.DOM.Rect {
  contentColor?: Protocol.DOM.RGBA;
  outlineColor?: Protocol.DOM.RGBA;
}

/** The settings for rendering aids, each with the command that applies it. */
const RENDERING_AIDS: Record<string, (agent: OverlayApi, on: boolean) => Promise<unknown>> = {
  'show-paint-rects': (agent, result) => agent.invoke_setShowPaintRects({result}),
  'show-layout-shift-regions': (agent, result) => agent.invoke_setShowLayoutShiftRegions({result}),
  'show-ad-highlights': (agent, show) => agent.invoke_setShowAdHighlights({show}),
  'show-debug-borders': (agent, show) => agent.invoke_setShowDebugBorders({show}),
  'show-fps-counter': (agent, show) => agent.invoke_setShowFPSCounter({show}),
  'show-scroll-bottleneck-rects': (agent, show) => agent.invoke_setShowScrollBottleneckRects({show}),
};

export const RENDERING_AID_SETTINGS: readonly string[] = Object.keys(RENDERING_AIDS);

/**
 * The static methods work on the pages of all targets through this.
 */
const allModels = (): OverlayModel[] => TargetManager.instance().models(OverlayModel);

/** Everything that is drawn over a target's page, and the selection of elements in the page. */
export class OverlayModel extends SDKModel<EventTypes> implements OverlayDispatcher {
  static readonly modelName = 'OverlayModel';
  /** Called with nodes that the user picks. Without a handler, they are revealed. */
  static inspectNodeHandler: ((node: DOMNode) => unknown) | null = null;

  readonly overlayAgent: OverlayApi;
  readonly #domModel: DOMModel;
  readonly #debuggerModel: DebuggerModel | null;
  readonly #defaultHighlighter: Highlighter;
  #highlighter: Highlighter;
  readonly #persistent: PersistentOverlayHighlights;
  readonly #sourceOrder = new SourceOrderOverlay(this);
  readonly #windowControls: WindowControlsOverlayEmulator;
  readonly #listeners: EventDescriptor[] = [];
  /** Registered only while the domain is enabled. */
  readonly #renderingListeners: EventDescriptor[] = [];
  /**
   * The last mode asked for. Notifications that inspect mode has ended don't change it.
   */
  #inspectModeEnabled = false;
  #sourceOrderActive = false;
  /**
   * The wanted state. It may differ from the backend's during a suspension and is sent again
   * afterwards.
   */
  #showViewportSizeOnResize = true;
  /**
   * Whether the last banner command showed a message, so that it has to be taken away again.
   */
  #showsPausedMessage = false;
  /**
   * At most one hide is pending at a time.
   */
  #hideTimer?: ReturnType<typeof setTimeout>;

  constructor(target: Target) {
    super(target);
    this.#domModel = target.model(DOMModel) as DOMModel;
    // Done before the domain is enabled, so that its first notifications already have a receiver.
    target.registerOverlayDispatcher(this);
    this.overlayAgent = target.overlayAgent();

    this.#debuggerModel = target.model(DebuggerModel);
    if (this.#debuggerModel) {
      // One callback serves the setting and all three events, because it works out the banner from
      // the current state and not from the event.
      const update = () => this.updatePausedInDebuggerMessage();
      this.#listeners.push(moduleSetting('disable-paused-state-overlay').addChangeListener(update));
      for (const event of ['DebuggerPaused', 'DebuggerResumed', 'GlobalObjectCleared'] as const) {
        this.#debuggerModel.addEventListener(event, update);
      }
    }

    this.#defaultHighlighter = new AgentHighlighter(this.overlayAgent);
    this.#highlighter = this.#defaultHighlighter;
    this.#persistent = new PersistentOverlayHighlights(this, {
      onGridOverlayStateChanged: state => this.dispatchEventToListeners('PersistentGridOverlayStateChanged', state),
      onFlexOverlayStateChanged: state =>
        this.dispatchEventToListeners('PersistentFlexContainerOverlayStateChanged', state),
      onContainerQueryOverlayStateChanged: state =>
        this.dispatchEventToListeners('PersistentContainerQueryOverlayStateChanged', state),
      onScrollSnapOverlayStateChanged: state =>
        this.dispatchEventToListeners('PersistentScrollSnapOverlayStateChanged', state),
    });
    // If the target is suspended, this happens on its resumption. The call relies on the debugger
    // model and the layout overlays, so both have to be set by now.
    if (!target.suspended()) {
      void this.resumeModel();
    }

    // An overlay can't outlive its node. The refresh also lets the saved highlights follow.
    this.#domModel.addEventListener('NodeRemoved', () => this.#persistent.refreshHighlights());
    this.#domModel.addEventListener('DocumentUpdated', () => {
      // The old node ids mean nothing in the new document, so the overlays are dropped first. They
      // stay saved, since restoring them for the new document depends on that.
      this.#persistent.hideAllInOverlayWithoutSave();
      if (!target.suspended()) {
        void this.#persistent.restoreHighlightsForDocument();
      }
    });
    if (!target.suspended()) {
      this.#restoreLayoutOverlays();
    }
    this.#windowControls = new WindowControlsOverlayEmulator(this.#domModel.cssModel());
  }

  /**
   * Draws in the target that the object comes from. Does nothing if that target has no overlay.
   */
  static highlightObjectAsDOMNode(object: RemoteObject): void {
    object.runtimeModel().target().model(OverlayModel)?.highlightInOverlay({object});
  }

  /**
   * Hides the highlight in a later task, to avoid flickering when the pointer moves from one highlighted item to the
   * next.
   */
  static hideDOMNodeHighlight(): void {
    for (const model of allModels()) {
      // Even a delay of 0 goes through the timer, which gives the next highlight the chance to
      // cancel it.
      model.delayedHideHighlight(0);
    }
  }

  /** Removes everything that is drawn over the pages, for example for a screenshot. */
  static async muteHighlight(): Promise<void> {
    // Disables the domain as a suspension would, though the targets themselves keep running.
    await Promise.all(allModels().map(model => model.suspendModel()));
  }

  /**
   * Enables the domain and sends the settings and layout overlays again. The document was kept, so
   * `postResumeModel()` isn't needed.
   */
  static async unmuteHighlight(): Promise<void> {
    await Promise.all(allModels().map(model => model.resumeModel()));
  }

  /**
   * The rectangle isn't tied to a target, so it is drawn over every page.
   */
  static highlightRect(rect: HighlightRect): void {
    for (const model of allModels()) {
      void model.highlightRect(rect);
    }
  }

  static clearHighlight(): void {
    for (const model of allModels()) {
      void model.clearHighlight();
    }
  }

  static setInspectNodeHandler(handler: ((node: DOMNode) => unknown) | null): void {
    OverlayModel.inspectNodeHandler = handler;
  }

  getDOMModel(): DOMModel {
    return this.#domModel;
  }

  getOverlayAgent(): OverlayApi {
    return this.overlayAgent;
  }

  override async suspendModel(): Promise<void> {
    // Comes first, so that a setting changed from now on sends nothing to a disabled domain. Its
    // value is read again on resumption.
    removeEventListeners(this.#renderingListeners);
    await this.overlayAgent.invoke_disable();
  }

  override async resumeModel(): Promise<void> {
    // The calls are made in this order, so the command to enable goes out before the first
    // setting, without waiting for its answer.
    await Promise.all([this.overlayAgent.invoke_enable(), this.wireAgentToSettings()]);
  }

  /** A suspension drops the document and thus the layout overlays. */
  override async postResumeModel(): Promise<void> {
    this.#restoreLayoutOverlays();
  }

  /** Asks for the document only if some are saved. */
  #restoreLayoutOverlays(): void {
    // Only a DOM model without a parent restores here.
    if (this.#persistent.hasSavedHighlights() && !this.#domModel.parentModel()) {
      void this.#persistent.restoreHighlightsForDocument();
    }
  }

  override dispose(): void {
    // A timer left running would still send a command after the model is gone.
    this.#cancelHide();
    removeEventListeners(this.#listeners);
    removeEventListeners(this.#renderingListeners);
    this.#persistent.dispose();
  }

  /** Sends all settings to a newly enabled backend, and keeps it up to date. */
  async wireAgentToSettings(): Promise<void> {
    // Calls may follow each other without a suspension in between. Listeners left from the last
    // one would send each change twice.
    removeEventListeners(this.#renderingListeners);
    for (const [name, send] of Object.entries(RENDERING_AIDS)) {
      const setting = moduleSetting<boolean>(name);
      // Reads the value when the setting changes, so this sends both on and off.
      this.#renderingListeners.push(setting.addChangeListener(() => void send(this.overlayAgent, setting.get())));
      // Aids are off in a newly enabled domain, so only those that are on need a command.
      if (setting.get()) {
        void send(this.overlayAgent, true);
      }
    }
    // The pause may have begun before the domain was enabled, in which case its event won't come
    // again.
    if (this.#debuggerModel?.isPaused()) {
      this.updatePausedInDebuggerMessage();
    }
    await this.overlayAgent.invoke_setShowViewportSizeOnResize({show: this.#showViewportSizeOnResize});
    // The target may have been disposed of while the command was under way.
    if (!this.target().isDisposed()) {
      this.#persistent.resetOverlay();
    }
  }

  setShowViewportSizeOnResize(show: boolean): void {
    if (show === this.#showViewportSizeOnResize) {
      return;
    }
    this.#showViewportSizeOnResize = show;
    // During a suspension the value is only remembered; `wireAgentToSettings()` sends it later.
    if (!this.target().suspended()) {
      void this.overlayAgent.invoke_setShowViewportSizeOnResize({show});
    }
  }

  /**
   * Works out whether the banner should be visible and tells the backend. After a pause, one more
   * command takes the banner away; from then on, nothing is sent until the next pause.
   */
  updatePausedInDebuggerMessage(): void {
    const show = Boolean(this.#debuggerModel?.isPaused()) && !moduleSetting('disable-paused-state-overlay').get();
    // Avoids the command for backends that never pause, because they may not support it.
    if (this.target().suspended() || !(show || this.#showsPausedMessage)) {
      return;
    }
    this.#showsPausedMessage = show;
    // A command without a message removes the banner.
    const message = show ? i18nString(UIStrings.pausedInDebugger) : undefined;
    void this.overlayAgent.invoke_setPausedInDebuggerMessage({message});
  }

  // Highlights.

  /** Null restores the highlighter that draws in the page. */
  setHighlighter(highlighter: Highlighter | null): void {
    // Applies from the next request on; what is already drawn isn't moved over.
    this.#highlighter = highlighter ?? this.#defaultHighlighter;
  }

  buildHighlightConfig(mode: HighlightMode = 'all', showDetailedTooltip = false): Protocol.Overlay.HighlightConfig {
    return buildHighlightConfig(mode, showDetailedTooltip);
  }

  highlightInOverlay(request: HighlightRequest, mode: HighlightMode = 'all', showInfo?: boolean): void {
    // Requests to hide are ignored as well, because they come through here too.
    if (this.#sourceOrderActive) {
      return;
    }
    this.#cancelHide();
    const config = this.buildHighlightConfig(mode);
    // The mode decides unless the caller does. An explicit false counts as a decision.
    config.showInfo = showInfo ?? config.showInfo;
    this.#highlighter.highlightInOverlay(request, config);
  }

  highlightInOverlayForTwoSeconds(request: HighlightRequest): void {
    // Has to come first: it cancels any pending hide, and would cancel the new one if the order
    // were reversed. A second call after 1.5 seconds thus keeps the highlight until 3.5 seconds.
    this.highlightInOverlay(request);
    this.delayedHideHighlight(2000);
  }

  /** Does nothing if the highlight is already about to be hidden. Any new highlight cancels this. */
  delayedHideHighlight(delay: number): void {
    this.#hideTimer ??= setTimeout(() => {
      // The highlight call below returns early while the source order is shown, without resetting
      // the timer. An old id left here would then block every later hide.
      this.#hideTimer = undefined;
      this.highlightInOverlay({clear: true});
    }, delay);
  }

  #cancelHide(): void {
    clearTimeout(this.#hideTimer);
    this.#hideTimer = undefined;
  }

  /**
   * Unlike node highlights, frames are highlighted even while the source order is shown.
   */
  highlightFrame(frameId: Protocol.Page.FrameId): void {
    this.#cancelHide();
    this.#highlighter.highlightFrame(frameId);
  }

  /**
   * Goes to the agent directly, so a replaced highlighter doesn't see it. By default, the fill has
   * 30% opacity and the outline 50%.
   */
  async highlightRect({x, y, width, height, color, outlineColor}: HighlightRect): Promise<void> {
    await this.overlayAgent.invoke_highlightRect({
      x,
      y,
      width,
      height,
      color: color ?? {r: 255, g: 0, b: 255, a: 0.3},
      outlineColor: outlineColor ?? {r: 255, g: 0, b: 255, a: 0.5},
    });
  }

  /**
   * Acts at once and in the page itself, without the timer or the highlighter.
   */
  async clearHighlight(): Promise<void> {
    await this.overlayAgent.invoke_hideHighlight();
  }

  highlightSourceOrderInOverlay(node: DOMNode): void {
    this.#sourceOrder.show(node);
  }

  hideSourceOrderInOverlay(): void {
    this.#sourceOrder.hide();
  }

  /**
   * Changes only how later highlights are treated. It draws and removes nothing.
   */
  setSourceOrderActive(active: boolean): void {
    this.#sourceOrderActive = active;
  }

  /** While the source order is shown, ordinary highlights are ignored. */
  sourceOrderModeActive(): boolean {
    return this.#sourceOrderActive;
  }

  // Picking.

  async setInspectMode(mode: Protocol.Overlay.InspectMode, showDetailedTooltip = true): Promise<void> {
    // The backend reports nodes by id, and `nodeForId()` can find them only in a document that has
    // been loaded.
    await this.#domModel.requestDocument();
    // Set before the event, because listeners may ask the model for its state.
    this.#inspectModeEnabled = mode !== 'none';
    this.dispatchEventToListeners('InspectModeWillBeToggled', this);
    await this.#highlighter.setInspectMode(mode, this.buildHighlightConfig('all', showDetailedTooltip));
  }

  inspectModeEnabled(): boolean {
    return this.#inspectModeEnabled;
  }

  nodeHighlightRequested({nodeId}: Protocol.Overlay.NodeHighlightRequestedEvent): void {
    const node = this.#domModel.nodeForId(nodeId);
    // A node that isn't known here is silently left out.
    if (node) {
      this.dispatchEventToListeners('HighlightNodeRequested', node);
    }
  }

  inspectNodeRequested({backendNodeId}: Protocol.Overlay.InspectNodeRequestedEvent): void {
    const deferredNode = new DeferredDOMNode(this.target(), backendNodeId);
    if (OverlayModel.inspectNodeHandler) {
      // Resolving takes time, so the exit event below may come before the handler is called. The
      // handler is read again then, as it may have been removed, and a node that can't be resolved
      // is skipped.
      deferredNode.resolve(node => node && OverlayModel.inspectNodeHandler?.(node));
    } else {
      void reveal(deferredNode);
    }
    this.dispatchEventToListeners('InspectModeExited');
  }

  screenshotRequested({viewport}: Protocol.Overlay.ScreenshotRequestedEvent): void {
    // Listeners get the area first and then learn that the mode has ended.
    this.dispatchEventToListeners('ScreenshotRequested', viewport);
    this.dispatchEventToListeners('InspectModeExited');
  }

  inspectModeCanceled(): void {
    this.dispatchEventToListeners('InspectModeExited');
  }

  // Persistent layout overlays.

  highlightGridInPersistentOverlay(nodeId: NodeId): void {
    this.#persistent.highlightGridInOverlay(nodeId);
  }

  /**
   * Node ids belong to one document. After a reload, ask with the new id of the element, even
   * though its overlay has been restored.
   */
  isHighlightedGridInPersistentOverlay(nodeId: NodeId): boolean {
    return this.#persistent.isGridHighlighted(nodeId);
  }

  hideGridInPersistentOverlay(nodeId: NodeId): void {
    this.#persistent.hideGridInOverlay(nodeId);
  }

  highlightFlexContainerInPersistentOverlay(nodeId: NodeId): void {
    this.#persistent.highlightFlexInOverlay(nodeId);
  }

  isHighlightedFlexContainerInPersistentOverlay(nodeId: NodeId): boolean {
    return this.#persistent.isFlexHighlighted(nodeId);
  }

  hideFlexContainerInPersistentOverlay(nodeId: NodeId): void {
    this.#persistent.hideFlexInOverlay(nodeId);
  }

  highlightScrollSnapInPersistentOverlay(nodeId: NodeId): void {
    this.#persistent.highlightScrollSnapInOverlay(nodeId);
  }

  isHighlightedScrollSnapInPersistentOverlay(nodeId: NodeId): boolean {
    return this.#persistent.isScrollSnapHighlighted(nodeId);
  }

  hideScrollSnapInPersistentOverlay(nodeId: NodeId): void {
    this.#persistent.hideScrollSnapInOverlay(nodeId);
  }

  highlightContainerQueryInPersistentOverlay(nodeId: NodeId): void {
    this.#persistent.highlightContainerQueryInOverlay(nodeId);
  }

  isHighlightedContainerQueryInPersistentOverlay(nodeId: NodeId): boolean {
    return this.#persistent.isContainerQueryHighlighted(nodeId);
  }

  hideContainerQueryInPersistentOverlay(nodeId: NodeId): void {
    this.#persistent.hideContainerQueryInOverlay(nodeId);
  }

  /**
   * Gives hexadecimal text such as #0000ff.
   */
  colorOfGridInPersistentOverlay(nodeId: NodeId): string {
    return this.#persistent.colorOfGrid(nodeId).asString('hex');
  }

  setColorOfGridInPersistentOverlay(nodeId: NodeId, text: string): void {
    const color = parse(text)?.asLegacyColor();
    // Text that isn't a colour leaves the old one in place, without an error.
    if (color) {
      this.#persistent.setColorOfGrid(nodeId, color);
      // The stored colour becomes visible only when the overlays are sent again.
      this.#persistent.resetOverlay();
    }
  }

  colorOfFlexInPersistentOverlay(nodeId: NodeId): string {
    return this.#persistent.colorOfFlex(nodeId).asString('hex');
  }

  setColorOfFlexInPersistentOverlay(nodeId: NodeId, text: string): void {
    const color = parse(text)?.asLegacyColor();
    // Follows the same rule as for grids: "blue" is stored and drawn, "no colour" is ignored.
    if (color) {
      this.#persistent.setColorOfFlex(nodeId, color);
      this.#persistent.resetOverlay();
    }
  }

  // Emulated hardware and window borders.

  showHingeForDualScreen(hinge: Hinge | null): void {
    if (!hinge) {
      // Without a configuration, the command removes the hinge.
      void this.overlayAgent.invoke_setShowHinge({});
      return;
    }
    const {x, y, width, height, contentColor, outlineColor} = hinge;
    void this.overlayAgent.invoke_setShowHinge({
      hingeConfig: {rect: {x, y, width, height}, contentColor, outlineColor},
    });
  }

  setWindowControlsPlatform(platform: string): void {
    // Only changes the configuration. Nothing is sent until the controls are toggled, so set the
    // platform and the theme colour before that.
    this.#windowControls.config.selectedPlatform = platform;
  }

  setWindowControlsThemeColor(color: string): void {
    this.#windowControls.config.themeColor = color;
  }

  /**
   * Gives the object in use, not a copy, so changes to it affect the next toggle.
   */
  getWindowControlsConfig(): Protocol.Overlay.WindowControlsOverlayConfig {
    return this.#windowControls.config;
  }

  /**
   * Whether the page has a style sheet in which the window controls can be emulated. Check this before toggling them.
   */
  hasStyleSheetText(url: string): Promise<boolean> {
    return this.#windowControls.initializeStyleSheetText(url);
  }

  async toggleWindowControlsToolbar(show: boolean): Promise<void> {
    // An empty request removes the controls.
    const request = show ? {windowControlsOverlayConfig: this.#windowControls.config} : {};
    // The backend draws the controls, while the emulated style gives the page's CSS the matching
    // title bar area. One without the other would leave the layout and the picture at odds.
    await Promise.all([
      this.overlayAgent.invoke_setShowWindowControlsOverlay(request),
      this.#windowControls.toggleEmulatedStyle(show),
    ]);
    // The viewport size isn't shown on resizing while the controls are visible.
    this.setShowViewportSizeOnResize(!show);
  }
}
