/*
 * Drives the whole input with real keys and clicks: the editable content, the suggestion box and
 * the input that joins them. A fresh input with four unsorted options is attached for each test.
 */
import {beforeAll, beforeEach, expect, it} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {SuggestionInput} from './SuggestionInput.ts';

let input: SuggestionInput;
const content = () => input.renderRoot.querySelector('rorezuvu-editable-content')!;
const box = () => input.renderRoot.querySelector('rorezuvu-suggestion-box')!;
const items = () => [...box().renderRoot.querySelectorAll('li')];
/**
 * The texts of the items in order, with " *" after the selected one.
 */
const shown = () => items().map(item => item.textContent!.trim() + (item.className === 'selected' ? ' *' : ''));
/**
 * The input comes first, as its update can give the box new properties and thereby cause the box's
 * own update.
 */
const settled = async () => {
  await input.updateComplete;
  await box().updateComplete;
};
const type = async (keys: string) => {
  await userEvent.keyboard(keys);
  await settled();
};

beforeAll(() => setUpPage());

beforeEach(async () => {
  input = new SuggestionInput();
  input.options = ['b', 'A', 'c', 'Bc'];
  document.body.append(input);
  await settled();
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => input.remove();
});

it('narrows the options to what is typed, and takes one by key', async () => {
  expect(box().checkVisibility()).toBe(false);
  input.focus();
  await settled();
  // Sorting goes by character code, so the capitals come before "b".
  expect([box().checkVisibility(), shown()]).toEqual([true, ['A *', 'Bc', 'b', 'c']]);
  await type('{ArrowUp}');
  expect(shown()).toEqual(['A', 'Bc', 'b', 'c *']);
  await type('b');
  // The match ignores case, and the shorter list puts the cursor back to its first item.
  expect(shown()).toEqual(['Bc *', 'b']);
  await type('{ArrowDown}{Enter}');
  await expect.poll(() => input.value).toBe('b');
  expect(input.matches(':focus-within')).toBe(false);
});

it('takes an option by mouse', async () => {
  input.focus();
  await settled();
  await userEvent.click(items()[1]);
  await expect.poll(() => input.value).toBe('Bc');
});

it('keeps what was typed when it fits no option, on one line', async () => {
  await userEvent.click(content());
  await type('new{Enter}');
  // Enter with nothing to take adds no line break and does not commit; the input's value changes
  // only when it loses the focus.
  expect([shown(), content().value, input.value]).toEqual([[], 'new', '']);
  input.blur();
  expect(input.value).toBe('new');
  await userEvent.click(content());
  await type('x');
  // Focusing selects the whole text, so typing replaces "new" instead of extending it.
  expect(content().value).toBe('x');
});

it('stays where it is when the same options come again', async () => {
  input.focus();
  await type('{ArrowDown}');
  // The same four options in another order, so the cursor has to stay on "Bc".
  input.options = ['A', 'b', 'c', 'Bc'];
  input.placeholder = 'Name';
  await settled();
  expect(shown()).toEqual(['A', 'Bc *', 'b', 'c']);
});

it('offers all options without completion, and highlights what is not edited', async () => {
  Object.assign(input, {autocomplete: false, mimeType: 'text/javascript', value: '"b" + 1', strikethrough: false});
  await expect.poll(() => content().querySelector('.token-string')?.textContent).toBe('"b"');
  expect(getComputedStyle(content()).textDecorationLine).toBe('line-through');
  input.focus();
  await settled();
  // The focus has removed the highlighting elements, all 4 options are offered although none
  // begins with the text, and the whole text is selected.
  expect([content().children.length, shown().length, getSelection()!.toString()]).toEqual([0, 4, '"b" + 1']);
  input.disabled = true;
  await settled();
  expect(content().isContentEditable).toBe(false);
});
