/*
 * Handles assistant actions by bringing up the assistant panel and passing the action on to it.
 */
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {AiAssistancePanel} from './AiAssistancePanel.ts';
import {ASSISTANCE_ACTIONS} from './assistanceActions.ts';

/** Opens the assistant for the "Ask AI" actions of the panels. */
export class ActionDelegate implements ActionDelegateInterface {
  handleAction(_context: Context, actionId: string): boolean {
    // Checks own keys only, so an inherited name such as toString is not taken for an action.
    if (!Object.hasOwn(ASSISTANCE_ACTIONS, actionId)) {
      return false;
    }
    // Returns true before the panel is open, as handleAction has to answer synchronously.
    void this.#open(actionId);
    return true;
  }

  async #open(actionId: string): Promise<void> {
    // The view is shown first, so the action arrives at a panel that is already on screen.
    await ViewManager.instance().showView(AiAssistancePanel.panelName);
    (await AiAssistancePanel.instance()).handleAction(actionId);
  }
}
