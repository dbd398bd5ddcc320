/*
 * Turns what a language plugin tells about a paused frame into the scopes and remote objects that
 * the debugger shows. `listScopes` groups the plugin's variables by scope, and the object of a
 * scope evaluates them only when its properties or a single variable are requested. Evaluations
 * pass through `evaluateToObject`; then `remoteObjectForPluginValue` lets the runtime read a
 * reference or wraps the value in an `ExtensionRemoteObject`, whose children take the same path. A
 * failure becomes an exception in the result of `evaluateInPlugin`, but only an undefined value
 * within a scope.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {ScopeChainEntry} from '#core/sdk/debugger/Scope.ts';
import type {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import {type GetPropertiesResult, LocalJSONObject, RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RemoteObjectImpl} from '#core/sdk/runtime/RemoteObjectImpl.ts';
import {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import type {EvaluationResult} from '#core/sdk/runtime/RuntimeModel.ts';
import {
  type DebuggerLanguagePlugin,
  messageOf,
  type PluginValue,
  type PluginVariable,
  pluginRawLocation,
} from './DebuggerLanguagePlugin.ts';

// Presents a language plugin's scopes and values in the same form as those of the runtime.

/** Thrown when an evaluation ended with an exception in the debugged program. */
export class PluginEvaluationError extends Error {
  readonly exception: RemoteObject;
  readonly exceptionDetails: Protocol.Runtime.ExceptionDetails;

  constructor(exception: RemoteObject, exceptionDetails: Protocol.Runtime.ExceptionDetails) {
    // An empty description falls back to the text of the details, too.
    super(exception.description || exceptionDetails.text);
    this.exception = exception;
    this.exceptionDetails = exceptionDetails;
  }

  /**
   * Gives a failure of the plugin itself the form of an exception in the program, so that callers
   * handle both alike. The object has a description but no object ID, as the runtime holds nothing
   * for it.
   */
  static makeLocal(callFrame: CallFrame, description: string): PluginEvaluationError {
    const exception: Protocol.Runtime.RemoteObject = {type: 'object', subtype: 'error', description};
    const details = {text: 'Uncaught', exceptionId: -1, lineNumber: 0, columnNumber: 0, exception};
    return new PluginEvaluationError(callFrame.debuggerModel.runtimeModel().createRemoteObject(exception), details);
  }
}

/** The frame's scopes, in the order in which the plugin first mentions them. */
export async function listScopes(
  callFrame: CallFrame,
  stopId: bigint,
  plugin: DebuggerLanguagePlugin,
): Promise<SourceScope[]> {
  // A Map iterates in the order of insertion, which keeps the order of first mention even if the
  // variables of several scopes are interleaved.
  const scopes = new Map<string, SourceScope>();
  const variables = await plugin.listVariablesInScope(pluginRawLocation(callFrame.script, callFrame.location()));
  for (const variable of variables ?? []) {
    if (!scopes.has(variable.scope)) {
      // Awaited inside the loop, so that the check above already sees the scopes of earlier
      // variables. The plugin is thus asked once for each scope, and one rejection makes the whole
      // list fail.
      const {type, typeName, icon} = await plugin.getScopeInfo(variable.scope);
      scopes.set(variable.scope, new SourceScope(callFrame, stopId, type, typeName, icon, plugin));
    }
    // The scope's object starts without variables and is filled here.
    scopes.get(variable.scope)?.object().variables.push(variable);
  }
  return [...scopes.values()];
}

/** If the plugin fails, the result contains an exception. */
export async function evaluateInPlugin(
  callFrame: CallFrame,
  stopId: bigint,
  plugin: DebuggerLanguagePlugin,
  expression: string,
): Promise<EvaluationResult> {
  try {
    // The `await` is needed: if the promise were returned inside the object, its rejection would
    // not reach the `catch` below.
    return {object: await evaluateToObject(callFrame, stopId, plugin, expression)};
  } catch (failure) {
    // An exception of the debugged program brings its own object and details. Anything else that
    // was thrown is reduced to its message.
    const {exception, exceptionDetails} =
      failure instanceof PluginEvaluationError
        ? failure
        : PluginEvaluationError.makeLocal(callFrame, messageOf(failure));
    return {object: exception, exceptionDetails};
  }
}

async function evaluateToObject(
  callFrame: CallFrame,
  stopId: bigint,
  plugin: DebuggerLanguagePlugin,
  expression: string,
): Promise<RemoteObject> {
  // Failures pass through to the caller, since `evaluateInPlugin` and `variableValue` treat them
  // differently. An answer without a value becomes undefined.
  const value = await plugin.evaluate(expression, pluginRawLocation(callFrame.script, callFrame.location()), stopId);
  return value ? remoteObjectForPluginValue(callFrame, value, plugin) : new LocalJSONObject(undefined);
}

export async function remoteObjectForPluginValue(
  callFrame: CallFrame,
  value: PluginValue,
  plugin: DebuggerLanguagePlugin,
): Promise<RemoteObject> {
  // A "reftype" has no value of its own, only a class and an index that the runtime has to look up
  // in this frame.
  return value.type === 'reftype'
    ? callFrame.debuggerModel.runtimeModel().createRemoteObject(await readReference(callFrame, value))
    : new ExtensionRemoteObject(callFrame, value, plugin);
}

/** The names of a WebAssembly frame's lists of values. */
const WASM_LISTS: ReadonlyMap<unknown, string> = new Map([
  ['local', 'locals'],
  ['global', 'globals'],
  ['operand', "(typeof stack === 'undefined' ? operands : stack)"],
]);

/**
 * An expression that reads a value of a paused WebAssembly frame. Undefined unless the plugin has sent a known class
 * and a number.
 */
export function wasmExpression(valueClass: unknown, index: unknown): string | undefined {
  const list = WASM_LISTS.get(valueClass);
  // The index becomes part of an expression that the runtime evaluates. `isSafeInteger` doesn't
  // convert its argument, so a string that contains code gives undefined, as do NaN and fractions.
  // The class "operand" with index 2 gives `(typeof stack === 'undefined' ? operands : stack)[2]`.
  return list && Number.isSafeInteger(index) ? `${list}[${index}]` : undefined;
}

/**
 * A reference that can't be read gives an undefined value instead of an error, so one of them
 * doesn't spoil a list of children.
 */
async function readReference(
  {debuggerModel, id: callFrameId}: CallFrame,
  {valueClass, index}: PluginValue,
): Promise<Protocol.Runtime.RemoteObject> {
  const expression = wasmExpression(valueClass, index);
  if (!expression) {
    return {type: 'undefined'};
  }
  // Showing a value must not disturb the program: an expression with side effects is aborted, and
  // an exception neither pauses nor is reported.
  const response = await debuggerModel.agent.invoke_evaluateOnCallFrame({
    callFrameId,
    expression,
    silent: true,
    generatePreview: true,
    throwOnSideEffect: true,
  });
  // A failed request and an exception in the expression are told in different places, so both are
  // checked.
  return response.getError() || response.exceptionDetails ? {type: 'undefined'} : response.result;
}

export class SourceScope implements ScopeChainEntry {
  readonly #callFrame: CallFrame;
  readonly #type: string;
  readonly #typeName: string;
  readonly #icon?: string;
  readonly #object: PluginScopeObject;

  constructor(
    callFrame: CallFrame,
    stopId: bigint,
    type: string,
    typeName: string,
    icon: string | undefined,
    plugin: DebuggerLanguagePlugin,
  ) {
    // The icon comes from the plugin, and a URL of another scheme would refer to something outside
    // it. A missing icon is accepted. `listScopes` doesn't catch the error, so a wrong icon costs
    // the frame all the plugin's scopes.
    if (icon && !ParsedURL.schemeIs(icon, 'data:')) {
      throw new Error('The icon must be a data:-URL');
    }
    this.#callFrame = callFrame;
    this.#type = type;
    this.#typeName = typeName;
    this.#icon = icon;
    this.#object = new PluginScopeObject(callFrame, stopId, plugin);
  }

  /**
   * Compares the full name, such as "ns::y", and not the nested one. Null means that the scope has
   * no such variable; one that exists but can't be evaluated gives an object for undefined.
   */
  async getVariableValue(name: string): Promise<RemoteObject | null> {
    const variable = this.#object.variables.find(candidate => candidate.name === name);
    return variable ? this.#object.variableValue(variable) : null;
  }

  callFrame(): CallFrame {
    return this.#callFrame;
  }

  type(): string {
    return this.#type;
  }

  typeName(): string {
    return this.#typeName;
  }

  name(): undefined {
    return undefined;
  }

  range(): null {
    return null;
  }

  object(): PluginScopeObject {
    return this.#object;
  }

  description(): string {
    return '';
  }

  icon(): string | undefined {
    return this.#icon;
  }

  extraProperties(): RemoteObjectProperty[] {
    return [];
  }
}

/** A scope with its variables as properties. They are evaluated when they are needed. */
export class PluginScopeObject extends RemoteObjectImpl {
  /**
   * Filled by `listScopes` after construction. The properties are computed from it on each
   * request.
   */
  readonly variables: PluginVariable[] = [];
  readonly stopId: bigint;
  readonly #callFrame: CallFrame;
  readonly #plugin: DebuggerLanguagePlugin;

  constructor(callFrame: CallFrame, stopId: bigint, plugin: DebuggerLanguagePlugin) {
    // The runtime has no object for such a scope, so there is no object ID to pass, and
    // `doGetProperties` asks the plugin instead.
    super(callFrame.debuggerModel.runtimeModel(), undefined, 'object', undefined, null);
    this.#callFrame = callFrame;
    this.stopId = stopId;
    this.#plugin = plugin;
  }

  /** A variable that can't be evaluated has no value. This doesn't affect the others. */
  async variableValue({name}: PluginVariable): Promise<RemoteObject> {
    try {
      // Without the `await`, a rejection would bypass the `catch` and make the whole scope fail.
      return await evaluateToObject(this.#callFrame, this.stopId, this.#plugin, name);
    } catch (failure) {
      console.warn(failure);
      return new LocalJSONObject(undefined);
    }
  }

  override async doGetProperties(_own: boolean, accessorPropertiesOnly: boolean): Promise<GetPropertiesResult> {
    const direct: Array<[string, RemoteObject]> = [];
    // Only collects the outermost namespaces and doesn't appear among the properties itself.
    const root = new VariableNamespaceObject();
    // The variables are plain values, so a request for accessors only finds none and evaluates
    // nothing.
    for (const variable of accessorPropertiesOnly ? [] : this.variables) {
      const value = await this.variableValue(variable);
      const path = variable.nestedName ?? [];
      // A path such as ["ns", "y"] goes into the tree. With one part or none there is nothing to
      // nest, and the variable keeps its full name.
      if (path.length > 1) {
        root.place(path, value);
      } else {
        direct.push([variable.name, value]);
      }
    }
    // Namespaces come after the direct variables, even if the plugin mentions a nested variable
    // first.
    const properties = [...direct, ...root.namespaces].map(
      ([name, value]) => new RemoteObjectProperty(name, value, false, false, true),
    );
    return {properties, internalProperties: []};
  }
}

export class VariableNamespaceObject extends LocalJSONObject {
  /**
   * Has only the inner nodes, so that `place` finds a namespace again without confusing it with a
   * variable's value of the same name.
   */
  readonly namespaces = new Map<string, VariableNamespaceObject>();

  constructor() {
    // The names come from the plugin, and one of them may be "__proto__".
    super(Object.create(null));
  }

  override get type(): string {
    return 'namespace';
  }

  override get description(): string {
    return this.type;
  }

  /** Creates the namespaces on the path if necessary. */
  place([name, ...rest]: readonly string[], value: RemoteObject): void {
    const members = this.value as Record<string, RemoteObject>;
    // For ["ns", "y"], the rest is ["y"]: "ns" is found or created here, and the call on it then
    // stores the value under "y". Paths with the same beginning share their namespaces.
    if (rest.length) {
      const namespace = getWithDefault(this.namespaces, name, () => new VariableNamespaceObject());
      members[name] = namespace;
      namespace.place(rest, value);
    } else {
      members[name] = value;
    }
  }
}

/** A value that exists only in the plugin. */
export class ExtensionRemoteObject extends RemoteObject {
  readonly callFrame: CallFrame;
  readonly extensionObject: PluginValue;
  readonly plugin: DebuggerLanguagePlugin;

  constructor(callFrame: CallFrame, extensionObject: PluginValue, plugin: DebuggerLanguagePlugin) {
    super();
    this.callFrame = callFrame;
    this.extensionObject = extensionObject;
    this.plugin = plugin;
  }

  /**
   * The runtime's protocol treats arrays and null as subtypes of "object", while the plugin has
   * them as types. So "array" becomes type "object" with subtype "array", and "int" stays "int"
   * without a subtype.
   */
  get type(): string {
    return this.subtype ? 'object' : this.extensionObject.type;
  }

  get subtype(): string | undefined {
    const {type} = this.extensionObject;
    return type === 'array' || type === 'null' ? type : undefined;
  }

  get value(): unknown {
    return this.extensionObject.value;
  }

  get description(): string | undefined {
    return this.extensionObject.description;
  }

  /**
   * Given out by the plugin, so it means something only to its `getProperties` and
   * `releaseObject`, not to the runtime.
   */
  get objectId(): string | undefined {
    return this.extensionObject.objectId;
  }

  get hasChildren(): boolean {
    return Boolean(this.extensionObject.hasChildren);
  }

  override get className(): string | null {
    return this.extensionObject.className ?? null;
  }

  get linearMemoryAddress(): number | undefined {
    return this.extensionObject.linearMemoryAddress;
  }

  get linearMemorySize(): number | undefined {
    return this.extensionObject.linearMemorySize;
  }

  override isLinearMemoryInspectable(): boolean {
    // Compared with undefined because 0 is a valid address in linear memory.
    return this.linearMemoryAddress !== undefined;
  }

  override unserializableValue(): undefined {
    return undefined;
  }

  arrayLength(): number {
    // Zero even for an array. Its elements are found through `getAllProperties`.
    return 0;
  }

  override arrayBufferByteLength(): number {
    return 0;
  }

  getOwnProperties(): Promise<GetPropertiesResult> {
    // The plugin doesn't distinguish own properties from inherited ones.
    return this.getAllProperties();
  }

  async getAllProperties(): Promise<GetPropertiesResult> {
    const {objectId, callFrame, plugin} = this;
    // Without an object ID the plugin isn't asked, and a missing answer counts as no children.
    const children = (objectId && (await plugin.getProperties(objectId))) || [];
    // The children are converted concurrently but keep the plugin's order. A child may be a
    // reference that the runtime reads in the same frame.
    const properties = await Promise.all(
      children.map(
        async ({name, value}) =>
          new RemoteObjectProperty(name, await remoteObjectForPluginValue(callFrame, value, plugin)),
      ),
    );
    return {properties, internalProperties: null};
  }

  override release(): void {
    if (this.objectId) {
      // The caller can't wait for this, so a failure has to be handled here, or it would be an
      // unhandled rejection.
      this.plugin.releaseObject(this.objectId).catch(failure => console.warn(failure));
    }
  }

  override debuggerModel(): DebuggerModel {
    return this.callFrame.debuggerModel;
  }

  override runtimeModel(): RuntimeModel {
    return this.callFrame.debuggerModel.runtimeModel();
  }
}
