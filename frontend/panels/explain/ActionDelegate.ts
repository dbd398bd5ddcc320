/*
 * Handles the Console's explain actions by creating an insight for the current row and setting it
 * on that row. The hover and menu ids lead to the same work and differ in the metric that is
 * counted. The insight is created asynchronously, so the action is reported as handled before it
 * is there.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {VureClient} from '#core/host/VureClient.ts';
import {CurrentConsoleRow} from '#panels/console/forward/CurrentConsoleRow.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {ConsoleInsight} from './components/ConsoleInsight.ts';
import {PromptBuilder} from './PromptBuilder.ts';

const HOVER_ACTION = 'explain.console-message.hover';
const MENU_ACTIONS: readonly string[] = [
  'explain.console-message.context.error',
  'explain.console-message.context.warning',
  'explain.console-message.context.other',
];

/** Explains the Console's current row below that row. */
export class ActionDelegate implements ActionDelegateInterface {
  handleAction(context: Context, actionId: string): boolean {
    const isFromMenu = MENU_ACTIONS.includes(actionId);
    const row = isFromMenu || actionId === HOVER_ACTION ? context.flavor(CurrentConsoleRow) : null;
    // Reached for an unknown action id as well as when no row is current.
    if (!row) {
      return false;
    }
    userMetrics.actionTaken(isFromMenu ? Action.InsightRequestedViaContextMenu : Action.InsightRequestedViaHoverButton);
    void ConsoleInsight.create(new PromptBuilder(row), new VureClient()).then(insight => row.setInsight(insight));
    return true;
  }
}
