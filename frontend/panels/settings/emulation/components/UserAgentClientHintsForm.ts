/*
 * Renders a collapsible form for client hints and keeps the edited record in one private field.
 * Input handlers build a changed copy of that record, render again and then dispatch a change
 * event, so a listener that reads `value` sees the new state. The two brand lists share one
 * renderer, driven by a table of texts and ids. A submit event with the record is sent only if the
 * owner asked for the submit button. Owners load a record through `value`, and call `reset` first
 * when nothing of the previous record may remain.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Validation} from '#core/sdk/emulation/validators.ts';
import {validateAsStructuredHeadersString} from '#panels/settings/emulation/utils/UserAgentMetadata.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, live, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/legacy/controls/XLink.ts';
import styles from './userAgentClientHintsForm.css?inline';

const UIStrings = {
  title: 'User agent client hints',
  info: 'User agent client hints are an alternative to the user agent string that identify the browser and the device in a more structured way with better privacy accounting.',
  learnMore: 'Learn more',
  brands: 'User agent (Sec-CH-UA)',
  fullVersionList: 'Full version list (Sec-CH-UA-Full-Version-List)',
  brandProperties: 'User agent properties',
  brand: 'Brand',
  brandN: 'Brand {PH1}',
  versionN: 'Version {PH1}',
  significantVersion: 'Significant version (e.g. 87)',
  version: 'Version (e.g. 87.0.4280.88)',
  deleteBrand: 'Delete brand from user agent section',
  deleteFullVersion: 'Delete brand from full version list',
  addBrand: 'Add Brand',
  addedBrand: 'Added brand row',
  deletedBrand: 'Deleted brand row',
  fullVersion: 'Full browser version (Sec-CH-UA-Full-Browser-Version)',
  fullVersionPlaceholder: 'Full browser version (e.g. 87.0.4280.88)',
  platform: 'Platform (Sec-CH-UA-Platform / Sec-CH-UA-Platform-Version)',
  platformProperties: 'Platform properties',
  platformPlaceholder: 'Platform (e.g. Android)',
  platformVersion: 'Platform version',
  architecture: 'Architecture (Sec-CH-UA-Arch)',
  architecturePlaceholder: 'Architecture (e.g. x86)',
  deviceModel: 'Device model (Sec-CH-UA-Model)',
  deviceProperties: 'Device properties',
  mobile: 'Mobile',
  update: 'Update',
  notRepresentable: 'Not representable as structured headers string.',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/emulation/components/UserAgentClientHintsForm', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Metadata = Protocol.Emulation.UserAgentMetadata;
type Brand = Protocol.Emulation.UserAgentBrandVersion;
type TextField = 'fullVersion' | 'platform' | 'platformVersion' | 'architecture' | 'model';

export interface UserAgentClientHintsFormData {
  metaData?: Metadata;
  showMobileCheckbox?: boolean;
  showSubmitButton?: boolean;
}

/**
 * Carries no data: listeners read `value` from the form. It does not bubble, so they have to
 * listen on the form itself.
 */
export class ClientHintsChangeEvent extends Event {
  constructor() {
    super('clienthintschange');
  }
}

/**
 * `detail.value` is the form's current record, not a copy. Later edits replace that record instead
 * of changing it, so the listener's object keeps its contents. Like the change event, it does not
 * bubble.
 */
export class ClientHintsSubmitEvent extends Event {
  readonly detail: {value: Metadata};

  constructor(value: Metadata) {
    super('clienthintssubmit');
    this.detail = {value};
  }
}

/**
 * A function rather than a constant, so that each call gives fresh arrays. Both lists start with
 * one blank row for the user to fill in.
 */
const defaultMetadata = (): Metadata => ({
  brands: [{brand: '', version: ''}],
  fullVersionList: [{brand: '', version: ''}],
  fullVersion: '',
  platform: '',
  platformVersion: '',
  architecture: '',
  model: '',
  mobile: false,
});

/**
 * The keys are also field names of the metadata record, so one name finds both the rows and their
 * texts. The ids must differ between the lists, because both are in the same shadow root and focus
 * is moved by id.
 */
const LISTS = {
  brands: {
    heading: UIStrings.brands,
    version: UIStrings.significantVersion,
    remove: UIStrings.deleteBrand,
    rowId: 'ua-brand',
    addId: 'add-brand-button',
  },
  fullVersionList: {
    heading: UIStrings.fullVersionList,
    version: UIStrings.version,
    remove: UIStrings.deleteFullVersion,
    rowId: 'fvl-brand',
    addId: 'add-fvl-brand-button',
  },
} as const;
type ListName = keyof typeof LISTS;

const DOCUMENTATION = 'https://wicg.github.io/ua-client-hints/';

/** Edits the client hints that go with a user agent. It applies nothing, and never changes a record that it was given. */
export class UserAgentClientHintsForm extends HTMLElement {
  readonly #root = createShadowRootWithCoreStyles(this, {cssFile: styles});
  #metadata = defaultMetadata();
  #isExpanded = false;
  #isDisabled = false;
  #showMobileCheckbox = false;
  #showSubmitButton = false;
  #announcement = '';

  /**
   * Hands out the current record itself. Callers that want to change it should copy it first, as a
   * change made directly would not be rendered or announced.
   */
  get value(): {metaData: Metadata} {
    return {metaData: this.#metadata};
  }

  /** Fields that the record lacks keep their values; see `reset`. */
  set value({
    metaData = defaultMetadata(),
    showMobileCheckbox = false,
    showSubmitButton = false,
  }: UserAgentClientHintsFormData) {
    // With no `metaData`, the default record blanks the fields it names, but others that an
    // earlier record brought along survive. No change event follows, so loading a record is not
    // mistaken for an edit.
    this.#metadata = {...this.#metadata, ...metaData};
    this.#showMobileCheckbox = showMobileCheckbox;
    this.#showSubmitButton = showSubmitButton;
    this.#render();
  }

  get disabled(): boolean {
    return this.#isDisabled;
  }

  set disabled(disabled: boolean) {
    this.#isDisabled = disabled;
    // Collapses the form on either change, so enabling it again does not bring back the expanded
    // state.
    this.#isExpanded = false;
    this.#render();
  }

  /** Forgets all hints. */
  reset(): void {
    // Replaces the record instead of merging into it, which also drops fields that the default
    // record does not name. The flags for the checkbox and the button stay as they are.
    this.#metadata = defaultMetadata();
    this.#render();
  }

  /**
   * Returns the first failure, or a valid result when there is none. The strings of the record are
   * checked before those of the brand rows.
   */
  validate(): Validation {
    const message = i18nString(UIStrings.notRepresentable);
    const brands = [...this.#list('brands'), ...this.#list('fullVersionList')];
    // The record's own values include the two arrays and booleans, which the filter removes. The
    // strings inside the arrays are covered because the rows are added as records of their own.
    const failure = [this.#metadata, ...brands]
      .flatMap(record => Object.values(record))
      .filter(value => typeof value === 'string')
      .map(value => validateAsStructuredHeadersString(value, message))
      .find(({valid}) => !valid);
    return failure ?? {valid: true};
  }

  #list(name: ListName): Brand[] {
    const list = this.#metadata[name];
    // A loaded record may set a list to undefined, which overwrites the default. It then counts as
    // a list without rows.
    return Array.isArray(list) ? list : [];
  }

  #edit(changes: Partial<Metadata>): void {
    // The record is replaced, never changed in place, so objects that were passed in or handed out
    // keep their contents.
    this.#metadata = {...this.#metadata, ...changes};
    // Rendering comes before the event, so listeners find both the value and the fields up to
    // date. The caller `#editRows` also needs the new rows to exist when it returns.
    this.#render();
    this.dispatchEvent(new ClientHintsChangeEvent());
  }

  /** Focuses the row at the index, or the button below the list when there is none. */
  #editRows(name: ListName, rows: Brand[], index: number, announcement: string): void {
    const {rowId, addId} = LISTS[name];
    // Set before the edit, because the render inside it writes the text into the live region.
    this.#announcement = i18nString(announcement);
    this.#edit({[name]: rows});
    // Ids count from 1. After deleting index 1 of three rows, `ua-brand-2-input` is the former
    // third row, which moved up. After deleting the last one, index 2, there is no
    // `ua-brand-3-input`, so the add button gets the focus.
    (this.#root.getElementById(`${rowId}-${index + 1}-input`) ?? this.#root.getElementById(addId))?.focus();
  }

  #expand(isExpanded: boolean): void {
    // A disabled form cannot be opened, whether by mouse or by key, since both ways end here.
    this.#isExpanded = isExpanded && !this.#isDisabled;
    this.#render();
  }

  #onTitleKeyDown(event: KeyboardEvent): void {
    // Space and Enter toggle, while the arrows set a fixed state. Other keys give undefined and
    // pass through; the test below must not be for truth, as false means collapse.
    const expands = {' ': !this.#isExpanded, Enter: !this.#isExpanded, ArrowRight: true, ArrowLeft: false}[event.key];
    if (expands !== undefined) {
      event.consume(true);
      this.#expand(expands);
    }
  }

  /**
   * Handles the form's submit event as well as the click on the update button. The default is
   * prevented even when no button is shown, because Enter in a text field would otherwise submit
   * the form and navigate.
   */
  #onSubmit(event: Event): void {
    event.preventDefault();
    if (this.#showSubmitButton) {
      this.dispatchEvent(new ClientHintsSubmitEvent(this.#metadata));
    }
  }

  /**
   * The field name serves as the key of the change and, in kebab case, as the logging context:
   * `platformVersion` is logged as `platform-version`. A field that is missing from the record is
   * shown empty.
   */
  #field(name: TextField, placeholder: string, label = placeholder): TemplateResult {
    return textField(this.#metadata[name] ?? '', i18nString(placeholder), i18nString(label), toKebabCase(name), value =>
      this.#edit({[name]: value}),
    );
  }

  #renderList(name: ListName): TemplateResult {
    const texts = LISTS[name];
    const rows = this.#list(name);
    const renderRow = (row: Brand, index: number) => {
      // Builds a new array with one changed row. `rows` and `row` are those of the latest render,
      // which is why each edit has to render again before the next one.
      const edit = (changes: Partial<Brand>) => this.#edit({[name]: rows.with(index, {...row, ...changes})});
      const position = {PH1: index + 1};
      return html`<div class="row" role="group" aria-label=${i18nString(UIStrings.brandProperties)}
          jslog=${name === 'brands' ? nothing : VisualLogging.section('full-version')}>
        ${textField(row.brand, i18nString(UIStrings.brand), i18nString(UIStrings.brandN, position), 'brand-name', brand => edit({brand}), `${texts.rowId}-${index + 1}-input`)}
        ${textField(row.version, i18nString(texts.version), i18nString(UIStrings.versionN, position), 'brand-version', version => edit({version}))}
        <button type="button" title=${i18nString(texts.remove)} aria-label=${i18nString(texts.remove)} @keydown=${keepEnter}
          @click=${() => this.#editRows(name, rows.toSpliced(index, 1), index, UIStrings.deletedBrand)}
        ><rorezuvu-icon name="bin"></rorezuvu-icon></button>
      </div>`;
    };
    return html`${heading(texts.heading)}${rows.map(renderRow)}
      <button type="button" id=${texts.addId} @keydown=${keepEnter}
        @click=${() => this.#editRows(name, [...rows, {brand: '', version: ''}], rows.length, UIStrings.addedBrand)}
      ><rorezuvu-icon name="plus"></rorezuvu-icon>${i18nString(UIStrings.addBrand)}</button>`;
  }

  #render(): void {
    // Takes the title and the link out of the tab order while the form is disabled.
    const tabIndex = this.#isDisabled ? -1 : 0;
    const info = i18nString(UIStrings.info);
    const mobile = html`<label class="mobile"><input type="checkbox" .checked=${live(this.#metadata.mobile)}
        jslog=${VisualLogging.toggle('mobile').track({click: true})}
        @input=${(event: Event) => this.#edit({mobile: (event.target as HTMLInputElement).checked})}
      >${i18nString(UIStrings.mobile)}</label>`;
    const submit = html`<rorezuvu-button .variant=${'outlined'} @click=${this.#onSubmit}>${i18nString(UIStrings.update)}</rorezuvu-button>`;
    const template = html`<div class="row">
        <div class="title" role="button" tabindex=${tabIndex} aria-controls="form" aria-expanded=${this.#isExpanded}
            aria-disabled=${this.#isDisabled} jslog=${VisualLogging.toggleSubpane().track({click: true})}
            @click=${() => this.#expand(!this.#isExpanded)} @keydown=${this.#onTitleKeyDown}>
          <rorezuvu-icon name=${this.#isExpanded ? 'triangle-down' : 'triangle-right'}></rorezuvu-icon>
          ${i18nString(UIStrings.title)}
          <rorezuvu-icon name="info" title=${info}></rorezuvu-icon>
        </div>
        <x-link class="link" href=${DOCUMENTATION} tabindex=${tabIndex} aria-label=${info} @keydown=${keepEnter}
          jslog=${VisualLogging.link('learn-more').track({click: true})}>${i18nString(UIStrings.learnMore)}</x-link>
      </div>
      <form id="form" ?hidden=${!this.#isExpanded} @submit=${this.#onSubmit}>
        ${this.#renderList('brands')}
        ${this.#renderList('fullVersionList')}
        ${heading(UIStrings.fullVersion)}
        <div class="row">${this.#field('fullVersion', UIStrings.fullVersionPlaceholder, UIStrings.fullVersion)}</div>
        ${heading(UIStrings.platform)}
        <div class="row" role="group" aria-label=${i18nString(UIStrings.platformProperties)}>
          ${this.#field('platform', UIStrings.platformPlaceholder, UIStrings.platform)}
          ${this.#field('platformVersion', UIStrings.platformVersion)}
        </div>
        ${heading(UIStrings.architecture)}
        <div class="row">${this.#field('architecture', UIStrings.architecturePlaceholder, UIStrings.architecture)}</div>
        ${heading(UIStrings.deviceModel)}
        <div class="row" role="group" aria-label=${i18nString(UIStrings.deviceProperties)}>
          ${this.#field('model', UIStrings.deviceModel)}${this.#showMobileCheckbox ? mobile : nothing}
        </div>
        ${this.#showSubmitButton ? submit : nothing}
        <input type="submit" hidden>
      </form>
      <div aria-live="polite" aria-label=${this.#announcement}></div>`;
    // The host option makes Lit call the listeners with this element as `this`, so `#onSubmit` and
    // `#onTitleKeyDown` can be passed unbound.
    render(template, this.#root, {host: this});
  }
}

const heading = (text: string) => html`<span class="heading">${i18nString(text)}</span>`;

/** Otherwise an editor around the form would take Enter as its own commit. */
function keepEnter(event: KeyboardEvent): void {
  // Only the propagation stops. The default action remains, so Enter still presses the button or
  // follows the link.
  if (event.key === 'Enter') {
    event.stopPropagation();
  }
}

function textField(
  value: string,
  placeholder: string,
  label: string,
  jslogContext: string,
  onInput: (value: string) => void,
  id?: string,
): TemplateResult {
  // `live` compares with what the input holds now, not with the last rendered value. Without it,
  // text typed by the user could stay when a record with the previously rendered value is loaded.
  // An absent id leaves the attribute out.
  return html`<input type="text" class="harmony-input" id=${id ?? nothing} .value=${live(value)} placeholder=${placeholder} aria-label=${label}
    spellcheck="false" jslog=${VisualLogging.textField(jslogContext).track({change: true})}
    @input=${(event: Event) => onInput((event.target as HTMLInputElement).value)}>`;
}

customElements.define('rorezuvu-user-agent-client-hints-form', UserAgentClientHintsForm);
