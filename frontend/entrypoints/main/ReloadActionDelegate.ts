/*
 * Reloads by way of the shared helper for 'main.debug-reload' and returns false for other ids, so
 * they count as not handled.
 */
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {reload} from '#ui/legacy/components/utils/Reload.ts';

export class ReloadActionDelegate implements ActionDelegate {
  handleAction(_context: Context, actionId: string): boolean {
    if (actionId !== 'main.debug-reload') {
      return false;
    }
    reload();
    return true;
  }
}
