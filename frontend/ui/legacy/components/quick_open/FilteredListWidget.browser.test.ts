/*
 * Tests the quick-open list in a real browser page, with a provider of plain words in place of
 * real items. The helper `show` opens the widget in a dialog and returns ways to look into it.
 * Filtering runs in timers, so most checks poll until the rows or announcements have caught up.
 * Ranking and highlighting are also tested directly, without a dialog.
 */
import {afterEach, expect, test} from 'vitest';
import {userEvent} from 'vitest/browser';
import {setUpPage} from '#testing/page.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {FilteredListWidget} from './FilteredListWidget.ts';
import {Provider} from './Provider.ts';
import {Ranking} from './Ranking.ts';

/**
 * Shorter words rank higher, so the expected order follows from the word lengths: "cones" scores
 * -5 and comes before "console" with -7. The array is kept by reference, which lets a test change
 * the words and then call `refresh`.
 */
class Words extends Provider {
  readonly chosen: string[] = [];
  readonly #words: string[];
  constructor(words: string[]) {
    super('word');
    this.#words = words;
  }
  override itemCount = () => this.#words.length;
  override itemKeyAt = (index: number) => this.#words[index];
  override itemScoreAt = (index: number) => -this.#words[index].length;
  override renderItem = (index: number, _query: string, title: Element): void => {
    title.textContent = this.#words[index];
  };
  override selectItem(index: number): void {
    this.chosen.push(this.#words[index]);
  }
}

function show(provider: Provider, history: string[] = []) {
  setUpPage();
  const widget = new FilteredListWidget(provider, history);
  widget.showAsDialog();
  const texts = (selector: string) => [...widget.contentElement.querySelectorAll(selector)].map(e => e.textContent);
  // The input sits in the prompt's shadow root, where a query on the widget's content does not
  // reach.
  const input = widget.contentElement.querySelector('rorezuvu-text-prompt')!.shadowRoot!.querySelector('input')!;
  return {widget, texts, input};
}

const announced = () =>
  [...Dialog.getInstance()!.contentElement.querySelectorAll('[role=alert]')].map(e => e.textContent).join('');

// The dialog may be gone already, since choosing an item closes it.
afterEach(() => Dialog.getInstance()?.hide());

/**
 * The end is excluded: `range(50, 53)` gives 50, 51 and 52.
 */
const range = (from: number, to: number) => Array.from({length: to - from}, (_, index) => from + index);

// In the second case the score equals the index, so items 149 down to 50 are the best hundred.
// Items 0 to 49 follow in their original order, unsorted.
test.each([
  ['equal scores keep their order', 250, () => 1, range(0, 250)],
  [
    'the best hundred are sorted, the rest follow',
    150,
    (i: number) => i,
    [...range(50, 150).reverse(), ...range(0, 50)],
  ],
])('%s', (_, count, score, expected) => {
  const ranking = new Ranking(Object.assign(new Provider(''), {itemCount: () => count, itemScoreAt: score}), '');
  // Runs the slices back to back until the pass reports that it is done; the widget puts timers
  // between them.
  while (!ranking.scoreSlice());
  expect(ranking.result()).toEqual(expected);
});

test('typing filters and ranks, arrows wrap around, Enter chooses and closes', async () => {
  const provider = new Words(['console', 'cones', 'network']);
  const {texts} = show(provider);
  await userEvent.keyboard('cs');
  await expect.poll(() => texts('.filtered-list-widget-title')).toEqual(['cones', 'console']);
  // Going up from the first row wraps around to the last one, "console".
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect([provider.chosen, Dialog.hasInstance()]).toEqual([['console'], false]);
});

test('the row that was moved to stays selected when further items come, until the text changes', async () => {
  const words = ['a1', 'a22', 'a333'];
  const provider = new Words(words);
  const {texts} = show(provider);
  await userEvent.keyboard('a');
  await expect.poll(() => texts('.filtered-list-widget-title')).toEqual(words);
  await userEvent.keyboard('{ArrowDown}');
  // This moves "a22" from index 1 to index 2, and index 1 now belongs to "a1". The selection can
  // only follow the word by its key.
  words.unshift('a');
  provider.refresh();
  await expect.poll(() => texts('.filtered-list-widget-title')).toEqual(words);
  expect(texts('.selected .filtered-list-widget-title')).toEqual(['a22']);
  await userEvent.keyboard('3');
  await expect.poll(() => texts('.selected .filtered-list-widget-title')).toEqual(['a333']);
});

test('a screen reader hears the parts of a row apart', async () => {
  const provider = new Words(['Show Memory']);
  // The function still works when taken off the provider, because it is an arrow function bound to
  // its instance.
  const {renderItem} = provider;
  provider.renderItem = (index, query, title) => {
    renderItem(index, query, title);
    title.parentElement!.parentElement!.createChild('span', 'tag').textContent = 'Panel';
  };
  const {widget} = show(provider);
  await expect.poll(() => widget.contentElement.querySelector('.selected')?.ariaLabel).toBe('Show Memory, Panel');
  expect(announced()).toBe('Show Memory, Panel, item 1 of 1');
});

test('a screen reader hears the row that Enter would choose, once', async () => {
  show(new Words(['con', 'console', 'network']));
  await expect.poll(announced).toBe('con, item 1 of 3');
  await userEvent.keyboard('n');
  // All three words contain an "n", so "con" stays the first row and nothing new is to be said.
  await expect.poll(announced).toBe('con, item 1 of 3');
  await userEvent.keyboard('t');
  await expect.poll(announced).toBe('network, item 1 of 1');
  await userEvent.keyboard('x');
  await expect.poll(announced).toBe('No results found');
  // "network" has been heard before, but "No results found" came in between, so it must be
  // announced again.
  await userEvent.keyboard('{Backspace}');
  await expect.poll(announced).toBe('network, item 1 of 1');
  await userEvent.keyboard('{ArrowDown}');
  expect(announced()).toBe('network, item 1 of 1');
});

test.each([
  ['xy', ['Enter'], 'xylophone'],
  ['xy', ['ArrowDown', 'Enter'], 'xylophones'],
  [null, ['ArrowDown', 'Enter'], 'file1'],
])('right after "%s", the keys %j choose from the list for the whole text', async (query, keys, chosen) => {
  const provider = new Words([...range(0, 20_000).map(index => `file${index}`), 'xylophone', 'xylophones']);
  const {widget, texts, input} = show(provider);
  if (query) {
    // The zero-width space is the placeholder in the empty subtitle, which belongs to the row's
    // text.
    await expect.poll(() => texts('.selected')).toEqual(['file0\u200B']);
    widget.setQuery(query);
  }
  // The keys are sent in the same task as the query, before a timer can run, so the widget has to
  // hold them until the rows fit the text.
  for (const key of keys) {
    // Without `composed`, the event would not leave the input's shadow root and the widget would
    // not hear it.
    input.dispatchEvent(new KeyboardEvent('keydown', {key, bubbles: true, composed: true}));
  }
  await expect.poll(() => provider.chosen).toEqual([chosen]);
});

test('Tab offers an earlier query, and a second Tab takes it', async () => {
  const {texts, input} = show(new Words(['con', 'console']), ['console', 'con']);
  // The newest entry, "con", equals the typed text and is passed over, so "console" is offered
  // with the added part, characters 3 to 7, selected.
  await userEvent.keyboard('con{Tab}');
  expect([input.value, input.selectionStart, input.selectionEnd]).toEqual(['console', 3, 7]);
  await userEvent.keyboard('{Tab}');
  await expect.poll(() => texts('.filtered-list-widget-title')).toEqual(['console']);
  await userEvent.keyboard('x');
  await expect.poll(() => texts('.not-found-text:not(.hidden)')).toEqual(['No results found']);
});

// "ß" has the two-letter capital "SS". If it were converted, the "e" would be looked for at offset
// 6 instead of 5.
test.each([
  ['cs', 'Console', ['C', 's']],
  ['e', 'Straße', ['e']],
  ['xz', 'Console', []],
])('%s in %s is marked as %j', (query, text, marked) => {
  const element = document.createElement('div');
  element.textContent = text;
  expect(FilteredListWidget.highlightRanges(element, query, true)).toBe(marked.length > 0);
  expect([...element.querySelectorAll('.highlight')].map(span => span.textContent)).toEqual(marked);
});
