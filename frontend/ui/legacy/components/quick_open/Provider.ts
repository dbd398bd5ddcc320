import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  noResultsFound: 'No results found',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/quick_open/Provider', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Owns the items of a quick-open list. The list knows them by their index only. */
export class Provider {
  readonly jslogContext: string;
  #refreshCallback?: () => void;

  constructor(jslogContext: string) {
    this.jslogContext = jslogContext;
  }

  setRefreshCallback(refreshCallback: () => void): void {
    this.#refreshCallback = refreshCallback;
  }

  /** The place to load the items. */
  attach(): void {}

  itemCount(): number {
    return 0;
  }

  /** An item is listed only when its key holds the query's characters in order. */
  itemKeyAt(_itemIndex: number): string {
    return '';
  }

  /** Higher ranks first. */
  itemScoreAt(_itemIndex: number, _query: string): number {
    return 1;
  }

  /** The two elements stand in the item box, and that in the row's wrapper, which takes icons and tags. */
  renderItem(_itemIndex: number, _query: string, _titleElement: Element, _subtitleElement: Element): void {}

  jslogContextAt(_itemIndex: number): string {
    return this.jslogContext;
  }

  renderAsTwoRows(): boolean {
    return false;
  }

  selectItem(_itemIndex: number | null, _promptValue: string): void {}

  /** To be called when the items have changed. */
  refresh(): void {
    this.#refreshCallback?.();
  }

  rewriteQuery(query: string): string {
    return query;
  }

  queryChanged(_query: string): void {}

  notFoundText(_query: string): string {
    return i18nString(UIStrings.noResultsFound);
  }

  /** The place to drop the items. */
  detach(): void {}
}
