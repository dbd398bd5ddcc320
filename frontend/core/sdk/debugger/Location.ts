import {compare} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import type {IdScope} from '#core/sdk/target/IdScope.ts';
import type {DebuggerPausedDetails} from './DebuggerPausedDetails.ts';
import type {Script} from './Script.ts';

/** A position in a script. Lines and columns start at 0 and refer to the script's resource. */
export class Location {
  readonly debuggerModel: DebuggerModel;
  readonly scriptId: string;
  lineNumber: number;
  columnNumber: number;
  /** The index of the function if the compiler merged several into one frame; 0 for the frame itself. */
  readonly inlineFrameIndex: number;
  readonly #idScope: IdScope;

  constructor(
    debuggerModel: DebuggerModel,
    scriptId: string,
    lineNumber: number,
    columnNumber?: number | null,
    inlineFrameIndex?: number,
  ) {
    this.debuggerModel = debuggerModel;
    this.scriptId = scriptId;
    this.lineNumber = lineNumber;
    this.columnNumber = columnNumber || 0;
    this.inlineFrameIndex = inlineFrameIndex || 0;
    this.#idScope = debuggerModel.target().idScope();
  }

  static fromPayload(
    debuggerModel: DebuggerModel,
    {scriptId, lineNumber, columnNumber}: Protocol.Debugger.Location,
    inlineFrameIndex?: number,
  ): Location {
    return new Location(debuggerModel, scriptId, lineNumber, columnNumber, inlineFrameIndex);
  }

  payload(): Protocol.Debugger.Location {
    return {scriptId: this.scriptId, lineNumber: this.lineNumber, columnNumber: this.columnNumber};
  }

  script(): Script | null {
    return this.hasOutlivedPage() ? null : this.debuggerModel.scriptForId(this.scriptId);
  }

  /** Whether the page has given way to another. Then the id stands for another script, or for none. */
  hasOutlivedPage(): boolean {
    return !this.#idScope.isCurrent();
  }

  /** Whether it is in a file of a frame that has been removed. Only the script's own text can still be shown. */
  hasOutlivedFrame(): boolean {
    const script = this.script();
    return Boolean(script?.sourceURL && script.hasOutlivedFrame());
  }

  /** With a callback, a pause at this location is reported to the callback and not shown. */
  continueToLocation(pausedCallback?: () => void): void {
    if (pausedCallback) {
      this.debuggerModel.continueToLocationCallback = details => {
        const isHere = this.#isTopOf(details);
        if (isHere) {
          pausedCallback();
        }
        return isHere;
      };
    }
    void this.debuggerModel.agent.invoke_continueToLocation({location: this.payload(), targetCallFrames: 'current'});
  }

  #isTopOf({callFrames}: DebuggerPausedDetails): boolean {
    return callFrames.length > 0 && callFrames[0].location().id() === this.id();
  }

  id(): string {
    return [this.debuggerModel.target().id(), this.scriptId, this.lineNumber, this.columnNumber].join(':');
  }
}

/** A location where the backend can pause. */
export class BreakLocation extends Location {
  readonly type?: Protocol.Debugger.BreakLocationType;

  constructor(
    debuggerModel: DebuggerModel,
    {scriptId, lineNumber, columnNumber, type}: Protocol.Debugger.BreakLocation,
  ) {
    super(debuggerModel, scriptId, lineNumber, columnNumber);
    this.type = type;
  }
}

export interface LocationRange {
  start: Location;
  end: Location;
}

type ProtocolRange = Protocol.Debugger.LocationRange;
type ProtocolPosition = Protocol.Debugger.ScriptPosition;

function comparePositions(a: ProtocolPosition, b: ProtocolPosition): number {
  return a.lineNumber - b.lineNumber || a.columnNumber - b.columnNumber;
}

/** Joins ranges that overlap or touch. Sorts the given list in place. */
export function mergeLocationRanges(ranges: ProtocolRange[]): ProtocolRange[] {
  ranges.sort(
    (a, b) => compare(a.scriptId, b.scriptId) || comparePositions(a.start, b.start) || comparePositions(a.end, b.end),
  );
  const merged: ProtocolRange[] = [];
  for (const range of ranges) {
    const last = merged.at(-1);
    if (last?.scriptId !== range.scriptId || comparePositions(range.start, last.end) > 0) {
      merged.push(range);
    } else if (comparePositions(last.end, range.end) <= 0) {
      merged[merged.length - 1] = {...last, end: range.end};
    }
  }
  return merged;
}
