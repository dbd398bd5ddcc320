/*
 * Swaps a method of an object for a wrapper, so that a scenario can follow a call that other code
 * makes. The wrapper runs the original with the caller's `this` and arguments, and puts it back
 * afterwards unless the sniffer is sticky. One function then hands the call to a callback, the
 * other settles a promise.
 */
import {completeTest, safeWrap} from './results.ts';

type Method = (this: unknown, ...args: unknown[]) => unknown;

function methodOf(receiver: object, methodName: string): Method {
  const method = Reflect.get(receiver, methodName);
  if (typeof method !== 'function') {
    throw new Error(`Cannot find method to override: ${methodName}`);
  }
  return method;
}

/** Calls `override` after the next call of the method, or after every one, with its arguments and its result. */
export function addSniffer(receiver: object, methodName: string, override: Method, isSticky = false): void {
  const original = methodOf(receiver, methodName);
  const guardedOverride = safeWrap(override.bind(receiver));
  const wrapper: Method = function (...args) {
    let result: unknown;
    try {
      result = original.apply(this, args);
    } finally {
      // Doing this in `finally` restores the method even when the original throws. It also comes
      // before the override runs, so an override that calls the method reaches the original.
      if (!isSticky) {
        Reflect.set(receiver, methodName, original);
      }
    }
    try {
      guardedOverride(...args, result);
    } catch (error) {
      throw new Error(`Exception in overriden method '${methodName}': ${error}`);
    }
    return result;
  };
  Reflect.set(receiver, methodName, wrapper);
}

/** Gives the first argument of the method's next call, or the result of a call without arguments. */
export function addSnifferPromise(receiver: object, methodName: string): Promise<unknown> {
  return new Promise((resolve, reject) => {
    let original: Method;
    try {
      original = methodOf(receiver, methodName);
    } catch (error) {
      reject((error as Error).message);
      return;
    }
    const wrapper: Method = function (...args) {
      let result: unknown;
      try {
        result = original.apply(this, args);
      } catch (error) {
        reject(`Exception in overridden method '${methodName}': ${error}`);
        completeTest();
        throw error;
      } finally {
        Reflect.set(receiver, methodName, original);
      }
      // For a call with (a, b) the promise gives a and drops the result; for a call without
      // arguments it gives what the method returned.
      resolve(args.length ? args[0] : result);
      return result;
    };
    Reflect.set(receiver, methodName, wrapper);
  });
}
