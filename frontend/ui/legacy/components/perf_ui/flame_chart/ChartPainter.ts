/*
 * Puts a complete frame of the chart together from the separate drawing functions. The batches say
 * which entries are to be drawn, and bars, titles and decorations all work from them. Content that
 * scrolls is painted first, in coordinates moved by the scroll offset; marker lines, grid and
 * ruler follow in a fixed position on top. A second entry point paints a single track for use
 * outside the normal frame, with the same bars and titles but none of the rest.
 */
import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import {RulerHeight} from '../FlameChartTypes.ts';
import {type Calculator, TimelineGrid} from '../TimelineGrid.ts';
import {BarPainter} from './BarPainter.ts';
import {getDrawBatches} from './batches.ts';
import {drawCustomEntries, drawDecorations, drawEventTitles, drawMarkers} from './drawEntries.ts';
import {drawFlowEvents} from './drawFlowEvents.ts';
import {drawGroupHeaders} from './drawGroupHeaders.ts';
import type {Scene} from './Scene.ts';

const MIN_PLAYABLE_WIDTH = 10;

export interface DrawnTrack {
  top: number;
  height: number;
  visibleEntries: Set<number>;
}

/**
 * Lets the time grid work on the visible window, while values are formatted from the start of the
 * provider's data.
 */
function calculatorOf({viewport, provider}: Scene): Calculator {
  return {
    computePosition: time => viewport.timeToPosition(time),
    formatValue: (time, precision) => provider.formatValue(time - provider.minimumBoundary(), precision),
    minimumBoundary: () => viewport.windowLeftTime(),
    maximumBoundary: () => viewport.windowRightTime(),
    zeroTime: () => provider.minimumBoundary(),
    boundarySpan: () => viewport.windowRightTime() - viewport.windowLeftTime(),
  };
}

/** Tells the entries of a group that are wider than so many pixels. */
function wideEntryTest(scene: Scene, groupIndex: number, minWidth: number): (entry: number) => boolean {
  const {groups, entryLevels} = scene.data;
  const {startLevel} = groups[groupIndex];
  // The last group reaches down to the last level.
  const endLevel = groups[groupIndex + 1]?.startLevel ?? scene.depth;
  return entry => entryLevels[entry] >= startLevel && entryLevels[entry] < endLevel && scene.barWidth(entry) > minWidth;
}

/** Paints a whole chart onto an empty canvas. */
export class ChartPainter {
  readonly #bars = new BarPainter();

  /** Returns whether the track of that name shows enough to play with. */
  draw(
    scene: Scene,
    context: CanvasRenderingContext2D,
    options: {focusedGroup: number; hasRuler: boolean; playableTrack: string},
  ): boolean {
    const {metrics, viewport, data} = scene;
    const ratio = window.devicePixelRatio;
    context.save();
    context.scale(ratio, ratio);
    // Scaled before it is moved, so the scroll offset counts in CSS pixels, like all places in the
    // layout. From here on, drawing functions can use content offsets directly.
    context.translate(0, -viewport.scrollOffset());
    context.font = metrics.font;

    const {drawBatches, titleIndices, markerIndices} = getDrawBatches(scene, context);
    // The order is the stacking: titles and decorations go over the bars, and the headers over
    // both.
    this.#bars.fill(scene, context, drawBatches);
    if (!metrics.isConfiguring) {
      drawCustomEntries(scene, context);
      drawMarkers(scene, context, markerIndices);
    }
    drawEventTitles(scene, context, titleIndices, metrics.width);
    for (const {indexes} of drawBatches) {
      drawDecorations(scene, context, indexes);
    }
    drawGroupHeaders(scene, context, options.focusedGroup);
    if (!metrics.isConfiguring) {
      drawFlowEvents(scene, context);
    }
    // Ends the scrolling coordinates. What follows stays in place when the chart scrolls.
    context.restore();

    this.#drawMarkerLines(scene, context);
    this.#drawGrid(scene, context, options.hasRuler);

    const track = data.groups.findIndex(({name}) => name.includes(options.playableTrack));
    if (track < 0 || track === data.groups.length - 1) {
      return false;
    }
    // Judged by the batches of this frame, so it changes with zooming and scrolling.
    const isWide = wideEntryTest(scene, track, MIN_PLAYABLE_WIDTH);
    return drawBatches.some(({indexes}) => indexes.some(isWide));
  }

  /** Only the wider entries of one group, at their offsets in the chart's content. */
  drawTrack(scene: Scene, context: CanvasRenderingContext2D, groupIndex: number, minWidth: number): DrawnTrack {
    // Unlike the full frame, this neither scales nor scrolls the context: the caller's own
    // transform decides where the content offsets fall.
    const isWide = wideEntryTest(scene, groupIndex, minWidth);
    context.font = scene.metrics.font;
    const {drawBatches, titleIndices} = getDrawBatches(scene, context);
    // Batches are copied with shorter lists, so the originals keep all their entries.
    const batches = drawBatches.map(batch => ({...batch, indexes: batch.indexes.filter(isWide)}));
    this.#bars.fill(scene, context, batches);
    drawEventTitles(scene, context, titleIndices.filter(isWide), scene.metrics.width);
    return {
      top: scene.layout.groupOffsets[groupIndex],
      height: scene.layout.shownGroups.find(({index}) => index === groupIndex)?.height ?? 0,
      visibleEntries: new Set(batches.flatMap(({indexes}) => indexes)),
    };
  }

  #drawMarkerLines({data: {markers}, viewport}: Scene, context: CanvasRenderingContext2D): void {
    const ratio = window.devicePixelRatio;
    // Needs the markers sorted by start time: the search jumps to the first one in the window, and
    // the loop ends at the first one behind it.
    const first = lowerBound(markers, viewport.windowLeftTime(), (time, marker) => time - marker.startTime());
    context.save();
    context.scale(ratio, ratio);
    context.translate(0, 3);
    for (
      let index = first;
      index < markers.length && markers[index].startTime() <= viewport.windowRightTime();
      index++
    ) {
      const marker = markers[index];
      marker.draw(context, viewport.timeToPosition(marker.startTime()), RulerHeight - 1, viewport.timeToPixel());
    }
    context.restore();
  }

  #drawGrid(scene: Scene, context: CanvasRenderingContext2D, hasRuler: boolean): void {
    const calculator = calculatorOf(scene);
    const grid = TimelineGrid.calculateGridOffsets(calculator);
    TimelineGrid.drawCanvasGrid(context, grid);
    if (!hasRuler) {
      return;
    }
    const navigations = scene.provider.mainFrameNavigationStartEvents?.() ?? [];
    const labelOf = (time: number): string => {
      // Labels count from the latest navigation before the time. Times before the first navigation
      // use that one and come out negative. This relies on the navigations being in order of time.
      const navigation = navigations.findLast(({ts}) => ts / 1000 < time) ?? navigations[0];
      // Navigation times are in microseconds, the rest in milliseconds. With a zero time of 1000
      // and a navigation at 1500000, the shift is 500, and the time 1700 is labelled 200.
      const shift = navigation ? navigation.ts / 1000 - calculator.zeroTime() : 0;
      return calculator.formatValue(time - shift, grid.precision);
    };
    TimelineGrid.drawCanvasHeaders(context, grid, labelOf, 3, RulerHeight);
  }
}
