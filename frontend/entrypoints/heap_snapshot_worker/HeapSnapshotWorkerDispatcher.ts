/*
 * Turns command messages into operations on a table of objects, and posts the result under the
 * `callId` of the command. `dispatchMessage` waits for `#perform`, which creates, drops, reads or
 * calls an object. What a factory call creates stays in the table, and the reply says merely
 * whether there is such an object. The dispatcher also hands itself to the loaders as their event
 * sender, so progress leaves through the same function as the replies.
 */
import type {WorkerCommand, WorkerEvent, WorkerReply} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {HeapSnapshotLoader} from './HeapSnapshotLoader.ts';
import {SecondaryInitManager} from './SecondaryInitManager.ts';

/** Serves the panel's requests. Every request gets one reply, and a failure affects no other request. */
export class HeapSnapshotWorkerDispatcher {
  /** Loaders, snapshots and providers, under the ids that the panel chose. */
  readonly #objects = new Map<number, object>();
  readonly #postMessage: (message: WorkerReply | WorkerEvent) => void;

  constructor(postMessage: (message: WorkerReply | WorkerEvent) => void) {
    this.#postMessage = postMessage;
  }

  sendEvent(eventName: string, data: string): void {
    this.#postMessage({eventName, data});
  }

  async dispatchMessage({data: command, ports}: {data: WorkerCommand; ports: readonly MessagePort[]}): Promise<void> {
    const {callId, methodName} = command;
    try {
      // Posting happens inside the `try`, so a result that makes it throw still leads to an error
      // reply. `undefined` is replaced by `null`.
      this.#postMessage({callId, result: (await this.#perform(command, ports)) ?? null});
    } catch (error) {
      const errorCallStack = (error instanceof Error && error.stack) || String(error);
      const reply = {callId, result: null, error: String(error), errorCallStack};
      this.#postMessage(methodName ? {...reply, errorMethodName: methodName} : reply);
    }
  }

  #perform(command: WorkerCommand, ports: readonly MessagePort[]): unknown {
    const {methodName = '', methodArguments = []} = command;
    // An id may arrive as text. The map tells "1" from 1, so ids are made numbers both when
    // storing and when looking up.
    const objectId = Number(command.objectId);
    switch (command.disposition) {
      case 'createLoader':
        this.#objects.set(objectId, new HeapSnapshotLoader(this));
        return null;
      case 'setupForSecondaryInit':
        this.#objects.set(objectId, new SecondaryInitManager(ports[0]));
        return null;
      case 'dispose':
        this.#objects.delete(objectId);
        return null;
      case 'getter':
        return Reflect.get(this.#object(objectId), methodName);
      case 'method':
        return this.#call(objectId, methodName, methodArguments);
      case 'factory': {
        const register = (created: unknown) => {
          if (created) {
            this.#objects.set(Number(command.newObjectId), created);
          }
          return Boolean(created);
        };
        // The panel uses a provider without waiting for this reply, so it must be registered before the next request.
        const created = this.#call(objectId, methodName, [...methodArguments, ...ports]);
        // A promise is registered when it resolves, so until then a request for the new id finds
        // no object.
        return created instanceof Promise ? created.then(register) : register(created);
      }
      default:
        return null;
    }
  }

  #object(objectId: number): object {
    const object = this.#objects.get(objectId);
    if (!object) {
      throw new Error(`No object with id ${objectId}`);
    }
    return object;
  }

  #call(objectId: number, methodName: string, args: unknown[]): unknown {
    const object = this.#object(objectId);
    const method = Reflect.get(object, methodName);
    if (typeof method !== 'function') {
      throw new Error(`Object ${objectId} has no method ${methodName}`);
    }
    // The method was read without its object, so `this` must be passed along, or its private
    // fields would be out of reach.
    return method.apply(object, args);
  }
}
