import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {DockController} from '#ui/legacy/views/DockController.ts';

/** Loads the whole inspector anew, docked where that is possible. */
export function reload(): void {
  if (DockController.instance().canDock() && DockController.instance().dockSide() === 'undocked') {
    InspectorFrontendHostInstance.setIsDocked(true, () => {});
  }
  InspectorFrontendHostInstance.reattach(() => window.location.reload());
}
