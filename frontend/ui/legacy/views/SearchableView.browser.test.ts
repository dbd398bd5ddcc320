import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {type ReplaceProvider, SearchableView, SearchConfig, type SearchProvider} from './SearchableView.ts';

/** Finds what the test says, and reports it at once. */
class Provider implements SearchProvider {
  currentQuery?: string;
  currentSearchMatches?: number;
  matches = 3;
  index = -1;
  /**
   * Assigned after construction, because the view's constructor needs the provider first. A search
   * before that would fail.
   */
  view!: SearchableView;
  readonly searches: string[] = [];
  readonly jumps: string[] = [];
  readonly onSearchCanceled = vi.fn();
  readonly onSearchClosed = vi.fn();

  /**
   * Records the query followed by the flags that are set, so a backwards search for "ab" that
   * jumps becomes "ab jump back". The tests compare these strings instead of whole configurations.
   */
  performSearch({query, caseSensitive, isRegex}: SearchConfig, shouldJump: boolean, jumpBackwards?: boolean): void {
    const flags = [caseSensitive && 'case', isRegex && 'regex', shouldJump && 'jump', jumpBackwards && 'back'];
    this.searches.push([query, ...flags.filter(Boolean)].join(' '));
    // The count goes first: the view resets the current match when a new count arrives, and would
    // wipe out an index reported earlier.
    this.view.updateSearchMatchesCount(this.matches);
    if (shouldJump && this.matches) {
      // With three matches, a forward search lands on index 0 ("1 of 3") and a backward one on
      // index 2 ("3 of 3").
      this.view.updateCurrentMatchIndex(jumpBackwards ? this.matches - 1 : 0);
    }
  }

  jumpToNextSearchResult(): void {
    this.jumps.push('next');
  }

  jumpToPreviousSearchResult(): void {
    this.jumps.push('previous');
  }

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return true;
  }
}

let provider: Provider;
let view: SearchableView;
let field: HTMLTextAreaElement;
let outside: HTMLInputElement;

/**
 * Builds the provider, the view and its content. A test that needs a replace provider or a setting
 * detaches the view from the setup first, since the cleanup detaches just the view made last.
 */
function show(replaceProvider: ReplaceProvider | null = null, settingName?: string): void {
  provider = new Provider();
  view = new SearchableView(provider, replaceProvider, settingName);
  provider.view = view;
  view.markAsRoot();
  view.show(document.body);
  const content = new Widget();
  field = content.element.createChild('textarea');
  // Makes the textarea the place where the focus goes when closing the search focuses the view.
  content.setDefaultFocusedElement(field);
  content.show(view.element);
}

const find = <T extends HTMLElement>(selector: string): T => view.contentElement.querySelector<T>(selector)!;
/**
 * Matches the title or the visible text. Titles of toggles change with their state, so finding
 * "Disable case sensitive search" also proves that the option is on.
 */
const button = (title: string): HTMLElement =>
  [...view.contentElement.querySelectorAll<HTMLElement>('rorezuvu-button')].find(
    element => element.title === title || element.textContent === title,
  )!;
const searchInput = (): HTMLInputElement => find('.search');
const counter = (): string => find('.search-results-matches').textContent!;
/**
 * Focus inside the view's shadow tree shows in the document as its host, so the shadow root is
 * asked first.
 */
const focused = (): Element | null => view.shadowRoot!.activeElement ?? document.activeElement;

beforeEach(() => {
  setUpPage({'search-as-you-type': true});
  outside = document.body.appendChild(document.createElement('input'));
  show();
});

afterEach(() => {
  // Restores the real timers even when a test that replaced them has failed.
  vi.useRealTimers();
  view.detach();
  outside.remove();
});

describe('a search configuration', () => {
  // The columns are the query, whether it is a pattern, the resulting expression and `fromQuery`.
  // A lone "/" both starts and ends with a slash, yet has nothing between two slashes, so it is
  // searched as text, as is "//".
  it.each([
    ['/ab/', false, '/\\/ab\\//i', false],
    ['a.c', true, '/a.c/i', true],
    ['/a.c/', true, '/a.c/i', true],
    ['a(', true, '/\\/a\\(\\//i', false],
    ['/', true, '/\\//i', false],
    ['//', true, '/\\/\\//i', false],
  ])('of %s (as a pattern: %s) searches for %s', (query, isRegex, expected, fromQuery) => {
    const result = new SearchConfig(query, false, isRegex).toSearchRegex();
    expect([String(result.regex), result.fromQuery]).toEqual([expected, fromQuery]);
  });

  it('has the flags that were asked for', () => {
    // `flags` lists the letters alphabetically, whatever order they were passed in, hence "gi".
    expect(new SearchConfig('a', true, false).toSearchRegex(true).regex.flags).toBe('g');
    expect(new SearchConfig('a', false, false).toSearchRegex(true).regex.flags).toBe('gi');
  });
});

describe('typing', () => {
  it('searches from three characters on, and with fewer as long as a search is in force', async () => {
    view.showSearchField();
    await userEvent.keyboard('ab');
    // Longer than the 200 ms delay for short queries, so the timer has fired and the search was
    // refused for its length, not merely postponed.
    await new Promise(resolve => setTimeout(resolve, 250));
    expect(provider.searches).toEqual([]);
    await userEvent.keyboard('c');
    await expect.poll(() => provider.searches).toEqual(['abc jump']);
    // Leaves "ab", which is under the minimum of three, but "abc" is still in force and so the
    // shorter text is searched too.
    await userEvent.keyboard('{Backspace}');
    await expect.poll(() => provider.searches).toEqual(['abc jump', 'ab jump']);
    // Emptying the field cancels the search, and the provider hears of it once.
    await userEvent.keyboard('{Backspace}{Backspace}');
    await expect.poll(() => provider.onSearchCanceled.mock.calls.length).toBe(1);
    expect([counter(), provider.currentQuery]).toEqual(['', undefined]);
  });

  it('waits a moment while the query is short', () => {
    vi.useFakeTimers();
    // Without a minimum, the delay alone decides when the short query is searched.
    view.setMinimalSearchQuerySize(0);
    view.showSearchField();
    for (const value of ['a', 'ab']) {
      searchInput().value = value;
      searchInput().dispatchEvent(new Event('input'));
      // Each edit restarts the delay: "a" is dropped at 199 ms when "ab" arrives, and "ab" is
      // searched 200 ms after its own edit.
      vi.advanceTimersByTime(199);
    }
    expect(provider.searches).toEqual([]);
    vi.advanceTimersByTime(1);
    expect(provider.searches).toEqual(['ab jump']);
  });

  it('searches nothing if the user wants to press Enter', async () => {
    moduleSetting('search-as-you-type').set(false);
    view.showSearchField();
    await userEvent.keyboard('abc{Enter}');
    expect([provider.searches, counter()]).toEqual([['abc jump'], '1 of 3']);
    // With the setting off, an edit ends the search in force, so the counter goes blank until
    // Enter is pressed again.
    await userEvent.keyboard('d');
    expect([provider.searches, counter()]).toEqual([['abc jump'], '']);
  });
});

it('Enter searches, then steps through the results; Shift goes backwards', async () => {
  view.showSearchField();
  // Enter skips the minimum length, so two characters are enough. The first Enter has no search in
  // force and starts one; the later ones find "ab" unchanged and step.
  await userEvent.keyboard('ab{Shift>}{Enter}{/Shift}');
  expect([provider.searches, counter()]).toEqual([['ab jump back'], '3 of 3']);
  await userEvent.keyboard('{Enter}{Shift>}{Enter}{/Shift}');
  await userEvent.click(button('Show next result'));
  expect(provider.jumps).toEqual(['next', 'previous', 'next']);
});

it('Enter right after typing searches for the new text instead of stepping through the old results', () => {
  vi.useFakeTimers();
  view.showSearchField();
  searchInput().value = 'abc';
  // Searches at once and without a jump, which puts "abc" in force.
  view.refreshSearch();
  searchInput().value = 'de';
  searchInput().dispatchEvent(new Event('input'));
  searchInput().dispatchEvent(new KeyboardEvent('keydown', {key: 'Enter'}));
  // Lets the delay of the edit run out, to show that Enter has cancelled the timer and "de" is not
  // searched twice.
  vi.advanceTimersByTime(200);
  expect([provider.searches, provider.jumps]).toEqual([['abc', 'de jump'], []]);
});

// An index of -1 means that no match is current. Indexes count from zero and the text from one, so
// index 1 of 5 reads "2 of 5", and no matches at all read "0 of 0".
it.each([
  [0, -1, '0 of 0', false],
  [1, -1, '1 match', true],
  [5, -1, '5 matches', true],
  [5, 1, '2 of 5', true],
])('%i matches, the current one at %i, read "%s"', async (matches, index, text, isEnabled) => {
  provider.matches = matches;
  view.showSearchField();
  searchInput().value = 'abc';
  view.refreshSearch();
  if (index >= 0) {
    view.updateCurrentMatchIndex(index);
  }
  expect(counter()).toBe(text);
  for (const title of ['Show previous result', 'Show next result', 'Replace', 'Replace all']) {
    expect((button(title) as HTMLButtonElement).disabled, title).toBe(!isEnabled);
  }
});

it('a new search that finds as many as the one before shows its count', () => {
  view.showSearchField();
  searchInput().value = 'abc';
  for (let times = 0; times < 2; times++) {
    // Resetting forgets the stored count. If it were kept, the second report of 3 would count as
    // unchanged and the counter would stay blank.
    view.refreshSearch();
    expect(counter()).toBe('3 matches');
  }
});

describe('opening', () => {
  it('takes the first line that is selected in the page', () => {
    const text = document.body.appendChild(document.createElement('pre'));
    text.textContent = 'first\nsecond';
    text.style.userSelect = 'text';
    getSelection()!.selectAllChildren(text);
    view.showSearchField();
    // Opening searches without a jump, so the record holds no "jump".
    expect([searchInput().value, provider.searches]).toEqual(['first', ['first']]);
    text.remove();
  });

  it('again keeps what is being typed, selected', async () => {
    view.showSearchField();
    await userEvent.keyboard('abcd');
    // The bar is already open, so this cancels and reopens it. The text survives because
    // cancelling doesn't touch the field.
    view.handleFindShortcut();
    expect(provider.searches.at(-1)).toBe('abcd');
    expect([searchInput().selectionStart, searchInput().selectionEnd]).toEqual([0, 4]);
  });
});

describe('closing', () => {
  it('by Escape gives the focus to the content, and nobody else sees the key', async () => {
    const onKeyDown = vi.fn();
    document.addEventListener('keydown', onKeyDown);
    view.showSearchField();
    expect(focused()).toBe(searchInput());
    await userEvent.keyboard('{Escape}');
    expect([document.activeElement, searchInput().checkVisibility()]).toEqual([field, false]);
    expect(onKeyDown).not.toHaveBeenCalled();
    expect(provider.onSearchClosed).toHaveBeenCalledOnce();
    // Once the bar is closed, the shortcuts report that they did nothing.
    expect([view.handleCancelSearchShortcut(), view.handleFindNextShortcut()]).toEqual([false, false]);
    document.removeEventListener('keydown', onKeyDown);
  });

  it('leaves the focus alone when it is elsewhere and the view is replaceable', () => {
    // A replaceable view takes the focus on closing only if the bar had it.
    view.setReplaceable(true);
    view.showSearchField();
    outside.focus();
    expect(view.handleCancelSearchShortcut()).toBe(true);
    expect(document.activeElement).toBe(outside);
  });
});

it('new content of the view does not take the focus from where the user types', () => {
  view.showSearchField();
  searchInput().value = 'abc';
  outside.focus();
  view.refreshSearch();
  expect(document.activeElement).toBe(outside);
  expect(provider.searches).toEqual(['abc']);
});

it('remembers its options, and what else is in their setting', async () => {
  view.detach();
  show(null, 'my-search-config');
  view.showSearchField();
  // Setting the value by script fires no input event, so the search recorded below comes from the
  // click on the option.
  searchInput().value = 'abc';
  await userEvent.click(button('Enable case sensitive search'));
  expect(provider.searches).toEqual(['abc case jump']);
  expect(button('Disable case sensitive search')).toBeTruthy();
  view.detach();
  // A new view under the same setting name starts with the options that the earlier one saved.
  show(null, 'my-search-config');
  expect(button('Disable case sensitive search')).toBeTruthy();
  expect(button('Enable regular expressions')).toBeTruthy();
});

describe('replacing', () => {
  const replaceProvider = {replaceSelectionWith: vi.fn(), replaceAllWith: vi.fn()};

  it('is offered only where it is possible', async () => {
    view.showSearchField();
    expect(button('Find and replace').checkVisibility()).toBe(false);
    view.setReplaceable(true);
    // The bar is already open, and `setReplaceable` alone doesn't show the toggle; opening again
    // does.
    view.showSearchField();
    await userEvent.click(button('Find and replace'));
    expect((focused() as HTMLInputElement).placeholder).toBe('Replace');
    view.setReplaceable(false);
    // Resetting folds the replace row, because the view is no longer replaceable, and moves the
    // focus back to the search field.
    view.resetSearch();
    expect([focused(), button('Replace all').checkVisibility()]).toEqual([searchInput(), false]);
  });

  it('hands over both texts and goes on to the next match', async () => {
    view.detach();
    show(replaceProvider);
    view.setReplaceable(true);
    view.showSearchField();
    await userEvent.keyboard('ab{Enter}');
    await userEvent.click(button('Find and replace'));
    // Opening the replace row has moved the focus to its field, so these keys go there.
    await userEvent.keyboard('new{Enter}');
    const config = expect.objectContaining({query: 'ab'});
    expect(replaceProvider.replaceSelectionWith).toHaveBeenCalledExactlyOnceWith(config, 'new');
    expect(provider.searches).toEqual(['ab jump', 'ab jump']);
    await userEvent.click(button('Replace all'));
    expect(replaceProvider.replaceAllWith).toHaveBeenCalledExactlyOnceWith(config, 'new');
    // Replacing all starts no new search, unlike replacing one match.
    expect(provider.searches).toHaveLength(2);
  });
});

it('is found from any element inside, also through shadow roots', () => {
  // The element sits in a shadow tree within the content, so the walk must leave that tree through
  // its host to reach the view.
  const host = view.element.querySelector('.widget')!.createChild('div');
  const inside = host.attachShadow({mode: 'open'}).appendChild(document.createElement('b'));
  expect(SearchableView.fromElement(inside)).toBe(view);
  expect(SearchableView.fromElement(searchInput())).toBe(view);
  expect(SearchableView.fromElement(outside)).toBeNull();
});
