/*
 * Calls a function in the page and turns its outcome into text for an agent. Ordinary failures,
 * such as a paused page or an exception thrown by the function, come back as text that starts with
 * "Error:". A possible side effect is thrown as `SideEffectRefusal` instead, so callers can tell
 * it apart. The result is first fetched as a remote handle, then converted according to its type,
 * and released at the end.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {type EvaluationResult, RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {stringifyInPage} from './pageScripts.ts';

export const PAUSED_MESSAGE = 'Cannot evaluate JavaScript because the execution is paused on a breakpoint.';

/** The page refused or stopped code because of possible side effects. */
export class SideEffectRefusal extends Error {}

export interface PageFunctionOptions {
  /**
   * Stops code at the first possible side effect. Promises are then not awaited, because the page can't check code
   * that runs later.
   */
  throwOnSideEffect: boolean;
}

export function errorObservation(message: string): string {
  return `Error: ${message}`;
}

/**
 * A thrown value may come without a description, and then the general text stands in for it.
 */
function exceptionText({exception}: Protocol.Runtime.ExceptionDetails): string {
  return exception?.description || 'JS exception';
}

/** Calls functions in a page and returns their results as text. */
export class PageFunctionRunner {
  static async execute(
    functionDeclaration: string,
    args: RemoteObject[],
    executionContext: ExecutionContext,
    {throwOnSideEffect}: PageFunctionOptions,
  ): Promise<string> {
    // Checked before anything is sent, since a promise wouldn't settle while the page is paused.
    if (executionContext.debuggerModel.selectedCallFrame()) {
      return errorObservation(PAUSED_MESSAGE);
    }
    // The result stays in the page as a handle, so its type can be examined before it is
    // converted. Arguments are passed by object id only, so each must be an object that has one.
    const result = await executionContext.callFunctionOn({
      functionDeclaration,
      returnByValue: false,
      throwOnSideEffect,
      userGesture: true,
      awaitPromise: !throwOnSideEffect,
      arguments: args.map(({objectId}) => ({objectId})),
    });
    try {
      if ('error' in result) {
        return errorObservation(result.error);
      }
      if (result.exceptionDetails) {
        // This has to come first. Otherwise a refusal would be returned as an ordinary error text.
        refuseSideEffect(result, result.exceptionDetails);
        return errorObservation(exceptionText(result.exceptionDetails));
      }
      // With side effects forbidden the promise was not awaited, so there is no final value to
      // show.
      if (throwOnSideEffect && result.object.subtype === 'promise') {
        throw new SideEffectRefusal('The result has to be awaited');
      }
      // The `await` matters: without it, `finally` would release the handle while the object is
      // still being converted.
      return await stringify(result.object, executionContext, throwOnSideEffect);
    } finally {
      executionContext.runtimeModel.releaseEvaluationResult(result);
    }
  }
}

function refuseSideEffect(result: EvaluationResult, details: Protocol.Runtime.ExceptionDetails): void {
  if (RuntimeModel.isSideEffectFailure(result)) {
    throw new SideEffectRefusal(details.exception?.description);
  }
}

async function stringify(
  object: RemoteObject,
  {runtimeModel}: ExecutionContext,
  throwOnSideEffect: boolean,
): Promise<string> {
  const {type, value, description} = object;
  switch (type) {
    case 'string':
      return `'${value}'`;
    case 'bigint':
      return `${value}n`;
    case 'boolean':
    case 'number':
      return `${value}`;
    case 'undefined':
      return 'undefined';
    case 'symbol':
    case 'function':
      return `${description}`;
    case 'object':
      break;
    default:
      throw new Error(`Unknown type to stringify ${type}`);
  }
  // `null` also has the type 'object', but no object id, and becomes the text "null".
  if (!object.objectId) {
    return `${value}`;
  }
  // The object's getters and `toJSON` may have side effects too.
  const response = await runtimeModel.agent.invoke_callFunctionOn({
    objectId: object.objectId,
    functionDeclaration: stringifyInPage.toString(),
    returnByValue: true,
    throwOnSideEffect,
  });
  if (response.exceptionDetails) {
    // Puts the raw protocol response into the shape that the side effect check expects.
    const result = {
      object: runtimeModel.createRemoteObject(response.result),
      exceptionDetails: response.exceptionDetails,
    };
    refuseSideEffect(result, response.exceptionDetails);
    // Unlike an exception from the called function, a failed conversion rejects the whole call.
    throw new Error(exceptionText(response.exceptionDetails));
  }
  if (response.result?.type !== 'string') {
    throw new Error(`Could not stringify the object${description ?? ''}`);
  }
  return String(response.result.value);
}
