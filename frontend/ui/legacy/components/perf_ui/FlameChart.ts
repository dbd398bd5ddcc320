/*
 * Draws timed entries on a canvas and keeps what must outlast a single set of data: selection,
 * focus, and the expanded and hidden state of groups. Most methods start at #currentScene(), which
 * asks the provider for its data and builds a new Scene when it has changed; painter, pointer and
 * keyboard then work on that scene. A change to the layout goes through updateLevelPositions(),
 * which moves the levels, tells the viewport the new height and schedules an update, and update()
 * ends in draw(). Window changes take a detour: they go to the delegate, and the window moves when
 * the owner calls setWindowTimes().
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {ChartViewport, type ChartViewportDelegate} from './ChartViewport.ts';
import {setCanvasSize} from './canvasSize.ts';
import type {FlameChartTimelineData} from './FlameChartTimelineData.ts';
import {
  type DrawnPosition,
  type EventTypes,
  type FlameChartDataProvider,
  type FlameChartDelegate,
  RulerHeight,
} from './FlameChartTypes.ts';
import {DEFAULT_FONT_SIZE, getFontFamilyForCanvas} from './Font.ts';
import {ChartKeyboard} from './flame_chart/ChartKeyboard.ts';
import {ChartPainter, type DrawnTrack} from './flame_chart/ChartPainter.ts';
import {ChartPointer} from './flame_chart/ChartPointer.ts';
import {ChartPopover} from './flame_chart/ChartPopover.ts';
import {Dimming} from './flame_chart/Dimming.ts';
import {entryAt, type GroupHit, groupAt} from './flame_chart/hitTesting.ts';
import {updateElementPosition} from './flame_chart/placeOverEntry.ts';
import {type Metrics, Scene} from './flame_chart/Scene.ts';
import styles from './flameChart.css?inline';

/**
 * The four texts with {PH1} take a group's name and are announced to screen readers. mainTrack is
 * compared with track names, so it has to agree with them in each language.
 */
const UIStrings = {
  flameChart: 'Flame chart',
  sSelected: '{PH1} selected',
  sHovered: '{PH1} hovered',
  sExpanded: '{PH1} expanded',
  sCollapsed: '{PH1} collapsed',
  exitTrackConfigurationMode: 'Finish configuring tracks',
  mainTrack: 'Main',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/FlameChart', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** At least this much of a revealed entry is scrolled into view, in pixels. */
const MIN_REVEALED_WIDTH = 30;
/**
 * Stays when the ruler is switched off, so the content then begins at 2.
 */
const TOP_MARGIN = 2;

/** The brick game is played on the track whose name contains this text. */
export const playableTrackName = (): string => i18nString(UIStrings.mainTrack);

/**
 * Read once, in the constructor. Of groupExpansionSetting, get() is called there and set()
 * whenever a group is expanded or collapsed, with the whole record, so groups absent from the
 * current data stay remembered.
 */
export interface FlameChartOptions {
  /** Whether the selected entry gets an outline; it does by default. */
  selectedElementOutline?: boolean;
  /** Remembers by name which groups are expanded. */
  groupExpansionSetting?: {get(): Record<string, boolean>; set(value: Record<string, boolean>): void};
  /** The owner draws the line under the mouse itself. */
  useOverlaysForCursorRuler?: boolean;
  /** Takes the popovers in place of the chart's own element. */
  tooltipElement?: HTMLElement;
}

/**
 * Shows timed entries as bars on stacked levels, gathered into tracks. Its data come from the provider. What the user
 * does is reported to the delegate and as events. Times are milliseconds.
 */
export class FlameChart extends eventMixin<EventTypes, typeof VBox>(VBox) implements ChartViewportDelegate {
  readonly #provider: FlameChartDataProvider;
  readonly #delegate: FlameChartDelegate;
  readonly #viewport: ChartViewport;
  readonly #canvas: HTMLCanvasElement;
  readonly #context: CanvasRenderingContext2D;
  readonly #painter = new ChartPainter();
  readonly #dimming = new Dimming();
  readonly #popover: ChartPopover;
  readonly #pointer: ChartPointer;
  /**
   * Undefined when the outline is switched off; draw() then skips it.
   */
  readonly #selectedElement?: HTMLElement;
  #exitConfigurationElement?: HTMLElement;
  /**
   * One object, shared with every Scene and changed in place, which is why updateLevelPositions()
   * has nothing to pass on. Replacing it would leave the scene with old measures. Width and height
   * are 0 until setSize() is called, and nothing is painted until then.
   */
  readonly #metrics: Metrics = {
    width: 0,
    height: 0,
    top: RulerHeight + TOP_MARGIN,
    font: `${DEFAULT_FONT_SIZE} ${getFontFamilyForCanvas()}`,
    barHeight: 17,
    textBaseline: 5,
    textPadding: 5,
    isConfiguring: false,
  };
  #hasRuler = true;
  /**
   * Null while there is no data. Methods that read it directly want the state of the last draw or
   * must not take in new data; the others go through #currentScene().
   */
  #scene: Scene | null = null;
  /**
   * The theme whose colours the scene's index holds. draw() compares it with the current one and
   * reads the colours again if they differ.
   */
  #themeOfColors = '';

  readonly #expansionSetting: FlameChartOptions['groupExpansionSetting'];
  /**
   * Keyed by name, since an index may mean another group in the next data. Groups with equal names
   * get the same state then.
   */
  readonly #expansionState: Map<string, boolean>;
  /**
   * Lasts as long as the chart and is not written to the setting.
   */
  readonly #hiddenState = new Map<string, boolean>();
  /**
   * -1 means none, here and in the two fields below. This index is not adjusted when new data
   * come, so the owner has to set the new one.
   */
  #selectedEntry = -1;
  #selectedGroup = -1;
  /**
   * Differs from the selected group while the focus is on a group that cannot be selected.
   */
  #keyboardFocusedGroup = -1;

  constructor(dataProvider: FlameChartDataProvider, delegate: FlameChartDelegate, options: FlameChartOptions = {}) {
    super(true);
    this.#provider = dataProvider;
    this.#delegate = delegate;
    this.#expansionSetting = options.groupExpansionSetting;
    this.#expansionState = new Map(Object.entries(this.#expansionSetting?.get() ?? {}));
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('flame-chart-main-pane');

    // The viewport comes first because the canvas, the popover and the outline are placed in its
    // element. The canvas is added before the other two, so they lie over it.
    this.#viewport = new ChartViewport(this, {enableCursorElement: !options.useOverlaysForCursorRuler});
    this.#viewport.show(this.contentElement);
    const {viewportElement} = this.#viewport;

    this.#canvas = viewportElement.createChild('canvas', 'fill flame-chart-canvas') as HTMLCanvasElement;
    this.#context = this.#canvas.getContext('2d')!;
    this.#canvas.tabIndex = 0;
    ARIAUtils.setLabel(this.#canvas, i18nString(UIStrings.flameChart));
    ARIAUtils.markAsTree(this.#canvas);
    this.setDefaultFocusedElement(this.#canvas);
    this.#canvas.addEventListener('focus', () => this.dispatchEventToListeners('CanvasFocused'));
    const keyboard = new ChartKeyboard(this);
    this.#canvas.addEventListener('keydown', event => {
      // Brings the scene up to date first, so that a key acts on the newest data; without data it
      // does nothing.
      const scene = this.#currentScene();
      if (scene) {
        keyboard.onKeyDown(scene, event);
      }
    });

    this.#popover = new ChartPopover(
      options.tooltipElement ?? viewportElement.createChild('div', 'flame-chart-entry-info'),
    );
    this.#pointer = new ChartPointer({
      chart: this,
      viewport: this.#viewport,
      popover: this.#popover,
      // A function, because the scene is replaced whenever the data change.
      scene: () => this.#scene,
      containingElement: () => delegate.containingElement?.(),
    });
    if (options.selectedElementOutline ?? true) {
      this.#selectedElement = viewportElement.createChild('div', 'flame-chart-selected-element hidden');
    }

    // The window starts out as the provider's whole range, until the owner sets another.
    const start = dataProvider.minimumBoundary();
    this.#viewport.setWindowTimes(start, start + dataProvider.totalTime());
  }

  /**
   * A field holding an arrow function, so that adding and removing the listener use the same
   * function and `this` stays bound.
   */
  readonly #onThemeChange = (): void => {
    this.#themeOfColors = '';
    this.scheduleUpdate();
  };

  override wasShown(): void {
    ThemeSupport.instance().addEventListener('themechange', this.#onThemeChange);
    this.scheduleUpdate();
  }

  /**
   * Pairs with wasShown(). A theme change missed while hidden is still noticed, since draw()
   * compares the theme names.
   */
  override willHide(): void {
    ThemeSupport.instance().removeEventListener('themechange', this.#onThemeChange);
    this.#pointer.reset();
  }

  // Data

  timelineData(): FlameChartTimelineData | null {
    // More than a getter: it may take in new data and report a selected group to the delegate.
    return this.#currentScene()?.data ?? null;
  }

  /**
   * Rebuilds when there is a scene that no longer fits the data, or when there is none and data
   * have arrived. A missing scene with missing data is left alone, so the delegate is not told
   * again and again that nothing is selected.
   */
  #currentScene(): Scene | null {
    const data = this.#provider.timelineData() ?? null;
    if (this.#scene ? !this.#scene.isCurrentFor(data) : data) {
      this.processTimelineData(data);
    }
    return this.#scene;
  }

  /**
   * Sets #scene before it calls the delegate, so a delegate that asks the chart for something
   * meanwhile finds the new scene and does not start this over.
   */
  processTimelineData(data: FlameChartTimelineData | null): void {
    if (!data) {
      this.#scene = null;
      this.#dimming.disable();
      this.#selectedGroup = -1;
      this.#keyboardFocusedGroup = -1;
      this.#delegate.updateSelectedGroup(this, null);
      return;
    }
    for (const group of data.groups) {
      // What the user chose goes before what the data say. The result is written into the
      // provider's own group objects, where the layout reads it.
      group.expanded = this.#expansionState.get(group.name) ?? group.expanded;
      group.hidden = this.#hiddenState.get(group.name) ?? group.hidden;
    }
    // Has to be read before the scene is replaced, because #selectedGroup is still an index into
    // the old groups.
    const selectedName = this.#scene?.data.groups[this.#selectedGroup]?.name;
    // The old tree is handed over so that tracks keep the order the user gave them.
    this.#scene = new Scene(data, this.#provider, this.#viewport, this.#metrics, this.#dimming, this.#scene?.tree);
    this.#themeOfColors = ThemeSupport.instance().themeName();
    this.#viewport.setBoundaries(this.#provider.minimumBoundary(), this.#provider.totalTime());
    this.#viewport.setContentHeight(this.#scene.layout.totalHeight);
    // An index that still has the same name is kept, which matters when two groups share one.
    // Otherwise the name is looked up, then the data's own selected group is taken, then none. If
    // A leaves A, B, C while B is selected, index 1 now holds C, and the search gives 0.
    if (!selectedName || data.groups[this.#selectedGroup]?.name !== selectedName) {
      const group = data.groups.find(({name}) => selectedName && name === selectedName) ?? data.selectedGroup;
      this.#selectedGroup = group ? data.groups.indexOf(group) : -1;
    }
    this.#keyboardFocusedGroup = this.#selectedGroup;
    this.#delegate.updateSelectedGroup(this, data.groups[this.#selectedGroup] ?? null);
  }

  /** Forgets the data with its order of tracks, selection, window and scroll position. */
  reset(): void {
    // Done while the scene is still there, and it tells listeners that the mode has ended.
    this.setTrackConfigurationMode(false);
    this.#pointer.reset();
    // The order of tracks goes with the scene's tree. The expanded and hidden states live in the
    // maps and survive.
    this.#scene = null;
    this.#dimming.disable();
    this.#selectedEntry = -1;
    this.#selectedGroup = -1;
    this.#keyboardFocusedGroup = -1;
    this.#viewport.reset();
    this.scheduleUpdate();
  }

  // Looks

  setBarHeight(height: number): void {
    this.#metrics.barHeight = height;
    this.updateLevelPositions();
  }

  getBarHeight(): number {
    return this.#metrics.barHeight;
  }

  setTextBaseline(distance: number): void {
    // Moves no level, so nothing is laid out or scheduled; it shows at the next draw. The same
    // holds for the text padding.
    this.#metrics.textBaseline = distance;
  }

  setTextPadding(padding: number): void {
    this.#metrics.textPadding = padding;
  }

  enableRuler(enabled: boolean): void {
    this.#hasRuler = enabled;
    // The top margin is part of the layout, so switching the ruler moves every level.
    this.#metrics.top = (enabled ? RulerHeight : 0) + TOP_MARGIN;
    this.updateLevelPositions();
  }

  /**
   * Dims the entries, or with `inclusive` off all others. `outline` says which of the undimmed ones get an outline:
   * all, none or those listed. It lasts over new data, by index.
   */
  enableDimming(entries: Iterable<number>, inclusive: boolean, outline: boolean | Iterable<number>): void {
    // `inclusive` needs the number of entries to find the others; without data it is 0.
    this.#dimming.enable(this.#currentScene()?.index.entryCount ?? 0, entries, inclusive, outline);
    this.scheduleUpdate();
  }

  disableDimming(): void {
    if (this.isDimming()) {
      this.#dimming.disable();
      this.scheduleUpdate();
    }
  }

  isDimming(): boolean {
    return this.#dimming.isEnabled();
  }

  // The viewport

  setSize(width: number, height: number): void {
    // Just keeps the size. The canvas is fitted to it at the next draw, in #resetCanvas().
    this.#metrics.width = width;
    this.#metrics.height = height;
  }

  windowChanged(startTime: number, endTime: number, animate: boolean): void {
    // A request, not a change: the window stays as it is until the owner answers with
    // setWindowTimes().
    this.#delegate.windowChanged(startTime, endTime, animate);
  }

  updateRangeSelection(startTime: number, endTime: number): void {
    this.#delegate.updateRangeSelection(startTime, endTime);
  }

  setWindowTimes(startTime: number, endTime: number, animate?: boolean): void {
    this.#viewport.setWindowTimes(startTime, endTime, animate);
  }

  alwaysShowVerticalScroll(): void {
    this.#viewport.alwaysShowVerticalScroll();
  }

  disableRangeSelection(): void {
    this.#viewport.disableRangeSelection();
  }

  getScrollOffset(): number {
    return this.#viewport.scrollOffset();
  }

  getCanvas(): HTMLCanvasElement {
    return this.#canvas;
  }

  canvasBoundingClientRect(): DOMRect {
    return this.#canvas.getBoundingClientRect();
  }

  bindCanvasEvent<K extends keyof HTMLElementEventMap>(
    eventName: K,
    handler: (event: HTMLElementEventMap[K]) => void,
  ): void {
    this.#canvas.addEventListener(eventName, handler);
  }

  // Drawing

  scheduleUpdate(): void {
    this.#viewport.scheduleUpdate();
  }

  update(): void {
    const scene = this.#currentScene();
    if (scene) {
      // Read at every update, not just with new data, as the provider may change its range on its
      // own.
      this.#viewport.setBoundaries(this.#provider.minimumBoundary(), this.#provider.totalTime());
    }
    this.draw();
  }

  /**
   * Draws the scene at hand without asking for new data, which is left to update().
   */
  draw(): void {
    const scene = this.#scene;
    const viewport = this.#viewport;
    this.#resetCanvas();
    // Without a width or with an empty window there is no scale between time and pixels. The
    // canvas has been cleared by then, so old bars do not stay.
    if (scene && this.#metrics.width && viewport.windowRightTime() > viewport.windowLeftTime()) {
      const theme = ThemeSupport.instance().themeName();
      if (theme !== this.#themeOfColors) {
        this.#themeOfColors = theme;
        scene.index.readColors();
      }
      const isPlayable = this.#painter.draw(scene, this.#context, {
        focusedGroup: this.#keyboardFocusedGroup,
        hasRuler: this.#hasRuler,
        playableTrack: playableTrackName(),
      });
      // After painting, so that listeners find the positions of this frame.
      const [min, max] = [viewport.windowLeftTime() * 1000, viewport.windowRightTime() * 1000];
      // Listeners get the window in microseconds: 0 to 1000 ms goes out as 0 to 1,000,000. Without
      // groups, allGroupsCollapsed is true, as every() is on an empty list.
      this.dispatchEventToListeners('LatestDrawDimensions', {
        chart: {
          widthPixels: this.#metrics.width,
          heightPixels: this.#metrics.height,
          scrollOffsetPixels: viewport.scrollOffset(),
          allGroupsCollapsed: scene.data.groups.every(({expanded}) => !expanded),
        },
        traceWindow: {min, max, range: max - min},
      });
      this.dispatchEventToListeners('ChartPlayableStateChange', isPlayable);
    }
    // Comes after the painting, which settles where flags and custom-drawn entries stand, and runs
    // even if nothing was painted.
    this.#pointer.updateElements();
    if (this.#selectedElement) {
      updateElementPosition(this.#scene, this.#selectedElement, this.#selectedEntry);
    }
  }

  #resetCanvas(): void {
    const canvas = this.#canvas;
    const {width, height} = this.#metrics;
    const ratio = window.devicePixelRatio;
    // Setting a canvas size discards its bitmap and drawing state, so an unchanged canvas is just
    // cleared. The products are rounded because a canvas has whole pixels: 1001 at a ratio of 1.5
    // gives 1501.5, compared as 1502.
    if (canvas.width === Math.round(width * ratio) && canvas.height === Math.round(height * ratio)) {
      this.#context.clearRect(0, 0, canvas.width, canvas.height);
    } else {
      setCanvasSize(canvas, width, height);
    }
  }

  /** Draws the wider entries of the first track whose name holds the text onto another canvas. */
  drawTrackOnCanvas(trackName: string, context: CanvasRenderingContext2D, minWidth: number): DrawnTrack | null {
    const scene = this.#currentScene();
    const groupIndex = scene?.data.groups.findIndex(({name}) => name.includes(trackName)) ?? -1;
    if (!scene || groupIndex < 0) {
      return null;
    }
    // This scrolls the chart itself too, not just what is drawn on the other canvas.
    this.#scrollGroupIntoView(groupIndex);
    return this.#painter.drawTrack(scene, context, groupIndex, minWidth);
  }

  // Places

  updateLevelPositions(): void {
    // Without a scene nothing needs to be done: the next one is laid out from the changed metrics
    // when it is built.
    if (this.#scene) {
      this.#scene.updateLevelPositions();
      this.#viewport.setContentHeight(this.#scene.layout.totalHeight);
      this.scheduleUpdate();
    }
  }

  /** Before scrolling. */
  levelToOffset(level: number): number {
    // 0 also stands for a level that does not exist, so ask levelIsVisible() before relying on it.
    return this.#currentScene()?.layout.levelOffsets[level] ?? 0;
  }

  levelHeight(level: number): number {
    return this.#currentScene()?.layout.levelHeights[level] ?? 0;
  }

  levelIsVisible(level: number): boolean {
    return this.#currentScene()?.layout.visibleLevels[level] === 1;
  }

  /** The entry's top left corner in the page, or null while its level is not shown. */
  entryIndexToCoordinates(entry: number): {x: number; y: number} | null {
    const scene = this.#currentScene();
    if (!scene?.hasEntry(entry) || !scene.isEntryVisible(entry)) {
      return null;
    }
    const {left, top} = this.canvasBoundingClientRect();
    // A bar that is scrolled out of view still gets a point, which then lies outside the canvas.
    return {
      x: left + this.#viewport.timeToPosition(scene.data.entryStartTimes[entry]),
      y: top + scene.barY(entry) - this.#viewport.scrollOffset(),
    };
  }

  entryWidth(entry: number): number {
    return this.#currentScene()?.barWidth(entry) ?? 0;
  }

  /** Where an entry that draws itself, or a flag, stood at the last draw. */
  getCustomDrawnPositionForEntryIndex(entry: number): DrawnPosition | null {
    // Reads the scene at hand, because a new one would have no positions before its first draw.
    return this.#scene?.customDrawnPositions.get(entry) ?? this.#scene?.markerPositions.get(entry) ?? null;
  }

  coordinatesToEntryIndex(x: number, y: number): number {
    const scene = this.#currentScene();
    return scene ? entryAt(scene, x, y) : -1;
  }

  coordinatesToGroupIndexAndHoverType(x: number, y: number): GroupHit {
    const scene = this.#currentScene();
    return scene ? groupAt(scene, this.#context, x, y) : {groupIndex: -1, hoverType: 'ERROR'};
  }

  // Highlight and popover

  highlightEntry(entry: number): void {
    this.#pointer.highlightEntry(entry);
  }

  hideHighlight(): void {
    this.#pointer.hideHighlight();
  }

  /** Stays beside the entry until the pointer moves; -1 takes it away. */
  showPopoverForSearchResult(entry: number): void {
    this.#pointer.showPopoverForSearchResult(entry);
  }

  updatePopoverContents(content: Element): void {
    // The offset is worked out after the content is in, since it depends on the popover's size.
    this.#popover.setContent(content);
    this.#pointer.updatePopoverOffset();
  }

  updateMouseOffset(x: number, y: number): void {
    this.#pointer.updateMouseOffset(x, y);
  }

  /** For a tooltip element whose parent begins so far above the canvas. */
  setTooltipYPixelAdjustment(pixels: number): void {
    this.#popover.yAdjustment = pixels;
  }

  // Selection

  getSelectedEntryIndex(): number {
    return this.#selectedEntry;
  }

  /** -1 clears the selection. `reveals` is false for an entry that only has a new index. */
  setSelectedEntry(entry: number, reveals = true): void {
    // Also keeps an owner from going in circles when it sets the entry that was just reported.
    // This method itself reports nothing.
    if (entry === this.#selectedEntry) {
      return;
    }
    this.#selectedEntry = entry;
    if (entry !== -1 && reveals) {
      // The entry takes the place of a marked range.
      this.#viewport.hideRangeSelection();
      this.revealEntry(entry);
    }
    this.scheduleUpdate();
  }

  deselectAllEntries(): void {
    // The arrows belong to the selected entry, so they go with it. The event is sent even if
    // nothing was selected.
    this.#scene?.data.resetFlowData();
    this.setSelectedEntry(-1);
    this.dispatchEventToListeners('EntrySelected', -1);
  }

  revealEntryVertically(entry: number): void {
    const scene = this.#currentScene();
    if (scene?.hasEntry(entry)) {
      // The ruler lies over the top of the content.
      const {top} = this.#metrics;
      // The stretch asked for is longer at its upper end by the height of the ruler and margin. A
      // bar at 89 with a height of 17 and a top of 17 asks for 72 to 106, so it comes to rest
      // below the ruler.
      this.#viewport.setScrollOffset(scene.barY(entry) - top, scene.barHeight(entry) + top);
    }
  }

  revealEntry(entry: number): void {
    const scene = this.#currentScene();
    if (!scene?.hasEntry(entry)) {
      return;
    }
    this.revealEntryVertically(entry);
    const [left, right] = [this.#viewport.windowLeftTime(), this.#viewport.windowRightTime()];
    const start = scene.data.entryStartTimes[entry];
    const total = scene.data.entryTotalTimes[entry];
    // A flag has no duration. NaN would make the comparisons below false, and the window would not
    // move.
    const duration = Number.isNaN(total) ? 1 : total;
    const minSlice = this.#metrics.width ? this.#viewport.pixelToTimeOffset(MIN_REVEALED_WIDTH) : 0;
    // The part to bring into view: the whole entry, but no more than the window holds and no less
    // than the minimum width. A window of 500 ms on 1000 pixels makes that minimum 15 ms.
    const slice = Math.max(Math.min(duration, right - left), minSlice);
    // An entry that overlaps the window, even partly, leaves it as it is. For a window of 500 to
    // 1000 and an entry from 150 to 250 the slice is 100 and the shift 250 - 500 - 100 = -350,
    // giving 150 to 650. For a window of 0 to 100 and an entry from 400 to 450 it is 400 - 100 +
    // 50 = 350, giving 350 to 450.
    const shift = start + duration < left ? start + duration - left - slice : start > right ? start - right + slice : 0;
    if (shift) {
      this.windowChanged(left + shift, right + shift, true);
    }
  }

  // Groups

  keyboardFocusedGroup(): number {
    return this.#keyboardFocusedGroup;
  }

  isGroupCollapsible(groupIndex: number): boolean {
    return this.#currentScene()?.layout.isGroupCollapsible(groupIndex) ?? false;
  }

  selectGroup(groupIndex: number, scrollsIntoView = true): void {
    const group = this.#currentScene()?.data.groups[groupIndex];
    // Both indexes have to match, because the focus can be on another group than the selection.
    if (!group || (groupIndex === this.#selectedGroup && groupIndex === this.#keyboardFocusedGroup)) {
      return;
    }
    this.#keyboardFocusedGroup = groupIndex;
    if (scrollsIntoView) {
      this.#scrollGroupIntoView(groupIndex);
    }
    // A group that cannot be selected still takes the focus, and the former selection ends.
    this.#selectedGroup = group.selectable ? groupIndex : -1;
    this.#delegate.updateSelectedGroup(this, group.selectable ? group : null);
    this.scheduleUpdate();
    ARIAUtils.alert(i18nString(group.selectable ? UIStrings.sSelected : UIStrings.sHovered, {PH1: group.name}));
  }

  #scrollGroupIntoView(groupIndex: number): void {
    // A group that is not shown has no place, so nothing is scrolled.
    const shown = this.#scene?.layout.shownGroups.find(({index}) => index === groupIndex);
    if (shown) {
      const {top, height} = this.#metrics;
      // As with entries, room for the ruler is added above. The height is limited to that of the
      // chart, since a taller track could not be shown whole.
      this.#viewport.setScrollOffset(shown.offset - top, Math.min(shown.height + top, height));
    }
  }

  toggleGroupExpand(groupIndex: number): void {
    // For a missing group this asks to expand it, which expandGroup() turns down.
    this.expandGroup(groupIndex, !this.#currentScene()?.data.groups[groupIndex]?.expanded);
  }

  expandGroup(groupIndex: number, expand = true, silent = false): void {
    const scene = this.#currentScene();
    // A group that cannot be collapsed is left as it is, and nothing is remembered for it.
    if (!scene?.layout.isGroupCollapsible(groupIndex)) {
      return;
    }
    const group = scene.data.groups[groupIndex];
    group.expanded = expand;
    this.#expansionState.set(group.name, expand);
    this.#expansionSetting?.set(Object.fromEntries(this.#expansionState));
    // Comes before the scrolling and drawing below, which use the new offsets.
    this.updateLevelPositions();

    // Undefined when nothing is selected, which makes both comparisons false. The range excludes
    // its end and includes nested groups: with B on levels 2 and 3, collapsing it clears an entry
    // on level 2, while collapsing A on levels 0 and 1 does not.
    const level = scene.data.entryLevels[this.#selectedEntry];
    if (!expand && level >= group.startLevel && level < scene.endLevelWithChildren(groupIndex)) {
      this.#selectedEntry = -1;
      scene.data.resetFlowData();
    }
    this.#scrollGroupIntoView(groupIndex);
    this.#pointer.updateHighlight();
    // Drawn at once, so positions are current when this returns.
    this.draw();
    if (!silent) {
      ARIAUtils.alert(i18nString(expand ? UIStrings.sExpanded : UIStrings.sCollapsed, {PH1: group.name}));
    }
  }

  moveGroupUp(groupIndex: number): void {
    this.#moveGroup(groupIndex, -1);
  }

  moveGroupDown(groupIndex: number): void {
    this.#moveGroup(groupIndex, 1);
  }

  /**
   * Swaps neighbours in the tree and leaves data.groups alone, so group indexes stay valid. Nested
   * groups move along with their track but cannot be moved themselves, as they are not among the
   * root's children. At either end there is no neighbour and nothing happens.
   */
  #moveGroup(groupIndex: number, step: number): void {
    const tracks = this.#currentScene()?.tree.children ?? [];
    const from = tracks.findIndex(({index}) => index === groupIndex);
    if (from !== -1 && tracks[from + step]) {
      [tracks[from], tracks[from + step]] = [tracks[from + step], tracks[from]];
      this.updateLevelPositions();
      // Another bar may now be under the mouse, so the old highlight is dropped.
      this.#pointer.hideHighlight();
    }
  }

  /** The last visible top-level track stays. */
  hideGroup(groupIndex: number): void {
    if (!this.#currentScene()?.isLastVisibleTopLevelGroup(groupIndex)) {
      this.#setGroupHidden(groupIndex, true);
    }
  }

  showGroup(groupIndex: number): void {
    this.#setGroupHidden(groupIndex, false);
  }

  /**
   * Written twice: on the group for the current layout, and by name for groups in later data.
   */
  #setGroupHidden(groupIndex: number, hidden: boolean): void {
    const group = this.#currentScene()?.data.groups[groupIndex];
    if (group) {
      group.hidden = hidden;
      this.#hiddenState.set(group.name, hidden);
      this.updateLevelPositions();
      this.#pointer.hideHighlight();
    }
  }

  /** In this mode only the headers are shown, with buttons that move and hide their tracks. */
  setTrackConfigurationMode(isConfiguring: boolean): void {
    // So listeners hear of real changes only, and reset() can call this in any state.
    if (isConfiguring === this.#metrics.isConfiguring) {
      return;
    }
    this.#exitConfigurationElement?.remove();
    if (isConfiguring) {
      const element = this.#viewport.viewportElement.createChild('div', 'flame-chart-edit-confirm');
      // Otherwise pressing the button would drag the chart.
      element.addEventListener('pointerdown', event => event.stopPropagation());
      element.append(
        createTextButton(
          i18nString(UIStrings.exitTrackConfigurationMode),
          () => this.setTrackConfigurationMode(false),
          {
            variant: 'primary',
            jslogContext: 'track-configuration-exit',
          },
        ),
      );
      this.#exitConfigurationElement = element;
    }
    // Set before the listeners are told and the levels are laid out, as the layout depends on it.
    this.#metrics.isConfiguring = isConfiguring;
    this.dispatchEventToListeners('TracksReorderStateChange', isConfiguring);
    this.updateLevelPositions();
  }
}
