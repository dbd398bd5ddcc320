/*
 * Binds one set of timeline data to a chart's viewport, metrics and dimming, and answers where its
 * entries and groups lie. The constructor builds the group tree before the layout, because the
 * layout is made from it. Horizontal positions are worked out from the viewport on each call,
 * while vertical ones are read from the layout that `updateLevelPositions` replaces. Drawing
 * leaves the positions of flags and custom-drawn entries in two maps here.
 */
import {clamp} from '#core/platform/NumberUtilities.ts';
import type {ChartViewport} from '../ChartViewport.ts';
import type {FlameChartTimelineData} from '../FlameChartTimelineData.ts';
import type {DrawnPosition, FlameChartDataProvider} from '../FlameChartTypes.ts';
import {ChartLayout, type LayoutOptions} from './ChartLayout.ts';
import type {Dimming} from './Dimming.ts';
import {EntryIndex} from './EntryIndex.ts';
import {buildGroupTree, type GroupTreeNode, updateGroupTree} from './GroupTree.ts';

/** Sizes in CSS pixels, which the chart keeps up to date. */
export interface Metrics extends LayoutOptions {
  width: number;
  height: number;
  font: string;
  textBaseline: number;
  textPadding: number;
}

/** One set of data as it stands in a chart: what drawing and hit testing share. */
export class Scene {
  readonly data: FlameChartTimelineData;
  readonly provider: FlameChartDataProvider;
  readonly viewport: ChartViewport;
  readonly metrics: Readonly<Metrics>;
  readonly index: EntryIndex;
  readonly tree: GroupTreeNode;
  readonly depth: number;
  readonly dimming: Dimming;
  layout!: ChartLayout;
  /** From the last draw; the custom-drawn entries are ordered topmost first. */
  readonly markerPositions = new Map<number, DrawnPosition>();
  readonly customDrawnPositions = new Map<number, DrawnPosition>();
  /**
   * Kept as a number because the groups array can change its length in place, which comparing
   * references would miss.
   */
  readonly #groupCount: number;

  constructor(
    data: FlameChartTimelineData,
    provider: FlameChartDataProvider,
    viewport: ChartViewport,
    metrics: Readonly<Metrics>,
    dimming: Dimming,
    previousTree?: GroupTreeNode,
  ) {
    this.dimming = dimming;
    this.data = data;
    this.provider = provider;
    this.viewport = viewport;
    this.metrics = metrics;
    this.depth = provider.maxStackDepth();
    this.#groupCount = data.groups.length;
    this.index = new EntryIndex(data, provider);
    // A previous tree that still fits is updated in place and returned, so this scene then shares
    // that object, and the order of tracks in it, with whoever passed it in.
    this.tree = previousTree
      ? updateGroupTree(data.groups, previousTree, this.depth)
      : buildGroupTree(data.groups, this.depth);
    this.updateLevelPositions();
  }

  /**
   * Identity is not enough, since the same object may have gained or lost entries or groups after
   * the index was built. Null already fails the first test, so its fields are not read.
   */
  isCurrentFor(data: FlameChartTimelineData | null): boolean {
    return (
      data === this.data &&
      data.entryStartTimes.length === this.index.entryCount &&
      data.groups.length === this.#groupCount
    );
  }

  updateLevelPositions(): void {
    this.layout = new ChartLayout(this.data.groups, this.tree, this.depth, this.metrics);
  }

  hasEntry(entry: number): boolean {
    return entry >= 0 && entry < this.index.entryCount;
  }

  clippedX(time: number): number {
    return clamp(this.viewport.timeToPosition(time), 0, this.metrics.width);
  }

  barX(entry: number): number {
    return this.clippedX(this.data.entryStartTimes[entry]);
  }

  barY(entry: number): number {
    return this.layout.levelOffsets[this.data.entryLevels[entry]];
  }

  /** Of the part that is on the canvas; at least a pixel. */
  barWidth(entry: number): number {
    const start = this.data.entryStartTimes[entry];
    // The NaN duration of a marker counts as 0 and yields 1. With a canvas 800 wide, a bar from
    // -50 to 120 is 120 wide, and one that lies wholly outside clips to 0 and yields 1.
    return Math.max(this.clippedX(start + (this.data.entryTotalTimes[entry] || 0)) - this.clippedX(start), 1);
  }

  barHeight(entry: number): number {
    return this.layout.levelHeights[this.data.entryLevels[entry]];
  }

  isEntryVisible(entry: number): boolean {
    return this.layout.visibleLevels[this.data.entryLevels[entry]] === 1;
  }

  hasRevealArrow(entry: number): boolean {
    return this.data.entryDecorations[entry]?.some(({type}) => type === 'HIDDEN_DESCENDANTS_ARROW') ?? false;
  }

  /** The group that holds the level itself, or -1. */
  groupIndexOfLevel(level: number): number {
    // Relies on groups being listed by ascending start. With starts 0, 0 and 3, level 2 gives
    // index 1: of groups that start together, the last one wins.
    return this.data.groups.findLastIndex(({startLevel}) => startLevel <= level);
  }

  /** The level after those of the group and of the groups nested in it. */
  endLevelWithChildren(groupIndex: number): number {
    const {groups} = this.data;
    const {nestingLevel} = groups[groupIndex].style;
    // With nesting levels 0, 1, 1, 0 and starts 0, 2, 4, 7, group 0 ends at 7 and group 1 at 4. If
    // no such group follows, the end is the depth of the whole chart.
    const next = groups.find((group, index) => index > groupIndex && group.style.nestingLevel <= nestingLevel);
    return next?.startLevel ?? this.depth;
  }

  isLastVisibleTopLevelGroup(groupIndex: number): boolean {
    // The children of the root are the top-level groups. The answer is also false when all of them
    // are hidden.
    const visible = this.tree.children.filter(({index}) => !this.data.groups[index].hidden);
    return visible.length === 1 && visible[0].index === groupIndex;
  }
}
