import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

/** A text with its position in a style sheet: a selector, a keyframe's key or the name of an at-rule. */
export class CSSValue {
  readonly text: string;
  range: TextRange | undefined;
  readonly specificity: Protocol.CSS.Specificity | undefined;

  constructor({text, range, specificity}: Protocol.CSS.Value) {
    this.text = text;
    this.range = range && TextRange.fromObject(range);
    this.specificity = specificity;
  }

  rebase(edit: StyleSheetEdit): void {
    this.range &&= edit.move(this.range);
  }

  /**
   * The value after an edit of its sheet: a new value if this is what was edited, otherwise the same one at its new
   * position.
   */
  after(edit: StyleSheetEdit): CSSValue {
    if (this.range?.equal(edit.oldRange)) {
      return new CSSValue(edit.payload as Protocol.CSS.Value);
    }
    this.rebase(edit);
    return this;
  }
}
