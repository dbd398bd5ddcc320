/*
 * Indexes the list of native functions once, so that signatures can be found by name or by class
 * and name. Entries without receivers go into one map and the rest into a map per receiver;
 * lookups return `null` if nothing matches.
 */
import {NativeFunctions, type Signature} from './NativeFunctions.ts';

let instance: JavaScriptMetadataImpl | null = null;

/** The parameters of the runtime's built-in functions. Functions, methods and constructors are looked up separately. */
export class JavaScriptMetadataImpl {
  readonly uniqueFunctions = new Map<string, Signature[]>();
  readonly receiverMethods = new Map<string, Map<string, Signature[]>>();

  private constructor() {
    for (const {name, signatures, receivers} of NativeFunctions) {
      if (!receivers) {
        this.uniqueFunctions.set(name, signatures);
        continue;
      }
      for (const receiver of receivers) {
        // Creates the receiver's map on first use. A later entry with the same name and receiver
        // would replace the earlier one.
        const methods = this.receiverMethods.get(receiver) ?? new Map<string, Signature[]>();
        methods.set(name, signatures);
        this.receiverMethods.set(receiver, methods);
      }
    }
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): JavaScriptMetadataImpl {
    if (!instance || forceNew) {
      // `forceNew` also replaces the shared instance for later callers.
      instance = new JavaScriptMetadataImpl();
    }
    return instance;
  }

  signaturesForNativeFunction(name: string): Signature[] | null {
    return this.uniqueFunctions.get(name) ?? null;
  }

  signaturesForInstanceMethod(name: string, receiverClassName: string): Signature[] | null {
    return this.receiverMethods.get(receiverClassName)?.get(name) ?? null;
  }

  signaturesForStaticMethod(name: string, receiverConstructorName: string): Signature[] | null {
    // Static methods are listed under a receiver with the suffix `Constructor`, so `isArray` of
    // `Array` is found under `ArrayConstructor`.
    return this.signaturesForInstanceMethod(name, `${receiverConstructorName}Constructor`);
  }
}
