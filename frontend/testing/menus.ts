/*
 * Captures the menu that a right click would show, without showing it. The descriptor is flattened
 * into labels, and `choose` calls the handler behind one of them.
 */
import {vi} from 'vitest';
import {ContextMenu, type MenuItemDescriptor} from '#ui/legacy/menus/ContextMenu.ts';

/** The menu that a right click on the element opens; no labels where it opens none. */
export function rightClick(element: Element): {labels: string[]; choose: (label: string) => void} {
  // The stub records its `this`, which is the menu. It is read before the spy is restored.
  const show = vi.spyOn(ContextMenu.prototype, 'show').mockResolvedValue();
  element.dispatchEvent(new MouseEvent('contextmenu', {bubbles: true, composed: true, cancelable: true, button: 2}));
  const menu = show.mock.contexts[0] as ContextMenu | undefined;
  show.mockRestore();
  const flatten = (items: readonly MenuItemDescriptor[] = []): MenuItemDescriptor[] =>
    items.flatMap(item => [item, ...flatten(item.subItems)]);
  // Submenu entries follow their parent; entries without a label are dropped.
  const items = flatten(menu?.buildDescriptor().subItems).filter(({label}) => label);
  return {
    labels: items.map(({label}) => label!),
    // The first entry with the label wins, and the label must exist.
    choose: label => menu!.invokeHandler(items.find(item => item.label === label)!.id!),
  };
}
