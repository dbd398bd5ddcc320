/*
 * Two elements fill a popover about a custom property: one shows the value, or a text saying that
 * there is none, the other reports a value that does not match the registered syntax. Both take
 * their data in the constructor and draw into a shadow root with the same stylesheet. Where
 * registration details exist, both end with the button from linkToRegistration. The value can be
 * replaced later through its setter, which renders the popover again, while the error element
 * renders once.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {i18nTemplate} from '#ui/lit/i18nTemplate.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import styles from './valuePopover.css?inline';

const UIStrings = {
  /** @example {--gap} PH1 */
  sIsNotDefined: '{PH1} is not defined',
  registeredPropertyLinkTitle: 'View registered property',
  /** @example {<color>} type */
  invalidPropertyValue: 'Invalid property value, expected type {type}',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/CSSVariableValueView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface RegisteredPropertyDetails {
  registration: {syntax(): string; inherits(): boolean; initialValue(): string | null};
  goToDefinition(): void;
}

/**
 * The function is taken out of its object and handed to lit as a listener, so an implementation of
 * goToDefinition can't count on "this" being the details.
 */
function linkToRegistration({goToDefinition}: RegisteredPropertyDetails): TemplateResult {
  return html`<button class="registration-link" @click=${goToDefinition}>${i18nString(UIStrings.registeredPropertyLinkTitle)}</button>`;
}

/** The value of a custom property and, for a registered one, its registration. */
export class CSSVariableValueView extends HTMLElement {
  readonly variableName: string;
  readonly details: RegisteredPropertyDetails | undefined;
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});
  #value: string | undefined;

  constructor({
    variableName,
    value,
    details,
  }: {variableName: string; value?: string; details?: RegisteredPropertyDetails}) {
    super();
    this.variableName = variableName;
    this.details = details;
    // This runs the setter and so draws for the first time. The name and the details have to be
    // assigned before it, because the setter reads both.
    this.value = value;
  }

  get value(): string | undefined {
    return this.#value;
  }

  set value(value: string | undefined) {
    this.#value = value;
    const {details} = this;
    const initialValue = details?.registration.initialValue();
    // Without details the rule, the table and the button are all left out. A null or empty initial
    // value drops just its own row.
    const registration = details
      ? html`<hr>
          <div class="monospace">
            <div><span class="name">syntax:</span> ${details.registration.syntax()}</div>
            <div><span class="name">inherits:</span> ${details.registration.inherits()}</div>
            ${initialValue ? html`<div><span class="name">initial-value:</span> ${initialValue}</div>` : nothing}
          </div>
          ${linkToRegistration(details)}`
      : nothing;
    // An empty string still counts as a value and is shown as it is. Without a value, the name
    // "--gap" gives "--gap is not defined".
    const text = value ?? i18nString(UIStrings.sIsNotDefined, {PH1: this.variableName});
    render(html`<div class="popover-wrapper"><div class="monospace">${text}</div>${registration}</div>`, this.#shadow);
  }
}

/** Says that the value of a registered custom property does not fit its syntax. */
export class CSSVariableParserError extends HTMLElement {
  constructor(details: RegisteredPropertyDetails) {
    super();
    const type = html`<span class="monospace name">${details.registration.syntax()}</span>`;
    render(
      html`<div class="popover-wrapper">
        <div>${i18nTemplate(str_, UIStrings.invalidPropertyValue, {type})}</div>${linkToRegistration(details)}
      </div>`,
      createShadowRootWithCoreStyles(this, {cssFile: styles}),
    );
  }
}

customElements.define('rorezuvu-css-variable-value-view', CSSVariableValueView);
customElements.define('rorezuvu-css-variable-parser-error', CSSVariableParserError);
