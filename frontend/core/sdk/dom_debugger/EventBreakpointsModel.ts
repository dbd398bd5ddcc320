import {SDKModel} from '#core/sdk/SDKModel.ts';

/** Marks the targets that take instrumentation breakpoints; `EventBreakpointsManager` holds them. */
export class EventBreakpointsModel extends SDKModel {
  static readonly modelName = 'EventBreakpointsModel';

  readonly agent = this.target().eventBreakpointsAgent();
}
