import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {aiWorldOf, frameOf} from './aiWorld.ts';
import {errorObservation, PAUSED_MESSAGE, type PageFunctionOptions, PageFunctionRunner} from './PageFunctionRunner.ts';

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
