import type * as Protocol from '#core/protocol_client/protocol.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/**
 * In the page. Keeps animations for as long as the page keeps their element, so that they can be played again after their
 * end. It must not refer to the element itself.
 */
interface HeldAnimations {
  element: WeakRef<Element>;
  animations: WeakMap<Element, Animation[]>;
}

/** Runs in the page, on an animation that has a target. */
export function holdAnimation(this: Animation): HeldAnimations {
  const element = (this.effect as KeyframeEffect).target as Element;
  return {element: new WeakRef(element), animations: new WeakMap([[element, [this]]])};
}

/** For animations that may have lost their target: holds all running ones of a node. */
export async function holdAnimationsOf(target: Target, id: Protocol.DOM.BackendNodeId): Promise<RemoteObject | null> {
  const {object} = await target.domAgent().invoke_resolveNode({backendNodeId: id});
  const node = object && target.model(RuntimeModel)?.createRemoteObject(object);
  const held = await node?.callFunction(function (this: Element | {element: Element}): HeldAnimations {
    const isElement = this instanceof Element;
    const element = isElement ? this : this.element;
    const animations = isElement
      ? element.getAnimations()
      : // A pseudo-element can't be asked.
        element.getAnimations({subtree: true}).filter(({effect}) => (effect as KeyframeEffect).target === element);
    return {element: new WeakRef(element), animations: new WeakMap([[element, animations]])};
  });
  node?.release();
  return held?.object ?? null;
}

/** False once the page has taken the target from one of them, or dropped the node. */
export async function haveTargets(held: RemoteObject | null): Promise<boolean> {
  const answer = await held?.callFunctionJSON(function (this: HeldAnimations) {
    const animations = this.animations.get(this.element.deref() as Element);
    return animations?.length && animations.every(({effect}) => (effect as KeyframeEffect | null)?.target);
  });
  return Boolean(answer);
}
