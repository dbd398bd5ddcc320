/*
 * Reveals a position in a file straight away if the workspace has the file, and otherwise listens
 * for added files until one has exactly the same URL.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import type {EventTypes} from '#core/host/InspectorFrontendHostAPI.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

/** Shows a place that the host names, as soon as its file is known. */
export function revealSourceLine({url, lineNumber, columnNumber}: EventTypes['revealSourceLine']): void {
  const workspace = WorkspaceImpl.instance();
  const show = (uiSourceCode: UISourceCode) => void reveal(uiSourceCode.uiLocation(lineNumber, columnNumber));
  const known = workspace.uiSourceCodeForURL(url);
  if (known) {
    show(known);
    return;
  }
  const listener = ({data: uiSourceCode}: {data: UISourceCode}): void => {
    if (uiSourceCode.url() === url) {
      // Removed before showing, so that another project adding the same URL later doesn't move the
      // user again.
      workspace.removeEventListener('UISourceCodeAdded', listener);
      show(uiSourceCode);
    }
  };
  workspace.addEventListener('UISourceCodeAdded', listener);
}
