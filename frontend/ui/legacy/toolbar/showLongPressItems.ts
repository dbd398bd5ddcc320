import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import type {Toolbar} from './Toolbar.ts';
import type {ToolbarButton} from './ToolbarButton.ts';

/** The height of an item in a floating toolbar. */
const ITEM_HEIGHT = 26;

/**
 * Shows the items in the toolbar, as a column over the button. The last one lies over the button and is the one chosen
 * when the pointer doesn't move.
 */
export function showLongPressItems(button: ToolbarButton, items: readonly ToolbarButton[], toolbar: Toolbar): void {
  const {ownerDocument: document} = button.element;
  const last = items.at(-1)!;
  const box = button.element.boxInWindow().relativeToElement(GlassPane.container(document));
  const stacksDown = box.y + ITEM_HEIGHT * items.length < document.documentElement.clientHeight;

  const pane = new GlassPane();
  pane.setPointerEventsBehavior('BlockedByGlassPane');
  pane.show(document);
  pane.contentElement.append(toolbar);
  toolbar.floating = true;
  Object.assign(toolbar.style, {
    position: 'absolute',
    height: `${ITEM_HEIGHT * items.length}px`,
    top: `${stacksDown ? box.y - 5 : box.y - ITEM_HEIGHT * (items.length - 1) - 6}px`,
    left: `${box.x - 5}px`,
  });
  const listeners = new AbortController();
  const {signal} = listeners;
  for (const item of stacksDown ? items.toReversed() : items) {
    const {element} = item;
    element.addEventListener('mousemove', ({buttons}) => element.classList.toggle('emulate-active', buttons === 1), {
      signal,
    });
    element.addEventListener('mouseout', () => element.classList.remove('emulate-active'), {signal});
    toolbar.appendToolbarItem(item);
  }
  last.element.classList.add('emulate-active');
  document.addEventListener(
    'mouseup',
    event => {
      if (event.button !== 0) {
        return;
      }
      listeners.abort();
      pane.hide();
      const chosen = items.find(({element}) => element.classList.contains('emulate-active'));
      chosen?.element.classList.remove('emulate-active');
      chosen?.clicked(event);
    },
    {signal},
  );
}
