import type {Script} from '#core/sdk/debugger/Script.ts';
import {DefaultScriptMapping} from '#models/bindings/DefaultScriptMapping.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';

// The "VM" file of an inline script has another name on every load. Its breakpoints are therefore stored with the URL
// of the document, and with positions in the document.

/** The inline script that the file shows alone, if it does. */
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

/** Whether a position of the document lies in the script; always, without one. */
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
