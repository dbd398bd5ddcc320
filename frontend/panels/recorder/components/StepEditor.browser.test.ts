/*
 * Drives the step editor in a browser with real clicks and keys, and checks the steps that it
 * reports. Each test gets a new editor, whose stepedited events are collected in `edits`. The
 * helpers wait for the render after each action; results that come later than that are polled.
 */
import {beforeEach, expect, it} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import type {Step} from '../models/Schema.ts';
import {type StepEditedEvent, StepEditor} from './StepEditor.ts';

let editor: StepEditor;
let edits: Step[];

// The returned function runs after each test and takes the editor out of the page.
beforeEach(() => {
  setUpPage();
  editor = new StepEditor();
  edits = [];
  editor.addEventListener('stepedited', event => edits.push((event as StepEditedEvent).data));
  document.body.append(editor);
  return () => editor.remove();
});

async function edit(step: Step): Promise<void> {
  editor.step = step;
  await editor.updateComplete;
}

/**
 * The `!` only satisfies the types: a missing element still comes back as null, which one test
 * relies on.
 */
const find = (selector: string): HTMLElement => editor.renderRoot.querySelector<HTMLElement>(selector)!;
const input = (attribute: string) => find(`[data-attribute="${attribute}"] rorezuvu-suggestion-input`);

/**
 * Tab leaves the input, and it is this blur that commits the text.
 */
async function type(element: HTMLElement, text: string): Promise<void> {
  await userEvent.click(element);
  await userEvent.keyboard(`${text}{Tab}`);
  await editor.updateComplete;
}

async function press(selector: string): Promise<void> {
  await userEvent.click(find(selector));
  await editor.updateComplete;
}

const click: Step = {type: 'click', selectors: [['a', 'b'], 'c'], offsetX: 1, offsetY: 2};

it('reports each valid change and keeps the step at an invalid one', async () => {
  await edit(click);
  await type(input('offsetX'), '7');
  expect(edits).toEqual([{...click, offsetX: 7}]);
  await type(input('offsetX'), 'far');
  expect(edits.length).toBe(1);
  // This is the same object as before, so the setter keeps the error and the accepted 7.
  await edit(click);
  expect(find('.error').textContent).toContain('Step.offsetX is not a number');
  expect(editor.state.offsetX).toBe(7);
  // Passing through an input is no change.
  await userEvent.keyboard('{Tab}');
  expect(edits.length).toBe(1);
});

it('adds and removes parts of lists, and moves the focus there', async () => {
  await edit(click);
  await press('[name="add-selector-part"]');
  expect(edits.pop()).toEqual({...click, selectors: [['a', '.cls', 'b'], 'c']});
  // The focus moves after the render that adds the input, hence the poll.
  await expect.poll(() => editor.shadowRoot!.activeElement?.getAttribute('data-path')).toBe('selectors.0.1');
  await press('[name="remove-selector"]');
  expect(edits.pop()).toEqual({...click, selectors: ['c']});
  // A click step needs a selector, so removing the last one is refused and nothing is reported.
  await press('[name="remove-selector"]');
  expect(edits).toEqual([]);
  expect(find('.error').textContent).toContain('Step does not have required selectors');
});

it('gives each new attribute row a name of its own', async () => {
  await edit({type: 'waitForElement', selectors: ['a'], attributes: {attribute: 'x', 'attribute-1': 'y'}});
  await press('[name="add-attribute-assertion"]');
  // 'attribute' and 'attribute-1' are taken, so the count goes on to 2.
  expect(edits.pop()).toMatchObject({attributes: {attribute: 'x', 'attribute-1': 'y', 'attribute-2': 'value'}});
});

it('has defaults for a new type and new attributes also without a page', async () => {
  await edit(click);
  await type(input('type'), 'navigate');
  // The default step is made asynchronously, and `updateComplete` does not wait for that.
  await expect.poll(() => edits.pop()).toEqual({type: 'navigate', url: 'https://example.com'});
  await type(input('type'), 'fly');
  expect(find('.error').textContent).toContain('no such type');
  const addEvents = find('[data-attribute="assertedEvents"]');
  expect(addEvents).toBeNull();
  // The first button stands for the first optional attribute that the step lacks.
  await press('.add-buttons > rorezuvu-button');
  await expect.poll(() => edits.pop()).toMatchObject({assertedEvents: [{type: 'navigation'}]});
});

it('goes on with Enter, and takes no input while disabled', async () => {
  await edit(click);
  await userEvent.click(input('offsetX'));
  // The first Enter moves on to offsetY and so commits the 5. The second edit starts from that
  // state, so the last step has both numbers.
  await userEvent.keyboard('5{Enter}6{Enter}');
  expect(edits.at(-1)).toEqual({...click, offsetX: 5, offsetY: 6});
  editor.disabled = true;
  await editor.updateComplete;
  expect(editor.renderRoot.querySelectorAll('rorezuvu-button').length).toBe(0);
});
