import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {aiWorldOf, evaluate, frameOf} from './aiWorld.ts';
import {errorObservation, PAUSED_MESSAGE, type PageFunctionOptions, PageFunctionRunner} from './PageFunctionRunner.ts';

/**
 * Compiles the text in the page without running it. The engine parses it as the body of one function, so it can't close
 * that function and put something after it, which would run unchecked.
 */
function compileBody(body: string, isAsync: boolean, context: ExecutionContext): Promise<RemoteObject> {
  const model = isAsync ? 'async function () {}' : 'function () {}';
  return evaluate(context, `new (${model}).constructor('$0', ${JSON.stringify(body)})`, false);
}

/**
 * Runs the body of a function in the page, with the chat's element as `$0`, and returns the result as text. The current
 * selection of the Elements panel may be another element, even in another site's frame.
 */
export async function runOnSelectedElement(
  functionBody: string,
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
    const compiled = await compileBody(functionBody, !options.throwOnSideEffect, context);
    try {
      return await PageFunctionRunner.execute(
        'function (run, $0) { return run($0); }',
        [compiled, element],
        context,
        options,
      );
    } finally {
      compiled.release();
    }
  } finally {
    element.release();
  }
}
