/*
 * Edits a `div` in place and checks what the owner's handlers receive and what is left of the
 * element afterwards. `start` opens the edit with the shared mocks as handlers, which are cleared
 * before each test, and a key or a change of focus then ends it.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import '#core/dom_extension/dom_extension.ts';
import {Config, InplaceEditor} from './InplaceEditor.ts';

const commit = vi.fn();
const cancel = vi.fn();
let element: HTMLElement;
let before: HTMLButtonElement;

beforeEach(() => {
  vi.clearAllMocks();
  document.body.replaceChildren();
  before = document.body.appendChild(document.createElement('button'));
  element = document.body.appendChild(document.createElement('div'));
  element.textContent = 'old';
  element.setAttribute('role', 'cell');
  // An edit has to raise this to 0 and put -1 back at its end.
  element.tabIndex = -1;
  // Gives the edit a place to return the focus to.
  before.focus();
});

const start = (blurHandler?: () => boolean): Config => {
  const config = new Config<unknown>(commit, cancel, 'context', blurHandler);
  InplaceEditor.startEditing(element, config);
  // With all of it selected, typing replaces "old" instead of adding to it.
  getSelection()!.selectAllChildren(element);
  return config;
};

it.each([
  ['new{Enter}', ''],
  ['new{Tab}', 'forward'],
  ['new{Shift>}{Tab}{/Shift}', 'backward'],
])('commits by %s', async (keys, direction) => {
  const changed = vi.fn();
  element.addEventListener('change', changed);
  start();
  expect([element.tabIndex, element.getAttribute('role')]).toEqual([0, 'textbox']);
  await userEvent.keyboard(keys);
  expect(commit.mock.calls).toEqual([[element, 'new', 'old', 'context', direction]]);
  // Closing the field moves the focus away, which would commit a second time by `blur` if the
  // listeners weren't removed first.
  expect(changed).toHaveBeenCalledOnce();
  expect(document.activeElement).toBe(before);
  // Removing the last class leaves an empty `class` attribute behind.
  expect(element.outerHTML).toBe('<div role="cell" tabindex="-1" class="">new</div>');
});

it('puts the old text back on Escape', async () => {
  start();
  await userEvent.keyboard('new{Escape}');
  expect([element.textContent, cancel.mock.calls, commit.mock.calls]).toEqual(['old', [[element, 'context']], []]);
});

it('commits when the field is left, unless its owner says otherwise', () => {
  // The handler's false keeps the edit open when the focus goes. Enter doesn't ask it and commits,
  // and the second edit, with the default handler, commits on leaving: two calls.
  start(() => false);
  before.focus();
  expect(commit).not.toHaveBeenCalled();
  element.focus();
  element.dispatchEvent(new KeyboardEvent('keydown', {key: 'Enter'}));
  start();
  before.focus();
  expect(commit).toHaveBeenCalledTimes(2);
});

it('edits an element once at a time, and lets its owner answer other keys', async () => {
  const config = start();
  expect(InplaceEditor.startEditing(element, config)).toBeNull();
  // An empty result lets the editing go on; "move-forward" reaches the commit handler as
  // "forward".
  config.setPostKeydownFinishHandler(event => ((event as KeyboardEvent).key === 'F2' ? 'move-forward' : ''));
  // This Enter belongs to the input method and must not commit.
  element.dispatchEvent(new KeyboardEvent('keydown', {key: 'Enter', isComposing: true}));
  expect(commit).not.toHaveBeenCalled();
  await userEvent.keyboard('{F2}');
  expect(commit).toHaveBeenCalledWith(element, 'old', 'old', 'context', 'forward');
});
