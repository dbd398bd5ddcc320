import {TextRange} from '#models/text_utils/TextRange.ts';

/** A confirmed change of a sheet's text. What stood at `oldRange` is rebuilt from `payload`; what follows it moves. */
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

  /** Where a range of the edited sheet lies now. A range around the edit, as of a style with nested rules, stretches. */
  move(range: TextRange): TextRange {
    const {oldRange, newRange} = this;
    if (range.follows(oldRange) || oldRange.follows(range)) {
      return range.rebaseAfterTextEdit(oldRange, newRange);
    }
    const {endLine, endColumn} = range.collapseToEnd().rebaseAfterTextEdit(oldRange, newRange);
    return new TextRange(range.startLine, range.startColumn, endLine, endColumn);
  }
}
