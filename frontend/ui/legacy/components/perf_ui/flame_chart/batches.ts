import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import {measureTextWidth} from '#ui/legacy/dom/TextMeasuring.ts';
import {dimColor} from './Dimming.ts';
import type {Scene} from './Scene.ts';

export interface DrawBatch {
  color: string;
  outline: boolean;
  indexes: number[];
}

export interface DrawBatches {
  /** One for each pair of colour and outline. */
  drawBatches: DrawBatch[];
  titleIndices: number[];
  /** Each level from right to left. */
  markerIndices: number[];
}

/**
 * Visits from right to left the bars of a level that lie in the window, one for each pixel column: of those that start
 * in the same column, the latest. The others are jumped over, so the cost depends on the width and not on the data.
 * Returns the range of positions that it has passed.
 */
export function forEachColumn(scene: Scene, levelIndex: number, visit: (entry: number) => void): [number, number] {
  const {viewport} = scene;
  const level = scene.index.levels[levelIndex];
  const {entries, startTimes} = level;
  const durations = scene.data.entryTotalTimes;
  const left = viewport.windowLeftTime();
  const pixelsPerTime = viewport.timeToPixel();
  const last = level.lastBefore(viewport.windowRightTime());
  let position = last;
  while (position >= 0) {
    const entry = entries[position];
    const start = startTimes[position];
    if (Number.isNaN(durations[entry])) {
      position--;
      continue;
    }
    if (start < left && start + durations[entry] <= left) {
      break;
    }
    visit(entry);
    const column = Math.floor((start - left) * pixelsPerTime);
    position = column < 0 ? position - 1 : level.lastBefore(left + column / pixelsPerTime, position);
  }
  return [Math.max(position, 0), last];
}

/** Sorts the visible entries into bars that are filled together, entries that may get a label, and flags. */
export function getDrawBatches(scene: Scene, context: CanvasRenderingContext2D): DrawBatches {
  const {viewport, layout, metrics, index, dimming, provider} = scene;
  const {entryTotalTimes: durations, entryStartTimes: startTimes} = scene.data;
  const minTitleDuration = viewport.pixelToTimeOffset(2 * metrics.textPadding + measureTextWidth(context, '…'));
  const top = viewport.scrollOffset();
  const left = viewport.windowLeftTime();
  const result: DrawBatches = {drawBatches: [], titleIndices: [], markerIndices: []};
  /** Three slots for each colour: plain, dimmed, outlined. */
  const slots = new Array<DrawBatch | undefined>(index.palette.length * 3);

  const hasOverrides = index.drawOverrides.size > 0;

  const addBar = (entry: number): void => {
    if (hasOverrides && index.drawOverrides.has(entry)) {
      return;
    }
    const variant = dimming.isDimmed(entry) ? 1 : dimming.isOutlined(entry) ? 2 : 0;
    const slot = index.colorIds[entry] * 3 + variant;
    let batch = slots[slot];
    if (!batch) {
      const color = index.color(entry);
      batch = {color: variant === 1 && color ? dimColor(color) : color, outline: variant === 2, indexes: []};
      slots[slot] = batch;
      result.drawBatches.push(batch);
    }
    batch.indexes.push(entry);
    if (durations[entry] >= minTitleDuration && !index.isForced[entry]) {
      result.titleIndices.push(entry);
    }
  };

  for (let levelIndex = 0; levelIndex < scene.depth; levelIndex++) {
    const offset = layout.levelOffsets[levelIndex];
    const isInView = offset + layout.levelHeights[levelIndex] >= top && offset <= top + metrics.height;
    if (!isInView || !layout.visibleLevels[levelIndex]) {
      continue;
    }
    const level = index.levels[levelIndex];
    let [first, last] = [0, level.lastBefore(viewport.windowRightTime())];
    if (provider.forceDrawableLevel?.(levelIndex)) {
      for (let position = last; position >= 0; position--) {
        const entry = level.entries[position];
        if (startTimes[entry] + durations[entry] > left) {
          addBar(entry);
        }
      }
    } else {
      [first, last] = forEachColumn(scene, levelIndex, addBar);
    }

    const {specialPositions} = level;
    for (let at = lowerBound(specialPositions, last + 1) - 1; at >= 0 && specialPositions[at] >= first; at--) {
      const entry = level.entries[specialPositions[at]];
      if (Number.isNaN(durations[entry])) {
        result.markerIndices.push(entry);
      } else if (startTimes[entry] + durations[entry] >= left) {
        result.titleIndices.push(entry);
      }
    }
  }
  return result;
}
