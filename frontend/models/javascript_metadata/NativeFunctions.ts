import functions from 'virtual:native-functions';

/** The names of the parameters. An optional one ends in "?", and a rest parameter starts with "...". */
export type Signature = string[];

/** A function of the language or the web platform, with all its parameter lists. */
export interface NativeFunction {
  name: string;
  signatures: Signature[];
  /**
   * The types that have this method. For static methods, the constructor's name followed by "Constructor". Undefined
   * for plain functions.
   */
  receivers?: string[];
}

/** Needed because the source text of these functions isn't available. */
export const NativeFunctions: readonly NativeFunction[] = functions;
