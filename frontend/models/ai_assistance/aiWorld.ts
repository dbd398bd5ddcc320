/*
 * Finds the frame of a node, gets an isolated execution context for a frame and evaluates
 * expressions in a context. Each step throws an `Error` when it can't deliver, instead of
 * returning nothing.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {AI_WORLD_NAME} from './pageScripts.ts';

/** The execution context for agents' code in a frame. Creates it if needed. */
export async function aiWorldOf(target: Target, frameId: Protocol.Page.FrameId): Promise<ExecutionContext> {
  const response = await target.pageAgent().invoke_createIsolatedWorld({frameId, worldName: AI_WORLD_NAME});
  const context = target.model(RuntimeModel)?.executionContext(response.executionContextId);
  // A failed request and a context that the model doesn't know end in the same error.
  if (response.getError() || !context) {
    throw new Error('Execution context is not found for executing code');
  }
  return context;
}

export function frameOf(node: DOMNode): Protocol.Page.FrameId {
  // A node without a frame id of its own falls back to the main frame of its target.
  const frameId = node.frameId() ?? node.domModel().target().model(ResourceTreeModel)?.mainFrame?.id;
  if (!frameId) {
    throw new Error('Main frame is not found for executing code');
  }
  return frameId;
}

/** Awaits promises, and rejects with what the expression throws. */
export async function evaluate(
  context: ExecutionContext,
  expression: string,
  returnByValue = true,
): Promise<RemoteObject> {
  const options = {
    expression,
    replMode: true,
    includeCommandLineAPI: false,
    returnByValue,
    silent: false,
    generatePreview: false,
    allowUnsafeEvalBlockedByCSP: true,
    throwOnSideEffect: false,
  };
  const result = await context.evaluateGlobal(options, false, true);
  // An `error` means that the evaluation itself failed, `exceptionDetails` that the expression
  // threw. Both become rejections, so a returned object is the expression's value.
  if ('error' in result) {
    throw new Error(result.error);
  }
  if (result.exceptionDetails) {
    throw new Error(result.exceptionDetails.exception?.description ?? 'JS exception');
  }
  return result.object;
}
