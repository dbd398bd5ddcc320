import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

/** The page or frame that a step acts in, as recordings name it. */
export interface TargetFrameContext {
  target: string;
  /** Child indexes from the target's main frame down. */
  frame: number[];
}

export async function evaluateInAllFrames(worldName: string, target: Target, expression: string): Promise<void> {
  const contexts = contextsOf(target);
  for (const {id: frameId} of target.model(ResourceTreeModel)?.frames() ?? []) {
    if (contexts.some(context => context.frameId === frameId)) {
      const {executionContextId} = await target.pageAgent().invoke_createIsolatedWorld({frameId, worldName});
      // Without a context id, as for a removed frame, the code would run in the page's own world.
      if (executionContextId) {
        await target
          .runtimeAgent()
          .invoke_evaluate({expression, includeCommandLineAPI: true, contextId: executionContextId});
      }
    }
  }
}

export function getTargetName(target: Target): string {
  const isMain = target === TargetManager.instance().primaryPageTarget() || target.id() === 'main';
  return isMain ? 'main' : target.inspectedURL();
}

export function getTargetFrameContext(target: Target, frame: ResourceTreeFrame): TargetFrameContext {
  const path: number[] = [];
  let current = frame;
  for (let parent = current.sameTargetParentFrame(); parent; parent = current.sameTargetParentFrame()) {
    path.unshift(parent.childFrames.indexOf(current));
    current = parent;
  }
  return {target: getTargetName(target), frame: path};
}

const contextsOf = (target: Target) => target.model(RuntimeModel)?.executionContexts() ?? [];

/** Ids of execution contexts are only unique within a target: where the target is known, ask for it alone. */
export function findFrameIdByExecutionContext(targets: readonly Target[], contextId: number): string | undefined {
  return targets.flatMap(contextsOf).find(({id, frameId}) => id === contextId && frameId)?.frameId;
}

/** @public */
export function findTargetByExecutionContext(targets: readonly Target[], contextId: number): Target | undefined {
  return targets.find(target => contextsOf(target).some(({id}) => id === contextId));
}

/** The frame from which a binding was called. Null when it has gone meanwhile. */
export function frameOfBindingCall(
  target: Target,
  event: Protocol.Runtime.BindingCalledEvent,
): ResourceTreeFrame | null {
  const frameId = findFrameIdByExecutionContext([target], event.executionContextId);
  if (!frameId) {
    throw new Error(`No execution context found for the binding call + ${JSON.stringify(event)}`);
  }
  const resourceTree = target.model(ResourceTreeModel);
  if (!resourceTree) {
    throw new Error(`ResourceTreeModel instance is missing for the target: ${target.id()}`);
  }
  return resourceTree.frameForId(frameId);
}

export const isFrameTargetInfo = ({type}: Protocol.Target.TargetInfo): boolean => type === 'page' || type === 'iframe';
