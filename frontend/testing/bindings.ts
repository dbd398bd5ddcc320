import {afterEach} from 'vitest';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {bindWorkspace} from './bindWorkspace.ts';

/**
 * Binds targets to the workspace as a page does at its start. Call it after the settings are made and the models are
 * registered, and before there is a target. Every test starts without bindings.
 */
export function createBindings(workspace = WorkspaceImpl.instance({forceNew: true})) {
  return bindWorkspace(workspace);
}

export type Bindings = ReturnType<typeof createBindings>;

afterEach(() => {
  CSSWorkspaceBinding.removeInstance();
  DebuggerWorkspaceBinding.removeInstance();
  IgnoreListManager.removeInstance();
  BreakpointManager.removeInstance();
});
