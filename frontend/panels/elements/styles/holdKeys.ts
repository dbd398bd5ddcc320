import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';

/**
 * Between two fields the editor waits for the page. This keeps what is typed meanwhile; the returned function ends
 * the wait and types it wherever the focus then is.
 */
export function holdKeys(container: HTMLElement): () => void {
  const held: KeyboardEventInit[] = [];
  const hold = (event: KeyboardEvent): void => {
    const {key, shiftKey, ctrlKey, metaKey} = event;
    if (!ctrlKey && !metaKey && !isEditing()) {
      event.consume(true);
      held.push({key, shiftKey, bubbles: true, cancelable: true, composed: true});
    }
  };
  container.addEventListener('keydown', hold, true);
  return () => {
    container.removeEventListener('keydown', hold, true);
    const document = container.ownerDocument;
    for (const init of held) {
      const send = (type: string) => deepActiveElement(document)?.dispatchEvent(new KeyboardEvent(type, init));
      if (!send('keydown')) {
        continue;
      }
      if (init.key === 'Backspace') {
        document.execCommand('delete');
      } else if (init.key?.length === 1 && send('keypress')) {
        document.execCommand('insertText', false, init.key);
      }
    }
  };
}
