import {EventBreakpointsModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CategorizedBreakpoint} from './CategorizedBreakpoint.ts';

/** Pauses when the runtime does something for a script, such as setting a timer. */
export class InstrumentationBreakpoint extends CategorizedBreakpoint {
  /** The prefix of the event name in such a pause. */
  static readonly instrumentationPrefix = 'instrumentation:';

  protected override updateTargets(): void {
    for (const model of TargetManager.instance().models(EventBreakpointsModel)) {
      this.updateOnModel(model);
    }
  }

  updateOnModel({agent}: EventBreakpointsModel): void {
    const request = {eventName: this.name};
    void (this.enabled()
      ? agent.invoke_setInstrumentationBreakpoint(request)
      : agent.invoke_removeInstrumentationBreakpoint(request));
  }
}
