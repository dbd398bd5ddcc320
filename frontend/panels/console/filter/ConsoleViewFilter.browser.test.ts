/*
 * Checks how the filter box, the level menu and the settings turn into one filter, and what a
 * later instance restores. Each test starts with a fresh page and one filter whose notifications
 * are counted by a shared mock. A second ConsoleViewFilter stands for the next start, as it reads
 * the same settings.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {setUpPage} from '#testing/page.ts';
import {ConsoleViewFilter} from './ConsoleViewFilter.ts';

const filterChanged = vi.fn();
let filter: ConsoleViewFilter;

beforeEach(() => {
  setUpPage({'hide-network-messages': false, 'selected-context-filter-enabled': false});
  filter = new ConsoleViewFilter(filterChanged);
  // The mock is shared by the tests, so calls from earlier ones must not count.
  filterChanged.mockClear();
});

it.each([
  [['info', 'warning', 'error'], 'Default levels', false],
  [['verbose', 'info', 'warning', 'error'], 'All levels', false],
  [['error'], 'Errors only', true],
  [['warning', 'error'], 'Custom levels', true],
  [[], 'Hide all', true],
])('the levels %j read "%s"', (levels, text, isMarked) => {
  // The mask has entries just for the levels that are on; the button must treat absent ones as
  // off.
  ConsoleViewFilter.levelFilterSetting().set(Object.fromEntries(levels.map(level => [level, true])));
  const {element} = filter.levelMenuButton;
  expect(element.textContent).toBe(text);
  expect(element.title).toBe(`Log level: ${text}`);
  expect(element.classList.contains('warning')).toBe(isMarked);
  filter.setLevelMenuOverridden(true);
  expect(element.title).toBe('Overridden by filter sidebar');
});

// The third address contains a blank, which would end the term, so just the part after it is used:
// "Na/shop/a.ts".
it.each([
  ['https://shop.example/a.ts', '', '-url:https://shop.example/a.ts'],
  ['https://shop.example/a.ts', 'price', '-url:https://shop.example/a.ts price'],
  ['file:///Users/Li Na/shop/a.ts', '', '-url:Na/shop/a.ts'],
  ['', 'price', 'price'],
])('hides the messages from "%s" beside "%s"', (url, text, expected) => {
  filter.textFilterUI.setValue(text);
  filter.addMessageURLFilter(url);
  expect(filter.textFilterUI.value()).toBe(expected);
  // Setting the text without the second argument doesn't notify, so the one call comes from
  // addMessageURLFilter. An empty URL changes nothing.
  expect(filterChanged).toHaveBeenCalledTimes(url ? 1 : 0);
});

it('comes back as it was left, until it is reset', () => {
  filter.textFilterUI.setValue('price', true);
  moduleSetting('hide-network-messages').set(true);
  // One call for the text and one for the setting.
  expect(filterChanged).toHaveBeenCalledTimes(2);
  const later = new ConsoleViewFilter(() => {});
  expect(later.textFilterUI.value()).toBe('price');
  // The two are the word "price" and the negated term for network messages, which the box doesn't
  // show.
  expect(later.currentFilter.parsedFilters).toHaveLength(2);
  later.reset();
  expect(new ConsoleViewFilter(() => {}).currentFilter.parsedFilters).toEqual([]);
});

it("doesn't come back if it may have frozen the page", () => {
  // The nested repetition can take exponential time on a long run of "a" that doesn't end the
  // line. The text is saved as typed, and dropped when the next instance restores it.
  filter.textFilterUI.setValue('/(a+)+$/', true);
  expect(new ConsoleViewFilter(() => {}).currentFilter.parsedFilters).toEqual([]);
});

it('completes keys, and values that messages had', async () => {
  filter.onMessageAdded(new ConsoleMessage(null, 'network', 'info', '', {url: 'https://shop.example/'}));
  // The url "group" of this heading must not turn up among the suggestions below.
  filter.onMessageAdded(new ConsoleMessage(null, 'console-api', 'info', '', {type: 'startGroup', url: 'group'}));
  const complete = async (word: string) =>
    (await filter.suggestionBuilder.completions('', word)).map(suggestion => suggestion.text);
  expect(await complete('-u')).toEqual(['-url:']);
  expect(await complete('url:')).toEqual(['url:https://shop.example/']);
  filter.clear();
  expect(await complete('url:')).toEqual([]);
});
