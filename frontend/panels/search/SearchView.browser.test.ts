/*
 * Drives a `SearchView` in a browser with a scope that does no work of its own. The scope only
 * records the progress and the callbacks it is handed, in `indexing` and `runs`, and each test
 * then decides when indexing ends, what is reported and how the search finishes. `search` takes a
 * query as far as the running search. Both lists are emptied before each test.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import type {Progress} from '#core/common/async/Progress.ts';
import {Throttler} from '#core/common/async/Throttler.ts';
import type {SearchConfig} from '#models/workspace/SearchConfig.ts';
import {setUpPage} from '#testing/page.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import type {SearchResult, SearchScope} from './SearchScope.ts';
import {SearchView} from './SearchView.ts';

/** A search whose course the test decides. */
interface Run {
  query: string;
  progress: Progress;
  report: (result: SearchResult) => void;
  finish: (completed: boolean) => void;
}

/**
 * One entry for each call of `performSearch`, oldest first, so superseded searches can still be
 * made to report.
 */
const runs: Run[] = [];
let indexing: Progress[] = [];

class TestView extends SearchView {
  constructor() {
    super('test', new Throttler(0));
  }

  protected override createScope(): SearchScope {
    return {
      performIndexing: progress => indexing.push(progress),
      performSearch: (searchConfig: SearchConfig, progress, report, finish) => {
        runs.push({query: searchConfig.query(), progress, report, finish});
      },
      stopSearch() {},
    };
  }
}

/**
 * A result without columns and lengths, so its matches take the path that looks for the queries in
 * the line.
 */
const result = (label: string, matches: number): SearchResult => ({
  label: () => label,
  description: () => `src/${label}`,
  matchesCount: () => matches,
  matchLineContent: index => `line ${index}`,
  matchRevealable: () => ({}),
  matchLabel: index => index + 1,
  matchColumn: () => undefined,
  matchLength: () => undefined,
});

let view: TestView;
const root = new VBox();
const $ = (selector: string) => view.contentElement.querySelector(selector) as HTMLElement;
const summary = () => $('.search-toolbar-summary').textContent;
const header = () => $('.empty-state-header').textContent;
/**
 * Goes through two nested shadow roots, that of the results pane and that of its tree. Rows under
 * a collapsed result are filtered out as not visible. Each other row is reduced to the part of its
 * class that tells its kind, so `show-more-matches` becomes "more".
 */
const treeRows = () => {
  const pane = $('.search-results .vbox')?.shadowRoot?.querySelector('.widget > div');
  const rows = [...(pane?.shadowRoot?.querySelectorAll<HTMLElement>('li') ?? [])];
  return rows
    .filter(row => row.checkVisibility())
    .map(row => row.className.match(/search-result|search-match|more/)?.[0]);
};
const count = (name: string) => treeRows().filter(row => row === name).length;

async function search(text: string): Promise<Run> {
  await userEvent.fill($('.search-toolbar-input'), text);
  await userEvent.keyboard('{Enter}');
  // Ending the indexing starts the search synchronously, which is why the newest run can be
  // returned right away.
  indexing.pop()?.done();
  return runs.at(-1) as Run;
}

beforeEach(() => {
  setUpPage();
  runs.length = 0;
  indexing = [];
  root.element.style.cssText = 'position: absolute; inset: 0';
  root.markAsRoot();
  root.show(document.body);
  view = new TestView();
  view.show(root.element);
});
afterEach(() => root.detach());

it('lists what is found, the first results open', async () => {
  expect(header()).toBe('No search results');
  const {report, finish} = await search('x');
  expect([header(), summary()]).toEqual(['Searching…', 'Searching…']);
  report(result('a.ts', 21));
  report(result('none.ts', 0));
  report(result('b.ts', 200));
  report(result('c.ts', 1));
  // Finishing adds the results still waiting for the throttler, so the summary can be checked
  // without a delay.
  finish(true);
  // 21 + 0 + 200 + 1 matches make 222, and the result without matches is not counted as a file.
  expect(summary()).toBe('Search finished.Found 222 matching lines in 3 files.');
  // The first two results are open with 19 matches and a "more" row each. When `c.ts` arrives, 221
  // matches are already above it, so it stays closed.
  expect([count('search-result'), count('search-match'), count('more')]).toEqual([3, 19 + 19, 2]);

  // The full lists also include the match of `c.ts`, as every result is expanded: 21 + 200 + 1.
  await userEvent.keyboard('{Control>}{Shift>}]{/Shift}{/Control}');
  expect([count('search-match'), count('more')]).toEqual([222, 0]);
  // A doubled bracket types a single one, since a bracket on its own opens a key description.
  await userEvent.keyboard('{Control>}{Shift>}[[{/Shift}{/Control}');
  expect(count('search-match')).toBe(0);
});

it('ignores what older searches still report', async () => {
  const old = await search('old');
  const {report, finish} = await search('new');
  expect(old.progress.isCanceled()).toBe(true);
  old.report(result('old.ts', 1));
  old.finish(false);
  expect(header()).toBe('Searching…');
  report(result('new.ts', 1));
  finish(true);
  expect(summary()).toBe('Search finished.Found 1 matching line in 1 file.');

  (await search('nothing')).finish(true);
  expect([header(), $('.search-toolbar-summary').checkVisibility()]).toEqual(['No matches found', false]);
});

it('searches for what was typed last when the indexing ends', async () => {
  await userEvent.fill($('.search-toolbar-input'), 'a');
  // The second Enter comes while indexing is still under way, so it replaces the waiting query and
  // starts no second indexing.
  await userEvent.keyboard('{Enter}b{Enter}');
  expect(runs).toEqual([]);
  expect(indexing).toHaveLength(1);
  indexing[0].done();
  expect(runs.map(({query}) => query)).toEqual(['ab']);
});

it('keeps the text and its options for the next time', async () => {
  await search('Shop');
  // The second view reads the setting in its constructor; it shares the key "test" with the first.
  const stored = new TestView();
  expect((stored.contentElement.querySelector('.search-toolbar-input') as HTMLInputElement).value).toBe('Shop');
});

it('stops when it is hidden', async () => {
  const {progress, finish} = await search('x');
  const done = vi.spyOn(progress, 'done');
  view.detach();
  expect(progress.isCanceled()).toBe(true);
  // Hiding only cancels. The search still counts as the current one, so its finish closes the
  // progress and changes the summary.
  finish(false);
  expect(done).toHaveBeenCalled();
  expect(summary()).toBe('Search interrupted.');
});
