/*
 * Gives access to the stack, exception details and cause of an error in the app. The stack is at
 * hand as the object's description, whereas the other two are requested on first use and then
 * remembered.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {RemoteObject} from './RemoteObject.ts';

/** An error object in the app. */
export class RemoteError {
  readonly #object: RemoteObject;
  /**
   * Holds the promise rather than its result, so calls made while the request is still running
   * share it too.
   */
  #exceptionDetails?: Promise<Protocol.Runtime.ExceptionDetails | undefined>;
  #cause?: Promise<RemoteObject | undefined>;

  private constructor(object: RemoteObject) {
    this.#object = object;
  }

  static objectAsError(object: RemoteObject): RemoteError {
    if (object.subtype !== 'error') {
      throw new Error(`Object of type ${object.subtype} is not an error`);
    }
    return new RemoteError(object);
  }

  get errorStack(): string {
    return this.#object.description ?? '';
  }

  exceptionDetails(): Promise<Protocol.Runtime.ExceptionDetails | undefined> {
    this.#exceptionDetails ??= this.#lookupExceptionDetails();
    return this.#exceptionDetails;
  }

  async #lookupExceptionDetails(): Promise<Protocol.Runtime.ExceptionDetails | undefined> {
    const {objectId} = this.#object;
    // Details are looked up by id, so an object without one has none.
    return objectId ? this.#object.runtimeModel().getExceptionDetails(objectId) : undefined;
  }

  cause(): Promise<RemoteObject | undefined> {
    // Asks for all properties, not just own ones, so an inherited `cause` is found as well.
    this.#cause ??= this.#object
      .getAllProperties(false, false)
      .then(({properties}) => properties?.find(({name}) => name === 'cause')?.value);
    return this.#cause;
  }
}
