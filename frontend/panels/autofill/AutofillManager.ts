/*
 * Turns the browser's reports of filled address forms into one record that the Autofill view can
 * show. A report may first open the view; then its address is flattened to text, matched with the
 * filled fields and stored. Listeners are told only if there is an address, and a view that opens
 * later can ask for the last record instead.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {AutofillModel, type EventTypes as ModelEventTypes} from '#core/sdk/autofill/AutofillModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {addressText, findMatches, type Match} from './addressMatches.ts';

export interface FilledAddressForm {
  /** The lines of the address. */
  address: string;
  filledFields: Protocol.Autofill.FilledField[];
  matches: Match[];
  autofillModel: AutofillModel;
}

let instance: AutofillManager | undefined;

/** Keeps the address form that the browser has filled last, and opens the Autofill view for it if the user wants that. */
export class AutofillManager extends ObjectWrapper<{AddressFormFilled: FilledAddressForm}> {
  readonly #autoOpenView = Settings.instance().createSetting('auto-open-autofill-view-on-event', true);
  #last: FilledAddressForm | null = null;

  private constructor() {
    super();
    // The model class has to be registered before the manager listens to its models.
    AutofillModel.ensureRegistered();
    TargetManager.instance().addModelListener(
      AutofillModel,
      'AddressFormFilled',
      ({data}) => void this.#addressFormFilled(data),
      this,
      {scoped: true},
    );
  }

  /**
   * Creates the manager on first use; from then on calls share it unless `forceNew` replaces it.
   */
  static instance({forceNew = false}: {forceNew?: boolean} = {}): AutofillManager {
    if (!instance || forceNew) {
      instance = new AutofillManager();
    }
    return instance;
  }

  onShowAutofillTestAddressesSettingsChanged(): void {
    for (const model of TargetManager.instance().models(AutofillModel)) {
      model.setTestAddresses();
    }
  }

  /**
   * A form whose address text is empty counts as none, although it has replaced the one before it.
   */
  getLastFilledAddressForm(): FilledAddressForm | null {
    return this.#last?.address ? this.#last : null;
  }

  async #addressFormFilled({autofillModel, event}: ModelEventTypes['AddressFormFilled']): Promise<void> {
    if (this.#autoOpenView.get()) {
      // Waits for the view before storing and announcing the form, so a view that listens once it
      // is shown doesn't miss the event.
      await ViewManager.instance().showView('autofill-view');
      userMetrics.actionTaken(Action.AutofillReceivedAndTabAutoOpened);
    } else {
      userMetrics.actionTaken(Action.AutofillReceived);
    }
    const {filledFields, addressUi} = event;
    const address = addressText(addressUi);
    this.#last = {address, filledFields, matches: findMatches(address, filledFields), autofillModel};
    if (address) {
      this.dispatchEventToListeners('AddressFormFilled', this.#last);
    }
  }
}
