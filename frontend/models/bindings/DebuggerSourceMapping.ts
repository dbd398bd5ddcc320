import type {Location as RawLocation, LocationRange as RawLocationRange} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';

/** One layer of the mapping between positions in scripts and positions in files of the workspace. */
export interface DebuggerSourceMapping {
  rawLocationToUILocation(rawLocation: RawLocation): UILocation | null;
  uiLocationToRawLocations(uiSourceCode: UISourceCode, lineNumber: number, columnNumber?: number): RawLocation[];
  /** Null for a file that this layer doesn't know. */
  uiLocationRangeToRawLocationRanges(uiSourceCode: UISourceCode, textRange: TextRange): RawLocationRange[] | null;
}

/** What a layer needs of its owner: it calls this after every change that can move a script's positions. */
export interface ScriptLocationUpdater {
  updateLocations(script: Script): Promise<void>;
}

/** The raw location of a position in the script's own text. */
export function rawLocationInScript(script: Script, lineNumber: number, columnNumber = 0): RawLocation {
  const raw = script.relativeLocationToRawLocation({lineNumber, columnNumber});
  // An unbounded range ends at the largest number that the protocol takes.
  return script.debuggerModel.createRawLocation(script, Math.min(raw.lineNumber, 2 ** 31 - 1), raw.columnNumber);
}

/** The raw range of a range in the script's own text. */
export function rawRangeInScript(script: Script, range: TextRange): RawLocationRange {
  return {
    start: rawLocationInScript(script, range.startLine, range.startColumn),
    end: rawLocationInScript(script, range.endLine, range.endColumn),
  };
}

/** The raw range with just these numbers. */
export function rawRange(script: Script, range: TextRange): RawLocationRange {
  return {
    start: script.debuggerModel.createRawLocation(script, range.startLine, range.startColumn),
    end: script.debuggerModel.createRawLocation(script, range.endLine, range.endColumn),
  };
}
