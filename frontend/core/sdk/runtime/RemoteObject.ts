/*
 * Defines what the frontend can ask of a value in the inspected runtime, and implements it for
 * values of the frontend itself. Static helpers convert values to call arguments, read lengths out
 * of descriptions and merge properties of a prototype chain. `LocalJSONObject` answers everything
 * from memory. Its description is recursive: each child is wrapped as a remote object and asked
 * for its own description, while a counter shared by the whole module limits the depth. Children
 * and descriptions are made once per object and then reused.
 */
import {isExactNumber} from '#core/platform/ExactNumber.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import {isNullOrUndefined, RemoteObjectProperty} from './RemoteObjectProperty.ts';

/** Both lists are null if the properties couldn't be loaded. */
export interface GetPropertiesResult {
  properties: RemoteObjectProperty[] | null;
  internalProperties: RemoteObjectProperty[] | null;
}

/**
 * `wasThrown` has to be checked before `object` is used, since a failed call can also come with an
 * object.
 */
export interface CallFunctionResult {
  object: RemoteObject | null;
  wasThrown: boolean;
}

/**
 * Runs in the app with the object as `this`. Only the function's own text is sent, so it can't use anything outside.
 */
export type FunctionForObject<Result = unknown> = (this: never, ...args: never[]) => Result;

type Described = Pick<Protocol.Runtime.ObjectPreview, 'description'> & {subtype?: string};

/**
 * Ordinary arrays are described like "Array(3)", typed arrays can also be described like
 * "Uint8Array[3]".
 */
const LENGTH_IN_PARENTHESES = /\((\d+)\)/;
const LENGTH_IN_BRACKETS = /\[(\d+)\]/;

/** A value in the inspected runtime. Its properties are loaded when they are needed. */
export abstract class RemoteObject {
  abstract get type(): string;
  abstract get subtype(): string | undefined;
  /** The value itself if it is primitive. */
  abstract get value(): unknown;
  abstract get description(): string | undefined;
  /** Undefined for values that don't exist in the runtime. */
  abstract get objectId(): string | undefined;
  abstract get hasChildren(): boolean;
  abstract arrayLength(): number;
  abstract getOwnProperties(generatePreview: boolean, nonIndexedPropertiesOnly?: boolean): Promise<GetPropertiesResult>;
  /** Includes inherited properties. */
  abstract getAllProperties(
    accessorPropertiesOnly: boolean,
    generatePreview: boolean,
    nonIndexedPropertiesOnly?: boolean,
  ): Promise<GetPropertiesResult>;

  static fromLocalObject(value: unknown): RemoteObject {
    return new LocalJSONObject(value);
  }

  /**
   * Remote objects and protocol descriptions carry their type in a field, so that is returned for
   * them; for primitives it is the result of `typeof`. Null is caught first because its `typeof`
   * is "object" and it has no fields.
   */
  static type(object: unknown): string {
    if (object === null) {
      return 'null';
    }
    const type = typeof object;
    return type === 'object' || type === 'function' ? (object as {type: string}).type : type;
  }

  static isNullOrUndefined(object?: RemoteObject | null): boolean {
    return isNullOrUndefined(object);
  }

  /** Returns "Array" for "Array(3)". */
  static arrayNameFromDescription(description: string): string {
    return description.replace(LENGTH_IN_PARENTHESES, '').replace(LENGTH_IN_BRACKETS, '');
  }

  /**
   * The length is taken from the text, without a request: "Array(12)" gives 12 and "Uint8Array[3]"
   * gives 3. The subtype is checked first, since "Map(2)" would match as well. A list without a
   * number in its description has length 0.
   */
  static arrayLength({subtype, description = ''}: Described): number {
    if (subtype !== 'array' && subtype !== 'typedarray') {
      return 0;
    }
    const match = description.match(LENGTH_IN_PARENTHESES) ?? description.match(LENGTH_IN_BRACKETS);
    return match ? Number(match[1]) : 0;
  }

  /**
   * Reads 8 from "ArrayBuffer(8)"; other subtypes and descriptions without a number give 0.
   */
  static arrayBufferByteLength({subtype, description = ''}: Described): number {
    const match = subtype === 'arraybuffer' ? description.match(LENGTH_IN_PARENTHESES) : null;
    return match ? Number(match[1]) : 0;
  }

  /** The text for a number or bigint that JSON can't represent; null for all others. */
  static unserializableDescription(value: unknown): string | null {
    if (typeof value === 'bigint') {
      return `${value}n`;
    }
    // `Object.is()` is needed because `-0 === 0` is true, and `String(-0)` would give "0".
    if (typeof value === 'number' && (!Number.isFinite(value) || Object.is(value, -0))) {
      return Object.is(value, -0) ? '-0' : String(value);
    }
    return null;
  }

  /** Accepts a local value, a remote object or its protocol description. */
  static toCallArgument(value: unknown): Protocol.Runtime.CallArgument {
    if (value === undefined) {
      // An argument without any field stands for undefined, which JSON has no way to express.
      return {};
    }
    const unserializable = RemoteObject.unserializableDescription(value);
    if (unserializable !== null) {
      return {unserializableValue: unserializable};
    }
    if (value === null || typeof value !== 'object') {
      return {value};
    }
    const object = value as RemoteObject | Protocol.Runtime.RemoteObject;
    // It is a method on remote objects but a plain field in protocol descriptions.
    const unserializableValue =
      object instanceof RemoteObject ? object.unserializableValue() : object.unserializableValue;
    // Has to come before the last step, which would put a value such as NaN or 12n into `value`,
    // where JSON can't hold it.
    if (unserializableValue !== undefined) {
      return {unserializableValue};
    }
    // With an id, the function gets the same object that the app has; without one, it gets a copy
    // of the value.
    return object.objectId === undefined ? {value: object.value} : {objectId: object.objectId};
  }

  /** The object's own properties and every accessor along its prototype chain. */
  static async loadFromObjectPerProto(
    object: RemoteObject,
    generatePreview: boolean,
    nonIndexedPropertiesOnly = false,
  ): Promise<GetPropertiesResult> {
    // Two requests are needed: the first one finds accessors on all levels of the prototype chain,
    // the second one everything on the object itself.
    const [{properties: accessors}, {properties: own, internalProperties}] = await Promise.all([
      object.getAllProperties(true, generatePreview, nonIndexedPropertiesOnly),
      object.getOwnProperties(generatePreview, nonIndexedPropertiesOnly),
    ]);
    // If either half is missing, the result would be incomplete, so it counts as not loaded.
    if (!accessors || !own) {
      return {properties: null, internalProperties: null};
    }
    const named = new Map<string, RemoteObjectProperty>();
    const others = [];
    for (const property of accessors) {
      // Symbols are kept out of the map because different symbols can have the same name, and one
      // would replace the other.
      if (property.symbol) {
        others.push(property);
      } else if (property.isOwn || property.name !== '__proto__') {
        named.set(property.name, property);
      }
    }
    for (const property of own) {
      // Own accessors are among `accessors` already.
      if (property.isAccessorProperty()) {
        continue;
      }
      if (property.private || property.symbol) {
        others.push(property);
      } else {
        // Replaces an inherited accessor of the same name but keeps its place in the map. With
        // accessors x and y and own values y and z, the order is x, y, z.
        named.set(property.name, property);
      }
    }
    return {properties: [...named.values(), ...others], internalProperties};
  }

  customPreview(): Protocol.Runtime.CustomPreview | null {
    return null;
  }

  /** The text of a value that JSON can't represent, such as "NaN" or "12n". */
  unserializableValue(): string | undefined {
    throw new Error('Not implemented');
  }

  get preview(): Protocol.Runtime.ObjectPreview | undefined {
    return undefined;
  }

  get className(): string | null {
    return null;
  }

  /**
   * Throws at once instead of returning a rejected promise, like the other methods here that a
   * subclass has to provide.
   */
  callFunction(_function: FunctionForObject, _args?: Protocol.Runtime.CallArgument[]): Promise<CallFunctionResult> {
    throw new Error('Not implemented');
  }

  /** Null if the call failed. */
  callFunctionJSON<Result>(
    _function: FunctionForObject<Result>,
    _args?: Protocol.Runtime.CallArgument[],
  ): Promise<Result | null> {
    throw new Error('Not implemented');
  }

  arrayBufferByteLength(): number {
    throw new Error('Not implemented');
  }

  /** Returns an error message, or nothing if successful. */
  deleteProperty(_name: Protocol.Runtime.CallArgument): Promise<string | undefined> {
    throw new Error('Not implemented');
  }

  /** Returns an error message, or nothing if successful. */
  setPropertyValue(_name: string | Protocol.Runtime.CallArgument, _expression: string): Promise<string | undefined> {
    throw new Error('Not implemented');
  }

  /**
   * Does nothing by default, so callers can release an object without knowing whether the app
   * holds anything for it.
   */
  release(): void {}

  debuggerModel(): DebuggerModel {
    throw new Error('DebuggerModel-less object');
  }

  runtimeModel(): RuntimeModel {
    throw new Error('RuntimeModel-less object');
  }

  isNode(): boolean {
    return false;
  }

  isLinearMemoryInspectable(): boolean {
    return false;
  }
}

/**
 * Compared with the text so far plus the next child, before separator, ellipsis and closing
 * bracket are added, so a finished description can be slightly longer.
 */
const MAX_DESCRIPTION_LENGTH = 100;
/** The brackets of further levels would be too long. Texts with thousands of levels would exhaust the stack. */
const MAX_DESCRIPTION_DEPTH = MAX_DESCRIPTION_LENGTH / 2;

/**
 * Shows each line break as an arrow, so that a description never needs a second line.
 */
const onOneLine = (text: string) => text.replaceAll('\n', '\u21B5');

/** A value of the workbench itself that is shown like those of the app. */
export class LocalJSONObject extends RemoteObject {
  readonly #value: unknown;
  /**
   * Made on first use and not updated if the value changes later. The same goes for `#children`.
   */
  #description?: string;
  #children?: RemoteObjectProperty[];

  constructor(value: unknown) {
    super();
    this.#value = value;
  }

  /**
   * Without an id, `toCallArgument()` passes the value itself.
   */
  override get objectId(): undefined {
    return undefined;
  }

  override get value(): unknown {
    return this.#value;
  }

  override unserializableValue(): string | undefined {
    // An exact number is kept as its JSON text. An integer such as 12345678901234567890 becomes
    // that text with an "n"; one with a fraction or exponent has no such form and gives undefined.
    if (isExactNumber(this.#value)) {
      // Only as a bigint does an app keep all digits.
      return /^-?\d+$/.test(this.#value.rawJSON) ? `${this.#value.rawJSON}n` : undefined;
    }
    return RemoteObject.unserializableDescription(this.#value) ?? undefined;
  }

  override get type(): string {
    // `typeof` alone would give "object" for an exact number.
    return isExactNumber(this.#value) ? 'number' : typeof this.#value;
  }

  override get subtype(): string | undefined {
    if (this.#value === null) {
      return 'null';
    }
    if (Array.isArray(this.#value)) {
      return 'array';
    }
    return this.#value instanceof Date ? 'date' : undefined;
  }

  override get description(): string {
    this.#description ??= this.#describe();
    return this.#description;
  }

  #describe(): string {
    // Returns the digits as they were written, which a conversion to a number could round.
    if (isExactNumber(this.#value)) {
      return this.#value.rawJSON;
    }
    // Dates have a readable text of their own, whereas their properties would give just `{}`.
    if (this.type !== 'object' || this.subtype === 'null' || this.subtype === 'date') {
      return String(this.#value);
    }
    return this.subtype === 'array'
      ? this.#describeChildren('[', ({value}) => describeValue(value), ']')
      : this.#describeChildren('{', ({name, value}) => `${describeName(name)}: ${describeValue(value)}`, '}');
  }

  /**
   * Adds children until the next one would exceed the limit, then ends with an ellipsis. For
   * two-digit numbers, 25 of them give 1 + 25 × 2 + 24 × 2 = 99 characters; the 26th would make it
   * 101, so the text ends in ",…]".
   */
  #describeChildren(open: string, describe: (property: RemoteObjectProperty) => string, close: string): string {
    let text = open;
    for (const child of this.#firstProperties()) {
      const childText = describe(child);
      if (text.length + childText.length > MAX_DESCRIPTION_LENGTH) {
        text += ',\u2026';
        break;
      }
      // If the text is still just the opening bracket, this is the first child and takes no comma.
      text += text.length > open.length ? `, ${childText}` : childText;
    }
    return text + close;
  }

  override get hasChildren(): boolean {
    const value = this.#value;
    // Only own enumerable properties with string names count, so `{}`, `[]` and an ordinary date
    // have no children.
    return typeof value === 'object' && value !== null && !isExactNumber(value) && Object.keys(value).length > 0;
  }

  #properties(): RemoteObjectProperty[] {
    // Repeated calls return the same property objects, so the descriptions of their values are
    // reused as well.
    this.#children ??= this.hasChildren ? Object.entries(this.#value as object).map(toProperty) : [];
    return this.#children;
  }

  /** As many properties as a description can show. Long lists are cut off. */
  #firstProperties(): RemoteObjectProperty[] {
    // A hundred elements suffice, since each one after the first adds at least its two-character
    // separator. Wrapping all elements of a huge array just for its description would be slow.
    const start = Array.isArray(this.#value) ? Object.entries(this.#value.slice(0, MAX_DESCRIPTION_LENGTH)) : [];
    // Fewer than 100 entries mean that the array is short or has gaps, which `Object.entries()`
    // skips. Then the full, remembered list is used, as it is for objects that aren't arrays.
    return start.length === MAX_DESCRIPTION_LENGTH ? start.map(toProperty) : this.#properties();
  }

  override async getOwnProperties(
    _generatePreview: boolean,
    nonIndexedPropertiesOnly = false,
  ): Promise<GetPropertiesResult> {
    // Converts the name to an unsigned 32-bit integer and back; just an index in its usual form
    // survives. "7" stays "7", but "07" becomes "7" and "extra" becomes "0", so these two are no
    // indexes.
    const isIndex = (name: string) => String(Number(name) >>> 0) === name;
    const object = (this.hasChildren ? this.#value : {}) as Record<string, unknown>;
    // The filtered list is built anew for each call, and skipped indexes are never wrapped.
    const properties = nonIndexedPropertiesOnly
      ? Object.keys(object)
          .filter(name => !isIndex(name))
          .map(name => toProperty([name, object[name]]))
      : this.#properties();
    return {properties, internalProperties: null};
  }

  override async getAllProperties(
    accessorPropertiesOnly: boolean,
    generatePreview: boolean,
    nonIndexedPropertiesOnly = false,
  ): Promise<GetPropertiesResult> {
    // Local values report no accessors: a getter has been run by the time its property is made, so
    // it appears as a plain value.
    return accessorPropertiesOnly
      ? {properties: [], internalProperties: null}
      : this.getOwnProperties(generatePreview, nonIndexedPropertiesOnly);
  }

  override arrayLength(): number {
    return Array.isArray(this.#value) ? this.#value.length : 0;
  }

  /**
   * Runs the function right here in the frontend. An exception becomes `wasThrown`, with an object
   * for undefined in place of the result.
   */
  override async callFunction(
    functionForObject: FunctionForObject,
    args?: Protocol.Runtime.CallArgument[],
  ): Promise<CallFunctionResult> {
    try {
      return {object: RemoteObject.fromLocalObject(this.#call(functionForObject, args)), wasThrown: false};
    } catch {
      return {object: RemoteObject.fromLocalObject(undefined), wasThrown: true};
    }
  }

  override async callFunctionJSON<Result>(
    functionForObject: FunctionForObject<Result>,
    args?: Protocol.Runtime.CallArgument[],
  ): Promise<Result | null> {
    try {
      return this.#call(functionForObject, args);
    } catch {
      return null;
    }
  }

  #call<Result>(functionForObject: FunctionForObject<Result>, args: Protocol.Runtime.CallArgument[] = []): Result {
    // Only the `value` field of each argument is used; one that has just an id or an
    // unserializable text arrives as undefined.
    return functionForObject.apply(this.#value as never, args.map(({value}) => value) as never[]);
  }
}

function toProperty([name, value]: [name: string, value: unknown]): RemoteObjectProperty {
  // A local list or object may contain remote objects, which are kept as they are so that their
  // own properties remain reachable.
  return new RemoteObjectProperty(name, value instanceof RemoteObject ? value : RemoteObject.fromLocalObject(value));
}

function describeName(name: string): string {
  // Quotes make visible what would be lost otherwise: an empty name, whitespace at either end or a
  // line break. Spaces in the middle need none.
  return /^$|^\s|\s$|\n/.test(name) ? `"${onOneLine(name)}"` : name;
}

/** How many descriptions the one that is being made will be a part of. */
let descriptionDepth = 0;

/**
 * Calls itself through `description`, which describes the children of the value in the same way.
 * As each object remembers its text, the depth at which it is first described decides how much of
 * it is shown.
 */
function describeValue(value: RemoteObject | undefined): string {
  if (!value) {
    return 'undefined';
  }
  // The outermost object is described at depth 0, so 50 levels below it are written out and the
  // next is shortened. Values without children can't go deeper and are always shown.
  if (descriptionDepth === MAX_DESCRIPTION_DEPTH && value.hasChildren) {
    return '\u2026';
  }
  descriptionDepth++;
  try {
    const description = value.description ?? '';
    return value.type === 'string' ? `"${onOneLine(description)}"` : description;
  } finally {
    // In `finally`, because a leftover count after an exception would shorten all later
    // descriptions.
    descriptionDepth--;
  }
}
