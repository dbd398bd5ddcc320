/*
 * Shows and edits the table that maps development origins to production origins. The mappings live
 * in the field data setting; this element works on a deep copy. Creating, editing and removing
 * rows all end in storing a new list in the setting, whose change listener then fills the table
 * again. The list widget drives the process through the delegate methods: it asks for rows and an
 * editor, validates the inputs and reports commits and removals.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/icon_button/Icon.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {hasFieldData} from '#models/field_data_manager/FieldData.ts';
import {FieldDataManager, type OriginMapping} from '#models/field_data_manager/FieldDataManager.ts';
import {Editor, ListWidget, type ListWidgetDelegate, type ValidatorResult} from '#ui/legacy/lists/ListWidget.ts';
import {VBox, WidgetElement} from '#ui/legacy/widget/Widget.ts';
import {html, nothing, render, until} from '#ui/lit/lit.ts';
import styles from './liveMetrics.css?inline';

const UIStrings = {
  developmentOrigin: 'Development origin',
  productionOrigin: 'Production origin',
  pageHasNoData: 'There is no field data for this origin.',
  invalidOrigin: '"{PH1}" is not a valid origin or URL.',
  alreadyMapped: '"{PH1}" is already mapped to a production origin.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/OriginMap', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const FIELDS = ['developmentOrigin', 'productionOrigin'] as const;

/** Empty for a text that has none, such as "localhost:8080". */
export function originOf(text: string): string {
  // An address with a path is cut down to its origin. `URL.parse` gives null for text it can't
  // read, and origins that are opaque are serialized as the word "null", so both cases have to be
  // caught.
  const origin = URL.parse(text)?.origin;
  return origin && origin !== 'null' ? origin : '';
}

/** The table of development origins whose field data are those of a production origin. */
export class OriginMap extends WidgetElement<VBox> implements ListWidgetDelegate<OriginMapping> {
  readonly #setting = FieldDataManager.instance().getConfigSetting();
  readonly #list = new ListWidget<OriginMapping>(this, false, true);
  /**
   * In the order of the rows, but without the title row, so a mapping's row index is one higher
   * than its index here.
   */
  #mappings: OriginMapping[] = [];
  /**
   * Created at the first edit and then reused for further rows.
   */
  #editor?: Editor<OriginMapping>;

  override createWidget(): VBox {
    const widget = new VBox(this);
    this.#list.registerRequiredCSS(styles);
    this.#list.show(widget.contentElement);
    // Storing does not redraw anything itself: the table follows the setting, so changes made
    // elsewhere appear as well.
    this.#setting.addChangeListener(() => this.#fill());
    this.#fill();
    return widget;
  }

  #fill(): void {
    // Edits write into these objects. The copy keeps them out of the setting's own value until
    // they are stored.
    this.#mappings = structuredClone(FieldDataManager.instance().originMappings());
    this.#list.clear();
    // The titles are an ordinary item that can't be edited. It must come first, since the row
    // indexes below count on it.
    this.#list.appendItem(
      {
        developmentOrigin: i18nString(UIStrings.developmentOrigin),
        productionOrigin: i18nString(UIStrings.productionOrigin),
      },
      false,
    );
    for (const mapping of this.#mappings) {
      this.#list.appendItem(mapping, true);
    }
  }

  #store(originMappings: OriginMapping[]): void {
    // The setting holds more than the mappings, so its other members are carried over.
    this.#setting.set({...this.#setting.get(), originMappings});
  }

  startCreation(): void {
    // The title row takes index 0: with two mappings in rows 1 and 2, the new one goes to 3. The
    // inspected page's origin is filled in, or an empty text if it has none.
    this.#list.addNewItem(this.#mappings.length + 1, {
      developmentOrigin: originOf(TargetManager.instance().inspectedURL()),
      productionOrigin: '',
    });
  }

  /**
   * Resolves to a warning icon if the origin has no field data. With field data turned off nothing
   * is requested, and the false result leads to no icon.
   */
  async #warningFor(origin: string): Promise<unknown> {
    const manager = FieldDataManager.instance();
    const result = manager.isEnabled() && (await manager.getFieldDataForPage(origin));
    return !result || hasFieldData(result)
      ? nothing
      : html`<rorezuvu-icon class="warning" name="warning-filled" title=${result.warnings[0] ?? i18nString(UIStrings.pageHasNoData)}></rorezuvu-icon>`;
  }

  renderItem(mapping: OriginMapping, editable: boolean): Element {
    const row = Object.assign(document.createElement('div'), {className: 'origin-row', role: 'row'});
    // Only production cells of real mappings start a lookup. The cell shows its text at once, and
    // the icon joins it when the promise resolves.
    const cells = FIELDS.map(
      field => html`<div role=${editable ? 'cell' : 'columnheader'} title=${mapping[field]}>
        ${editable && field === 'productionOrigin' ? until(this.#warningFor(mapping[field])) : nothing}${mapping[field]}
      </div>`,
    );
    render(cells, row);
    return row;
  }

  /**
   * The first mapping arrives with index 1 and is removed at 0. `toSpliced` returns a new array
   * and leaves the current one as it is.
   */
  removeItemRequested(_mapping: OriginMapping, index: number): void {
    // Row 0 holds the titles.
    this.#store(this.#mappings.toSpliced(index - 1, 1));
  }

  #validate(field: (typeof FIELDS)[number], edited: OriginMapping, text: string): ValidatorResult {
    const origin = originOf(text);
    if (!origin) {
      return {valid: false, errorMessage: i18nString(UIStrings.invalidOrigin, {PH1: text})};
    }
    // Origins are compared, not the typed texts, so two addresses that differ only in their path
    // clash. The mapping being edited is skipped by identity, or it would clash with itself.
    const isTaken =
      field === 'developmentOrigin' && this.#mappings.some(other => other !== edited && other[field] === origin);
    return {valid: true, errorMessage: isTaken ? i18nString(UIStrings.alreadyMapped, {PH1: origin}) : undefined};
  }

  #createEditor(): Editor<OriginMapping> {
    const editor = new Editor<OriginMapping>();
    const row = editor.contentElement().createChild('div', 'origin-row');
    for (const field of FIELDS) {
      // Each input is registered under its field's name, by which `beginEdit` and `commitEdit`
      // find it again.
      const title = i18nString(UIStrings[field]);
      row.createChild('label').append(
        title,
        editor.createInput(field, 'text', title, (item, _index, input) => this.#validate(field, item, input.value)),
      );
    }
    return editor;
  }

  beginEdit(mapping: OriginMapping): Editor<OriginMapping> {
    this.#editor ??= this.#createEditor();
    for (const field of FIELDS) {
      this.#editor.control(field).value = mapping[field];
    }
    return this.#editor;
  }

  /**
   * Stores origins in place of the typed texts. An existing mapping is itself a member of the
   * working copy, so changing it in place is enough; a new one has to be appended.
   */
  commitEdit(mapping: OriginMapping, editor: Editor<OriginMapping>, isNew: boolean): void {
    for (const field of FIELDS) {
      mapping[field] = originOf(editor.control(field).value);
    }
    this.#store(isNew ? [...this.#mappings, mapping] : this.#mappings);
  }
}

customElements.define('rorezuvu-origin-map', OriginMap);
