/*
 * Turns on the browser's autofill reporting for a target and passes each filled address form on as
 * a model event. The model registers itself as dispatcher and enables the agent when it is
 * constructed, so events can arrive without a further call. A setting decides whether test
 * addresses are offered as well.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import type {AutofillDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';
import {TEST_ADDRESSES} from './testAddresses.ts';

export interface EventTypes {
  AddressFormFilled: {autofillModel: AutofillModel; event: Protocol.Autofill.AddressFormFilledEvent};
}

/** Announces when the browser fills in an address form. */
export class AutofillModel extends SDKModel<EventTypes> implements AutofillDispatcher {
  static readonly modelName = 'AutofillModel';
  /**
   * Field initializers run after the base constructor, so the target is already available here and
   * the agent is ready when the constructor calls enable.
   */
  readonly #agent = this.target().autofillAgent();
  readonly #showTestAddresses = Settings.instance().createSetting(
    'show-test-addresses-in-autofill-menu-on-event',
    false,
  );
  #enabled = false;

  constructor(target: Target) {
    super(target);
    target.registerAutofillDispatcher(this);
    this.enable();
  }

  /** To be called before anyone listens to the models. */
  static ensureRegistered(): void {
    SDKModel.register(AutofillModel, {capabilities: Capability.DOM, autostart: true});
  }

  enable(): void {
    // Repeated calls send nothing, and under test the agent is left alone altogether.
    if (!this.#enabled && !isUnderTest()) {
      void this.#agent.invoke_enable();
      this.setTestAddresses();
      this.#enabled = true;
    }
  }

  disable(): void {
    if (this.#enabled && !isUnderTest()) {
      this.#enabled = false;
      void this.#agent.invoke_disable();
    }
  }

  /** Adds the test addresses to the browser's suggestions or removes them, depending on the setting. */
  setTestAddresses(): void {
    // The list is sent as a whole, so an empty one takes earlier test addresses away.
    void this.#agent.invoke_setAddresses({addresses: this.#showTestAddresses.get() ? TEST_ADDRESSES : []});
  }

  addressFormFilled(event: Protocol.Autofill.AddressFormFilledEvent): void {
    this.dispatchEventToListeners('AddressFormFilled', {autofillModel: this, event});
  }
}
