/*
 * Draws the width ranges of the primary page's media queries as rows of clickable bars. Style
 * sheet and media query events of the `CSSModel` go through the throttler to `#refetch`, which
 * asks the model for its queries and stores them sorted; `#render` rebuilds the bars from that
 * stored list. Scale and zoom changes skip the fetching and only redraw. While the widget is
 * hidden it neither starts a fetch nor draws, and `wasShown` makes up for both.
 */
import type {Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSMediaQueryExpression} from '#core/sdk/css/CSSMediaQuery.ts';
import {CSSModel} from '#core/sdk/css/CSSModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {MediaQueryUIModel, Section} from './MediaQueryUIModel.ts';
import styles from './mediaQueryInspector.css?inline';

const UIStrings = {
  revealInSourceCode: 'Reveal in source code',
} as const;
const str_ = i18n.registerUIStrings('panels/emulation/MediaQueryInspector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The page's breakpoints as bars, centred on the emulated screen. A click on a bar sets the width to one of its ends. */
export class MediaQueryInspector extends Widget implements SDKModelObserver<CSSModel> {
  readonly #getWidth: () => number;
  readonly #setWidth: (width: number) => void;
  readonly #throttler: Throttler;
  #scale = 1;
  #cssModel: CSSModel | null = null;
  #listeners: EventDescriptor[] = [];
  /** Sorted, without duplicates. */
  #queries: MediaQueryUIModel[] = [];

  constructor(getWidth: () => number, setWidth: (width: number) => void, throttler: Throttler) {
    super(true);
    this.registerRequiredCSS(styles);
    this.#getWidth = getWidth;
    this.#setWidth = setWidth;
    this.#throttler = throttler;
    this.contentElement.classList.add('media-inspector-view');
    this.contentElement.setAttribute('jslog', `${VisualLogging.mediaInspectorView().track({click: true})}`);
    TargetManager.instance().observeModels(CSSModel, this);
    ZoomManager.instance().addEventListener('ZoomChanged', () => this.#render());
  }

  modelAdded(cssModel: CSSModel): void {
    // Models of other targets are ignored, so the bars come from the primary page alone.
    if (cssModel.target() !== TargetManager.instance().primaryPageTarget()) {
      return;
    }
    // The listeners on the former model go first, otherwise its events would still start fetches.
    removeEventListeners(this.#listeners);
    this.#cssModel = cssModel;
    this.#listeners = (
      ['StyleSheetAdded', 'StyleSheetRemoved', 'StyleSheetChanged', 'MediaQueryResultChanged'] as const
    ).map(name => cssModel.addEventListener(name, () => this.#scheduleRefetch()));
  }

  modelRemoved(cssModel: CSSModel): void {
    // If a newer model has already taken over, the removal of the older one must not detach the
    // newer one's listeners.
    if (cssModel === this.#cssModel) {
      removeEventListeners(this.#listeners);
      this.#cssModel = null;
    }
  }

  setAxisTransform(scale: number): void {
    // Tiny differences left by floating-point arithmetic don't cause a redraw.
    if (Math.abs(scale - this.#scale) >= 1e-8) {
      this.#scale = scale;
      this.#render();
    }
  }

  override wasShown(): void {
    super.wasShown();
    // The scale may have changed while the bars were hidden.
    this.#render();
    // `#scheduleRefetch` drops events that come while the widget is hidden, so the stored queries
    // may be out of date.
    this.#scheduleRefetch();
  }

  #scheduleRefetch(): void {
    if (this.isShowing()) {
      void this.#throttler.schedule(() => this.#refetch());
    }
  }

  async #refetch(): Promise<void> {
    // Checked again here because the throttler may run this later, when the widget has been hidden
    // or the model removed.
    if (!this.isShowing() || !this.#cssModel) {
      return;
    }
    // One media rule can hold several queries; those without a usable width range give null, which
    // `?? []` leaves out. The sort must come before the filter, which compares a query only with
    // its direct predecessor: duplicates have to be neighbours, and a comparison of 0 drops the
    // later one.
    const queries = (await this.#cssModel.getMediaQueries())
      .flatMap(media =>
        (media.mediaList ?? []).flatMap(query => MediaQueryUIModel.createFromMediaQuery(media, query) ?? []),
      )
      .sort((a, b) => a.compareTo(b))
      .filter((query, index, all) => !index || query.compareTo(all[index - 1]));
    const isSame =
      queries.length === this.#queries.length && queries.every((query, index) => query.equals(this.#queries[index]));
    // Stored even if nothing changed: after a reload, equal queries belong to other style sheets.
    this.#queries = queries;
    if (!isSame) {
      this.#render();
    }
  }

  #render(): void {
    if (!this.isShowing()) {
      return;
    }
    this.contentElement.replaceChildren();
    // `Map.groupBy` keeps the order of first appearance, so the sorting in `#refetch` decides the
    // order of the rows and of the bars in a row.
    for (const section of Map.groupBy(this.#queries, query => query.section()).values()) {
      const row = this.contentElement.createChild('div', 'media-inspector-marker-container');
      // Queries with the same range share a bar, for example `0-600` for two rules with
      // `max-width: 600px`. One matching query is enough to show the bar as active, and `first`
      // can stand for the whole group where only the range matters.
      for (const group of Map.groupBy(section, query => `${query.minWidth()}-${query.maxWidth()}`).values()) {
        const [first] = group;
        const bar = row.createChild('div', 'media-inspector-bar');
        bar.classList.toggle('media-inspector-marker-inactive', !group.some(query => query.active()));
        bar.addEventListener('click', () => this.#onBarClicked(first));
        bar.addEventListener('contextmenu', event => this.#onContextMenu(event, first));
        this.#fillBar(bar, first);
      }
    }
  }

  #fillBar(bar: HTMLElement, query: MediaQueryUIModel): void {
    // Converts emulated pixels to the inspector's CSS pixels: at scale 0.5 and zoom 1.25 the
    // factor is 0.4, so a width of 600 takes 240px.
    const factor = this.#scale / ZoomManager.instance().zoomFactor();
    const min = query.minWidthExpression();
    const max = query.maxWidthExpression();
    /** Parts without a width share the free room. */
    const part = (className: string, width?: number) => {
      const element = bar.createChild('div', className);
      element.style.flex = width === undefined ? '1 1 0' : `0 0 ${width * factor}px`;
      return element;
    };
    const spacer = (width?: number) => part('media-inspector-marker-spacer', width);
    const marker = (
      className: string,
      width: number | undefined,
      left: CSSMediaQueryExpression | null,
      right: CSSMediaQueryExpression | null,
    ) => {
      const element = part(`media-inspector-marker ${className}`, width);
      Tooltip.install(element, query.mediaText());
      for (const [side, expression] of [
        ['left', left],
        ['right', right],
      ] as const) {
        if (expression) {
          element.createChild('span', `media-inspector-marker-label ${side}`).textContent =
            `${expression.value()}${expression.unit()}`;
        }
      }
    };

    // There is no upper end here, so both markers grow to the edges of the row and leave a gap of
    // `minWidth` in the middle.
    if (query.section() === Section.MIN) {
      marker('media-inspector-marker-min-width media-inspector-marker-min-width-left', undefined, null, min);
      spacer(query.minWidth());
      marker('media-inspector-marker-min-width media-inspector-marker-min-width-right', undefined, min, null);
      return;
    }
    spacer();
    if (query.section() === Section.MAX) {
      marker('media-inspector-marker-max-width', query.maxWidth(), max, max);
    } else {
      // The outer ends of the two halves lie `maxWidth` apart: 400 to 700 gives 150 + 400 + 150 =
      // 700. The free spacers on both sides are equally wide, which centres the bar.
      const half = (query.maxWidth() - query.minWidth()) / 2;
      marker('media-inspector-marker-min-max-width', half, max, min);
      spacer(query.minWidth());
      marker('media-inspector-marker-min-max-width', half, min, max);
    }
    spacer();
  }

  /**
   * Prefers the lower end, and takes the upper one if the width is already at the lower. For 400
   * to 700 at width 1000, the first click sets 400, the second 700 and the third 400 again. A
   * missing end is 0 and isn't chosen, since a query has at least one bound.
   */
  #onBarClicked(query: MediaQueryUIModel): void {
    const min = query.minWidth();
    const max = query.maxWidth();
    this.#setWidth(max && (!min || this.#getWidth() === min) ? max : min);
  }

  #onContextMenu(event: Event, bar: MediaQueryUIModel): void {
    if (!this.#cssModel?.isEnabled()) {
      return;
    }
    const locations = new Map<string, CSSLocation>();
    // Searches the current list by range instead of relying on the query held by the bar:
    // `#refetch` may replace the list without a redraw, and then the bar still holds an older
    // object.
    for (const query of this.#queries) {
      const rawLocation = query.dimensionsEqual(bar) && query.rawLocation();
      const location = rawLocation && CSSWorkspaceBinding.instance().rawLocationToUILocation(rawLocation);
      if (rawLocation && location) {
        // Lines and columns count from 0 in the location and from 1 in the label. The label is
        // also the map key, so queries at the same place give one menu item.
        const column = location.columnNumber === undefined ? '' : `:${location.columnNumber + 1}`;
        locations.set(`${location.uiSourceCode.url()}:${location.lineNumber + 1}${column}`, rawLocation);
      }
    }
    const menu = new ContextMenu(event);
    const subMenu = menu
      .defaultSection()
      .appendSubMenuItem(i18nString(UIStrings.revealInSourceCode), false, 'reveal-in-source-list');
    for (const label of [...locations.keys()].sort()) {
      subMenu
        .defaultSection()
        .appendItem(label, () => void reveal(locations.get(label)), {jslogContext: 'reveal-in-source'});
    }
    void menu.show();
  }
}
