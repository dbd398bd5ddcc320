/*
 * Shows a value of the inspected app to the frontend and lets callers read, change and call it.
 * With an object id, operations become protocol requests to the runtime; without one, the value is
 * held here and property reads yield null lists. `getOwnProperties` and `getAllProperties` both go
 * through `doGetProperties`, and `setPropertyValue` evaluates an expression before passing the
 * result to `doSetObjectPropertyValue`. These two hooks are what the scope subclass overrides, so
 * that variables are cached and written through the debugger instead of through a function call on
 * the object.
 */
import {readNumber} from '#core/platform/ExactNumber.ts';
import type {RuntimeApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import type {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import {
  type CallFunctionResult,
  type FunctionForObject,
  type GetPropertiesResult,
  RemoteObject,
} from './RemoteObject.ts';
import {RemoteObjectProperty} from './RemoteObjectProperty.ts';

/**
 * A value of one target's runtime. Objects stay in the runtime until they are released; primitive values are copied
 * here.
 */
export class RemoteObjectImpl extends RemoteObject {
  readonly #runtimeModel: RuntimeModel;
  readonly #agent: RuntimeApi;
  readonly #type: string;
  readonly #subtype?: string;
  readonly #objectId?: string;
  readonly #description?: string;
  /**
   * True for values with an object id, except symbols, which have an id but nothing to expand.
   */
  readonly #hasChildren: boolean;
  readonly #preview?: Protocol.Runtime.ObjectPreview;
  /**
   * The runtime's text for a value that JSON can't carry, such as `NaN` or `12n`. It stays unset
   * when there is an object id.
   */
  readonly #unserializableValue?: string;
  /**
   * The local copy of a primitive, or of an object sent by value. It is undefined when there is an
   * object id, so an undefined value doesn't mean that the remote value is undefined.
   */
  readonly #value: unknown;
  readonly #customPreview: Protocol.Runtime.CustomPreview | null;
  readonly #className: string | null;

  constructor(
    runtimeModel: RuntimeModel,
    objectId: string | undefined,
    type: string,
    subtype?: string,
    value?: unknown,
    unserializableValue?: string,
    description?: string,
    preview?: Protocol.Runtime.ObjectPreview,
    customPreview?: Protocol.Runtime.CustomPreview,
    className?: string,
  ) {
    super();
    this.#runtimeModel = runtimeModel;
    this.#agent = runtimeModel.agent;
    this.#type = type;
    this.#subtype = subtype;
    this.#customPreview = customPreview ?? null;
    this.#className = typeof className === 'string' ? className : null;
    // An object with an id is described solely by what the runtime sent. The early return leaves
    // `#value` and `#unserializableValue` unset, even if they were passed.
    if (objectId) {
      this.#objectId = objectId;
      this.#description = description;
      this.#hasChildren = type !== 'symbol';
      this.#preview = preview;
      return;
    }
    this.#hasChildren = false;
    this.#description = description || unserializableValue;
    // Primitives need some text to show, so 2 gives "2" and null gives "null". Objects sent by
    // value are left without a description, because `String` would give just "[object Object]" for
    // a plain one.
    if (!this.#description && (typeof value !== 'object' || value === null)) {
      this.#description = String(value);
    }
    if (typeof unserializableValue === 'string') {
      this.#unserializableValue = unserializableValue;
      // The text is kept beside the parsed value, so `unserializableValue()` still returns what
      // the runtime sent.
      this.#value = parseUnserializable(unserializableValue, type);
    } else {
      this.#value = value;
    }
  }

  override customPreview(): Protocol.Runtime.CustomPreview | null {
    return this.#customPreview;
  }

  override get objectId(): string | undefined {
    return this.#objectId;
  }

  override get type(): string {
    return this.#type;
  }

  override get subtype(): string | undefined {
    return this.#subtype;
  }

  override get value(): unknown {
    return this.#value;
  }

  override unserializableValue(): string | undefined {
    return this.#unserializableValue;
  }

  override get description(): string | undefined {
    return this.#description;
  }

  override get hasChildren(): boolean {
    return this.#hasChildren;
  }

  override get preview(): Protocol.Runtime.ObjectPreview | undefined {
    return this.#preview;
  }

  override get className(): string | null {
    return this.#className;
  }

  /**
   * Own properties include data properties, so the accessor filter is fixed to false here.
   */
  override getOwnProperties(generatePreview: boolean, nonIndexedPropertiesOnly = false): Promise<GetPropertiesResult> {
    return this.doGetProperties(true, false, nonIndexedPropertiesOnly, generatePreview);
  }

  override getAllProperties(
    accessorPropertiesOnly: boolean,
    generatePreview: boolean,
    nonIndexedPropertiesOnly = false,
  ): Promise<GetPropertiesResult> {
    return this.doGetProperties(false, accessorPropertiesOnly, nonIndexedPropertiesOnly, generatePreview);
  }

  /** Subclasses override this to add information that the runtime doesn't report. */
  async createRemoteObject(payload: Protocol.Runtime.RemoteObject): Promise<RemoteObject> {
    return this.#runtimeModel.createRemoteObject(payload);
  }

  /**
   * Loads the properties in one request and turns the descriptors into `RemoteObjectProperty`
   * instances, in the order of the reply. Real and private properties share one list; internal
   * ones are returned separately. Null lists mean that nothing could be read, whereas empty lists
   * mean that there is nothing to show.
   */
  async doGetProperties(
    ownProperties: boolean,
    accessorPropertiesOnly: boolean,
    nonIndexedPropertiesOnly: boolean,
    generatePreview: boolean,
  ): Promise<GetPropertiesResult> {
    if (!this.#objectId) {
      return {properties: null, internalProperties: null};
    }
    const response = await this.#agent.invoke_getProperties({
      objectId: this.#objectId,
      ownProperties,
      accessorPropertiesOnly,
      nonIndexedPropertiesOnly,
      generatePreview,
    });
    if (response.getError()) {
      return {properties: null, internalProperties: null};
    }
    if (response.exceptionDetails) {
      // An exception during the read is reported to the runtime model with the current time, since
      // callers see nothing but the null lists.
      this.#runtimeModel.exceptionThrown(Date.now(), response.exceptionDetails);
      return {properties: null, internalProperties: null};
    }

    const runtimeModel = this.#runtimeModel;
    const properties = [];
    for (const entry of response.result ?? []) {
      const property = new RemoteObjectProperty(
        entry.name,
        entry.value && (await this.createRemoteObject(entry.value)),
        Boolean(entry.enumerable),
        Boolean(entry.writable),
        Boolean(entry.isOwn),
        Boolean(entry.wasThrown),
        entry.symbol && runtimeModel.createRemoteObject(entry.symbol),
      );
      this.#addAccessors(property, entry);
      properties.push(property);
    }
    for (const entry of response.privateProperties ?? []) {
      const value = entry.value && runtimeModel.createRemoteObject(entry.value);
      // The positional flags make this an enumerable, writable, own property that didn't throw and
      // isn't synthetic. The last one marks it as private.
      const property = new RemoteObjectProperty(entry.name, value, true, true, true, false, null, false, null, true);
      this.#addAccessors(property, entry);
      properties.push(property);
    }
    const internalProperties = [];
    for (const {name, value} of response.internalProperties ?? []) {
      // Entries without a value are dropped. The others become synthetic: not writable, not own
      // and without a setter.
      if (value) {
        const object = runtimeModel.createRemoteObject(value);
        internalProperties.push(new RemoteObjectProperty(name, object, true, false, false, false, null, true));
      }
    }
    return {properties, internalProperties};
  }

  /**
   * Works for ordinary and private descriptors alike, as both may carry `value`, `get` and `set`.
   * A value makes it a data property, for which accessors are ignored.
   */
  #addAccessors(property: RemoteObjectProperty, entry: Protocol.Runtime.PrivatePropertyDescriptor): void {
    if (entry.value) {
      return;
    }
    // A missing getter may be reported as an object of type "undefined". Storing that would make
    // `isAccessorProperty()` return true for a getter that doesn't exist; the setter is checked
    // for the same reason.
    if (entry.get && entry.get.type !== 'undefined') {
      property.getter = this.#runtimeModel.createRemoteObject(entry.get);
    }
    if (entry.set && entry.set.type !== 'undefined') {
      property.setter = this.#runtimeModel.createRemoteObject(entry.set);
    }
  }

  /**
   * Returns undefined on success and an error text otherwise. The expression is evaluated first,
   * and its result is then handed to `doSetObjectPropertyValue`, which a subclass may replace.
   */
  override async setPropertyValue(
    name: string | Protocol.Runtime.CallArgument,
    expression: string,
  ): Promise<string | undefined> {
    if (!this.#objectId) {
      return 'Can\u2019t set a property of non-object.';
    }
    // During a pause, the expression may use the variables that are shown.
    const debuggerModel = this.debuggerModel();
    const frame = debuggerModel.selectedCallFrame();
    // A selected call frame gives the expression access to local variables. Otherwise it is
    // evaluated without a frame.
    const response = frame
      ? await debuggerModel.agent.invoke_evaluateOnCallFrame({
          callFrameId: frame.id,
          expression,
          // The runtime releases this group when it goes on.
          objectGroup: 'backtrace',
          silent: true,
        })
      : await this.#agent.invoke_evaluate({expression: asInspectorScript(expression), silent: true});
    const error = response.getError();
    if (error) {
      return error;
    }
    const {result, exceptionDetails} = response;
    if (exceptionDetails) {
      // What was thrown becomes the error text. For `throw 'no'`, this is the string itself; for
      // an Error, it is the description.
      return result.type === 'string' ? String(result.value) : result.description;
    }
    return this.doSetObjectPropertyValue(result, typeof name === 'string' ? RemoteObject.toCallArgument(name) : name);
  }

  /** Takes charge of `result`. */
  async doSetObjectPropertyValue(
    result: Protocol.Runtime.RemoteObject,
    name: Protocol.Runtime.CallArgument,
  ): Promise<string | undefined> {
    const completion = this.#agent.invoke_callFunctionOn({
      objectId: this.#objectId,
      functionDeclaration: asInspectorScript('function(a, b) { this[a] = b; }'),
      arguments: [name, RemoteObject.toCallArgument(result)],
      silent: true,
    });
    if (result.objectId) {
      // The handle is released after the call was sent, so the call can still refer to it.
      // Releasing first would leave the argument without its object. Waiting isn't needed, and the
      // release is sent even if the assignment fails later.
      void this.#agent.invoke_releaseObject({objectId: result.objectId});
    }
    const response = await completion;
    // A protocol error takes precedence over an exception, for example one thrown by a setter.
    return response.getError() ?? (response.exceptionDetails ? response.result.description : undefined);
  }

  override async deleteProperty(name: Protocol.Runtime.CallArgument): Promise<string | undefined> {
    if (!this.#objectId) {
      return 'Can\u2019t delete a property of non-object.';
    }
    const response = await this.#agent.invoke_callFunctionOn({
      objectId: this.#objectId,
      functionDeclaration: asInspectorScript('function(a) { delete this[a]; return !(a in this); }'),
      arguments: [name],
      silent: true,
    });
    const error = response.getError();
    if (error || response.exceptionDetails) {
      return error ?? response.result.description;
    }
    return response.result.value ? undefined : 'Failed to delete property.';
  }

  /**
   * Sends the source text of the function, which then runs in the app with this object as `this`.
   * It can't use variables or imports from the place where it was written; whatever it needs must
   * come in `args`.
   */
  override async callFunction(
    functionForObject: FunctionForObject,
    args?: Protocol.Runtime.CallArgument[],
  ): Promise<CallFunctionResult> {
    const response = await this.#agent.invoke_callFunctionOn({
      objectId: this.#objectId,
      functionDeclaration: asInspectorScript(functionForObject.toString()),
      arguments: args,
      silent: true,
    });
    if (response.getError()) {
      // After a protocol error, `wasThrown` is false, so callers have to check `object` for null
      // as well.
      return {object: null, wasThrown: false};
    }
    return {
      object: this.#runtimeModel.createRemoteObject(response.result),
      wasThrown: Boolean(response.exceptionDetails),
    };
  }

  /**
   * Like `callFunction`, but the result is copied here as JSON, so there is no remote handle to
   * release. Protocol errors and exceptions both give null, which can't be told apart from a
   * function that returned null.
   */
  override async callFunctionJSON<Result>(
    functionForObject: FunctionForObject<Result>,
    args?: Protocol.Runtime.CallArgument[],
  ): Promise<Result | null> {
    const response = await this.#agent.invoke_callFunctionOn({
      objectId: this.#objectId,
      functionDeclaration: asInspectorScript(functionForObject.toString()),
      arguments: args,
      silent: true,
      returnByValue: true,
    });
    return response.getError() || response.exceptionDetails ? null : (response.result.value as Result);
  }

  override release(): void {
    // Primitives hold nothing in the runtime, so there is nothing to send. The request isn't
    // awaited.
    if (this.#objectId) {
      void this.#agent.invoke_releaseObject({objectId: this.#objectId});
    }
  }

  override arrayLength(): number {
    return RemoteObject.arrayLength(this);
  }

  override arrayBufferByteLength(): number {
    return RemoteObject.arrayBufferByteLength(this);
  }

  override debuggerModel(): DebuggerModel {
    return this.#runtimeModel.debuggerModel();
  }

  override runtimeModel(): RuntimeModel {
    return this.#runtimeModel;
  }

  override isNode(): boolean {
    return Boolean(this.#objectId) && this.type === 'object' && this.subtype === 'node';
  }

  override isLinearMemoryInspectable(): boolean {
    return (
      this.type === 'object' &&
      ['webassemblymemory', 'typedarray', 'dataview', 'arraybuffer'].includes(this.subtype ?? '')
    );
  }
}

/**
 * Turns the runtime's text into a JavaScript value where one exists: "-0" becomes negative zero,
 * keeping its sign, and "12n" with type "bigint" becomes the BigInt 12. Text of other types is
 * returned unchanged.
 */
function parseUnserializable(text: string, type: string): unknown {
  if (['Infinity', '-Infinity', '-0', 'NaN'].includes(text)) {
    return Number(text);
  }
  if (type === 'number') {
    return readNumber(text);
  }
  // `BigInt` throws a SyntaxError for the suffix "n", so it is cut off. The pattern check
  // beforehand keeps malformed text from throwing; it is returned as it is.
  return type === 'bigint' && /^-?\d+n$/.test(text) ? BigInt(text.slice(0, -1)) : text;
}

export interface ScopeRef {
  /** The scope's index in the call frame's scope chain. */
  number: number;
  callFrameId: string;
  /** Reads the current values of variables that may have changed since the pause. Unreadable variables are left out. */
  readValues?(names: string[]): Promise<ReadonlyMap<string, RemoteObject>>;
}

/** One scope of a paused call frame. Its properties are the variables, which are loaded once. */
export class ScopeRemoteObject extends RemoteObjectImpl {
  readonly #scopeRef: ScopeRef;
  /**
   * Unset until a load succeeds. Callers get copies of the array but share the property objects,
   * so a later assignment also shows in lists that were handed out earlier.
   */
  #variables?: RemoteObjectProperty[];

  constructor(
    runtimeModel: RuntimeModel,
    objectId: string | undefined,
    scopeRef: ScopeRef,
    type: string,
    subtype?: string,
    value?: unknown,
    unserializableValue?: string,
    description?: string,
    preview?: Protocol.Runtime.ObjectPreview,
  ) {
    super(runtimeModel, objectId, type, subtype, value, unserializableValue, description, preview);
    this.#scopeRef = scopeRef;
  }

  override async doGetProperties(
    ownProperties: boolean,
    accessorPropertiesOnly: boolean,
    _nonIndexedPropertiesOnly: boolean,
    _generatePreview: boolean,
  ): Promise<GetPropertiesResult> {
    if (accessorPropertiesOnly) {
      // Variables aren't treated as accessors. Returning before the cache check also keeps such a
      // request from triggering a load.
      return {properties: [], internalProperties: []};
    }
    if (this.#variables) {
      return {properties: [...this.#variables], internalProperties: null};
    }
    // The result is cached for later callers with other flags, so previews are requested and
    // indexed properties included, whatever this caller asked for.
    const fetched = await super.doGetProperties(ownProperties, false, false, true);
    if (fetched.properties) {
      const values = await this.#scopeRef.readValues?.(fetched.properties.map(({name}) => name));
      for (const variable of fetched.properties) {
        // Values from `readValues` win. Variables that it leaves out, or all of them if it isn't
        // provided, keep the fetched value.
        variable.value = values?.get(variable.name) ?? variable.value;
      }
      // The copy protects the cache if the caller sorts or filters the returned array. After a
      // failed load, nothing is stored, so the next call tries again.
      this.#variables = [...fetched.properties];
    }
    return fetched;
  }

  /**
   * Assigns through the debugger, by scope index and call frame. Unlike the base method, it
   * doesn't release `result`, because that object becomes the variable's cached value.
   */
  override async doSetObjectPropertyValue(
    result: Protocol.Runtime.RemoteObject,
    name: Protocol.Runtime.CallArgument,
  ): Promise<string | undefined> {
    const variableName = String(name.value);
    const {number, callFrameId} = this.#scopeRef;
    const error = await this.debuggerModel().setVariableValue(
      number,
      variableName,
      RemoteObject.toCallArgument(result),
      callFrameId,
    );
    if (error) {
      return error;
    }
    // Variables aren't fetched again, so without this update the scope would go on showing the old
    // value.
    for (const variable of this.#variables ?? []) {
      if (variable.name === variableName) {
        variable.value = this.runtimeModel().createRemoteObject(result);
      }
    }
    // Sent once the cache is up to date, so listeners that read the scope in response see the new
    // value.
    this.debuggerModel().dispatchEventToListeners('VariableValueChanged', this.debuggerModel());
    return undefined;
  }
}
