import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {aiWorldOf, frameOf} from './aiWorld.ts';
import {errorObservation, PAUSED_MESSAGE, type PageFunctionOptions, PageFunctionRunner} from './PageFunctionRunner.ts';

/**
 * Calls the function in the page with the chat's element and returns the result as text. The current selection of the
 * Elements panel may be another element, even in another site's frame.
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
