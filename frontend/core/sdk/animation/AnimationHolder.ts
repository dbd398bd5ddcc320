import {Mutex} from '#core/common/async/Mutex.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** An object in the page. It doesn't keep the elements in memory, and keeps their animations only as long as they exist. */
interface HeldObjects {
  elements: Array<WeakRef<Element>>;
  animations: WeakMap<Element, Animation[]>;
}

interface Batch {
  nodes: RemoteObject[];
  held: Promise<RemoteObject | null>;
  users: number;
}

/** A node's animations that ran when they were held. */
export interface HeldAnimations {
  /**
   * Whether the animations with this name still have their target; with `null`, those that scripts have made. The answer is
   * null if none of them is held.
   */
  haveTargets(name: string | null): Promise<boolean | null>;
  release(): void;
}

/** Runs in the page. */
function holdAnimations(this: unknown, ...nodes: Array<Element | {element: Element}>): HeldObjects {
  const elements = nodes.map(node => ('getRootNode' in node ? node : node.element));
  const animations = new WeakMap(elements.map(element => [element, [] as Animation[]]));
  for (const root of new Set(elements.map(element => element.getRootNode() as Element))) {
    for (const animation of root.getAnimations?.({subtree: true}) ?? []) {
      animations.get((animation.effect as KeyframeEffect).target as Element)?.push(animation);
    }
  }
  return {elements: elements.map(element => new WeakRef(element)), animations};
}

/** Runs in the page. */
function haveTargets(this: HeldObjects, index: number, name: string | null): boolean | null {
  const animations = this.animations.get(this.elements[index].deref() as Element) as Array<
    Animation & Partial<CSSTransition & CSSAnimation>
  >;
  const named = animations?.filter(each => (each.transitionProperty ?? each.animationName ?? null) === name);
  return named?.length ? named.every(({effect}) => (effect as KeyframeEffect | null)?.target) : null;
}

/**
 * Keeps animations in the page for as long as it keeps their nodes, so that they can be played again after their end. The
 * browser goes through all animations of a document to find those of a node, so this asks for many nodes at once.
 */
export class AnimationHolder {
  readonly #target: Target;
  readonly #asking = new Mutex();
  /** The next batch of each context. It starts once the page has answered the one before. */
  readonly #waiting = new Map<string, Batch>();

  constructor(target: Target) {
    this.#target = target;
  }

  async hold(id: Protocol.DOM.BackendNodeId): Promise<HeldAnimations | null> {
    const {object} = await this.#target.domAgent().invoke_resolveNode({backendNodeId: id});
    const node = object && this.#target.model(RuntimeModel)?.createRemoteObject(object);
    if (!node?.objectId) {
      return null;
    }
    // Only objects of the same context can be passed together. Their ids are equal up to the last dot.
    const context = node.objectId.slice(0, node.objectId.lastIndexOf('.'));
    const batch = getWithDefault(this.#waiting, context, () => this.#startBatch(context));
    const index = batch.nodes.push(node) - 1;
    batch.users++;
    const held = await batch.held;
    return (
      held && {
        haveTargets: name => held.callFunctionJSON(haveTargets, [{value: index}, {value: name}]),
        release() {
          if (--batch.users === 0) {
            held.release();
          }
        },
      }
    );
  }

  #startBatch(context: string): Batch {
    const nodes: RemoteObject[] = [];
    const held = this.#asking.run(async () => {
      this.#waiting.delete(context);
      const {object} = await nodes[0].callFunction(holdAnimations, nodes.map(RemoteObject.toCallArgument));
      for (const node of nodes.splice(0)) {
        node.release();
      }
      return object;
    });
    return {nodes, held, users: 0};
  }
}
