/*
 * Exercises the small factories for controls together with the helpers for text, highlighting,
 * batching, dialogs and dragging that surround them. Elements that need layout or focus go through
 * a helper that puts them into the document and notes them in a shared list, which is emptied
 * after each test. Time is driven explicitly, by fake timers for the long press and by animation
 * frames for the postponed calls.
 */
import {afterEach, beforeAll, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {endBatchUpdate, invokeOnceAfterBatchUpdate, startBatchUpdate} from '#ui/legacy/dom/BatchUpdate.ts';
import {
  applyDomChanges,
  type DomChange,
  highlightSearchResults,
  revertDomChanges,
} from '#ui/legacy/dom/Highlighting.ts';
import {asyncStackTraceLabel, formatTimestamp} from '#ui/legacy/dom/Labels.ts';
import {measureTextWidth, trimTextEnd, trimTextMiddle} from '#ui/legacy/dom/TextMeasuring.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {ConfirmDialog} from '#ui/legacy/overlays/ConfirmDialog.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import {LongClickController} from '#ui/legacy/toolbar/LongClickController.ts';
import {CheckboxLabel} from './CheckboxLabel.ts';
import {createFileSelectorElement, createHistoryInput, createSelect} from './UIUtils.ts';

beforeAll(() => setUpPage());
const shown: Element[] = [];
/**
 * Returns the element with its own type, so that creating and showing fit into one expression.
 */
function show<T extends Element>(element: T): T {
  document.body.append(element);
  shown.push(element);
  return element;
}
afterEach(() => {
  // Emptying the list while reading it keeps later tests from removing the same elements again.
  for (const element of shown.splice(0)) {
    element.remove();
  }
});
/**
 * Frame callbacks run in the order of their request, so work requested for the same frame before
 * this call is done when the promise resolves.
 */
const frame = (): Promise<unknown> => new Promise(requestAnimationFrame);

it('brings committed values of a history input back', async () => {
  const input = show(createHistoryInput());
  const heard = vi.fn();
  input.addEventListener('input', () => heard(input.value));
  input.focus();
  // The second Enter repeats the last committed text and adds nothing, leaving the history as "a"
  // and the open entry.
  await userEvent.keyboard('a{Enter}{Enter}');
  input.select();
  // After this Enter the position rests on "b" itself, so one step up gives "a". Another stays
  // there, as it is the oldest entry, and three steps down end at the empty open entry.
  await userEvent.keyboard('b{Enter}{ArrowUp}');
  expect(input.value).toBe('a');
  await userEvent.keyboard('{ArrowUp}');
  expect(input.value).toBe('a');
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}');
  expect(input.value).toBe('');
  expect(heard).toHaveBeenLastCalledWith('');
});

it('gives the same file again', async () => {
  const callback = vi.fn();
  const input = show(createFileSelectorElement(callback, '.har'));
  input.style.display = '';
  const file = new File(['{}'], 'a.har');
  for (let i = 0; i < 2; i++) {
    // The click runs the listener that clears the input, so choosing the same file a second time
    // counts as a change again.
    input.dispatchEvent(new MouseEvent('click', {cancelable: true}));
    await userEvent.upload(input, file);
  }
  expect(callback.mock.calls.map(([{name}]) => name)).toEqual(['a.har', 'a.har']);
});

it('makes options and groups', () => {
  // The 4 is no string and is left out, so the group holds one option.
  const select = createSelect('Speed', ['Fast Mode', new Map([['Slow', ['3G', 4]]])]);
  expect(select.querySelector('option')?.getAttribute('jslog')).toContain('context: fast-mode');
  expect([...select.querySelectorAll('optgroup option')].map(option => option.textContent)).toEqual(['3G']);
  expect(select.ariaLabel).toBe('Speed');
});

it('toggles a checkbox by its text', async () => {
  const label = show(CheckboxLabel.create('Text', false, 'Subtitle'));
  await userEvent.click(label.textElement);
  expect([label.checkboxElement.checked, label.textElement.textContent]).toEqual([true, 'TextSubtitle']);
});

it('tells a long press from a click', () => {
  vi.useFakeTimers();
  const element = document.createElement('button');
  const callback = vi.fn();
  const controller = new LongClickController(element, callback);
  const send = (type: string, button = 0): boolean => element.dispatchEvent(new PointerEvent(type, {button}));
  // Lets the full time of a long press pass before counting, so a press that is still pending gets
  // reported first.
  const calls = (): number => {
    vi.advanceTimersByTime(LongClickController.TIME_MS);
    return callback.mock.calls.length;
  };
  // A click before the time is up ends the press, and button 2 does not start one, so the count
  // stays 0.
  send('pointerdown');
  send('click');
  send('pointerdown', 2);
  expect(calls()).toBe(0);
  send('pointerdown');
  expect(calls()).toBe(1);
  element.dispatchEvent(new KeyboardEvent('keydown', {key: 'Enter'}));
  element.dispatchEvent(new KeyboardEvent('keydown', {key: 'Enter', repeat: true}));
  // The key is released before the clock moves, so neither the first keydown nor its repetition
  // adds a call.
  element.dispatchEvent(new KeyboardEvent('keyup', {key: 'Enter'}));
  expect(calls()).toBe(1);
  controller.dispose();
  send('pointerdown');
  expect(calls()).toBe(1);
  vi.useRealTimers();
});

it('highlights ranges across nodes, and undoes and repeats it', () => {
  const element = document.createElement('div');
  element.innerHTML = 'one <b>two</b> three';
  const original = element.innerHTML;
  const changes: DomChange[] = [];
  // The text has 13 characters. The range from 2 with length 7 crosses three text nodes yet yields
  // a single span, while the one from 12 would run to 21, past the end, and yields none.
  const spans = highlightSearchResults(
    element,
    [
      {offset: 0, length: 1},
      {offset: 2, length: 7},
      {offset: 10, length: 1},
      {offset: 12, length: 9},
    ],
    changes,
  );
  expect(spans.map(span => span.textContent)).toEqual(['o', 'e two t', 'r']);
  expect(element.textContent).toBe('one two three');
  const highlighted = element.innerHTML;
  // The recorded changes must work both ways: undoing restores the exact markup, and applying them
  // again gives the same highlighted markup.
  revertDomChanges(changes);
  expect(element.innerHTML).toBe(original);
  applyDomChanges(changes);
  expect(element.innerHTML).toBe(highlighted);
});

it('trims texts to a width', () => {
  const context = document.createElement('canvas').getContext('2d')!;
  context.font = '12px monospace';
  // Some fonts have an ellipsis as wide as two letters.
  const width = measureTextWidth(context, 'abcd…');
  const measure = vi.spyOn(context, 'measureText');
  expect(trimTextEnd(context, 'abcdefghij', width)).toBe('abcd…');
  expect(trimTextEnd(context, 'abcdefghij', width - 1)).toBe('abc…');
  expect(trimTextMiddle(context, 'abcdefghij', width)).toBe('ab…ij');
  expect(trimTextMiddle(context, 'abc', width)).toBe('abc');
  expect(trimTextEnd(context, 'abc', 10)).toBe('');
  measure.mockClear();
  // Four calls lead to three measurements: the repetition of one length is answered without
  // measuring and that of the other is not, which puts the limit for reuse between 200 and 201
  // characters.
  for (const length of [200, 200, 201, 201]) {
    measureTextWidth(context, 'y'.repeat(length));
  }
  expect(measure).toHaveBeenCalledTimes(3);
});

it('runs postponed calls once, in the frame after the outermost batch', async () => {
  const log: string[] = [];
  const object = {update: () => void log.push('update')};
  startBatchUpdate();
  startBatchUpdate();
  invokeOnceAfterBatchUpdate(object, object.update);
  invokeOnceAfterBatchUpdate(object, object.update);
  // Ends only the inner batch, so the frame awaited next must pass without a call.
  endBatchUpdate();
  await frame();
  expect(log).toEqual([]);
  endBatchUpdate();
  expect(log).toEqual([]);
  await frame();
  expect(log).toEqual(['update']);
  // Outside a batch the call also waits for a frame. That it runs again shows that the earlier
  // registration was dropped after its run.
  invokeOnceAfterBatchUpdate(object, object.update);
  await frame();
  expect(log).toHaveLength(2);
});

// With two frames it is the last one that names the awaiting function, and an empty name reads as
// anonymous.
it.each([
  ['Promise.resolve', [], 'Promise resolved (async)'],
  ['await', [{functionName: 'a'}, {functionName: ''}], 'await in (anonymous)'],
  ['await', [], 'await'],
  ['setTimeout', [], 'setTimeout'],
  ['', [], 'Async Call'],
])('calls an asynchronous "%s" after %j "%s"', (description, frames, label) => {
  expect(asyncStackTraceLabel(description, frames)).toBe(label);
});

it('writes a moment in local time', () => {
  // Built from local date parts, so the expected text holds in every time zone; month 0 is
  // January.
  const time = new Date(2026, 0, 2, 9, 5, 3, 7).getTime();
  expect([formatTimestamp(time, false), formatTimestamp(time, true)]).toEqual([
    '09:05:03.007',
    '2026-01-02 09:05:03.007',
  ]);
});

it.each([
  ['OK', true, () => userEvent.keyboard('{Enter}')],
  ['Cancel', false, () => userEvent.keyboard('{Tab}{Enter}')],
  ['Escape', false, () => userEvent.keyboard('{Escape}')],
  ['a click outside', false, () => userEvent.click(document.body, {position: {x: 5, y: 5}})],
  ['another dialog', false, async () => new Dialog('Test').show()],
])('a confirmation ends by %s with %s', async (_by, expected, act) => {
  // The promise is not awaited yet, because it settles only once the action below has ended the
  // dialog.
  const answer = ConfirmDialog.show('Really?', 'Delete');
  expect(Dialog.getInstance()?.contentElement.ariaLabel).toBe('Really?');
  await act();
  expect(await answer).toBe(expected);
  // After the row that opens another dialog, that dialog is still up and has to go before the
  // panes are counted.
  Dialog.getInstance()?.hide();
  expect(GlassPanePanes.size).toBe(0);
});

it('drags behind a shield until the button is up', () => {
  const element = show(document.createElement('div'));
  const log: string[] = [];
  // The start callback returns the new length of the log as a boolean, which is true and so lets
  // the drag begin. A true result from the drag callback, given here for clientX 99, stops the
  // drag.
  installDragHandle(
    element,
    () => Boolean(log.push('start')),
    event => {
      log.push('drag');
      return event.clientX === 99;
    },
    () => log.push('end'),
    'move',
  );
  const send = (type: string, init: PointerEventInit = {}, target: Element = element): boolean =>
    target.dispatchEvent(new PointerEvent(type, {bubbles: true, buttons: 1, ...init}));
  send('pointerdown', {button: 2});
  send('pointerdown');
  expect(document.body.style.cursor).toBe('move');
  send('pointermove');
  // Leaving the element in mid-drag raises the shield, so one pane is counted. Later moves reach
  // the body instead and must still be heard.
  send('pointerout');
  expect(GlassPanePanes.size).toBe(1);
  send('pointermove', {}, document.body);
  // A move without a pressed button means that the release went unnoticed, and it ends the drag as
  // a release would.
  send('pointermove', {buttons: 0}, document.body);
  expect([log.splice(0), GlassPanePanes.size, document.body.style.cursor]).toEqual([
    ['start', 'drag', 'drag', 'end'],
    0,
    '',
  ]);
  send('pointerdown');
  send('pointermove', {clientX: 99});
  // The drag callback has already stopped this drag, so the release logs no "end".
  send('pointerup');
  expect(log).toEqual(['start', 'drag']);
});
