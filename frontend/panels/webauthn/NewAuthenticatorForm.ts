import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import {html, live, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {
  type AuthenticatorOptions,
  type Choices,
  optionsFor,
  possibleChoices,
  TRANSPORTS,
} from './authenticatorOptions.ts';

const UIStrings = {
  newAuthenticator: 'New authenticator',
  protocol: 'Protocol',
  transport: 'Transport',
  supportsResidentKeys: 'Supports resident keys',
  supportsUserVerification: 'Supports user verification',
  supportsLargeBlob: 'Supports large blob',
  add: 'Add',
  addAuthenticator: 'Add authenticator',
  refused: 'The browser did not create the authenticator.',
} as const;
const str_ = i18n.registerUIStrings('panels/webauthn/NewAuthenticatorForm', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const CHECKBOXES = [
  {key: 'hasResidentKey', label: UIStrings.supportsResidentKeys, context: 'resident-key'},
  {key: 'hasUserVerification', label: UIStrings.supportsUserVerification, context: 'user-verification'},
  {key: 'hasLargeBlob', label: UIStrings.supportsLargeBlob, context: 'large-blob'},
] as const;

/** Offers only options that go together. */
export class NewAuthenticatorForm {
  readonly element = document.createElement('section');
  /** Settles when the authenticator is there or refused. */
  readonly #add: (options: AuthenticatorOptions) => Promise<void>;
  #hasInternal = false;
  #isAdding = false;
  #isRefused = false;
  #choices: Choices = {
    protocol: 'ctap2',
    transport: 'usb',
    hasResidentKey: false,
    hasUserVerification: false,
    hasLargeBlob: false,
  };

  constructor(add: (options: AuthenticatorOptions) => Promise<void>) {
    this.#add = add;
    this.element.className = 'new-authenticator-container';
    this.element.setAttribute('jslog', `${VisualLogging.section('new-authenticator')}`);
    this.#render();
  }

  set hasInternal(hasInternal: boolean) {
    this.#hasInternal = hasInternal;
    this.#choose({});
  }

  /** Scrolls to the message, which is the last line of the form. */
  set isRefused(isRefused: boolean) {
    this.#isRefused = isRefused;
    this.#render();
    this.element.querySelector('.refused')?.scrollIntoView({block: 'nearest'});
  }

  #choose(choices: Partial<Choices>): void {
    this.#choices = possibleChoices({...this.#choices, ...choices}, this.#hasInternal);
    this.#render();
  }

  async #submit(): Promise<void> {
    this.#isAdding = true;
    this.#render();
    try {
      await this.#add(optionsFor(this.#choices));
    } finally {
      this.#isAdding = false;
      this.#render();
    }
  }

  #render(): void {
    const choices = this.#choices;
    const isCtap2 = choices.protocol === 'ctap2';
    const canHave = {hasResidentKey: isCtap2, hasUserVerification: isCtap2, hasLargeBlob: choices.hasResidentKey};
    const select = (
      key: 'protocol' | 'transport',
      values: readonly string[],
    ) => html`<label class="authenticator-option">
      <span>${i18nString(UIStrings[key])}</span>
      <select jslog=${VisualLogging.dropDown(key).track({change: true})}
        @change=${(event: Event) => this.#choose({[key]: (event.target as HTMLSelectElement).value})}>
        ${values.map(
          value => html`<option value=${value} .selected=${live(value === choices[key])}
            ?disabled=${value === 'internal' && this.#hasInternal}
            jslog=${VisualLogging.item(value).track({click: true})}>${value}</option>`,
        )}
      </select>
    </label>`;
    render(
      html`<h2>${i18nString(UIStrings.newAuthenticator)}</h2>
        ${select('protocol', Object.keys(TRANSPORTS))}
        ${select('transport', TRANSPORTS[choices.protocol])}
        ${CHECKBOXES.map(
          ({key, label, context}) => html`<label class="authenticator-option">
            <span>${i18nString(label)}</span>
            <input type="checkbox" name="${context}-checkbox" .checked=${live(choices[key])} ?disabled=${!canHave[key]}
              jslog=${VisualLogging.toggle(context).track({change: true})}
              @change=${(event: Event) => this.#choose({[key]: (event.target as HTMLInputElement).checked})}>
          </label>`,
        )}
        <rorezuvu-button aria-label=${i18nString(UIStrings.addAuthenticator)}
          .data=${{variant: 'outlined', jslogContext: 'webauthn.add-authenticator', disabled: this.#isAdding}}
          @click=${() => void this.#submit()}>${i18nString(UIStrings.add)}</rorezuvu-button>
        ${this.#isRefused ? html`<p class="refused" role="alert">${i18nString(UIStrings.refused)}</p>` : nothing}`,
      this.element,
    );
  }
}
