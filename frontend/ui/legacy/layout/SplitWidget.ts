/*
 * Arranges a main widget and a sidebar around a draggable divider and wraps the result in a custom
 * element. A wanted size, whether from a setting, a default, a caller or a drag, is kept apart
 * from the size in force: it is checked against the children's constraints, written as inline
 * pixel styles and then announced. An applied size of -1 makes the next layout write the styles
 * again even if the number comes out the same. A change of show mode first brings a running slide
 * to its end, so two slides do not overlap.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Constraints} from '#ui/legacy/dom/Geometry.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {Widget, WidgetElement} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type ResizerEvents, SimpleResizerWidget} from './ResizerWidget.ts';
import styles from './splitWidget.css?inline';

/**
 * These strings are stored in the setting once show mode saving is on. A renamed value would match
 * no case when an old setting is restored.
 */
export type ShowMode = 'Both' | 'OnlyMain' | 'OnlySidebar';

export interface SplitWidgetEvents {
  /** In CSS pixels. */
  SidebarSizeChanged: number;
  /**
   * Sent each time a mode is applied, even if it equals the current one.
   */
  ShowModeChanged: ShowMode;
}

interface SavedState {
  /**
   * In device-independent pixels. 0 means that no size was chosen, so the default applies.
   */
  size: number;
  /**
   * Missing until show mode saving is enabled; the current mode is used in its place.
   */
  showMode?: ShowMode;
}
type SavedStates = Partial<Record<'vertical' | 'horizontal', SavedState>>;

const DEFAULT_SIDEBAR_SIZE = 200;
/**
 * Stands in for a minimum or preferred size of 0, so that a child without constraints still keeps
 * some room.
 */
const MIN_PANE_SIZE = 20;
/**
 * In CSS pixels. The two are stacked if the width is at most this and the height at least this.
 */
const AUTO_ADJUST_THRESHOLD = 600;
const SLIDE_MS = 50;

/**
 * A main widget and a sidebar with a divider between them: side by side when vertical, else one above the other.
 * The sidebar's size is kept for each orientation, in device-independent pixels, so that it survives a change of zoom.
 */
export class SplitWidget extends eventMixin<SplitWidgetEvents, typeof Widget>(Widget) {
  readonly #sidebarPane: HTMLElement;
  readonly #mainPane: HTMLElement;
  readonly #resizerElement: HTMLElement;
  /**
   * One resizer serves the divider and the handles installed by callers, so enabling or disabling
   * it affects them together.
   */
  readonly #resizer = new SimpleResizerWidget();
  readonly #constraintsInDip: boolean;
  readonly #setting: Setting<SavedStates> | null;
  /**
   * The divider's thickness, measured on first use. It is null after a change of orientation,
   * because the other offset dimension then counts.
   */
  #resizerSize: number | null = null;
  #defaultSidebarWidth: number;
  #defaultSidebarHeight: number;
  /**
   * Drag offsets are added to this and not to the current size, so moves that the constraints cut
   * off do not add up.
   */
  #resizeStartSizeDIP = 0;

  /** Along the split and across it, in CSS pixels; 0 until measured. */
  #totalSizeCSS = 0;
  #totalSizeOtherDimensionCSS = 0;
  #mainWidget: Widget | null = null;
  #sidebarWidget: Widget | null = null;
  /** Set while the split itself detaches a child temporarily. */
  #detaching = false;

  #isVertical: boolean;
  #secondIsSidebar: boolean;
  #autoAdjustOrientation = false;
  /**
   * While this is set, the sidebar's minimum replaces whatever size is wanted.
   */
  #sidebarMinimized = false;
  /** The applied size; -1 if it must be applied again. */
  #sidebarSizeDIP = -1;
  /** What is wanted; 0 for the default. */
  #savedSidebarSizeDIP = 0;
  /** The room that the last drag left for the main widget, for each orientation. */
  readonly #draggedMainSizeDIP: {vertical?: number; horizontal?: number} = {};
  #showMode: ShowMode = 'Both';
  #savedShowMode: ShowMode = 'Both';
  #shouldSaveShowMode = false;

  /**
   * 0 when no frame is requested.
   */
  #animationFrame = 0;
  /**
   * Work put off until the slide ends. #cancelAnimation runs it, whether the slide finished or was
   * interrupted.
   */
  #animationCallback: (() => void) | null = null;

  #showHideSidebarButton: ToolbarButton | null = null;
  #buttonTexts = {showTitle: '', hideTitle: '', shown: '', hidden: ''};

  /** A default size between 0 and 1 is a part of the whole. */
  constructor(
    isVertical = false,
    secondIsSidebar = false,
    settingName?: string,
    defaultSidebarWidth = DEFAULT_SIDEBAR_SIZE,
    defaultSidebarHeight = defaultSidebarWidth,
    constraintsInDip = false,
    element?: HTMLElement,
  ) {
    super(true, undefined, element);
    this.element.classList.add('split-widget');
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('shadow-split-widget');
    this.#sidebarPane = this.#createPane('sidebar');
    this.#mainPane = this.#createPane('main');
    this.#resizerElement = this.contentElement.createChild('div', 'shadow-split-widget-resizer');
    this.#defaultSidebarWidth = defaultSidebarWidth;
    this.#defaultSidebarHeight = defaultSidebarHeight;
    this.#constraintsInDip = constraintsInDip;
    // Without a name there is no setting, and sizes last only as long as this widget and its
    // orientation.
    this.#setting = settingName ? Settings.instance().createSetting<SavedStates>(settingName, {}) : null;

    this.#resizer.addEventListener('ResizeStart', this.#onResizeStart, this);
    this.#resizer.addEventListener('ResizeUpdatePosition', this.#onResizeUpdate, this);
    this.#resizer.addEventListener('ResizeEnd', this.#onResizeEnd, this);

    this.#secondIsSidebar = secondIsSidebar;
    // The panes were created with the sidebar first, so the main pane has to move in front for the
    // opposite order.
    if (secondIsSidebar) {
      this.contentElement.insertBefore(this.#mainPane, this.#sidebarPane);
    }
    this.#isVertical = isVertical;
    // Runs after the setting is assigned, because it reads the size remembered for this
    // orientation.
    this.#applyOrientation();
    this.installResizer(this.#resizerElement);
  }

  #createPane(name: 'sidebar' | 'main'): HTMLElement {
    const pane = this.contentElement.createChild(
      'div',
      `shadow-split-widget-contents shadow-split-widget-${name} vbox`,
    );
    const slot = pane.createChild('slot');
    slot.name = name;
    // Children that markup puts into a slot arrive here. Only the first assigned node counts, and
    // an emptied slot changes nothing, so a child taken out while its side is hidden is not
    // forgotten. The setters ignore a widget they already hold.
    slot.addEventListener('slotchange', () => {
      const element = slot.assignedNodes()[0];
      if (element instanceof HTMLElement) {
        const widget = Widget.getOrCreateWidget(element);
        if (name === 'main') {
          this.setMainWidget(widget);
        } else {
          this.setSidebarWidget(widget);
        }
      }
    });
    return pane;
  }

  // Orientation and sides

  isVertical(): boolean {
    return this.#isVertical;
  }

  setVertical(isVertical: boolean): void {
    if (this.#isVertical === isVertical) {
      return;
    }
    this.#isVertical = isVertical;
    this.#applyOrientation();
    // When the split is not showing, wasShown does the layout later.
    if (this.isShowing()) {
      this.#updateLayout();
    }
  }

  /**
   * Drops what belonged to the previous orientation: the divider's thickness, the applied size and
   * the wanted size. The wanted size comes from the setting, or becomes 0 so that the default
   * applies. Callers lay out afterwards.
   */
  #applyOrientation(): void {
    this.contentElement.classList.toggle('vbox', !this.#isVertical);
    this.contentElement.classList.toggle('hbox', this.#isVertical);
    this.#resizerSize = null;
    this.#sidebarSizeDIP = -1;
    this.#savedSidebarSizeDIP = this.#stateForOrientation()?.size || 0;
    // Each orientation has its own remembered mode, so turning the split can also show or hide a
    // side.
    if (this.#shouldSaveShowMode) {
      this.#restoreAndApplyShowMode();
    }
    this.#updateShowHideSidebarButton();
    // Side by side means dragging horizontally, hence the negation.
    this.#resizer.setVertical(!this.#isVertical);
    this.invalidateConstraints();
  }

  /** Lets the split choose by its own proportions. */
  setAutoAdjustOrientation(autoAdjustOrientation: boolean): void {
    this.#autoAdjustOrientation = autoAdjustOrientation;
    this.#maybeAutoAdjustOrientation();
  }

  #maybeAutoAdjustOrientation(): void {
    if (this.#autoAdjustOrientation) {
      // The totals are stored along and across the split, so they are mapped back to width and
      // height here. At 500 by 800 the two are stacked; at 500 by 500 they are side by side, as
      // they are while both totals are still 0.
      const [width, height] = this.#isVertical
        ? [this.#totalSizeCSS, this.#totalSizeOtherDimensionCSS]
        : [this.#totalSizeOtherDimensionCSS, this.#totalSizeCSS];
      this.setVertical(!(width <= AUTO_ADJUST_THRESHOLD && height >= AUTO_ADJUST_THRESHOLD));
    }
  }

  isSidebarSecond(): boolean {
    return this.#secondIsSidebar;
  }

  setSecondIsSidebar(secondIsSidebar: boolean): void {
    if (secondIsSidebar === this.#secondIsSidebar) {
      return;
    }
    // A pane with frames is not moved, because moved frames reload.
    if (!this.#mainWidget?.shouldHideOnDetach()) {
      // From sidebar, main, divider, placing the main pane before the sidebar gives main, sidebar,
      // divider. Placing it before the divider restores the first order. The other branch reaches
      // the same two orders by moving the sidebar.
      this.contentElement.insertBefore(this.#mainPane, secondIsSidebar ? this.#sidebarPane : this.#resizerElement);
    } else if (!this.#sidebarWidget?.shouldHideOnDetach()) {
      this.contentElement.insertBefore(this.#sidebarPane, secondIsSidebar ? this.#resizerElement : this.#mainPane);
    } else {
      console.error('Could not swap split widget side. Both children widgets contain iframes.');
      return;
    }
    this.#secondIsSidebar = secondIsSidebar;
  }

  // Children

  setMainWidget(widget: Widget | null): void {
    if (this.#mainWidget !== widget) {
      const old = this.#mainWidget;
      // Assigned before the old widget is detached, so that childWasDetached does not match the
      // old widget and clear the new one.
      this.#mainWidget = widget;
      this.#replaceChild(old, widget, 'main', this.#showMode !== 'OnlySidebar');
    }
  }

  setSidebarWidget(widget: Widget | null): void {
    if (this.#sidebarWidget !== widget) {
      const old = this.#sidebarWidget;
      this.#sidebarWidget = widget;
      // A sidebar set while its side is hidden is just kept; showBoth or hideMain shows it later.
      this.#replaceChild(old, widget, 'sidebar', this.#showMode !== 'OnlyMain');
    }
  }

  #replaceChild(old: Widget | null, widget: Widget | null, slot: string, isShown: boolean): void {
    this.suspendInvalidations();
    old?.detach();
    if (widget) {
      // The slot name must be set before the widget is shown, because it decides which pane
      // displays the element.
      widget.element.slot = slot;
      if (isShown) {
        widget.show(this.element);
      }
    }
    this.resumeInvalidations();
  }

  mainWidget(): Widget | null {
    return this.#mainWidget;
  }

  sidebarWidget(): Widget | null {
    return this.#sidebarWidget;
  }

  /**
   * Returns the pane around the sidebar, not the element of the sidebar widget.
   */
  sidebarElement(): HTMLElement {
    return this.#sidebarPane;
  }

  /**
   * Forgets a child that somebody else detached. When #showOnly detaches one itself, the flag
   * keeps the reference, so that the child can be shown again.
   */
  override childWasDetached(widget: Widget): void {
    if (this.#detaching) {
      return;
    }
    if (this.#mainWidget === widget) {
      this.#mainWidget = null;
    }
    if (this.#sidebarWidget === widget) {
      this.#sidebarWidget = null;
    }
    this.invalidateConstraints();
  }

  // Which of the two are shown

  showMode(): ShowMode {
    return this.#showMode;
  }

  sidebarIsShowing(): boolean {
    // Also true when the sidebar is the one side shown.
    return this.#showMode !== 'OnlyMain';
  }

  /** From now on the show mode is remembered too, and what was remembered is applied. */
  enableShowModeSaving(): void {
    // The flag comes first, because applying the mode also saves it, and the mode is written only
    // while the flag is set.
    this.#shouldSaveShowMode = true;
    this.#restoreAndApplyShowMode();
  }

  #restoreAndApplyShowMode(): void {
    // With nothing stored for this orientation, the current mode is applied again and thereby
    // stored.
    this.#savedShowMode = this.#stateForOrientation()?.showMode || this.#showMode;
    this.#showMode = this.#savedShowMode;
    switch (this.#savedShowMode) {
      case 'Both':
        this.showBoth();
        break;
      case 'OnlyMain':
        this.hideSidebar();
        break;
      case 'OnlySidebar':
        this.hideMain();
        break;
    }
  }

  showBoth(animate = false): void {
    // A slide makes sense only if one side was hidden; otherwise the layout is applied at once.
    const slides = animate && this.#showMode !== 'Both';
    // Completes a hide that is still sliding. Its final step adds the hidden classes that the next
    // lines remove; run later, it would hide a side again.
    this.#cancelAnimation();
    this.#mainPane.classList.remove('maximized', 'hidden');
    this.#sidebarPane.classList.remove('maximized', 'hidden');
    this.#resizerElement.classList.remove('hidden');
    this.setResizable(true);
    this.suspendInvalidations();
    this.#sidebarWidget?.show(this.element);
    // The sidebar is already in place, so the main widget can be inserted in front of its element.
    this.#mainWidget?.show(this.element, this.#sidebarWidget?.element);
    this.resumeInvalidations();
    // The hide removed the inline sizes, so they must be written even if the size is the same as
    // before.
    this.#sidebarSizeDIP = -1;
    // The mode must be set before the layout, because #setSidebarSizeDIP does nothing in another
    // mode.
    this.#updateShowMode('Both');
    this.#updateLayout(slides);
  }

  hideSidebar(animate = false): void {
    this.#showOnly('main', animate);
    // The mode changes at once, even if the slide is still running and the sidebar is still
    // visible.
    this.#updateShowMode('OnlyMain');
  }

  hideMain(animate = false): void {
    this.#showOnly('sidebar', animate);
    this.#updateShowMode('OnlySidebar');
  }

  /**
   * Leaves one side, filling the split. With a slide, the final step waits for its end; without
   * one, it runs immediately. The divider is disabled in both cases without waiting.
   */
  #showOnly(kept: 'main' | 'sidebar', animate: boolean): void {
    this.#cancelAnimation();
    const finish = () => {
      const keepsMain = kept === 'main';
      const [shown, hidden] = keepsMain
        ? [this.#mainWidget, this.#sidebarWidget]
        : [this.#sidebarWidget, this.#mainWidget];
      const [shownPane, hiddenPane] = keepsMain
        ? [this.#mainPane, this.#sidebarPane]
        : [this.#sidebarPane, this.#mainPane];
      // The sidebar's element serves as the insertion point only while it is a child of this
      // element; a sidebar detached earlier cannot mark a place.
      const next = keepsMain && hidden?.element.parentElement === this.element ? hidden.element : null;
      shown?.show(this.element, next);
      if (hidden) {
        // Keeps childWasDetached from dropping the reference that showBoth needs later.
        this.#detaching = true;
        hidden.detach();
        this.#detaching = false;
      }
      this.#resizerElement.classList.add('hidden');
      shownPane.classList.add('maximized');
      shownPane.classList.remove('hidden');
      hiddenPane.classList.add('hidden');
      hiddenPane.classList.remove('maximized');
      // The sizes for two panes would otherwise keep the remaining pane from filling the split.
      this.#removeAllLayoutProperties();
      this.doResize();
    };
    if (animate) {
      this.#animate(true, finish);
    } else {
      finish();
    }
    // Reset after #animate was called, because that reads the applied size to find how far to
    // slide.
    this.#sidebarSizeDIP = -1;
    this.setResizable(false);
  }

  #updateShowMode(showMode: ShowMode): void {
    this.#showMode = showMode;
    // Both fields end up equal, and the saved one goes into the setting, before the listeners hear
    // of the change.
    this.#savedShowMode = showMode;
    this.#saveSetting();
    this.#updateShowHideSidebarButton();
    this.dispatchEventToListeners('ShowModeChanged', showMode);
    this.invalidateConstraints();
  }

  // Sizes

  setSidebarMinimized(minimized: boolean): void {
    this.#sidebarMinimized = minimized;
    this.invalidateConstraints();
  }

  isSidebarMinimized(): boolean {
    return this.#sidebarMinimized;
  }

  /** In CSS pixels. */
  setSidebarSize(size: number): void {
    // The size is stored as asked for, before constraints. If 500 is wanted but there is room for
    // 300, the sidebar can grow to 500 when the split does.
    this.#savedSidebarSizeDIP = ZoomManager.instance().cssToDIP(size);
    this.#saveSetting();
    this.#setSidebarSizeDIP(this.#savedSidebarSizeDIP, false, true);
  }

  /** In CSS pixels. */
  sidebarSize(): number {
    // The marker -1 is reported as 0, so a hidden sidebar has size 0.
    return ZoomManager.instance().dipToCSS(Math.max(0, this.#sidebarSizeDIP));
  }

  /** Replaces the default and the wanted width, without remembering them. */
  forceSetSidebarWidth(width: number): void {
    this.#defaultSidebarWidth = width;
    this.#savedSidebarSizeDIP = width;
    this.#updateLayout();
  }

  /** The height of a sidebar that the user has not resized. */
  setDefaultSidebarHeight(height: number): void {
    this.#defaultSidebarHeight = height;
    this.#updateLayout();
  }

  /**
   * Measures both dimensions when needed and keeps them until #updateLayout resets them.
   * #setSidebarSizeDIP relies on this having run, through #applyConstraints, before it reads the
   * two totals.
   */
  totalSizeDIP(): number {
    if (!this.#totalSizeCSS) {
      const {offsetWidth, offsetHeight} = this.contentElement;
      this.#totalSizeCSS = this.#isVertical ? offsetWidth : offsetHeight;
      this.#totalSizeOtherDimensionCSS = this.#isVertical ? offsetHeight : offsetWidth;
    }
    return ZoomManager.instance().cssToDIP(this.#totalSizeCSS);
  }

  #preferredSidebarSizeDIP(): number {
    if (this.#savedSidebarSizeDIP) {
      return this.#savedSidebarSizeDIP;
    }
    const size = this.#isVertical ? this.#defaultSidebarWidth : this.#defaultSidebarHeight;
    // A default of 0.25 in a split of 800 gives 200. A default of 1 is one pixel, not the whole.
    return size > 0 && size < 1 ? size * this.totalSizeDIP() : size;
  }

  #updateLayout(animate = false): void {
    this.#totalSizeCSS = 0;
    this.#totalSizeOtherDimensionCSS = 0;
    // The old pixel sizes are removed before measuring, so that they cannot influence the new
    // totals. If the size then turns out unchanged, the flex basis and the divider's position stay
    // as they are.
    for (const {style} of [this.#mainPane, this.#sidebarPane]) {
      style.removeProperty('width');
      style.removeProperty('height');
    }
    this.#setSidebarSizeDIP(this.#preferredSidebarSizeDIP(), animate, false);
  }

  /**
   * The one place that writes the pixel sizes of the panes. While the split is hidden or shows one
   * side, the call has no effect; showing it later starts a new layout from the wanted size.
   */
  #setSidebarSizeDIP(wanted: number, animate: boolean, userAction: boolean): void {
    if (this.#showMode !== 'Both' || !this.isShowing()) {
      return;
    }
    const size = this.#applyConstraints(wanted, userAction);
    if (size === this.#sidebarSizeDIP) {
      return;
    }
    // Measured before the styles below are written, and kept until the orientation changes.
    this.#resizerSize ??= this.#isVertical ? this.#resizerElement.offsetWidth : this.#resizerElement.offsetHeight;
    this.#removeAllLayoutProperties();

    // The main pane gets what the rounded sidebar leaves, so the two add up to the total: of 700,
    // a sidebar of 200.4 takes 200 and the main pane 500.
    const roundedSize = Math.round(ZoomManager.instance().dipToCSS(size));
    const [along, across] = this.#isVertical ? (['width', 'height'] as const) : (['height', 'width'] as const);
    this.#sidebarPane.style.flexBasis = `${roundedSize}px`;
    this.#sidebarPane.style[along] = `${roundedSize}px`;
    this.#mainPane.style[along] = `${this.#totalSizeCSS - roundedSize}px`;
    this.#sidebarPane.style[across] = `${this.#totalSizeOtherDimensionCSS}px`;
    this.#mainPane.style[across] = `${this.#totalSizeOtherDimensionCSS}px`;
    this.#resizerElement.style.setProperty(this.#sidebarSide(), `${roundedSize}px`);
    // Centres the divider on the boundary. With a sidebar of 200 and a thickness of 6, it covers
    // 197 to 203.
    this.#resizerElement.style.setProperty(`margin-${this.#sidebarSide()}`, `${-this.#resizerSize / 2}px`);

    // The unrounded size is kept, because the next call compares its own unrounded result with it.
    this.#sidebarSizeDIP = size;
    if (animate) {
      // The slide sends SidebarSizeChanged itself when it ends.
      this.#animate(false);
    } else {
      // Nothing measures in between, so the page is laid out only once.
      this.doResize();
      this.dispatchEventToListeners('SidebarSizeChanged', this.sidebarSize());
    }
  }

  #sidebarSide(): 'left' | 'right' | 'top' | 'bottom' {
    if (this.#isVertical) {
      return this.#secondIsSidebar ? 'right' : 'left';
    }
    return this.#secondIsSidebar ? 'bottom' : 'top';
  }

  #removeAllLayoutProperties(): void {
    this.#sidebarPane.style.removeProperty('flex-basis');
    for (const {style} of [this.#mainPane, this.#sidebarPane]) {
      style.removeProperty('width');
      style.removeProperty('height');
    }
    // The divider may have been placed for another orientation or side, so all four sides are
    // cleared.
    for (const side of ['left', 'right', 'top', 'bottom']) {
      this.#resizerElement.style.removeProperty(side);
      this.#resizerElement.style.removeProperty(`margin-${side}`);
    }
  }

  /** The size nearest to the wanted one that leaves both widgets what they need. */
  #applyConstraints(wantedSize: number, userAction: boolean): number {
    const total = this.totalSizeDIP();
    // Constraints are taken as CSS pixels and scaled to match the total, unless the split was
    // created with them in device-independent pixels.
    const zoom = this.#constraintsInDip ? 1 : ZoomManager.instance().zoomFactor();
    const dimension = this.#isVertical ? 'width' : 'height';
    const needed = (widget: Widget | null) => {
      const {minimum, preferred} = widget?.constraints() ?? new Constraints();
      return {
        minimum: (minimum[dimension] || MIN_PANE_SIZE) * zoom,
        preferred: (preferred[dimension] || MIN_PANE_SIZE) * zoom,
      };
    };

    const sidebar = needed(this.#sidebarWidget);
    const size = this.#sidebarMinimized ? sidebar.minimum : wantedSize;
    // The user may go below the sidebar's preferred size but not below its minimum. With a minimum
    // of 10, a preferred size of 20 and a wish for 15, the preferred size becomes 15.
    if (size < sidebar.preferred) {
      sidebar.preferred = Math.max(size, sidebar.minimum);
    }
    // Adds one pixel, scaled like the constraints; calculateConstraints adds one between the two
    // as well. The wish for 15 thus yields 16 at zoom 1.
    sidebar.preferred += zoom;

    const main = needed(this.#mainWidget);
    const draggedMainSize = this.#draggedMainSizeDIP[this.#isVertical ? 'vertical' : 'horizontal'];
    // After a drag, the main widget's preferred size must not push the sidebar back from where the
    // user left it.
    if (draggedMainSize !== undefined) {
      main.preferred = Math.min(main.preferred, draggedMainSize * zoom);
    }
    // A direct request may squeeze the main widget down to its minimum at once.
    if (userAction) {
      main.preferred = main.minimum;
    }

    const preferred = main.preferred + sidebar.preferred;
    // Both preferred sizes fit. With a total of 800 and a preferred main size of 300, a wish for
    // 600 is cut to 500.
    if (preferred <= total) {
      return clamp(size, sidebar.preferred, total - main.preferred);
    }
    if (main.minimum + sidebar.minimum <= total) {
      // Both are reduced by the same proportion.
      const reduced = sidebar.preferred - ((preferred - total) * sidebar.preferred) / preferred;
      // With a total of 400 and preferred sizes of 300 for main and 200 for the sidebar, 100 is
      // missing. The sidebar gives up 40 and gets 160, leaving 240, so each has four fifths of its
      // preference. The clamp then protects both minimums.
      return clamp(reduced, sidebar.minimum, total - main.minimum);
    }
    // Not even the minimums fit, so the main widget has priority. With a total of 120 and a main
    // minimum of 100, the sidebar gets 20; below 100 it gets 0.
    return Math.max(0, total - main.minimum);
  }

  override calculateConstraints(): Constraints {
    const main = this.#mainWidget?.constraints() ?? new Constraints();
    const sidebar = this.#sidebarWidget?.constraints() ?? new Constraints();
    if (this.#showMode === 'OnlyMain') {
      return main;
    }
    if (this.#showMode === 'OnlySidebar') {
      return sidebar;
    }
    // Sizes add up along the split, and the larger one counts across it. Side by side, a main
    // minimum of 100 by 50 and a sidebar minimum of 0 by 80 need 121 by 80.
    return this.#isVertical
      ? main.widthToMax(MIN_PANE_SIZE).addWidth(1).addWidth(sidebar.widthToMax(MIN_PANE_SIZE)).heightToMax(sidebar)
      : main.heightToMax(MIN_PANE_SIZE).addHeight(1).addHeight(sidebar.heightToMax(MIN_PANE_SIZE)).widthToMax(sidebar);
  }

  // Hooks

  override wasShown(): void {
    // Sizes set while the split was hidden were not applied, so they are applied now.
    this.#forceUpdateLayout();
    ZoomManager.instance().addEventListener('ZoomChanged', this.#forceUpdateLayout, this);
  }

  override willHide(): void {
    ZoomManager.instance().removeEventListener('ZoomChanged', this.#forceUpdateLayout, this);
  }

  override onResize(): void {
    // The orientation is settled first, because the layout that follows depends on it.
    this.#maybeAutoAdjustOrientation();
    this.#updateLayout();
  }

  override onLayout(): void {
    this.#updateLayout();
  }

  #forceUpdateLayout(): void {
    // After a zoom change the size can be equal in device-independent pixels while its CSS pixels
    // differ, so the comparison must not skip the update.
    this.#sidebarSizeDIP = -1;
    this.#updateLayout();
  }

  // The slide of the sidebar

  #animate(reverse: boolean, callback: (() => void) | null = null): void {
    // The whole content moves by a negative margin on the sidebar's side. A sidebar of 200 on the
    // left slides in from a margin of -200px to 0px, and out the other way round.
    const margin = `margin-${this.#sidebarSide()}`;
    const {style} = this.contentElement;
    const away = `${-ZoomManager.instance().dipToCSS(this.#sidebarSizeDIP)}px`;
    const [from, to] = reverse ? ['0px', away] : [away, '0px'];
    this.#animationCallback = callback;
    style.setProperty(margin, from);
    style.overflow = 'hidden';
    if (!reverse) {
      // The slide starts only from a place that was laid out.
      void this.#mainPane.offsetWidth;
      void this.#sidebarPane.offsetWidth;
      this.#sidebarWidget?.doResize();
    }
    // Set after the starting margin, so that the jump to the start is not animated.
    style.transition = `${margin} ${SLIDE_MS}ms linear`;

    const window = this.contentElement.ownerDocument.defaultView!;
    let startTime: number | null = null;
    const step = () => {
      // The requested frame has now run, so there is nothing left to cancel.
      this.#animationFrame = 0;
      if (startTime === null) {
        // The first frame sets the target and starts the clock. Later frames resize the main
        // widget until the time is up, and the last one cleans up and sends the event.
        style.setProperty(margin, to);
        startTime = performance.now();
      } else if (performance.now() < startTime + SLIDE_MS) {
        this.#mainWidget?.doResize();
      } else {
        // This also runs the waiting callback, so a hide is complete before listeners hear of the
        // size.
        this.#cancelAnimation();
        this.#mainWidget?.doResize();
        this.dispatchEventToListeners('SidebarSizeChanged', this.sidebarSize());
        return;
      }
      this.#animationFrame = window.requestAnimationFrame(step);
    };
    this.#animationFrame = window.requestAnimationFrame(step);
  }

  /**
   * Clears the styles of the slide, drops the requested frame and runs the waiting callback.
   * Without a slide it has no effect beyond removing styles that are not there.
   */
  #cancelAnimation(): void {
    const {style} = this.contentElement;
    for (const property of ['margin-top', 'margin-right', 'margin-bottom', 'margin-left', 'transition', 'overflow']) {
      style.removeProperty(property);
    }
    if (this.#animationFrame) {
      this.contentElement.ownerDocument.defaultView?.cancelAnimationFrame(this.#animationFrame);
      this.#animationFrame = 0;
    }
    const callback = this.#animationCallback;
    // Cleared before the call, so that a nested cancel cannot run the callback twice.
    this.#animationCallback = null;
    callback?.();
  }

  // The divider and further handles

  resizerElement(): HTMLElement {
    return this.#resizerElement;
  }

  setResizable(resizable: boolean): void {
    this.#resizer.setEnabled(resizable);
  }

  isResizable(): boolean {
    return this.#resizer.isEnabled();
  }

  installResizer(element: HTMLElement): void {
    this.#resizer.addElement(element);
  }

  uninstallResizer(element: HTMLElement): void {
    this.#resizer.removeElement(element);
  }

  toggleResizer(element: HTMLElement, on: boolean): void {
    if (on) {
      this.installResizer(element);
    } else {
      this.uninstallResizer(element);
    }
  }

  /** Only installed handles can be dragged then. With the flag, the divider line is hidden too. */
  hideDefaultResizer(noSplitter = false): void {
    this.uninstallResizer(this.#resizerElement);
    this.#resizerElement.classList.toggle('hidden', noSplitter);
    this.#sidebarPane.classList.toggle('no-default-splitter', noSplitter);
  }

  #onResizeStart(): void {
    this.#resizeStartSizeDIP = this.#sidebarSizeDIP;
  }

  #onResizeUpdate({data}: {data: ResizerEvents['ResizeUpdatePosition']}): void {
    const offset = ZoomManager.instance().cssToDIP(data.currentPosition - data.startPosition);
    // Moving towards a sidebar on the far side makes it smaller. If it starts at 200 and the
    // pointer goes from 500 to 450, the offset is -50 and the wanted size 250.
    const wanted = this.#resizeStartSizeDIP + (this.#secondIsSidebar ? -offset : offset);
    const size = this.#applyConstraints(wanted, true);
    // Unlike setSidebarSize, a drag stores the size after constraints, so going past the limit
    // leaves no larger wish behind.
    this.#savedSidebarSizeDIP = size;
    this.#saveSetting();
    this.#setSidebarSizeDIP(size, false, true);
    // Read after the new size is applied, as it records what the main widget has now.
    this.#draggedMainSizeDIP[this.#isVertical ? 'vertical' : 'horizontal'] = this.totalSizeDIP() - this.#sidebarSizeDIP;
  }

  #onResizeEnd(): void {
    this.#resizeStartSizeDIP = 0;
  }

  // What is remembered

  #stateForOrientation(): SavedState | undefined {
    return this.#setting?.get()?.[this.#isVertical ? 'vertical' : 'horizontal'];
  }

  #saveSetting(): void {
    if (!this.#setting) {
      return;
    }
    // The spread keeps a show mode stored earlier, even while mode saving is off.
    const state: SavedState = {...this.#stateForOrientation(), size: this.#savedSidebarSizeDIP};
    if (this.#shouldSaveShowMode) {
      state.showMode = this.#savedShowMode;
    }
    // Builds a new object that carries over the state of the other orientation.
    this.#setting.set({...this.#setting.get(), [this.#isVertical ? 'vertical' : 'horizontal']: state});
  }

  // The button

  createShowHideSidebarButton(
    showTitle: string,
    hideTitle: string,
    shownString: string,
    hiddenString: string,
    jslogContext?: string,
  ): ToolbarButton {
    this.#buttonTexts = {showTitle, hideTitle, shown: shownString, hidden: hiddenString};
    const button = new ToolbarButton('', 'right-panel-open');
    button.addEventListener('Click', () => this.toggleSidebar());
    if (jslogContext) {
      button.element.setAttribute('jslog', `${VisualLogging.toggleSubpane(jslogContext).track({click: true})}`);
    }
    this.#showHideSidebarButton = button;
    // Gives the button the glyph and title for the current mode, replacing the ones it was created
    // with.
    this.#updateShowHideSidebarButton();
    return button;
  }

  /** Tells whether the sidebar is shown now. */
  toggleSidebar(): boolean {
    // With just the sidebar visible, toggling brings back the main widget and does not hide the
    // sidebar.
    if (this.#showMode !== 'Both') {
      this.showBoth(true);
      ARIAUtils.alert(this.#buttonTexts.shown);
      return true;
    }
    this.hideSidebar(true);
    ARIAUtils.alert(this.#buttonTexts.hidden);
    return false;
  }

  #updateShowHideSidebarButton(): void {
    const isHidden = this.#showMode === 'OnlyMain';
    // The glyph names the sidebar's side: a visible sidebar on the left gives left-panel-close, a
    // hidden one at the bottom gives bottom-panel-open.
    this.#showHideSidebarButton?.setGlyph(`${this.#sidebarSide()}-panel-${isHidden ? 'open' : 'close'}`);
    this.#showHideSidebarButton?.setTitle(isHidden ? this.#buttonTexts.showTitle : this.#buttonTexts.hideTitle);
  }
}

/**
 * `<rorezuvu-split-view direction="column" sidebar-position="second" name="…">` with a child in the slot "main" and one
 * in the slot "sidebar". "column" is side by side, "auto" chooses by the proportions.
 */
export class SplitWidgetElement extends WidgetElement<SplitWidget> {
  static readonly observedAttributes = ['direction', 'sidebar-position', 'sidebar-initial-size', 'sidebar-visibility'];

  override createWidget(): SplitWidget {
    // A missing, unreadable or zero size becomes undefined, so the constructor's defaults apply.
    // "300px" is read as 300.
    const initialSize = Number.parseInt(this.getAttribute('sidebar-initial-size') ?? '', 10) || undefined;
    const widget = new SplitWidget(
      this.getAttribute('direction') === 'column',
      this.getAttribute('sidebar-position') === 'second',
      this.getAttribute('name') ?? undefined,
      initialSize,
      initialSize,
      false,
      this,
    );
    // Nothing is measured yet, so the split starts side by side and can turn once it is resized.
    if (this.getAttribute('direction') === 'auto') {
      widget.setAutoAdjustOrientation(true);
    }
    if (this.getAttribute('sidebar-visibility') === 'hidden') {
      widget.hideSidebar();
    }
    // Added after the initial hide, so that creating the element sends no change event. The event
    // itself does not bubble.
    widget.addEventListener('ShowModeChanged', ({data}) => {
      this.dispatchEvent(new CustomEvent('change', {detail: data}));
    });
    return widget;
  }

  attributeChangedCallback(name: string, _oldValue: string | null, newValue: string | null): void {
    const widget = this.getWidget();
    // Attributes set before the widget exists need no handling here, because createWidget reads
    // them.
    if (!widget) {
      return;
    }
    switch (name) {
      case 'direction':
        widget.setVertical(newValue === 'column');
        // Any value but "auto" also turns the automatic choice off, so a fixed direction stays.
        widget.setAutoAdjustOrientation(newValue === 'auto');
        break;
      case 'sidebar-position':
        widget.setSecondIsSidebar(newValue === 'second');
        break;
      case 'sidebar-visibility':
        // Any other value shows both sides, and so does removing the attribute.
        if (newValue === 'hidden') {
          widget.hideSidebar();
        } else {
          widget.showBoth();
        }
        break;
    }
  }
}
customElements.define('rorezuvu-split-view', SplitWidgetElement);
