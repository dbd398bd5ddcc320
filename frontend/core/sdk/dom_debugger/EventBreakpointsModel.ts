import {SDKModel} from '#core/sdk/SDKModel.ts';

/**
 * Exists for targets that support instrumentation breakpoints. The breakpoints themselves are in
 * `EventBreakpointsManager`.
 */
export class EventBreakpointsModel extends SDKModel {
  static readonly modelName = 'EventBreakpointsModel';

  readonly agent = this.target().eventBreakpointsAgent();
}
