/*
 * Shows the size, memory, paint count, scroll regions and sticky position of the selected layer in
 * a table, or a placeholder when nothing is selected. The host passes the selection in through
 * selectObject; clicks on a scroll region go back to the host, while the paint profiler link
 * raises an event. Drawing is synchronous and uses what is known, whereas the compositing reasons
 * come later and cause a second drawing. That answer is kept along with its layer, so it can't
 * appear under another one.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {simpleSelector} from '#core/sdk/dom/nodeTexts.ts';
import type {Layer} from '#core/sdk/layers/LayerTreeBase.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {LayerView, LayerViewHost, PaintProfilerEvents, Selection} from './LayerViewHost.ts';
import styles from './layerViewer.css?inline';

/**
 * The capitalized keys at the end are looked up with the type of a scroll rectangle, so they must
 * stay equal to the protocol's names.
 */
const UIStrings = {
  noLayerSelected: 'No layer selected',
  selectALayer: 'Select a layer to see its details',
  size: 'Size',
  rect: '{PH1} × {PH2} (at {PH3}, {PH4})',
  compositingReasons: 'Compositing Reasons',
  none: 'n/a',
  memoryEstimate: 'Memory estimate',
  paintCount: 'Paint count',
  slowScrollRegions: 'Slow scroll regions',
  sticky: 'Sticky position constraint',
  stickyBox: 'Sticky Box',
  containingBlock: 'Containing Block',
  shiftingStickyBox: 'Nearest Layer Shifting Sticky Box',
  shiftingContainingBlock: 'Nearest Layer Shifting Containing Block',
  unnamed: 'unnamed',
  paintProfiler: 'Paint Profiler',
  NonFastScrollable: 'Non fast scrollable',
  TouchEventHandler: 'Touch event handler',
  WheelEventHandler: 'Wheel event handler',
  RepaintsOnScroll: 'Repaints on scroll',
  MainThreadScrollingReason: 'Main thread scrolling reason',
} as const;
const str_ = i18n.registerUIStrings('panels/layer_viewer/LayerDetailsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Puts the size before the position: x 10, y 20, width 300 and height 150 give '300 × 150 (at 10,
 * 20)'.
 */
function rectText({x, y, width, height}: Protocol.DOM.Rect): string {
  return i18nString(UIStrings.rect, {PH1: width, PH2: height, PH3: x, PH4: y});
}

/**
 * Joins the parts of the constraint with commas. A layer without a constraint gives an empty
 * string, so its table row stays but has no value.
 */
function stickyText(layer: Layer): string {
  const constraint = layer.stickyPositionConstraint();
  // Returns an array of one text or none, so that spreading it adds no empty part between the
  // commas. A layer without a node is called unnamed, but its id still tells it apart.
  const shifting = (title: string, by: Layer | null): string[] => {
    const node = by?.nodeForSelfOrAncestor();
    return by
      ? [`${i18nString(title)}: ${node ? simpleSelector(node) : `<${i18nString(UIStrings.unnamed)}>`} (${by.id()})`]
      : [];
  };
  return constraint
    ? [
        `${i18nString(UIStrings.stickyBox)} ${rectText(constraint.stickyBoxRect)}`,
        `${i18nString(UIStrings.containingBlock)} ${rectText(constraint.containingBlockRect)}`,
        ...shifting(UIStrings.shiftingStickyBox, constraint.nearestLayerShiftingStickyBox),
        ...shifting(UIStrings.shiftingContainingBlock, constraint.nearestLayerShiftingContainingBlock),
      ].join(', ')
    : '';
}

/** The properties of the selected layer. */
export class LayerDetailsView extends eventMixin<PaintProfilerEvents, typeof VBox>(VBox) implements LayerView {
  readonly #host: LayerViewHost;
  readonly #empty = new EmptyWidget(i18nString(UIStrings.noLayerSelected), i18nString(UIStrings.selectALayer));
  readonly #content: HTMLElement;
  #selection: Selection | null = null;
  /**
   * Holds the layer as well as the texts, because #render must know whether they belong to the
   * current selection.
   */
  #reasons: {layer: Layer; texts: string[]} | null = null;

  constructor(host: LayerViewHost) {
    super(true);
    this.#host = host;
    host.registerView(this);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.pane('layers-details')}`);
    this.#content = this.contentElement.createChild('div', 'layer-details');
  }

  /**
   * Does nothing, as the details follow the selection and not the pointer.
   */
  hoverObject(): void {}

  setLayerTree(): void {}

  selectObject(selection: Selection | null): void {
    this.#selection = selection;
    this.update();
  }

  /**
   * While hidden, update() draws but doesn't request the reasons, so they have to be requested
   * once the view appears.
   */
  override wasShown(): void {
    this.update();
  }

  /**
   * Draws again without requesting reasons; a new snapshot can make the paint profiler link
   * available.
   */
  layerSnapshotChanged(): void {
    this.#render();
  }

  /**
   * Draws at once, so the pane doesn't wait for the compositing reasons, and again when they
   * arrive.
   */
  update(): void {
    this.#render();
    const layer = this.#selection?.layer;
    if (layer && this.isShowing()) {
      void layer.requestCompositingReasons().then(texts => {
        // The selection may have changed during the request. If layer A is selected and then B, a
        // late answer for A is dropped; choosing another scroll rectangle of A keeps it valid.
        if (layer === this.#selection?.layer) {
          this.#reasons = {layer, texts};
          this.#render();
        }
      });
    }
  }

  #render(): void {
    const selection = this.#selection;
    // The table is cleared before the placeholder is shown, and the placeholder is detached again
    // below as soon as there is a selection.
    if (!selection) {
      render(nothing, this.#content);
      this.#empty.show(this.contentElement);
      return;
    }
    this.#empty.detach();
    const {layer} = selection;
    // Keep the last known reasons until the next answer: a layer may be painted many times a second.
    const reasons = this.#reasons?.layer === layer ? this.#reasons.texts : null;
    // Takes the template of the title and localizes it here, so callers pass a UIStrings entry and
    // not a finished text.
    const row = (title: string, value: unknown) => html`<tr><td>${i18nString(title)}</td><td>${value}</td></tr>`;
    // The index in scrollRects() identifies a region, both for the highlight and for the selection
    // sent on a click, so the list must not be filtered or sorted here. Index 0 is falsy and thus
    // gets no comma before it.
    const regions = layer.scrollRects().map(
      ({type, rect}, scrollRectIndex) => html`${scrollRectIndex ? ', ' : ''}<span
        class="scroll-rect ${scrollRectIndex === selection.scrollRectIndex ? 'active' : ''}"
        jslog=${VisualLogging.action('layers.select-object').track({click: true})}
        @click=${() => this.#host.selectObject({layer, scrollRectIndex})}>${i18nString(UIStrings[type])} ${rectText(rect)}</span>`,
    );
    // A selected snapshot takes precedence over the one the host knows for the layer. If there is
    // neither, painted is undefined and no link is drawn.
    const painted = selection.snapshot ? selection : this.#host.layerSnapshotMap().get(layer);
    const link =
      painted &&
      html`<button class="link" role="link"
      jslog=${VisualLogging.action('layers.paint-profiler').track({click: true, keydown: 'Enter'})}
      @click=${() => this.dispatchEventToListeners('PaintProfilerRequested', painted)}>${i18nString(UIStrings.paintProfiler)}</button>`;
    // Unknown reasons are null and leave their cell blank, while an empty answer shows 'n/a'. The
    // paint count row is left out entirely at 0.
    render(
      html`<table>
        ${row(UIStrings.size, rectText({x: layer.offsetX(), y: layer.offsetY(), width: layer.width(), height: layer.height()}))}
        ${row(UIStrings.compositingReasons, reasons?.length ? html`<ul>${reasons.map(reason => html`<li>${reason}</li>`)}</ul>` : reasons && i18nString(UIStrings.none))}
        ${row(UIStrings.memoryEstimate, bytesToString(layer.gpuMemoryUsage()))}
        ${layer.paintCount() ? row(UIStrings.paintCount, layer.paintCount()) : nothing}
        ${row(UIStrings.slowScrollRegions, regions)}
        ${row(UIStrings.sticky, stickyText(layer))}
      </table>${link}`,
      this.#content,
    );
  }
}
