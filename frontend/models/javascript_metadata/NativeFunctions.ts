import functions from 'virtual:native-functions';

/** A parameter's text ends with "?" where it may be left out, and begins with "..." where it takes all that follow. */
export type Signature = string[];

/** A function of the language or the web platform, with its alternative parameter lists. */
export interface NativeFunction {
  name: string;
  signatures: Signature[];
  /**
   * The types whose method it is; for a static method the constructor's name followed by "Constructor". A plain function
   * has none.
   */
  receivers?: string[];
}

/** Their source texts are nowhere to be read, so this is what is known of them. */
export const NativeFunctions: readonly NativeFunction[] = functions;
