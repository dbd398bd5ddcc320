import {moduleSetting} from '#core/common/settings/Settings.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {OverlayModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** A step pauses again within this time. After it, the program counts as resumed. */
const SETTLE_TIME = 500;

/** Represents the paused page's own banner in the visual log, since its buttons send no events to the workbench. */
export class PausedOverlayLog {
  #loggables: {dialog: object; resume: object; stepOver: object} | null = null;

  paused(target: Target): void {
    // Objects that are still registered mean that the same banner session goes on, as after a
    // step.
    if (this.#loggables || !target.model(OverlayModel) || moduleSetting('disable-paused-state-overlay').get()) {
      return;
    }
    const [dialog, resume, stepOver] = [{}, {}, {}];
    this.#loggables = {dialog, resume, stepOver};
    VisualLogging.registerLoggable(dialog, `${VisualLogging.dialog('debugger-paused')}`, null);
    VisualLogging.registerLoggable(resume, `${VisualLogging.action('debugger.toggle-pause')}`, dialog);
    VisualLogging.registerLoggable(stepOver, `${VisualLogging.action('debugger.step-over')}`, dialog);
  }

  resumed(): void {
    if (this.#loggables) {
      // The focus is read now, because it may have moved by the time the timer fires. Without
      // focus here, the user is taken to have clicked in the page.
      const actedInPage = !document.hasFocus();
      window.setTimeout(() => this.#log(actedInPage), SETTLE_TIME);
    }
  }

  #log(actedInPage: boolean): void {
    if (!this.#loggables) {
      return;
    }
    const {dialog, resume, stepOver} = this.#loggables;
    const details = Context.instance().flavor(DebuggerPausedDetails);
    if (actedInPage) {
      VisualLogging.logClick(details?.reason === 'step' ? stepOver : resume, new MouseEvent('click'));
    }
    // An empty rectangle logs the banner as gone. If the program has paused again, it stays
    // registered.
    if (!details) {
      VisualLogging.logResize(dialog, new DOMRect());
      this.#loggables = null;
    }
  }
}
