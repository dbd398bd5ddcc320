/*
 * Leads from a breakpoint location to its editor in a fixed order: the place is shown, a visible
 * source frame finishes loading, and only then the file's plugin is asked to edit the breakpoint.
 */
import type {Revealer} from '#core/common/registration/Revealer.ts';
import type {BreakpointLocation} from '#models/breakpoints/BreakpointManager.ts';
import {SourcesPanel} from '../SourcesPanel.ts';
import {BreakpointsSidebarController} from './breakpoints/BreakpointsSidebarController.ts';
import {DebuggerPlugin} from './editor/DebuggerPlugin.ts';

/** Shows a breakpoint's file and opens the dialog for its condition. */
export class BreakpointLocationRevealer implements Revealer<BreakpointLocation> {
  async reveal(location: BreakpointLocation, omitFocus?: boolean): Promise<void> {
    const panel = SourcesPanel.instance();
    const {uiSourceCode} = location.uiLocation;
    await panel.showUILocation(location.uiLocation, omitFocus);
    const frame = panel.sourcesView().currentSourceFrame();
    if (frame?.isShowing()) {
      await frame.whenLoaded();
    }
    const plugin = DebuggerPlugin.forFile(uiSourceCode);
    if (plugin) {
      plugin.editBreakpointLocation(location);
    } else {
      // Without a plugin no editor opens that could report its end, so the sidebar is told here.
      BreakpointsSidebarController.instance().breakpointEditFinished(location.breakpoint, false);
    }
  }
}
