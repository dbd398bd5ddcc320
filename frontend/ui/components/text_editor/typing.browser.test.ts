/*
 * Types into real editors in a browser and checks what completion, history, argument hints, the
 * Tab key and the position marks make of it. A test puts its editor into the shared `editor`
 * variable, from where it is removed afterwards. Lists and hints are looked up in the page's
 * tooltip host, not in the editor. Results that come late are awaited by polling, while a fixed
 * delay is used where something must not happen, since there is nothing to wait for.
 */
import {type CompletionSource, completionStatus, currentCompletions} from '@codemirror/autocomplete';
import {insertNewlineAndIndent} from '@codemirror/commands';
import {javascript, javascriptLanguage} from '@codemirror/lang-javascript';
import {type Extension, Prec} from '@codemirror/state';
import {keymap} from '@codemirror/view';
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {openEditor} from '#testing/editors.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {AutocompleteHistory} from './AutocompleteHistory.ts';
import {argumentHints, closeArgumentsHintsTooltip} from './argumentHints.ts';
import * as Config from './config.ts';
import {clearHighlightedPosition, positionHighlighter, setHighlightedPosition} from './ExecutionPositionHighlighter.ts';
import type {TextEditor} from './TextEditor.ts';
import {TextEditorHistory} from './TextEditorHistory.ts';

let editor: TextEditor;

const textOf = ({state}: TextEditor) => state.sliceDoc();
/**
 * Gives null while the tooltip is closed, but throws if the host doesn't exist yet. Inside of
 * `waitFor` both just lead to another try.
 */
const tooltip = (selector: string) =>
  document.querySelector('.editor-tooltip-host')!.shadowRoot!.querySelector<HTMLElement>(selector);
/**
 * With `run` returning true the key counts as handled and bindings of lower precedence don't see
 * it; with false it goes on to them.
 */
const keyOf = (run: () => boolean, key: string): Extension => keymap.of([{key, run}]);

beforeEach(() => setUpPage());
afterEach(() => editor.remove());

describe('completion', () => {
  const source: CompletionSource = context => {
    // The pattern also matches an empty string, so there is a match at any position and the `!`
    // holds.
    const word = context.matchBefore(/\w*/)!;
    const options = ['document', 'documentation', 'dock'].map(label => ({label}));
    // Without a word before the cursor nothing is offered unless the user asks for it. `validFor`
    // lets CodeMirror filter the same options while more word characters are typed, instead of
    // calling the source again.
    return word.text || context.explicit ? {from: word.from, options, validFor: /^\w*$/} : null;
  };
  // Takes the part of a prompt that sends its text on Enter. A call means that completion has let
  // the key through.
  const sent = vi.fn(() => true);

  // Returns without waiting for a list, which the test with the setting turned off needs, as no
  // list comes there.
  async function openAndType(keys: string, ...extensions: Extension[]): Promise<void> {
    sent.mockClear();
    editor = openEditor('', [
      javascriptLanguage,
      javascriptLanguage.data.of({autocomplete: source}),
      Config.autocompletion.instance(),
      Config.showCompletionHint,
      keyOf(sent, 'Enter'),
      extensions,
    ]);
    await userEvent.keyboard(keys);
  }

  async function typeWith(keys: string, ...extensions: Extension[]): Promise<void> {
    await openAndType(keys, ...extensions);
    await vi.waitFor(() => expect(completionStatus(editor.state)).toBe('active'));
    // A list that has just opened isn't meant by the next key.
    await new Promise(resolve => setTimeout(resolve, 100));
  }

  // 'docu' leaves 'document' and 'documentation' but not 'dock', and the first is selected, so one
  // ArrowDown leads to the second. In the last case Escape closes the list, so Enter finds nothing
  // to accept, goes to `sent`, and the text stays 'docu'.
  it.each([
    ['{Tab}', 'document', false],
    ['{ArrowDown}{Tab}', 'documentation', false],
    ['{ArrowRight}', 'document', false],
    ['{Enter}', 'document', false],
    ['{Escape}{Enter}', 'docu', true],
  ])('%s makes it %s', async (keys, text, isSent) => {
    await typeWith('docu');
    // The hint adds 'ment' to the typed 'docu'. It is part of the display and not of the document,
    // which `textOf` reads.
    expect(Config.contentIncludingHint(editor.editor)).toBe('document');
    await userEvent.keyboard(keys);
    expect([textOf(editor), sent.mock.calls.length > 0]).toEqual([text, isSent]);
  });

  // The list is open here too, as `typeWith` waits for it, yet Enter is not used to accept an
  // option.
  it('leaves Enter to the prompt when it is conservative', async () => {
    await typeWith('docu', Config.conservativeCompletion);
    await userEvent.keyboard('{Enter}');
    expect([textOf(editor), sent.mock.calls.length]).toEqual(['docu', 1]);
  });

  it('shows its list outside of the editor, in the look of the page', async () => {
    await typeWith('do');
    const list = tooltip('.cm-tooltip-autocomplete')!;
    // All three labels begin with 'do', so they rank equally and are sorted by name. `textContent`
    // joins them without a gap.
    expect(list.textContent).toBe('dockdocumentdocumentation');
    const selected = getComputedStyle(tooltip('[aria-selected]')!);
    const expected = getComputedStyle(document.documentElement).getPropertyValue('--sys-color-tonal-container');
    // A custom property is read as the text it was written in, whereas `backgroundColor` is read
    // in the browser's computed form. Setting the text as the colour of a probe element brings
    // both into the same form.
    const probe = document.createElement('i');
    probe.style.color = expected;
    document.body.append(probe);
    expect(selected.backgroundColor).toBe(getComputedStyle(probe).color);
    probe.remove();
  });

  it('hints at nothing where the cursor is inside a word', async () => {
    // Two steps left put the cursor between 'do' and 'nt'. The source sees just 'do' and offers
    // all three options, but a hint shown there would split the word, so the content stays 'dont'.
    await typeWith('dont{ArrowLeft}{ArrowLeft}{Control>} {/Control}');
    expect(currentCompletions(editor.state)).toHaveLength(3);
    expect(Config.contentIncludingHint(editor.editor)).toBe('dont');
  });

  it('opens by itself only while the setting is on', async () => {
    moduleSetting('text-editor-autocompletion').set(false);
    await openAndType('docu');
    // Long enough for a list to open if typing still caused it. Asking by Ctrl+Space has to work
    // regardless of the setting.
    await new Promise(resolve => setTimeout(resolve, 400));
    expect(completionStatus(editor.state)).toBeNull();
    await userEvent.keyboard('{Control>} {/Control}');
    await vi.waitFor(() => expect(completionStatus(editor.state)).toBe('active'));
  });
});

describe('history', () => {
  let history: AutocompleteHistory;

  function openPrompt(...entries: string[]): void {
    history = new AutocompleteHistory(Settings.instance().createLocalSetting<string[]>('test-history', []));
    // The tests share one setting name, so entries stored by an earlier test could otherwise show
    // up here.
    history.clear();
    for (const entry of entries) {
      history.pushHistoryItem(entry);
    }
    // The key handlers name `mover` before it is declared, because it needs the finished editor.
    // That works since they run on a key press, by which time the last line of this function has
    // set it.
    editor = openEditor('', [
      keyOf(() => mover.moveHistory(-1), 'ArrowUp'),
      keyOf(() => mover.moveHistory(1), 'ArrowDown'),
      keyOf(() => mover.moveHistory(-1, true), 'Ctrl-p'),
      Prec.high(keymap.of([{key: 'Shift-Enter', run: insertNewlineAndIndent}])),
    ]);
    const mover = new TextEditorHistory(editor, history);
  }

  // A single press leaves the two-line entry in either direction, so after a step back the cursor
  // has to stand on its first line and after a step forward on its last. The unsent 'x' comes back
  // after 'c', and one more ArrowDown changes nothing.
  it('steps back from the first line and forward from the last, and returns to the unsent text', async () => {
    openPrompt('a', 'b1\nb2', 'c');
    await userEvent.keyboard('x');
    const seen = [];
    for (const key of ['Up', 'Up', 'Up', 'Up', 'Down', 'Down', 'Down', 'Down', 'Down']) {
      await userEvent.keyboard(`{Arrow${key}}`);
      seen.push(textOf(editor));
    }
    // The last step back finds nothing; the first forward then leaves the oldest entry, which is shown still.
    expect(seen).toEqual(['c', 'b1\nb2', 'a', 'a', 'a', 'b1\nb2', 'c', 'x', 'x']);
  });

  it('leaves the keys to the cursor inside of the text', async () => {
    openPrompt('a');
    // The cursor is on the second line after '2', so ArrowUp just moves it to the first.
    await userEvent.keyboard('1{Shift>}{Enter}{/Shift}2{ArrowUp}');
    expect(textOf(editor)).toBe('1\n2');
    // ArrowDown brings the cursor back to the last line, from where a plain step back isn't
    // possible. Ctrl+P passes true as the second argument, which steps back from any line.
    await userEvent.keyboard('{ArrowDown}{Control>}p{/Control}');
    expect(textOf(editor)).toBe('a');
  });

  it('keeps the newest 300, each once in a row', () => {
    openPrompt('a', 'a', 'b', 'a');
    const stored = () => Settings.instance().createLocalSetting<string[]>('test-history', []).get();
    // Only neighbours are merged: the second 'a' is dropped, but the one after 'b' is kept.
    expect(stored()).toEqual(['a', 'b', 'a']);
    for (let index = 0; index < 350; index++) {
      history.pushHistoryItem(`entry ${index}`);
    }
    // The limit is on what is stored, not on what is in memory: 3 + 350 = 353 entries, of which
    // the oldest 53 aren't stored. These are 'a', 'b', 'a' and entries 0 to 49, so the first one
    // stored is 'entry 50'.
    expect([history.length(), stored().length, stored()[0]]).toEqual([353, 300, 'entry 50']);
    // Matches come newest first and stop at the given count, so 'entry 1' itself and 'entry 10' to
    // 'entry 19' aren't reached.
    expect([...history.matchingEntries('entry 1', 3)]).toEqual(['entry 199', 'entry 198', 'entry 197']);
  });

  it('keeps so much that other things can be stored, and passes over what is too long', () => {
    const [long, half] = ['x'.repeat(1_000_001), 'y'.repeat(500_000)];
    openPrompt('a', `1${half}`, 'b', long, `2${half}`, 'c');
    const stored = Settings.instance().createLocalSetting<string[]>('test-history', []).get();
    // Counted from the newest, 'c' and the second half fit, the long text is passed over and 'b'
    // fits again. The first half would bring the sum to 1,000,004 characters and is left out, but
    // the tiny 'a' before it is still kept. In memory all six remain.
    expect(stored.map(text => text.slice(0, 2))).toEqual(['a', 'b', '2y', 'c']);
    expect(history.length()).toBe(6);
  });

  it('does not step back into nothing', () => {
    openPrompt();
    // The unsent text handed to `previous` must not become an entry, so the length stays 0.
    expect([history.previous('x'), history.length(), history.next()]).toEqual([undefined, 0, undefined]);
  });
});

describe('argument hints', () => {
  beforeEach(() => {
    registerModels();
    const {target, peer} = createTarget();
    // Answers for the inspected page: 'price' evaluates to a function whose parameters can be read
    // from its description, and any other expression to a number.
    peer.on('Runtime.evaluate', ({expression}: {expression: string}) => ({
      result:
        expression === 'price'
          ? {type: 'function', objectId: '1', description: 'function price(item, factor = 2, ...rest) {}'}
          : {type: 'number', value: 1, description: '1'},
    }));
    const context = new ExecutionContext(target.model(RuntimeModel)!, 1, undefined, '', '', true);
    Context.instance().setFlavor(ExecutionContext, context);
    editor = openEditor('', [javascript(), argumentHints()]);
    // Vitest runs the returned function after each test, so the execution context doesn't leak
    // into the next one.
    return () => Context.instance().setFlavor(ExecutionContext, null);
  });

  const hint = () => tooltip('.cm-argumentHints');
  // Null has two meanings here: no hint is open, or one is open with no parameter in bold.
  const current = () => hint()?.querySelector('b')?.textContent ?? null;
  // The editor got its field from another call of `argumentHints`, so closing by this one works
  // only as long as each call hands out the same field.
  const [field] = argumentHints();

  it('show the parameter that is being typed', async () => {
    await userEvent.keyboard('price(');
    await vi.waitFor(() => expect(current()).toBe('item'));
    expect(hint()!.textContent).toBe('ƒ(item, factor, ...rest)');
    // The keys add up to `price(1, 2, 3, 4`. The third and the fourth argument both belong to
    // '...rest'. Home and ArrowRight then put the cursor behind the 'p', outside of the brackets,
    // where no parameter is current.
    for (const [keys, parameter] of [
      ['1', 'item'],
      [', ', 'factor'],
      ['2', 'factor'],
      [', 3, 4', '...rest'],
      ['{Home}{ArrowRight}', null],
    ]) {
      await userEvent.keyboard(keys!);
      await vi.waitFor(() => expect(current()).toBe(parameter));
    }
  });

  it('stay closed for the call for which they were closed', async () => {
    await userEvent.keyboard('price(');
    await vi.waitFor(() => expect(current()).toBe('item'));
    expect(closeArgumentsHintsTooltip(editor.editor, field)).toBe(true);
    // The result tells whether there was something to close, so the second call gives false.
    expect(closeArgumentsHintsTooltip(editor.editor, field)).toBe(false);
    await userEvent.keyboard('1');
    await new Promise(resolve => setTimeout(resolve, 100));
    expect(hint()).toBeNull();
    // The new call has its own hint, although the one before it on the same line was closed by
    // hand.
    await userEvent.keyboard(') + price(');
    await vi.waitFor(() => expect(current()).toBe('item'));
  });

  it('come back with the focus', async () => {
    await userEvent.keyboard('price(');
    await vi.waitFor(() => expect(current()).toBe('item'));
    editor.editor.contentDOM.blur();
    await vi.waitFor(() => expect(hint()).toBeNull());
    editor.focus();
    // No key is pressed in between; the focus alone has to bring the hint back.
    await vi.waitFor(() => expect(current()).toBe('item'));
  });

  it('are not there for what is no function', async () => {
    await userEvent.keyboard('amount(');
    await new Promise(resolve => setTimeout(resolve, 100));
    expect(hint()).toBeNull();
  });
});

// In an empty editor Tab must move the focus rather than indent, or keyboard users would be stuck
// in it. Shift+Tab has moved the focus to the button before, hence the call of `focus` ahead of
// the second half.
it('an empty editor lets Tab leave it both ways', async () => {
  editor = openEditor('', []);
  const [before, after] = [document.createElement('button'), document.createElement('button')];
  editor.before(before);
  editor.after(after);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(document.activeElement).toBe(before);
  editor.focus();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(after);
  before.remove();
  after.remove();
});

it('marks where the app stands', async () => {
  editor = openEditor('first();\nsecond(`a\nb`);', [javascript(), positionHighlighter('line', 'token')]);
  const marked = () => ['.line', '.token'].map(name => editor.shadowRoot!.querySelector(name)?.textContent ?? null);
  const set = (position: number) => editor.dispatch({effects: setHighlightedPosition.of(position)});
  // 'first();' and its line break take positions 0 to 8, so 9 is the start of 'second'.
  set(9);
  await expect.poll(marked).toEqual(['second(`a', 'second']);
  // The 8 inserted characters shift the mark from 9 to 17, and it stays on the same text.
  editor.dispatch({changes: {from: 0, insert: 'zero();\n'}});
  await expect.poll(marked).toEqual(['second(`a', 'second']);
  // The opening backtick was at 16 and is at 24 now. Its token runs over two lines, but the mark
  // ends with the line, which leaves '`a'.
  set(24);
  await expect.poll(marked).toEqual(['second(`a', '`a']);
  // The deleted range, 17 to 28, contains the marked position 24, so the mark goes with its text
  // instead of moving to a neighbour.
  editor.dispatch({changes: {from: 17, to: 28}});
  await expect.poll(marked).toEqual([null, null]);
  // Far beyond the end of the text, which must still mark a line rather than throw.
  set(999);
  expect(marked()[0]).not.toBeNull();
  // Effects of one transaction apply in their order, so the clearing one wins over the position
  // set before it.
  editor.dispatch({effects: [setHighlightedPosition.of(1), clearHighlightedPosition.of()]});
  await expect.poll(marked).toEqual([null, null]);
});
