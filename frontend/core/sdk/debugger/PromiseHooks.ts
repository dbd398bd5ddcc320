import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import type {CallFrame} from './CallFrame.ts';

/**
 * Node runs this module for every promise while a debugger follows asynchronous calls. The debugger doesn't apply the
 * ignore list to it.
 */
const PROMISE_HOOKS = 'node:internal/async_hooks';

/** Leads the debugger out of Node's promise hooks, unless the user has stepped into one from another. */
export class PromiseHooks {
  readonly #model: DebuggerModel;
  /** Set while a step goes from the program's code into the next function. */
  #stepInto: Protocol.Debugger.StepIntoRequest | null = null;

  constructor(model: DebuggerModel) {
    this.#model = model;
  }

  /** To be called with each step into a function, and the frame that it starts from. */
  follow(request: Protocol.Debugger.StepIntoRequest, start: CallFrame | undefined): void {
    this.#stepInto = start?.script.sourceURL === PROMISE_HOOKS ? null : request;
  }

  /** To be called when the runtime has stopped. Returns true if it goes on from a hook to where the user should be. */
  leave(event: Protocol.Debugger.PausedEvent): boolean {
    return this.#leaveStep(event) || this.#leaveUnfinishedObject(event);
  }

  /**
   * If a step into the program's code has reached a promise hook instead, it goes on to where it leads. Between two tasks
   * there are too many hooks to go through all of them.
   */
  #leaveStep({callFrames, reason, hitBreakpoints}: Protocol.Debugger.PausedEvent): boolean {
    // With --inspect-brk, the process stops at its start as if it had stepped into the program.
    const request = reason === 'Break on start' ? {} : this.#stepInto;
    this.#stepInto = null;
    const urls = callFrames.map(frame => this.#urlOf(frame));
    const caller = urls.find(url => url !== PROMISE_HOOKS);
    const isStep = ['step', 'other', 'Break on start'].includes(reason) && !hitBreakpoints?.length;
    if (!request || !isStep || urls[0] !== PROMISE_HOOKS || (caller ?? 'node:').startsWith('node:')) {
      return false;
    }
    const {agent} = this.#model;
    this.#stepInto = request;
    // Only from the end of the hook's function, a step into the next one leads back to the program.
    void (callFrames[0].returnValue ? agent.invoke_stepInto(request) : agent.invoke_stepOver({}));
    return true;
  }

  /**
   * Node calls this function with an object that it is still making, such as a server's next connection. Reading that one
   * to show the scope would crash the process, so the pause comes right behind the function.
   */
  #leaveUnfinishedObject({callFrames: [frame]}: Protocol.Debugger.PausedEvent): boolean {
    const isThere = frame?.functionName === 'emitInitNative' && this.#urlOf(frame) === PROMISE_HOOKS;
    if (isThere) {
      void this.#model.agent.invoke_stepOut();
    }
    return isThere;
  }

  #urlOf({location}: Protocol.Debugger.CallFrame): string | undefined {
    return this.#model.scriptForId(location.scriptId)?.sourceURL;
  }
}
