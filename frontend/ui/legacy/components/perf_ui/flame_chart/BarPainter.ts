/*
 * Draws the batches of bars in two ways. Wide and outlined bars become canvas paths, filled batch
 * by batch. Thin bars are collected over all batches in an image with one row per level on the
 * screen, and that image is laid over the paths at the end. The image and the colour cache are
 * kept between draws, so a draw has to clear the rows first.
 */
import {parse} from '#core/common/color/ColorParser.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import type {DrawBatch} from './batches.ts';
import type {Scene} from './Scene.ts';

/** Bars up to this width are set as pixels. */
const THIN_BAR = 6;
/** Keeps neighbours of one colour apart. */
const GAP = 0.5;

/** The colour as one number of image data. */
function pixelOf(color: string, opacity: number): number {
  // A colour that cannot be parsed becomes transparent.
  const [red, green, blue, alpha] = parse(color)?.asLegacyColor().rgba() ?? [0, 0, 0, 0];
  const bytes = Uint8ClampedArray.of(red * 255, green * 255, blue * 255, alpha * opacity * 255);
  // Reading the four bytes as one number keeps the byte order of the machine, which is also the
  // order in which the image buffer is viewed.
  return new Uint32Array(bytes.buffer)[0];
}

/**
 * Fills the bars of a chart. Zoomed out there is a bar in nearly every pixel column of every level, far too many for
 * paths: thin bars are written into one row of pixels for each level, which is then stretched to the level's height.
 */
export class BarPainter {
  readonly #rowsContext = document.createElement('canvas').getContext('2d')!;
  #rows = new ImageData(1, 1);
  /**
   * By colour: the opaque pixel, and the half transparent one that ends a bar.
   */
  readonly #pixels = new Map<string, [full: number, edge: number]>();

  fill(scene: Scene, context: CanvasRenderingContext2D, batches: readonly DrawBatch[]): void {
    const {levelOffsets, levelHeights, visibleLevels} = scene.layout;
    const {entryLevels, entryStartTimes, entryTotalTimes} = scene.data;
    const width = Math.ceil(scene.metrics.width);
    const left = scene.viewport.windowLeftTime();
    const pixelsPerTime = scene.viewport.timeToPixel();

    const top = scene.viewport.scrollOffset();
    const levelOfRow: number[] = [];
    const rowOfLevel = new Int32Array(scene.depth);
    for (let level = 0; level < scene.depth; level++) {
      const offset = levelOffsets[level];
      if (visibleLevels[level] && offset + levelHeights[level] >= top && offset <= top + scene.metrics.height) {
        // A level left out here keeps 0, which is also the number of the first row, so the batches
        // must bring only entries of levels that get a row.
        rowOfLevel[level] = levelOfRow.push(level) - 1;
      }
    }
    const pixels = this.#clearRows(width, levelOfRow.length);
    const isRowUsed = new Uint8Array(levelOfRow.length);

    for (const {color, outline, indexes} of batches) {
      if (!color) {
        // Such entries are drawn by their provider alone.
        continue;
      }
      const [full, edge] = getWithDefault(this.#pixels, color, () => [pixelOf(color, 1), pixelOf(color, GAP)]);
      context.beginPath();
      for (const entry of indexes) {
        const level = entryLevels[entry];
        const start = entryStartTimes[entry] - left;
        // A bar that began before the window is cut at its left edge.
        const x = Math.max(Math.floor(start * pixelsPerTime), 0);
        const end = Math.min(Math.floor((start + entryTotalTimes[entry]) * pixelsPerTime), width);
        // A bar from 3.2 to 9.9 covers columns 3 to 9, is 6 wide and goes into the pixels; one
        // that ends at 10.1 is 7 wide and becomes a path. An outline needs a path at any width.
        if (outline || end - x > THIN_BAR) {
          context.rect(x, levelOffsets[level], Math.max(end - x - GAP, 1), levelHeights[level] - 1);
        } else if (x < width) {
          const rowStart = rowOfLevel[level] * width;
          isRowUsed[rowOfLevel[level]] = 1;
          // Set even when the bar has no width, so that very short entries still show. In a shared
          // column the later entry wins.
          pixels[rowStart + x] = full;
          for (let column = x + 1; column < end; column++) {
            // A bar over columns 3 to 5 gets two full pixels and a half transparent one, the
            // counterpart of the gap after a wide bar.
            pixels[rowStart + column] = column === end - 1 ? edge : full;
          }
        }
      }
      context.fillStyle = color;
      context.fill();
      if (outline) {
        context.strokeStyle = ThemeSupport.instance().getComputedValue('--sys-color-on-surface');
        context.lineWidth = 1;
        context.stroke();
      }
    }

    if (isRowUsed.includes(1)) {
      this.#rowsContext.putImageData(this.#rows, 0, 0);
      context.save();
      // Smoothing would blur the pixels when a row is stretched to the height of its level.
      context.imageSmoothingEnabled = false;
      for (const [row, level] of levelOfRow.entries()) {
        if (isRowUsed[row]) {
          const {canvas} = this.#rowsContext;
          context.drawImage(canvas, 0, row, width, 1, 0, levelOffsets[level], width, levelHeights[level] - 1);
        }
      }
      context.restore();
    }
  }

  #clearRows(width: number, count: number): Uint32Array {
    // The image grows in height but does not shrink, so scrolling seldom allocates. A width of 0
    // keeps the old one, as image data cannot be empty; the spare row covers a count of 0
    // likewise.
    if (width > 0 && (this.#rows.width !== width || this.#rows.height < count)) {
      this.#rows = new ImageData(width, count + 1);
      this.#rowsContext.canvas.width = width;
      this.#rowsContext.canvas.height = count + 1;
    }
    // A view on the image's own memory: what is written to it is what putImageData later copies.
    // The fill also removes the bars of the previous draw.
    return new Uint32Array(this.#rows.data.buffer).fill(0);
  }
}
