/*
 * Checks value stepping at three levels: the pure replacement of a word, the edit of a live
 * element under its caret, and a bound text field driven by key presses. The second level needs a
 * selection in the document, the third needs focus on the field.
 */
import {expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import '#core/dom_extension/dom_extension.ts';
import {bindInput, createReplacementString, handleElementValueModifications} from './ValueStepping.ts';

const key = (name: string, modifiers: KeyboardEventInit = {}) =>
  new KeyboardEvent('keydown', {key: name, ...modifiers});
const up = key('ArrowUp');
const alt = key('ArrowUp', {altKey: true});

// The minus in 'x-1' counts as a sign, so -1 + 1 gives 'x0'. The Ctrl step takes
// 999999999999999999999 to 1e21, which prints with an exponent and is refused. A colour is one
// hexadecimal number, so 00F + 1 carries into green as 010.
it.each([
  ['10px', up, '11px'],
  ['10px', key('PageUp'), '11px'],
  ['10px', key('ArrowUp', {shiftKey: true}), '20px'],
  ['10px', key('ArrowUp', {ctrlKey: true}), '110px'],
  ['10px', alt, '10.1px'],
  ['0.1', key('ArrowDown', {altKey: true}), '0'],
  ['0.2', alt, '0.3'],
  ['-5px', up, '-4px'],
  ['x-1', up, 'x0'],
  ['1.5.3', up, '2.5.3'],
  ['999999999999999999999', key('ArrowUp', {ctrlKey: true}), null],
  ['10px', key('a'), null],
  ['10px', new WheelEvent('wheel', {deltaY: -3}), '11px'],
  ['10px', new WheelEvent('wheel', {deltaX: 3}), '9px'],
  ['10px', new MouseEvent('mousemove', {movementX: -4}), '6px'],
  ['#fff', alt, '#FFF'],
  ['#00f', alt, '#010'],
  ['#abc', up, '#ABD'],
  ['#001', key('ArrowDown', {shiftKey: true}), '#000'],
  ['#100000', key('ArrowDown', {ctrlKey: true}), '#0F0000'],
  ['#abcd', up, null],
  ['#ff0000ff', up, null],
])('steps %s by %o to %s', (word, event, expected) => {
  expect(createReplacementString(word, event)).toBe(expected);
});

it('steps the value under the caret and selects it', () => {
  const element = document.createElement('div');
  element.contentEditable = 'plaintext-only';
  element.textContent = 'calc(4px, 10px)';
  document.body.append(element);
  const selection = getSelection()!;
  // Offset 11 lies between the 1 and the 0 of '10px', so '4px' must stay as it is.
  selection.collapse(element.firstChild, 11);
  const finish = vi.fn();
  const event = key('ArrowUp', {cancelable: true});
  expect(handleElementValueModifications(event, element, finish, word => word === 'auto')).toBe(true);
  expect(element.textContent).toBe('calc(4px, 11px)');
  expect(selection.toString()).toBe('11px');
  expect(finish).toHaveBeenCalledWith('calc(4px, 10px)', '11px');
  expect([event.handled, event.defaultPrevented]).toEqual([true, true]);
  // A word claimed by the suggestion handler isn't stepped, though '11px' is still selected and
  // holds a number.
  expect(handleElementValueModifications(event, element, finish, () => true)).toBe(false);
  element.remove();
});

it('applies a bound field only when its text is valid', async () => {
  const input = document.createElement('input');
  document.body.append(input);
  const apply = vi.fn();
  const set = bindInput(input, apply, value => ({valid: Number(value) < 7}), true);
  set('5');
  input.focus();
  await userEvent.keyboard('{ArrowUp}');
  expect([input.value, apply.mock.calls]).toEqual(['6', []]);
  // The second step would give 7, which the check refuses, so the field stays at 6 and Enter
  // applies '6'.
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect([input.value, apply.mock.calls]).toEqual(['6', [['6']]]);
  // Whether the typed 7 replaces the 6 or follows it, the number is no longer below 7.
  await userEvent.keyboard('7{Enter}');
  expect(input.className).toBe('error-input');
  expect(apply).toHaveBeenCalledOnce();
  input.remove();
});
