/*
 * Mirrors the browser's service worker registrations for one target and sends commands about them.
 * Protocol reports enter through the three worker... methods, which update the registrations and
 * dispatch events; the labeler listens to these to name the workers' contexts. Registrations must
 * be reported before their versions and errors, as reports for an unknown registration are
 * ignored. The commands look up a registration where they need its scope or origin, and otherwise
 * pass their argument straight on.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import type {ServiceWorkerApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ServiceWorkerContextLabeler} from './ServiceWorkerContextLabeler.ts';
import {ServiceWorkerRegistration} from './ServiceWorkerRegistration.ts';
import type {ServiceWorkerVersion} from './ServiceWorkerVersion.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  REGISTRATION_UPDATED: 'RegistrationUpdated',
  REGISTRATION_DELETED: 'RegistrationDeleted',
  REGISTRATION_ERROR_ADDED: 'RegistrationErrorAdded',
});

export interface EventTypes {
  /**
   * Listeners receive the live object, which later reports go on changing.
   */
  RegistrationUpdated: ServiceWorkerRegistration;
  RegistrationDeleted: ServiceWorkerRegistration;
  RegistrationErrorAdded: {
    registration: ServiceWorkerRegistration;
    error: Protocol.ServiceWorker.ServiceWorkerErrorMessage;
  };
}

/**
 * The service workers that the browser reports to a page. Commands don't change anything here; their effect shows in
 * later reports.
 */
export class ServiceWorkerManager extends SDKModel<EventTypes> {
  static readonly modelName = 'ServiceWorkerManager';

  /** Stored for the Application panel: whether it shows the workers' requests in the drawer, and since when. */
  serviceWorkerNetworkRequestsPanelStatus = {isOpen: false, openedAt: 0};
  readonly #agent: ServiceWorkerApi;
  readonly #registrations = new Map<string, ServiceWorkerRegistration>();
  readonly #forceUpdateSetting: Setting<boolean>;
  readonly #labeler: ServiceWorkerContextLabeler;
  #enabled = false;

  constructor(target: Target) {
    super(target);
    // Registered before enable() so that the first reports already find their handlers.
    target.registerServiceWorkerDispatcher({
      workerRegistrationUpdated: ({registrations}) => this.workerRegistrationUpdated(registrations),
      workerVersionUpdated: ({versions}) => this.workerVersionUpdated(versions),
      workerErrorReported: ({errorMessage}) => this.workerErrorReported(errorMessage),
    });
    // Has to be set before the next line, since enable() uses the agent synchronously, before its
    // first await.
    this.#agent = target.serviceWorkerAgent();
    void this.enable();
    this.#forceUpdateSetting = Settings.instance().createSetting('service-worker-update-on-reload', false);
    // With the setting off nothing is sent at the start; the listener below sends later changes in
    // both directions.
    if (this.#forceUpdateSetting.get()) {
      this.#sendForceUpdate();
    }
    this.#forceUpdateSetting.addChangeListener(this.#sendForceUpdate, this);
    this.#labeler = new ServiceWorkerContextLabeler(target, this);
  }

  override dispose(): void {
    this.#forceUpdateSetting.removeChangeListener(this.#sendForceUpdate, this);
    this.#labeler.dispose();
  }

  /**
   * The flag is set before the await, so a second call during the first sends nothing and returns
   * without waiting for the browser's answer.
   */
  async enable(): Promise<void> {
    if (!this.#enabled) {
      this.#enabled = true;
      await this.#agent.invoke_enable();
    }
  }

  /** Removes the registrations without dispatching events. */
  async disable(): Promise<void> {
    if (this.#enabled) {
      this.#enabled = false;
      // Cleared before the await, so callers see an empty map as soon as disable() has been
      // called. As no event follows, the labeler keeps its old versions until the next one.
      this.#registrations.clear();
      await this.#agent.invoke_disable();
    }
  }

  /**
   * Returns the live map and not a copy, so callers must not change it, and its content may differ
   * after an await.
   */
  registrations(): Map<string, ServiceWorkerRegistration> {
    return this.#registrations;
  }

  /**
   * Searches the registrations one by one, as versions are stored only under their registration.
   * The result is null for an unknown id.
   */
  findVersion(versionId: string): ServiceWorkerVersion | null {
    return (
      [...this.#registrations.values()].find(({versions}) => versions.has(versionId))?.versions.get(versionId) ?? null
    );
  }

  /** A registration that is still active is removed once the browser reports its versions as stopped and redundant. */
  deleteRegistration(registrationId: string): void {
    const registration = this.#registrations.get(registrationId);
    if (!registration) {
      return;
    }
    // There is no worker left to stop, so the registration is dropped here without asking the
    // browser. This is also how one that was kept for its errors goes away.
    if (registration.isRedundant()) {
      this.#remove(registration);
      return;
    }
    // Set before the commands go out, so the mark is in place when the reports that they cause
    // arrive. The registration stays in the map until then.
    registration.deleting = true;
    for (const versionId of registration.versions.keys()) {
      void this.stopWorker(versionId);
    }
    void this.unregister(registration.scopeURL);
  }

  /**
   * An id that is no longer known is ignored without an error, as in the three event methods
   * below.
   */
  async updateRegistration(registrationId: string): Promise<void> {
    const registration = this.#registrations.get(registrationId);
    if (registration) {
      await this.#agent.invoke_updateRegistration({scopeURL: registration.scopeURL});
    }
  }

  async deliverPushMessage(registrationId: string, data: string): Promise<void> {
    const address = this.#addressOf(registrationId);
    if (address) {
      await this.#agent.invoke_deliverPushMessage({...address, data});
    }
  }

  async dispatchSyncEvent(registrationId: string, tag: string, lastChance: boolean): Promise<void> {
    const address = this.#addressOf(registrationId);
    if (address) {
      await this.#agent.invoke_dispatchSyncEvent({...address, tag, lastChance});
    }
  }

  async dispatchPeriodicSyncEvent(registrationId: string, tag: string): Promise<void> {
    const address = this.#addressOf(registrationId);
    if (address) {
      await this.#agent.invoke_dispatchPeriodicSyncEvent({...address, tag});
    }
  }

  async unregister(scopeURL: string): Promise<void> {
    await this.#agent.invoke_unregister({scopeURL});
  }

  /**
   * This command and skipWaiting go by scope, while stopWorker and inspectWorker go by version id.
   * None of them checks the map first.
   */
  async startWorker(scopeURL: string): Promise<void> {
    await this.#agent.invoke_startWorker({scopeURL});
  }

  async skipWaiting(scopeURL: string): Promise<void> {
    await this.#agent.invoke_skipWaiting({scopeURL});
  }

  async stopWorker(versionId: string): Promise<void> {
    await this.#agent.invoke_stopWorker({versionId});
  }

  async inspectWorker(versionId: string): Promise<void> {
    await this.#agent.invoke_inspectWorker({versionId});
  }

  /**
   * Announces each payload by itself, and a known registration may be removed in the process.
   */
  workerRegistrationUpdated(payloads: Protocol.ServiceWorker.ServiceWorkerRegistration[]): void {
    for (const payload of payloads) {
      const known = this.#registrations.get(payload.registrationId);
      if (known) {
        known.update(payload);
        this.#announce(known);
      } else {
        // It has no versions yet, so `shouldBeRemoved` would be true.
        const registration = new ServiceWorkerRegistration(payload);
        this.#registrations.set(registration.id, registration);
        this.dispatchEventToListeners('RegistrationUpdated', registration);
      }
    }
  }

  workerVersionUpdated(payloads: Protocol.ServiceWorker.ServiceWorkerVersion[]): void {
    // Collects the registrations so that each is announced once, after the whole batch is applied.
    // Two versions of one registration give one event, and whether to remove it is decided with
    // both in place.
    const touched = new Set<ServiceWorkerRegistration>();
    for (const payload of payloads) {
      const registration = this.#registrations.get(payload.registrationId);
      if (registration) {
        registration.updateVersion(payload);
        touched.add(registration);
      }
    }
    for (const registration of touched) {
      this.#announce(registration);
    }
  }

  /**
   * Has its own event and doesn't go through the announcement below, so an error alone neither
   * removes a registration nor renews the labels.
   */
  workerErrorReported(error: Protocol.ServiceWorker.ServiceWorkerErrorMessage): void {
    const registration = this.#registrations.get(error.registrationId);
    if (registration) {
      registration.errors.push(error);
      this.dispatchEventToListeners('RegistrationErrorAdded', {registration, error});
    }
  }

  #addressOf(registrationId: string): {origin: string; registrationId: string} | null {
    const registration = this.#registrations.get(registrationId);
    return registration ? {origin: ParsedURL.extractOrigin(registration.scopeURL), registrationId} : null;
  }

  /**
   * The one place where a report can lead to removal. Listeners get either an update or a
   * deletion, not both.
   */
  #announce(registration: ServiceWorkerRegistration): void {
    if (registration.shouldBeRemoved()) {
      this.#remove(registration);
    } else {
      this.dispatchEventToListeners('RegistrationUpdated', registration);
    }
  }

  /**
   * Deletes first, so that listeners that read registrations() during the event, as the labeler
   * does, no longer find it.
   */
  #remove(registration: ServiceWorkerRegistration): void {
    this.#registrations.delete(registration.id);
    this.dispatchEventToListeners('RegistrationDeleted', registration);
  }

  /**
   * Reads the setting itself, so the constructor and the change listener can share it.
   */
  #sendForceUpdate(): void {
    void this.#agent.invoke_setForceUpdateOnPageLoad({forceUpdateOnPageLoad: this.#forceUpdateSetting.get()});
  }
}
