import type {Location as RawLocation, LocationRange as RawLocationRange} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';

/** One layer of the mapping between positions in scripts and in workspace files. */
export interface DebuggerSourceMapping {
  rawLocationToUILocation(rawLocation: RawLocation): UILocation | null;
  uiLocationToRawLocations(uiSourceCode: UISourceCode, lineNumber: number, columnNumber?: number): RawLocation[];
  /** Null if the file doesn't belong to this layer. */
  uiLocationRangeToRawLocationRanges(uiSourceCode: UISourceCode, textRange: TextRange): RawLocationRange[] | null;
}

/** The owner of a layer. A layer must call this after every change that can move positions in a script. */
export interface ScriptLocationUpdater {
  updateLocations(script: Script): Promise<void>;
}

/** Converts a position in the script's own text to a raw location. */
export function rawLocationInScript(script: Script, lineNumber: number, columnNumber = 0): RawLocation {
  const raw = script.relativeLocationToRawLocation({lineNumber, columnNumber});
  // An unbounded range ends at the largest number that the protocol accepts.
  return script.debuggerModel.createRawLocation(script, Math.min(raw.lineNumber, 2 ** 31 - 1), raw.columnNumber);
}

/** Converts a range in the script's own text to a raw range. */
export function rawRangeInScript(script: Script, range: TextRange): RawLocationRange {
  return {
    start: rawLocationInScript(script, range.startLine, range.startColumn),
    end: rawLocationInScript(script, range.endLine, range.endColumn),
  };
}

/** A raw range with the same numbers. */
export function rawRange(script: Script, range: TextRange): RawLocationRange {
  return {
    start: script.debuggerModel.createRawLocation(script, range.startLine, range.startColumn),
    end: script.debuggerModel.createRawLocation(script, range.endLine, range.endColumn),
  };
}
