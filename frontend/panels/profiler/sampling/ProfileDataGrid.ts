/*
 * Provides the rows of a call tree and the tree object that owns the top rows, as a base for views
 * that differ in how children are built, focused and excluded. A row builds its children in
 * populate() and sorts them with the tree's lastComparator; a collapsed row catches up when it is
 * expanded. Focus and exclusion change rows in place, so a row has to go through the tree's save()
 * before its values or children change, and restore() puts the saved states back. Search marks
 * matched columns on the rows, and createCell highlights them.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import type {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ViewportDataGridNode} from '#ui/legacy/components/data_grid/ViewportDataGridNode.ts';
import {beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';
import type {SearchableView, SearchConfig, SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {createValueCell} from '../valueCell.ts';

const UIStrings = {
  notOptimizedS: 'Not optimized: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/sampling/ProfileDataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The rows don't know what their numbers mean. */
export interface ProfileNodeFormatter {
  formatValue(value: number): string;
  formatValueAccessibleText(value: number): string;
  formatPercent(percent: number): string;
  linkifyNode(row: ProfileDataGridNode): HTMLElement | null;
}

export type SortProperty = 'self' | 'total' | 'functionName';
export type RowComparator = (a: ProfileDataGridNode, b: ProfileDataGridNode) => number;
export type MatchCounter = Pick<SearchableView, 'updateSearchMatchesCount' | 'updateCurrentMatchIndex'>;

/**
 * Ties give zero and keep their order, as sorting is stable. Each call returns a new function,
 * which rows take as a sign that their children need sorting, even for the same property.
 * Descending by self, rows with 1 and 2 compare to 1, so the 2 comes first.
 */
export function propertyComparator(property: SortProperty, ascending: boolean): RowComparator {
  const direction = ascending ? 1 : -1;
  return (a, b) => (a[property] < b[property] ? -direction : Number(a[property] > b[property]) * direction);
}

/** A function in a call tree. Its children are built when they are first needed. */
export abstract class ProfileDataGridNode extends ViewportDataGridNode {
  /**
   * `declare` only narrows the inherited types. Real fields here could overwrite what the base
   * constructor has set.
   */
  declare parent: ProfileDataGridNode | null;
  declare children: ProfileDataGridNode[];
  readonly profileNode: ProfileNode;
  readonly tree: ProfileDataGridTree;
  readonly callUID: string;
  readonly functionName: string;
  /**
   * Both start as the values of profileNode, but focus, exclusion and merging change them here,
   * while the node keeps its own.
   */
  self: number;
  total: number;
  /** The columns that the search has matched. */
  matchedColumns: readonly string[] = [];
  linkElement: HTMLElement | null = null;
  #isPopulated = false;
  /**
   * Compared by identity, to tell whether the children are already in the tree's order.
   */
  #lastComparator: RowComparator | null = null;

  constructor(profileNode: ProfileNode, tree: ProfileDataGridTree, hasChildren: boolean) {
    super(null, hasChildren);
    this.profileNode = profileNode;
    this.tree = tree;
    this.callUID = profileNode.callUID;
    this.functionName = beautifyFunctionName(profileNode.functionName);
    this.self = profileNode.self;
    this.total = profileNode.total;
  }

  protected abstract populateChildren(): void;

  override populate(): void {
    if (!this.#isPopulated) {
      // Set before sort() is called, which does nothing for a row that isn't populated.
      this.#isPopulated = true;
      this.populateChildren();
      this.sort();
    }
  }

  override expand(): void {
    this.sort();
    super.expand();
  }

  /** Brings the children into the tree's order. Collapsed rows below wait until they are expanded. */
  sort(force = false): void {
    const comparator = this.tree.lastComparator;
    if (!comparator || !this.#isPopulated) {
      return;
    }
    // After children were moved or summed, the same comparator can give another order, which only
    // `force` makes up for.
    if (force || this.#lastComparator !== comparator) {
      this.#lastComparator = comparator;
      this.children.sort(comparator);
      for (const index of this.children.keys()) {
        // Sorting the array in place leaves the links between neighbouring rows as they were, so
        // they are set anew.
        this.recalculateSiblings(index);
      }
    }
    for (const child of this.children) {
      if (force || child.expanded) {
        child.sort(force);
      }
    }
  }

  /** Replaces the children, which may have had other parents. */
  setChildren(children: readonly ProfileDataGridNode[]): void {
    this.removeChildren();
    for (const child of children) {
      this.appendChild(child);
    }
    this.setHasChildren(children.length > 0);
  }

  /** Takes over the self value of an excluded child. */
  protected absorb(child: ProfileDataGridNode): void {
    // The total stays, as it already contains the child's. With main at 1/63 and an excluded walk
    // at 2/30, main becomes 3/63.
    this.self += child.self;
  }

  /** Removes the function everywhere below. Its callees take its place, joined with rows of the same functions. */
  exclude(callUID: string): void {
    // Also populates the row, so the loop below reaches the whole subtree, whether it was built
    // before or not.
    this.tree.save(this);
    // Rows further down go first. The excluded child's own children are then already free of the
    // function when they are lifted, and the rows that mergeRows may change have been saved.
    for (const child of this.children) {
      child.exclude(callUID);
    }
    const excluded = this.children.find(child => child.callUID === callUID);
    if (excluded) {
      this.absorb(excluded);
      const others = this.children.filter(child => child !== excluded);
      this.setChildren(mergeRows(others, excluded.children));
    }
  }

  percentOf(column: 'self' | 'total'): number {
    // A total of zero gives 0% instead of a division by zero.
    return this.tree.total ? (100 * this[column]) / this.tree.total : 0;
  }

  override nodeSelfHeight(): number {
    return 20;
  }

  override createCell(columnId: string): HTMLElement {
    const {formatter} = this.tree;
    const cell =
      columnId === 'self' || columnId === 'total'
        ? createValueCell(
            this,
            columnId,
            formatter.formatValue(this[columnId]),
            formatter.formatPercent(this.percentOf(columnId)),
            formatter.formatValueAccessibleText(this[columnId]),
          )
        : this.#createFunctionCell(columnId);
    // Works because createMatcher names its matches by column id.
    cell.classList.toggle('highlight', this.matchedColumns.includes(columnId));
    return cell;
  }

  #createFunctionCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    const {deoptReason, scriptId} = this.profileNode;
    if (deoptReason) {
      cell.classList.add('not-optimized');
      const marker = cell.appendChild(Icon.create('warning-filled', 'profile-warn-marker'));
      marker.title = i18nString(UIStrings.notOptimizedS, {PH1: deoptReason});
    }
    cell.append(this.functionName);
    if (scriptId !== '0') {
      this.linkElement ??= this.tree.formatter.linkifyNode(this);
      cell.append(this.linkElement ?? '');
    }
    return cell;
  }
}

/** The rows of both lists, where an added row is summed into the row of the same function if there is one. */
export function mergeRows(
  rows: readonly ProfileDataGridNode[],
  added: readonly ProfileDataGridNode[],
): ProfileDataGridNode[] {
  // Neither list may hold a function twice: added rows aren't entered in this map, so two of the
  // same function would both stay.
  const byFunction = new Map(rows.map(row => [row.callUID, row]));
  const result = [...rows];
  for (const row of added) {
    const existing = byFunction.get(row.callUID);
    if (existing) {
      // Changes the row in place without saving it; exclude() has done that before. A make with 32
      // and an added make with 16 become one row with 48, and their children are joined in the
      // same way.
      existing.self += row.self;
      existing.total += row.total;
      existing.setChildren(mergeRows(existing.children, row.children));
    } else {
      result.push(row);
    }
  }
  return result;
}

/** Tells which columns of a row match. A query such as `>5%` or `<=2ms` also compares the values. */
export function createMatcher(query: string): (row: ProfileDataGridNode) => string[] {
  const pattern = createPlainTextSearchRegex(query, 'i');
  // `0.016s` gives the digits 0.016 and the unit s, so a limit of 16. Without a unit nothing is
  // captured, the limit is NaN, and only names and urls can match. A word that merely ends in s,
  // such as `visits`, also gets NaN.
  const [, relation, equals, digits = '', unit] = /^([<>]?)(=?)(.*?)(%|ms|s)$/.exec(query) ?? [];
  const limit = Number.parseFloat(digits) * (unit === 's' ? 1000 : 1);
  // `<=2ms` accepts 1 by its relation and 2 by its equals sign; `2ms` alone asks for equality.
  const matches = (value: number) =>
    (relation === '<' && value < limit) ||
    (relation === '>' && value > limit) ||
    ((equals || !relation) && value === limit);
  return row => {
    const columns: string[] = (['self', 'total'] as const).filter(column =>
      matches(unit === '%' ? row.percentOf(column) : row[column]),
    );
    return pattern.test(row.functionName) || pattern.test(row.profileNode.url) ? [...columns, 'function'] : columns;
  };
}

interface SavedRow {
  self: number;
  total: number;
  children: ProfileDataGridNode[];
}

/** The top rows of one view of a profile, with focus, exclusion and search. The view puts `children` into its grid. */
export abstract class ProfileDataGridTree implements SearchProvider {
  readonly formatter: ProfileNodeFormatter;
  children: ProfileDataGridNode[] = [];
  /** What counts as 100%. */
  total: number;
  lastComparator: RowComparator | null = null;
  /** Whether the search builds and visits collapsed rows too. */
  protected abstract readonly deepSearch: boolean;
  readonly #searchableView: MatchCounter;
  /**
   * Null as long as nothing has been changed. The rows serve as keys because the same row objects
   * are put back.
   */
  #saved: {total: number; children: ProfileDataGridNode[]; rows: Map<ProfileDataGridNode, SavedRow>} | null = null;
  #searchResults: ProfileDataGridNode[] = [];
  #searchResultIndex = -1;

  constructor(formatter: ProfileNodeFormatter, searchableView: MatchCounter, total: number) {
    this.formatter = formatter;
    this.#searchableView = searchableView;
    this.total = total;
  }

  abstract focus(row: ProfileDataGridNode): void;
  /** Removes the row's function from the whole tree. */
  abstract exclude(row: ProfileDataGridNode): void;

  sort(comparator: RowComparator | null, force = false): void {
    this.lastComparator = comparator;
    if (comparator) {
      this.children.sort(comparator);
      for (const child of this.children) {
        // Collapsed rows are left alone; they notice the new comparator when they are expanded.
        if (force || child.expanded) {
          child.sort(force);
        }
      }
    }
  }

  /** To be called before the top level or the given row is changed. Only the first state of each is kept. */
  save(row?: ProfileDataGridNode): void {
    // The list is copied because sort() reorders the original in place.
    this.#saved ??= {total: this.total, children: [...this.children], rows: new Map()};
    if (row && !this.#saved.rows.has(row)) {
      // Without this, a row whose children weren't built yet would be saved, and later restored,
      // as one without children.
      row.populate();
      this.#saved.rows.set(row, {self: row.self, total: row.total, children: [...row.children]});
    }
  }

  canRestore(): boolean {
    return this.#saved !== null;
  }

  /** Undoes every focus and exclusion. */
  restore(): void {
    if (!this.#saved) {
      return;
    }
    const {total, children, rows} = this.#saved;
    this.#saved = null;
    this.total = total;
    this.children = children;
    // These rows are all emptied before any is filled. A child may now stand under another saved
    // row, and emptying that one later could take it away from the parent that has just got it
    // back.
    for (const row of rows.keys()) {
      row.removeChildren();
    }
    for (const [row, saved] of rows) {
      row.self = saved.self;
      row.total = saved.total;
      row.setChildren(saved.children);
    }
    // Forced, because rows may have been saved in the order of an older comparator.
    this.sort(this.lastComparator, true);
  }

  // Search

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return false;
  }

  performSearch({query}: Pick<SearchConfig, 'query'>, shouldJump: boolean, jumpBackwards?: boolean): void {
    // Comes before the check for an empty query, which thus only clears the old matches.
    this.onSearchCanceled();
    if (!query.trim()) {
      return;
    }
    const match = createMatcher(query.trim());
    // A stack filled in reverse, so that rows come off in the order in which they are shown and
    // the results run from top to bottom.
    const pending = this.children.toReversed();
    for (let row = pending.pop(); row; row = pending.pop()) {
      row.matchedColumns = match(row);
      if (row.matchedColumns.length) {
        row.refresh();
        this.#searchResults.push(row);
      }
      if (this.deepSearch || row.expanded) {
        row.populate();
        // populate() sorts only the first time, so children built earlier need this to be in the
        // current order before they are pushed.
        row.sort();
        for (const child of row.children.toReversed()) {
          pending.push(child);
        }
      }
    }
    // The next jump, in the direction of the search, leads to the first match.
    this.#searchResultIndex = jumpBackwards ? 0 : this.#searchResults.length - 1;
    this.#searchableView.updateSearchMatchesCount(this.#searchResults.length);
    this.#searchableView.updateCurrentMatchIndex(this.#searchResultIndex);
    if (shouldJump) {
      this.#jumpBy(jumpBackwards ? -1 : 1);
    }
  }

  onSearchCanceled(): void {
    for (const row of this.#searchResults) {
      row.matchedColumns = [];
      row.refresh();
    }
    this.#searchResults = [];
    this.#searchResultIndex = -1;
  }

  jumpToNextSearchResult(): void {
    this.#jumpBy(1);
  }

  jumpToPreviousSearchResult(): void {
    this.#jumpBy(-1);
  }

  #jumpBy(step: number): void {
    const count = this.#searchResults.length;
    if (count) {
      // Adding `count` keeps the remainder from being negative: from index 0 of 4, a step back
      // gives (0 - 1 + 4) % 4 = 3, the last match.
      this.#searchResultIndex = (this.#searchResultIndex + step + count) % count;
      const row = this.#searchResults[this.#searchResultIndex];
      row.dataGrid?.ensureRowAttached(row);
      row.revealAndSelect();
      this.#searchableView.updateCurrentMatchIndex(this.#searchResultIndex);
    }
  }
}
