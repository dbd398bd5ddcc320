/*
 * Explains to the developer why a target can no longer be debugged. As a model it is created for a
 * target, registers for the inspector's events and turns a detach or a crash into a screen; the
 * static part handles a lost connection, which belongs to no single target. All instances share
 * one static function that closes the open crash dialog, so a crash of one target can keep another
 * from opening a second dialog.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {InspectorDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {ConnectionLostDetails} from '#core/sdk/target/Connections.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {RemoteDebuggingTerminatedScreen} from '#ui/legacy/overlays/RemoteDebuggingTerminatedScreen.ts';
import {TargetCrashedScreen} from '#ui/legacy/overlays/TargetCrashedScreen.ts';

const UIStrings = {
  websocketDisconnected: 'WebSocket disconnected',
  nodeDisconnected:
    'The Node process has ended or closed the connection, or this page was left meanwhile. Once the process has started again, it has a new address: open RorEzuvu with that one.',
  unregisteredDevice:
    'The corresponding app for this RorEzuvu session cannot be found. Please relaunch RorEzuvu from the terminal.',
  connectionLost: 'Connection lost to corresponding device.',
  wrongToken:
    'This page lacks the right pairing token. The computer that runs the workbench shows it. Enter it in the Welcome tab, and open the app from there.',
  newDebuggerOpened: 'Disconnected due to opening a second RorEzuvu window for the same app.',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/utils/TargetDetachedDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What mobile runtimes and the workbench put into the reason for which they close the socket. */
const KNOWN_REASONS = [
  {code: '1011', tag: '[UNREGISTERED_DEVICE]', text: UIStrings.unregisteredDevice},
  {code: '1000', tag: '[CONNECTION_LOST]', text: UIStrings.connectionLost},
  {code: '1000', tag: '[NEW_DEBUGGER_OPENED]', text: UIStrings.newDebuggerOpened},
  {code: '1008', tag: 'Invalid pairing token', text: UIStrings.wrongToken},
  {code: '4001', tag: 'Pairing token changed', text: UIStrings.wrongToken},
];

/** Tells the developer when the target is detached, crashes, or can no longer be reached. */
export class TargetDetachedDialog extends SDKModel implements InspectorDispatcher {
  static readonly modelName = 'TargetDetachedDialog';
  /**
   * Not null while a crash dialog counts as open; `targetCrashed` uses it as its guard.
   */
  static hideCrashedDialog: (() => void) | null = null;

  constructor(target: Target) {
    super(target);
    // Registered before the agent is enabled, so that events sent in response already find their
    // receiver.
    target.registerInspectorDispatcher(this);
    void target.inspectorAgent().invoke_enable();
    // A new target directly below the browser closes a crash dialog that an earlier target left
    // open.
    if (target.parentTarget()?.type() === Type.BROWSER) {
      hideCrashedDialog();
    }
  }

  detached({reason}: Protocol.Inspector.DetachedEvent): void {
    RemoteDebuggingTerminatedScreen.show(reason);
  }

  targetCrashed(): void {
    if (this.#isServiceWorker()) {
      // It takes this when it starts again. If it came later, it would end the first pause.
      void this.target().runtimeAgent().invoke_runIfWaitingForDebugger();
    }
    const parentTarget = this.target().parentTarget();
    // Only a target without a parent, or directly below the browser, opens the dialog. A crash of
    // a nested one, such as a worker in a page, shows nothing, and neither does a further crash
    // while the dialog is open.
    if (TargetDetachedDialog.hideCrashedDialog || (parentTarget && parentTarget.type() !== Type.BROWSER)) {
      return;
    }
    const dialog = new Dialog(TargetCrashedScreen.title(), 'target-crashed');
    dialog.setSizeBehavior('MeasureContent');
    dialog.addCloseButton();
    dialog.setDimmed(true);
    TargetDetachedDialog.hideCrashedDialog = () => dialog.hide();
    // The screen's callback resets the guard, so that a later crash can open a dialog again after
    // this one was closed by hand.
    new TargetCrashedScreen(() => {
      TargetDetachedDialog.hideCrashedDialog = null;
    }).show(dialog.contentElement);
    dialog.show();
  }

  targetReloadedAfterCrash(): void {
    // A service worker was already sent this call when it crashed, so it is left out here.
    if (!this.#isServiceWorker()) {
      void this.target().runtimeAgent().invoke_runIfWaitingForDebugger();
    }
    hideCrashedDialog();
  }

  #isServiceWorker(): boolean {
    return this.target().type() === Type.ServiceWorker;
  }

  /** What the close of a mobile runtime's connection means, where that is known. */
  static getCustomUiReason(details?: ConnectionLostDetails): string | null {
    // The code must be equal, but the tag may stand anywhere in the reason: 1000 with "gone
    // [CONNECTION_LOST] for good" matches, 1011 with the same reason does not. Without details
    // nothing matches and the result is null.
    const known = KNOWN_REASONS.find(({code, tag}) => details?.code === code && details.reason.includes(tag));
    return known ? i18nString(known.text) : null;
  }

  static connectionLost(details?: ConnectionLostDetails): void {
    const isNode = TargetManager.instance().rootTarget()?.type() === Type.NODE;
    // A recognised reason comes first, also for Node. Only without one does the type of the root
    // target decide between the two general texts.
    const reason =
      TargetDetachedDialog.getCustomUiReason(details) ??
      i18nString(isNode ? UIStrings.nodeDisconnected : UIStrings.websocketDisconnected);
    RemoteDebuggingTerminatedScreen.show(reason, details && {...details});
  }
}

/**
 * Does nothing if no dialog is open. The field is cleared here as well, so the guard is lifted
 * whether or not hiding the dialog has already done it.
 */
function hideCrashedDialog(): void {
  TargetDetachedDialog.hideCrashedDialog?.();
  TargetDetachedDialog.hideCrashedDialog = null;
}
