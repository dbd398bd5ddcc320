import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';

// The page reports where an inline script or style sheet was when the document was parsed. Editing an inline style
// sheet moves everything behind it in the document's file, but not in the positions that the page uses.

export type Inline = Script | CSSStyleSheetHeader;

export const isScript = (inline: Inline): inline is Script => 'scriptId' in inline;

const movedRanges = new WeakMap<Inline, TextRange>();

function reportedRange(inline: Inline): TextRange {
  return isScript(inline)
    ? new TextRange(inline.lineOffset, inline.columnOffset, inline.endLine, inline.endColumn)
    : TextRange.fromObject(inline);
}

/** The position that the page uses for the first character. */
function originOf(inline: Inline): [line: number, column: number] {
  const {startLine, startColumn} = reportedRange(inline);
  return isScript(inline) && inline.hasSourceURL ? [0, 0] : [startLine, startColumn];
}

/** Where it is in the present text of its document. */
export function effectiveRange(inline: Inline): TextRange {
  return movedRanges.get(inline) ?? reportedRange(inline);
}

export function setEffectiveRange(inline: Inline, range: TextRange): void {
  movedRanges.set(inline, range);
}

/** From positions as the page uses them to positions in the document's file. */
export function toDocument(inline: Inline, range: TextRange): TextRange {
  const {startLine, startColumn} = effectiveRange(inline);
  return range.relativeTo(...originOf(inline)).relativeFrom(startLine, startColumn);
}

export function fromDocument(inline: Inline, range: TextRange): TextRange {
  const {startLine, startColumn} = effectiveRange(inline);
  return range.relativeTo(startLine, startColumn).relativeFrom(...originOf(inline));
}
