import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';

/** A rendered value. Subclasses add to its context menu. */
export class ObjectPropertyValue {
  element: HTMLElement;

  constructor(element: HTMLElement) {
    this.element = element;
  }

  appendApplicableItems(_event: Event, _contextMenu: ContextMenu, _object: RemoteObject): void {}
}
