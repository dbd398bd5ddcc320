import type * as Protocol from '#core/protocol_client/protocol.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/**
 * Keeps a node's running animations for as long as the page keeps the node, so that they can be played again after their
 * end. Release the result to let go of them earlier.
 */
export async function holdAnimations(target: Target, id: Protocol.DOM.BackendNodeId): Promise<RemoteObject | null> {
  const {object} = await target.domAgent().invoke_resolveNode({backendNodeId: id});
  const node = object && target.model(RuntimeModel)?.createRemoteObject(object);
  const held = await node?.callFunction(function (this: Element) {
    const element = new WeakRef(this);
    const animations = new WeakMap([[this, this.getAnimations()]]);
    return () => animations.get(element.deref() as Element);
  });
  node?.release();
  return held?.object ?? null;
}

/** False once the page has taken the target from one of them, or dropped the node. */
export async function haveTargets(held: RemoteObject | null): Promise<boolean> {
  const answer = await held?.callFunctionJSON(function (this: () => Animation[] | undefined) {
    const animations = this();
    return animations?.length && animations.every(({effect}) => (effect as KeyframeEffect | null)?.target);
  });
  return Boolean(answer);
}
