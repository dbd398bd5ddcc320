/*
 * Paints everything that belongs to a group rather than to its entries: gaps, separators,
 * collapsed overviews, names, configuration icons, arrows and the focus bracket. Only groups
 * touching the visible range are handled, in passes whose order decides what lies on top, with
 * names after the overviews. All vertical positions are layout offsets, not canvas offsets. The
 * exported sizes and the label width also serve hit testing, so a change to them moves both the
 * picture and the clickable areas.
 */
import {measureTextWidth} from '#ui/legacy/dom/TextMeasuring.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import type {FlameChartGroup} from '../FlameChartTypes.ts';
import {forEachColumn} from './batches.ts';
import type {ShownGroup} from './ChartLayout.ts';
import {dimColor} from './Dimming.ts';
import type {Scene} from './Scene.ts';

export const HEADER_LEFT_PADDING = 6;
export const ICON_SIZE = 16;
/** Where the buttons of the track configuration mode begin, and the room they take. */
export const ICON_X = {up: 6, down: 25, visibility: 44} as const;
/**
 * The last button spans 44 to 60, which leaves 3 pixels before the shifted header begins.
 */
export const CONFIGURATION_OFFSET = 63;

const INDENT = 13;
const ARROW_SIZE = 8;
const LABEL_PADDING = 3;

const ICONS = {
  up: 'M8 13V3M4 7l4-4 4 4',
  down: 'M8 3v10M4 9l4 4 4-4',
  show: 'M1.5 8Q8-.5 14.5 8 8 16.5 1.5 8ZM6 8a2 2 0 1 0 4 0 2 2 0 1 0-4 0',
  hide: 'M1.5 8Q8-.5 14.5 8 8 16.5 1.5 8ZM2.5 2.5l11 11',
} as const;

const themeColor = (name: string): string => ThemeSupport.instance().getComputedValue(name);

/** The width of the plate behind the name, including the arrow. The context must have the chart's font. */
export function labelWidthOf(context: CanvasRenderingContext2D, group: FlameChartGroup): number {
  // At nesting level 0 with a name 50 wide this is 13 + 4 + 50 + 6 - 6 = 67. The plate starts at 6
  // and ends at 73, while the text runs from 20 to 70, so 3 pixels remain after it.
  const indent = INDENT * (group.style.nestingLevel + 1);
  return indent + ARROW_SIZE / 2 + measureTextWidth(context, group.name) + 2 * LABEL_PADDING - HEADER_LEFT_PADDING;
}

export function drawGroupHeaders(scene: Scene, context: CanvasRenderingContext2D, focusedGroup: number): void {
  const {layout, metrics} = scene;
  if (!layout.shownGroups.length) {
    return;
  }
  const top = scene.viewport.scrollOffset();
  const bottom = top + metrics.height;
  // The padding lies above a group's offset, so a group whose padding alone is in view must stay
  // in the list.
  const groups = layout.shownGroups.filter(
    ({offset, height, group}) => offset - group.style.padding <= bottom && offset + height >= top,
  );

  // Fills the gap above a group: an offset of 100 with a padding of 10 gives a strip from 92 to
  // 98. First siblings get neither strip nor separator.
  context.fillStyle = themeColor('--sys-color-app-base-container');
  for (const {offset, group, isFirstSibling} of groups) {
    const {padding} = group.style;
    if (padding >= 5 && !isFirstSibling) {
      context.fillRect(0, offset - padding + 2, metrics.width, padding - 4);
    }
  }
  if (layout.totalHeight < bottom) {
    context.fillRect(0, layout.totalHeight + 2, metrics.width, bottom - layout.totalHeight);
  }

  // Comes after the gaps, because the separator, at 97 for an offset of 100, lies inside the strip
  // just filled and would be covered by it.
  context.fillStyle = themeColor('--sys-color-neutral-container');
  for (const {offset, group, isFirstSibling} of groups) {
    if (group.style.padding >= 4 && !isFirstSibling) {
      context.fillRect(0, offset - 3, metrics.width, 1);
    }
  }
  context.fillRect(0, layout.totalHeight + 1, metrics.width, 1);

  for (const {index, offset, group} of groups) {
    if (group.style.useFirstLineForOverview || metrics.isConfiguring) {
      continue;
    }
    // A collapsed group shows its entries in the header row; an open one gets a background there
    // only if it has the focus and does not share the row with entries.
    if (layout.isGroupCollapsed(index)) {
      drawCollapsedOverviewForGroup(scene, context, group, offset, scene.endLevelWithChildren(index));
    } else if (!group.style.shareHeaderLine && index === focusedGroup) {
      context.fillStyle = group.style.backgroundColor;
      context.fillRect(0, offset, metrics.width, group.style.height);
    }
  }

  // Has to be set before any name is measured, or the plates and strike-through lines would not
  // fit the text.
  context.font = metrics.font;
  for (const shown of groups) {
    drawName(scene, context, shown);
    // A single group can be neither reordered nor sensibly hidden, so it gets no icons.
    if (metrics.isConfiguring && scene.data.groups.length > 1) {
      drawConfigurationIcons(scene, context, shown);
    }
    if (layout.isGroupCollapsible(shown.index)) {
      drawExpansionArrow(scene, context, shown);
    }
    if (shown.index === focusedGroup) {
      drawFocusBracket(context, shown);
    }
  }
}

/** All levels of the group on one row, the deeper ones on top. */
function drawCollapsedOverviewForGroup(
  scene: Scene,
  context: CanvasRenderingContext2D,
  group: FlameChartGroup,
  y: number,
  endLevel: number,
): void {
  const {index, dimming, viewport} = scene;
  const {height, useDecoratorsForOverview} = group.style;
  const width = Math.ceil(scene.metrics.width);
  /** Each column holds twice the id of its colour, plus 1 if it is dimmed. */
  const columns = new Int32Array(width).fill(-1);
  // Entries without a colour are left out. Forced entries of a group that uses decorators are
  // painted at once and leave the columns alone; the others only mark their columns, where a later
  // level overwrites an earlier one.
  const visit = (entry: number): void => {
    const x = scene.barX(entry);
    const barWidth = scene.barWidth(entry);
    if (!index.color(entry)) {
      return;
    }
    if (!useDecoratorsForOverview || !index.isForced[entry]) {
      // Colour 3 is stored as 6, or as 7 when dimmed. Below, 7 >> 1 gives back the colour and 7 &
      // 1 the dimming.
      columns.fill(index.colorIds[entry] * 2 + Number(dimming.isDimmed(entry)), x, x + barWidth);
      return;
    }
    const transform = dimming.transformFor(entry);
    // Worked out from the start time instead of the bar, so the decorator also learns where the
    // entry begins when that is out of view.
    const unclippedX = viewport.timeToPosition(scene.data.entryStartTimes[entry]);
    context.fillStyle = transform(index.color(entry));
    context.fillRect(x, y, barWidth, height - 1);
    scene.provider.decorateEntry(
      entry,
      context,
      '',
      x,
      y,
      barWidth,
      height,
      unclippedX,
      viewport.timeToPixel(),
      transform,
    );
  };
  for (let level = group.startLevel; level < endLevel; level++) {
    forEachColumn(scene, level, visit);
  }

  // Joins equal neighbours into one rectangle, so the number of fills depends on colour changes
  // and not on entries. Columns 6, 6, 7 give one rectangle 2 wide and one 1 wide; the step moves
  // start to the old end and end one further.
  for (let start = 0, end = 1; start < width; start = end++) {
    const value = columns[start];
    while (end < width && columns[end] === value) {
      end++;
    }
    // Columns no entry has reached still hold -1 and stay unpainted.
    if (value >= 0) {
      const color = index.palette[value >> 1];
      context.fillStyle = value & 1 ? dimColor(color) : color;
      context.fillRect(start, y, end - start, height);
    }
  }
}

/**
 * Configuration mode shifts plate, name and arrow by the same amount to make room for the buttons.
 */
function leftOf(scene: Scene): number {
  return scene.metrics.isConfiguring ? CONFIGURATION_OFFSET : 0;
}

function drawName(scene: Scene, context: CanvasRenderingContext2D, {index, group, offset}: ShownGroup): void {
  const {style, name} = group;
  if (!name) {
    return;
  }
  // Entries may lie behind the name in these two cases, so a mostly opaque plate keeps it
  // readable. The alpha must go back to 1 before the text is drawn.
  if (scene.layout.isGroupCollapsed(index) || style.shareHeaderLine) {
    context.fillStyle = style.backgroundColor;
    context.globalAlpha = 0.8;
    context.fillRect(leftOf(scene) + HEADER_LEFT_PADDING, offset + 2, labelWidthOf(context, group), style.height - 4);
    context.globalAlpha = 1;
  }
  const x = leftOf(scene) + INDENT * (style.nestingLevel + 1) + ARROW_SIZE / 2 + LABEL_PADDING;
  context.fillStyle = group.hidden ? themeColor('--sys-color-token-subtle') : style.color;
  context.fillText(name, x, offset + style.height - scene.metrics.textBaseline);
  // Strikes the name of a hidden group through, in the fill colour just used for its text.
  if (group.hidden) {
    context.fillRect(x, Math.floor(offset + style.height / 2), measureTextWidth(context, name), 1);
  }
}

function drawConfigurationIcons(scene: Scene, context: CanvasRenderingContext2D, shown: ShownGroup): void {
  const {index, group, offset} = shown;
  // The icon paths are drawn from the origin, hence the translation; restoring undoes it together
  // with the stroke settings.
  const draw = (icon: keyof typeof ICONS, x: number, color: string): void => {
    context.save();
    context.translate(x, offset);
    context.strokeStyle = themeColor(color);
    context.lineWidth = 1.25;
    context.lineCap = 'round';
    context.stroke(new Path2D(ICONS[icon]));
    context.restore();
  };
  const color = group.hidden ? '--sys-color-token-subtle' : '--sys-color-on-surface';
  // Only top-level groups get the move buttons. The hit test makes the same distinction, and the
  // two must agree.
  if (group.style.nestingLevel === 0) {
    draw('up', ICON_X.up, color);
    draw('down', ICON_X.down, color);
  }
  const visibilityColor = scene.isLastVisibleTopLevelGroup(index) ? '--sys-color-state-disabled' : color;
  // The icon stands for what a click would do, not for the present state. On the last visible
  // top-level group it looks disabled.
  draw(group.hidden ? 'show' : 'hide', ICON_X.visibility, visibilityColor);
}

function drawExpansionArrow(scene: Scene, context: CanvasRenderingContext2D, {group, offset}: ShownGroup): void {
  const {style} = group;
  // The height of an equilateral triangle with side 8, about 6.9. The path is centred on the
  // origin so that the rotation turns the arrow in place.
  const depth = (ARROW_SIZE * Math.sqrt(3)) / 2;
  context.save();
  context.translate(
    leftOf(scene) + INDENT * (style.nestingLevel + 1) - 1,
    offset + style.height - scene.metrics.textBaseline - ARROW_SIZE / 2,
  );
  // The path points right; a quarter turn makes it point down. While configuring, the arrow stays
  // unturned even for expanded groups.
  if (group.expanded && !scene.metrics.isConfiguring) {
    context.rotate(Math.PI / 2);
  }
  context.beginPath();
  context.moveTo(-depth / 2, -ARROW_SIZE / 2);
  context.lineTo(-depth / 2, ARROW_SIZE / 2);
  context.lineTo(depth / 2, 0);
  context.fillStyle = themeColor('--sys-color-token-subtle');
  context.fill();
  context.restore();
}

function drawFocusBracket(context: CanvasRenderingContext2D, {group, offset, height}: ShownGroup): void {
  const top = offset - 2;
  // A group 100 high with a padding of 4 and a header of 17 gives 100, from 2 above its offset to
  // 98 below. The header height is the least that is framed.
  const length = Math.max(height - group.style.padding, group.style.height) + 4;
  context.fillStyle = themeColor('--selected-group-border');
  context.fillRect(0, top, 2, length);
  context.fillRect(0, top, 10, 2);
  context.fillRect(0, top + length - 2, 10, 2);
}
