/*
 * Shows an infobar in the inspector view with a message and a button that opens the Sources panel,
 * and keeps hold of it so that it can be taken away again.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Infobar} from '#ui/legacy/overlays/Infobar.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';

const UIStrings = {
  showSources: 'Show in Sources',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/PausedInfobar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Says above the other panels that the program is paused, for a user who is typing there. */
export class PausedInfobar {
  #infobar?: Infobar;

  show(message: string): void {
    // Removes the previous infobar first, so that repeated pauses don't stack them up.
    this.hide();
    const view = InspectorView.instance();
    const delegate = () => void ViewManager.instance().showView('sources', true);
    const action = {text: i18nString(UIStrings.showSources), delegate, dismiss: true, jslogContext: 'show-sources'};
    this.#infobar = new Infobar('info', message, [action], undefined, 'paused');
    this.#infobar.setParentView(view);
    view.attachInfobar(this.#infobar);
  }

  hide(): void {
    this.#infobar?.dispose();
    // Forgetting the infobar makes a second hide() do nothing.
    this.#infobar = undefined;
  }
}
