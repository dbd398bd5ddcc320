/** The URL of the scripts that the inspector itself adds to pages. */
const SOURCE_URL = 'debugger://inspector';

export const INSPECTOR_SCRIPT_PATTERN = `^${SOURCE_URL}$`;

/**
 * Marks a script or function of the inspector, so that the debugger never stops in it: neither a pause that the user has
 * asked for nor the last step in the page's own code may end there.
 */
export function asInspectorScript(source: string): string {
  return `${source}\n//# sourceURL=${SOURCE_URL}\n`;
}

export function isInspectorScript(sourceURL: string): boolean {
  return sourceURL === SOURCE_URL;
}
