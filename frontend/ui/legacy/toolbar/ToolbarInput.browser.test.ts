/*
 * Drives the text field in a real browser, first as an item made in code, then as an element
 * written in markup. Each test gets a fresh page and a toolbar attached to the body, since focus
 * and visibility need a connected element. Mocks collect the events, and the checks compare their
 * order and number as well as the text.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {Toolbar} from './Toolbar.ts';
import {ToolbarInput} from './ToolbarInput.ts';

let toolbar: Toolbar;

beforeEach(() => {
  setUpPage();
  toolbar = document.body.appendChild(new Toolbar());
});
afterEach(() => toolbar.remove());

it('tells what is typed; Escape clears it once and then passes on', async () => {
  const input = new ToolbarInput('Search');
  const [changed, entered, passed] = [vi.fn(), vi.fn(), vi.fn()];
  input.addEventListener('TextChanged', ({data}) => changed(data));
  input.addEventListener('EnterPressed', ({data}) => entered(data));
  toolbar.appendToolbarItem(input);
  // Sits on an ancestor of the field, so it sees just the keys that the field lets through.
  toolbar.addEventListener('keydown', event => passed(event.key));
  const clearButton = input.element.querySelector<HTMLElement>('.toolbar-input-clear-button')!;
  expect(clearButton.checkVisibility()).toBe(false);

  input.focus();
  expect(input.element.classList.contains('focused')).toBe(true);
  // The first Enter meets an empty field and reports nothing; the second reports "a".
  await userEvent.keyboard('{Enter}a{Enter}');
  expect(clearButton.checkVisibility()).toBe(true);
  await userEvent.keyboard('{Escape}{Escape}');
  // Typing gives "a" and the first Escape gives the empty text. The second Escape has nothing to
  // clear, so it adds no entry and reaches the toolbar instead.
  expect(changed.mock.calls).toEqual([['a'], ['']]);
  expect(entered.mock.calls).toEqual([['a']]);
  expect(passed.mock.calls.flat().filter(key => key === 'Escape')).toHaveLength(1);

  input.setValue('quiet');
  // Still two calls, because `setValue` without `notify` is silent.
  expect(changed).toHaveBeenCalledTimes(2);
  await userEvent.click(clearButton);
  expect([input.value(), changed.mock.lastCall]).toEqual(['', ['']]);
  expect(input.element.classList.contains('focused')).toBe(true);
  input.setEnabled(false);
  await userEvent.keyboard('b');
  expect(input.value()).toBe('');
});

it('leaves Escape and Enter to an input method that composes', () => {
  const input = new ToolbarInput('Search');
  const entered = vi.fn();
  input.addEventListener('EnterPressed', entered);
  toolbar.appendToolbarItem(input);
  input.setValue('网络');
  for (const key of ['Enter', 'Escape']) {
    // Made by hand to set `isComposing`; it bubbles as a real key press does.
    const event = new KeyboardEvent('keydown', {key, isComposing: true, bubbles: true});
    input.element.querySelector('.text-prompt')!.dispatchEvent(event);
  }
  expect([input.value(), entered.mock.calls.length]).toEqual(['网络', 0]);
});

it('the element for templates keeps its early value, tells changes and completes from a data list', async () => {
  // The field looks up its list when it is connected, so both are inserted together.
  toolbar.innerHTML = `<datalist id="keys"><option value="method:"><option value="mime-type:"><option value="url:"></datalist>
    <rorezuvu-toolbar-input type="filter" list="keys" value="old"></rorezuvu-toolbar-input>`;
  const field = toolbar.querySelector('rorezuvu-toolbar-input')!;
  const prompt = field.querySelector<HTMLElement>('.text-prompt')!;
  expect(prompt.textContent).toBe('old');
  const changed = vi.fn();
  field.addEventListener('change', event => changed((event as CustomEvent).detail));
  // Repeats the current value, which must not count as a change; just "new" is reported.
  field.setAttribute('value', 'old');
  field.setAttribute('value', 'new');
  expect(changed.mock.calls).toEqual([['new']]);

  field.setAttribute('value', '');
  field.focus();
  // The word being completed is "me". It fits "method:" but not "mime-type:", so "thod:" is
  // offered.
  await userEvent.keyboard('a me');
  // Completions arrive asynchronously, hence the polling.
  await expect.poll(() => prompt.querySelector('.auto-complete-text')?.textContent).toBe('thod:');
  await userEvent.keyboard('{Tab}');
  expect(prompt.textContent).toBe('a method:');
});
