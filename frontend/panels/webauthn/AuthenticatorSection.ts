/*
 * Draws one authenticator: a header with an editable name, a radio button and a remove button,
 * then its options, then its credentials. The state is held in private fields, and a change to it
 * ends in #render, which redraws the description from them. Activating and removing are passed to
 * the owner by id, while the name is kept in the section alone. The credential grid is a widget
 * outside the rendered part, so show and remove have to attach and detach it themselves.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import {downloadBlob} from '#ui/legacy/dom/downloadBlob.ts';
import {html, live, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {AuthenticatorOptions} from './authenticatorOptions.ts';
import {CredentialGrid} from './CredentialGrid.ts';
import {privateKeyFile} from './privateKeyFile.ts';

const UIStrings = {
  authenticatorS: 'Authenticator {PH1}',
  enterNewName: 'Enter new name',
  editName: 'Edit name',
  saveName: 'Save name',
  active: 'Active',
  setSAsTheActiveAuthenticator: 'Set {PH1} as the active authenticator',
  remove: 'Remove',
  uuid: 'UUID',
  protocol: 'Protocol',
  transport: 'Transport',
  supportsResidentKeys: 'Supports resident keys',
  supportsLargeBlob: 'Supports large blob',
  supportsUserVerification: 'Supports user verification',
  yes: 'Yes',
  no: 'No',
  credentials: 'Credentials',
  privateKeypem: 'Private key.pem',
} as const;
const str_ = i18n.registerUIStrings('panels/webauthn/AuthenticatorSection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The first name uses the end of the id: one that ends in 3f2a9 gives 'Authenticator 3f2a9'.
 */
const SHOWN_ID_LENGTH = 5;

/** Keeps the focus in the field. Otherwise the click would first save the name, and then start a new edit. */
const keepFocus = (event: Event): void => event.preventDefault();

/**
 * The section reports what the user asked for and changes nothing itself: it stays in place until
 * its remove method is called.
 */
export interface AuthenticatorOwner {
  activateAuthenticator(id: string): void;
  removeAuthenticator(id: string): void;
  removeCredential(authenticatorId: string, credentialId: string): void;
}

/** One virtual authenticator: its name, its options and its credentials. */
export class AuthenticatorSection {
  readonly element = document.createElement('section');
  readonly grid: CredentialGrid;
  readonly options: AuthenticatorOptions;
  readonly #id: string;
  readonly #owner: AuthenticatorOwner;
  /**
   * The target of #render. It is an element of its own so that rendering doesn't touch the grid
   * next to it. Its initialiser uses element, which therefore has to be declared above.
   */
  readonly #description = this.element.createChild('div');
  #name: string;
  #isEditing = false;
  /**
   * A new section shows itself as active until setActive says otherwise.
   */
  #isActive = true;

  constructor(id: string, options: AuthenticatorOptions, owner: AuthenticatorOwner) {
    this.#id = id;
    this.options = options;
    this.#owner = owner;
    this.#name = i18nString(UIStrings.authenticatorS, {PH1: id.slice(-SHOWN_ID_LENGTH)});
    this.element.className = 'authenticator-section';
    this.element.dataset.authenticatorId = id;
    this.element.setAttribute('jslog', `${VisualLogging.section('authenticator')}`);
    this.grid = new CredentialGrid({
      // The key is turned into a PEM file at the moment of the export and is handed to the browser
      // as a download.
      exportCredential: ({privateKey}) =>
        downloadBlob(
          i18nString(UIStrings.privateKeypem),
          new Blob([privateKeyFile(privateKey)], {type: 'application/x-pem-file'}),
        ),
      // The grid knows just the credential, so the authenticator's id is added here.
      removeCredential: ({credentialId}) => owner.removeCredential(id, credentialId),
    });
    // Comes after the name and options are set, since they are what it draws. It also creates the
    // field that #field looks up.
    this.#render();
  }

  /** The container must be inside a widget. */
  show(container: Element): void {
    container.append(this.element);
    // The element is in the container by now, which lets the grid find its parent widget further
    // up.
    this.grid.asWidget().show(this.element);
  }

  remove(): void {
    // Detached before the element leaves the document, so the widget is properly hidden and not
    // just cut off with its surroundings.
    this.grid.asWidget().detach();
    this.element.remove();
  }

  /**
   * Redraws without informing the owner, so the owner can call it while handling
   * activateAuthenticator without starting a loop.
   */
  setActive(isActive: boolean): void {
    this.#isActive = isActive;
    this.#render();
  }

  #field(): HTMLInputElement {
    return this.#description.querySelector<HTMLInputElement>('.authenticator-name-field')!;
  }

  #edit(): void {
    this.#isEditing = true;
    // Has to come before the focus, because a disabled field can't take it.
    this.#render();
    this.#field().focus();
  }

  /** Without a name the field stays open. */
  #save(): void {
    const name = this.#field().value.trim();
    // Saving can be triggered twice, by Enter and then by the focus leaving the field; the second
    // call finds the editing over and does nothing. A name of nothing but spaces is empty after
    // trimming and isn't accepted.
    if (this.#isEditing && name) {
      this.#name = name;
      this.#isEditing = false;
      this.#render();
    }
  }

  /**
   * An arrow function, so that it keeps its this when the template passes it as a listener.
   */
  readonly #onKey = ({key}: KeyboardEvent): void => {
    if (key === 'Enter') {
      this.#save();
      // The field gets disabled, which would lose the focus.
      this.#description.querySelector('rorezuvu-button')?.focus();
    }
  };

  #render(): void {
    const {protocol, transport, hasResidentKey, hasLargeBlob, hasUserVerification} = this.options;
    const yesOrNo = (value: boolean): string => i18nString(value ? UIStrings.yes : UIStrings.no);
    // Because of 'as const' each pair stays a tuple, and the labels keep the exact types of the UI
    // strings.
    const fields = [
      [UIStrings.uuid, this.#id],
      [UIStrings.protocol, protocol],
      [UIStrings.transport, transport],
      [UIStrings.supportsResidentKeys, yesOrNo(hasResidentKey)],
      [UIStrings.supportsLargeBlob, yesOrNo(hasLargeBlob)],
      [UIStrings.supportsUserVerification, yesOrNo(hasUserVerification)],
    ] as const;
    // One button serves both modes; its click handler checks the same flag to choose between
    // saving and editing.
    const nameButton = this.#isEditing
      ? {iconName: 'checkmark', title: i18nString(UIStrings.saveName), jslogContext: 'save-name'}
      : {iconName: 'edit', title: i18nString(UIStrings.editName), jslogContext: 'edit-name'};
    // The bound value is written to the field only when #name differs from the last one rendered,
    // so a redraw during an edit, as from setActive, keeps what has been typed. The radio button
    // needs live() because the browser changes it on its own: choosing another one of the group
    // unchecks it without lit knowing, and live() compares with the actual state instead.
    render(
      html`<div class="authenticator-section-header">
        <h2 class="authenticator-section-title ${this.#isEditing ? 'editing-name' : ''}">
          <input class="authenticator-name-field" .value=${this.#name} ?disabled=${!this.#isEditing}
            placeholder=${i18nString(UIStrings.enterNewName)} aria-label=${i18nString(UIStrings.enterNewName)}
            jslog=${VisualLogging.textField('name').track({keydown: 'Enter', change: true})}
            @focusout=${() => this.#save()} @keydown=${this.#onKey}>
          <rorezuvu-button .data=${{variant: 'icon', size: 'SMALL', ...nameButton}} @mousedown=${keepFocus}
            @click=${() => (this.#isEditing ? this.#save() : this.#edit())}></rorezuvu-button>
        </h2>
        <label class="active-button" title=${i18nString(UIStrings.setSAsTheActiveAuthenticator, {PH1: this.#name})}>
          <input type="radio" name="active-authenticator" .checked=${live(this.#isActive)}
            jslog=${VisualLogging.toggle('webauthn.active-authenticator').track({change: true})}
            @change=${() => this.#owner.activateAuthenticator(this.#id)}>${i18nString(UIStrings.active)}
        </label>
        <rorezuvu-button .data=${{variant: 'text'}} jslog=${VisualLogging.action('webauthn.remove-authenticator').track({click: true})}
          @click=${() => this.#owner.removeAuthenticator(this.#id)}>${i18nString(UIStrings.remove)}</rorezuvu-button>
      </div>
      <dl class="authenticator-fields">${fields.map(([label, value]) => html`<dt>${i18nString(label)}</dt><dd>${value}</dd>`)}</dl>
      <h3 class="credentials-title">${i18nString(UIStrings.credentials)}</h3>`,
      this.#description,
    );
  }
}
