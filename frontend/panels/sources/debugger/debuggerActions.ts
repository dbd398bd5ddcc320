/*
 * Carries out debugger commands for the action system, which passes an action id and the current
 * context to handleAction and gets back whether the command was handled. Pausing has a delegate of
 * its own, because it may have to bring the editor into view first. The other commands are sent on
 * to the debugger controls, the sidebar panes or the console, and two of them start from the text
 * selected in the editor.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {evaluateScriptSnippet} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {JavaScriptREPL} from '#ui/legacy/components/object_ui/JavaScriptREPL.ts';
import {UISourceCodeFrame} from '../editor/UISourceCodeFrame.ts';
import {SourcesPanel} from '../SourcesPanel.ts';
import {CallStackSidebarPane} from './panes/CallStackSidebarPane.ts';
import {WatchExpressionsSidebarPane} from './panes/WatchExpressionsSidebarPane.ts';

/** Pauses with the editor in view, or resumes. */
export class RevealingActionDelegate implements ActionDelegateInterface {
  handleAction(): boolean {
    const panel = SourcesPanel.instance();
    // The view is brought up only when the program is running. If that fails, nothing is toggled.
    // Resuming skips this step.
    if (!panel.debuggerControls.paused() && !panel.ensureSourcesViewVisible()) {
      return false;
    }
    panel.debuggerControls.togglePause();
    return true;
  }
}

export class ActionDelegate implements ActionDelegateInterface {
  handleAction(context: Context, actionId: string): boolean {
    const panel = SourcesPanel.instance();
    switch (actionId) {
      case 'debugger.step-over':
        panel.debuggerControls.stepOver();
        return true;
      case 'debugger.step-into':
        // The ids do not line up with the method names: "step-into" runs stepIntoAsync, while
        // "step" below runs stepInto.
        panel.debuggerControls.stepIntoAsync();
        return true;
      case 'debugger.step':
        panel.debuggerControls.stepInto();
        return true;
      case 'debugger.step-out':
        panel.debuggerControls.stepOut();
        return true;
      case 'debugger.previous-call-frame':
        CallStackSidebarPane.instance().selectPreviousCallFrameOnStack();
        return true;
      case 'debugger.next-call-frame':
        CallStackSidebarPane.instance().selectNextCallFrameOnStack();
        return true;
      case 'debugger.run-snippet': {
        const file = panel.sourcesView().currentUISourceCode();
        if (file) {
          void evaluateScriptSnippet(file);
        }
        // Counts as handled even when no file is open and nothing has run.
        return true;
      }
      case 'debugger.toggle-breakpoints-active': {
        const active = moduleSetting<boolean>('breakpoints-active');
        active.set(!active.get());
        return true;
      }
      case 'debugger.evaluate-selection':
        evaluateInConsole(selectedText(context), context.flavor(ExecutionContext));
        return true;
      case 'sources.add-to-watch': {
        const text = selectedText(context);
        // An empty selection is an empty string and not null, so it is passed on as well. Only a
        // missing editor makes the action unhandled.
        if (text !== null) {
          void WatchExpressionsSidebarPane.instance().focusAndAddExpressionToWatch(text);
        }
        return text !== null;
      }
    }
    return false;
  }
}

/** Null while no editor has the focus. */
function selectedText(context: Context): string | null {
  const state = context.flavor(UISourceCodeFrame)?.textEditor.state;
  // With several selections, only the main one is used.
  return state?.sliceDoc(state.selection.main.from, state.selection.main.to) ?? null;
}

function evaluateInConsole(text: string | null, executionContext: ExecutionContext | null): void {
  const consoleModel = executionContext?.target().model(ConsoleModel);
  // Stops for an empty string as well as for null, so evaluating without a selection does nothing.
  if (text && executionContext && consoleModel) {
    const message = consoleModel.addCommandMessage(executionContext, text);
    // The console message holds the text as selected, while the evaluation gets what
    // wrapObjectLiteral makes of it.
    void consoleModel.evaluateCommandInConsole(executionContext, message, JavaScriptREPL.wrapObjectLiteral(text), true);
  }
}
