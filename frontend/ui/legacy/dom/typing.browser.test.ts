/*
 * Drives the focus guard with key presses and clicks in a browser, then checks whether a scripted
 * `focus` call gets through. The guard patches the prototype and keeps its state in module
 * variables, so it is installed once, while the tests start with the typing ended and a fresh
 * input in focus. `focusedAfterRequest` is the usual probe: it lets pending timers run, asks for
 * the focus on behalf of the button and reports who has it.
 */
import {beforeAll, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {openEditor} from '#testing/editors.ts';
import {setUpPage} from '#testing/page.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {endTyping, guardTyping, isTyping} from './typing.ts';

let input: HTMLInputElement;
let button: HTMLButtonElement;

beforeAll(() => {
  setUpPage();
  // Wraps `focus` on the shared prototype, so a call before each test would wrap the wrapper
  // again.
  guardTyping(Dialog.covers);
});

beforeEach(() => {
  endTyping();
  document.body.replaceChildren();
  input = document.body.appendChild(document.createElement('input'));
  button = document.body.appendChild(document.createElement('button'));
  input.focus();
});

/**
 * Timers of equal delay run in order, so this one comes after the timer in which `onInput` forgets
 * a text that the edit itself has left.
 */
const settle = () => new Promise(resolve => setTimeout(resolve));
/** What has the focus after something else has asked for it. */
async function focusedAfterRequest(): Promise<Element | null> {
  await settle();
  button.focus();
  return deepActiveElement(document);
}

// Arrows, Backspace and Control+A return early from `onKeyDown` and leave `edited` set. F8 and
// Enter reach `endTyping`, which makes the input `finished`.
it.each([
  ['typing', 'ab', true],
  ['going back in the text', 'ab{ArrowLeft}{Backspace}', true],
  ['selecting all of it', 'ab{Control>}a{/Control}', true],
  ['a command', 'ab{F8}', false],
  ['the end of the edit', 'ab{Enter}', false],
])('after %s, the field keeps the focus: %#', async (_name, keys, keeps) => {
  await userEvent.keyboard(keys);
  expect(await focusedAfterRequest()).toBe(keeps ? input : button);
});

it('a command of the user moves the focus, also by a character that means something else', async () => {
  input.addEventListener('keydown', event => {
    if (event.key === ':') {
      event.preventDefault();
      // The key has been handled by then. The call passes because `character` still holds the
      // prevented event, for which `isTyping` is false.
      setTimeout(() => button.focus(), 10);
    }
  });
  await userEvent.keyboard('color:');
  await vi.waitUntil(() => document.activeElement === button);
  await userEvent.click(input);
  await userEvent.keyboard('x');
  await userEvent.click(button);
  expect(document.activeElement).toBe(button);
});

it('a code editor that merely has the focus gives it away, one that is typed in does not', async () => {
  // A focused input counts as current text even before an edit. Ending the typing makes it
  // `finished`, so that it lets the focus go.
  endTyping();
  const editor = openEditor('code');
  expect(await focusedAfterRequest()).toBe(button);
  editor.focus();
  // Enter ends the typing at its keydown, so `isTyping(editor)` holds below only if the edit that
  // follows starts it again.
  await userEvent.keyboard('{Enter}');
  await focusedAfterRequest();
  expect([isTyping(editor), isTyping(input), editor.hasFocus()]).toEqual([true, false, true]);
});

it('a dialog takes the focus from all but what is being typed, keeps it, and gives it back', async () => {
  const dialog = new Dialog('Question');
  const answer = dialog.contentElement.appendChild(document.createElement('button'));
  const open = () => {
    dialog.show();
    answer.focus();
    return deepActiveElement(document) === answer;
  };
  await userEvent.keyboard('a');
  // The open dialog covers the input, but the input is still `edited`, so `mayFocus` refuses
  // `answer`.
  expect([open(), await focusedAfterRequest()]).toEqual([false, input]);
  dialog.hide();
  await userEvent.keyboard('{F8}');
  button.focus();
  // As a panel that has finished loading.
  input.focus();
  // After F8 the input is `finished` and gives way. The button is then refused because it is
  // covered while `answer` is not.
  expect([open(), await focusedAfterRequest()]).toEqual([true, answer]);
  dialog.hide();
  expect(document.activeElement).toBe(input);
});

it('a box that is ticked is no text', async () => {
  input.type = 'checkbox';
  // The tick fires `input` and so sets `edited`, but `isText` rejects the type and `currentText`
  // stays null.
  await userEvent.click(input);
  expect(await focusedAfterRequest()).toBe(button);
});

it('the next key after the field has gone is no shortcut', async () => {
  const shortcut = vi.fn();
  document.addEventListener('keydown', shortcut);
  await userEvent.keyboard('a');
  input.remove();
  shortcut.mockClear();
  await userEvent.keyboard('{Shift>}?{/Shift}');
  // Shift is a caret key and passes. The "?" is stopped at the window, before it reaches the
  // document, since the edited field is gone and the last character is recent.
  expect(shortcut.mock.calls.map(([event]) => event.key)).toEqual(['Shift']);
  await userEvent.keyboard('{F8}?');
  expect(shortcut).toHaveBeenCalled();
  document.removeEventListener('keydown', shortcut);
});

it.each(['keydown', 'keypress', 'input'])('a field that is left at the %s of a character may go', async type => {
  input.addEventListener(type, event => {
    if ((event as KeyboardEvent).key === ';' || input.value.endsWith(';')) {
      event.preventDefault();
      // Runs while the event is being dispatched: its `eventPhase` isn't 0, so `isTyping` is false
      // and the focus may move.
      button.focus();
    }
  });
  const next = vi.fn();
  await userEvent.keyboard('1px;');
  expect(document.activeElement).toBe(button);
  // Without this wait the removed input could still be `edited`, and the guard would swallow the
  // letters of "top".
  await settle();
  input.remove();
  button.addEventListener('keydown', next);
  await userEvent.keyboard('top');
  expect(next).toHaveBeenCalledTimes(3);
});
