import {ThrottledWidget} from '#ui/legacy/ThrottledWidget.ts';
import type {ToolbarButton} from '#ui/legacy/Toolbar.ts';

/** STOPGAP: without its expressions. */
export class ConsolePinPane extends ThrottledWidget {
  /** The button takes the focus when the last expression goes, the callback when an expression is left. */
  constructor(_liveExpressionButton: ToolbarButton, _focusOut: () => void) {
    super(true, 250);
  }

  addPin(_expression: string, _userGesture?: boolean): void {}
}
