import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';

// The page reports an inline script's or style sheet's position at the time when the document was parsed. Editing an
// inline style sheet moves everything after it in the document's file, but the page keeps using the original positions.

export type Inline = Script | CSSStyleSheetHeader;

export const isScript = (inline: Inline): inline is Script => 'scriptId' in inline;

const movedRanges = new WeakMap<Inline, TextRange>();

function reportedRange(inline: Inline): TextRange {
  return isScript(inline)
    ? new TextRange(inline.lineOffset, inline.columnOffset, inline.endLine, inline.endColumn)
    : TextRange.fromObject(inline);
}

/** The position that the page assigns to the first character. */
function originOf(inline: Inline): [line: number, column: number] {
  const {startLine, startColumn} = reportedRange(inline);
  return isScript(inline) && inline.hasSourceURL ? [0, 0] : [startLine, startColumn];
}

/** The current range in the text of its document. */
export function effectiveRange(inline: Inline): TextRange {
  return movedRanges.get(inline) ?? reportedRange(inline);
}

export function setEffectiveRange(inline: Inline, range: TextRange): void {
  movedRanges.set(inline, range);
}

/** Converts the page's positions to positions in the document's file. */
export function toDocument(inline: Inline, range: TextRange): TextRange {
  const {startLine, startColumn} = effectiveRange(inline);
  return range.relativeTo(...originOf(inline)).relativeFrom(startLine, startColumn);
}

export function fromDocument(inline: Inline, range: TextRange): TextRange {
  const {startLine, startColumn} = effectiveRange(inline);
  return range.relativeTo(startLine, startColumn).relativeFrom(...originOf(inline));
}
