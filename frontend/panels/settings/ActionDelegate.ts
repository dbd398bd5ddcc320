/*
 * Maps three action ids to opening the settings screen, opening the documentation in a new tab,
 * and opening the screen at the 'keybinds' tab. The result says whether the id was handled;
 * showing the screen is not awaited, so true does not mean it is visible yet.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import type {ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {SettingsScreen} from './SettingsScreen.ts';

/** The ways into the settings screen, and to the documentation. */
export class ActionDelegate implements Delegate {
  handleAction(_context: Context, actionId: string): boolean {
    switch (actionId) {
      case 'settings.show':
        void SettingsScreen.showSettingsScreen({focusTabHeader: true});
        return true;
      case 'settings.documentation':
        openInNewTab(documentationAddress());
        return true;
      case 'settings.shortcuts':
        void SettingsScreen.showSettingsScreen({name: 'keybinds', focusTabHeader: true});
        return true;
      default:
        return false;
    }
  }
}
