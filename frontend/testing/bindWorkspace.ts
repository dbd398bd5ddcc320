import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {NetworkProjectManager} from '#models/bindings/NetworkProject.ts';
import {PresentationConsoleMessageManager} from '#models/bindings/PresentationConsoleMessageHelper.ts';
import {ResourceMapping} from '#models/bindings/ResourceMapping.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {parseMappedScript} from './scripts.ts';

/** Binds targets to the workspace as a page does at its start. Needs no test runner, so measurements can use it. */
export function bindWorkspace(workspace = WorkspaceImpl.instance()) {
  const targetManager = TargetManager.instance();
  NetworkProjectManager.instance({forceNew: true});
  const resourceMapping = new ResourceMapping(targetManager, workspace);
  const cssWorkspaceBinding = CSSWorkspaceBinding.instance({forceNew: true, resourceMapping, targetManager});
  const debuggerWorkspaceBinding = DebuggerWorkspaceBinding.instance({forceNew: true, resourceMapping, targetManager});
  const options = {forceNew: true, targetManager, workspace, debuggerWorkspaceBinding};
  const breakpointManager = BreakpointManager.instance(options);
  const ignoreListManager = IgnoreListManager.instance(options);
  return {
    workspace,
    resourceMapping,
    cssWorkspaceBinding,
    debuggerWorkspaceBinding,
    breakpointManager,
    ignoreListManager,
  };
}

/** Makes the links of a scripted target live, and gives a stack in a script of it that has a source map. @public */
export async function bindWithStack(target: Target): Promise<Protocol.Runtime.StackTrace> {
  bindWorkspace();
  new PresentationConsoleMessageManager();
  const names = ['cart', 'shop', 'main'];
  const {scriptId, sourceURL: url} = await parseMappedScript(
    target,
    'https://shop.example/app.js',
    names.map(name => `${name}.ts`),
  );
  return {
    callFrames: names.map((functionName, lineNumber) => ({functionName, scriptId, url, lineNumber, columnNumber: 0})),
  };
}
