/*
 * Renders a button and the dialog behind it, in which the user turns field data on or off. Opening
 * copies the stored settings into a draft, the inputs change only the draft, and saving writes it
 * back. Turning field data on first checks the addresses and, with an override, asks the service
 * for that page; a problem keeps the dialog open with a warning. Opting out skips these checks.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/dialogs/Dialog.ts';
import {hasFieldData} from '#models/field_data_manager/FieldData.ts';
import {FieldDataManager} from '#models/field_data_manager/FieldDataManager.ts';
import {html, i18nTemplate, live, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import {fieldDataLink, LiveElement} from './LiveElement.ts';
import {warningRow} from './MetricCard.ts';
import {OriginMap, originOf} from './OriginMap.ts';

const UIStrings = {
  setUp: 'Set up',
  configure: 'Configure',
  configureFieldData: 'Configure field data',
  fetchAggregated: 'Fetch figures of real users from the {PH1}, to put your local measurements in context.',
  privacyDisclosure: 'Privacy',
  whenPerformanceIsShown:
    'While field data is on, the addresses of the pages that you inspect are sent to the service named below, without query and fragment.',
  serviceAddress: 'Address of the service',
  apiKey: 'API key',
  advanced: 'Advanced',
  mapDevelopmentOrigins: 'Show the field data of a production origin for the pages of a development origin.',
  new: 'New',
  onlyFetchFieldData: 'Always show the field data of this URL',
  url: 'URL',
  ok: 'OK',
  optOut: 'Opt out',
  cancel: 'Cancel',
  invalidOrigin: '"{PH1}" is not a valid origin or URL.',
  doesNotHaveSufficientData: 'There is not enough field data for this page.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/FieldSettingsDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The button that opens the settings of field data, and their dialog. */
export class FieldSettingsDialog extends LiveElement {
  readonly #manager = FieldDataManager.instance();
  /**
   * Kept as one instance and placed into each render, so that a mapping being edited survives the
   * updates that typing in other fields causes.
   */
  readonly #originMap = new OriginMap();
  /** What the user has typed, until it is saved. */
  #draft = {override: '', overrideEnabled: false, endpoint: '', key: ''};
  /**
   * Empty means no error, both for the template and for saving.
   */
  #error = '';

  protected override subscribe(): void {
    this.followSetting(this.#manager.getConfigSetting());
  }

  /**
   * Before the first render there is no dialog in the shadow root, and the call does nothing.
   */
  #setVisible(visible: boolean): void {
    void this.shadow.querySelector('rorezuvu-dialog')?.setDialogVisible(visible);
  }

  /**
   * Merges the changed fields and drops the last error, which was about the earlier input.
   */
  #edit(change: object): void {
    Object.assign(this.#draft, change);
    this.#error = '';
    this.update();
  }

  /**
   * Reads the stored values anew each time, so edits left behind by a click outside the dialog
   * don't come back. The draft is filled before the dialog shows.
   */
  #open(): void {
    const {override = '', overrideEnabled = false} = this.#manager.getConfigSetting().get();
    this.#edit({
      override,
      overrideEnabled,
      endpoint: this.#manager.endpointSetting.get(),
      key: this.#manager.keySetting.get(),
    });
    this.#setVisible(true);
  }

  /** Returns what is wrong with the draft. The service is stored first, since it is the one to ask. */
  async #connect(): Promise<string> {
    const {endpoint, key, override, overrideEnabled} = this.#draft;
    // The override counts only when its checkbox is on; a bad address in a disabled field doesn't
    // block saving. The result is compared with undefined because the offending text may itself be
    // empty.
    const invalid = [endpoint, ...(overrideEnabled ? [override] : [])].find(text => !originOf(text));
    if (invalid !== undefined) {
      return i18nString(UIStrings.invalidOrigin, {PH1: invalid});
    }
    // The query below has to go to the new address with the new key. Both stay stored even if that
    // query finds a problem.
    this.#manager.endpointSetting.set(endpoint);
    this.#manager.keySetting.set(key);
    // False without an override, which then passes without a request. With one, a missing result
    // passes too; only a result without field data is turned into a message, its first warning if
    // it has one.
    const result = overrideEnabled && (await this.#manager.getFieldDataForPage(override));
    return !result || hasFieldData(result)
      ? ''
      : (result.warnings[0] ?? i18nString(UIStrings.doesNotHaveSufficientData));
  }

  async #save(enabled: boolean): Promise<void> {
    // Turning field data off needs no valid address and asks nothing, so it can't fail on the
    // draft.
    this.#error = enabled ? await this.#connect() : '';
    if (!this.#error) {
      const setting = this.#manager.getConfigSetting();
      const {override, overrideEnabled} = this.#draft;
      // Spreading the current value keeps the fields of the configuration that this dialog doesn't
      // edit.
      setting.set({...setting.get(), enabled, override, overrideEnabled});
      this.#setVisible(false);
    }
    // Needed for the failing case: the setting hasn't changed then, so nothing else would bring
    // the warning onto the screen.
    this.update();
  }

  /**
   * The name is both the field of the draft and the key of the change. `live` compares with what
   * the input holds now, not with the last rendered value, so that reopening also replaces text
   * typed since. The key is masked as a password.
   */
  #input(name: 'override' | 'endpoint' | 'key', label: string, disabled = false): TemplateResult {
    return html`<input class="rorezuvu-text-input" type=${name === 'key' ? 'password' : 'text'} aria-label=${label}
      placeholder=${disabled ? '' : label} ?disabled=${disabled} .value=${live(this.#draft[name])}
      @input=${(event: Event) => this.#edit({[name]: (event.target as HTMLInputElement).value})}>`;
  }

  protected template(): unknown {
    // Decides the look and the wording: set up and cancel while field data is off, configure and
    // opt out while it is on. Cancel and opt out make the same call, which stores `enabled` as
    // false and closes the dialog. A click outside merely hides it and saves nothing.
    const enabled = this.#manager.isEnabled();
    const {overrideEnabled} = this.#draft;
    return html`<rorezuvu-button ?data-field-data-setup=${!enabled} @click=${() => this.#open()}
        .data=${{variant: enabled ? 'outlined' : 'primary', jslogContext: enabled ? 'timeline.field-data.configure' : 'timeline.field-data.setup'}}
        >${enabled ? i18nString(UIStrings.configure) : i18nString(UIStrings.setUp)}</rorezuvu-button>
      <rorezuvu-dialog .dialogTitle=${i18nString(UIStrings.configureFieldData)} .jslogContext=${'timeline.field-data.settings'}
        .position=${'auto'} .horizontalAlignment=${'center'} @clickoutsidedialog=${() => this.#setVisible(false)}>
        <div class="field-settings">
          <div>${i18nTemplate(str_, UIStrings.fetchAggregated, {PH1: fieldDataLink()})}</div>
          <h3 class="card-title">${i18nString(UIStrings.privacyDisclosure)}</h3>
          <div>${i18nString(UIStrings.whenPerformanceIsShown)}</div>
          ${this.#input('endpoint', i18nString(UIStrings.serviceAddress))}${this.#input('key', i18nString(UIStrings.apiKey))}
          <details>
            <summary>${i18nString(UIStrings.advanced)}</summary>
            <p>${i18nString(UIStrings.mapDevelopmentOrigins)}</p>
            ${this.#originMap}
            <rorezuvu-button .data=${{variant: 'text', iconName: 'plus', jslogContext: 'new-origin-mapping'}}
              @click=${() => this.#originMap.startCreation()}>${i18nString(UIStrings.new)}</rorezuvu-button>
            <hr>
            <label>
              <input type="checkbox" .checked=${live(overrideEnabled)} @change=${() => this.#edit({overrideEnabled: !overrideEnabled})}
                jslog=${VisualLogging.toggle('field-url-override-enabled').track({click: true})}>
              ${i18nString(UIStrings.onlyFetchFieldData)}
            </label>
            ${this.#input('override', i18nString(UIStrings.url), !overrideEnabled)}
          </details>
          ${this.#error ? warningRow(this.#error) : nothing}
          <div class="buttons">
            <rorezuvu-button data-field-data-disable .data=${{variant: 'outlined', jslogContext: 'timeline.field-data.disable'}}
              @click=${() => this.#save(false)}>${enabled ? i18nString(UIStrings.optOut) : i18nString(UIStrings.cancel)}</rorezuvu-button>
            <rorezuvu-button data-field-data-enable .data=${{variant: 'primary', jslogContext: 'timeline.field-data.enable'}}
              @click=${() => this.#save(true)}>${i18nString(UIStrings.ok)}</rorezuvu-button>
          </div>
        </div>
      </rorezuvu-dialog>`;
  }
}

customElements.define('rorezuvu-field-settings-dialog', FieldSettingsDialog);
