import type {ActionDelegate} from '#ui/legacy/ActionRegistration.ts';
import type {Context} from '#ui/legacy/Context.ts';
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
