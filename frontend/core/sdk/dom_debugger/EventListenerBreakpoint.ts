import {DOMDebuggerModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CategorizedBreakpoint, type Category} from './CategorizedBreakpoint.ts';

/** Pauses before the listeners of a DOM event run. */
export class EventListenerBreakpoint extends CategorizedBreakpoint {
  /** The prefix of the event name in such a pause. */
  static readonly listener = 'listener:';

  /** "*" stands for any target. */
  readonly eventTargetNames: string[];

  constructor(name: string, eventTargetNames: string[], category: Category) {
    super(category, name);
    this.eventTargetNames = eventTargetNames;
  }

  protected override updateTargets(): void {
    for (const model of TargetManager.instance().models(DOMDebuggerModel)) {
      this.updateOnModel(model);
    }
  }

  updateOnModel({agent}: DOMDebuggerModel): void {
    for (const targetName of this.eventTargetNames) {
      const request = {eventName: this.name, targetName};
      void (this.enabled()
        ? agent.invoke_setEventListenerBreakpoint(request)
        : agent.invoke_removeEventListenerBreakpoint(request));
    }
  }
}
