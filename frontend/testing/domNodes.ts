import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** The mirrored node of a real page that an expression evaluates to; an element's id is such an expression. */
export async function nodeOf(target: Target, expression: string): Promise<DOMNode> {
  const {result} = await target.runtimeAgent().invoke_evaluate({expression});
  const object = target.model(RuntimeModel)!.createRemoteObject(result);
  const node = await target.model(DOMModel)!.pushObjectAsNodeToFrontend(object);
  if (!node) {
    throw new Error(`${expression} is no node: ${result.description}`);
  }
  return node;
}
