import type {Script} from '#core/sdk/debugger/Script.ts';
import {DefaultScriptMapping} from '#models/bindings/DefaultScriptMapping.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';

// The name of an inline script's "VM" file changes with every load. So its breakpoints are stored with the document's
// URL and with positions in the document.

/** The inline script if the file contains nothing else. */
export function getScriptForInlineUiSourceCode(uiSourceCode: UISourceCode): Script | null {
  const script = DefaultScriptMapping.scriptForUISourceCode(uiSourceCode);
  return script?.isInlineScript() && !script.hasSourceURL ? script : null;
}

export function breakpointURL(uiSourceCode: UISourceCode): string {
  return getScriptForInlineUiSourceCode(uiSourceCode)?.sourceURL ?? uiSourceCode.url();
}

export function breakpointLocationFromUiLocation({uiSourceCode, lineNumber, columnNumber}: UILocation): {
  lineNumber: number;
  columnNumber?: number;
} {
  const position = {lineNumber, columnNumber};
  return getScriptForInlineUiSourceCode(uiSourceCode)?.relativeLocationToRawLocation(position) ?? position;
}

export function uiLocationFromBreakpointLocation(
  uiSourceCode: UISourceCode,
  lineNumber: number,
  columnNumber?: number,
): UILocation {
  const stored = {lineNumber, columnNumber};
  const position = getScriptForInlineUiSourceCode(uiSourceCode)?.rawLocationToRelativeLocation(stored) ?? stored;
  return uiSourceCode.uiLocation(position.lineNumber, position.columnNumber);
}

/** Whether the script contains this position of the document. Always true without a script. */
export function isValidPositionInScript(
  lineNumber: number,
  columnNumber: number | undefined,
  script: Script | null,
): boolean {
  if (!script) {
    return true;
  }
  const {lineOffset, columnOffset, endLine, endColumn} = script;
  const isBefore =
    lineNumber < lineOffset || (lineNumber === lineOffset && (columnNumber ?? columnOffset) < columnOffset);
  const isAfter = lineNumber > endLine || (lineNumber === endLine && (!columnNumber || columnNumber >= endColumn));
  return !isBefore && !isAfter;
}
