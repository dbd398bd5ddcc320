import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {RuntimeModel} from './RuntimeModel.ts';

const UIStrings = {
  processHasEnded:
    'The process has ended. Its variables and memory can be examined as long as `RorEzuvu` is connected.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/runtime/nodeProcessEnd', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Tells the user when a Node process has run to its end. Node then waits until its inspectors disconnect; only those that
 * ask for this event can still evaluate expressions.
 */
export function announceEndOfProcess(target: Target): void {
  target.registerDispatcher('NodeRuntime', {
    waitingForDisconnect() {
      target.model(RuntimeModel)?.markAsEnded();
      Console.instance().warn(i18nString(UIStrings.processHasEnded));
    },
  });
  void target.getAgent('NodeRuntime').invoke_notifyWhenWaitingForDisconnect({enabled: true});
}
