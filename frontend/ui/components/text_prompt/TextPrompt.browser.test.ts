/*
 * Types into a prompt in a real browser and compares its two fields: the one that takes the text
 * and the one behind it that shows the suggestion. The page is set up once, whereas a new prompt
 * with data is attached for each test and removed by the function that `beforeEach` returns.
 */
import {beforeAll, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {PromptInputEvent, TextPrompt} from './TextPrompt.ts';

let prompt: TextPrompt;
const field = (name: string) => prompt.shadowRoot!.querySelector<HTMLInputElement>(`.${name}`)!;

beforeAll(() => setUpPage());

beforeEach(() => {
  prompt = new TextPrompt();
  prompt.data = {ariaLabel: 'Quick open', prefix: 'Open', suggestion: ''};
  document.body.append(prompt);
  return () => prompt.remove();
});

it('shows a suggestion behind the text until the next input', async () => {
  const changed = vi.fn();
  prompt.addEventListener(PromptInputEvent.eventName, ({data}) => changed(data));
  prompt.focus();
  await userEvent.keyboard('ab');
  prompt.setSuggestion('cd');
  expect([field('input').value, field('suggestion').value]).toEqual(['ab', 'abcd']);
  // Changing the prefix renders the template again, which must not touch the typed text.
  prompt.setPrefix('Run');
  expect(field('input').value).toBe('ab');
  await userEvent.keyboard('x{Enter}');
  expect([field('input').value, field('suggestion').value]).toEqual(['abx', 'abx']);
  // One event per change of the text, with the whole text in it; Enter adds none.
  expect(changed.mock.calls.flat()).toEqual(['a', 'ab', 'abx']);
  // The suggestion looks like a continuation of the text only if both fields start at the same
  // point.
  const [typed, suggested] = [field('input'), field('suggestion')].map(input => input.getBoundingClientRect());
  expect([typed.x, typed.y]).toEqual([suggested.x, suggested.y]);
});

it('a long text and its suggestion scroll together', async () => {
  prompt.style.width = '200px';
  prompt.focus();
  // 108 characters in a prompt 200 pixels wide, so the field has to scroll.
  await userEvent.keyboard('a long path/'.repeat(9));
  prompt.setSuggestion('to a file');
  const offsets = () => [field('suggestion').scrollLeft, field('input').scrollLeft];
  await new Promise(requestAnimationFrame);
  expect(offsets()[0]).toBeGreaterThan(300);
  expect(offsets()[0]).toBe(offsets()[1]);
  await userEvent.keyboard('{Home}');
  // The browser reports scrolling with a frame, and the suggestion follows in that handler, so its
  // offset may lag behind the key.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  expect(offsets()).toEqual([0, 0]);
});

it('keeps selections inside the text', () => {
  prompt.setText('cart');
  const select = (start: number, end: number) => {
    prompt.setSelectedRange(start, end);
    return [field('input').selectionStart, field('input').selectionEnd];
  };
  // 'cart' has four characters: the end 99 becomes 4, and the end 1 is raised to the start, 2.
  expect([select(2, 99), select(2, 1)]).toEqual([
    [2, 4],
    [2, 2],
  ]);
  expect(() => prompt.setSelectedRange(-1, 1)).toThrow(
    new RangeError('Selected range start must be a nonnegative integer'),
  );
});

it('moves the caret only of the one who types', () => {
  prompt.setText('cart');
  prompt.setSelectedRange(1, 1);
  prompt.focus();
  prompt.setText('carts');
  // The caret was at 1 and goes behind the last of the five characters, since the field has the
  // focus.
  expect(field('input').selectionStart).toBe(5);
});

it('has no fields before it has data', () => {
  const empty = new TextPrompt();
  expect(() => empty.focus()).toThrow('Expected an input element!');
  expect(() => empty.setSuggestion('a')).toThrow('Expected an suggestion element!');
});
