/*
 * Represents one function of a paused stack by joining the payload of the protocol with its script
 * and the debugger model. `fromPayloadArray` builds the frames of a pause, and the constructor
 * derives locations, scopes and the return value from the payload at once. Whatever needs the
 * running app goes through the model's agent with the id of the frame, so it works only while that
 * pause lasts. Values come back as remote objects of the runtime model. `evaluate` lets a callback
 * of the model answer first, and `readVariables` builds on it.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import type {PageResourceLoadInitiator} from '#core/sdk/page/PageResourceLoader.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {EvaluationOptions, EvaluationResult} from '#core/sdk/runtime/RuntimeModel.ts';
import {Location} from './Location.ts';
import {Scope} from './Scope.ts';
import type {Script} from './Script.ts';

/**
 * Only names that match may become part of the code that `readVariables` runs. `$el` and `größe`
 * pass, while `a.b`, `x()` and the empty string don't.
 */
const IDENTIFIER = /^[\p{ID_Start}$_][\p{ID_Continue}$\u200C\u200D]*$/u;

/** Why a frame can't be shown in its source. */
export interface MissingDebugInfoDetails {
  details: string;
  /** The files that contain the missing information. */
  resources: Array<{resourceUrl: string; initiator: PageResourceLoadInitiator}>;
}

/** A function on a paused stack, or one of several functions that the compiler merged into one. */
export class CallFrame {
  readonly debuggerModel: DebuggerModel;
  readonly script: Script;
  readonly payload: Protocol.Debugger.CallFrame;
  readonly inlineFrameIndex: number;
  readonly functionName: string;
  /** The value that was thrown, if the pause is due to an exception. */
  readonly exception: RemoteObject | null;
  readonly canBeRestarted: boolean;
  missingDebugInfoDetails: MissingDebugInfoDetails | null = null;
  readonly #location: Location;
  readonly #functionLocation: Location | null;
  readonly #scopeChain: Scope[];
  /**
   * Null unless the function is about to return. `setReturnValue` replaces it once the runtime has
   * accepted a new value.
   */
  #returnValue: RemoteObject | null;

  constructor(
    debuggerModel: DebuggerModel,
    script: Script,
    payload: Protocol.Debugger.CallFrame,
    inlineFrameIndex?: number,
    functionName?: string,
    exception: RemoteObject | null = null,
  ) {
    this.debuggerModel = debuggerModel;
    this.script = script;
    this.payload = payload;
    this.inlineFrameIndex = inlineFrameIndex || 0;
    this.functionName = functionName || payload.functionName;
    this.exception = exception;
    this.canBeRestarted = Boolean(payload.canBeRestarted);
    this.#location = Location.fromPayload(debuggerModel, payload.location, inlineFrameIndex);
    this.#functionLocation = payload.functionLocation
      ? Location.fromPayload(debuggerModel, payload.functionLocation)
      : null;
    // Each scope gets this unfinished frame and its position in the payload's chain. The fields
    // above have to be set by then, and the order of the chain must stay as it is.
    this.#scopeChain = payload.scopeChain.map((_, ordinal) => new Scope(this, ordinal));
    this.#returnValue = payload.returnValue
      ? debuggerModel.runtimeModel().createRemoteObject(payload.returnValue)
      : null;
  }

  /** Frames of unknown scripts are left out. */
  static fromPayloadArray(
    debuggerModel: DebuggerModel,
    callFrames: Protocol.Debugger.CallFrame[],
    exception: RemoteObject | null,
  ): CallFrame[] {
    // The index counts the frames of the payload, not those that are kept. If the script of the
    // first one is unknown, the next frame has index 1 and gets null, so the exception is never
    // attributed to a function that didn't throw it.
    return callFrames.flatMap((payload, index) => {
      const script = debuggerModel.scriptForId(payload.location.scriptId);
      return script
        ? new CallFrame(debuggerModel, script, payload, undefined, undefined, index ? null : exception)
        : [];
    });
  }

  /** A copy of the frame for one of its inlined functions. With an empty name, it keeps the name of this frame. */
  createVirtualCallFrame(inlineFrameIndex: number, functionName: string): CallFrame {
    // The copy shares the payload and so the id. An evaluation on it runs in the same real frame.
    const {debuggerModel, script, payload, exception} = this;
    return new CallFrame(debuggerModel, script, payload, inlineFrameIndex, functionName, exception);
  }

  get id(): string {
    return this.payload.callFrameId;
  }

  getPayload(): Protocol.Debugger.CallFrame {
    return this.payload;
  }

  location(): Location {
    return this.#location;
  }

  functionLocation(): Location | null {
    return this.#functionLocation;
  }

  /** Starts with the innermost scope. */
  scopeChain(): Scope[] {
    return this.#scopeChain;
  }

  localScope(): Scope | null {
    // The chain starts with the innermost scope, so the search from the end finds the outermost
    // local one. For block, local, closure and global it returns the second. A frame without a
    // local scope gives null.
    return this.#scopeChain.findLast(scope => scope.type() === 'local') ?? null;
  }

  thisObject(): RemoteObject | null {
    const {this: thisObject} = this.payload;
    return thisObject ? this.debuggerModel.runtimeModel().createRemoteObject(thisObject) : null;
  }

  returnValue(): RemoteObject | null {
    return this.#returnValue;
  }

  /** Makes the function return the value of the expression. Returns null if that fails. */
  async setReturnValue(expression: string): Promise<RemoteObject | null> {
    // A frame that isn't returning has no value to replace, so nothing is sent.
    if (!this.#returnValue) {
      return null;
    }
    const {agent} = this.debuggerModel;
    const evaluation = await agent.invoke_evaluateOnCallFrame({
      callFrameId: this.id,
      expression,
      silent: true,
      objectGroup: 'backtrace',
    });
    // An expression that throws is still a successful reply, so the error of the protocol and the
    // exception are checked separately.
    if (evaluation.getError() || evaluation.exceptionDetails) {
      return null;
    }
    // This command names no frame, because the runtime applies it to the top one.
    const response = await agent.invoke_setReturnValue({newValue: evaluation.result});
    if (response.getError()) {
      return null;
    }
    // Changed only after the runtime has agreed. After a failure, the frame keeps showing the
    // former value.
    this.#returnValue = this.debuggerModel.runtimeModel().createRemoteObject(evaluation.result);
    return this.#returnValue;
  }

  async evaluate(options: EvaluationOptions): Promise<EvaluationResult> {
    // Without a callback, or if it has no answer, the runtime evaluates the expression.
    const answer = await this.debuggerModel.evaluateOnCallFrameCallback?.(this, options);
    if (answer) {
      return answer;
    }
    const response = await this.debuggerModel.agent.invoke_evaluateOnCallFrame({
      callFrameId: this.id,
      expression: options.expression,
      objectGroup: options.objectGroup,
      includeCommandLineAPI: options.includeCommandLineAPI,
      silent: options.silent,
      returnByValue: options.returnByValue,
      generatePreview: options.generatePreview,
      throwOnSideEffect: options.throwOnSideEffect,
      timeout: options.timeout,
    });
    // Only a failed command gives `error`. If the expression throws, the result is an object
    // together with `exceptionDetails`, so callers have to check both.
    const error = response.getError();
    if (error) {
      return {error};
    }
    const object = this.debuggerModel.runtimeModel().createRemoteObject(response.result);
    return {object, exceptionDetails: response.exceptionDetails};
  }

  /**
   * The current values of variables. Variables that can't be read, for example before their declaration, are left out.
   */
  async readVariables(names: readonly string[]): Promise<ReadonlyMap<string, RemoteObject>> {
    const readable = names.filter(name => IDENTIFIER.test(name));
    if (!readable.length) {
      return new Map();
    }
    // Each variable has a function of its own, so one that throws leaves only its own slot empty.
    // The functions stand outside the callback of `reduce`, so a variable called `index` or
    // `values` is still the one of the frame.
    const answer = await this.evaluate({
      expression: `[${readable.map(name => `() => ${name}`)}].reduce((values, read, index) => {
        try { values[index] = read(); } catch {}
        return values;
      }, {__proto__: null})`,
      objectGroup: 'backtrace',
      silent: true,
    });
    if ('error' in answer || answer.exceptionDetails) {
      return new Map();
    }
    const {properties} = await answer.object.getOwnProperties(true);
    // The property names are positions in `readable`, not in `names`. For `['a-b', 'x', 'y']` the
    // first name is dropped, so property `1` means `y`.
    return new Map(properties?.flatMap(({name, value}) => (value ? [[readable[Number(name)], value]] : [])));
  }

  async restart(): Promise<void> {
    // The assertion only logs and doesn't stop the command. Callers have to check `canBeRestarted`
    // first.
    console.assert(this.canBeRestarted, 'This frame can not be restarted.');
    await this.debuggerModel.agent.invoke_restartFrame({callFrameId: this.id, mode: 'StepInto'});
  }
}
