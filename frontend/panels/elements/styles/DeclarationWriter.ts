import {Throttler} from '#core/common/async/Throttler.ts';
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
  /** Whether it did before the first preview of the current edit; null without previews. */
  #wasInStyle: boolean | null = null;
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
    if (!style.range || (!text && !this.#isInStyle && this.#wasInStyle === null)) {
      return;
    }
    if (this.#wasInStyle === null) {
      // Minor changes of other editors are not part of this edit.
      style.keepMinorChanges();
      this.#wasInStyle = this.#isInStyle;
    }
    const expectedGrowth = Number(Boolean(text)) - Number(this.#isInStyle);
    const growth = await this.#measure(() => this.#row.property.setText(text, majorChange, this.#isInStyle));
    // A half-typed text may swallow its neighbours or be ignored, so the style is restored before the next preview.
    if (majorChange ? growth === null : growth !== null && growth !== expectedGrowth) {
      await this.#restore();
    } else if (majorChange) {
      this.#wasInStyle = null;
    }
    if (majorChange && growth === null) {
      // As when another window has changed the style sheet, which the page doesn't report.
      this.#wasRefused = true;
      this.#row.parentPane().rebuildWhenIdle();
    }
  }

  async #restore(): Promise<void> {
    if (this.#wasInStyle !== null) {
      const wasInStyle = this.#wasInStyle;
      this.#wasInStyle = null;
      await this.#measure(() => this.#row.property.ownerStyle.revert(), wasInStyle);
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
