/*
 * Builds the debugger's toolbar and the drawer with its checkbox, and keeps the buttons in line
 * with the debugger. The pause, step and breakpoint buttons act through registered actions, while
 * the two long-press buttons call the `controls` passed in. State flows one way: the owner calls
 * `update` and `setBreakpointsActive`, which change the actions and not the buttons.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  terminateCurrentJavascriptCall: 'Terminate current JavaScript call',
  /** @example {500} PH1 */
  resumeWithAllPausesBlockedForMs: 'Resume with all pauses blocked for {PH1} ms',
  pauseOnCaughtExceptions: 'Pause on caught exceptions',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/DebugToolbar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Serves both the button's title and the actual resume in `DebuggerControls`, so the two agree.
 */
export const LONG_RESUME_DURATION = 500;

const action = (name: string) => ActionRegistry.instance().getAction(`debugger.${name}`);

/**
 * The buttons above the debugger's panes. They share their state with the actions, and so with shortcuts and commands.
 */
export class DebugToolbar {
  readonly element = new Toolbar();
  readonly drawer = document.createElement('div');
  readonly #togglePause = action('toggle-pause');
  readonly #steps = ['step-over', 'step-into', 'step-out', 'step'].map(action);
  readonly #toggleBreakpoints = action('toggle-breakpoints-active');

  constructor(controls: {longResume(): void; terminateExecution(): void}) {
    const terminate = new ToolbarButton(i18nString(UIStrings.terminateCurrentJavascriptCall), 'stop');
    terminate.addEventListener('Click', () => controls.terminateExecution());
    const longResumeTitle = i18nString(UIStrings.resumeWithAllPausesBlockedForMs, {PH1: LONG_RESUME_DURATION});
    const longResume = new ToolbarButton(longResumeTitle, 'play');
    longResume.addEventListener('Click', () => controls.longResume());
    const pause = Toolbar.createLongPressActionButton(this.#togglePause, [terminate, longResume], []);
    // A click must not flip the button by itself; `update` sets it once the state has really
    // changed.
    pause.toggleOnClick(false);

    const {element} = this;
    element.classList.add('scripts-debug-toolbar');
    const keydown = 'ArrowUp|ArrowLeft|ArrowDown|ArrowRight|Enter|Space';
    element.setAttribute('jslog', `${VisualLogging.toolbar('debug').track({keydown})}`);
    element.appendToolbarItem(pause);
    for (const step of this.#steps) {
      element.appendToolbarItem(Toolbar.createActionButton(step));
    }
    element.appendSeparator();
    element.appendToolbarItem(Toolbar.createActionButton(this.#toggleBreakpoints));

    this.drawer.classList.add('scripts-debug-toolbar-drawer', 'flex-none');
    this.drawer.append(
      createSettingCheckbox(i18nString(UIStrings.pauseOnCaughtExceptions), moduleSetting('pause-on-caught-exception')),
    );
  }

  update(model: DebuggerModel | null, isPaused: boolean): void {
    if (model) {
      this.#togglePause.setToggled(isPaused);
    }
    // While the program runs, the button is enabled for pausing. Once a pause is requested but not
    // reached, `isPausing()` disables it; when paused, it is enabled again for resuming. Without a
    // model it is disabled.
    this.#togglePause.setEnabled(model !== null && (isPaused || !model.isPausing()));
    for (const step of this.#steps) {
      step.setEnabled(isPaused);
    }
  }

  setBreakpointsActive(active: boolean): void {
    // Inverted, because the pressed button stands for breakpoints that are switched off.
    this.#toggleBreakpoints.setToggled(!active);
  }
}
