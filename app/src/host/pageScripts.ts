import type {BridgeDefinition} from './ShellHost.ts';
import type {FromPage, Key} from './window/messages.ts';

/** The name under which a page's bridge takes what the program sends; the page itself has no use for it. */
export const RECEIVE = 'workbench.receive';

export type ToPage =
  | {id: number; result?: unknown; error?: string}
  /** On a push channel. */
  | {channel: string; data: unknown};

/**
 * The text of a script that calls the function in a page before the page's own scripts. The function is taken by its text,
 * so it can use nothing but its arguments.
 */
export function scriptOf<Arguments extends unknown[]>(
  run: (...values: Arguments) => void,
  ...values: Arguments
): string {
  return `(${run})(${values.map(value => JSON.stringify(value)).join(', ')})`;
}

/** Gives the page of a window its bridge; frames within that page get none. */
export function installBridge(definition: BridgeDefinition, binding: string, receive: string): void {
  const globals = globalThis as unknown as Record<string, unknown>;
  const send = globals[binding] as (text: string) => void;
  delete globals[binding];
  if (window === parent || parent !== top) {
    return;
  }
  const pending = new Map<number, {resolve(result: unknown): void; reject(error: Error): void}>();
  const listeners = new Map<string, Set<{call(data: unknown): void}>>();
  let lastId = 0;
  const bridge: Record<string, unknown> = {};
  for (const [operation, channel] of Object.entries(definition.requests)) {
    bridge[operation] = (argument: unknown) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        send(JSON.stringify({id, channel, argument}));
        pending.set(id, {resolve, reject});
      });
  }
  for (const [operation, channel] of Object.entries(definition.pushes)) {
    const ofChannel = new Set<{call(data: unknown): void}>();
    listeners.set(channel, ofChannel);
    bridge[operation] = (listener: (data: unknown) => void) => {
      const subscription = {call: (data: unknown) => listener(data)};
      ofChannel.add(subscription);
      return () => void ofChannel.delete(subscription);
    };
  }
  Object.defineProperty(bridge, Symbol.for(receive), {
    value: (message: ToPage) => {
      if ('channel' in message) {
        for (const subscription of [...(listeners.get(message.channel) ?? [])]) {
          try {
            subscription.call(message.data);
          } catch (error) {
            reportError(error);
          }
        }
        return;
      }
      const request = pending.get(message.id);
      pending.delete(message.id);
      if (message.error === undefined) {
        request?.resolve(message.result);
      } else {
        request?.reject(new Error(message.error));
      }
    },
  });
  Object.defineProperty(globalThis, definition.name, {value: bridge, enumerable: true, configurable: true});
}

/**
 * Watches the page of a window from a context of its own: its title and colours, keys and links that the page leaves to the
 * desktop. While `isMenuOpen` is set there, the page gets no keys: the menu does, and the page keeps the focus.
 */
export function watchPage(binding: string, isMac: boolean): void {
  if (window === parent || parent !== top) {
    return;
  }
  const globals = globalThis as unknown as Record<string, unknown>;
  const tell = (message: FromPage) => (globals[binding] as (text: string) => void)(JSON.stringify(message));
  const tellKey = (event: KeyboardEvent) => {
    if (event.key !== '0') {
      event.preventDefault();
    } // Else the browser resets a zoom of its own, too.
    const {key, code, ctrlKey, shiftKey, altKey, metaKey} = event;
    tell({type: 'key', key: {key, code, ctrlKey, shiftKey, altKey, metaKey} satisfies Key});
  };

  const isCommand = (event: KeyboardEvent) => (isMac ? event.metaKey : event.ctrlKey);

  /** What the page didn't use and is no editing would reach the browser, which knows commands that no window here has. */
  const isForDesktop = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing || event.getModifierState('AltGraph')) {
      return false;
    }
    const isEditing = event.shiftKey
      ? /^([vz]|Arrow\w+|Home|End|Backspace|Delete|Enter| )$/i.test(event.key)
      : /^([acvxyz]|Arrow\w+|Home|End|Backspace|Delete|Insert|Enter| )$/i.test(event.key);
    const isModifier = /^(Control|Shift|Alt|Meta|)$/.test(event.key);
    return (isCommand(event) && !isEditing && !isModifier) || /^F\d+$/.test(event.key);
  };
  const afterPage = (event: KeyboardEvent) => {
    if (isForDesktop(event)) {
      tellKey(event);
    }
  };
  addEventListener(
    'keydown',
    event => {
      removeEventListener('keydown', afterPage);
      // Zooming is not up to the page.
      if (globals['isMenuOpen'] || (isCommand(event) && /^[-+=0]$/.test(event.key))) {
        event.stopImmediatePropagation();
        tellKey(event);
      } else {
        // Added anew for each event, it comes after all listeners of the page.
        addEventListener('keydown', afterPage);
      }
    },
    true,
  );

  // With this key the wheel would zoom the whole window. A listener that can prevent that slows all scrolling down.
  const keepZoom = (event: WheelEvent) => event.preventDefault();
  addEventListener(
    'keydown',
    ({key}) => key === 'Control' && addEventListener('wheel', keepZoom, {passive: false}),
    true,
  );
  addEventListener('keyup', () => removeEventListener('wheel', keepZoom), true);

  /** Links that lead out of the program, or would open a window of the browser. */
  const followLink = (event: MouseEvent) => {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement);
    const opensWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (link?.href && !event.defaultPrevented && event.button !== 2 && !link.download) {
      if (opensWindow || link.origin !== location.origin) {
        event.preventDefault();
        tell({type: 'open', url: link.href});
      }
    }
  };
  addEventListener('click', followLink);
  addEventListener('auxclick', followLink);
  addEventListener('blur', () => tell({type: 'blur'}));

  // A file that is dropped beside its aim would replace the page.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, event => {
      const isForInput = event.composedPath()[0] instanceof HTMLInputElement;
      if (!event.defaultPrevented && !isForInput && event.dataTransfer?.types.includes('Files')) {
        event.preventDefault();
        event.dataTransfer.dropEffect = 'none';
      }
    });
  }

  let title = '';
  const lookAtTitle = () => {
    if (document.title && document.title !== title) {
      title = document.title;
      tell({type: 'title', title});
    }
  };
  let scheme = '';
  const lookAtColours = () => {
    const {colorScheme} = getComputedStyle(document.documentElement);
    if (colorScheme !== scheme && /^(light|dark)$/.test(colorScheme)) {
      scheme = colorScheme;
      tell({type: 'dark', isDark: scheme === 'dark'});
    }
  };
  document.addEventListener('DOMContentLoaded', () => {
    lookAtTitle();
    new MutationObserver(lookAtTitle).observe(document.head, {childList: true, characterData: true, subtree: true});
    new MutationObserver(lookAtColours).observe(document.documentElement, {attributeFilter: ['class']});
  });
  // Not at once: a page that is going to be dark begins as a light one.
  addEventListener('load', () => setTimeout(lookAtColours, 500));
}
