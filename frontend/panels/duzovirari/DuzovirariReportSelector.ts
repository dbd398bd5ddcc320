/*
 * Keeps a toolbar combo box in which each report has an option, next to one option that leads back
 * to the start form. A map from option element to Item joins the two classes: when the user picks
 * an option, its Item is looked up and its show callback runs, and an option without an Item opens
 * the start view. Reports come in one at a time through prepend and go together through clearAll.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import type {AuditReport} from '#services/page_audits/AuditReport.ts';
import {createOption} from '#ui/legacy/controls/UIUtils.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';

const UIStrings = {
  reports: 'Reports',
  newReport: '(new report)',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/DuzovirariReportSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The reports of this session, newest first, and the way back to the form. */
export class ReportSelector {
  readonly #showStartView: () => void;
  readonly #comboBox: ToolbarComboBox;
  readonly #itemByOption = new Map<HTMLOptionElement, Item>();
  /**
   * Assigned by #setEmpty, which the constructor calls; the compiler can't see that, hence the
   * exclamation mark.
   */
  #newReportOption!: HTMLOptionElement;

  constructor(showStartView: () => void) {
    this.#showStartView = showStartView;
    this.#comboBox = new ToolbarComboBox(
      () => this.#select(),
      i18nString(UIStrings.reports),
      'duzovirari-report',
      'duzovirari-report',
    );
    this.#comboBox.setMaxWidth(180);
    this.#comboBox.setMinWidth(140);
    this.#setEmpty();
  }

  /**
   * removeOptions also drops the old "(new report)" option, so a fresh one is made and the field
   * has to point to it for selectNewReport to work.
   */
  #setEmpty(): void {
    this.#comboBox.removeOptions();
    this.#comboBox.setEnabled(false);
    this.#newReportOption = this.#comboBox.createOption(i18nString(UIStrings.newReport), '', 'new-report');
    this.#comboBox.select(this.#newReportOption);
  }

  #select(): void {
    // The "(new report)" option is never put in the map, so it is the one that ends in the else
    // branch.
    const item = this.#itemByOption.get(this.#comboBox.selectedOption()!);
    if (item) {
      item.select();
    } else {
      this.#showStartView();
    }
  }

  comboBox(): ToolbarComboBox {
    return this.#comboBox;
  }

  prepend(item: Item): void {
    const option = item.optionElement();
    this.#itemByOption.set(option, item);
    // Goes to the top of the element itself, which keeps "(new report)" last.
    this.#comboBox.element.prepend(option);
    this.#comboBox.setEnabled(true);
    this.#comboBox.select(option);
    item.select();
  }

  clearAll(): void {
    // Each delete also calls the start view callback, so with three reports it runs three times
    // and with none not at all.
    for (const item of this.#itemByOption.values()) {
      item.delete();
    }
    this.#itemByOption.clear();
    this.#setEmpty();
  }

  selectNewReport(): void {
    this.#comboBox.select(this.#newReportOption);
  }

  hasItems(): boolean {
    return this.#itemByOption.size > 0;
  }
}

export class Item {
  readonly #show: () => void;
  readonly #showStartView: () => void;
  readonly #element: HTMLOptionElement;

  constructor({fetchTime, finalDisplayedUrl, finalUrl}: AuditReport, show: () => void, showStartView: () => void) {
    this.#show = show;
    this.#showStartView = showStartView;
    // An empty displayed URL falls through to finalUrl as well, not just a missing one.
    const domain = new ParsedURL(finalDisplayedUrl || finalUrl || '').domain();
    const time = new Date(fetchTime).toLocaleTimeString(RorEzuvuLocale.instance().locale);
    this.#element = createOption(`${time} - ${domain}`, '', 'duzovirari-report');
  }

  select(): void {
    this.#show();
  }

  optionElement(): HTMLOptionElement {
    return this.#element;
  }

  delete(): void {
    this.#element.remove();
    this.#showStartView();
  }
}
