import type {FunctionDetails} from '#core/sdk/debugger/DebuggerModel.ts';
import type {RemoteObject} from './RemoteObject.ts';

/** A function in the app. For a bound function, this is the original one. */
export class RemoteFunction {
  readonly #object: RemoteObject;

  private constructor(object: RemoteObject) {
    this.#object = object;
  }

  static objectAsFunction(object: RemoteObject): RemoteFunction {
    if (object.type !== 'function') {
      throw new Error('Object is empty or not a function');
    }
    return new RemoteFunction(object);
  }

  async targetFunction(): Promise<RemoteObject> {
    const {internalProperties} = await this.#object.getOwnProperties(false);
    return internalProperties?.find(({name}) => name === '[[TargetFunction]]')?.value ?? this.#object;
  }

  /** Where the function is defined, and its name. */
  async targetFunctionDetails(): Promise<FunctionDetails | null> {
    const target = await this.targetFunction();
    const details = await target.debuggerModel().functionDetailsPromise(target);
    if (target !== this.#object) {
      target.release();
    }
    return details;
  }
}
