import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

/**
 * Calls `bind` with the page that is shown, now and whenever another target takes its place (null when there is none).
 * The listeners that `bind` returns are removed before its next call.
 */
export function followPrimaryPage(bind: (target: Target | null) => Array<EventDescriptor | undefined>): void {
  const manager = TargetManager.instance();
  let current: Target | null | undefined;
  let listeners: EventDescriptor[] = [];
  const check = (): void => {
    const target = manager.primaryPageTarget();
    if (target !== current) {
      current = target;
      removeEventListeners(listeners);
      listeners = bind(target).filter(listener => listener !== undefined);
    }
  };
  check();
  manager.observeTargets({targetAdded: check, targetRemoved: check});
  manager.addModelListener(ResourceTreeModel, 'PrimaryPageChanged', check);
}
