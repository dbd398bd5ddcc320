/*
 * Offers a way back after the debugging connection is lost. The button watches the TargetManager,
 * and whenever a target comes or goes it looks again whether a root target exists. Without one it
 * becomes visible, and a click reloads the page. At the same moment a hint about keeping messages
 * goes to the Console of the target that has just changed, unless the user already preserves the
 * log.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ConsoleModel, RuntimeModel} from '#core/sdk/ids.ts';
import {ConsoleMessage, FrontendMessageType} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ToolbarItemProvider} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';

const UIStrings = {
  connectionStatusDisconnectedTooltip: 'Debugging connection was closed',
  connectionStatusDisconnectedLabel: 'Reconnect RorEzuvu',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/rn_keldra/KeldraReconnectDeviceButton', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Shared by callers of instance(). Calling the constructor directly makes a separate button with
 * its own subscription.
 */
let buttonInstance: KeldraReconnectDeviceButton | undefined;

/** A toolbar button that is shown while nothing is connected. It reloads the page, which opens a new connection. */
export class KeldraReconnectDeviceButton implements Observer, ToolbarItemProvider {
  readonly #button = new ToolbarButton('', 'refresh');

  constructor() {
    // Hidden at first, so that the button does not show before a target event has told whether
    // there is a connection.
    this.#button.setVisible(false);
    this.#button.addEventListener('Click', () => window.location.reload());
    TargetManager.instance().observeTargets(this, {scoped: true});
  }

  static instance(): KeldraReconnectDeviceButton {
    buttonInstance ??= new KeldraReconnectDeviceButton();
    return buttonInstance;
  }

  item(): ToolbarButton {
    return this.#button;
  }

  targetAdded(target: Target): void {
    this.#update(target);
  }

  targetRemoved(target: Target): void {
    this.#update(target);
  }

  #update(target: Target): void {
    // The manager's root decides, not the target passed in: when a child target goes away and the
    // root stays, the button remains hidden. This relies on the root being unset by the time
    // targetRemoved() is called.
    const isDisconnected = !TargetManager.instance().rootTarget();
    this.#button.setTitle(i18nString(UIStrings.connectionStatusDisconnectedTooltip));
    this.#button.setText(i18nString(UIStrings.connectionStatusDisconnectedLabel));
    this.#button.setVisible(isDisconnected);
    // With the log preserved, the advice would be pointless.
    if (isDisconnected && !moduleSetting('preserve-console-log').get()) {
      recommendToPreserveLogs(target);
    }
  }
}

/** For messages with this context, the Console adds a link to the setting. */
function recommendToPreserveLogs(target: Target): void {
  // The target has usually just been removed, but its console model still takes the message. A
  // target without such a model gets no hint. The text ends in a space because the link follows
  // it.
  target
    .model(ConsoleModel)
    ?.addMessage(
      new ConsoleMessage(
        target.model(RuntimeModel),
        'recommendation',
        'info',
        '[React Native] Console messages are currently cleared upon RorEzuvu disconnection. You can preserve logs in settings: ',
        {type: FrontendMessageType.System, context: 'keldra_preserve_log_rec'},
      ),
    );
}
