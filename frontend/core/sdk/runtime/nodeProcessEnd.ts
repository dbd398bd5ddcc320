import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {RuntimeModel} from './RuntimeModel.ts';

const UIStrings = {
  processHasEnded:
    'The process has ended. Its variables and memory can be examined as long as `RorEzuvu` is connected. A watcher such as `node --watch` starts the program again only when this page is closed.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/runtime/nodeProcessEnd', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Node waits at its end until its inspectors disconnect, and whoever has started it waits, too. Calls `letGo` then, unless
 * what is being recorded would be lost. Else the user is told. Only inspectors that ask for this event can still evaluate
 * expressions.
 */
export function announceEndOfProcess(target: Target, letGo?: () => void): void {
  target.registerDispatcher('NodeRuntime', {
    waitingForDisconnect() {
      if (letGo && !isRecorded(target)) {
        letGo();
        return;
      }
      target.model(RuntimeModel)?.markAsEnded();
      Console.instance().warn(i18nString(UIStrings.processHasEnded));
    },
  });
  void target.getAgent('NodeRuntime').invoke_notifyWhenWaitingForDisconnect({enabled: true});
}

function isRecorded(target: Target): boolean {
  return target.targetManager().allTargetsSuspended() || Boolean(target.model(HeapProfilerModel)?.isRecording());
}
