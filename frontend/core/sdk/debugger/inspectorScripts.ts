/** The URL of the scripts that the inspector itself adds to pages. */
const SOURCE_URL = 'debugger://inspector';

export const INSPECTOR_SCRIPT_PATTERN = `^${SOURCE_URL}$`;

/** Marks a script of the inspector, so that the debugger never stops in it. */
export function asInspectorScript(source: string): string {
  return `${source}\n//# sourceURL=${SOURCE_URL}`;
}

export function isInspectorScript(sourceURL: string): boolean {
  return sourceURL === SOURCE_URL;
}
