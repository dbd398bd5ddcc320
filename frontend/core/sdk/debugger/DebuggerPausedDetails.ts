/*
 * Turns the raw data of a pause into the objects that the debugger works with. The constructor
 * does all of it: it copies the plain values, shortens the chain of asynchronous stacks and builds
 * the call frames, which also receive the thrown value if there is one.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {CallFrame} from './CallFrame.ts';

/** The reason and the stack of one pause. */
export class DebuggerPausedDetails {
  readonly debuggerModel: DebuggerModel;
  /** Top frame first. */
  callFrames: CallFrame[];
  readonly reason: Protocol.Debugger.PausedEventReason;
  /** More information about the reason, depending on its kind. */
  readonly auxData?: Record<string, unknown>;
  readonly breakpointIds: string[];
  readonly asyncStackTrace?: Protocol.Runtime.StackTrace;
  readonly asyncStackTraceId?: Protocol.Runtime.StackTraceId;

  constructor(
    debuggerModel: DebuggerModel,
    callFrames: Protocol.Debugger.CallFrame[],
    reason: Protocol.Debugger.PausedEventReason,
    auxData: Record<string, unknown> | undefined,
    breakpointIds: string[],
    asyncStackTrace?: Protocol.Runtime.StackTrace,
    asyncStackTraceId?: Protocol.Runtime.StackTraceId,
  ) {
    this.debuggerModel = debuggerModel;
    this.reason = reason;
    this.auxData = auxData;
    this.breakpointIds = breakpointIds;
    this.asyncStackTrace = asyncStackTrace && this.cleanRedundantFrames(asyncStackTrace);
    this.asyncStackTraceId = asyncStackTraceId;
    // Comes after the other assignments because `exception()` reads `debuggerModel`, `reason` and
    // `auxData` from this object.
    this.callFrames = CallFrame.fromPayloadArray(debuggerModel, callFrames, this.exception());
  }

  /**
   * For these two reasons `auxData` is itself the description of the thrown value, so it can be
   * wrapped directly.
   */
  exception(): RemoteObject | null {
    return this.reason === 'exception' || this.reason === 'promiseRejection'
      ? this.debuggerModel.runtimeModel().createRemoteObject(this.auxData as unknown as Protocol.Runtime.RemoteObject)
      : null;
  }

  /** Removes traces without frames from the chain, except for the first one. */
  cleanRedundantFrames(asyncStackTrace: Protocol.Runtime.StackTrace): Protocol.Runtime.StackTrace {
    // Relinks the given objects in place. With A, B (empty), C (empty), D, `last` stays at A while
    // B and C are dropped, then moves to D and the loop ends.
    let last = asyncStackTrace;
    while (last.parent) {
      if (last.parent.callFrames.length) {
        last = last.parent;
      } else {
        last.parent = last.parent.parent;
      }
    }
    return asyncStackTrace;
  }
}
