/*
 * Waits for the first pause in any debugger model, makes that model's target the current one and
 * reveals the paused place.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';

/** Shows where the debugger paused first. */
export class PauseListener {
  constructor() {
    TargetManager.instance().addModelListener(DebuggerModel, 'DebuggerPaused', this.#debuggerPaused, this);
  }

  #debuggerPaused({data: model}: EventTargetEvent<DebuggerModel>): void {
    // Removing the listener first makes this a single reaction. The function and receiver are the
    // same as in the constructor.
    TargetManager.instance().removeModelListener(DebuggerModel, 'DebuggerPaused', this.#debuggerPaused, this);
    Context.instance().setFlavor(Target, model.target());
    void reveal(model.debuggerPausedDetails());
  }
}
