/*
 * Tracks what runs in one target and turns raw protocol data into objects for the rest of the
 * frontend. Events from the target enter through `RuntimeDispatcher`, which unpacks them and calls
 * the model; the model updates its map of execution contexts where needed and tells its listeners.
 * Requests go the other way through `agent`, and methods that read an answer check `getError()`
 * first. Payloads become `RemoteObject`s, handles that can keep values in the app alive until they
 * or their object group are released.
 */
import {Console} from '#core/common/events/Console.ts';
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting, type Setting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {RuntimeDispatcher as Dispatcher, RuntimeApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DebuggerModel, HeapProfilerModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ExecutionContext} from './ExecutionContext.ts';
import {RemoteFunction} from './RemoteFunction.ts';
import {RemoteObject} from './RemoteObject.ts';
import {RemoteObjectImpl, type ScopeRef, ScopeRemoteObject} from './RemoteObjectImpl.ts';
import {RemoteObjectProperty} from './RemoteObjectProperty.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  BindingCalled: 'BindingCalled',
  ExecutionContextCreated: 'ExecutionContextCreated',
  ExecutionContextDestroyed: 'ExecutionContextDestroyed',
  ExecutionContextsCleared: 'ExecutionContextsCleared',
  ExecutionContextChanged: 'ExecutionContextChanged',
  ExecutionContextOrderChanged: 'ExecutionContextOrderChanged',
  ExceptionThrown: 'ExceptionThrown',
  ExceptionRevoked: 'ExceptionRevoked',
  ConsoleAPICalled: 'ConsoleAPICalled',
  QueryObjectRequested: 'QueryObjectRequested',
});

/**
 * The payload of `ExceptionThrown`. The time travels beside the details because the protocol sends
 * it outside them.
 */
export interface ExceptionWithTimestamp {
  timestamp: number;
  details: Protocol.Runtime.ExceptionDetails;
}

export interface ConsoleAPICall {
  /** The type as the app reports it, even if the protocol doesn't define it. */
  type: string;
  /**
   * Raw payloads: the model doesn't wrap them, so a listener that needs handles makes them with
   * `createRemoteObject`.
   */
  args: Protocol.Runtime.RemoteObject[];
  /**
   * Only the id, as the context itself may be gone when the call is looked at;
   * `executionContext(id)` then gives null.
   */
  executionContextId: number;
  /** Milliseconds since the epoch. */
  timestamp: number;
  stackTrace?: Protocol.Runtime.StackTrace;
  context?: string;
  /** Sent only by the debug server. It increases with each entry and stays the same when the entry is replayed. */
  entryNumber?: number;
}

export interface QueryObjectRequestedEvent {
  /**
   * A handle to one array in the app, not a list of handles. The model doesn't release it after
   * the event, so that is left to those who receive it.
   */
  objects: RemoteObject;
  executionContextId?: number;
}

/**
 * Maps the name of an event to what its listeners get. The keys have to match the names in
 * `Events`, which scripts use instead of these types.
 */
export interface EventTypes {
  BindingCalled: Protocol.Runtime.BindingCalledEvent;
  ExecutionContextCreated: ExecutionContext;
  /**
   * The context has already left the model's map when this arrives, so listeners have to use this
   * object and can't look it up by its id.
   */
  ExecutionContextDestroyed: ExecutionContext;
  /** The page or process has begun anew: what its old contexts said and kept has gone. */
  ExecutionContextsCleared: undefined;
  ExecutionContextChanged: ExecutionContext;
  ExecutionContextOrderChanged: RuntimeModel;
  ExceptionThrown: ExceptionWithTimestamp;
  /**
   * The id of the exception, which listeners have to match with the `exceptionId` in the details
   * of an earlier `ExceptionThrown`.
   */
  ExceptionRevoked: number;
  ConsoleAPICalled: ConsoleAPICall;
  QueryObjectRequested: QueryObjectRequestedEvent;
}

/** What to evaluate and how. The execution context determines where. */
export type EvaluationOptions = Omit<
  Protocol.Runtime.EvaluateRequest,
  'contextId' | 'uniqueContextId' | 'userGesture' | 'awaitPromise' | 'serializationOptions'
>;

/** With `exceptionDetails`, the object is the value that was thrown. With an error, nothing was evaluated. */
export type EvaluationResult =
  {object: RemoteObject; exceptionDetails?: Protocol.Runtime.ExceptionDetails} | {error: string};

/**
 * Follows the contract of `Array.prototype.sort`: a negative number puts `a` first. The order also
 * decides which context is the default one if several claim to be.
 */
export type ExecutionContextComparator = (a: ExecutionContext, b: ExecutionContext) => number;

/** Gives access to the code that runs in an app: its execution contexts, objects, console calls and exceptions. */
export class RuntimeModel extends SDKModel<EventTypes> {
  static readonly modelName = 'RuntimeModel';

  readonly agent: RuntimeApi;
  /** Settles when the runtime has reported the contexts that were there before the connection. */
  readonly whenEnabled: Promise<unknown>;
  /**
   * By the id that the protocol gives a context. Events and stack traces refer to contexts by this
   * number.
   */
  readonly #executionContexts = new Map<number, ExecutionContext>();
  readonly #customFormatters: Setting<boolean>;
  #executionContextComparator: ExecutionContextComparator = ExecutionContext.comparator;
  /**
   * Goes from false to true once and isn't reset, so a model that is marked as ended stays so.
   */
  #hasEnded = false;

  constructor(target: Target) {
    super(target);
    this.agent = target.runtimeAgent();
    // Comes before the runtime is enabled: enabling makes it report the contexts that already
    // exist, and these events need a receiver.
    target.registerRuntimeDispatcher(new RuntimeDispatcher(this));
    this.whenEnabled = this.agent.invoke_enable();
    this.#customFormatters = moduleSetting('custom-formatters');
    // Only a setting that is on has to be sent at the start. Later changes in either direction
    // come through the listener below.
    if (this.#customFormatters.get()) {
      void this.agent.invoke_setCustomObjectFormatterEnabled({enabled: true});
    }
    this.#customFormatters.addChangeListener(this.customFormattersStateChanged, this);
  }

  /** The program has run to its end. Its variables are still there, but no promise settles any more. */
  markAsEnded(): void {
    this.#hasEnded = true;
  }

  /**
   * Callers that would await a promise in the app have to ask this first, as they could wait
   * forever.
   */
  hasEnded(): boolean {
    return this.#hasEnded;
  }

  override dispose(): void {
    super.dispose();
    // Needs the same function and the same `this` as in the constructor, or the setting would keep
    // calling a disposed model.
    this.#customFormatters.removeChangeListener(this.customFormattersStateChanged, this);
  }

  customFormattersStateChanged({data: enabled}: EventTargetEvent<boolean>): void {
    void this.agent.invoke_setCustomObjectFormatterEnabled({enabled});
  }

  /**
   * Recognizes an evaluation that the engine stopped because it might have changed something in
   * the app. This shows only in the text of the thrown `EvalError`, so the prefix has to match the
   * engine's wording. Results with an error, and exceptions without a description, give false.
   */
  static isSideEffectFailure(result: EvaluationResult): boolean {
    const exception = 'exceptionDetails' in result ? result.exceptionDetails?.exception : undefined;
    return Boolean(exception?.description?.startsWith('EvalError: Possible side-effect in debug-evaluate'));
  }

  /** The exception in one line. */
  static simpleTextFromException({text, exception}: Protocol.Runtime.ExceptionDetails): string {
    // The description of an error holds its stack, too, of which only the first line is kept:
    // `Uncaught` and `Error: no\n    at f (a.js:1:2)` give `Uncaught Error: no`. A thrown string
    // comes without a description, which leaves just `Uncaught`.
    return exception?.description ? `${text} ${exception.description.split('\n', 1)[0]}` : text;
  }

  /**
   * The cast drops null: methods here use the result unchecked, so a target with this model needs
   * a `DebuggerModel` as well. The heap profiler is optional, and its callers have to expect null.
   */
  debuggerModel(): DebuggerModel {
    return this.target().model(DebuggerModel) as DebuggerModel;
  }

  heapProfilerModel(): HeapProfilerModel | null {
    return this.target().model(HeapProfilerModel);
  }

  executionContexts(): ExecutionContext[] {
    // Sorts a copy, so callers may change the array they get, and a new comparator takes effect at
    // the next call.
    return [...this.#executionContexts.values()].sort(this.#executionContextComparator);
  }

  /**
   * Tells nobody about the new order. Whoever sets a comparator calls
   * `fireExecutionContextOrderChanged()` when lists have to be sorted again.
   */
  setExecutionContextComparator(comparator: ExecutionContextComparator): void {
    this.#executionContextComparator = comparator;
  }

  executionContextComparator(): ExecutionContextComparator {
    return this.#executionContextComparator;
  }

  defaultExecutionContext(): ExecutionContext | null {
    // A page can have a default context in each of its frames. The search runs over the sorted
    // list, so the comparator decides which of them wins.
    return this.executionContexts().find(({isDefault}) => isDefault) ?? null;
  }

  executionContext(id: number): ExecutionContext | null {
    return this.#executionContexts.get(id) ?? null;
  }

  executionContextCreated(description: Protocol.Runtime.ExecutionContextDescription): void {
    // A runtime that sends no `auxData` gets a default context without a frame. If `auxData` is
    // there but lacks `isDefault`, as in `{}`, the context isn't a default one.
    const {id, uniqueId, name, origin, auxData = {isDefault: true}} = description;
    const isDefault = Boolean(auxData.isDefault);
    const frameId = auxData.frameId as string | undefined;
    const context = new ExecutionContext(this, id, uniqueId, readableName(name), origin, isDefault, frameId);
    // Stored before the event, so that listeners can already find the context by its id. A context
    // with an id that is in use replaces the old one without an `ExecutionContextDestroyed`.
    this.#executionContexts.set(id, context);
    this.dispatchEventToListeners('ExecutionContextCreated', context);
  }

  executionContextDestroyed(id: number): void {
    const context = this.#executionContexts.get(id);
    // An unknown id is ignored, for example when the context has already gone with
    // `executionContextsCleared()`.
    if (context) {
      // The debugger hears of it first, while the context can still be looked up. Listeners are
      // told after the removal, when `executionContexts()` no longer contains it.
      this.debuggerModel().executionContextDestroyed(context);
      this.#executionContexts.delete(id);
      this.dispatchEventToListeners('ExecutionContextDestroyed', context);
    }
  }

  executionContextsCleared(): void {
    // Comes first, so that the new scope for ids has begun before the debugger and the listeners
    // react to the clearing.
    this.target().beginIdScope();
    this.debuggerModel().globalObjectCleared();
    // Listeners of this event still find the old contexts in the model, as the map is emptied only
    // afterwards.
    this.dispatchEventToListeners('ExecutionContextsCleared');
    // The list has to be taken before the map is cleared. Each context then gets its own
    // `ExecutionContextDestroyed`, in sorted order and with the map already empty, so listeners
    // that follow single contexts needn't handle the clearing separately.
    const contexts = this.executionContexts();
    this.#executionContexts.clear();
    for (const context of contexts) {
      this.dispatchEventToListeners('ExecutionContextDestroyed', context);
    }
  }

  fireExecutionContextOrderChanged(): void {
    this.dispatchEventToListeners('ExecutionContextOrderChanged', this);
  }

  createRemoteObject(payload: Protocol.Runtime.RemoteObject): RemoteObjectImpl {
    // Only logs a message; the code below still runs with a wrong payload.
    console.assert(typeof payload === 'object', 'Remote object payload should only be an object');
    return new RemoteObjectImpl(
      this,
      payload.objectId,
      payload.type,
      payload.subtype,
      payload.value,
      payload.unserializableValue,
      payload.description,
      payload.preview,
      payload.customPreview,
      payload.className,
    );
  }

  /**
   * Like `createRemoteObject()`, but the result also carries `scopeRef`, which tells the scope it
   * stands for. The custom preview and the class name of the payload aren't passed on.
   */
  createScopeRemoteObject(payload: Protocol.Runtime.RemoteObject, scopeRef: ScopeRef): ScopeRemoteObject {
    return new ScopeRemoteObject(
      this,
      payload.objectId,
      scopeRef,
      payload.type,
      payload.subtype,
      payload.value,
      payload.unserializableValue,
      payload.description,
      payload.preview,
    );
  }

  createRemoteObjectFromPrimitiveValue(value: unknown): RemoteObjectImpl {
    // Values that JSON can't carry travel as text. The value and its text exclude each other: 5,
    // for which there is no such text, is passed as the value 5, while a value with a text is
    // passed with `undefined` in place of the value.
    const text = RemoteObject.unserializableDescription(value) ?? undefined;
    return new RemoteObjectImpl(this, undefined, typeof value, undefined, text === undefined ? value : undefined, text);
  }

  createRemotePropertyFromPrimitiveValue(name: string, value: unknown): RemoteObjectProperty {
    return new RemoteObjectProperty(name, this.createRemoteObjectFromPrimitiveValue(value));
  }

  discardConsoleEntries(): void {
    void this.agent.invoke_discardConsoleEntries();
  }

  /**
   * Ends all handles of the group at once. `queryObjects()`, for instance, puts its result into
   * the group `console`, so releasing that group makes the result unreadable.
   */
  releaseObjectGroup(objectGroup: string): void {
    void this.agent.invoke_releaseObjectGroup({objectGroup});
  }

  /**
   * For callers that drop a result without showing it. An error holds nothing in the app and needs
   * no release.
   */
  releaseEvaluationResult(result: EvaluationResult): void {
    if ('object' in result) {
      result.object?.release();
      const exception = result.exceptionDetails?.exception;
      if (exception) {
        // The exception in the details has a handle of its own beside the result. Type and id are
        // enough for an object that is made only to be released.
        this.createRemoteObject({type: exception.type, objectId: exception.objectId}).release();
      }
    }
  }

  runIfWaitingForDebugger(): void {
    void this.agent.invoke_runIfWaitingForDebugger();
  }

  /**
   * Hands the answer on unchecked, so it is the caller who has to look for an error.
   */
  terminateExecution(): ReturnType<RuntimeApi['invoke_terminateExecution']> {
    return this.agent.invoke_terminateExecution();
  }

  async compileScript(
    expression: string,
    sourceURL: string,
    persistScript: boolean,
    executionContextId: number,
  ): Promise<{scriptId?: string; exceptionDetails?: Protocol.Runtime.ExceptionDetails} | null> {
    const response = await this.agent.invoke_compileScript({expression, sourceURL, persistScript, executionContextId});
    // This is an error of the request. Code with a syntax error gets a regular answer instead,
    // with `exceptionDetails`, so null doesn't mean that the code is wrong.
    const error = response.getError();
    if (error) {
      console.error(error);
      return null;
    }
    return {scriptId: response.scriptId, exceptionDetails: response.exceptionDetails};
  }

  async runScript(
    scriptId: string,
    executionContextId: number,
    objectGroup?: string,
    silent?: boolean,
    includeCommandLineAPI?: boolean,
    returnByValue?: boolean,
    generatePreview?: boolean,
    awaitPromise?: boolean,
  ): Promise<EvaluationResult> {
    const response = await this.agent.invoke_runScript({
      scriptId,
      executionContextId,
      objectGroup,
      silent,
      includeCommandLineAPI,
      returnByValue,
      generatePreview,
      awaitPromise,
    });
    const error = response.getError();
    // Here nothing has run. If the script itself throws, the answer is a regular one, with the
    // thrown value as its result and `exceptionDetails` beside it.
    if (error) {
      console.error(error);
      return {error};
    }
    return {object: this.createRemoteObject(response.result), exceptionDetails: response.exceptionDetails};
  }

  /** All live objects with this prototype, as one array in the app. */
  async queryObjects(prototype: RemoteObject): Promise<{objects: RemoteObject} | {error: string}> {
    // Primitive values have no id in the app and can't be the prototype of anything.
    if (!prototype.objectId) {
      return {error: 'Prototype should be an Object.'};
    }
    // The array belongs to the group `console`, so it lasts until it is released itself or
    // together with that group.
    const response = await this.agent.invoke_queryObjects({
      prototypeObjectId: prototype.objectId,
      objectGroup: 'console',
    });
    const error = response.getError();
    if (error) {
      console.error(error);
      return {error};
    }
    return {objects: this.createRemoteObject(response.objects)};
  }

  async queryObjectsRequested(prototype: RemoteObject, executionContextId?: number): Promise<void> {
    const result = await this.queryObjects(prototype);
    // The prototype served only for the query and is released whether or not this succeeded. It
    // has to wait for the answer, because the request refers to it by its id.
    prototype.release();
    if ('error' in result) {
      Console.instance().error(result.error);
    } else {
      this.dispatchEventToListeners('QueryObjectRequested', {objects: result.objects, executionContextId});
    }
  }

  async isolateId(): Promise<string> {
    const response = await this.agent.invoke_getIsolateId();
    // Targets that share an isolate get the same id. Where the runtime can't tell, the target's
    // own id keeps it apart from the others.
    return response.getError() || !response.id ? this.target().id() : response.id;
  }

  async heapUsage(): Promise<Protocol.Runtime.GetHeapUsageResponse | null> {
    const response = await this.agent.invoke_getHeapUsage();
    return response.getError() ? null : response;
  }

  /** Called when `inspect(…)`, `copy(…)` or `queryObjects(…)` runs in the app. */
  async inspectRequested(
    payload: Protocol.Runtime.RemoteObject,
    hints: unknown,
    executionContextId?: number,
  ): Promise<void> {
    const object = this.createRemoteObject(payload);
    // `Object()` turns null or undefined into an empty object, which can be destructured without
    // an exception. If both hints are set, copying wins.
    const {copyToClipboard, queryObjects} = Object(hints) as {copyToClipboard?: unknown; queryObjects?: unknown};
    if (copyToClipboard) {
      await this.copyRequested(object);
      return;
    }
    if (queryObjects) {
      await this.queryObjectsRequested(object, executionContextId);
      return;
    }
    if (object.isNode()) {
      // If the node isn't in the page, the revealer itself reports it.
      await reveal(object).catch(() => {});
      object.release();
      return;
    }
    // The details have to be fetched before the release, as they are read through the handle. The
    // location they contain is used afterwards without it.
    const details =
      object.type === 'function' ? await RemoteFunction.objectAsFunction(object).targetFunctionDetails() : null;
    object.release();
    if (details?.location) {
      await reveal(details.location);
    }
  }

  async copyRequested(object: RemoteObject): Promise<void> {
    if (!object.objectId) {
      // Primitive values are copied without asking the app. `NaN` has no JSON value, so its text
      // `NaN` is taken; for 0 there is no such text, and the value itself becomes `0`.
      copyValue(object.unserializableValue() || object.value);
      return;
    }
    const indent = moduleSetting<string>('text-editor-indent').get();
    // The function runs in the app with the object as `this`. It can't reach anything in this
    // module, so subtype and indent go along as an argument.
    copyValue(await object.callFunctionJSON(textForClipboard, [{value: {subtype: object.subtype, indent}}]));
  }

  addBinding(params: Protocol.Runtime.AddBindingRequest): ReturnType<RuntimeApi['invoke_addBinding']> {
    return this.agent.invoke_addBinding(params);
  }

  removeBinding(params: Protocol.Runtime.RemoveBindingRequest): ReturnType<RuntimeApi['invoke_removeBinding']> {
    return this.agent.invoke_removeBinding(params);
  }

  bindingCalled(event: Protocol.Runtime.BindingCalledEvent): void {
    this.dispatchEventToListeners('BindingCalled', event);
  }

  exceptionThrown(timestamp: number, details: Protocol.Runtime.ExceptionDetails): void {
    this.dispatchEventToListeners('ExceptionThrown', {timestamp, details});
  }

  exceptionRevoked(exceptionId: number): void {
    this.dispatchEventToListeners('ExceptionRevoked', exceptionId);
  }

  consoleAPICalled(
    type: string,
    args: Protocol.Runtime.RemoteObject[],
    executionContextId: number,
    timestamp: number,
    stackTrace?: Protocol.Runtime.StackTrace,
    context?: string,
    entryNumber?: number,
  ): void {
    const call = {type, args, executionContextId, timestamp, stackTrace, context, entryNumber};
    this.dispatchEventToListeners('ConsoleAPICalled', call);
  }

  /** 0 if the script is unknown. */
  executionContextIdForScriptId(scriptId: string): number {
    return this.debuggerModel().scriptForId(scriptId)?.executionContextId ?? 0;
  }

  executionContextForStackTrace(stackTrace: Protocol.Runtime.StackTrace): number {
    // A trace may have no frames of its own and only point to the asynchronous call that led to
    // it. With `callFrames: []` and a parent whose top frame is in a script of context 3, the
    // result is 3. If no trace in the chain has frames, it is 0.
    let trace: Protocol.Runtime.StackTrace | undefined = stackTrace;
    while (trace && !trace.callFrames.length) {
      trace = trace.parent;
    }
    return trace ? this.executionContextIdForScriptId(trace.callFrames[0].scriptId) : 0;
  }

  async getExceptionDetails(errorObjectId: string): Promise<Protocol.Runtime.ExceptionDetails | undefined> {
    const response = await this.agent.invoke_getExceptionDetails({errorObjectId});
    return response.getError() ? undefined : response.exceptionDetails;
  }
}

/** Passes the Runtime events of one target to its model. */
export class RuntimeDispatcher implements Dispatcher {
  readonly #model: RuntimeModel;

  constructor(model: RuntimeModel) {
    this.#model = model;
  }

  executionContextCreated({context}: Protocol.Runtime.ExecutionContextCreatedEvent): void {
    this.#model.executionContextCreated(context);
  }

  executionContextDestroyed({executionContextId}: Protocol.Runtime.ExecutionContextDestroyedEvent): void {
    this.#model.executionContextDestroyed(executionContextId);
  }

  executionContextsCleared(): void {
    this.#model.executionContextsCleared();
  }

  exceptionThrown({timestamp, exceptionDetails}: Protocol.Runtime.ExceptionThrownEvent): void {
    this.#model.exceptionThrown(timestamp, exceptionDetails);
  }

  exceptionRevoked({exceptionId}: Protocol.Runtime.ExceptionRevokedEvent): void {
    this.#model.exceptionRevoked(exceptionId);
  }

  consoleAPICalled(event: Protocol.Runtime.ConsoleAPICalledEvent & {entryNumber?: number}): void {
    // `entryNumber` isn't in the protocol's type, hence the wider parameter. It is undefined for
    // targets that don't send it.
    const {args, executionContextId, timestamp, stackTrace, context, entryNumber} = event;
    // Apps may report a value of any type here.
    const type = typeof event.type === 'string' ? event.type : 'log';
    this.#model.consoleAPICalled(type, args, executionContextId, timestamp, stackTrace, context, entryNumber);
  }

  inspectRequested({object, hints, executionContextId}: Protocol.Runtime.InspectRequestedEvent): void {
    // Not awaited: revealing or copying may take a while, and later events needn't wait for it.
    void this.#model.inspectRequested(object, hints, executionContextId);
  }

  bindingCalled(event: Protocol.Runtime.BindingCalledEvent): void {
    this.#model.bindingCalled(event);
  }
}

/** If all characters of a name fit into bytes, the runtime reports those beyond ASCII 0xff00 too high. */
function readableName(name: string): string {
  return /^[\0-\x7f]*[\uffa0-\uffff][\0-\x7f\uffa0-\uffff]*$/.test(name)
    ? name.replace(/[\uffa0-\uffff]/g, character => String.fromCharCode(character.charCodeAt(0) - 0xff00))
    : name;
}

function copyValue(value: unknown): void {
  // Null and undefined leave the clipboard as it is, whereas 0, false and an empty string are
  // copied.
  if (value !== null && value !== undefined) {
    void InspectorFrontendHostInstance.copyText(String(value));
  }
}

/** Runs in the app. */
function textForClipboard(this: unknown, {subtype, indent}: {subtype?: string; indent: string}): string | undefined {
  // Only elements have `outerHTML`. Other nodes, such as text, give undefined, and then
  // `copyValue()` copies nothing.
  if (subtype === 'node') {
    return this instanceof Element ? this.outerHTML : undefined;
  }
  if (subtype && typeof this === 'undefined') {
    return subtype;
  }
  // Cycles and BigInts make `JSON.stringify` throw. The plain string form, such as `[object
  // Object]`, is then better than no text.
  try {
    return JSON.stringify(this, null, indent);
  } catch {
    return String(this);
  }
}
