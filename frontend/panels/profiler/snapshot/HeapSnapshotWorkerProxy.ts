import {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import {Console} from '#core/common/events/Console.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type Deferred, withResolvers} from '#core/platform/PromiseUtilities.ts';
import type {WorkerCommand, WorkerEvent, WorkerReply} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import workerURL from '../../../entrypoints/heap_snapshot_worker/heap_snapshot_worker-entrypoint.ts?worker&url';

const UIStrings = {
  anErrorOccurredWhenACallToMethod: 'The heap snapshot could not answer a call of {PH1}.',
  workerEnded: 'The worker of the heap snapshot has ended.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/HeapSnapshotWorkerProxy', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const LONG_CALL_CHECK_INTERVAL = 300;

/** A call has failed in the worker, which was reported, or the worker has ended. */
export class WorkerCallError extends Error {}

/** For work that nobody waits for and that simply stops when the worker can't go on. Other errors stay unhandled. */
export function inBackground(work: Promise<unknown>): void {
  work.catch(error => {
    if (!(error instanceof WorkerCallError)) {
      throw error;
    }
  });
}

/** Owns one worker. Every call settles, also when the worker fails or is ended. */
export class HeapSnapshotWorkerProxy extends ObjectWrapper<{Wait: boolean}> {
  /** Gives the error that calls fail with once the worker has ended. */
  readonly ended: Promise<WorkerCallError>;
  readonly #ended = withResolvers<WorkerCallError>();
  readonly #worker = WorkerWrapper.fromURL(workerURL);
  readonly #eventHandler?: (eventName: string, data: string) => void;
  readonly #pendingCalls = new Map<number, Deferred<unknown>>();
  #nextObjectId = 1;
  #nextCallId = 1;
  #endError: WorkerCallError | null = null;
  #longCallCheck = 0;

  constructor(eventHandler?: (eventName: string, data: string) => void) {
    super();
    this.ended = this.#ended.promise;
    this.#eventHandler = eventHandler;
    this.#worker.onmessage = ({data}) => this.#messageReceived(data);
    this.#worker.onerror = ({message}) => this.dispose(message);
  }

  newObjectId(): number {
    return this.#nextObjectId++;
  }

  /** Commands reach the worker in the order of these calls. */
  send(command: Omit<WorkerCommand, 'callId'>, transfer: Transferable[] = []): Promise<unknown> {
    if (this.#endError) {
      return Promise.reject(this.#endError);
    }
    const callId = this.#nextCallId++;
    const reply = withResolvers<unknown>();
    this.#pendingCalls.set(callId, reply);
    this.#worker.postMessage({callId, ...command}, transfer);
    return reply.promise;
  }

  #messageReceived(message: WorkerReply | WorkerEvent): void {
    if ('eventName' in message) {
      this.#eventHandler?.(message.eventName, message.data);
      return;
    }
    const call = this.#pendingCalls.get(message.callId);
    this.#pendingCalls.delete(message.callId);
    if (message.error === undefined) {
      call?.resolve(message.result);
      return;
    }
    // A snapshot that can't be built is bad input, which its profile reports. Anything else is a fault of ours.
    if (message.errorMethodName !== 'buildSnapshot') {
      if (message.errorMethodName) {
        Console.instance().error(
          i18nString(UIStrings.anErrorOccurredWhenACallToMethod, {PH1: message.errorMethodName}),
        );
      }
      Console.instance().error(message.errorCallStack ?? message.error);
    }
    call?.reject(new WorkerCallError(message.error.replace(/^\w*Error: /, '')));
  }

  /** From now on, "Wait" tells regularly whether a call has been pending since the check before. */
  startCheckingForLongRunningCalls(): void {
    let firstCallSinceCheck = this.#nextCallId;
    this.#longCallCheck ||= window.setInterval(() => {
      const [oldestPending = Number.POSITIVE_INFINITY] = this.#pendingCalls.keys();
      this.dispatchEventToListeners('Wait', oldestPending < firstCallSinceCheck);
      firstCallSinceCheck = this.#nextCallId;
    }, LONG_CALL_CHECK_INTERVAL);
  }

  dispose(reason?: string): void {
    this.#endError ??= new WorkerCallError(reason || i18nString(UIStrings.workerEnded));
    this.#worker.terminate();
    clearInterval(this.#longCallCheck);
    for (const call of this.#pendingCalls.values()) {
      call.reject(this.#endError);
    }
    this.#pendingCalls.clear();
    this.#ended.resolve(this.#endError);
  }
}
