import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {RuntimeModel} from './RuntimeModel.ts';

const UIStrings = {
  processHasEnded:
    'The process has ended, but stays until `RorEzuvu` disconnects. A watcher such as `node --watch` may start the program again only when this page is closed.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/runtime/nodeProcessEnd', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Node waits at its end until its inspectors disconnect, and whoever has started it waits, too. Without `onEnd`, the process
 * stays and the user is told so. Else `onEnd` learns whether to let it go: unless it has crashed, or what is being recorded
 * would be lost. Only inspectors that ask for this event can still evaluate expressions.
 */
export function announceEndOfProcess(target: Target, onEnd?: (letGo: boolean) => void): void {
  let hasCrashed = false;
  target.registerDispatcher('Runtime', {
    exceptionThrown() {
      hasCrashed = true;
    },
  });
  target.registerDispatcher('NodeRuntime', {
    async waitingForDisconnect() {
      const stays = isRecorded(target) || ((hasCrashed || !onEnd) && (await leaveToSignals(target)));
      if (onEnd && !stays) {
        onEnd(true);
        return;
      }
      target.model(RuntimeModel)?.markAsEnded();
      Console.instance().warn(i18nString(UIStrings.processHasEnded));
      onEnd?.(false);
    },
  });
  void target.getAgent('NodeRuntime').invoke_notifyWhenWaitingForDisconnect({enabled: true});
}

/**
 * Removes the listeners for signals from a process that has ended: they no longer run, but keep the next signal, of a watcher
 * or Ctrl+C, from ending it. Returns whether one may come. A test runner or another parent only waits, and if a file has
 * changed since the start, `node --watch` may have sent its only one to such a listener.
 */
async function leaveToSignals(target: Target): Promise<boolean> {
  // Once nothing is left to do, Node refuses to run this. Node 20 would even crash if asked for the command line API, too.
  const evaluate = async (expression: string): Promise<unknown> => {
    const parameters = {expression, returnByValue: true, silent: true, disableBreaks: true};
    return (await target.runtimeAgent().invoke_evaluate(parameters)).result?.value;
  };
  const listened = await evaluate(LEAVE_TO_SIGNALS);
  if (!listened) {
    return listened === false;
  }
  const scripts = target.model(DebuggerModel)?.scripts() ?? [];
  const files = scripts.map(({sourceURL}) => sourceURL).filter(url => url.startsWith('file:'));
  // Browsers send a long message in fragments, at which Node closes the connection.
  for (let first = 0; first < files.length; first += 100) {
    if (await evaluate(`${JSON.stringify(files.slice(first, first + 100))}.some(${HAS_CHANGED})`)) {
      return false;
    }
  }
  return true;
}

/**
 * Tells whether the process has listened for signals, or nothing if none may come. In a terminal, Node itself listens for
 * SIGWINCH, which ends no process.
 */
const LEAVE_TO_SIGNALS = `(() => {
  const signals = process.eventNames().filter(name => /^SIG(?!WINCH)/.test(String(name)));
  signals.forEach(name => process.removeAllListeners(name));
  const {NODE_TEST_CONTEXT, WATCH_REPORT_DEPENDENCIES} = process.env;
  const onlyWaits = NODE_TEST_CONTEXT || (process.connected && !WATCH_REPORT_DEPENDENCIES);
  return onlyWaits ? undefined : signals.length > 0;
})()`;

const HAS_CHANGED = `file =>
  process.getBuiltinModule?.('fs').statSync(new URL(file), {throwIfNoEntry: false})?.mtimeMs > performance.timeOrigin`;

function isRecorded(target: Target): boolean {
  return target.targetManager().allTargetsSuspended() || Boolean(target.model(HeapProfilerModel)?.isRecording());
}
