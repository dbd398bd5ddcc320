import type {BridgeDefinition} from './ShellHost.ts';
import type {FromPage, Key} from './window/messages.ts';

/** The name of the function through which the program sends to the bridge. Pages themselves don't use it. */
export const RECEIVE = 'workbench.receive';

export type ToPage =
  | {id: number; result?: unknown; error?: string}
  /** A message on a push channel. */
  | {channel: string; data: unknown};

/**
 * Makes a script that calls the function in a page before the page's own scripts. The function is serialised, so it can
 * only use its arguments.
 */
export function scriptOf<Arguments extends unknown[]>(
  run: (...values: Arguments) => void,
  ...values: Arguments
): string {
  return `(${run})(${values.map(value => JSON.stringify(value)).join(', ')})`;
}

/** Installs the bridge in the page of a window, but not in frames within that page. */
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
 * Reports the page's title and colours, and the keys and links that the desktop handles. Runs in an isolated world.
 * While `isMenuOpen` is set there, keys go to the menu although the page keeps the focus.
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
    } // Otherwise the browser would also reset its own zoom.
    const {key, code, ctrlKey, shiftKey, altKey, metaKey} = event;
    tell({type: 'key', key: {key, code, ctrlKey, shiftKey, altKey, metaKey} satisfies Key});
  };

  const isCommand = (event: KeyboardEvent) => (isMac ? event.metaKey : event.ctrlKey);

  /**
   * Keys that neither the page nor an editing command has used. The browser would run commands of its own for them,
   * which make no sense in these windows.
   */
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
      // Zoom keys always go to the desktop.
      if (globals['isMenuOpen'] || (isCommand(event) && /^[-+=0]$/.test(event.key))) {
        event.stopImmediatePropagation();
        tellKey(event);
      } else {
        // Adding the listener during each event makes it the last one to run.
        addEventListener('keydown', afterPage);
      }
    },
    true,
  );

  // Ctrl+wheel would zoom the whole window. The listener exists only while the key is down, because one that can
  // prevent scrolling slows it down.
  const keepZoom = (event: WheelEvent) => event.preventDefault();
  addEventListener(
    'keydown',
    ({key}) => key === 'Control' && addEventListener('wheel', keepZoom, {passive: false}),
    true,
  );
  addEventListener('keyup', () => removeEventListener('wheel', keepZoom), true);

  /** Handles links that leave the program or would open a browser window. */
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

  // When a message box takes the focus from the page, the browser first takes it from the field in the page, and doesn't
  // give it back to that field.
  const atOnceMs = 100;
  let leftAt = 0;
  let left: HTMLElement | null = null;
  // Some elements, such as tables, keep the event to themselves.
  addEventListener(
    'focusout',
    event => {
      leftAt = event.timeStamp;
      left = event.composedPath()[0] as HTMLElement;
    },
    true,
  );
  addEventListener('blur', event => {
    tell({type: 'blur'});
    if (event.timeStamp - leftAt > atOnceMs) {
      left = null;
    }
  });
  addEventListener('focus', () => {
    if (document.activeElement === document.body) {
      left?.focus({preventScroll: true});
    }
  });

  // A file that is dropped outside a drop zone would replace the page.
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
    const isChosen = document.documentElement.hasAttribute('data-chosen-theme');
    if (`${colorScheme} ${isChosen}` !== scheme && /^(light|dark)$/.test(colorScheme)) {
      scheme = `${colorScheme} ${isChosen}`;
      tell({type: 'dark', isDark: colorScheme === 'dark', isChosen});
    }
  };
  document.addEventListener('DOMContentLoaded', () => {
    lookAtTitle();
    new MutationObserver(lookAtTitle).observe(document.head, {childList: true, characterData: true, subtree: true});
    new MutationObserver(lookAtColours).observe(document.documentElement, {
      attributeFilter: ['class', 'data-chosen-theme'],
    });
  });
  addEventListener('load', lookAtColours);
}
