/*
 * Measures texts on a canvas and trims them to a width. Both trimming variants go through
 * `trimText`, which measures its candidates with `measureTextWidth` and so profits from the widths
 * shared at module level. The font set on the context is part of the key, so it must be set before
 * the call.
 */
import * as StringUtilities from '#core/platform/StringUtilities.ts';

const MAX_CACHED_LENGTH = 200;
const ELLIPSIS = '…';
const MIN_WIDTH = 10;

/** The measured widths by font and text. */
const widths = new Map<string, Map<string, number>>();

export function measureTextWidth(context: CanvasRenderingContext2D, text: string): number {
  // Long texts are measured afresh, which keeps them out of the map, where entries stay once they
  // are made.
  if (text.length > MAX_CACHED_LENGTH) {
    return context.measureText(text).width;
  }
  let widthsOfFont = widths.get(context.font);
  if (!widthsOfFont) {
    widthsOfFont = new Map();
    widths.set(context.font, widthsOfFont);
  }
  let width = widthsOfFont.get(text);
  if (width === undefined) {
    ({width} = context.measureText(text));
    widthsOfFont.set(text, width);
  }
  return width;
}

/** The longest trimmed form of the text that fits; `trimFunction` shortens a text to a length. */
export function trimText(
  context: CanvasRenderingContext2D,
  text: string,
  maxWidth: number,
  trimFunction: (text: string, length: number) => string,
): string {
  if (maxWidth <= MIN_WIDTH) {
    return '';
  }
  // Cutting to 200 first bounds the search, so even a very wide space gets no more than this form.
  const shortText = text.length > MAX_CACHED_LENGTH ? trimFunction(text, MAX_CACHED_LENGTH) : text;
  const textWidth = measureTextWidth(context, shortText);
  if (textWidth <= maxWidth) {
    return shortText;
  }

  // Interpolates between a length that fits and one that doesn't.
  let low = 0;
  let lowWidth = 0;
  let high = shortText.length;
  let highWidth = textWidth;
  while (low < high && lowWidth !== highWidth && lowWidth !== maxWidth) {
    // The width at `low` fits and `highWidth` is too wide, so rounding up moves at least one past
    // `low` and not beyond `high`. For 20 characters of 200 pixels and a limit of 95 the first
    // probe is 10. If that measures 100, `high` becomes 9.
    const probe = Math.ceil(low + ((high - low) * (maxWidth - lowWidth)) / (highWidth - lowWidth));
    const width = measureTextWidth(context, trimFunction(shortText, probe));
    if (width <= maxWidth) {
      low = probe;
      lowWidth = width;
    } else {
      high = probe - 1;
      highWidth = width;
    }
  }
  const trimmed = trimFunction(shortText, low);
  // An ellipsis alone tells the reader nothing, so it becomes an empty text.
  return trimmed === ELLIPSIS ? '' : trimmed;
}

export function trimTextMiddle(context: CanvasRenderingContext2D, text: string, maxWidth: number): string {
  return trimText(context, text, maxWidth, StringUtilities.trimMiddle);
}

export function trimTextEnd(context: CanvasRenderingContext2D, text: string, maxWidth: number): string {
  return trimText(context, text, maxWidth, StringUtilities.trimEndWithMaxLength);
}
