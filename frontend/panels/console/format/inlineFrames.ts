/*
 * Looks up the script behind a URL and asks the language plugins which functions are inlined at a
 * position, giving an empty list whenever a step finds nothing.
 */
import type {DebuggerModel} from '#core/sdk/ids.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';

/** The functions that a compiler has merged into this frame, if a language plugin knows them. */
export async function getInlineFrames(
  debuggerModel: DebuggerModel,
  url: string,
  lineNumber = 0,
  columnNumber?: number,
): Promise<{frames: Array<{name: string}>}> {
  // Checked first so that this lookup doesn't depend on a binding that was never set up.
  if (!DebuggerWorkspaceBinding.hasInstance()) {
    return {frames: []};
  }
  const binding = DebuggerWorkspaceBinding.instance();
  const files = binding.resourceMapping.workspace.projects().flatMap(project => project.uiSourceCodeForURL(url) ?? []);
  // Several projects may know the URL; the first script found is used.
  const [script] = files.flatMap(file => binding.scriptsForUISourceCode(file));
  const info =
    script &&
    (await binding.pluginManager.getFunctionInfo(
      script,
      debuggerModel.createRawLocation(script, lineNumber, columnNumber),
    ));
  return {frames: info?.frames ?? []};
}
