/*
 * Turns overlay records into positioned elements, and what the user does with them into events for
 * the owner. One map from record to element is the shared state: adding a record only enters it
 * there, and the next update creates the missing element and then places each one through the
 * geometry object. The owner must first supply the visible window and the main chart's dimensions,
 * or update does nothing. Components report edits through DOM events; these are written into the
 * record and passed on as action events, and it is the owner who answers a request for removal.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {boundsIncludeTimeRange, timestampIsInBounds} from '#models/trace/helpers/Timing.ts';
import {isLegacyTimelineFrame, type Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import type {ChartDimensions} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {EntriesLinkOverlay} from './components/EntriesLinkOverlay.ts';
import {EntryLabelOverlay} from './components/EntryLabelOverlay.ts';
import type {LabelGenerator} from './components/GeneratedLabel.ts';
import {TimeRangeOverlay} from './components/TimeRangeOverlay.ts';
import {TimespanBreakdownOverlay} from './components/TimespanBreakdownOverlay.ts';
import {
  AnnotationOverlayActionEvent,
  ConsentDialogVisibilityChange,
  EntryLabelMouseClick,
  EventReferenceClick,
  type OverlayEventMap,
  TimeRangeMouseOutEvent,
  TimeRangeMouseOverEvent,
} from './OverlayEvents.ts';
import {type OverlayCharts, OverlayGeometry} from './OverlayGeometry.ts';
import {
  type ChartName,
  chartForEntry,
  type EntriesLink,
  type EntryLabel,
  jsLogContext,
  type OverlayType,
  overlayIsSingleton,
  type TimelineOverlay,
  type TimeRangeLabel,
  type TimespanBreakdown,
} from './OverlayRecords.ts';
import {fillTimingsMarker} from './timingsMarker.ts';

/**
 * In pixels, the most height that a breakdown tied to an event may take.
 */
const BREAKDOWN_HEIGHT = 50;
/**
 * Pixels kept free between an event and the breakdown above it.
 */
const BREAKDOWN_GAP = 7;

export interface EntryQueries {
  isEntryCollapsedByUser(entry: TraceEvent): boolean;
  firstVisibleParentForEntry(entry: TraceEvent): TraceEvent | null;
  /** What can write a label for the entry, if anything. */
  labelGeneratorForEntry?(entry: TraceEvent): LabelGenerator | null;
}

export interface OverlaysOptions {
  /** Covers both charts. */
  container: HTMLElement;
  flameChartsContainers: Record<ChartName, HTMLElement>;
  charts: OverlayCharts;
  entryQueries: EntryQueries;
}

/**
 * Keeps an element for each overlay record and places it over the flame charts. Nothing is drawn before `update`, which
 * the owner calls after every draw of a chart.
 */
export class Overlays extends EventTarget {
  readonly geometry: OverlayGeometry;
  readonly #container: HTMLElement;
  readonly #charts: OverlayCharts;
  readonly #entryQueries: EntryQueries;
  /**
   * A record is live as long as it is a key here. The value is null until the first update after
   * it was added.
   */
  readonly #elements = new Map<TimelineOverlay, HTMLElement | null>();
  readonly #annotationsHidden = Settings.instance().moduleSetting<boolean>('annotations-hidden');
  /**
   * The link last placed without a second entry. Its loose end follows the mouse.
   */
  #linkInProgress: EntriesLink | null = null;

  constructor({container, flameChartsContainers, charts, entryQueries}: OverlaysOptions) {
    super();
    this.#container = container;
    this.#charts = charts;
    this.#entryQueries = entryQueries;
    this.geometry = new OverlayGeometry(charts);
    // Switching the setting takes effect at once, without waiting for a chart to draw.
    this.#annotationsHidden.addChangeListener(() => this.update());
    for (const element of Object.values(flameChartsContainers)) {
      element.addEventListener('mousemove', event => this.#followMouse(event));
    }
  }

  on<K extends keyof OverlayEventMap>(type: K, listener: (event: OverlayEventMap[K]) => void): void {
    this.addEventListener(type, listener as EventListener);
  }

  // The records

  /** Returns the record that is drawn: a second one of a kind that exists once is merged into the first. */
  add<T extends TimelineOverlay>(overlay: T): T {
    // With a timestamp marker at 100 already present, adding one at 500 moves the old record to
    // 500 and returns it. The record passed in is not registered then, so a caller has to keep the
    // returned one for later calls.
    const [existing] = overlayIsSingleton(overlay) ? this.overlaysOfType(overlay.type) : [];
    if (existing) {
      return Object.assign(existing, overlay);
    }
    // Adding the same record again must not reset its element to null, or the next update would
    // create a second one.
    if (!this.#elements.has(overlay)) {
      this.#elements.set(overlay, null);
    }
    return overlay;
  }

  /**
   * Changes the record alone; the elements follow at the next update.
   */
  updateExisting<T extends TimelineOverlay>(overlay: T, fields: Partial<T>): void {
    if (this.#elements.has(overlay)) {
      Object.assign(overlay, fields);
    } else {
      console.error('Trying to update an overlay that does not exist.');
    }
  }

  remove(overlay: TimelineOverlay): void {
    const element = this.#elements.get(overlay);
    // Deleted first, because a focused label sends an event when it is removed.
    this.#elements.delete(overlay);
    element?.remove();
  }

  /** Returns how many there were. */
  removeOverlaysOfType(type: OverlayType): number {
    const overlays = this.overlaysOfType(type);
    for (const overlay of overlays) {
      this.remove(overlay);
    }
    return overlays.length;
  }

  allOverlays(): TimelineOverlay[] {
    return [...this.#elements.keys()];
  }

  overlaysOfType<K extends OverlayType>(type: K): Array<Extract<TimelineOverlay, {type: K}>> {
    return this.allOverlays().filter(
      (overlay): overlay is Extract<TimelineOverlay, {type: K}> => overlay.type === type,
    );
  }

  /**
   * Looks at the entry field alone. Links and timings markers name their events in other fields
   * and are not found.
   */
  overlaysForEntry(entry: TraceEvent): TimelineOverlay[] {
    return this.allOverlays().filter(overlay => 'entry' in overlay && overlay.entry === entry);
  }

  /**
   * Does nothing for a record that is unknown or not drawn yet, so a new label needs an update
   * first.
   */
  enterLabelEditMode(overlay: EntryLabel): void {
    this.#elements
      .get(overlay)
      ?.querySelector('rorezuvu-entry-label-overlay')
      ?.setLabelEditabilityAndRemoveEmptyLabel(true);
  }

  /**
   * Hides the container as a whole; each overlay keeps its element and its own display value.
   */
  toggleAllOverlaysDisplayed(isDisplayed: boolean): void {
    this.#container.style.display = isDisplayed ? '' : 'none';
  }

  /**
   * Only stored, as is the visible window below. The elements move when update is called.
   */
  updateChartDimensions(chart: ChartName, dimensions: ChartDimensions): void {
    this.geometry.dimensions[chart] = dimensions;
  }

  updateVisibleWindow(window: TraceWindowMicro): void {
    this.geometry.visibleWindow = window;
  }

  reset(): void {
    // Cleared before the elements go, so that a label which loses the focus on its way out finds
    // its record gone and reports nothing.
    this.#elements.clear();
    this.#container.replaceChildren();
    this.#linkInProgress = null;
    // Without a window, update draws nothing until the owner has supplied new values.
    this.geometry.visibleWindow = null;
    this.geometry.dimensions = {};
  }

  // Elements

  #act(overlay: TimelineOverlay, action: 'Update' | 'Remove'): void {
    // An element can still send events after its record was removed. Those are dropped here.
    if (this.#elements.has(overlay)) {
      this.dispatchEvent(new AnnotationOverlayActionEvent(overlay, action));
    }
  }

  /**
   * Runs once per record. The listeners hold on to the record itself, which works because changes
   * are merged into it instead of replacing it. Kinds without a branch here need no more than the
   * element and its class.
   */
  #createElement(overlay: TimelineOverlay): HTMLElement {
    const element = this.#container.createChild('div', `overlay-item overlay-type-${overlay.type}`);
    const context = jsLogContext(overlay);
    if (context) {
      element.setAttribute('jslog', `${VisualLogging.item(context)}`);
    }
    if (overlay.type === 'ENTRY_LABEL') {
      this.#fillLabel(element, overlay);
    } else if (overlay.type === 'ENTRIES_LINK') {
      const link = element.appendChild(new EntriesLinkOverlay());
      link.addEventListener('entrylinkstartcreating', () => {
        // Changed before the event goes out, so that listeners see the new state; the update then
        // redraws the link in it.
        overlay.state = 'pending_to_event';
        this.#act(overlay, 'Update');
        this.update();
      });
    } else if (overlay.type === 'ENTRY_OUTLINE') {
      element.classList.add(`outline-reason-${overlay.outlineReason}`);
    } else if (overlay.type === 'TIME_RANGE') {
      this.#fillTimeRange(element, overlay);
    } else if (overlay.type === 'TIMESPAN_BREAKDOWN') {
      element.appendChild(new TimespanBreakdownOverlay()).isBelowEntry = overlay.renderLocation === 'BELOW_EVENT';
    } else if (overlay.type === 'TIMINGS_MARKER') {
      fillTimingsMarker(element, overlay, this.#charts.mainChart, event =>
        this.dispatchEvent(new EventReferenceClick(event)),
      );
    }
    return element;
  }

  #fillLabel(element: HTMLElement, overlay: EntryLabel): void {
    const label = element.appendChild(new EntryLabelOverlay(overlay.label, isLegacyTimelineFrame(overlay.entry)));
    // An owner that offers no generators and one that has none for this entry are treated alike.
    label.labelGenerator = this.#entryQueries.labelGeneratorForEntry?.(overlay.entry) ?? null;
    label.addEventListener('labelannotationsconsentdialogvisiblitychange', ({isVisible}) =>
      this.dispatchEvent(new ConsentDialogVisibilityChange(isVisible)),
    );
    // Only a request: the record stays until the owner calls remove.
    label.addEventListener('emptyentrylabelremoveevent', () => this.#act(overlay, 'Remove'));
    label.addEventListener('entrylabelchangeevent', ({newLabel}) => {
      // Written first, so that a listener can read the new text from the record.
      overlay.label = newLabel;
      this.#act(overlay, 'Update');
    });
    element.addEventListener('click', event => {
      // The click ends here, and the owner hears of it through the event below instead.
      event.consume(true);
      this.dispatchEvent(new EntryLabelMouseClick(overlay));
    });
  }

  #fillTimeRange(element: HTMLElement, overlay: TimeRangeLabel): void {
    const range = element.appendChild(new TimeRangeOverlay(overlay.label));
    range.addEventListener('timerangelabelchange', ({newLabel}) => {
      overlay.label = newLabel;
      this.#act(overlay, 'Update');
    });
    range.addEventListener('timerangeremoveevent', () => this.#act(overlay, 'Remove'));
    range.addEventListener('mouseover', () => this.dispatchEvent(new TimeRangeMouseOverEvent(overlay)));
    range.addEventListener('mouseout', () => this.dispatchEvent(new TimeRangeMouseOutEvent()));
  }

  // Placing

  update(): void {
    if (!this.geometry.visibleWindow || !this.geometry.dimensions.main) {
      return;
    }
    // Setting the value of a key already in the map is allowed during the loop, and so is deleting
    // one, which happens if a listener answers a request for removal at once.
    for (let [overlay, element] of this.#elements) {
      if (!element) {
        element = this.#createElement(overlay);
        this.#elements.set(overlay, element);
      }
      this.#place(overlay, element);
    }
    // Comes last, because it needs the elements of all ranges.
    this.#stackTimeRanges();
  }

  /**
   * Decides for each kind whether it is to be seen, and positions it if so.
   */
  #place(overlay: TimelineOverlay, element: HTMLElement): void {
    const {geometry} = this;
    // Display is set before placing, because text in a hidden element measures as zero and a label
    // is shifted by its measured text.
    const show = (isShown: boolean): boolean => {
      element.style.display = isShown ? 'block' : 'none';
      return isShown;
    };
    const showsAnnotations = !this.#annotationsHidden.get();
    switch (overlay.type) {
      case 'ENTRY_SELECTED':
      case 'ENTRY_OUTLINE':
        if (show(geometry.entryIsVisibleOnChart(overlay.entry))) {
          geometry.placeOnEntry(element, overlay.entry);
        }
        break;
      case 'TIME_RANGE':
        // The setting hides only ranges that carry a label; one without text stays.
        if (show(showsAnnotations || !overlay.label)) {
          this.#placeTimeRange(element, overlay);
        }
        break;
      case 'ENTRY_LABEL':
        if (show(showsAnnotations && geometry.entryIsVisibleOnChart(overlay.entry))) {
          this.#placeLabel(element, overlay);
        }
        break;
      case 'ENTRIES_LINK':
        // Here placing comes first, since only the attempt tells whether there is something to
        // show.
        show(showsAnnotations && this.#placeLink(element, overlay));
        break;
      case 'TIMESPAN_BREAKDOWN': {
        const {entry, sections} = overlay;
        const isInView = (): boolean => sections.some(({bounds}) => geometry.overlapsWindow(bounds));
        // Without an entry, a breakdown is shown wherever the window is. With one, the entry's row
        // and at least one section must be in view. The check for sections comes first because
        // placing reads the first and the last of them.
        if (show(sections.length > 0 && (!entry || (geometry.isVerticallyVisible(entry) && isInView())))) {
          this.#placeBreakdown(element, overlay);
        }
        break;
      }
      case 'TIMESTAMP_MARKER':
        if (show(timestampIsInBounds(geometry.visibleWindow!, overlay.timestamp))) {
          this.#placeMarker(element, overlay.timestamp);
        }
        break;
      case 'CANDY_STRIPED_TIME_RANGE':
        if (show(geometry.isVerticallyVisible(overlay.entry) && geometry.overlapsWindow(overlay.bounds))) {
          geometry.placeOnSpan(element, chartForEntry(overlay.entry), overlay.bounds.min, overlay.bounds.max, 2);
          geometry.placeOnRow(element, overlay.entry);
        }
        break;
      case 'TIMINGS_MARKER':
        if (show(geometry.isHorizontallyVisible(overlay.entries[0]))) {
          this.#placeMarker(element, overlay.entries[0].ts);
        }
        break;
    }
  }

  /**
   * Sets only the horizontal position, on the main chart's time scale.
   */
  #placeMarker(element: HTMLElement, time: Micro): void {
    element.style.left = `${this.geometry.xPixelForTime('main', time)}px`;
  }

  #placeTimeRange(element: HTMLElement, {bounds, showDuration}: TimeRangeLabel): void {
    const range = element.querySelector('rorezuvu-time-range-overlay')!;
    // The range gets its extent before its label is arranged in it below.
    this.geometry.placeOnSpan(element, 'main', bounds.min, bounds.max);
    range.duration = showDuration ? bounds.range : null;
    range.canvasRect = this.#charts.mainChart.canvasBoundingClientRect();
    range.updateLabelPositioning();
  }

  #placeLabel(element: HTMLElement, {entry}: EntryLabel): void {
    const label = element.querySelector('rorezuvu-entry-label-overlay')!;
    // The box around the entry is placed first and yields the rectangle that the text is aligned
    // to.
    const box = this.geometry.placeOnEntry(label.entryHighlightWrapper(), entry);
    // Without a rectangle or a height the label stays where it was and, if it is new, doesn't take
    // the focus yet.
    if (box?.height) {
      // Raised by the 32 pixels of text, padding and connector: for an entry at y 200 the element
      // starts at 168.
      element.style.top = `${box.y - EntryLabelOverlay.LABEL_AND_CONNECTOR_HEIGHT}px`;
      element.style.left = `${box.x}px`;
      element.style.width = `${box.width}px`;
      // Follows the position, as the first height gives a new label the focus. The text is
      // measured after that, at its final place.
      label.entryLabelVisibleHeight = box.height;
      label.keepTextWithin(this.#charts.mainChart.canvasBoundingClientRect());
    }
  }

  #placeBreakdown(element: HTMLElement, {sections, entry, renderLocation}: TimespanBreakdown): void {
    const {geometry} = this;
    const breakdown = element.querySelector('rorezuvu-timespan-breakdown-overlay')!;
    // The sections go in before their blocks are asked for, and the two are matched by index.
    breakdown.sections = sections;
    breakdown.canvasRect = this.#charts.mainChart.canvasBoundingClientRect();
    // The sections are in time order, so the first start and the last end enclose them.
    geometry.placeOnSpan(element, 'main', sections[0].bounds.min, sections.at(-1)!.bounds.max);
    for (const [index, block] of breakdown.renderedSections().entries()) {
      geometry.placeOnSpan(block, 'main', sections[index].bounds.min, sections[index].bounds.max);
    }
    const y = entry && renderLocation ? geometry.yPixelForEventOnChart(entry) : null;
    if (entry && y !== null) {
      // Above an event the breakdown shrinks when there is little room. At y 200 it may be 50 high
      // and starts at 143; at y 40 only 33 pixels are left, so it starts at 0 with a limit of 33.
      // Below an event at y 200 that is 17 high, it starts at 217 with the full 50.
      const above = y - BREAKDOWN_GAP;
      const isBelow = renderLocation === 'BELOW_EVENT';
      const height = isBelow ? BREAKDOWN_HEIGHT : Math.min(BREAKDOWN_HEIGHT, Math.max(above, 0));
      element.style.maxHeight = `${height}px`;
      element.style.top = `${isBelow ? y + (geometry.pixelHeightForEventOnChart(entry) ?? 0) : above - height}px`;
    }
    // Comes last, since it depends on the widths just set.
    breakdown.checkSectionLabelPositioning();
  }

  /** Returns whether there is anything to show. */
  #placeLink(element: HTMLElement, overlay: EntriesLink): boolean {
    const {geometry} = this;
    const queries = this.#entryQueries;
    // An entry that the user has collapsed is replaced by its first visible parent, if there is
    // one.
    const drawable = (entry: TraceEvent): TraceEvent | null =>
      queries.isEntryCollapsedByUser(entry) ? queries.firstVisibleParentForEntry(entry) : entry;
    const from = overlay.entryTo ? drawable(overlay.entryFrom) : overlay.entryFrom;
    // Undefined while there is no second entry, null when there is one but neither it nor a parent
    // can be drawn. Only null ends the attempt.
    const to = overlay.entryTo && drawable(overlay.entryTo);
    if (!from || to === null) {
      return false;
    }
    // With both ends in collapsed tracks nothing is drawn; with one, the link is kept but its
    // arrow is hidden.
    const isFromCollapsed = geometry.isInCollapsedTrack(from);
    const isToCollapsed = to !== undefined && geometry.isInCollapsedTrack(to);
    if (isFromCollapsed && isToCollapsed) {
      return false;
    }
    const link = element.querySelector('rorezuvu-entries-link-overlay')!;
    const endOf = (entry: TraceEvent, source: TraceEvent | undefined, box: HTMLElement) => {
      const placed = geometry.entryIsVisibleOnChart(entry) ? geometry.placeOnEntry(box, entry) : null;
      const x = geometry.xPixelForEventStartOnChart(entry) ?? 0;
      // An end that is out of view still determines the direction of the line.
      const unseen = {
        x,
        y: geometry.yPixelForEventOnChart(entry) ?? 0,
        width: (geometry.xPixelForEventEndOnChart(entry) ?? 0) - x,
        height: geometry.pixelHeightForEventOnChart(entry) ?? 0,
      };
      return {...(placed ?? unseen), isVisible: placed !== null, isSource: entry === source};
    };
    const start = endOf(from, overlay.entryFrom, link.entryFromWrapper());
    // A link that was merely offered is given up once its entry is out of view; one that the user
    // has started stays.
    if (!start.isVisible && overlay.state === 'creation_not_started') {
      this.#act(overlay, 'Remove');
      return false;
    }
    // Noted from the offer on, so that the mouse position is already known when the user starts
    // the link.
    if (!to) {
      this.#linkInProgress = overlay;
    }
    link.data = {
      state: overlay.state,
      from: start,
      to: to ? endOf(to, overlay.entryTo, link.entryToWrapper()) : null,
      hideArrow: isFromCollapsed || isToCollapsed,
      canvasWidth: geometry.dimensions.main?.widthPixels ?? 0,
    };
    return true;
  }

  #followMouse({clientX, clientY}: MouseEvent): void {
    const link = this.#linkInProgress && this.#elements.get(this.#linkInProgress);
    if (link) {
      // The mouse is measured from the viewport, the link from the container: if that begins 50
      // from the left, 350 becomes 300.
      const {left, top} = this.#container.getBoundingClientRect();
      link.querySelector('rorezuvu-entries-link-overlay')!.looseEnd = {x: clientX - left, y: clientY - top};
    }
  }

  /** A range that begins within an earlier one ends higher, so that both labels can be read. */
  #stackTimeRanges(): void {
    const ranges = this.overlaysOfType('TIME_RANGE').sort((a, b) => a.bounds.min - b.bounds.min);
    for (const [index, range] of ranges.entries()) {
      // Ranges from 0 to 100, 50 to 150 and 80 to 200 have 0, 1 and 2 earlier ones in their way,
      // so the second gets overlap-1 and the third overlap-2.
      const overlaps = ranges
        .slice(0, index)
        .filter(({bounds}) => boundsIncludeTimeRange({bounds, timeRange: range.bounds})).length;
      const classes = this.#elements.get(range)?.classList;
      // Toggling by a condition also takes the class away again when a range has moved.
      classes?.toggle('overlap-1', overlaps === 1);
      classes?.toggle('overlap-2', overlaps > 1);
    }
  }
}
