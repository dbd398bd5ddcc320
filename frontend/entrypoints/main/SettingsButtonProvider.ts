/*
 * Wraps the 'settings.show' action in a toolbar button and shares one provider, and so one button,
 * between callers.
 */
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Toolbar, type ToolbarItemProvider} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';

const SHOW_SETTINGS = 'settings.show';

let providerInstance: SettingsButtonProvider | undefined;

/** The way to the settings screen, on pages that have one. */
export class SettingsButtonProvider implements ToolbarItemProvider {
  readonly #button = Toolbar.createActionButton(SHOW_SETTINGS);

  static instance({forceNew = false}: {forceNew?: boolean} = {}): SettingsButtonProvider {
    if (!providerInstance || forceNew) {
      providerInstance = new SettingsButtonProvider();
    }
    return providerInstance;
  }

  /**
   * Being static, this can be asked before any instance exists, and thus before the button for the
   * action is created.
   */
  static isAvailable(): boolean {
    return ActionRegistry.instance().hasAction(SHOW_SETTINGS);
  }

  item(): ToolbarItem {
    return this.#button;
  }
}
