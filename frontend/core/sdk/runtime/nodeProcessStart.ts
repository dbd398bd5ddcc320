import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NetworkManager} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/**
 * Lets a Node process run that waits for a debugger, once it reports its requests. One that has only just been started may
 * begin to wait after it was told to run, and would wait forever; it announces that it waits.
 */
export async function runNodeProcess(target: Target): Promise<void> {
  await target.model(NetworkManager)?.enabled;
  const run = () => void target.runtimeAgent().invoke_runIfWaitingForDebugger();
  target.registerDispatcher('NodeRuntime', {waitingForDebugger: run});
  const isNode = target.getAgent('NodeRuntime').invoke_enable();
  run();
  void isNode.then(({getError}) => {
    if (!getError()) {
      runWorkers(target);
    }
  });
}

/**
 * If a process was started to wait for a debugger, each of its worker threads also waits for one, even when the process
 * itself has long been running.
 */
function runWorkers(target: Target): void {
  const agent = target.getAgent('NodeWorker');
  target.registerDispatcher('NodeWorker', {
    attachedToWorker({sessionId, waitingForDebugger}: Protocol.NodeWorker.AttachedToWorkerEvent) {
      // This is only set if another debugger has asked the worker to wait. That one lets it run when it is ready.
      if (!waitingForDebugger) {
        const message = JSON.stringify({id: 1, method: 'Runtime.runIfWaitingForDebugger'});
        void agent.invoke_sendMessageToWorker({sessionId, message});
      }
      void agent.invoke_detach({sessionId});
    },
  });
  void agent.invoke_enable({waitForDebuggerOnStart: false});
}
