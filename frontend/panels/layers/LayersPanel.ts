/*
 * Joins the layer model of the outermost page with a list, a 3D view and a details pane, which
 * share the tree and the selection through #host. The model works while the panel is showing:
 * wasShown and willHide switch it, and targetAdded enables it for a page that comes later. Tree
 * changes pass through a throttler to update, while paints reach the views directly. A profile
 * request takes a snapshot, opens the profiler tab, and lets the profiler's images stand for the
 * layer until the tab is closed.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {Layer} from '#core/sdk/layers/LayerTreeBase.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {LayerDetailsView} from '#panels/layer_viewer/LayerDetailsView.ts';
import {Layers3DView} from '#panels/layer_viewer/Layers3DView.ts';
import {LayerTreeOutline} from '#panels/layer_viewer/LayerTreeOutline.ts';
import {LayerViewHost, type Selection} from '#panels/layer_viewer/LayerViewHost.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {PanelWithSidebar} from '#ui/legacy/views/Panel.ts';
import {LayerPaintProfilerView} from './LayerPaintProfilerView.ts';
import {LayerTreeModel} from './LayerTreeModel.ts';

const UIStrings = {
  details: 'Details',
  profiler: 'Profiler',
} as const;
const str_ = i18n.registerUIStrings('panels/layers/LayersPanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const DetailsViewTabs = Object.freeze({Details: 'details', Profiler: 'profiler'});

const UPDATE_INTERVAL = 100;

let instance: LayersPanel | undefined;

/** The compositor layers of the page: as a list, in space, and the selected one in detail. */
export class LayersPanel extends PanelWithSidebar implements Observer {
  /**
   * Comes first because the field initializers below pass it on.
   */
  readonly #host = new LayerViewHost();
  readonly #outline = new LayerTreeOutline(this.#host);
  readonly #view = new Layers3DView(this.#host);
  readonly #details = new LayerDetailsView(this.#host);
  readonly #split = new SplitWidget(false, true, 'layer-details-split-view-state');
  readonly #tabs = new TabbedPane();
  readonly #profiler = new LayerPaintProfilerView(url => void this.#showProfiledImage(url));
  readonly #throttler = new Throttler(UPDATE_INTERVAL);
  #model: LayerTreeModel | null = null;
  /**
   * The layer that receives the profiler's images; null before the first profile and after the
   * profiler tab is closed.
   */
  #profiledLayer: Layer | null = null;

  private constructor() {
    super('layers', 225);
    this.#outline.widget.show(this.panelSidebarElement());
    this.#split.show(this.mainElement());
    this.#split.setMainWidget(this.#view);
    this.#split.setSidebarWidget(this.#tabs);
    this.#tabs.appendTab(DetailsViewTabs.Details, i18nString(UIStrings.details), this.#details);
    // Hidden until there is a tree.
    this.splitWidget().hideSidebar();
    this.#split.hideSidebar();

    this.#outline.addEventListener('PaintProfilerRequested', this.#profile, this);
    this.#view.addEventListener('PaintProfilerRequested', this.#profile, this);
    this.#details.addEventListener('PaintProfilerRequested', this.#profile, this);
    this.#view.addEventListener('ScaleChanged', ({data}) => this.#profiler.setScale(data));
    this.#tabs.addEventListener('TabClosed', ({data}) => data.tabId === DetailsViewTabs.Profiler && this.#endProfile());
    TargetManager.instance().observeTargets(this, {scoped: true});
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): LayersPanel {
    if (!instance || forceNew) {
      instance = new LayersPanel();
    }
    return instance;
  }

  override focus(): void {
    this.#outline.focus();
  }

  override wasShown(): void {
    super.wasShown();
    this.#model?.enable();
  }

  override willHide(): void {
    void this.#model?.disable();
    super.willHide();
  }

  targetAdded(target: Target): void {
    // Targets nested in another one are skipped, so #model stays that of the top page.
    if (target !== target.outermostTarget()) {
      return;
    }
    this.#model = LayerTreeModel.forTarget(target);
    this.#model?.addEventListener('LayerTreeChanged', this.#treeChanged, this);
    this.#model?.addEventListener('LayerPainted', this.#layerPainted, this);
    // If the panel is hidden, wasShown enables the model later.
    if (this.#model && this.isShowing()) {
      this.#model.enable();
    }
  }

  targetRemoved(target: Target): void {
    const model = this.#model;
    // Removal of a nested target must not detach the page's model.
    if (model?.target() === target) {
      model.removeEventListener('LayerTreeChanged', this.#treeChanged, this);
      model.removeEventListener('LayerPainted', this.#layerPainted, this);
      void model.disable();
      this.#model = null;
    }
  }

  #treeChanged(): void {
    void this.#throttler.schedule(() => this.update());
  }

  update(): void {
    const tree = this.#model?.layerTree();
    // There is no tree until the model has been enabled, and none after a page change while it is
    // disabled; the views then keep what they show.
    if (!this.#model || !tree) {
      return;
    }
    this.splitWidget().showBoth();
    this.#split.showBoth();
    this.#host.setLayerTree(tree);
    const url = this.#model.target().model(ResourceTreeModel)?.mainFrame?.url;
    if (url) {
      this.element.setAttribute('test-current-url', url);
    }
  }

  #layerPainted({data: layer}: {data: Layer}): void {
    // Comparing objects works across updates, because the tree keeps the same object for a layer
    // whose id stays.
    if (this.#host.selection()?.layer === layer) {
      this.#details.update();
    }
    this.#view.updateLayerSnapshot(layer);
  }

  async #profile({data: selection}: {data: Selection}): Promise<void> {
    const record = await this.#view.snapshotForSelection(selection);
    // Without a snapshot no tab opens and an earlier profile stays as it is.
    if (!record) {
      return;
    }
    // Set before profile runs, since #showProfiledImage drops images while this is null.
    this.#profiledLayer = selection.layer;
    // The tab and its view are used again for the next layer; after a close the tab has to be
    // added anew.
    if (!this.#tabs.hasTab(DetailsViewTabs.Profiler)) {
      const title = i18nString(UIStrings.profiler);
      this.#tabs.appendTab(DetailsViewTabs.Profiler, title, this.#profiler, undefined, true, true);
    }
    this.#tabs.selectTab(DetailsViewTabs.Profiler);
    // The snapshot's reference passes to the view, which releases it.
    await this.#profiler.profile(record.snapshot);
  }

  async #showProfiledImage(url: string): Promise<void> {
    if (this.#profiledLayer) {
      await this.#view.showImageForLayer(this.#profiledLayer, url);
    }
  }

  #endProfile(): void {
    if (this.#profiledLayer) {
      this.#profiler.reset();
      // Called without a url, and before the field is cleared, since the layer is still needed
      // here.
      void this.#view.showImageForLayer(this.#profiledLayer);
      this.#profiledLayer = null;
    }
  }
}
