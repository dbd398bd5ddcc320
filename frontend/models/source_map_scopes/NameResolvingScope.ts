/*
 * Presents the scopes of a frame with the names from the original code. The scope wrapper forwards
 * to the runtime's scope, but its object may be one that renames variables, and a local scope also
 * lists `this`. The renaming object asks for the generated-to-original names whenever it lists all
 * properties or sets one, and applies them in opposite directions. It stores no names, so a source
 * map that arrives after the object was made still takes effect.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {LocationRange} from '#core/sdk/debugger/Location.ts';
import type {ScopeChainEntry} from '#core/sdk/debugger/Scope.ts';
import type {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import {
  type CallFunctionResult,
  type FunctionForObject,
  type GetPropertiesResult,
  RemoteObject,
} from '#core/sdk/runtime/RemoteObject.ts';
import {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import {scopeMappingForDebuggerScope} from './scopeMappings.ts';

/**
 * An object with the scope's variables as properties. They have their original names if a source map provides these.
 */
export function resolveScopeInObject(scope: ScopeChainEntry): RemoteObject {
  // Tests for the URL of a source map, not for a loaded map, so the renaming object is used even
  // while the map is loading. A global scope, or one without a range or script, keeps its plain
  // object.
  return scope.type() !== 'global' && scope.range()?.start.script()?.sourceMapURL
    ? new AuthoredScopeObject(scope)
    : scope.object();
}

/** A scope of the runtime in the form in which it is displayed: with original names and with `this`. */
export class NameResolvingScope implements ScopeChainEntry {
  readonly #scope: ScopeChainEntry;
  readonly #thisObject: RemoteObject | null;

  constructor(scope: ScopeChainEntry, thisObject: RemoteObject | null) {
    this.#scope = scope;
    this.#thisObject = thisObject;
  }

  callFrame(): CallFrame {
    return this.#scope.callFrame();
  }

  type(): string {
    return this.#scope.type();
  }

  typeName(): string {
    return this.#scope.typeName();
  }

  name(): string | undefined {
    return this.#scope.name();
  }

  range(): LocationRange | null {
    return this.#scope.range();
  }

  description(): string {
    return this.#scope.description();
  }

  icon(): string | undefined {
    return this.#scope.icon();
  }

  object(): RemoteObject {
    return resolveScopeInObject(this.#scope);
  }

  extraProperties(): RemoteObjectProperty[] {
    const properties = this.#scope.extraProperties();
    // resolveScopeChain gives the same object to all scopes of a frame, so the check of the type
    // keeps `this` out of the other scopes. Without an object, only the scope's own extra
    // properties remain.
    return this.#thisObject && this.type() === 'local'
      ? [new RemoteObjectProperty('this', this.#thisObject, true, false, false, false, null, true), ...properties]
      : properties;
  }
}

/** The scope's own object, but its variables are listed and set under their original names. */
export class AuthoredScopeObject extends RemoteObject {
  readonly #scope: ScopeChainEntry;
  readonly #object: RemoteObject;

  constructor(scope: ScopeChainEntry) {
    super();
    this.#scope = scope;
    // Fetched once, so that reads, writes and release() act on the same remote object.
    this.#object = scope.object();
  }

  async getAllProperties(accessorPropertiesOnly: boolean, generatePreview: boolean): Promise<GetPropertiesResult> {
    const [{properties, internalProperties}, {variableMapping}] = await Promise.all([
      this.#object.getAllProperties(accessorPropertiesOnly, generatePreview),
      scopeMappingForDebuggerScope(this.#scope),
    ]);
    // If the mapping leads from 'a' to 'price', property 'a' is listed as 'price'. A variable
    // without an original name keeps its generated one, and a missing list becomes an empty one.
    const renamed = (properties ?? []).map(property => {
      const name = variableMapping.get(property.name);
      return name ? property.cloneWithNewName(name) : property;
    });
    return {properties: renamed, internalProperties};
  }

  override async setPropertyValue(
    name: string | Protocol.Runtime.CallArgument,
    expression: string,
  ): Promise<string | undefined> {
    const {variableMapping} = await scopeMappingForDebuggerScope(this.#scope);
    const shownName = typeof name === 'string' ? name : String(name.value);
    // The mapping is keyed by generated names, so it is searched by value: setting 'price' finds
    // the pair of 'a' and 'price' and writes 'a'. Without a match, the default takes the shown
    // name unchanged.
    const [generated = shownName] = [...variableMapping].find(([, authored]) => authored === shownName) ?? [];
    return this.#object.setPropertyValue(generated, expression);
  }

  get objectId(): string | undefined {
    return this.#object.objectId;
  }

  get type(): string {
    return this.#object.type;
  }

  get subtype(): string | undefined {
    return this.#object.subtype;
  }

  get value(): unknown {
    return this.#object.value;
  }

  get description(): string | undefined {
    return this.#object.description;
  }

  get hasChildren(): boolean {
    return this.#object.hasChildren;
  }

  override get preview(): Protocol.Runtime.ObjectPreview | undefined {
    return this.#object.preview;
  }

  override customPreview(): Protocol.Runtime.CustomPreview | null {
    return this.#object.customPreview();
  }

  override unserializableValue(): string | undefined {
    return this.#object.unserializableValue();
  }

  arrayLength(): number {
    return this.#object.arrayLength();
  }

  getOwnProperties(generatePreview: boolean): Promise<GetPropertiesResult> {
    return this.#object.getOwnProperties(generatePreview);
  }

  override deleteProperty(name: Protocol.Runtime.CallArgument): Promise<string | undefined> {
    return this.#object.deleteProperty(name);
  }

  override callFunction(fn: FunctionForObject, args?: Protocol.Runtime.CallArgument[]): Promise<CallFunctionResult> {
    return this.#object.callFunction(fn, args);
  }

  override callFunctionJSON<Result>(
    fn: FunctionForObject<Result>,
    args?: Protocol.Runtime.CallArgument[],
  ): Promise<Result | null> {
    return this.#object.callFunctionJSON(fn, args);
  }

  override release(): void {
    this.#object.release();
  }

  override debuggerModel(): DebuggerModel {
    return this.#object.debuggerModel();
  }

  override runtimeModel(): RuntimeModel {
    return this.#object.runtimeModel();
  }

  override isNode(): boolean {
    return this.#object.isNode();
  }
}
