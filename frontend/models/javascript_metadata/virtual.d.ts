/**
 * Types the virtual module's default export as a read-only list of functions.
 */
declare module 'virtual:native-functions' {
  import type {NativeFunction} from '#models/javascript_metadata/NativeFunctions.ts';

  const functions: readonly NativeFunction[];
  export default functions;
}
