/*
 * Types into a real prompt and compares the commands that reach the console model with the text
 * left in the editor. The setup connects a test engine, selects its execution context and listens
 * for added messages, which fill both `commands` and the prompt's history. Enter is handled
 * asynchronously, so most outcomes are polled for with `vi.waitFor`, while tests of exact timing
 * await `handleEnter` or `requestPreview` directly.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Console} from '#core/common/events/Console.ts';
import {RevealerRegistry, registerRevealer} from '#core/common/registration/Revealer.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {createEngine, type Engine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ConsolePrompt} from './ConsolePrompt.ts';

let engine: Engine;
let prompt: ConsolePrompt;
let commands: string[];

beforeEach(() => {
  setUpPage({'console-autocomplete-on-enter': false, 'text-editor-autocompletion': false});
  // The console is a singleton, and the test of the pasting phrase compares its whole list of
  // messages, so those of earlier tests must go.
  Console.removeInstance();
  RevealerRegistry.removeInstance();
  // The registry has just been emptied, so the console needs a revealer again; this one does
  // nothing.
  registerRevealer({contextTypes: () => [Console], loadRevealer: async () => ({reveal: async () => {}})});
  engine = createEngine();
  engine.peer.emit('Runtime.executionContextCreated', {context: {id: 1, uniqueId: '1', origin: '', name: 'app'}});
  Context.instance().setFlavor(ExecutionContext, engine.model.executionContexts()[0]);
  commands = [];
  engine.model
    .target()
    .model(ConsoleModel)!
    .addEventListener('MessageAdded', ({data}) => {
      commands.push(data.messageText);
      // The prompt doesn't add commands to its history by itself, so the listener does. It may
      // refer to `prompt` before that is assigned, because it runs only once a command has been
      // entered.
      prompt.history().pushHistoryItem(data.messageText);
    });
  prompt = new ConsolePrompt();
  prompt.markAsRoot();
  prompt.show(document.body);
  prompt.focus();
});
afterEach(() => {
  prompt.detach();
  Context.instance().setFlavor(ExecutionContext, null);
});

// In these key strings `{{` types a single brace. Enter breaks the line after the unfinished `f(()
// => {`, but runs it when Control is held or the caret is not at the end. Shift+Enter breaks the
// line even after the complete `1`.
it.each([
  ['1 + 1{Enter}', ['1 + 1'], ''],
  ['{Enter}', [], ''],
  ['f(() => {{{Enter}', [], 'f(() => {\n    '],
  ['f(() => {{{Control>}{Enter}{/Control}', ['f(() => {'], ''],
  ['f(() => {{{ArrowLeft}{Enter}', ['f(() => {'], ''],
  ['1{Shift>}{Enter}{/Shift}+ 2{Enter}', ['1\n+ 2'], ''],
  ['1{Enter}2{Enter}', ['1', '2'], ''],
])('%s evaluates %j and leaves %j', async (keys, expected, left) => {
  await userEvent.keyboard(keys);
  await vi.waitFor(() => expect([commands, prompt.text()]).toEqual([expected, left]));
});

it('evaluates an object literal as an object, by the developer’s will', async () => {
  // Types `{a: 1}`. Without the added parentheses this would be a block with a label and give 1
  // instead of an object.
  await userEvent.keyboard('{{a: 1}{Enter}');
  await vi.waitFor(() =>
    expect(engine.peer.sent('Runtime.evaluate').at(-1)).toMatchObject({
      expression: '({a: 1})',
      objectGroup: 'console',
      replMode: true,
      includeCommandLineAPI: true,
      userGesture: true,
    }),
  );
});

it('begins another line when the context changes while it looks at the code', async () => {
  await userEvent.keyboard('1');
  // Not awaited yet: the call has noted the current context and is waiting for the syntax check
  // when the context changes. The two contexts then differ, so Enter counts as a line break.
  const isHandled = prompt.handleEnter(false);
  Context.instance().setFlavor(ExecutionContext, null);
  await isHandled;
  expect([commands, prompt.text()]).toEqual([[], '1\n']);
});

it('keeps what was typed while there is no app to run it', async () => {
  // Here the context is null both before and after the syntax check, so the text counts as ready
  // to run, and `handleEnter` leaves it untouched, without a line break.
  Context.instance().setFlavor(ExecutionContext, null);
  await userEvent.keyboard('1');
  await prompt.handleEnter(false);
  expect([commands, prompt.text()]).toEqual([[], '1']);
});

it('goes back to earlier commands and forward to what was being typed', async () => {
  // Going up twice from `new` passes '2' and reaches '1', because the repeated '2' is kept once.
  await userEvent.keyboard('1{Enter}2{Enter}2{Enter}new{ArrowUp}{ArrowUp}');
  expect(prompt.text()).toBe('1');
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  expect(prompt.text()).toBe('new');
  expect(Settings.instance().createLocalSetting('console-history', []).get()).toEqual(['1', '2']);
});

describe('the preview', () => {
  const preview = () => prompt.belowEditorElement().textContent;

  it.each([
    ['[1, 2].map(x => x + 1)', '(2)\u00A0[2, 3]'],
    ['42', ''],
    ['globalThis.changed = 1', ''],
    ['undefined', ''],
    ['missing', ''],
  ])('of %s is "%s"', async (text, expected) => {
    // Sets the text without keystrokes. `42` gives no preview because it would repeat the text,
    // and the assignment gives none because it has a side effect.
    prompt.editor.dispatch({changes: {from: 0, insert: text}});
    await prompt.requestPreview();
    expect(preview()).toBe(expected);
    expect(window.top).not.toHaveProperty('changed');
  });

  it('is that of the latest text, whatever comes last', async () => {
    const answers: Array<(answer: object) => void> = [];
    // Holds the answers back, so that the test can choose their order.
    engine.peer.on('Runtime.evaluate', () => new Promise(resolve => answers.push(resolve)));
    const requests = ['"a"+1', '"b"+1'].map(text => {
      prompt.clear();
      prompt.editor.dispatch({changes: {from: 0, insert: text}});
      return prompt.requestPreview();
    });
    // Both requests must have reached the peer before the second is answered ahead of the first.
    // The late 'a1' must then not replace 'b1'.
    await vi.waitFor(() => expect(answers).toHaveLength(2));
    answers[1]({result: {type: 'string', value: 'b1'}});
    answers[0]({result: {type: 'string', value: 'a1'}});
    await Promise.all(requests);
    expect(preview()).toBe("'b1'");
  });
});

it('allows pasting once exactly the phrase was typed', async () => {
  const isAllowed = Settings.instance().createSetting('disable-self-xss-warning', false, 'Synced');
  prompt.showSelfXssWarning();
  // The capital letter makes this an ordinary command: it is run and cleared, but the setting
  // stays false.
  await userEvent.keyboard('Allow pasting{Enter}');
  await vi.waitFor(() => expect(prompt.text()).toBe(''));
  expect(isAllowed.get()).toBe(false);
  await userEvent.keyboard('allow pasting{Enter}');
  await vi.waitFor(() => expect(isAllowed.get()).toBe(true));
  expect(prompt.text()).toBe('');
  expect(
    Console.instance()
      .messages()
      .map(({text, source, level}) => [text.slice(0, 13), source, level]),
  ).toEqual([
    ['Warning: Don’', 'self-xss', 'warning'],
    ['allow pasting', undefined, 'info'],
  ]);
});
