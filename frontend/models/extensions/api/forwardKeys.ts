import type {ExtensionPageChannel} from './ExtensionPageChannel.ts';

/** Keys that type no text are forwarded from input fields too. */
const WRITES_NOTHING = /^(Escape|F\d+)$/;

function isField(target: EventTarget | undefined): boolean {
  return (
    target instanceof HTMLElement && (target.isContentEditable || /^(INPUT|TEXTAREA|SELECT)$/.test(target.nodeName))
  );
}

/** Lets the inspector's shortcuts work while the extension's page has the focus. */
export function forwardKeys(channel: ExtensionPageChannel, keysToForward: number[]): void {
  const keys = new Set(keysToForward);
  document.addEventListener('keydown', event => {
    const {key, code, keyCode, location, ctrlKey, altKey, shiftKey, metaKey} = event;
    const modifiers = (shiftKey ? 1 : 0) | (ctrlKey ? 2 : 0) | (altKey ? 4 : 0) | (metaKey ? 8 : 0);
    const isTyping = !ctrlKey && !metaKey && !WRITES_NOTHING.test(key) && isField(event.composedPath()[0]);
    if (event.defaultPrevented || isTyping || !keys.has((keyCode & 255) | (modifiers << 8))) {
      return;
    }
    event.preventDefault();
    channel.post('_forwardKeyboardEvent', {
      entries: [{eventType: event.type, key, code, keyCode, location, ctrlKey, altKey, shiftKey, metaKey}],
    });
  });
}
