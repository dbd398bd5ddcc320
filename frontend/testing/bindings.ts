import {afterEach} from 'vitest';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {NetworkProjectManager} from '#models/bindings/NetworkProject.ts';
import {ResourceMapping} from '#models/bindings/ResourceMapping.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

/**
 * Binds targets to the workspace as a page does at its start. Call it after the settings are made and the models are
 * registered, and before there is a target. Every test starts without bindings.
 */
export function createBindings(workspace = WorkspaceImpl.instance({forceNew: true})) {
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

export type Bindings = ReturnType<typeof createBindings>;

afterEach(() => {
  CSSWorkspaceBinding.removeInstance();
  DebuggerWorkspaceBinding.removeInstance();
  IgnoreListManager.removeInstance();
  BreakpointManager.removeInstance();
});
