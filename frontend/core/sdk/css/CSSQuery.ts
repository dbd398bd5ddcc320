/*
 * Holds the text and range of an at-rule's condition or name and keeps them in step with edits of
 * its sheet. Construction and an edit of exactly this range both load a payload through
 * `reinitialize`, while other edits of the sheet only move the range. Source positions are
 * computed on demand from the current range and the header, so they depend on `rebase` having seen
 * the sheet's edits.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {CSSLocation} from './CSSLocation.ts';
import type {CSSModel} from './CSSModel.ts';
import type {CSSStyleSheetHeader} from './CSSStyleSheetHeader.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

type QueryPayload = Pick<Protocol.CSS.CSSMedia, 'text' | 'range' | 'styleSheetId'>;

/** The condition or name of an at-rule that encloses a style rule. */
export abstract class CSSQuery<Payload extends QueryPayload = QueryPayload> {
  readonly cssModel: CSSModel;
  text = '';
  range: TextRange | null = null;
  styleSheetId: string | undefined;
  protected payload!: Payload;

  constructor(cssModel: CSSModel, payload: Payload) {
    this.cssModel = cssModel;
    // Runs before the field initializers of a subclass, so a subclass field with an initializer
    // would overwrite what an overridden `reinitialize` had set.
    this.reinitialize(payload);
  }

  reinitialize(payload: Payload): void {
    this.payload = payload;
    this.text = payload.text;
    this.range = payload.range ? TextRange.fromObject(payload.range) : null;
    this.styleSheetId = payload.styleSheetId;
  }

  /** Whether the rules inside apply. Where the page reports no state, it reports only rules that do apply. */
  active(): boolean {
    return true;
  }

  rebase(edit: StyleSheetEdit): void {
    if (!this.range || edit.styleSheetId !== this.styleSheetId) {
      return;
    }
    // Equal ranges mean that this very piece was replaced, which is what the cast of the payload
    // relies on.
    if (edit.oldRange.equal(this.range)) {
      this.reinitialize(edit.payload as Payload);
    } else {
      this.range = edit.move(this.range);
    }
  }

  /** Whether both are the same piece of the same sheet. */
  equal(other: CSSQuery): boolean {
    // Without a sheet id or a range the result is false, even when a query is compared with
    // itself.
    return Boolean(
      this.styleSheetId && this.styleSheetId === other.styleSheetId && other.range && this.range?.equal(other.range),
    );
  }

  header(): CSSStyleSheetHeader | null {
    return this.styleSheetId ? this.cssModel.styleSheetHeaderForId(this.styleSheetId) : null;
  }

  lineNumberInSource(): number | undefined {
    return this.rawLocation()?.lineNumber;
  }

  columnNumberInSource(): number | undefined {
    return this.rawLocation()?.columnNumber;
  }

  rawLocation(): CSSLocation | null {
    const header = this.header();
    if (!header || !this.range) {
      return null;
    }
    const {startLine, startColumn} = this.range;
    return new CSSLocation(
      header,
      header.lineNumberInSource(startLine),
      header.columnNumberInSource(startLine, startColumn),
    );
  }
}
