/*
 * Keeps a set of node ids for each kind of layout overlay and brings the backend and the saved
 * setting in line with those sets. Showing or hiding changes one set, sends all lists again,
 * saves, and then reports the change to a callback. The configs are built anew on each send, so
 * current colours and settings are used. Saving turns ids into node paths under the document's
 * URL; restoring empties the sets and turns the paths back into ids, asynchronously. A counter
 * shared by the restore runs lets a newer run stop an older one.
 */
import {IsolationModeHighlight} from '#core/common/color/ColorPalettes.ts';
import type {Legacy} from '#core/common/color/ColorValues.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {paletteColor} from './highlightConfig.ts';
import {OverlayColorCycler} from './OverlayColorCycler.ts';
import type {OverlayModel} from './OverlayModel.ts';

type NodeId = Protocol.DOM.NodeId;
type Owner = Pick<OverlayModel, 'getDOMModel' | 'getOverlayAgent' | 'setShowViewportSizeOnResize'>;

/** Settings store these texts, in this order. */
const KINDS = ['GRID', 'FLEX', 'CONTAINER_QUERY', 'SCROLL_SNAP', 'ISOLATED_ELEMENT'] as const;
export type HighlightType = (typeof KINDS)[number];

/**
 * The path is saved and not the node id, because an id is only valid for the loaded document,
 * while a path can be looked up again after a reload.
 */
export interface PersistentHighlightEntry {
  url: string;
  path: string;
  type: HighlightType;
}

export interface OverlayState {
  nodeId: NodeId;
  enabled: boolean;
}

export interface OverlayStateCallbacks {
  onGridOverlayStateChanged(state: OverlayState): void;
  onFlexOverlayStateChanged(state: OverlayState): void;
  onContainerQueryOverlayStateChanged(state: OverlayState): void;
  onScrollSnapOverlayStateChanged(state: OverlayState): void;
}

/**
 * Partial, because isolated elements have no callback: #report finds no entry for them and does
 * nothing.
 */
const CALLBACKS: Partial<Record<HighlightType, keyof OverlayStateCallbacks>> = {
  GRID: 'onGridOverlayStateChanged',
  FLEX: 'onFlexOverlayStateChanged',
  CONTAINER_QUERY: 'onContainerQueryOverlayStateChanged',
  SCROLL_SNAP: 'onScrollSnapOverlayStateChanged',
};

/**
 * buildGridHighlightConfig reads these settings. A setting that is added there must be listed here
 * too, or changing it won't redraw the grids until something else sends them.
 */
const GRID_SETTINGS = ['show-grid-line-labels', 'extend-grid-lines', 'show-grid-areas', 'show-grid-track-sizes'];

/**
 * The layout overlays that stay on until they are switched off. They are saved by document URL and node path, and are
 * restored when the document is loaded.
 */
export class PersistentOverlayHighlights {
  readonly #owner: Owner;
  readonly #callbacks: OverlayStateCallbacks;
  readonly #nodes: Record<HighlightType, Set<NodeId>> = {
    GRID: new Set(),
    FLEX: new Set(),
    CONTAINER_QUERY: new Set(),
    SCROLL_SNAP: new Set(),
    ISOLATED_ELEMENT: new Set(),
  };
  /** All overlays of a node have the same colour. */
  readonly #colors = new Map<NodeId, Legacy>();
  readonly #gridColors = new OverlayColorCycler();
  readonly #flexColors = new OverlayColorCycler();
  readonly #saved = Settings.instance().createListSetting<PersistentHighlightEntry>(
    'persistent-highlight-setting',
    {url: 'string', path: 'string', type: 'string'},
    'Local',
  );
  readonly #listeners: EventDescriptor[];
  #restoreCount = 0;

  constructor(owner: Owner, callbacks: OverlayStateCallbacks) {
    this.#owner = owner;
    this.#callbacks = callbacks;
    // One handler serves all four settings: it sends everything again, and the configs pick up the
    // new values. The descriptors are kept so that dispose can remove the listeners.
    this.#listeners = GRID_SETTINGS.map(name => moduleSetting(name).addChangeListener(this.resetOverlay, this));
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
  }

  /** On this or any other page. */
  hasSavedHighlights(): boolean {
    return this.#saved.get().length > 0;
  }

  highlightGridInOverlay(nodeId: NodeId): void {
    this.#show('GRID', nodeId);
  }

  hideGridInOverlay(nodeId: NodeId): void {
    this.#hide('GRID', nodeId);
  }

  isGridHighlighted(nodeId: NodeId): boolean {
    return this.#nodes.GRID.has(nodeId);
  }

  highlightFlexInOverlay(nodeId: NodeId): void {
    this.#show('FLEX', nodeId);
  }

  hideFlexInOverlay(nodeId: NodeId): void {
    this.#hide('FLEX', nodeId);
  }

  isFlexHighlighted(nodeId: NodeId): boolean {
    return this.#nodes.FLEX.has(nodeId);
  }

  highlightScrollSnapInOverlay(nodeId: NodeId): void {
    this.#show('SCROLL_SNAP', nodeId);
  }

  hideScrollSnapInOverlay(nodeId: NodeId): void {
    this.#hide('SCROLL_SNAP', nodeId);
  }

  isScrollSnapHighlighted(nodeId: NodeId): boolean {
    return this.#nodes.SCROLL_SNAP.has(nodeId);
  }

  highlightContainerQueryInOverlay(nodeId: NodeId): void {
    this.#show('CONTAINER_QUERY', nodeId);
  }

  hideContainerQueryInOverlay(nodeId: NodeId): void {
    this.#hide('CONTAINER_QUERY', nodeId);
  }

  isContainerQueryHighlighted(nodeId: NodeId): boolean {
    return this.#nodes.CONTAINER_QUERY.has(nodeId);
  }

  highlightIsolatedElementInOverlay(nodeId: NodeId): void {
    this.#show('ISOLATED_ELEMENT', nodeId);
  }

  hideIsolatedElementInOverlay(nodeId: NodeId): void {
    this.#hide('ISOLATED_ELEMENT', nodeId);
  }

  isIsolatedElementHighlighted(nodeId: NodeId): boolean {
    return this.#nodes.ISOLATED_ELEMENT.has(nodeId);
  }

  colorOfGrid(nodeId: NodeId): Legacy {
    return getWithDefault(this.#colors, nodeId, () => this.#gridColors.next());
  }

  /**
   * Only stores the colour; call resetOverlay afterwards to change an overlay that is already
   * visible. The map is shared with flex, so a node that is both gets this colour for both.
   */
  setColorOfGrid(nodeId: NodeId, color: Legacy): void {
    this.#colors.set(nodeId, color);
  }

  colorOfFlex(nodeId: NodeId): Legacy {
    return getWithDefault(this.#colors, nodeId, () => this.#flexColors.next());
  }

  setColorOfFlex(nodeId: NodeId, color: Legacy): void {
    this.#colors.set(nodeId, color);
  }

  /**
   * Adding an id twice leaves one entry in the set, but the lists are sent and the callback is
   * called again. The report comes last, so a callback already finds the new state here.
   */
  #show(kind: HighlightType, nodeId: NodeId): void {
    this.#nodes[kind].add(nodeId);
    this.#sendAndSave();
    this.#report(kind, nodeId, true);
  }

  /**
   * A node without this overlay is left alone: nothing is sent, saved or reported.
   */
  #hide(kind: HighlightType, nodeId: NodeId): void {
    if (this.#nodes[kind].delete(nodeId)) {
      this.#sendAndSave();
      this.#report(kind, nodeId, false);
    }
  }

  #sendAndSave(): void {
    this.updateHighlightsInOverlay();
    this.savePersistentHighlightSetting();
  }

  #report(kind: HighlightType, nodeId: NodeId, enabled: boolean): void {
    const callback = CALLBACKS[kind];
    if (callback) {
      this.#callbacks[callback]({nodeId, enabled});
    }
  }

  buildGridHighlightConfig(nodeId: NodeId): Protocol.Overlay.GridHighlightConfig {
    const base = this.colorOfGrid(nodeId);
    const color = base.toProtocolRGBA();
    // Three strengths of one colour: 0.1 fills the grid, 0.3 the gaps, and 0.8 draws the hatching
    // in them. Lines and borders use the colour as it is.
    const [background, gap, hatch] = [0.1, 0.3, 0.8].map(alpha => base.setAlpha(alpha).toProtocolRGBA());
    // A choice between numbers and names. With 'lineNames' both number flags are false; with a
    // value other than these two, all three flags are false.
    const labels = moduleSetting<string>('show-grid-line-labels').get();
    return {
      gridBorderColor: color,
      rowLineColor: color,
      columnLineColor: color,
      areaBorderColor: color,
      rowGapColor: gap,
      columnGapColor: gap,
      rowHatchColor: hatch,
      columnHatchColor: hatch,
      gridBackgroundColor: background,
      gridBorderDash: false,
      rowLineDash: true,
      columnLineDash: true,
      showGridExtensionLines: moduleSetting<boolean>('extend-grid-lines').get(),
      showPositiveLineNumbers: labels === 'lineNumbers',
      showNegativeLineNumbers: labels === 'lineNumbers',
      showLineNames: labels === 'lineNames',
      showAreaNames: moduleSetting<boolean>('show-grid-areas').get(),
      showTrackSizes: moduleSetting<boolean>('show-grid-track-sizes').get(),
    };
  }

  buildFlexContainerHighlightConfig(nodeId: NodeId): Protocol.Overlay.FlexContainerHighlightConfig {
    const color = this.colorOfFlex(nodeId).toProtocolRGBA();
    return {
      containerBorder: {color, pattern: 'dashed'},
      itemSeparator: {color, pattern: 'dotted'},
      lineSeparator: {color, pattern: 'dashed'},
      mainDistributedSpace: {hatchColor: color},
      crossDistributedSpace: {hatchColor: color},
    };
  }

  buildScrollSnapContainerHighlightConfig(): Protocol.Overlay.ScrollSnapContainerHighlightConfig {
    const color = paletteColor('GridBorder');
    return {
      snapAreaBorder: {color, pattern: 'dashed'},
      snapportBorder: {color},
      scrollMarginColor: paletteColor('Margin'),
      scrollPaddingColor: paletteColor('Padding'),
    };
  }

  buildContainerQueryContainerHighlightConfig(): Protocol.Overlay.ContainerQueryContainerHighlightConfig {
    const border = {color: paletteColor('LayoutLine'), pattern: 'dashed'} as const;
    return {containerBorder: border, descendantBorder: border};
  }

  buildIsolationModeHighlightConfig(): Protocol.Overlay.IsolationModeHighlightConfig {
    return {
      resizerColor: IsolationModeHighlight.Resizer.toProtocolRGBA(),
      resizerHandleColor: IsolationModeHighlight.ResizerHandle.toProtocolRGBA(),
      maskColor: IsolationModeHighlight.Mask.toProtocolRGBA(),
    };
  }

  /** Sends all five lists in full, with the current colours and settings. */
  updateHighlightsInOverlay(): void {
    // The lists replace what the backend shows, so there is no separate command for hiding: a
    // removed id is just missing from the next list, and an empty set sends an empty list.
    const {GRID, FLEX, SCROLL_SNAP, CONTAINER_QUERY, ISOLATED_ELEMENT} = this.#nodes;
    // While the window is resized, the label with its size would hide the overlays.
    this.#owner.setShowViewportSizeOnResize(![GRID, FLEX, CONTAINER_QUERY, ISOLATED_ELEMENT].some(({size}) => size));
    const agent = this.#owner.getOverlayAgent();
    void agent.invoke_setShowGridOverlays({
      gridNodeHighlightConfigs: Array.from(GRID, nodeId => ({
        nodeId,
        gridHighlightConfig: this.buildGridHighlightConfig(nodeId),
      })),
    });
    void agent.invoke_setShowFlexOverlays({
      flexNodeHighlightConfigs: Array.from(FLEX, nodeId => ({
        nodeId,
        flexContainerHighlightConfig: this.buildFlexContainerHighlightConfig(nodeId),
      })),
    });
    void agent.invoke_setShowScrollSnapOverlays({
      scrollSnapHighlightConfigs: Array.from(SCROLL_SNAP, nodeId => ({
        nodeId,
        scrollSnapContainerHighlightConfig: this.buildScrollSnapContainerHighlightConfig(),
      })),
    });
    void agent.invoke_setShowContainerQueryOverlays({
      containerQueryHighlightConfigs: Array.from(CONTAINER_QUERY, nodeId => ({
        nodeId,
        containerQueryContainerHighlightConfig: this.buildContainerQueryContainerHighlightConfig(),
      })),
    });
    void agent.invoke_setShowIsolatedElements({
      isolatedElementHighlightConfigs: Array.from(ISOLATED_ELEMENT, nodeId => ({
        nodeId,
        isolationModeHighlightConfig: this.buildIsolationModeHighlightConfig(),
      })),
    });
  }

  /** Updates the overlays after a colour or a setting has changed. */
  resetOverlay(): void {
    this.updateHighlightsInOverlay();
  }

  /** Removes overlays whose nodes are no longer in the page. */
  refreshHighlights(): void {
    let changed = false;
    // Deleting the current entry while looping over a Set is allowed and skips no other entry.
    for (const nodes of Object.values(this.#nodes)) {
      for (const nodeId of nodes) {
        if (!this.#owner.getDOMModel().nodeForId(nodeId)) {
          nodes.delete(nodeId);
          changed = true;
        }
      }
    }
    // Without this test each call would write the setting and send five lists for nothing. The
    // callbacks are not told about removed nodes.
    if (changed) {
      this.#sendAndSave();
    }
  }

  /**
   * The saved list keeps its entries, so restoreHighlightsForDocument can bring the overlays back.
   * Saving right after this call would drop them for the current URL.
   */
  hideAllInOverlayWithoutSave(): void {
    this.#clear();
    this.updateHighlightsInOverlay();
  }

  #clear(): void {
    for (const nodes of Object.values(this.#nodes)) {
      nodes.clear();
    }
  }

  /**
   * Replaces the entries of the current document and keeps those of other URLs. With three saved
   * entries, two of them for this URL, and one overlay now shown, the result is 1 + 1 = 2 entries.
   * A node with a grid and a flex overlay gives two entries with the same path.
   */
  savePersistentHighlightSetting(): void {
    const domModel = this.#owner.getDOMModel();
    const url = domModel.existingDocument()?.documentURL ?? '';
    const entries = this.#saved.get().filter(entry => entry.url !== url);
    for (const type of KINDS) {
      for (const nodeId of this.#nodes[type]) {
        const node = domModel.nodeForId(nodeId);
        if (node) {
          entries.push({url, path: node.path(), type});
        }
      }
    }
    this.#saved.set(entries);
  }

  async restoreHighlightsForDocument(): Promise<void> {
    // Loading the document starts this a second time. Only the latest run continues.
    const run = ++this.#restoreCount;
    this.#clear();
    const domModel = this.#owner.getDOMModel();
    const url = (await domModel.requestDocument())?.documentURL ?? '';
    // If a second run started during the wait, the count is 2 while this run's number is 1, and it
    // stops here.
    if (run !== this.#restoreCount) {
      return;
    }
    const restore = async ({path, type}: PersistentHighlightEntry) => {
      const node = domModel.nodeForId(await domModel.pushNodeByPathToFrontend(path));
      // The lookup waits too, so the run is checked again; otherwise ids of an older run would
      // land in the sets that the newer one has emptied. A path that leads to no node is skipped.
      if (node && run === this.#restoreCount) {
        this.#nodes[type].add(node.id);
        this.#report(type, node.id, true);
      }
    };
    // The setting declares the type as a plain string. For an unknown one, #nodes has no set, and
    // adding to it would throw.
    const entries = this.#saved.get().filter(entry => entry.url === url && KINDS.includes(entry.type));
    await Promise.all(entries.map(restore));
    // One send after all lookups, and no save: entries whose path was not found stay in the
    // setting until the next save for this URL.
    this.updateHighlightsInOverlay();
  }
}
