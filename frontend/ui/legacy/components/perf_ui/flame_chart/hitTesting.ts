/*
 * Finds what lies under a point of the canvas: an entry, a group with the part of its header, or
 * the reveal arrow of an entry. The scroll offset is added to the vertical coordinate first, since
 * the layout counts from the top of the content. Header areas are computed from the same constants
 * and label width that the drawing uses. A miss is reported as -1, because 0 is a valid index.
 */
import {CONFIGURATION_OFFSET, HEADER_LEFT_PADDING, ICON_SIZE, ICON_X, labelWidthOf} from './drawGroupHeaders.ts';
import type {Scene} from './Scene.ts';

// Coordinates are offsets on the canvas.

const HIT_MARGIN = 3;

export type HoverType =
  | 'ERROR'
  | 'INSIDE_TRACK_HEADER'
  | 'INSIDE_TRACK'
  | 'OUTSIDE_TRACKS'
  | 'TRACK_CONFIG_UP_BUTTON'
  | 'TRACK_CONFIG_DOWN_BUTTON'
  | 'TRACK_CONFIG_HIDE_BUTTON'
  | 'TRACK_CONFIG_SHOW_BUTTON';

export interface GroupHit {
  groupIndex: number;
  hoverType: HoverType;
}

export function entryAt(scene: Scene, x: number, y: number): number {
  const {viewport} = scene;
  const {entryLevels, entryStartTimes, entryTotalTimes} = scene.data;
  const levelIndex = x < 0 || y < 0 ? -1 : scene.layout.levelAt(y + viewport.scrollOffset());
  if (levelIndex < 0) {
    return -1;
  }
  // Custom-drawn entries and markers have recorded positions that can differ from their times, so
  // these are asked before the times are.
  for (const positions of [scene.customDrawnPositions, scene.markerPositions]) {
    for (const [entry, position] of positions) {
      if (entryLevels[entry] === levelIndex && x >= position.x && x < position.x + position.width) {
        return entry;
      }
    }
  }
  const level = scene.index.levels[levelIndex];
  // Clamped to 0, so that a point shortly before the first entry can still hit it through the
  // margin.
  const position = Math.max(level.lastAtOrBefore(viewport.pixelToTime(x)), 0);
  const isHit = (entry: number): boolean => {
    const start = entryStartTimes[entry];
    const startX = viewport.timeToPosition(start);
    const endX = viewport.timeToPosition(start + entryTotalTimes[entry]);
    return startX - HIT_MARGIN < x && x < endX + HIT_MARGIN;
  };
  // Only a level that is drawn entry by entry has entries inside others.
  const mayEnclose = level.entries.subarray(0, scene.provider.forceDrawableLevel?.(levelIndex) ? position : 0);
  // The following entry is tried too, because its margin reaches left: one starting at 100 is hit
  // from just above 97. After that, the nearest earlier entry that covers the point wins.
  return level.entries.subarray(position, position + 2).find(isHit) ?? mayEnclose.findLast(isHit) ?? -1;
}

/**
 * Changes the font of the context, since the label must be measured as it was drawn.
 */
export function groupAt(scene: Scene, context: CanvasRenderingContext2D, x: number, canvasY: number): GroupHit {
  if (x < 0 || canvasY < 0) {
    return {groupIndex: -1, hoverType: 'ERROR'};
  }
  const y = canvasY + scene.viewport.scrollOffset();
  const shown = scene.layout.shownGroups.find(({offset, height}) => y >= offset && y < offset + height);
  const outside: GroupHit = {groupIndex: -1, hoverType: 'OUTSIDE_TRACKS'};
  if (!shown) {
    return outside;
  }
  const {index: groupIndex, group, offset} = shown;
  const isInHeaderRow = y < offset + group.style.height;
  context.font = scene.metrics.font;
  const textEnd = HEADER_LEFT_PADDING + labelWidthOf(context, group);
  if (!scene.metrics.isConfiguring) {
    return {groupIndex, hoverType: isInHeaderRow && x <= textEnd ? 'INSIDE_TRACK_HEADER' : 'INSIDE_TRACK'};
  }
  // While configuring, only the header row up to the end of the shifted label counts as part of a
  // track.
  if (!isInHeaderRow || x > CONFIGURATION_OFFSET + textEnd) {
    return outside;
  }
  // Half-open ranges of 16 pixels: 6 to 22, 25 to 41 and 44 to 60. The gaps between them count as
  // header.
  const isOn = (iconX: number): boolean => x >= iconX && x < iconX + ICON_SIZE;
  const isTopLevel = group.style.nestingLevel === 0;
  if (isTopLevel && isOn(ICON_X.up)) {
    return {groupIndex, hoverType: 'TRACK_CONFIG_UP_BUTTON'};
  }
  if (isTopLevel && isOn(ICON_X.down)) {
    return {groupIndex, hoverType: 'TRACK_CONFIG_DOWN_BUTTON'};
  }
  if (isOn(ICON_X.visibility)) {
    return {groupIndex, hoverType: group.hidden ? 'TRACK_CONFIG_SHOW_BUTTON' : 'TRACK_CONFIG_HIDE_BUTTON'};
  }
  return {groupIndex, hoverType: 'INSIDE_TRACK_HEADER'};
}

/** The arrow takes the square at the bar's right end. */
export function isOverRevealArrow(scene: Scene, entry: number, x: number, y: number): boolean {
  // Asking for the entry at the point as well rules out other levels and places where another
  // entry takes precedence.
  if (!scene.hasEntry(entry) || !scene.hasRevealArrow(entry) || entryAt(scene, x, y) !== entry) {
    return false;
  }
  const [width, height] = [scene.barWidth(entry), scene.barHeight(entry)];
  const right = scene.barX(entry) + width;
  // A bar ending at 160 with a height of 17 has its arrow between 143 and 160.
  return width > 2 * height && x > right - height && x < right;
}
