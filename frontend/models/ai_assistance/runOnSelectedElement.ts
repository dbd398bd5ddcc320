import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {errorObservation, PAUSED_MESSAGE, type PageFunctionOptions, PageFunctionRunner} from './PageFunctionRunner.ts';
import {AI_WORLD_NAME} from './pageScripts.ts';

/** The world of agents in a frame; made when it is missing. */
export async function aiWorldOf(target: Target, frameId: Protocol.Page.FrameId): Promise<ExecutionContext> {
  const response = await target.pageAgent().invoke_createIsolatedWorld({frameId, worldName: AI_WORLD_NAME});
  const context = target.model(RuntimeModel)?.executionContext(response.executionContextId);
  if (response.getError() || !context) {
    throw new Error('Execution context is not found for executing code');
  }
  return context;
}

export function frameOf(node: DOMNode): Protocol.Page.FrameId {
  const frameId = node.frameId() ?? node.domModel().target().model(ResourceTreeModel)?.mainFrame?.id;
  if (!frameId) {
    throw new Error('Main frame is not found for executing code');
  }
  return frameId;
}

/**
 * Calls the function in the page with the element as its argument, and completes with the result as text. It is always
 * the element that the chat is about: the selection of the Elements panel may have moved on to another site's frame.
 */
export async function runOnSelectedElement(
  functionDeclaration: string,
  node: DOMNode,
  options: PageFunctionOptions,
): Promise<string> {
  const context = await aiWorldOf(node.domModel().target(), frameOf(node));
  if (context.debuggerModel.selectedCallFrame()) {
    return errorObservation(PAUSED_MESSAGE);
  }
  const element = await node.nodeForScripts().resolveToObject(undefined, context.id);
  if (!element) {
    return errorObservation('Cannot find $0');
  }
  try {
    return await PageFunctionRunner.execute(functionDeclaration, [element], context, options);
  } finally {
    element.release();
  }
}
