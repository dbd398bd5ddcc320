/*
 * Draws a connector for each initiator pair whose target does not start left of the visible
 * window. Start and end come from entry times turned into canvas positions; a hidden end is moved
 * to the edge of a circle drawn on the bar that stands for it. The colours are set once before the
 * loop, and the circle helper relies on them for its stroke.
 */
import type {Scene} from './Scene.ts';

const COLOR = '#7f5050';
const HEAD_SIZE = 6;
const CIRCLE_RADIUS = 6;

/** Returns where the circle begins and ends; a bar without a wide reveal arrow gets none. */
function drawCircleAroundCollapseArrow(
  scene: Scene,
  context: CanvasRenderingContext2D,
  entry: number,
): {circleStartX: number; circleEndX: number} | undefined {
  const [x, y, width, height] = [scene.barX(entry), scene.barY(entry), scene.barWidth(entry), scene.barHeight(entry)];
  if (!scene.hasRevealArrow(entry) || width < 2 * height) {
    return undefined;
  }
  // The centre of the square at the bar's right end: a bar at 100, 60 wide and 17 high, gives
  // 151.5, so the circle runs from 145.5 to 157.5.
  const centerX = x + width - height / 2;
  context.save();
  context.beginPath();
  context.rect(x, y, width, height);
  context.clip();
  context.lineWidth = 1;
  // Starts a new path, since the clip rectangle would otherwise be stroked along with the circle.
  context.beginPath();
  context.arc(centerX, y + height / 2, CIRCLE_RADIUS, 0, 2 * Math.PI);
  context.stroke();
  context.restore();
  return {circleStartX: centerX - CIRCLE_RADIUS, circleEndX: centerX + CIRCLE_RADIUS};
}

/** The arrows from initiators to what they have caused. */
export function drawFlowEvents(scene: Scene, context: CanvasRenderingContext2D): void {
  const {viewport} = scene;
  const {entryStartTimes, entryTotalTimes, initiatorsData} = scene.data;
  context.fillStyle = COLOR;
  context.strokeStyle = COLOR;
  for (const {initiatorIndex, eventIndex, isInitiatorHidden, isEntryHidden} of initiatorsData) {
    const targetStart = entryStartTimes[eventIndex];
    if (targetStart < viewport.windowLeftTime()) {
      continue;
    }
    const initiatorStart = entryStartTimes[initiatorIndex];
    // A NaN duration counts as zero, so the line can still start at the initiator.
    const initiatorEnd = initiatorStart + (entryTotalTimes[initiatorIndex] || 0);
    const endsBeforeTarget = initiatorEnd < targetStart;
    // An initiator still running when the target starts is left from its own start, but never from
    // left of pixel 5.
    let startX = viewport.timeToPosition(
      endsBeforeTarget ? initiatorEnd : Math.max(initiatorStart, viewport.pixelToTime(5)),
    );
    let endX = viewport.timeToPosition(targetStart);
    if (isInitiatorHidden) {
      startX = drawCircleAroundCollapseArrow(scene, context, initiatorIndex)?.circleEndX ?? startX;
    }
    if (isEntryHidden) {
      endX = drawCircleAroundCollapseArrow(scene, context, eventIndex)?.circleStartX ?? endX;
    }
    const startY = scene.barY(initiatorIndex) + scene.barHeight(initiatorIndex) / 2;
    const endY = scene.barY(eventIndex) + scene.barHeight(eventIndex) / 2;

    // With 3 pixels or less between the ends there is no room for a head, and the line gets
    // thinner.
    const hasHead = endX - startX > HEAD_SIZE / 2;
    if (hasHead) {
      context.beginPath();
      context.moveTo(endX, endY);
      context.lineTo(endX - HEAD_SIZE, endY - HEAD_SIZE / 2);
      context.lineTo(endX - HEAD_SIZE, endY + HEAD_SIZE / 2);
      context.fill();
    }
    // From 100 to 140 the line turns at 120. With an overlapping initiator it drops straight down
    // at the start.
    const turnX = endsBeforeTarget ? (startX + endX) / 2 : startX;
    context.lineWidth = hasHead ? 0.5 : 0.2;
    context.beginPath();
    context.moveTo(startX, startY);
    context.lineTo(turnX, startY);
    context.lineTo(turnX, endY);
    context.lineTo(endX, endY);
    context.stroke();
  }
}
