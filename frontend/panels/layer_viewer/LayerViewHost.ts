/*
 * Holds one selection and one hover for a layer tree and passes changes to the registered views,
 * so that they mark the same thing. Views report user actions through `selectObject` and
 * `hoverObject`; the host drops a call that changes nothing, stores the new state and then calls
 * the views back. A hover also highlights the DOM node of the layer or of an ancestor. New trees
 * pass through the host too, which carries the selection across to them.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Layer, LayerTreeBase} from '#core/sdk/layers/LayerTreeBase.ts';
import type {SnapshotWithRect} from '#core/sdk/layers/PaintProfiler.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';

const UIStrings = {
  showInternalLayers: 'Show internal layers',
} as const;
const str_ = i18n.registerUIStrings('panels/layer_viewer/LayerViewHost', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A layer, or one of its scroll rectangles or snapshots. */
export interface Selection {
  readonly layer: Layer;
  readonly scrollRectIndex?: number;
  readonly snapshot?: SnapshotWithRect;
}

/**
 * Layers are compared by id, so objects from two frames of a trace count as the same layer, while
 * snapshots are compared by identity. Two nulls are equal.
 */
export function isSameSelection(a: Selection | null, b: Selection | null): boolean {
  return a?.layer.id() === b?.layer.id() && a?.scrollRectIndex === b?.scrollRectIndex && a?.snapshot === b?.snapshot;
}

export interface LayerView {
  hoverObject(selection: Selection | null): void;
  selectObject(selection: Selection | null): void;
  setLayerTree(tree: LayerTreeBase | null): void;
  /** Called when the selected layer has a new entry in the snapshot map. */
  layerSnapshotChanged?(): void;
}

export interface PaintProfilerEvents {
  PaintProfilerRequested: Selection;
}

/** The selection and hover state shared by the views of a layer tree. */
export class LayerViewHost {
  readonly showInternalLayersSetting = Settings.instance().createSetting('layers-show-internal-layers', false);
  readonly #views: LayerView[] = [];
  #layerSnapshotMap: ReadonlyMap<Layer, Selection> = new Map();
  #selected: Selection | null = null;
  #hovered: Selection | null = null;

  registerView(view: LayerView): void {
    this.#views.push(view);
  }

  /** The first snapshot of each layer whose paints are known. The 3D view sets it whenever it draws. */
  layerSnapshotMap(): ReadonlyMap<Layer, Selection> {
    return this.#layerSnapshotMap;
  }

  setLayerSnapshotMap(map: ReadonlyMap<Layer, Selection>): void {
    const layer = this.#selected?.layer;
    // Compared before the map is replaced, but the views are told afterwards, so that a view that
    // reads the map in its callback gets the new one.
    const hasChanged = layer && map.get(layer)?.snapshot !== this.#layerSnapshotMap.get(layer)?.snapshot;
    this.#layerSnapshotMap = map;
    if (hasChanged) {
      for (const view of this.#views) {
        view.layerSnapshotChanged?.();
      }
    }
  }

  /** Null releases the last tree. */
  setLayerTree(tree: LayerTreeBase | null): void {
    // A layer object that is still in the tree keeps its whole selection. Another object with the
    // same id is selected as a plain layer, without the old scroll rectangle or snapshot. If the
    // id is gone, the result is null.
    const inTree = (selection: Selection | null): Selection | null => {
      const layer = selection && tree?.layerById(selection.layer.id());
      return layer ? (layer === selection.layer ? selection : {layer}) : null;
    };
    const selected = inTree(this.#selected);
    this.hoverObject(inTree(this.#hovered));
    // The new object has the same id, so without this step the `selectObject(selected)` below
    // could take it for no change and leave the old object selected.
    if (selected !== this.#selected) {
      // In a trace, each frame has its own objects for the same layers.
      this.selectObject(null);
    }
    for (const view of this.#views) {
      view.setLayerTree(tree);
    }
    if (selected) {
      this.selectObject(selected);
    }
  }

  hoverObject(selection: Selection | null): void {
    if (isSameSelection(selection, this.#hovered)) {
      return;
    }
    this.#hovered = selection;
    const node = selection?.layer.nodeForSelfOrAncestor();
    if (node) {
      node.highlightForTwoSeconds();
    } else {
      OverlayModel.hideDOMNodeHighlight();
    }
    for (const view of this.#views) {
      view.hoverObject(selection);
    }
  }

  selectObject(selection: Selection | null): void {
    if (!isSameSelection(selection, this.#selected)) {
      this.#selected = selection;
      for (const view of this.#views) {
        // The field is read again for each view, so if a view changes the selection during the
        // loop, the rest hear the current one.
        view.selectObject(this.#selected);
      }
    }
  }

  selection(): Selection | null {
    return this.#selected;
  }

  showContextMenu(menu: ContextMenu, selection: Selection | null): void {
    const setting = this.showInternalLayersSetting;
    menu
      .defaultSection()
      .appendCheckboxItem(i18nString(UIStrings.showInternalLayers), () => setting.set(!setting.get()), {
        checked: setting.get(),
        jslogContext: setting.name,
      });
    const node = selection?.layer.nodeForSelfOrAncestor();
    if (node) {
      menu.appendApplicableItems(node);
    }
    void menu.show();
  }
}
