/*
 * Finds objects in the grid of the current perspective and steps through the hits. performSearch()
 * stores the query, and repeat() passes it to the throttler, which runs #search() and so selects
 * the first or last hit. Jumps go through the same throttler and thus take turns with searches.
 * The scope is asked again at each step, since the perspective may have changed in between.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NodeFilter, SearchConfig as WorkerSearchConfig} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {SearchableView, type SearchConfig, type SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import type {SnapshotDataGrid} from './SnapshotDataGrid.ts';

const UIStrings = {
  find: 'Find by name or @id',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/SnapshotSearch', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What is searched. Null while the perspective has no search. */
export type SearchScope = () => {grid: SnapshotDataGrid; filter: NodeFilter} | null;

/** The find bar of a snapshot. One search runs at a time, and only the latest of those that came meanwhile follows. */
export class SnapshotSearch implements SearchProvider {
  readonly view = new SearchableView(this, null);
  readonly #scope: SearchScope;
  readonly #throttler = new Throttler(0);
  #query: WorkerSearchConfig | null = null;
  /** Object ids. */
  #results: number[] = [];
  #resultIndex = -1;

  constructor(scope: SearchScope) {
    this.#scope = scope;
    this.view.setPlaceholder(i18nString(UIStrings.find), i18nString(UIStrings.find));
  }

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return false;
  }

  performSearch({query, caseSensitive, isRegex}: SearchConfig, shouldJump: boolean, jumpBackward = false): void {
    this.#query = {query: query.trim(), caseSensitive, isRegex, shouldJump, jumpBackward};
    this.repeat();
  }

  /** Runs the current query again, as after the scope has changed. */
  repeat(): void {
    const query = this.#query;
    if (query) {
      this.#schedule(() => this.#search(query));
    }
  }

  onSearchCanceled(): void {
    this.#query = null;
    this.#results = [];
    this.#resultIndex = -1;
  }

  jumpToNextSearchResult(): void {
    this.#jumpBy(1);
  }

  jumpToPreviousSearchResult(): void {
    this.#jumpBy(-1);
  }

  #schedule(work: () => Promise<void>): void {
    void this.#throttler.schedule(async () => {
      const running = work();
      inBackground(running);
      // A failure is left to inBackground(). For the throttler the work counts as done either way,
      // as allSettled() doesn't reject.
      await Promise.allSettled([running]);
    });
  }

  async #search(config: WorkerSearchConfig): Promise<void> {
    this.#results = [];
    this.#resultIndex = -1;
    const scope = this.#scope();
    if (!scope || !config.query) {
      return;
    }
    const results = config.query.startsWith('@')
      ? await this.#withId(Number(config.query.slice(1)))
      : await scope.grid.snapshot?.search(config, scope.filter);
    // A newer query or a cancellation during the wait has replaced #query, and the late results
    // are then dropped.
    if (results && this.#query === config) {
      this.#results = results;
      this.view.updateSearchMatchesCount(results.length);
      // Of 5 results, a backward search starts at index 4 and a forward one at 0. Without results
      // the index is -1, so #select() gets undefined and does nothing.
      this.#resultIndex = config.jumpBackward || !results.length ? results.length - 1 : 0;
      await this.#showResult();
    }
  }

  /** The id itself if the snapshot has such an object. */
  async #withId(id: number): Promise<number[]> {
    const node = Number.isInteger(id) && (await this.#scope()?.grid.revealObjectByHeapSnapshotId(id));
    return node ? [id] : [];
  }

  #jumpBy(step: number): void {
    const count = this.#results.length;
    if (count) {
      // Adding the count keeps the remainder from going negative: with 5 results, a step back from
      // 0 gives (0 - 1 + 5) % 5 = 4.
      this.#resultIndex = (this.#resultIndex + step + count) % count;
      this.#schedule(() => this.#showResult());
    }
  }

  async #showResult(): Promise<void> {
    this.view.updateCurrentMatchIndex(this.#resultIndex);
    await this.#select(this.#results[this.#resultIndex]);
  }

  async #select(id: number): Promise<void> {
    if (Number.isInteger(id)) {
      (await this.#scope()?.grid.revealObjectByHeapSnapshotId(id))?.select();
    }
  }
}
