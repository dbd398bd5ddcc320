/*
 * Builds the row that offers the nodes held back by a limit: its button and the Enter key run the
 * same callback, and the count in its label is given separately.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {IndentedRow} from './IndentedRow.ts';

const UIStrings = {
  showAllNodesDMore: 'Show all nodes ({PH1} more)',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/ShowAllRow', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Stands for the children beyond a row's limit. */
export class ShowAllRow extends IndentedRow {
  readonly #showAll: () => void;

  constructor(showAll: () => void) {
    // The button starts without text, so setRemaining() has to be called before the row says
    // anything.
    super(createTextButton('', showAll, {jslogContext: 'show-all-nodes'}));
    this.#showAll = showAll;
  }

  setRemaining(count: number): void {
    this.titleElement.textContent = i18nString(UIStrings.showAllNodesDMore, {PH1: count});
  }

  override onenter(): boolean {
    this.#showAll();
    return true;
  }
}
