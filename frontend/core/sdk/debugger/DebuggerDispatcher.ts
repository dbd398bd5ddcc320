/*
 * Forwards the runtime's debugger events to the model, which holds all the state. Each handler
 * asks whether the debugger is enabled at that moment, so events that arrive before or after that
 * time change nothing.
 */
import type {DebuggerDispatcher as Dispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';

/** Passes the Debugger events of one target to its model while the model is enabled. */
export class DebuggerDispatcher implements Dispatcher {
  readonly #model: DebuggerModel;

  constructor(model: DebuggerModel) {
    this.#model = model;
  }

  paused(event: Protocol.Debugger.PausedEvent): void {
    if (this.#model.debuggerEnabled()) {
      // The model handles a pause asynchronously and nobody waits for it here, so `resumed` can
      // arrive before the pause has been shown.
      void this.#model.pausedScript(event);
    }
  }

  resumed(): void {
    if (this.#model.debuggerEnabled()) {
      this.#model.resumedScript();
    }
  }

  scriptParsed(event: Protocol.Debugger.ScriptParsedEvent): void {
    if (this.#model.debuggerEnabled()) {
      this.#model.parsedScriptSource(event, false);
    }
  }

  scriptFailedToParse(event: Protocol.Debugger.ScriptFailedToParseEvent): void {
    if (this.#model.debuggerEnabled()) {
      // True marks a script with a syntax error. The model still gets to know it.
      this.#model.parsedScriptSource(event, true);
    }
  }

  breakpointResolved({breakpointId, location}: Protocol.Debugger.BreakpointResolvedEvent): void {
    if (this.#model.debuggerEnabled()) {
      this.#model.breakpointResolved(breakpointId, location);
    }
  }
}
