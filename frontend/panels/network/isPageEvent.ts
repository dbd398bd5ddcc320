import type {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';

/** Whether the event is one of the whole page. Frames in other processes have models and events of their own. */
export function isPageEvent({source}: {source?: unknown}): boolean {
  const target = (source as ResourceTreeModel).target();
  return target.outermostTarget() === target;
}
