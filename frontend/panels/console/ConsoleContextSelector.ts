/*
 * Holds one toolbar item around an empty span and returns that same item at each call.
 */
import {ToolbarItem} from '#ui/legacy/Toolbar.ts';

/** STOPGAP: without its list. */
export class ConsoleContextSelector {
  readonly #toolbarItem = new ToolbarItem(document.createElement('span'));

  toolbarItem(): ToolbarItem {
    return this.#toolbarItem;
  }
}
