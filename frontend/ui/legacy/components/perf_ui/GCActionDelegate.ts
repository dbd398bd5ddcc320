/*
 * Asks the heap profiler of each current target for a collection without awaiting the replies, and
 * reports the action as handled regardless.
 */
import {HeapProfilerModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';

/** Collects garbage in every target. */
export class GCActionDelegate implements ActionDelegate {
  handleAction(): boolean {
    for (const model of TargetManager.instance().models(HeapProfilerModel)) {
      void model.collectGarbage();
    }
    return true;
  }
}
