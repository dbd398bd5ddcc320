import type {Target} from '#core/sdk/target/Target.ts';

/**
 * Lets a Node process run that waits for a debugger. One that has only just been started may begin to wait after it was
 * told to run, and would wait forever; it announces that it waits.
 */
export function runNodeProcess(target: Target): void {
  const run = () => void target.runtimeAgent().invoke_runIfWaitingForDebugger();
  target.registerDispatcher('NodeRuntime', {waitingForDebugger: run});
  void target.getAgent('NodeRuntime').invoke_enable();
  run();
}
