/*
 * Paints the details of frames, screenshots, interactions, network requests and WebSocket
 * connections onto a 2D canvas. Interactions and requests share a path: times become positions
 * through bar.xOf, the positions are clamped into order, narrowBar erases what lies outside them
 * and adds whiskers, and the title is drawn last. Apart from the cached stripe patterns, the
 * functions work from their arguments and the canvas state.
 */
import {preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Events from '#models/trace/types/Events.ts';
import {measureTextWidth, trimTextEnd} from '#ui/legacy/dom/TextMeasuring.ts';
import {drawWhisker, ENTRY_TEXT_COLOR, themeColor, WHISKER_COLOR} from '../tracks/AppenderUtils.ts';
import {getOrQueue} from '../utils/ImageCache.ts';

// Entries that are more than a bar with a label. The chart has filled the bar by the time these are called.

export interface Bar {
  x: number;
  y: number;
  width: number;
  height: number;
  /** The place of a time of the trace, which may lie outside the canvas. */
  xOf(time: number): number;
}

const TILE_SIZE = 17;
const TEXT_BASELINE = 5;
const MIN_REQUEST_TITLE_WIDTH = 20;

/**
 * Keyed by isPartial, so there are at most two patterns to hold.
 */
const patterns = new Map<boolean, CanvasPattern>();

/** Stripes for a dropped frame, broken ones for a frame that was presented in part. */
function droppedFramePattern(isPartial: boolean): CanvasPattern {
  return getWithDefault(patterns, isPartial, () => {
    const tile = new OffscreenCanvas(TILE_SIZE, TILE_SIZE);
    const context = tile.getContext('2d')!;
    context.fillStyle = 'white';
    context.strokeStyle = 'white';
    if (isPartial) {
      context.lineWidth = 2;
      // Both strokes lie on the diagonal x + y = 17, so they continue from tile to tile as one
      // line, with gaps around (9, 8) and at the lower left corner.
      context.stroke(new Path2D('M17 0L10 7M8 9L2 15'));
    } else {
      // Turning about the centre keeps the tile covered: its corners are about 12 units away, and
      // the stripes reach 17 in each direction.
      context.translate(TILE_SIZE / 2, TILE_SIZE / 2);
      context.rotate(Math.PI / 4);
      for (let x = -TILE_SIZE; x < TILE_SIZE; x += 3) {
        context.fillRect(x, -TILE_SIZE, 1, 2 * TILE_SIZE);
      }
    }
    return context.createPattern(tile, 'repeat')!;
  });
}

export function drawFrame(context: CanvasRenderingContext2D, frame: Events.LegacyTimelineFrame, bar: Bar): void {
  const {x, y, width, height} = bar;
  // Clears the last column as a gap before whatever follows; a bar of 4 pixels or less keeps its
  // full width.
  if (width > 4) {
    context.clearRect(x + width - 1, y, 1, height - 1);
  }
  if (frame.dropped && width > 2) {
    context.fillStyle = droppedFramePattern(frame.isPartial);
    context.fillRect(x + 1, y, width - 2, height - 1);
  }
  if (width > MIN_REQUEST_TITLE_WIDTH) {
    // Dividing by 1000 turns microseconds into milliseconds: 16700 becomes 16.7. A text that does
    // not fit is left out, not trimmed.
    const text = preciseMillisToString(frame.duration / 1000, 1);
    const textWidth = measureTextWidth(context, text);
    if (textWidth <= width - 2) {
      context.fillStyle = ENTRY_TEXT_COLOR;
      context.fillText(text, x + (width - textWidth) / 2, y + height - TEXT_BASELINE);
    }
  }
}

export function drawScreenshot(context: CanvasRenderingContext2D, screenshot: Events.AnyScreenshot, bar: Bar): void {
  const {x, y, width, height} = bar;
  const image = width > 2 && getOrQueue(screenshot);
  if (!image) {
    return;
  }
  const imageHeight = height - 2;
  // Fits the height and keeps the proportions: an 800 by 600 image in a bar 62 high is drawn 80 by
  // 60.
  const imageWidth = Math.floor((image.naturalWidth * imageHeight) / image.naturalHeight);
  context.save();
  context.beginPath();
  context.rect(x, y, width, height);
  // The image can be wider than the bar, and the clip keeps it off the neighbours. Only restore()
  // lifts a clip, hence the save() above.
  context.clip();
  context.drawImage(image, x + 1, y + 1, imageWidth, imageHeight);
  context.strokeStyle = WHISKER_COLOR;
  context.lineWidth = 1;
  context.strokeRect(x + 0.5, y + 0.5, Math.min(width - 1, imageWidth + 1), imageHeight);
  context.restore();
}

/** Keeps only the part of the bar between the two positions, and draws whiskers from there to the ends of the event. */
function narrowBar(context: CanvasRenderingContext2D, event: Events.Event, bar: Bar, from: number, to: number): void {
  const {x, y, width, height} = bar;
  // Bounded at 0 because clearRect with a negative width would erase pixels outside the bar. With
  // x 100, width 80, from 120 and to 160, it clears 100 to 120 and 160 to 180.
  context.clearRect(x, y, Math.max(from - x, 0), height - 1);
  context.clearRect(to, y, Math.max(x + width - to, 0), height - 1);
  const middle = Math.floor(y + height / 2) - 0.5;
  drawWhisker(context, Math.floor(bar.xOf(event.ts)) + 0.5, from, middle);
  // The callers may push the right position past the end of the event, so the whisker never ends
  // left of it. A missing duration counts as 0.
  drawWhisker(context, Math.floor(Math.max(bar.xOf(event.ts + (event.dur ?? 0)), to)) - 0.5, to, middle);
}

/** The bar is the handling; the whiskers are the input delay and the presentation delay. */
export function drawInteraction(
  context: CanvasRenderingContext2D,
  interaction: Events.SyntheticInteractionPair,
  title: string,
  bar: Bar,
): void {
  const end = bar.xOf(interaction.processingEnd);
  // Leaves at least one pixel of bar: if both times fall on 200, the bar runs from 199 to 200.
  const start = Math.min(bar.xOf(interaction.processingStart), end - 1);
  narrowBar(context, interaction, bar, start, end);
  const textX = Math.max(start, bar.x) + 5;
  if (title && textX + measureTextWidth(context, title) <= end) {
    context.fillStyle = ENTRY_TEXT_COLOR;
    context.fillText(title, textX, bar.y + bar.height - TEXT_BASELINE);
  }
}

/** Pale while it waits for the response, full while that downloads; the whiskers are queueing and the main thread. */
export function drawRequest(
  context: CanvasRenderingContext2D,
  request: Events.SyntheticNetworkRequest,
  title: string,
  bar: Bar,
): void {
  const {syntheticData, fromServiceWorker} = request.args.data;
  // Each position is held at or after the one before, and the bar is at least a pixel wide.
  // Positions of 100, 90 and 100 become 100, 100 and 101.
  const sendStart = bar.xOf(Math.max(syntheticData.sendStartTime, request.ts));
  const headersEnd = Math.max(bar.xOf(syntheticData.downloadStart), sendStart);
  const finish = Math.max(bar.xOf(syntheticData.finishTime), headersEnd, sendStart + 1);
  // Translucent white pales the existing fill, so the colour of the request need not be known
  // here.
  context.fillStyle = 'hsla(0, 100%, 100%, 0.8)';
  context.fillRect(sendStart + 0.5, bar.y + 0.5, Math.max(headersEnd - sendStart - 0.5, 0), bar.height - 2);
  narrowBar(context, request, bar, sendStart, finish);

  // A request that begins left of the canvas has its title start at the canvas edge. From -50 to
  // 120 the room is 120, and the text gets 112 with 4 pixels on either side.
  const textStart = Math.max(sendStart, 0);
  const room = Math.min(finish, bar.x + bar.width) - textStart;
  if (title && room >= MIN_REQUEST_TITLE_WIDTH) {
    context.fillStyle = ENTRY_TEXT_COLOR;
    const text = trimTextEnd(context, fromServiceWorker ? `⚙ ${title}` : title, room - 8);
    context.fillText(text, textStart + 4, bar.y + bar.height - TEXT_BASELINE);
  }
}

export function drawWebSocketConnection(context: CanvasRenderingContext2D, {x, y, width, height}: Bar): void {
  // The half pixel makes each line cover one whole row. For y 0 and height 17 the lines lie at 7.5
  // and 9.5, with row 8 free between them.
  const middle = Math.floor(y + height / 2) + 0.5;
  context.save();
  context.strokeStyle = themeColor('--app-color-rendering');
  context.lineWidth = 1;
  context.setLineDash([3, 2]);
  context.beginPath();
  for (const lineY of [middle - 1, middle + 1]) {
    context.moveTo(x + 0.5, lineY);
    context.lineTo(x + width - 0.5, lineY);
  }
  context.stroke();
  context.restore();
}
