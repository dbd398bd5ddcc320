import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {FlameChart} from './FlameChart.ts';
import type {FlameChartTimelineData} from './FlameChartTimelineData.ts';

/** The height of the strip with the times at the top of a chart. */
export const RulerHeight = 15;

export interface FlameChartGroupStyle {
  /** Of the header row, and of the collapsed group. */
  height: number;
  /** Free space above the group, unless it is the first among its siblings. */
  padding: number;
  collapsible: boolean;
  color: string;
  backgroundColor: string;
  nestingLevel: number;
  /** Of the group's levels; the chart's bar height when absent. */
  itemsHeight?: number;
  /** The name is drawn over the first level instead of on a row of its own. */
  shareHeaderLine?: boolean;
  /** The collapsed group shows its first level instead of a summary. */
  useFirstLineForOverview?: boolean;
  /** In the summary, entries with forced decoration are drawn one by one. */
  useDecoratorsForOverview?: boolean;
  font?: string;
}

/** A track. Its levels run from `startLevel` up to that of the next group. */
export interface FlameChartGroup {
  /** Also the key under which the chart remembers whether the group is expanded or hidden. */
  name: string;
  startLevel: number;
  expanded?: boolean;
  hidden?: boolean;
  selectable?: boolean;
  /** Shown while the pointer is over the header. */
  description?: string;
  style: FlameChartGroupStyle;
  /** These two are for the owner; the chart ignores them. */
  jslogContext?: string;
  showStackContextMenu?: boolean;
}

/** Times are microseconds. `startAtTime` counts from the entry's start, the others are absolute. */
export type FlameChartDecoration =
  | {type: 'CANDY'; startAtTime: number; endAtTime?: number}
  | {type: 'WARNING_TRIANGLE'; customStartTime?: number; customEndTime?: number}
  | {type: 'HIDDEN_DESCENDANTS_ARROW'};

/** An arrow between two entries. A hidden end stands for an entry in the collapsed subtree of the one named. */
export interface FlameChartInitiatorData {
  initiatorIndex: number;
  eventIndex: number;
  isInitiatorHidden?: boolean;
  isEntryHidden?: boolean;
}

export interface FlameChartMarker {
  startTime(): number;
  color(): string;
  title(): string | null;
  draw(context: CanvasRenderingContext2D, x: number, height: number, pixelsPerMillisecond: number): void;
}

/** Gives a colour as it is to be drawn for one entry: dimmed or unchanged. */
export type ColorTransform = (color: string) => string;

export interface DrawnPosition {
  x: number;
  width: number;
  /** Among overlapping entries the greatest is on top. */
  z?: number;
}

export type DrawOverride = (
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  width: number,
  height: number,
  timeToPosition: (time: number) => number,
  transformColor: ColorTransform,
) => DrawnPosition;

export interface FlameChartDataProvider {
  minimumBoundary(): number;
  totalTime(): number;
  maxStackDepth(): number;
  /** The chart processes the data again when it is another object, or has grown. */
  timelineData(): FlameChartTimelineData | null;
  formatValue(value: number, precision?: number): string;
  hasTrackConfigurationMode(): boolean;

  entryTitle(entryIndex: number): string | null;
  entryFont(entryIndex: number): string | null;
  /** Read once for each set of data, and again when the theme changes. */
  entryColor(entryIndex: number): string;
  textColor(entryIndex: number): string;
  /** Returns whether the provider has drawn the label itself. */
  decorateEntry(
    entryIndex: number,
    context: CanvasRenderingContext2D,
    text: string | null,
    barX: number,
    barY: number,
    barWidth: number,
    barHeight: number,
    unclippedBarX: number,
    timeToPixelRatio: number,
    transformColor: ColorTransform,
  ): boolean;
  /** Whether the entry is offered to `decorateEntry` at any width. Read once for each set of data. */
  forceDecoration(entryIndex: number): boolean;
  preparePopoverElement(entryIndex: number): Element | null;
  canJumpToEntry(entryIndex: number): boolean;

  getDrawOverride?(entryIndex: number): DrawOverride | undefined;
  groupForEvent?(entryIndex: number): FlameChartGroup | null;
  /** For levels whose entries overlap. */
  forceDrawableLevel?(level: number): boolean;
  /** In ascending order; the ruler counts from the latest one. */
  mainFrameNavigationStartEvents?(): ReadonlyArray<{readonly ts: number}>;
  preparePopoverForCollapsedArrow?(entryIndex: number): Element | null;
  customizedContextMenu?(event: MouseEvent, entryIndex: number, groupIndex: number): ContextMenu | undefined;
  entryHasAnnotations?(entryIndex: number): boolean;
  deleteAnnotationsForEntry?(entryIndex: number): void;
  modifyTree?(action: 'RESET_CHILDREN', entryIndex: number): void;
  /** Is offered the keys that are pressed while an entry is selected, and consumes those it handles. */
  handleFlameChartTransformKeyboardEvent?(event: KeyboardEvent, entryIndex: number, groupIndex: number): void;
}

export interface FlameChartDelegate {
  /** Asks for a window; the owner answers through `setWindowTimes`. */
  windowChanged(startTime: number, endTime: number, animate: boolean): void;
  updateRangeSelection(startTime: number, endTime: number): void;
  updateSelectedGroup(flameChart: FlameChart, group: FlameChartGroup | null): void;
  /** Double clicks are logged under it. */
  containingElement?(): Element;
}

export interface ChartDimensions {
  widthPixels: number;
  heightPixels: number;
  scrollOffsetPixels: number;
  allGroupsCollapsed: boolean;
}

export interface EventTypes {
  /** The keyboard asks the owner to select an entry. */
  EntrySelected: number;
  /** -1 for empty space. */
  EntryInvoked: number;
  EntryHovered: number;
  CanvasFocused: undefined;
  MouseMove: {mouseEvent: MouseEvent; timeInMicroSeconds: number};
  EntryLabelAnnotationAdded: {entryIndex: number; withLinkCreationButton: boolean};
  EntriesLinkAnnotationCreated: {entryFromIndex: number};
  TracksReorderStateChange: boolean;
  /** The window is in microseconds. */
  LatestDrawDimensions: {chart: ChartDimensions; traceWindow: {min: number; max: number; range: number}};
  ChartPlayableStateChange: boolean;
}
