import {isMac} from '#core/host/Platform.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {isEditing} from './ElementHelpers.ts';

/**
 * Keeps what is typed while the next field isn't there yet. The returned function ends the wait and types it wherever
 * the focus then is. Fields that are open meanwhile get their keys, unless `fromFields` is set.
 */
export function holdKeys(container: HTMLElement, fromFields = false): () => void {
  const held: KeyboardEventInit[] = [];
  const hold = (event: KeyboardEvent): void => {
    const {key, code, keyCode, shiftKey, altKey, ctrlKey, metaKey} = event;
    if (!ctrlKey && !metaKey && (fromFields || !isEditing())) {
      event.consume(true);
      held.push({key, code, keyCode, shiftKey, altKey, bubbles: true, cancelable: true, composed: true});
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
      } else if (init.key?.length === 1 && (!init.altKey || isMac()) && send('keypress')) {
        document.execCommand('insertText', false, init.key);
      }
    }
  };
}
