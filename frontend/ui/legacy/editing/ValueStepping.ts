/*
 * Steps numbers and hexadecimal colours in text by key, wheel or mouse movement. An event is first
 * reduced to a direction; its modifier keys then set the size of the step, and the result is put
 * back between the untouched text before and after it. One entry point edits the word under the
 * caret of an editable element and selects the result, so that the next event steps it again. The
 * other binds a text field, where a step must pass the field's validation before it is shown.
 */
import * as DOMUtilities from '#core/platform/DOMUtilities.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** What bounds a value in a text of styles. */
export const StyleValueDelimiters = ' \u00A0\t\n"\':;,/()';

/**
 * Takes a leading minus as the sign and at most one decimal point, so '1.5.3' yields 1.5 and
 * leaves '.3' as suffix. Exponents aren't part of the number.
 */
const numberPattern = /-?(?:\d+(?:\.\d+)?|\.\d+)/;
/**
 * The greedy prefix runs to the last '#' that has a hexadecimal digit after it; the digits then
 * run to the first other character.
 */
const hexColorPattern = /^(.*#)([\da-f]+)(.*)$/is;
/**
 * The same pattern anchored at both ends, which turns away the texts 'NaN', 'Infinity' and
 * '1e+21'.
 */
const plainNumberPattern = new RegExp(`^${numberPattern.source}$`);

export type NumberFormatter = (prefix: string, number: number, suffix: string) => string;

/** Whether the event steps a value: an arrow or page key, the wheel, or a movement of the mouse. */
export function isElementValueModification(event: Event): boolean {
  // A WheelEvent is a MouseEvent too, so this branch answers for both; clicks and other mouse
  // events give false.
  if (event instanceof MouseEvent) {
    return event.type === 'mousemove' || event.type === 'wheel';
  }
  return event instanceof KeyboardEvent && ['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown'].includes(event.key);
}

export function getValueModificationDirection(event: Event): 'Up' | 'Down' | null {
  const {deltaX, deltaY, movementX, key} = event as WheelEvent & KeyboardEvent;
  // Must come before the MouseEvent test, which a wheel event would also pass and which reads
  // movementX instead of the deltas. Scrolling up or left means 'Up'; with both deltas zero there
  // is no direction.
  if (event instanceof WheelEvent) {
    return deltaY < 0 || deltaX < 0 ? 'Up' : deltaY > 0 || deltaX > 0 ? 'Down' : null;
  }
  if (event instanceof MouseEvent) {
    return movementX > 0 ? 'Up' : movementX < 0 ? 'Down' : null;
  }
  if (key === 'ArrowUp' || key === 'PageUp') {
    return 'Up';
  }
  return key === 'ArrowDown' || key === 'PageDown' ? 'Down' : null;
}

/**
 * Treats the digits as one number, so a step carries between channels: '0FF' plus one blue step
 * gives '100'. Lengths other than 3 and 6, such as those with an alpha channel, give null.
 */
function modifiedHexValue(hexString: string, event: Event): string | null {
  const direction = getValueModificationDirection(event);
  if (!direction || (hexString.length !== 3 && hexString.length !== 6)) {
    return null;
  }
  const {shiftKey, altKey} = event as MouseEvent;
  // 16 for three digits and 256 for six. A green step is one channel size and a red step its
  // square, 0x10000 in the long form.
  const channelSize = 16 ** (hexString.length / 3);
  // Each modifier steps a channel of its own: red, green and blue.
  const step =
    (KeyboardShortcut.eventHasCtrlEquivalentKey(event as MouseEvent) ? channelSize ** 2 : 0) +
      (shiftKey ? channelSize : 0) +
      (altKey ? 1 : 0) || 1;
  // Modifiers add up here: with Ctrl and Shift, '000' steps by 256 + 16 to '110'. With none of
  // them the step is 1, the same as with Alt.
  const value = Number.parseInt(hexString, 16) + (direction === 'Up' ? step : -step);
  // Clamping keeps 'FFF' from growing a fourth digit and '000' from going negative; the padding
  // restores leading zeros that toString drops.
  return clamp(value, 0, 16 ** hexString.length - 1)
    .toString(16)
    .toUpperCase()
    .padStart(hexString.length, '0');
}

/** Null when the event has no direction, or the result is no plain decimal number. */
export function modifiedFloatNumber(number: number, event: Event, modifierMultiplier?: number): number | null {
  const direction = getValueModificationDirection(event);
  if (!direction) {
    return null;
  }
  const mouseEvent = event as MouseEvent;
  // A mouse movement counts one unit per pixel, while a key press or a wheel event counts one unit
  // whatever its delta.
  let delta = mouseEvent.type === 'mousemove' ? Math.abs(mouseEvent.movementX) : 1;
  // Unlike for colours, one modifier wins: Ctrl before Shift before Alt. Ctrl with Shift takes 10
  // to 110, not to 120.
  if (KeyboardShortcut.eventHasCtrlEquivalentKey(mouseEvent)) {
    delta *= 100;
  } else if (mouseEvent.shiftKey) {
    delta *= 10;
  } else if (mouseEvent.altKey) {
    delta *= 0.1;
  }
  if (direction === 'Down') {
    delta = -delta;
  }
  // Rounds to six places to remove floating-point errors.
  const result = Number((number + delta * (modifierMultiplier || 1)).toFixed(6));
  // Also turns a NaN input, as parsed from an empty field, into null, so callers need no check of
  // their own.
  return plainNumberPattern.test(String(result)) ? result : null;
}

/** The word with its colour or its first number stepped, or null. */
export function createReplacementString(
  wordString: string,
  event: Event,
  customNumberHandler?: NumberFormatter,
): string | null {
  // A word that matches as a colour is never tried as a number: '#abcd' gives null and stays
  // unchanged.
  const color = hexColorPattern.exec(wordString);
  if (color) {
    const [, prefix, digits, suffix] = color as unknown as [string, string, string, string];
    const replacement = modifiedHexValue(digits, event);
    return replacement === null ? null : prefix + replacement + suffix;
  }
  const match = numberPattern.exec(wordString);
  // Zero is a valid result, hence the comparison with null below instead of a test for truth.
  const number = match && modifiedFloatNumber(Number.parseFloat(match[0]), event);
  if (!match || number === null) {
    return null;
  }
  const prefix = wordString.slice(0, match.index);
  const suffix = wordString.slice(match.index + match[0].length);
  return customNumberHandler ? customNumberHandler(prefix, number, suffix) : `${prefix}${number}${suffix}`;
}

/** Steps the value under the caret of an editable element; tells whether there was one. */
export function handleElementValueModifications(
  event: Event,
  element: Element,
  finishHandler?: (originalValue: string, replacementString: string) => void,
  suggestionHandler?: (word: string) => boolean,
  customNumberHandler?: NumberFormatter,
): boolean {
  if (!isElementValueModification(event)) {
    return false;
  }
  if (event.type === 'keydown') {
    VisualLogging.logKeyDown(event.currentTarget, event, 'element-value-modification');
  }
  // The selection may be absent, empty or in another element; the event is then left to its
  // default action.
  const selection = element.getComponentSelection();
  const selectionRange = selection?.rangeCount ? selection.getRangeAt(0) : null;
  if (!selection || !selectionRange?.commonAncestorContainer.isSelfOrDescendant(element)) {
    return false;
  }
  // Has to be read before the range is edited, since the finish handler gets the text as it was.
  const originalValue = element.textContent ?? '';
  const wordRange = DOMUtilities.rangeOfWord(
    selectionRange.startContainer,
    selectionRange.startOffset,
    StyleValueDelimiters,
    element,
  );
  const word = wordRange.toString();
  const replacement = suggestionHandler?.(word) ? null : createReplacementString(word, event, customNumberHandler);
  // An empty string from a custom number handler also counts as no replacement.
  if (!replacement) {
    return false;
  }
  const replacementNode = document.createTextNode(replacement);
  wordRange.deleteContents();
  wordRange.insertNode(replacementNode);
  // Selecting the new text puts the start of the selection inside it, so a repeated key finds the
  // same word.
  selection.setBaseAndExtent(replacementNode, 0, replacementNode, replacement.length);
  event.handled = true;
  // Keeps the browser from also moving the caret or scrolling. Events that stepped nothing return
  // earlier and keep their default.
  event.preventDefault();
  finishHandler?.(originalValue, replacement);
  return true;
}

/**
 * Binds a text field to a value: a valid text is applied by Enter and by leaving the field. Returns what sets the text
 * from outside.
 */
export function bindInput(
  input: HTMLInputElement,
  apply: (value: string) => void,
  validate: (value: string) => {valid: boolean; errorMessage?: string},
  numeric: boolean,
  modifierMultiplier?: number,
): (value: string) => void {
  const checkValidity = (value = input.value): boolean => {
    const {valid} = validate(value);
    input.classList.toggle('error-input', !valid);
    return valid;
  };
  // Assigning a value from script fires no 'input' event, so the error mark is updated here. An
  // equal text is skipped and leaves the caret alone.
  const setValue = (value: string): void => {
    if (value !== input.value) {
      checkValidity(value);
      input.value = value;
    }
  };
  const applyValid = (): void => {
    if (checkValidity()) {
      apply(input.value);
    }
  };
  input.addEventListener('change', applyValid);
  input.addEventListener('input', () => checkValidity());
  input.addEventListener('focus', () => input.select());
  input.addEventListener('keydown', event => {
    // Without preventDefault, the browser's own handling of Enter could submit a form or fire
    // 'change', which would apply the text again.
    if (event.key === 'Enter') {
      applyValid();
      event.preventDefault();
      return;
    }
    // Null for a field that isn't numeric, a text without a leading number and keys without a
    // direction, so ordinary typing passes through.
    const value = numeric ? modifiedFloatNumber(Number.parseFloat(input.value), event, modifierMultiplier) : null;
    if (value === null) {
      return;
    }
    // Validated before it is shown: a step past a limit leaves the text as it was, but the key is
    // still consumed below.
    if (validate(String(value)).valid) {
      setValue(String(value));
    }
    event.preventDefault();
  });
  return setValue;
}
