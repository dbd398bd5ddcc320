import {StyleSheetReader} from '#models/text_utils/StyleSheetReader.ts';
import {Text} from '#models/text_utils/Text.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';

/**
 * The nearest place below a style where a rule can be added. Browsers add rules only between those of a sheet or of an
 * "@media" block, so other rules around the style stay above the place.
 */
export function placeBelow(style: TextRange, sheetText: string): TextRange {
  const text = new Text(sheetText);
  const styleStart = text.offsetFromPosition(style.startLine, style.startColumn);
  const reader = new StyleSheetReader(sheetText);
  let depth = 0;
  /** The depth of the current outermost rule that isn't "@media"; 0 between such rules. */
  let closedDepth = 0;
  for (const {kind, first, mark} of reader.parts()) {
    if (kind === 'open') {
      depth++;
      closedDepth ||= reader.slice(first, first + 1).toLowerCase() === '@media' ? 0 : depth;
    } else if (kind === 'close') {
      const end = reader.offset(mark + 1);
      if (closedDepth === depth) {
        if (end > styleStart) {
          return text.toTextRange({offset: end, length: 0});
        }
        closedDepth = 0;
      }
      depth--;
    }
  }
  return text.toTextRange({offset: sheetText.length, length: 0});
}
