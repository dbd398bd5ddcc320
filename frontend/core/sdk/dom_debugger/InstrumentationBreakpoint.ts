import {EventBreakpointsModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CategorizedBreakpoint} from './CategorizedBreakpoint.ts';

/** Pauses where the runtime does something for a script, such as setting a timer. */
export class InstrumentationBreakpoint extends CategorizedBreakpoint {
  /** What the event name of such a pause starts with. */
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
