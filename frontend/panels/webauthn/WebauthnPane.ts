import '#ui/legacy/toolbar/Toolbar.ts';
import {Mutex} from '#core/common/async/Mutex.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {type EventTypes, WebAuthnModel} from '#core/sdk/webauthn/WebAuthnModel.ts';
import {ToolbarCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type AuthenticatorOwner, AuthenticatorSection} from './AuthenticatorSection.ts';
import type {AuthenticatorOptions, SavedAuthenticator} from './authenticatorOptions.ts';
import {NewAuthenticatorForm} from './NewAuthenticatorForm.ts';
import styles from './webauthnPane.css?inline';

const UIStrings = {
  useWebauthnForPhishingresistant: 'Use WebAuthn for phishing-resistant authentication.',
  noAuthenticator: 'No authenticator set up',
  enableVirtualAuthenticator: 'Enable virtual authenticator environment',
} as const;
const str_ = i18n.registerUIStrings('panels/webauthn/WebauthnPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const EVENTS = ['CredentialAdded', 'CredentialAsserted', 'CredentialUpdated', 'CredentialDeleted'] as const;

/**
 * Replaces the real authenticators of the page by virtual ones. At most one of them is active: it answers the page as if
 * the user were there. The stored ones are made again each time that the environment is enabled.
 */
export class WebauthnPaneImpl extends VBox implements SDKModelObserver<WebAuthnModel>, AuthenticatorOwner {
  readonly #saved = Settings.instance().createListSetting<SavedAuthenticator>('webauthn-authenticators', {
    authenticatorId: 'string',
  });
  readonly #sections = new Map<string, AuthenticatorSection>();
  readonly #checkbox: ToolbarCheckbox;
  readonly #authenticators: HTMLElement;
  readonly #form = new NewAuthenticatorForm(options => this.#addAuthenticator(options));
  readonly #emptyState = new EmptyWidget(
    i18nString(UIStrings.noAuthenticator),
    i18nString(UIStrings.useWebauthnForPhishingresistant),
  );
  /** Lets operations that wait for the browser run one after another. */
  readonly #mutex = new Mutex();
  #model: WebAuthnModel | null = null;
  #activeId: string | null = null;
  #isEnabled = false;
  #wasEverEnabled = false;

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('webauthn').track({resize: true})}`);
    this.contentElement.classList.add('webauthn-pane');

    const title = i18nString(UIStrings.enableVirtualAuthenticator);
    this.#checkbox = new ToolbarCheckbox(title, title, () => void this.#setEnabled(), 'virtual-authenticators');
    const toolbar = this.contentElement
      .createChild('div', 'webauthn-toolbar-container')
      .createChild('rorezuvu-toolbar');
    toolbar.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    toolbar.appendToolbarItem(this.#checkbox);
    this.#authenticators = this.contentElement.createChild('div', 'authenticators-view');
    this.contentElement.append(this.#form.element);
    this.#emptyState.appendLink(documentationAddress('webauthn'));
    this.#update();

    WebAuthnModel.ensureRegistered();
    TargetManager.instance().observeModels(WebAuthnModel, this, {scoped: true});
  }

  modelAdded(model: WebAuthnModel): void {
    if (model.target() === model.target().outermostTarget()) {
      this.#setModel(model);
    }
  }

  modelRemoved(model: WebAuthnModel): void {
    if (model === this.#model) {
      this.#setModel(null);
    }
  }

  #setModel(model: WebAuthnModel | null): void {
    for (const event of EVENTS) {
      this.#model?.removeEventListener(event, this.#credentialChanged, this);
      model?.addEventListener(event, this.#credentialChanged, this);
    }
    this.#model = model;
  }

  override async ownerViewDisposed(): Promise<void> {
    this.#checkbox.setChecked(false);
    await this.#setEnabled();
  }

  /** Reads the check box only when its turn comes, so that the latest click counts. */
  #setEnabled(): Promise<void> {
    return this.#mutex.run(async () => {
      const enable = this.#checkbox.checked();
      if (enable === this.#isEnabled) {
        return;
      }
      if (enable && !this.#wasEverEnabled) {
        this.#wasEverEnabled = true;
        userMetrics.actionTaken(Action.VirtualAuthenticatorEnvironmentEnabled);
      }
      await this.#model?.setVirtualAuthEnvEnabled(enable);
      let isRefused = false;
      if (enable) {
        isRefused = !(await this.#restoreAuthenticators());
      } else {
        for (const section of this.#sections.values()) {
          section.remove();
        }
        this.#sections.clear();
        this.#activeId = null;
      }
      this.#isEnabled = enable;
      this.#update();
      this.#form.isRefused = isRefused;
    });
  }

  /** Tells whether the browser has accepted all of them. One that it refuses now stays stored. */
  async #restoreAuthenticators(): Promise<boolean> {
    const saved = this.#saved.get().map(entry => ({...entry}));
    let activeId: string | undefined;
    let areAccepted = true;
    for (const entry of this.#model ? saved : []) {
      const id = await this.#model?.addAuthenticator(entry);
      if (id) {
        await this.#addSection(id, entry);
        entry.authenticatorId = id;
        activeId = entry.active ? id : activeId;
      } else {
        areAccepted = false;
      }
    }
    this.#saved.set(saved);
    if (activeId) {
      await this.#activate(activeId);
    }
    return areAccepted;
  }

  #update(): void {
    this.#authenticators.classList.toggle('hidden', !this.#isEnabled);
    this.#form.element.classList.toggle('hidden', !this.#isEnabled);
    this.#form.hasInternal = this.#sections.values().some(({options}) => options.transport === 'internal');
    if (this.#isEnabled) {
      this.#emptyState.detach();
    } else {
      this.#emptyState.show(this.contentElement);
    }
  }

  #addAuthenticator(options: AuthenticatorOptions): Promise<void> {
    return this.#mutex.run(async () => {
      if (!this.#model || !this.#isEnabled) {
        return;
      }
      const id = await this.#model.addAuthenticator(options);
      this.#form.isRefused = !id;
      if (!id) {
        return;
      }
      this.#saved.set([
        ...this.#saved.get().map(entry => ({...entry, active: false})),
        {authenticatorId: id, active: true, ...options},
      ]);
      const section = await this.#addSection(id, options);
      const isCalm = window.matchMedia('(prefers-reduced-motion: reduce)').matches;
      section.element.scrollIntoView({block: 'start', behavior: isCalm ? 'auto' : 'smooth'});
      this.#update();
    });
  }

  /** A new authenticator is the active one. */
  async #addSection(id: string, options: AuthenticatorOptions): Promise<AuthenticatorSection> {
    const section = new AuthenticatorSection(id, options, this);
    this.#sections.set(id, section);
    section.show(this.#authenticators);
    await this.#deactivate();
    this.#activeId = id;
    this.#showActive();
    return section;
  }

  activateAuthenticator(id: string): void {
    void this.#mutex.run(async () => {
      if (this.#sections.has(id)) {
        await this.#activate(id);
      }
    });
  }

  async #activate(id: string): Promise<void> {
    await this.#deactivate();
    await this.#model?.setAutomaticPresenceSimulation(id, true);
    this.#activeId = id;
    this.#saved.set(this.#saved.get().map(entry => ({...entry, active: entry.authenticatorId === id})));
    this.#showActive();
  }

  async #deactivate(): Promise<void> {
    const id = this.#activeId;
    this.#activeId = null;
    if (id) {
      await this.#model?.setAutomaticPresenceSimulation(id, false);
    }
  }

  #showActive(): void {
    for (const [id, section] of this.#sections) {
      section.setActive(id === this.#activeId);
    }
  }

  removeAuthenticator(id: string): void {
    this.#sections.get(id)?.remove();
    this.#sections.delete(id);
    void this.#model?.removeAuthenticator(id);
    this.#saved.set(this.#saved.get().filter(({authenticatorId}) => authenticatorId !== id));
    if (this.#activeId === id) {
      this.#activeId = null;
    }
    void this.#mutex.run(async () => {
      // One that was still being added has become the active one since.
      if (!this.#activeId || !this.#sections.has(this.#activeId)) {
        this.#activeId = null;
        const [first] = this.#sections.keys();
        if (first) {
          await this.#activate(first);
        }
      }
    });
    this.#update();
  }

  #credentialChanged({data}: {data: EventTypes[keyof EventTypes]}): void {
    const grid = this.#sections.get(data.authenticatorId)?.grid;
    if ('credential' in data) {
      grid?.setCredential(data.credential);
    } else {
      grid?.deleteCredential(data.credentialId);
    }
  }

  removeCredential(authenticatorId: string, credentialId: string): void {
    this.#sections.get(authenticatorId)?.grid.deleteCredential(credentialId);
    void this.#model?.removeCredential(authenticatorId, credentialId);
  }
}
