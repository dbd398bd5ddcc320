/*
 * Carries out the Console's actions by their id: toggling it, clearing its messages and clearing
 * its history. The result tells the caller whether the id was known.
 */
import {Console} from '#core/common/events/Console.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ConsoleView} from './ConsoleView.ts';

export class ActionDelegate implements Delegate {
  async handleAction(_context: Context, actionId: string): Promise<boolean> {
    switch (actionId) {
      case 'console.toggle':
        await toggleConsole();
        return true;
      case 'console.clear':
        ConsoleView.clearConsole();
        return true;
      case 'console.clear.history':
        ConsoleView.instance().clearHistory();
        return true;
      default:
        return false;
    }
  }
}

/**
 * Closes the drawer only if the Console also has the focus. With the focus elsewhere, a first
 * toggle moves it to the prompt and a second one closes the drawer.
 */
async function toggleConsole(): Promise<void> {
  const view = ConsoleView.instance();
  if (view.hasFocus() && InspectorView.instance().drawerVisible()) {
    InspectorView.instance().closeDrawer();
    return;
  }
  InspectorFrontendHostInstance.bringToFront();
  // Awaited so that the prompt is focused after the Console has been revealed, not before.
  await Console.instance().showPromise();
  view.focusPrompt();
}
