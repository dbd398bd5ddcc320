import type * as Protocol from '#core/protocol_client/protocol.ts';

/** A function in the call tree of a profile. A function has one node for each call path that leads to it. */
export class ProfileNode {
  /** The call frame as the runtime reports it. */
  readonly callFrame: Protocol.Runtime.CallFrame;
  /** Equal for all nodes of the same function. */
  readonly callUID: string;
  id = 0;
  /** The time or memory used by the function itself, depending on the profile. */
  self = 0;
  /** Includes everything used by the functions that it called. */
  total = 0;
  /** 0 for the outermost functions, which are the children of the root. */
  depth = 0;
  parent: ProfileNode | null = null;
  children: ProfileNode[] = [];
  /** Why the engine couldn't optimise the function. */
  deoptReason?: string | null;
  /** The number of samples for each line of the function. */
  positionTicks?: Protocol.Profiler.PositionTickInfo[];
  #functionName: string | null = null;

  constructor(callFrame: Protocol.Runtime.CallFrame) {
    this.callFrame = callFrame;
    const {functionName, scriptId, lineNumber, columnNumber} = callFrame;
    this.callUID = `${functionName}@${scriptId}:${lineNumber}:${columnNumber}`;
  }

  get functionName(): string {
    return this.#functionName ?? this.callFrame.functionName;
  }

  /** Sets the function's original name. Null restores the runtime's name. */
  setFunctionName(name: string | null): void {
    this.#functionName = name;
  }

  get scriptId(): string {
    return String(this.callFrame.scriptId);
  }

  get url(): string {
    return this.callFrame.url;
  }

  get lineNumber(): number {
    return this.callFrame.lineNumber;
  }

  get columnNumber(): number {
    return this.callFrame.columnNumber;
  }
}
