/*
 * Paints custom entries, marker flags, titles and decorations from the geometry that the scene
 * supplies. The lists of markers and titles come from sorting the visible entries into batches,
 * whereas custom entries are taken straight from the index. Custom entries and flags also store
 * where they ended up in the scene's maps, which are refilled on each draw. Colours pass through
 * the entry's dimming transform in most steps, so that what is drawn on a dimmed bar fades with
 * it.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {measureTextWidth, trimTextMiddle} from '#ui/legacy/dom/TextMeasuring.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import type {DrawnPosition, FlameChartDecoration} from '../FlameChartTypes.ts';
import type {Scene} from './Scene.ts';

// What is drawn on and beside the bars. The context is in CSS pixels of the scrolled content.

const FLAG_PADDING = 4;
const TRIANGLE_SIZE = 8;
const STRIPE_COLOR = 'rgba(255, 0, 0, 0.8)';
const STRIPE_DISTANCE = 4;
const REVEAL_ARROW_COLOR = '#474747';
/**
 * Later types are painted over earlier ones, so stripes end up beneath the triangle and the arrow.
 */
const DECORATION_ORDER: Array<FlameChartDecoration['type']> = ['CANDY', 'WARNING_TRIANGLE', 'HIDDEN_DESCENDANTS_ARROW'];

export function drawCustomEntries(scene: Scene, context: CanvasRenderingContext2D): void {
  const {entryStartTimes, entryTotalTimes} = scene.data;
  const timeToPosition = (time: number): number => scene.viewport.timeToPosition(time);
  const positions: Array<[number, DrawnPosition]> = [];
  for (const [entry, draw] of scene.index.drawOverrides) {
    // Skipped entries get no position either, so nothing is recorded for a hidden group.
    if (scene.provider.groupForEvent?.(entry)?.hidden) {
      continue;
    }
    const x = timeToPosition(entryStartTimes[entry]);
    const width = timeToPosition(entryStartTimes[entry] + entryTotalTimes[entry]) - x;
    const transform = scene.dimming.transformFor(entry);
    // The provider's callback may change any context state; restoring it keeps one entry from
    // affecting the next.
    context.save();
    positions.push([
      entry,
      draw(context, x, scene.barY(entry), width, scene.barHeight(entry), timeToPosition, transform),
    ]);
    context.restore();
  }
  scene.customDrawnPositions.clear();
  // Highest `z` first, with a missing one counted as 0. A Map iterates in the order of insertion,
  // so a lookup that stops at the first match finds the topmost entry.
  for (const [entry, position] of positions.sort(([, a], [, b]) => (b.z ?? 0) - (a.z ?? 0))) {
    scene.customDrawnPositions.set(entry, position);
  }
}

/** Flags that would overlap are laid side by side. */
export function drawMarkers(scene: Scene, context: CanvasRenderingContext2D, markerIndices: readonly number[]): void {
  scene.markerPositions.clear();
  let lastLevel = -1;
  let nextFreeX = -Infinity;
  // The markers of a level arrive from right to left. Reversing them lets each flag be pushed
  // right by the one before it, and keeps the markers of a level adjacent, as the reset of
  // `nextFreeX` requires.
  for (const entry of markerIndices.toReversed()) {
    const title = scene.provider.entryTitle(entry);
    if (!title) {
      continue;
    }
    if (scene.data.entryLevels[entry] !== lastLevel) {
      lastLevel = scene.data.entryLevels[entry];
      nextFreeX = -Infinity;
    }
    const x = Math.max(scene.viewport.timeToPosition(scene.data.entryStartTimes[entry]), nextFreeX);
    const y = scene.barY(entry);
    const height = scene.barHeight(entry);
    const width = Math.ceil(measureTextWidth(context, title)) + 2 * FLAG_PADDING;
    // A title 40.2 wide at x 100 gives a flag of 41 + 8 = 49, so the next free place is 150 and a
    // marker at 130 moves there.
    nextFreeX = x + width + 1;
    scene.markerPositions.set(entry, {x, width});
    context.fillStyle = scene.dimming.transformFor(entry)(scene.index.color(entry));
    context.fillRect(x, y, width, height - 1);
    context.fillStyle = 'white';
    context.fillText(title, x + FLAG_PADDING, y + height - scene.metrics.textBaseline);
  }
}

export function drawEventTitles(
  scene: Scene,
  context: CanvasRenderingContext2D,
  titleIndices: readonly number[],
  maxWidth: number,
): void {
  const {provider, viewport} = scene;
  const {font, textPadding, textBaseline} = scene.metrics;
  const pixelsPerTime = viewport.timeToPixel();
  const dimmedTextColor = ThemeSupport.instance().getComputedValue('--sys-color-on-surface-subtle');
  context.font = font;
  for (const entry of titleIndices) {
    const x = scene.barX(entry);
    const y = scene.barY(entry);
    const width = Math.min(scene.barWidth(entry), maxWidth);
    const height = scene.barHeight(entry);
    // On a bar wide enough for the large arrow, a square at the right end is kept free of text. At
    // height 17 that applies above a width of 34, the same limit that `decorate` uses to choose
    // the arrow.
    const rightPadding = width > 2 * height && scene.hasRevealArrow(entry) ? height : textPadding;
    let title = provider.entryTitle(entry);
    title &&= trimTextMiddle(context, title, width - textPadding - rightPadding);
    // `x` is clipped to the canvas, which keeps the title in view when the bar starts further
    // left. The provider gets the true start as well, and this may be negative.
    const unclippedX = viewport.timeToPosition(scene.data.entryStartTimes[entry]);
    const transform = scene.dimming.transformFor(entry);
    // Called even without a title. A truthy result means that the provider has taken care of the
    // text, and the font is set again because it may have changed it.
    if (provider.decorateEntry(entry, context, title, x, y, width, height, unclippedX, pixelsPerTime, transform)) {
      context.font = font;
    } else if (title) {
      context.fillStyle = scene.dimming.isDimmed(entry) ? dimmedTextColor : provider.textColor(entry);
      context.fillText(title, x + textPadding, y + height - textBaseline);
    }
  }
}

const stripePatterns = new Map<string, CanvasPattern>();

/**
 * The tile holds one diagonal, from (0, 3) at the bottom left to (3, 0) at the top right, which
 * repetition joins into continuous slanted lines. Dimmed and plain stripes differ in colour and so
 * get separate cached patterns.
 */
function stripesOf(color: string): CanvasPattern {
  return getWithDefault(stripePatterns, color, () => {
    const canvas = document.createElement('canvas');
    canvas.width = STRIPE_DISTANCE;
    canvas.height = STRIPE_DISTANCE;
    const context = canvas.getContext('2d')!;
    context.fillStyle = color;
    for (let step = 0; step < STRIPE_DISTANCE; step++) {
      context.fillRect(step, STRIPE_DISTANCE - 1 - step, 1, 1);
    }
    return context.createPattern(canvas, 'repeat')!;
  });
}

function fillTriangle(
  context: CanvasRenderingContext2D,
  clip: [x: number, y: number, width: number, height: number],
  color: string,
  corners: Array<[number, number]>,
): void {
  // A clip can only be widened again by restoring the context, hence the save around it.
  context.save();
  context.beginPath();
  context.rect(...clip);
  context.clip();
  // Drops the clip rectangle from the path, which would otherwise be filled too. The first
  // `lineTo` on an empty path acts as a move, and `fill` closes the shape.
  context.beginPath();
  for (const corner of corners) {
    context.lineTo(...corner);
  }
  context.fillStyle = color;
  context.fill();
  context.restore();
}

export function drawDecorations(scene: Scene, context: CanvasRenderingContext2D, entries: readonly number[]): void {
  const {entryDecorations} = scene.data;
  if (!entryDecorations.length) {
    return;
  }
  for (const entry of entries) {
    const decorations = entryDecorations[entry];
    if (decorations?.length) {
      decorate(scene, context, entry, decorations);
    }
  }
}

function decorate(scene: Scene, context: CanvasRenderingContext2D, entry: number, list: FlameChartDecoration[]): void {
  const start = scene.data.entryStartTimes[entry];
  const duration = scene.data.entryTotalTimes[entry];
  const transform = scene.dimming.transformFor(entry);
  const x = scene.barX(entry);
  const y = scene.barY(entry);
  const height = scene.barHeight(entry);
  let width = scene.barWidth(entry);
  // Sorting a copy leaves the list in the data as it was.
  for (const decoration of list.toSorted(
    (a, b) => DECORATION_ORDER.indexOf(a.type) - DECORATION_ORDER.indexOf(b.type),
  )) {
    if (decoration.type === 'CANDY') {
      const {startAtTime, endAtTime} = decoration;
      // Decoration times are divided by 1000 to match entry times. A `startAtTime` of 50000 on an
      // entry lasting 80 stripes it from 50 after its start; `startAtTime` is relative to the
      // entry, but `endAtTime` is absolute. A NaN duration fails the test.
      if (duration >= startAtTime / 1000) {
        const from = scene.clippedX(start + startAtTime / 1000);
        const to = scene.clippedX(endAtTime === undefined ? start + duration : endAtTime / 1000);
        context.fillStyle = stripesOf(transform(STRIPE_COLOR));
        context.fillRect(from, y, Math.max(to - from, 0), height - 1);
      }
    } else if (decoration.type === 'WARNING_TRIANGLE') {
      const {customStartTime, customEndTime} = decoration;
      if (customEndTime !== undefined) {
        // The new width also applies to an arrow painted after this triangle.
        width = scene.clippedX(customEndTime / 1000) - x;
      }
      const right = x + width;
      // Keeps the triangle from reaching left of the custom start: with the right edge at 200 and
      // the start at 195, the left corner moves from 192 to 195.
      const room = customStartTime === undefined ? Infinity : right - scene.clippedX(customStartTime / 1000);
      fillTriangle(context, [x, y, width, height], transform('red'), [
        [right - Math.min(TRIANGLE_SIZE, room), y],
        [right, y],
        [right, y + TRIANGLE_SIZE],
      ]);
    } else {
      const [right, bottom] = [x + width, y + height];
      const wide: Array<[number, number]> = [
        [right - 12, y + 6],
        [right - 5, y + 6],
        [right - 8.5, bottom - 6],
      ];
      const narrow: Array<[number, number]> = [
        [right - TRIANGLE_SIZE, bottom],
        [right, bottom],
        [right, y + TRIANGLE_SIZE],
      ];
      // At height 17, a bar 40 wide gets the arrow set in from the edge, and one 30 wide gets the
      // small corner triangle.
      fillTriangle(context, [x, y, width, height], REVEAL_ARROW_COLOR, width > 2 * height ? wide : narrow);
    }
  }
}
