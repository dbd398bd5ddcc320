/*
 * Brings the inspected page to the front without waiting for the reply, and returns false if there
 * is no page target.
 */
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';

export class FocusDebuggeeActionDelegate implements ActionDelegate {
  handleAction(): boolean {
    const target = TargetManager.instance().primaryPageTarget();
    if (!target) {
      return false;
    }
    void target.pageAgent().invoke_bringToFront();
    return true;
  }
}
