import {TextRange} from '#models/text_utils/TextRange.ts';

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

  constructor(styleSheetId: string, oldRange: TextRange, newText: string, payload: object | null) {
    this.styleSheetId = styleSheetId;
    this.oldRange = oldRange;
    this.newRange = TextRange.fromEdit(oldRange, newText);
    this.newText = newText;
    this.payload = payload;
  }

  /**
   * The new position of a range in the edited sheet. A range that contains the edit, such as a style with nested rules,
   * grows or shrinks.
   */
  move(range: TextRange): TextRange {
    const {oldRange, newRange} = this;
    if (range.follows(oldRange) || oldRange.follows(range)) {
      return range.rebaseAfterTextEdit(oldRange, newRange);
    }
    const {endLine, endColumn} = range.collapseToEnd().rebaseAfterTextEdit(oldRange, newRange);
    return new TextRange(range.startLine, range.startColumn, endLine, endColumn);
  }
}
