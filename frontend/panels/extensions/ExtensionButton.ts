import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import type {ViewSignals} from './ExtensionView.ts';

/** A button in the toolbar of an extension's panel. */
export class ExtensionButton {
  readonly #toolbarButton = new ToolbarButton('', '');

  constructor(signals: ViewSignals, id: string, iconURL?: unknown, tooltip?: unknown, disabled?: unknown) {
    this.#toolbarButton.addEventListener('Click', () => signals.notifyButtonClicked(id));
    this.update(iconURL, tooltip, disabled);
  }

  /** Ignores values of the wrong type, because they come from the extension. */
  update(iconURL?: unknown, tooltip?: unknown, disabled?: unknown): void {
    if (typeof iconURL === 'string') {
      this.#toolbarButton.setBackgroundImage(iconURL);
    }
    if (typeof tooltip === 'string') {
      this.#toolbarButton.setTitle(tooltip);
    }
    if (typeof disabled === 'boolean') {
      this.#toolbarButton.setEnabled(!disabled);
    }
  }

  toolbarButton(): ToolbarButton {
    return this.#toolbarButton;
  }
}
