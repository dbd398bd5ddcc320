import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {ContextMenu, Provider} from '#ui/legacy/menus/ContextMenu.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';

const UIStrings = {
  openInElementsPanel: 'Open in Elements panel',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/ContextMenuProvider', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Adds "Open in Elements panel" to the menus of nodes in other views. Runs for every menu, so it doesn't load the
 * panel.
 */
export class ContextMenuProvider implements Provider {
  appendApplicableItems(_event: Event, menu: ContextMenu, object: unknown): void {
    const panel = ViewManager.instance().materializedWidget('elements')?.element;
    const isInPanel = panel && menu.startedIn(panel);
    if (!isInPanel && !(object instanceof RemoteObject && !object.isNode())) {
      // The revealer reports it when the node is gone.
      menu
        .revealSection()
        .appendItem(i18nString(UIStrings.openInElementsPanel), () => void reveal(object).catch(() => {}), {
          jslogContext: 'elements.reveal-node',
        });
    }
  }
}
