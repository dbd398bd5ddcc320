import {Throttler} from '#core/common/async/Throttler.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {Text} from '#models/text_utils/Text.ts';
import {completeDeclaration} from './cssText.ts';
import type {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';

/**
 * Writes the text of one declaration into its style, and can put the style back exactly as it was before an edit.
 * Of the texts that arrive while one is being written, only the latest is written next.
 */
export class DeclarationWriter {
  readonly #row: StylePropertyTreeElement;
  readonly #throttler = new Throttler(0);
  /** Whether the style contains the declaration. False for a new one before its first preview. */
  #isInStyle: boolean;
  /** The state before the first preview of the current edit. */
  #before: {cssText: string; isInStyle: boolean} | null = null;
  #isDirty = false;
  #wasRefused = false;

  constructor(row: StylePropertyTreeElement, isInStyle: boolean) {
    this.#row = row;
    this.#isInStyle = isInStyle;
  }

  isInStyle(): boolean {
    return this.#isInStyle;
  }

  /** Whether a preview was asked for since the last commit or restore. */
  isDirty(): boolean {
    return this.#isDirty;
  }

  /** Whether the page has refused the last major change. The pane then fetches the style again. */
  wasRefused(): boolean {
    return this.#wasRefused;
  }

  /** A major change ends the edit and is one undo step; a minor one is a preview. The empty text removes the declaration. */
  apply(text: string, majorChange: boolean): Promise<void> {
    this.#isDirty = !majorChange;
    this.#wasRefused = false;
    return this.#schedule(() => this.#write(completeDeclaration(text), majorChange));
  }

  /** Takes back all previews. */
  restore(): Promise<void> {
    this.#isDirty = false;
    return this.#schedule(() => this.#restore());
  }

  #schedule(operation: () => Promise<void>): Promise<void> {
    const row = this.#row;
    return this.#throttler.schedule(async () => {
      await row.parentPane().runUserOperation(operation);
      row.section().refreshUpdate(row);
    });
  }

  async #write(text: string, majorChange: boolean): Promise<void> {
    const {ownerStyle: style} = this.#row.property;
    if (!style.range || (!text && !this.#isInStyle && !this.#before)) {
      return;
    }
    if (!this.#before) {
      void DOMModelUndoStack.instance().closeMinorChanges();
    }
    this.#before ??= {cssText: style.cssText ?? '', isInStyle: this.#isInStyle};
    const expectedGrowth = Number(Boolean(text)) - Number(this.#isInStyle);
    const growth = await this.#measure(() => this.#row.property.setText(text, majorChange, this.#isInStyle));
    // A half-typed text may swallow its neighbours or be ignored, so the style is restored before the next preview.
    if (majorChange ? growth === null : growth !== null && growth !== expectedGrowth) {
      await this.#restore();
    } else if (majorChange) {
      this.#before = null;
    }
    if (majorChange && growth === null) {
      // As when another window has changed the style sheet, which the page doesn't report.
      this.#wasRefused = true;
      if (!text) {
        await this.emptyNestedBlock('');
      }
      this.#row.parentPane().rebuildWhenIdle();
    }
  }

  /**
   * A block of bare declarations among nested rules can't exist without any, so the page refuses to remove or disable the
   * last one. This writes the whole sheet instead, where a rule for "&" keeps what is disabled.
   */
  async emptyNestedBlock(replacement: string): Promise<void> {
    const {property} = this.#row;
    const {ownerStyle: style} = property;
    const {styleSheetId, range, cssText = ''} = style;
    const isLast = style.leadingProperties().every(other => other === property || other.disabled);
    if (!isLast || !styleSheetId || !range || !property.range || !this.#row.section().header.isHidden()) {
      return;
    }
    const cssModel = style.cssModel();
    // The page tells what another inspector has changed only after it was asked for styles.
    await cssModel.getMatchedStyles(this.#row.matchedStyles().node().id);
    const sheet = new Text((await cssModel.getStyleSheetText(styleSheetId)) ?? '');
    if (sheet.extract(range) === cssText) {
      const place = property.range.relativeTo(range.startLine, range.startColumn);
      const rest = new Text(cssText).replaceRange(place, replacement).trim();
      await cssModel.setStyleSheetText(styleSheetId, sheet.replaceRange(range, rest && `& { ${rest} }`), true);
    }
  }

  async #restore(): Promise<void> {
    const before = this.#before;
    const {ownerStyle: style} = this.#row.property;
    this.#before = null;
    if (!before) {
      return;
    }
    const isRestored =
      before.cssText === style.cssText ||
      (await this.#measure(() => style.setText(before.cssText, false), before.isInStyle)) !== null;
    if (isRestored) {
      const ofAttribute = style.type === 'Inline';
      await DOMModelUndoStack.instance().dropMinorChanges(style.cssModel().domModel(), {ofAttribute});
    }
  }

  /** Runs a write and updates the rows. Returns the number of added declarations; null if the page refused. */
  async #measure(write: () => Promise<boolean>, isInStyle?: boolean): Promise<number | null> {
    const row = this.#row;
    const {ownerStyle: style} = row.property;
    const count = style.leadingProperties().length;
    if (!(await write())) {
      return null;
    }
    const growth = style.leadingProperties().length - count;
    this.#isInStyle = isInStyle ?? Number(this.#isInStyle) + growth > 0;
    row.section().followStyle(style, row, growth);
    return growth;
  }
}
