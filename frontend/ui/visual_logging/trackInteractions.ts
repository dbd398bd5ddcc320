/*
 * Turns DOM events on an element into calls that log clicks, hovers, drags, changes and key
 * presses. The element's parsed configuration decides which listeners are added, but a select gets
 * a further set whatever its configuration says. Nothing here removes a listener, so a second call
 * for the same element would add new ones beside the old.
 */
import {isMac} from '#core/host/Platform.ts';
import {
  cancelHover,
  endDrag,
  hasPendingChange,
  logChange,
  logClick,
  logHover,
  logKeyDown,
  noteChange,
  startDrag,
} from './interactions.ts';
import {getLoggingState, type LoggingState} from './LoggingState.ts';

/**
 * The listeners that end a drag sit on the document, once for however many draggable elements it
 * has, since the pointer may be released outside the element.
 */
const documentsWithDragEnd = new WeakSet<Document>();

/** Listens for the interactions that the element's `jslog` asks for; sizes are watched by the passes. */
export function trackInteractions(element: Element, state: LoggingState, requestPass: () => void): void {
  const on = <T extends Event>(types: string, listener: (event: T) => void): void => {
    for (const type of types.split(' ')) {
      element.addEventListener(type, listener as (event: Event) => void, {capture: true});
    }
  };
  const {click, dblclick, hover, drag, change, keydown} = state.config.track ?? {};
  const logClicks = (doubleClick: boolean) => (event: MouseEvent) => {
    endDrag(event);
    logClick(element, event, {doubleClick});
  };
  if (click) {
    on('click auxclick contextmenu', logClicks(false));
  }
  if (dblclick) {
    on('dblclick', logClicks(true));
  }
  if (hover) {
    on('mouseover', () => logHover(element));
    on('mouseout', cancelHover);
  }
  if (drag) {
    on<MouseEvent>('pointerdown', event => startDrag(element, event));
    const document = element.ownerDocument;
    if (!documentsWithDragEnd.has(document)) {
      documentsWithDragEnd.add(document);
      document.addEventListener('pointerup', endDrag, {capture: true});
      document.addEventListener('dragend', endDrag, {capture: true});
    }
  }
  if (change) {
    trackChanges(element, on);
  }
  if (keydown) {
    // 'Enter|Escape' becomes a set of two names, each compared with both the code and the key of
    // the event. Any other truthy value lets every key through.
    const keys = typeof keydown === 'string' ? new Set(keydown.split('|')) : null;
    on<KeyboardEvent>('keydown', event => {
      if (!keys || keys.has(event.code) || keys.has(event.key)) {
        logKeyDown(element, event);
      }
    });
  }
  if (element instanceof HTMLSelectElement) {
    trackSelect(element, state, on, requestPass);
  }
}

type On = <T extends Event>(types: string, listener: (event: T) => void) => void;

function trackChanges(element: Element, on: On): void {
  on('input', event => {
    // A checkbox or radio button sends a plain Event here, so its state is noted on change
    // instead.
    if (event instanceof InputEvent) {
      noteChange(element, event.inputType);
    }
  });
  on('change', event => {
    const target = event.target;
    if (target instanceof HTMLInputElement && (target.type === 'checkbox' || target.type === 'radio')) {
      noteChange(element, target.checked ? 'on' : 'off');
    }
    logChange(element);
  });
  on('focusout', () => {
    // Editable content outside form fields sends input but no change event, so what is still
    // pending is logged when focus leaves.
    if (hasPendingChange(element)) {
      logChange(element);
    }
  });
}

/** The browser draws the list of a select, so its opening and options are logged from the events that open it. */
function trackSelect(select: HTMLSelectElement, state: LoggingState, on: On, requestPass: () => void): void {
  const open = (event: Event): void => {
    logClick(select, event);
    // Each opening is logged as a click, but a pass is requested only while the flag is unset.
    if (!state.selectOpen) {
      state.selectOpen = true;
      requestPass();
    }
  };
  on('click', open);
  on<KeyboardEvent>('keydown', event => {
    // On a Mac the arrow keys alone open the list, elsewhere only together with Alt.
    const opensByArrow = (event.key === 'ArrowDown' || event.key === 'ArrowUp') && (isMac() || event.altKey);
    const opensByF4 = event.key === 'F4' && !event.altKey && !event.ctrlKey;
    if (opensByArrow || opensByF4) {
      open(event);
    }
  });
  on<KeyboardEvent>('keypress', event => {
    if (event.key === ' ' || (!isMac() && (event.key === 'Enter' || event.key === '\r'))) {
      open(event);
    }
  });
  on('change', event => {
    // A select with multiple choice may give several options. Those without logging state or click
    // tracking are skipped.
    for (const option of select.selectedOptions) {
      if (getLoggingState(option)?.config.track?.click) {
        logClick(option, event);
      }
    }
  });
}
