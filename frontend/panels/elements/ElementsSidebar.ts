/*
 * Arranges the tabs beside or below the DOM tree around panes that exist once but are needed in
 * more than one place. A selected tab or a change of the inner split leads to #placePanes, which
 * moves the Computed pane and the box model to where they are needed. updatePosition turns the
 * outer split according to the setting and the window's width. Dragging with the mouse in a pane
 * enlarges it until the drag ends, so that a selection can reach past its edge.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import type {TabbedLocation} from '#ui/legacy/views/TabbedLocation.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ComputedStyleModel} from './ComputedStyleModel.ts';
import {ComputedStyleWidget} from './computed/ComputedStyleWidget.ts';
import {MetricsSidebarPane} from './sidebars/MetricsSidebarPane.ts';
import {StylesSidebarPane} from './styles/StylesSidebarPane.ts';

const UIStrings = {
  styles: 'Styles',
  computed: 'Computed',
  showComputed: 'Show Computed Styles sidebar',
  hideComputed: 'Hide Computed Styles sidebar',
  computedShown: 'Computed Styles sidebar shown',
  computedHidden: 'Computed Styles sidebar hidden',
  sidePanelToolbar: 'Side panel toolbar',
  sidePanelContent: 'Side panel content',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/ElementsSidebar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In windows up to this width, the sidebar lies below the tree. */
const MAX_NARROW_WIDTH = 680;
const SELECTION_REACH = 1_000_000;

function createWrapper(context: string): VBox {
  const wrapper = new VBox();
  wrapper.element.classList.add('style-panes-wrapper');
  wrapper.element.setAttribute('jslog', `${VisualLogging.pane(context).track({resize: true})}`);
  return wrapper;
}

/** The tabs beside or below the DOM tree: Styles, Computed and the views that are registered for the sidebar. */
export class ElementsSidebar {
  /**
   * Shared by the Styles, Computed and box model panes, so it must stay above the fields that take
   * it: initializers run in order.
   */
  readonly #model = new ComputedStyleModel();
  readonly stylesWidget = new StylesSidebarPane(this.#model);
  readonly computedStyleWidget = new ComputedStyleWidget(this.#model);
  readonly location: TabbedLocation;

  readonly #metrics = new MetricsSidebarPane(this.#model);
  readonly #outerSplit: SplitWidget;
  /** The Styles pane, with the Computed pane beside it if the user has opened that. */
  readonly #innerSplit = new SplitWidget(true, true, 'elements.styles.sidebar.width', 100);
  readonly #stylesWrapper = createWrapper('styles');
  readonly #computedWrapper = createWrapper('computed');
  readonly #stylesView = new SimpleView(i18nString(UIStrings.styles), false, 'styles');
  readonly #computedView = new SimpleView(i18nString(UIStrings.computed), false, 'computed');
  readonly #position = moduleSetting<string>('sidebar-position');
  /**
   * Undefined until a position is first applied, so that neither result equals it and the first
   * layout isn't skipped as unchanged.
   */
  #isBeside?: boolean;
  #hasMatchedStyles = false;

  constructor(outerSplit: SplitWidget) {
    this.#outerSplit = outerSplit;
    this.stylesWidget.show(this.#stylesWrapper.element);
    this.computedStyleWidget.show(this.#computedWrapper.element);
    for (const {element} of [this.#stylesWrapper, this.#computedWrapper]) {
      element.addEventListener('mousedown', event => this.#widenWhileSelecting(element, event), true);
    }

    const split = this.#innerSplit;
    split.setMainWidget(this.#stylesWrapper);
    // The sidebar is hidden before saving is enabled, so this default isn't stored as the user's
    // choice. The listener follows after both, because #placePanes needs the location that is
    // created further down.
    split.hideSidebar();
    split.enableShowModeSaving();
    split.addEventListener('ShowModeChanged', () => this.#placePanes());
    split.show(this.#stylesView.element);
    void this.stylesWidget
      .once('InitialUpdateCompleted')
      .then(() =>
        this.stylesWidget.appendToolbarItem(
          split.createShowHideSidebarButton(
            i18nString(UIStrings.showComputed),
            i18nString(UIStrings.hideComputed),
            i18nString(UIStrings.computedShown),
            i18nString(UIStrings.computedHidden),
            'computed-styles',
          ),
        ),
      );
    this.stylesWidget.addEventListener('StylesUpdateCompleted', ({data}) => {
      this.#hasMatchedStyles = data.hasMatchedStyles;
      this.#updateMetricsVisibility();
    });

    const manager = ViewManager.instance();
    this.location = manager.createTabbedLocation(
      () => void manager.showView('elements'),
      'styles-pane-sidebar',
      true,
      true,
    );
    const tabs = this.location.tabbedPane();
    const keydown = 'ArrowUp|ArrowLeft|ArrowDown|ArrowRight|Enter|Space';
    tabs.headerElement().setAttribute('jslog', `${VisualLogging.toolbar('sidebar').track({keydown})}`);
    ARIAUtils.markAsNavigation(tabs.headerElement());
    ARIAUtils.setLabel(tabs.headerElement(), i18nString(UIStrings.sidePanelToolbar));
    ARIAUtils.markAsComplementary(tabs.tabbedPaneContentElement());
    ARIAUtils.setLabel(tabs.tabbedPaneContentElement(), i18nString(UIStrings.sidePanelContent));
    tabs.addEventListener('TabSelected', () => this.#placePanes());
    this.location.appendView(this.#stylesView);
    this.location.appendView(this.#computedView);
    this.location.appendApplicableItems('elements-sidebar');
    this.#placePanes();

    this.#position.addChangeListener(() => this.updatePosition());
    this.updatePosition();
    outerSplit.setSidebarWidget(tabs);
  }

  async revealProperty(property: CSSProperty): Promise<void> {
    this.location.reveal();
    await this.location.showView(this.#stylesView);
    this.stylesWidget.revealProperty(property);
  }

  updatePosition(): void {
    const tabs = this.location.tabbedPane();
    const position = this.#position.get();
    // With 'auto', a width of 680 puts the sidebar below the tree and 681 beside it. 'right'
    // ignores the width, and other values mean below.
    const isBeside =
      position === 'right' || (position === 'auto' && InspectorView.instance().element.offsetWidth > MAX_NARROW_WIDTH);
    // Moving the frame of an extension would reload it.
    if (isBeside === this.#isBeside || tabs.shouldHideOnDetach()) {
      // #isBeside keeps its old value here, so a later call can still make a move that an
      // extension's tab has held up.
      return;
    }
    this.#isBeside = isBeside;
    this.#outerSplit.setVertical(isBeside);
    this.#outerSplit.toggleResizer(tabs.headerElement(), !isBeside);
    this.stylesWidget.showToolbarPane(null, null);
  }

  /** There is only one Computed pane and one box model, so they are moved to the visible tab. */
  #placePanes(): void {
    const isComputedTab = this.location.tabbedPane().selectedTabId === 'computed';
    if (isComputedTab) {
      this.#computedWrapper.show(this.#computedView.element);
    } else {
      // Given to the split even while its sidebar is hidden, so that the pane is there when the
      // user opens it.
      this.#innerSplit.setSidebarWidget(this.#computedWrapper);
    }
    if (isComputedTab || this.#innerSplit.showMode() === 'Both') {
      this.#metrics.show(this.#computedWrapper.element, this.computedStyleWidget.element);
    } else {
      this.#metrics.show(this.#stylesWrapper.element);
    }
    // Comes after the move, since the result depends on which wrapper now holds the box model.
    this.#updateMetricsVisibility();
  }

  #updateMetricsVisibility(): void {
    // In the Computed pane the box model stays visible; under Styles it goes away for a node
    // without matched styles.
    this.#metrics.toggleVisibility(this.#hasMatchedStyles || this.#metrics.parentWidget() === this.#computedWrapper);
  }

  /** A press alone changes nothing: open tooltips would lose their place beside what they describe. */
  #widenWhileSelecting(element: HTMLElement, press: MouseEvent): void {
    const isInTooltip = press.composedPath().some(each => each instanceof HTMLElement && each.popover);
    if (press.button !== 0 || isInTooltip) {
      return;
    }
    const listening = new AbortController();
    let restore: (() => void) | undefined;
    const onEvent = (event: Event): void => {
      // Moves with a button down widen the pane once, as ??= keeps the first result. A move
      // without buttons means that the release went unseen, perhaps outside the window, and ends
      // it like mouseup. The blur of an element is ignored; only the window's own counts.
      if (event.type === 'mousemove' && (event as MouseEvent).buttons) {
        restore ??= this.#widen(element);
      } else if (event.type !== 'blur' || event.target === window) {
        listening.abort();
        restore?.();
      }
    };
    for (const type of ['blur', 'visibilitychange', 'contextmenu', 'dragstart', 'mouseup', 'mousemove']) {
      // Capturing lets the window see these events before a handler further in can stop them, and
      // an element's blur doesn't bubble at all.
      window.addEventListener(type, onEvent, {capture: true, signal: listening.signal});
    }
  }

  /**
   * Extends a pane far to the left, so that text can be selected past its left edge. As a popover it lies above the
   * tree, and the containers around it don't clip it. Returns what takes it back.
   */
  #widen(element: HTMLElement): () => void {
    const {top, left, width, height} = element.getBoundingClientRect();
    // Becoming a popover can lose the scroll position, so it is noted here and set again once the
    // pane is shown.
    const {scrollTop} = element;
    const splitClasses = this.#outerSplit.element.classList;
    splitClasses.add('disable-resizer-for-elements-hack');
    // The padding makes up for the shift, so the content stays put. For a pane at left 700 and 325
    // wide, the box starts at -999,300 and is 1,000,325 wide; with 1,000,000 of padding inside,
    // the content still spans 700 to 1,025.
    element.style.cssText = `inset: ${top}px auto auto ${left - SELECTION_REACH}px; box-sizing: border-box; height: ${height}px;
      width: ${width + SELECTION_REACH}px; padding: 0 0 0 ${SELECTION_REACH}px; margin: 0; border: 0; background: none;
      color: inherit`;
    // A manual popover isn't closed by clicks elsewhere or Escape, so it lasts until the returned
    // function runs.
    element.popover = 'manual';
    element.showPopover();
    element.scrollTop = scrollTop;
    return () => {
      splitClasses.remove('disable-resizer-for-elements-hack');
      // Unsetting popover also closes it, which returns the pane to its place in the layout.
      // Clearing cssText drops every inline style, so the wrapper must not depend on others.
      element.popover = null;
      element.style.cssText = '';
    };
  }
}
