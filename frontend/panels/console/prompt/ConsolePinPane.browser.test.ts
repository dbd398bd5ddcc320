/*
 * Drives a real pane in the browser with a test engine whose peer records the protocol messages.
 * The setup announces one execution context and selects it, and each test then calls `open`, which
 * stores the expressions before it builds the pane. Evaluated code runs against `window.top`, so a
 * test changes a value there and waits for the previews to follow. What is saved is read back
 * through the same `console-pins` setting that the pane writes.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {createEngine, type Engine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ConsolePinPane} from './ConsolePinPane.ts';

/** Expressions are evaluated in the outermost page. */
const values = window.top as {counter?: number};
const button = new ToolbarButton('Create', 'eye');
/**
 * Moves the focus to the button, which the test for Escape and Tab relies on to see where the
 * focus went.
 */
const focusOut = vi.fn(() => button.focus());
let engine: Engine;
let pane: ConsolePinPane;

/**
 * The setting must be filled before the pane is created, because the constructor reads it once and
 * makes its pins from it.
 */
function open(...expressions: string[]): void {
  Settings.instance().createLocalSetting<string[]>('console-pins', []).set(expressions);
  pane = new ConsolePinPane(button, focusOut);
  pane.markAsRoot();
  pane.show(document.body);
}

const pins = () => [...pane.pins];
/**
 * Reads the DOM anew at each call, so that `vi.waitFor` can poll it until a round of evaluations
 * has arrived.
 */
const previews = () => pins().map(({element}) => element.querySelector('.console-pin-preview')!.textContent);
const stored = () => Settings.instance().createLocalSetting<string[]>('console-pins', []).get();

beforeEach(() => {
  setUpPage({'text-editor-autocompletion': false});
  engine = createEngine();
  // The context has to be announced first, since the next step takes it from the model's list.
  engine.peer.emit('Runtime.executionContextCreated', {context: {id: 1, uniqueId: '1', origin: '', name: 'app'}});
  Context.instance().setFlavor(ExecutionContext, engine.model.executionContexts()[0]);
  document.body.append(button.element);
  values.counter = 1;
});
afterEach(() => {
  pane.detach();
  Context.instance().setFlavor(ExecutionContext, null);
});

it('keeps the values of its expressions up to date while it is on the screen', async () => {
  // One expression for each kind of outcome: a value that changes, an exception, a promise to be
  // awaited and an empty text.
  open('counter', 'null.x', 'await Promise.resolve([1])', '');
  const shown = (counter: string) => [counter, expect.stringMatching(/^Uncaught TypeError/), '[1]', 'not available'];
  await vi.waitFor(() => expect(previews()).toEqual(shown('1')));
  expect(pins().map(({element}) => element.classList.contains('error-level'))).toEqual([false, true, false, false]);
  values.counter = 2;
  await vi.waitFor(() => expect(previews()).toEqual(shown('2')));
  pane.hideWidget();
  // Messages still under way must be counted before the number is taken, or they would look like
  // evaluations by a hidden pane.
  await engine.peer.settled();
  const sent = engine.peer.sent('Runtime.evaluate').length;
  // With 250 ms between rounds, 600 ms leaves room for two more, so a round that went on in the
  // background would show up in the count.
  await new Promise(resolve => setTimeout(resolve, 600));
  expect(engine.peer.sent('Runtime.evaluate')).toHaveLength(sent);
  values.counter = 3;
  pane.showWidget();
  await vi.waitFor(() => expect(previews()).toEqual(shown('3')));
});

it('does not wait for an expression that never ends', async () => {
  open('await new Promise(() => {})', 'counter');
  await vi.waitFor(() => expect(previews()[1]).toBe('1'));
  values.counter = 2;
  // The endless first expression holds a round for up to 1000 ms, so the new value may take longer
  // than the default timeout of `vi.waitFor`.
  await vi.waitFor(() => expect(previews()[1]).toBe('2'), 3000);
  // Later rounds must not send the pending expression again, even though `counter` is evaluated
  // repeatedly.
  expect(engine.peer.sent('Runtime.evaluate').filter(({expression}) => expression !== 'counter')).toHaveLength(1);
});

it('changes nothing in the app while an expression is typed', async () => {
  open();
  pane.addPin('', true);
  await userEvent.keyboard('counter = 5 ');
  // An assignment has a side effect, so while it is being edited a placeholder stands in for its
  // value and `counter` stays 1. Enter then runs it for real.
  await vi.waitFor(() => expect(previews()).toEqual(['(…)']));
  expect(values.counter).toBe(1);
  await userEvent.keyboard('{Enter}');
  expect(focusOut).toHaveBeenCalled();
  // The space typed at the end is not stored.
  expect(stored()).toEqual(['counter = 5']);
  await vi.waitFor(() => expect(previews()).toEqual(['5']));
});

it.each(['{Escape}', '{Tab}'])('%s takes back what was typed', async key => {
  open('counter');
  pins()[0].focus();
  await userEvent.keyboard(` + 1 ${key}`);
  expect(pins()[0].editor.state.sliceDoc()).toBe('counter');
  expect(stored()).toEqual(['counter']);
  expect(deepActiveElement(document)?.getRootNode()).toBe(button.element.shadowRoot);
});

it('moves the focus to the neighbour of a removed expression', async () => {
  open('1', '2', '3');
  const focused = () => pins().findIndex(({element}) => element.hasFocus());
  pane.removePin(pins()[1]);
  // Removing '2' focuses its successor '3', which now has index 1. Removing that one leaves no
  // successor, so the focus falls back to '1' at index 0.
  expect([stored(), focused()]).toEqual([['1', '3'], 1]);
  pane.removePin(pins()[1]);
  expect([stored(), focused()]).toEqual([['1'], 0]);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  pins()[0].deletePinIcon.click();
  expect(stored()).toEqual([]);
  expect(button.element.hasFocus()).toBe(true);
});

it('keeps the expressions that another window has stored', () => {
  open('1');
  const {storage, name} = pane.pinsSetting;
  // Writes to the storage behind the setting's back, as another window would. The pane knows just
  // '1' and '3', yet '2' survives its save and comes after them.
  storage.set(name, '["1","2"]');
  pane.addPin('3');
  expect(JSON.parse(storage.get(name)!)).toEqual(['1', '3', '2']);
});
