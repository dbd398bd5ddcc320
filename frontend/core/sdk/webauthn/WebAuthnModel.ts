/*
 * Carries commands for virtual authenticators to the browser and brings its credential events back
 * to listeners. The methods that change or read something go through the target's WebAuthn agent
 * and resolve once the reply is there. In the other direction, the constructor registers the model
 * as the target's dispatcher, and the credential methods at the end pass each event on unchanged,
 * under the matching key of EventTypes. The ID that addAuthenticator() resolves to is what the
 * later calls need to name an authenticator.
 */
import type {WebAuthnDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';

export interface EventTypes {
  CredentialAdded: Protocol.WebAuthn.CredentialAddedEvent;
  CredentialAsserted: Protocol.WebAuthn.CredentialAssertedEvent;
  CredentialDeleted: Protocol.WebAuthn.CredentialDeletedEvent;
  CredentialUpdated: Protocol.WebAuthn.CredentialUpdatedEvent;
}

/** The virtual authenticators of a page. They exist in the browser; the model stores nothing about them. */
export class WebAuthnModel extends SDKModel<EventTypes> implements WebAuthnDispatcher {
  static readonly modelName = 'WebAuthnModel';
  /**
   * Field initializers run as soon as super(target) returns, so target() already has its value
   * here, before the rest of the constructor.
   */
  readonly #agent = this.target().webAuthnAgent();

  constructor(target: Target) {
    super(target);
    target.registerWebAuthnDispatcher(this);
  }

  /** Call this before the models are observed. */
  static ensureRegistered(): void {
    SDKModel.register(WebAuthnModel, {capabilities: Capability.DOM | Capability.WEB_AUTHN, autostart: false});
  }

  async setVirtualAuthEnvEnabled(enable: boolean): Promise<void> {
    // Only enabling takes a parameter. The reply isn't handed to the caller, so a resolved promise
    // tells that the browser has answered, not that it agreed.
    await (enable ? this.#agent.invoke_enable({enableUI: true}) : this.#agent.invoke_disable());
  }

  /** Resolves to undefined if the browser refuses. */
  async addAuthenticator(
    options: Protocol.WebAuthn.VirtualAuthenticatorOptions,
  ): Promise<Protocol.WebAuthn.AuthenticatorId | undefined> {
    return (await this.#agent.invoke_addVirtualAuthenticator({options})).authenticatorId;
  }

  async removeAuthenticator(authenticatorId: Protocol.WebAuthn.AuthenticatorId): Promise<void> {
    await this.#agent.invoke_removeVirtualAuthenticator({authenticatorId});
  }

  async setAutomaticPresenceSimulation(
    authenticatorId: Protocol.WebAuthn.AuthenticatorId,
    enabled: boolean,
  ): Promise<void> {
    await this.#agent.invoke_setAutomaticPresenceSimulation({authenticatorId, enabled});
  }

  /**
   * Undefined stands for a refusal, as in addAuthenticator(), so callers have to tell it apart
   * from an empty list.
   */
  async getCredentials(
    authenticatorId: Protocol.WebAuthn.AuthenticatorId,
  ): Promise<Protocol.WebAuthn.Credential[] | undefined> {
    return (await this.#agent.invoke_getCredentials({authenticatorId})).credentials;
  }

  async removeCredential(authenticatorId: Protocol.WebAuthn.AuthenticatorId, credentialId: string): Promise<void> {
    await this.#agent.invoke_removeCredential({authenticatorId, credentialId});
  }

  credentialAdded(event: Protocol.WebAuthn.CredentialAddedEvent): void {
    this.dispatchEventToListeners('CredentialAdded', event);
  }

  credentialAsserted(event: Protocol.WebAuthn.CredentialAssertedEvent): void {
    this.dispatchEventToListeners('CredentialAsserted', event);
  }

  credentialDeleted(event: Protocol.WebAuthn.CredentialDeletedEvent): void {
    this.dispatchEventToListeners('CredentialDeleted', event);
  }

  credentialUpdated(event: Protocol.WebAuthn.CredentialUpdatedEvent): void {
    this.dispatchEventToListeners('CredentialUpdated', event);
  }
}
