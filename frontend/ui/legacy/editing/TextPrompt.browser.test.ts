/*
 * Drives a real TextPrompt in a browser with typed keys, clicks and a paste, and checks its text,
 * ghost text, caret, suggestion list and the keys that reach its owner. The completion provider is
 * a mock that calls whatever function answer holds at that moment, so a test steers later replies
 * by reassigning answer between keystrokes. A fresh prompt is attached and focused before each
 * test and detached after it. Typing through type() waits until the completion has run, while
 * userEvent.keyboard alone adds no such pause and suits checks on what happens before the next
 * answer.
 */
import {afterEach, beforeAll, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import type {Suggestion, Suggestions} from './SuggestBox.ts';
import {TextPrompt} from './TextPrompt.ts';

beforeAll(() => setUpPage());

let host: HTMLElement;
let prompt: TextPrompt;
let proxy: HTMLElement;
let answer: (word: string) => Suggestions | Promise<Suggestions>;
const ask = vi.fn(async (_before: string, word: string) => answer(word));
const changed = vi.fn();

/**
 * Builds a provider that offers the texts beginning with the word. An empty word matches them all,
 * and no arguments at all give a provider without suggestions.
 */
const starting =
  (...texts: Array<string | Suggestion>) =>
  (word: string): Suggestions =>
    texts.map(text => (typeof text === 'string' ? {text} : text)).filter(({text}) => text.startsWith(word));

beforeEach(() => {
  // Forgets the recorded calls but keeps the implementation of ask, which all tests share.
  vi.clearAllMocks();
  // In a shadow root, as all prompts of panels are.
  host = document.createElement('div');
  host.attachShadow({mode: 'open'}).append(document.createElement('div'));
  document.body.append(host);
  prompt = new TextPrompt();
  prompt.initialize(ask);
  // With no delay the completion runs in the next timer task, well within the 30 ms that settle
  // waits.
  prompt.setAutocompletionTimeout(0);
  prompt.addEventListener('TextChanged', changed);
  answer = starting();
  // The proxy stands for the owner: a key counts as left to the owner when a keydown listener on
  // the proxy hears it.
  proxy = prompt.attach(host.shadowRoot!.querySelector('div')!);
  prompt.focus();
});
afterEach(() => {
  prompt.detach();
  host.remove();
});

const ghost = (): string => prompt.element().querySelector('.auto-complete-text')?.textContent ?? '';
const settle = (): Promise<unknown> => new Promise(resolve => setTimeout(resolve, 30));
/**
 * The list is drawn in a glass pane with its own shadow root, not inside the prompt, so the search
 * starts from the pane. The result is undefined while no list is open.
 */
const box = (): Element | undefined =>
  [...GlassPanePanes][0]?.contentElement.shadowRoot?.querySelector('.suggest-box') ?? undefined;
/**
 * The offset is relative to the node that holds the caret, so it equals the text column only while
 * the text is one node.
 */
const caret = (): number => (prompt.element().getComponentSelection() as Selection).getRangeAt(0).startOffset;

async function type(keys: string): Promise<void> {
  await userEvent.keyboard(keys);
  await settle();
}

it('shows the only completion as ghost text and takes it by Tab', async () => {
  answer = starting('method:');
  await type('me');
  expect([prompt.text(), ghost(), prompt.textWithCurrentSuggestion()]).toEqual(['me', 'thod:', 'method:']);
  expect(box()).toBeUndefined();
  await type('{Tab}x -me');
  // Space and hyphen are stop characters, so the second word is "me" and everything before it,
  // "method:x -", is passed as context.
  expect(ask).toHaveBeenLastCalledWith('method:x -', 'me', false);
  await type('{Tab}');
  expect([prompt.text(), ghost()]).toEqual(['method:x -method:', '']);
});

it('offers several in a list, previews the selected one, and takes it by Enter', async () => {
  // The repeated "once" checks that duplicates are dropped and the first one, with its priority,
  // is kept. That priority is why "once" is previewed although "one" comes first.
  answer = starting('one', {text: 'once', priority: 3}, {text: 'only', priority: 3}, 'once');
  await type('on');
  expect([...(box()?.querySelectorAll('.suggest-box-content-item') ?? [])].map(row => row.textContent)).toEqual([
    'one',
    'once',
    'only',
  ]);
  expect(ghost()).toBe('ce');
  await type('{ArrowDown}');
  // Moving through the list changes only the preview: the typed text stays "on" and the prompt
  // keeps the focus.
  expect([ghost(), prompt.text(), prompt.element().hasFocus()]).toEqual(['ly', 'on', true]);
  const heard = vi.fn();
  proxy.addEventListener('keydown', heard);
  await type('{Enter}');
  // The first Enter is used up by the list and never reaches the proxy. With the list gone, the
  // second one does.
  expect([prompt.text(), caret(), box(), heard.mock.calls.length]).toEqual(['only', 4, undefined, 0]);
  await type('{Enter}');
  expect([prompt.text(), heard.mock.calls.length]).toEqual(['only', 1]);
});

it('leaves Enter to the owner once the last word is complete', async () => {
  answer = starting('method', 'methods');
  // The period is a stop character, so only "method" is completed and "req." stays untouched.
  await type('req.method');
  expect(box()?.textContent).toBe('methodmethods');
  // From here the only suggestion equals the typed word. A list for it would swallow the Enter
  // that should end the edit.
  answer = starting('method');
  await type('{Backspace}d');
  expect(box()).toBeUndefined();
  const heard = vi.fn();
  proxy.addEventListener('keydown', heard);
  await type('{Enter}');
  expect([prompt.text(), heard.mock.calls.length]).toEqual(['req.method', 1]);
});

it('takes a clicked suggestion and keeps the focus', async () => {
  answer = starting('one', 'once');
  await type('on');
  await userEvent.click(box()!.querySelectorAll('.suggest-box-content-item')[1]!);
  expect([prompt.text(), prompt.element().hasFocus()]).toEqual(['once', true]);
});

describe('keys', () => {
  // ArrowRight and End accept the preview only with the caret at the end. ArrowLeft and Home drop
  // it, so an ArrowRight after them finds nothing to accept and just moves the caret.
  it.each([
    ['{ArrowRight}', 'method'],
    ['{End}', 'method'],
    ['{ArrowLeft}', 'me'],
    ['{ArrowLeft}{ArrowRight}', 'me'],
    ['{Home}{ArrowRight}', 'me'],
  ])('%s at the end of the text leads to "%s"', async (keys, text) => {
    answer = starting('method');
    await type('me');
    await userEvent.keyboard(keys);
    expect([prompt.text(), ghost()]).toEqual([text, '']);
  });

  it('close the list by Escape, which goes on to the owner only without one', async () => {
    answer = starting('one', 'once');
    await type('on');
    const heard = vi.fn();
    proxy.addEventListener('keydown', heard);
    await userEvent.keyboard('{Escape}');
    expect([box(), ghost(), heard.mock.calls.length]).toEqual([undefined, '', 0]);
    await userEvent.keyboard('{Escape}');
    expect(heard).toHaveBeenCalledOnce();
  });

  it('ask inside the text by Ctrl and Space', async () => {
    await type('me{ArrowLeft}');
    answer = starting('method');
    // The caret stands after "m", and the word is read backward from there. A single suggestion
    // opens a list here, because ghost text can show only at the end of the text.
    await type('{Control>} {/Control}');
    expect(box()?.textContent).toBe('method');
  });

  it('ask by Ctrl and Space also right after typing inside the text', async () => {
    answer = starting('method');
    // The long delay leaves the request scheduled by typing "e" pending. The forced one must
    // replace it; the pending one would come too late and, with the caret inside the text, offer
    // nothing.
    prompt.setAutocompletionTimeout(2000);
    await userEvent.keyboard('mt{ArrowLeft}e{Control>} {/Control}');
    await expect.poll(() => box()?.textContent).toBe('method');
  });

  it('that an input method composes with belong to it', async () => {
    answer = starting('one', 'once');
    await type('on');
    // A synthetic event is needed to set isComposing. Without the check for it, this Enter would
    // accept the selected suggestion.
    prompt.element().dispatchEvent(new KeyboardEvent('keydown', {key: 'Enter', isComposing: true, bubbles: true}));
    expect([prompt.text(), Boolean(box())]).toEqual(['on', true]);
  });
});

it('changes nothing when there is nothing to accept', async () => {
  answer = starting('one', 'once');
  prompt.disableDefaultSuggestionForEmptyInput();
  prompt.autoCompleteSoon(true);
  await settle();
  // The field is empty and the default selection is off, so the list opens with no row selected.
  // Accepting then reports false, yet closes the list.
  expect(box()?.querySelector('.selected')).toBeNull();
  expect([prompt.acceptAutoComplete(), prompt.text(), box()]).toEqual([false, '', undefined]);
});

it('previews nothing in an emptied field while nothing is selected', async () => {
  answer = starting('method', 'url');
  prompt.disableDefaultSuggestionForEmptyInput();
  await type('m');
  expect(ghost()).toBe('ethod');
  await type('{Backspace}');
  expect([box()?.childElementCount, ghost(), prompt.textWithCurrentSuggestion()]).toEqual([4, '', '']);
});

it('takes a suggestion by the stop character that it goes on with', async () => {
  answer = starting('foo.bar');
  await type('foo');
  // The suggestion continues "foo" with the very character typed, so the period accepts it and is
  // not doubled: the result is "foo.bar" and not "foo.bar.".
  await userEvent.keyboard('.');
  expect([prompt.text(), caret()]).toEqual(['foo.bar', 7]);
});

it('steps over the parenthesis that a suggestion brought along', async () => {
  // The selection range is relative to the suggestion: column 4 lies between the two parentheses
  // of "rgb()".
  answer = starting({text: 'rgb()', selectionRange: {startColumn: 4, endColumn: 4}});
  await type('rg');
  await type('{Tab}');
  answer = starting();
  expect(caret()).toBe(4);
  // The typed parenthesis first makes "rgb(1))" and is then merged with the inserted one. That
  // uses up the only recorded opening parenthesis, so the next one typed stays in the text.
  await type('1)');
  expect([prompt.text(), caret()]).toEqual(['rgb(1)', 6]);
  await type(')');
  expect(prompt.text()).toBe('rgb(1))');
});

it('drops an answer that comes too late', async () => {
  const {promise, resolve} = Promise.withResolvers<Suggestions>();
  answer = () => promise;
  await type('m');
  answer = starting();
  await type('x');
  // This answers the request for "m" after "mx" has started a newer one, so it must be ignored.
  resolve([{text: 'method'}, {text: 'mime'}]);
  await settle();
  expect([box(), ghost()]).toEqual([undefined, '']);
});

describe('while the next suggestions are on their way', () => {
  // Each row types on while the next answer never arrives, so only the suggestions already at hand
  // can be used. Characters added at the end narrow them down, and a deletion withdraws them:
  // "navy" less one character leaves "nav" for Enter, not a completion.
  it.each([
    ['na', 'vy{Enter}', 'navy'],
    ['na', 'vy{Tab}', 'navy'],
    ['na', 'v{Enter}', 'navajowhite'],
    ['na', 'p{Enter}', 'nap'],
    ['navy', '{Backspace}{Enter}', 'nav'],
    ['navy', '{Backspace}y{Enter}', 'navy'],
    ['nava', 'l{Tab}', 'naval'],
  ])('"%s" and %s give "%s"', async (typed, keys, text) => {
    answer = starting('navajowhite', 'navy-blue', 'navy');
    await type(typed);
    answer = () => new Promise(() => {});
    await userEvent.keyboard(keys);
    expect([prompt.text(), prompt.textWithCurrentSuggestion()]).toEqual([text, text]);
  });

  it('a click on one that no longer fits leaves the text alone', async () => {
    answer = starting('navajowhite', 'navy');
    await type('na');
    answer = () => new Promise(() => {});
    await userEvent.keyboard('vy');
    expect(prompt.textWithCurrentSuggestion()).toBe('navy');
    // The list is still open, and its first row offers "navajowhite", which no longer continues
    // "navy".
    await userEvent.click(box()!.querySelector('.suggest-box-content-item')!);
    expect(prompt.text()).toBe('navy');
  });
});

it('leaves Enter to the owner when the suggestion is already typed', async () => {
  answer = starting('on', 'one');
  await type('on');
  const heard = vi.fn();
  proxy.addEventListener('keydown', heard);
  // The suggestion "on" equals the typed word, so accepting it changes nothing and the key must
  // not be consumed.
  await userEvent.keyboard('{Enter}');
  expect([prompt.text(), heard.mock.calls.length]).toEqual(['on', 1]);
});

it('goes on after each accepted part when completions build on each other', async () => {
  // Only the space ends a word here, so "method:" remains one word and can be completed further to
  // "method:GET".
  prompt.initialize(ask, ' ', true);
  answer = word => (word.includes(':') ? starting('method:GET')(word) : starting('method:')(word));
  await type('me');
  await type('{Tab}');
  expect([prompt.text(), ghost()]).toEqual(['method:', 'GET']);
  await type('G');
  expect(ghost()).toBe('ET');
  await type('{Tab}');
  expect(prompt.text()).toBe('method:GET');
});

it('stays one line after a paste, which can be undone', async () => {
  // The text is copied from a textarea because a line break has to reach the clipboard.
  const source = document.createElement('textarea');
  source.value = 'b\nc';
  document.body.append(source);
  source.select();
  await userEvent.copy();
  source.remove();
  prompt.setText('a');
  prompt.focus();
  prompt.moveCaretToEndOfPrompt();
  await userEvent.paste();
  expect([prompt.text(), caret()]).toEqual(['abc', 3]);
  // Undo works only because the joined text was inserted by a browser command and not by replacing
  // the content.
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(prompt.text()).toBe('a');
});

it('tells when the text or its preview has changed', async () => {
  answer = starting('method');
  await type('m');
  // One event comes from the input itself and one from the preview that follows.
  expect(changed).toHaveBeenCalledTimes(2);
  await userEvent.keyboard('{ArrowLeft}');
  // Moving left drops the preview, which changes the text with its suggestion and so counts as a
  // change. No preview is left when setText runs, so that stays silent.
  expect(changed).toHaveBeenCalledTimes(3);
  prompt.setText('new');
  expect(changed).toHaveBeenCalledTimes(3);
});

it('leaves the element as it was', () => {
  const element = prompt.element();
  element.tabIndex = -1;
  prompt.detach();
  expect(element.parentNode).toBe(host.shadowRoot);
  // The jslog attribute is left out of the comparison because detaching does not remove it.
  expect(element.getAttributeNames().filter(name => name !== 'jslog')).toEqual(['class', 'tabindex']);
  prompt.attachAndStartEditing(element);
  expect([element.tabIndex, element.hasFocus()]).toEqual([0, true]);
  expect(() => prompt.attach(element)).toThrow('Cannot attach an attached TextPrompt');
  expect(() => prompt.setSelectedRange(-1, 0)).toThrow(RangeError);
});

it('is empty again, and shows its placeholder, after the last character was deleted', async () => {
  prompt.setPlaceholder('Filter');
  await type('ab{Backspace}{Backspace}');
  expect(prompt.element().childNodes).toHaveLength(0);
  await type('c');
  expect(prompt.text()).toBe('c');
});
