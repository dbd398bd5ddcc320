import {deepActiveElement, parentNodeOrShadowHost} from '#core/platform/DOMUtilities.ts';

// Whoever is typing keeps the focus and the keys. The program pauses, pages load and panels open at any moment, and the
// code behind that calls `focus` and `showView` as if nobody were there. While the user is typing, neither takes his
// field away. What he does himself, by a click or a command, always goes through.

/** These only move the caret, delete, or begin a character. */
const CARET_KEYS =
  /^(Arrow|Page|Home$|End$|Backspace|Delete|Shift|Control|Alt|Meta|CapsLock|Process|Dead|Compose|Unid)/;
const CARET_COMMANDS = 'acvxyz';
const OTHER_INPUTS = /^(button|checkbox|color|file|image|radio|range|reset|submit)$/;
/** Keys that follow each other faster than this still belong to a field that has just been removed. */
const QUIET_TIME = 1000;

/** The text that the user has edited last, unless he has done something else since. */
let edited: Element | null = null;
/** Where the focus was when the user last did something else than typing. */
let finished: Element | null = null;
/** The text in which the latest key or click has ended the typing. */
let left: Element | null = null;
/** The latest key, edit or click. Until the first, a field with the focus has it by default. */
let lastEvent: Event | undefined;
/** When the user typed a character last. */
let lastTime = 0;
/** A character that may turn out to be a command, as ":" is behind the name of a CSS property. */
let character: KeyboardEvent | null = null;

/**
 * Whether the next keys are meant for a text inside the element. Code editors often have the focus without anybody typing,
 * so they count from the first edit on.
 */
export function isTyping(within: Node | undefined): boolean {
  // What happens while a key or click is being handled is the user's own doing.
  if (!lastEvent || lastEvent.eventPhase || character?.defaultPrevented || !document.hasFocus()) {
    return false;
  }
  return isWithin(currentText(), within);
}

function mayFocus(element: Element, isCovered: (element: Element | null) => boolean): boolean {
  const focused = deepActiveElement(document);
  const isBehind = isCovered(element);
  const wasBehind = isCovered(focused);
  if (isBehind && !wasBehind && focused !== finished) {
    // An open dialog keeps the focus, whatever finishes loading behind it.
    return false;
  }
  // When it opens, it takes the focus from a field in which nothing has been typed.
  return !isTyping(document) || (wasBehind && !isBehind && focused !== edited);
}

function currentText(): Element | null {
  const focused = deepActiveElement(document);
  const isCurrent = focused === edited || (focused !== finished && !isCodeEditor(focused));
  return isText(focused) && isCurrent ? focused : null;
}

function isCodeEditor(text: Element | null): boolean {
  return Boolean(text?.classList.contains('cm-content'));
}

function isWithin(node: Node | null, container: Node | undefined): boolean {
  return node !== null && (node === container || isWithin(parentNodeOrShadowHost(node), container));
}

/** Whether the element holds a text that can be typed into: no checkbox, slider or button. */
export function isText(element: Element | null): element is HTMLElement {
  return element instanceof HTMLInputElement
    ? !OTHER_INPUTS.test(element.type)
    : element instanceof HTMLTextAreaElement || (element instanceof HTMLElement && element.isContentEditable);
}

/**
 * For texts whose edits fire no event, and for code editors that open to be typed in. A text that has been hidden is
 * given, so that the characters that may still be meant for it do nothing elsewhere.
 */
export function continueTyping(text = deepActiveElement(document)): void {
  edited = text;
  finished = null;
  character = null;
  lastTime = performance.now();
}

/**
 * For commands that don't look at what is being typed, such as a step of the debugger. A field keeps the focus, and so
 * stays as it is. Code editors go with the command: leaving them writes nothing.
 */
export function resumeTyping(): void {
  if (left && left === deepActiveElement(document) && !isCodeEditor(left)) {
    continueTyping(left);
  }
}

/** For all that the user asks for in other ways than by a key or click. */
export function endTyping(): void {
  left ??= lastEvent ? currentText() : null;
  edited = null;
  finished = lastEvent ? deepActiveElement(document) : null;
  character = null;
}

/** To be called once, before anything is shown in the page. `isCovered` tells what lies behind an open dialog. */
export function guardTyping(isCovered: (element: Element | null) => boolean): void {
  const {focus} = HTMLElement.prototype;
  HTMLElement.prototype.focus = function (options) {
    if (mayFocus(this, isCovered)) {
      focus.call(this, options);
    }
  };
  const {select} = HTMLInputElement.prototype;
  HTMLInputElement.prototype.select = function () {
    // The next key would replace what has been typed.
    if (this !== edited || !isTyping(document)) {
      select.call(this);
    }
  };
  window.addEventListener('input', onInput, true);
  window.addEventListener('keydown', onKeyDown, true);
  window.addEventListener('keypress', onKeyPress, true);
  window.addEventListener('pointerdown', onPress, true);
  // Screen readers click without a press.
  window.addEventListener('click', onPress, true);
}

function onKeyDown(event: KeyboardEvent): void {
  const {key, ctrlKey, metaKey, isComposing} = event;
  const isCommand = ctrlKey || metaKey;
  lastEvent = event;
  left = null;
  if (character?.defaultPrevented) {
    endTyping();
  }
  if (isComposing || CARET_KEYS.test(key) || (isCommand && CARET_COMMANDS.includes(key.toLowerCase()))) {
    return;
  }
  if (isCommand || key.length > 1) {
    endTyping();
  } else if (edited && !edited.isConnected && event.timeStamp - lastTime < QUIET_TIME) {
    // Anywhere else it would be a shortcut.
    lastTime = event.timeStamp;
    event.stopImmediatePropagation();
    event.preventDefault();
  } else {
    character = event;
  }
}

function onKeyPress(event: KeyboardEvent): void {
  lastEvent = event;
  character = event;
}

function onInput(event: Event): void {
  lastEvent = event;
  continueTyping();
  const text = edited;
  setTimeout(() => {
    // A text that is left by the edit itself, as by ":", may go without being missed.
    if (text === edited && text !== deepActiveElement(document)) {
      edited = null;
    }
  });
}

function onPress(event: MouseEvent): void {
  if (!event.isTrusted) {
    return;
  }
  lastEvent = event;
  left = null;
  const focused = deepActiveElement(document);
  if (focused && event.button === 0 && event.composedPath().includes(focused)) {
    finished = null;
  } else {
    endTyping();
  }
}
