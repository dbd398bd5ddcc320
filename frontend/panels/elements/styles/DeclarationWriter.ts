import {completeDeclaration} from './cssText.ts';
import type {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';

/** How often a write is repeated because a script has changed the inline style in the last moment. */
const MAX_TRIES = 5;

/**
 * Writes the text of one declaration into its style, and can put the style back exactly as it was before an edit.
 * Previews that are outdated when their turn comes are left out.
 */
export class DeclarationWriter {
  readonly #row: StylePropertyTreeElement;
  #latest: (() => Promise<void>) | null = null;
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

  /** For changes that others have made to the style. */
  setInStyle(isInStyle: boolean): void {
    this.#isInStyle = isInStyle;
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
    return this.#schedule(() => this.#write(completeDeclaration(text), majorChange), !majorChange);
  }

  /** Takes back all previews. */
  restore(): Promise<void> {
    this.#isDirty = false;
    return this.#schedule(() => this.#restore());
  }

  /** Comments the declaration out, or in again. */
  toggle(): Promise<void> {
    return this.#schedule(() => this.#toggle());
  }

  async #schedule(write: () => Promise<void>, isPreview = false): Promise<void> {
    const row = this.#row;
    this.#latest = write;
    await row.parentPane().runUserOperation(async () => {
      if (!isPreview || this.#latest === write) {
        await row.section().followPage();
        await write();
      }
    });
    // The pane is built anew after a style has gone. Until then, its rows tell where the edit belongs in the new one.
    if (!row.isOutdated()) {
      row.section().refreshUpdate(row);
    }
  }

  async #toggle(): Promise<void> {
    const row = this.#row;
    row.property.ownerStyle.keepMinorChanges();
    if ((await this.run(() => row.property.setDisabled(!row.property.disabled))) === null) {
      row.parentPane().rebuildWhenIdle();
    }
    // Further changes may be waiting, and the row is drawn anew after the last one only.
    row.updateState();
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
    let expectedGrowth = 0;
    const growth = await this.run(() => {
      expectedGrowth = Number(Boolean(text)) - Number(this.#isInStyle);
      return this.#row.property.setText(text, majorChange, this.#isInStyle);
    });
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
      await this.run(() => this.#row.property.ownerStyle.revert(), wasInStyle);
    }
  }

  /**
   * Runs a write whose turn has come. Only now does the row's `property` tell what there is to change, and afterwards all
   * rows have their new ones. Returns how many declarations were added; null if the page refused.
   */
  async run(write: () => Promise<boolean>, isInStyle?: boolean): Promise<number | null> {
    const row = this.#row;
    const {ownerStyle: style} = row.property;
    let count = style.leadingProperties().length;
    for (let tries = 1; !(await write()); tries++) {
      if (tries === MAX_TRIES || !(await row.section().followPage())) {
        return null;
      }
      count = style.leadingProperties().length;
    }
    const growth = style.leadingProperties().length - count;
    this.#isInStyle = isInStyle ?? Number(this.#isInStyle) + growth > 0;
    row.section().followStyle(style, row, growth);
    return growth;
  }
}
