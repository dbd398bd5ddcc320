import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import type {EvaluationOptions, EvaluationResult, RuntimeModel} from './RuntimeModel.ts';

/** One global scope of a target in which code can run. */
export class ExecutionContext {
  /** Unique within the target. */
  readonly id: number;
  readonly uniqueId?: string;
  readonly name: string;
  readonly origin: string;
  readonly isDefault: boolean;
  readonly runtimeModel: RuntimeModel;
  readonly debuggerModel: DebuggerModel;
  readonly frameId?: string;
  #label = '';

  constructor(
    runtimeModel: RuntimeModel,
    id: number,
    uniqueId: string | undefined,
    name: string,
    origin: string,
    isDefault: boolean,
    frameId?: string,
  ) {
    this.id = id;
    this.uniqueId = uniqueId;
    this.name = name;
    this.origin = origin;
    this.isDefault = isDefault;
    this.runtimeModel = runtimeModel;
    this.debuggerModel = runtimeModel.debuggerModel();
    this.frameId = frameId;
    this.setLabelInternal('');
  }

  target(): Target {
    return this.runtimeModel.target();
  }

  /** Whether the inspector has made it for its own scripts. They don't see the page's variables. */
  get isOfInspector(): boolean {
    return !this.isDefault && /^(rorezuvu|duzovirari)/i.test(this.name);
  }

  /**
   * Sorts the contexts of an app's main part before those of its frames and workers. Within each target, the default
   * context comes first.
   */
  static comparator(a: ExecutionContext, b: ExecutionContext): number {
    const chainA = targetChain(a.target());
    const chainB = targetChain(b.target());
    let depth = 0;
    while (chainA[depth] && chainA[depth] === chainB[depth]) {
      depth++;
    }
    const targetA = chainA.at(depth);
    const targetB = chainB.at(depth);
    if (targetA && targetB) {
      return targetWeight(targetB) - targetWeight(targetA) || targetA.id().localeCompare(targetB.id());
    }
    if (targetA || targetB) {
      return targetA ? 1 : -1;
    }
    if (a.isDefault || b.isDefault) {
      return a.isDefault ? -1 : 1;
    }
    return a.name.localeCompare(b.name);
  }

  /** Evaluates in the selected call frame if the debugger is paused, otherwise in this context. */
  async evaluate(options: EvaluationOptions, userGesture: boolean, awaitPromise: boolean): Promise<EvaluationResult> {
    return this.debuggerModel.selectedCallFrame()
      ? this.debuggerModel.evaluateOnSelectedCallFrame(options)
      : this.evaluateGlobal(options, userGesture, awaitPromise);
  }

  async evaluateGlobal(
    options: EvaluationOptions,
    userGesture: boolean,
    awaitPromise: boolean,
  ): Promise<EvaluationResult> {
    options.expression ||= 'this';
    const response = await this.runtimeModel.agent.invoke_evaluate({
      // What the program doesn't run itself must not be where the user's last step ends.
      disableBreaks: options.silent,
      ...options,
      userGesture,
      awaitPromise,
      // Either would wait forever.
      ...(this.runtimeModel.hasEnded() && {awaitPromise: false, replMode: false}),
      ...(this.uniqueId ? {uniqueContextId: this.uniqueId} : {contextId: this.id}),
    });
    const error = response.getError();
    if (error) {
      console.error(error);
      return {error};
    }
    return this.#result(response);
  }

  globalObject(objectGroup: string, generatePreview: boolean): Promise<EvaluationResult> {
    return this.evaluateGlobal(
      {
        expression: 'this',
        objectGroup,
        includeCommandLineAPI: false,
        silent: true,
        returnByValue: false,
        generatePreview,
      },
      false,
      false,
    );
  }

  async callFunctionOn(
    options: Pick<
      Protocol.Runtime.CallFunctionOnRequest,
      'functionDeclaration' | 'returnByValue' | 'userGesture' | 'awaitPromise' | 'throwOnSideEffect' | 'arguments'
    >,
  ): Promise<EvaluationResult> {
    const response = await this.runtimeModel.agent.invoke_callFunctionOn({
      ...options,
      ...(this.uniqueId ? {uniqueContextId: this.uniqueId} : {executionContextId: this.id}),
    });
    const error = response.getError();
    return error ? {error} : this.#result(response);
  }

  #result({result, exceptionDetails}: Protocol.Runtime.EvaluateResponse): EvaluationResult {
    return {object: this.runtimeModel.createRemoteObject(result), exceptionDetails};
  }

  async globalLexicalScopeNames(): Promise<string[]> {
    const response = await this.runtimeModel.agent.invoke_globalLexicalScopeNames({executionContextId: this.id});
    return response.getError() ? [] : response.names;
  }

  label(): string {
    return this.#label;
  }

  setLabel(label: string): void {
    this.setLabelInternal(label);
    this.runtimeModel.dispatchEventToListeners('ExecutionContextChanged', this);
  }

  /** Doesn't announce the change. Without a text, uses the context's name or URL. */
  setLabelInternal(label: string): void {
    this.#label = label || this.name || (ParsedURL.fromString(this.origin)?.lastPathComponentWithFragment() ?? '');
  }
}

/** All targets from the topmost one down to this one. */
function targetChain(target: Target | null): Target[] {
  return target ? [...targetChain(target.parentTarget()), target] : [];
}

function targetWeight(target: Target): number {
  if (target.parentTarget()?.type() !== Type.FRAME) {
    return 5;
  }
  switch (target.type()) {
    case Type.FRAME:
      return 4;
    case Type.ServiceWorker:
      return 3;
    case Type.Worker:
    case Type.SHARED_WORKER:
      return 2;
    default:
      return 1;
  }
}
