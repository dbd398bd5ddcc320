/*
 * Shows the layers as a tree that stays in step with the host's hover and selection, above a line
 * with totals. Mouse events and row selections are reported to the host, while hoverObject and
 * selectObject apply a given state to the rows. A map from layer to row links the two directions
 * and is rebuilt on each update, which reuses existing row elements. Layers that draw nothing have
 * rows only if the setting for internal layers is on.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {simpleSelector} from '#core/sdk/dom/nodeTexts.ts';
import type {Layer, LayerTreeBase} from '#core/sdk/layers/LayerTreeBase.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import type {LayerView, LayerViewHost, PaintProfilerEvents, Selection} from './LayerViewHost.ts';
import styles from './layerViewer.css?inline';

const UIStrings = {
  layersTreePane: 'Layers Tree Pane',
  layerCount: '{PH1} layers',
  showPaintProfiler: 'Show Paint Profiler',
  dimensions: ' ({PH1} × {PH2})',
} as const;
const str_ = i18n.registerUIStrings('panels/layer_viewer/LayerTreeOutline', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

class LayerTreeElement extends TreeElement {
  readonly layer: Layer;
  readonly #host: LayerViewHost;

  constructor(layer: Layer, host: LayerViewHost) {
    super();
    this.layer = layer;
    this.#host = host;
  }

  /**
   * Builds the title anew, as size and node can change while the row lives on. A layer without a
   * node is named by its id, such as '#12'.
   */
  update(): void {
    const node = this.layer.nodeForSelfOrAncestor();
    const title = document.createElement('span');
    title.append(node ? simpleSelector(node) : `#${this.layer.id()}`);
    title.createChild('span', 'dimmed').textContent = i18nString(UIStrings.dimensions, {
      PH1: this.layer.width(),
      PH2: this.layer.height(),
    });
    this.title = title;
  }

  /**
   * Reports to the host if the user acted or the host has a different layer selected. A row that
   * merely follows the host's selection therefore doesn't report it back.
   */
  override onselect(selectedByUser?: boolean): boolean {
    // The row also follows a selected scroll rectangle or snapshot of its layer, which stays selected.
    if (selectedByUser || this.#host.selection()?.layer !== this.layer) {
      this.#host.selectObject({layer: this.layer});
    }
    return false;
  }
}

/** Lists the layers, with their number and their memory below. */
export class LayerTreeOutline extends ObjectWrapper<PaintProfilerEvents> implements LayerView {
  readonly widget = new VBox();
  readonly #host: LayerViewHost;
  readonly #outline = new TreeOutlineInShadow();
  readonly #summary: HTMLElement;
  /**
   * Holds just the layers that have a row at present, so a lookup for a filtered layer gives
   * undefined.
   */
  #rows = new Map<Layer, LayerTreeElement>();
  #tree: LayerTreeBase | null = null;
  /**
   * Remembered so that the highlight can be taken off without searching the tree.
   */
  #hoveredRow: LayerTreeElement | undefined;

  constructor(host: LayerViewHost) {
    super();
    this.#host = host;
    host.registerView(this);
    // The tree is kept in #tree, so a change of the setting can rebuild the rows without a new one
    // from the host.
    host.showInternalLayersSetting.addChangeListener(() => this.update());
    const {element} = this.#outline;
    element.classList.add('layer-tree', 'overflow-auto');
    this.#outline.registerRequiredCSS(styles);
    ARIAUtils.setLabel(this.#outline.contentElement, i18nString(UIStrings.layersTreePane));
    element.addEventListener('mousemove', event => host.hoverObject(this.#selectionAt(event)));
    element.addEventListener('mouseleave', () => host.hoverObject(null));
    // Listens in the capture phase, and so runs before listeners on the elements inside.
    element.addEventListener('contextmenu', event => this.#onContextMenu(event), true);
    this.widget.registerRequiredCSS(styles);
    this.widget.element.classList.add('layer-tree-wrapper');
    this.widget.element.append(element);
    this.#summary = this.widget.element.createChild('div', 'layer-summary');
  }

  focus(): void {
    this.#outline.focus();
  }

  /**
   * Gives null away from the rows, which ends the hover when the pointer moves over empty space.
   */
  #selectionAt(event: MouseEvent): Selection | null {
    const row = this.#outline.treeElementFromEvent(event);
    return row instanceof LayerTreeElement ? {layer: row.layer} : null;
  }

  #onContextMenu(event: MouseEvent): void {
    const selection = this.#selectionAt(event);
    const menu = new ContextMenu(event);
    // The profiler item needs a snapshot of the layer. The host shows the menu in either case,
    // also for a click beside the rows.
    if (selection && this.#host.layerSnapshotMap().has(selection.layer)) {
      menu
        .defaultSection()
        .appendItem(
          i18nString(UIStrings.showPaintProfiler),
          () => this.dispatchEventToListeners('PaintProfilerRequested', selection),
          {jslogContext: 'layers.paint-profiler'},
        );
    }
    this.#host.showContextMenu(menu, selection);
  }

  hoverObject(selection: Selection | null): void {
    this.#hoveredRow?.listItemElement.classList.remove('hovered');
    this.#hoveredRow = selection ? this.#rows.get(selection.layer) : undefined;
    this.#hoveredRow?.listItemElement.classList.add('hovered');
  }

  selectObject(selection: Selection | null): void {
    this.hoverObject(null);
    // No selection and a layer without a row are treated alike: whatever row was selected is
    // deselected.
    const row = selection && this.#rows.get(selection.layer);
    if (row) {
      row.revealAndSelect(true);
    } else {
      this.#outline.selectedTreeElement?.deselect();
    }
  }

  setLayerTree(tree: LayerTreeBase | null): void {
    this.#tree = tree;
    this.update();
  }

  /** Reuses the rows, so expansion, selection and scroll offset stay. */
  update(): void {
    const showsInternal = this.#host.showInternalLayersSetting.get();
    // The content root is preferred as the default selection even when internal layers are shown
    // and the listing starts at the real root. With no tree both are undefined, all rows go and
    // the summary counts 0.
    const first = this.#tree?.contentRoot() ?? this.#tree?.root();
    const start = showsInternal ? this.#tree?.root() : first;
    // Read before any row changes, because removing or moving the selected row deselects it and
    // the choice must be restored at the end.
    const selected = this.#host.selection()?.layer;
    const old = this.#rows;
    const rows = new Map<Layer, LayerTreeElement>();
    this.#rows = rows;
    const remove = (row: LayerTreeElement): void => {
      // Otherwise the selection would move on to a neighbour.
      const selectedRow = this.#outline.selectedTreeElement;
      if (selectedRow?.hasAncestorOrSelf(row)) {
        selectedRow.deselect();
      }
      row.parent?.removeChild(row);
    };
    // A layer without a row hands its parent row on to its children. If A draws, its child B
    // doesn't and B's child C does, C sits under A; with internal layers shown, it sits under B.
    const visit = (layer: Layer, parent: TreeElement): void => {
      let row: LayerTreeElement | undefined;
      if (showsInternal || layer.drawsContent()) {
        row = old.get(layer) ?? new LayerTreeElement(layer, this.#host);
        rows.set(layer, row);
        row.update();
        // A row is detached only when its parent differs, so an unchanged row keeps its place and
        // state. A new row has no parent yet and is simply appended.
        if (row.parent !== parent) {
          remove(row);
          parent.appendChild(row);
        }
      }
      for (const child of layer.children()) {
        visit(child, row ?? parent);
      }
      // Limited to new rows, so one that the user collapsed is not opened again by the next
      // update.
      if (!old.has(layer) && (layer === start || !layer.drawsContent())) {
        row?.expand();
      }
    };
    if (start) {
      visit(start, this.#outline.rootElement());
    }
    // Runs after the visit, when rows still in use have been moved out from under the ones that
    // go. In the example above, C is under A again before B is removed.
    for (const [layer, row] of old) {
      if (!rows.has(layer)) {
        remove(row);
      }
    }
    // A surviving selection is left alone. Otherwise the host's layer is tried first and then the
    // default one; if neither has a row, nothing is selected.
    if (!this.#outline.selectedTreeElement) {
      ((selected && rows.get(selected)) || (first && rows.get(first)))?.revealAndSelect(true);
    }

    this.#summary.removeChildren();
    // Counts rows and not layers of the tree: of five layers, two of them hidden for drawing
    // nothing, it reports 3. The memory sum covers the same rows.
    this.#summary.createChild('span').textContent = i18nString(UIStrings.layerCount, {PH1: rows.size});
    this.#summary.createChild('span').textContent = bytesToString(
      rows.keys().reduce((sum, layer) => sum + layer.gpuMemoryUsage(), 0),
    );
  }
}
