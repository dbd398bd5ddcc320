import {TextRange} from '#models/text_utils/TextRange.ts';

export interface EditOptions {
  /** Whether the edit is a preview, which belongs to the next major one. */
  isMinor?: boolean;
  /** Whether the page has read the whole sheet again. Blocks of declarations may then have appeared or gone. */
  isWhole?: boolean;
}

/**
 * A confirmed change of a sheet's text. The piece at `oldRange` is created again from `payload`; everything after it
 * moves.
 */
export class StyleSheetEdit {
  readonly styleSheetId: string;
  readonly oldRange: TextRange;
  readonly newRange: TextRange;
  readonly newText: string;
  /** The backend's new description of the edited style, selector list, key or condition. */
  readonly payload: object | null;
  readonly isMinor: boolean;
  readonly isWhole: boolean;

  constructor(
    styleSheetId: string,
    oldRange: TextRange,
    newText: string,
    payload: object | null,
    {isMinor = false, isWhole = false}: EditOptions = {},
  ) {
    this.styleSheetId = styleSheetId;
    this.oldRange = oldRange;
    this.newRange = TextRange.fromEdit(oldRange, newText);
    this.newText = newText;
    this.payload = payload;
    this.isMinor = isMinor;
    this.isWhole = isWhole;
  }

  /** The new position of a range that doesn't contain the edit. */
  move(range: TextRange): TextRange {
    return range.rebaseAfterTextEdit(this.oldRange, this.newRange);
  }

  /** The new extent of a range that contains the edit. */
  resize(range: TextRange): TextRange {
    const {endLine, endColumn} = this.move(range.collapseToEnd());
    return new TextRange(range.startLine, range.startColumn, endLine, endColumn);
  }
}
