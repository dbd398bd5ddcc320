import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Size} from '#ui/legacy/dom/Geometry.ts';
import type {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import styles from './duzovirariDialog.css?inline';

/** Sets up a dialog of an audit, which only its own buttons can close. */
export function prepareAuditDialog(dialog: Dialog): HTMLElement {
  dialog.setDimmed(true);
  dialog.setCloseOnEscape(false);
  dialog.setOutsideClickCallback(event => event.consume(true));
  dialog.setSizeBehavior('SetExactWidthMaxHeight');
  dialog.setMaxContentSize(new Size(500, 400));
  const root = createShadowRootWithCoreStyles(dialog.contentElement, {cssFile: styles});
  return root.createChild('div', 'duzovirari-view');
}
