import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import type {LinkifierClick} from '#ui/components/linkifier/Linkifier.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {invokeFirstAction} from '#ui/legacy/components/utils/linkActions.ts';

/** A view that deals with an event by itself says so by this flag. */
type HandledEvent = Event & {handled?: boolean};

/** Keys go to the shortcuts, clipboard events to the focused view, and no menu of the browser covers ours. */
export function addDocumentListeners(document: Document): void {
  document.addEventListener('keydown', event => {
    if (!(event as HandledEvent).handled) {
      ShortcutRegistry.instance().handleShortcut(event);
    }
  });
  // Custom elements draw some links themselves.
  window.addEventListener('linkifieractivated', event => invokeFirstAction((event as LinkifierClick).data));
  document.addEventListener('beforecopy', redispatchClipboardEvent, true);
  for (const type of ['copy', 'cut', 'paste']) {
    document.addEventListener(type, redispatchClipboardEvent);
  }
  document.addEventListener(
    'contextmenu',
    event => {
      const isOnGlassPane = (event.target as Element).classList?.contains('popup-glasspane');
      if ((event as HandledEvent).handled || isOnGlassPane) {
        event.preventDefault();
      }
    },
    true,
  );
}

function redispatchClipboardEvent(event: Event): void {
  const document = (event.target as Node | null)?.ownerDocument;
  const element = document && deepActiveElement(document);
  if (element) {
    const copy: HandledEvent & {original?: Event} = new CustomEvent(`clipboard-${event.type}`, {bubbles: true});
    copy.original = event;
    element.dispatchEvent(copy);
    if (copy.handled) {
      event.preventDefault();
    }
  }
}
