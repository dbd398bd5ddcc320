import type * as Protocol from '#core/protocol_client/protocol.ts';

/** A function in a profile's tree of calls: one node for each way of getting to it. */
export class ProfileNode {
  /** As the runtime tells it. */
  readonly callFrame: Protocol.Runtime.CallFrame;
  /** The same for all nodes of one function. */
  readonly callUID: string;
  id = 0;
  /** What was spent in the function itself: time or memory, as the profile has it. */
  self = 0;
  /** With what was spent in all that it called. */
  total = 0;
  /** 0 for the outermost functions, which lie right below the root. */
  depth = 0;
  parent: ProfileNode | null = null;
  children: ProfileNode[] = [];
  /** Why the engine can't run the function at its fastest. */
  deoptReason?: string | null;
  /** How many samples hit each line of the function. */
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

  /** Names the function as its source does; null gives back the runtime's name. */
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
