/*
 * Runs collectFrameworkListeners in the page with one object as its subject and turns the remote
 * answer into EventListener instances. The answer is unpacked with membersOf, and each record in
 * it goes through toListener, which resolves the function and its source location. Internal
 * handlers are gathered into one remote array, so that a caller can compare functions with them
 * inside the page. A bad record costs only itself, while an error in the other steps ends the work
 * early.
 */
import {Console} from '#core/common/events/Console.ts';
import {DOMDebuggerModel} from '#core/sdk/dom_debugger/DOMDebuggerModel.ts';
import {EventListener} from '#core/sdk/dom_debugger/EventListener.ts';
import {RemoteArray} from '#core/sdk/runtime/RemoteArray.ts';
import {RemoteFunction} from '#core/sdk/runtime/RemoteFunction.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {collectFrameworkListeners} from './collectFrameworkListeners.ts';

export interface FrameworkEventListeners {
  eventListeners: EventListener[];
  internalHandlers: RemoteArray | null;
}

async function membersOf(object: RemoteObject): Promise<Record<string, RemoteObject | undefined>> {
  const {properties} = await object.getOwnProperties(false);
  // Thrown while a record is unpacked, this drops that record; thrown for the call's own result,
  // it leaves the result empty.
  if (!properties) {
    throw new Error('Object properties is empty');
  }
  return Object.fromEntries(properties.map(({name, value}) => [name, value]));
}

async function toListener(model: DOMDebuggerModel, owner: RemoteObject, record: RemoteObject): Promise<EventListener> {
  const {type, useCapture, passive, once, handler, remove} = await membersOf(record);
  const target = await RemoteFunction.objectAsFunction(handler!).targetFunction();
  const details = await RemoteFunction.objectAsFunction(target).targetFunctionDetails();
  if (!details?.location) {
    throw new Error("Empty event listener's location");
  }
  return new EventListener(
    model,
    owner,
    String(type?.value),
    Boolean(useCapture?.value),
    Boolean(passive?.value),
    Boolean(once?.value),
    target,
    handler!,
    details.location,
    remove?.type === 'function' ? remove : null,
    'FrameworkUser',
  );
}

/** The listeners that the page registered through a framework. After a failure, returns those found so far. */
export async function frameworkEventListeners(object: RemoteObject): Promise<FrameworkEventListeners> {
  // Filled in steps: the listeners are assigned before the internal handlers are resolved, so an
  // error there doesn't lose them.
  const result: FrameworkEventListeners = {eventListeners: [], internalHandlers: null};
  const model = object.runtimeModel().target().model(DOMDebuggerModel);
  if (!model) {
    return result;
  }
  try {
    const call = await object.callFunction(collectFrameworkListeners);
    if (call.wasThrown || !call.object) {
      throw new Error('Exception in callFunction or empty result');
    }
    const {eventListeners, internalHandlers, errorString} = await membersOf(call.object);
    if (errorString) {
      Console.instance().error(String(errorString.value));
    }
    // Errors are caught per record and become undefined, which the filter below removes. Of three
    // records, one without a location, two remain.
    const listeners = await RemoteArray.objectAsArray(eventListeners).map(record =>
      toListener(model, object, record).catch(error => void console.error(error)),
    );
    result.eventListeners = listeners.filter(listener => listener !== undefined);
    if (internalHandlers) {
      const targets = await RemoteArray.objectAsArray(internalHandlers).map(handler =>
        RemoteFunction.objectAsFunction(handler).targetFunction(),
      );
      result.internalHandlers = await RemoteArray.createFromRemoteObjects(targets);
    }
  } catch (error) {
    // Expected when the page navigates or the object is released meanwhile.
    console.warn(error);
  }
  return result;
}
