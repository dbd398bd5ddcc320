/*
 * Shows whether a web app manifest registers URL protocol handlers and, if it does, a small form
 * that opens an address of one of them in a new tab. Setting `data` extracts the protocols,
 * settles which one is selected and draws. The form's event handlers write the user's choice and
 * text back to private fields without drawing, and the button builds the address from those
 * fields. Input therefore survives new data for the same manifest link and is cleared when the
 * link changes.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {TemplateElement} from '#panels/application/components/TemplateElement.ts';
import {button, icon, link} from '#panels/application/components/templates.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {html, i18nTemplate, live, nothing} from '#ui/lit/lit.ts';
import {type Members, textOf} from './checkManifest.ts';

const UIStrings = {
  found:
    'Found valid protocol handler registration in the {PH1}. With the app installed, test the registered protocols.',
  notFound:
    'Define protocol handlers in the {PH1} to register your app as a handler for custom protocols when your app is installed.',
  documentation: 'URL protocol handler registration for PWAs',
  manifest: 'manifest',
  needHelpReadS: 'Need help? Read {PH1}.',
  selectProtocolHandler: 'Select protocol handler',
  enterUrl: 'Enter URL',
  queryLabel: 'Query parameter or endpoint for protocol handler',
  testProtocol: 'Test protocol',
} as const;
const str_ = i18n.registerUIStrings('panels/application/manifest/ProtocolHandlersView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The URL protocols that the manifest handles, with a form that opens an address of one of them. */
export class ProtocolHandlersView extends TemplateElement {
  /**
   * Holds no empty strings, so its length alone decides whether the form is shown.
   */
  #protocols: string[] = [];
  #manifestLink = '';
  /**
   * One of the protocols, or empty when there are none; the data setter restores this rule each
   * time.
   */
  #selected = '';
  #query = '';

  set data({protocolHandlers, manifestLink}: {protocolHandlers: Members[]; manifestLink: string}) {
    // A `protocol` that is missing or not a string becomes an empty text and is dropped, so
    // [{protocol: 'web+tea'}, {}] leaves one entry.
    this.#protocols = protocolHandlers.map(handler => textOf(handler, 'protocol')).filter(Boolean);
    if (manifestLink !== this.#manifestLink) {
      this.#manifestLink = manifestLink;
      this.#query = '';
      this.#selected = '';
    }
    // Runs after the reset as well, so a new manifest starts with its first protocol, and so does
    // a list that no longer contains the earlier choice.
    if (!this.#protocols.includes(this.#selected)) {
      this.#selected = this.#protocols[0] ?? '';
    }
    this.draw();
  }

  protected override template(): unknown {
    const isDeclared = this.#protocols.length > 0;
    const status = isDeclared ? UIStrings.found : UIStrings.notFound;
    const help = link(
      webDocumentation('Progressive_web_apps/Manifest/Reference/protocol_handlers'),
      i18nString(UIStrings.documentation),
    );
    return html`<div class="stack">
      <div class="line top">${isDeclared ? icon('check-circle', 'good') : icon('info')}<span>${i18nTemplate(str_, status, {PH1: link(this.#manifestLink, i18nString(UIStrings.manifest), 'manifest')})}</span></div>
      <div>${i18nTemplate(str_, UIStrings.needHelpReadS, {PH1: help})}</div>
      ${isDeclared ? this.#renderTester() : nothing}
    </div>`;
  }

  #renderTester(): unknown {
    const option = (protocol: string) =>
      html`<option value=${protocol} .selected=${protocol === this.#selected}>${protocol}://</option>`;
    // Typing doesn't draw, so the value rendered last may still be empty when a new manifest
    // clears the query. Without `live`, Lit would see no change and leave the old text in the
    // field.
    return html`<div class="line wrap">
      <select aria-label=${i18nString(UIStrings.selectProtocolHandler)} @change=${this.#protocolChanged}>${this.#protocols.map(option)}</select>
      <input class="harmony-input" .value=${live(this.#query)} @input=${this.#queryChanged} placeholder=${i18nString(UIStrings.enterUrl)} aria-label=${i18nString(UIStrings.queryLabel)}>
      ${button(i18nString(UIStrings.testProtocol), () => this.#test(), 'test-protocol', {variant: 'primary'})}
    </div>`;
  }

  #protocolChanged(event: Event): void {
    this.#selected = (event.target as HTMLSelectElement).value;
  }

  #queryChanged(event: Event): void {
    this.#query = (event.target as HTMLInputElement).value;
  }

  #test(): void {
    InspectorFrontendHostInstance.openInNewTab(`${this.#selected}://${this.#query}`);
    userMetrics.actionTaken(Action.CaptureTestProtocolClicked);
  }
}

customElements.define('rorezuvu-protocol-handlers-view', ProtocolHandlersView);
