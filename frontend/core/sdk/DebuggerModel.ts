/*
 * Enables the debugger domain of a target and answers what other models ask about it. Construction
 * sends the enable command, and once that succeeds the model counts as ready and says so by an
 * event. Pausing and setting a variable also go to the target. The questions about paused state,
 * call frames, functions and scripts get fixed answers, so callers see a debugger that is never
 * paused.
 */
import type {DebuggerApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ExecutionContext} from './ExecutionContext.ts';
import {RuntimeModel} from './ids.ts';
import type {RemoteObject} from './RemoteObject.ts';
import type {EvaluationOptions, EvaluationResult} from './RuntimeModel.ts';
import {SDKModel} from './SDKModel.ts';
import type {Target} from './Target.ts';

// STOPGAP: only what the other models need so that pages start. To be replaced whole.

export const COND_BREAKPOINT_SOURCE_URL = 'debugger://breakpoint';
export const LOGPOINT_SOURCE_URL = 'debugger://logpoint';

export interface Location {
  scriptId: string;
  lineNumber: number;
  columnNumber: number;
  /**
   * Null for every location that this model creates.
   */
  script(): {contentURL(): string} | null;
}

export interface FunctionDetails {
  location: Location | null;
  functionName: string;
}

export interface EventTypes {
  DebuggerPaused: DebuggerModel;
  DebuggerIsReadyToPause: DebuggerModel;
  GlobalObjectCleared: DebuggerModel;
}

export class DebuggerModel extends SDKModel<EventTypes> {
  static readonly modelName = 'DebuggerModel';
  readonly #agent: DebuggerApi;
  /**
   * Stays null until the target has answered the enable command without an error; isReadyToPause()
   * rests on it.
   */
  #debuggerId: string | null = null;

  constructor(target: Target) {
    super(target);
    this.#agent = target.debuggerAgent();
    // The constructor does not wait for the answer, so a new model is not ready yet. After an
    // error the id stays null and no event follows.
    void this.#agent.invoke_enable({}).then(response => {
      if (!response.getError()) {
        // Set before the event, so that listeners already find isReadyToPause() true. Whoever
        // subscribes later gets no event and has to ask that method.
        this.#debuggerId = response.debuggerId;
        this.dispatchEventToListeners('DebuggerIsReadyToPause', this);
      }
    });
  }

  runtimeModel(): RuntimeModel {
    // The key comes from `ids.ts`; RuntimeModel.ts is imported for its types only and is not
    // loaded from here. The cast relies on the target having that model.
    return this.target().model(RuntimeModel) as RuntimeModel;
  }

  isReadyToPause(): boolean {
    return this.#debuggerId !== null;
  }

  pause(): void {
    void this.#agent.invoke_pause();
  }

  debuggerPausedDetails(): object | null {
    return null;
  }

  selectedCallFrame(): null {
    return null;
  }

  async evaluateOnSelectedCallFrame(_options: EvaluationOptions): Promise<EvaluationResult> {
    // As the method is async, callers get a rejected promise, not an exception at the call.
    throw new Error('No call frame selected');
  }

  async functionDetailsPromise(_remoteObject: RemoteObject): Promise<FunctionDetails | null> {
    return null;
  }

  /**
   * Resolves to the error text if the target refuses, and to undefined on success, so callers must
   * look at the result.
   */
  async setVariableValue(
    scopeNumber: number,
    variableName: string,
    newValue: Protocol.Runtime.CallArgument,
    callFrameId: string,
  ): Promise<string | undefined> {
    const response = await this.#agent.invoke_setVariableValue({scopeNumber, variableName, newValue, callFrameId});
    return response.getError();
  }

  /**
   * Only bundles the numbers; whether such a script or place exists is not checked.
   */
  createRawLocationByScriptId(scriptId: string, lineNumber: number, columnNumber = 0): Location {
    return {scriptId, lineNumber, columnNumber, script: () => null};
  }

  scriptForId(_scriptId: string): {executionContextId: number} | null {
    return null;
  }

  executionContextDestroyed(_executionContext: ExecutionContext): void {}

  globalObjectCleared(): void {
    this.dispatchEventToListeners('GlobalObjectCleared', this);
  }
}
