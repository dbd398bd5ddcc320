/*
 * Passes the three zoom actions on to the host, which does the actual zooming.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';

export class ZoomActionDelegate implements ActionDelegate {
  handleAction(_context: Context, actionId: string): boolean {
    // In hosted mode even the zoom ids return false, so the action counts as not handled and the
    // host is not called.
    if (InspectorFrontendHostInstance.isHostedMode()) {
      return false;
    }
    switch (actionId) {
      case 'main.zoom-in':
        InspectorFrontendHostInstance.zoomIn();
        return true;
      case 'main.zoom-out':
        InspectorFrontendHostInstance.zoomOut();
        return true;
      case 'main.zoom-reset':
        InspectorFrontendHostInstance.resetZoom();
        return true;
    }
    return false;
  }
}
