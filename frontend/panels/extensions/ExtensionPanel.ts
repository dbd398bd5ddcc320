/*
 * Shows one page of an extension as a panel, under a toolbar that stays hidden while empty. The
 * panel knows no matches itself: each search action goes out through the signals under the panel's
 * id, for the extension's page to act on. A thin view wraps the finished panel so that it can be a
 * tab.
 */
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import {SearchableView, type SearchConfig, type SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {ExtensionView, type ViewSignals} from './ExtensionView.ts';

/** A panel that shows an extension's page. The page itself searches and counts matches. */
export class ExtensionPanel extends Panel implements SearchProvider {
  readonly #signals: ViewSignals;
  readonly #id: string;
  readonly #toolbar = document.createElement('rorezuvu-toolbar');
  /**
   * Built as soon as super() returns, when the signals and the id are still unset, so it may call
   * its provider only after the constructor has finished.
   */
  readonly #searchableView = new SearchableView(this, null);

  constructor(signals: ViewSignals, panelName: string, id: string, pageURL: string) {
    super(panelName);
    this.#signals = signals;
    this.#id = id;
    // An iframe that leaves the document loses its page, so the panel is hidden instead of
    // removed.
    this.setHideOnDetach();
    this.#toolbar.classList.add('hidden');
    this.element.append(this.#toolbar);
    this.#searchableView.show(this.element);
    new ExtensionView(signals, id, pageURL, 'extension').show(this.#searchableView.element);
  }

  /** The toolbar shows with its first item. */
  addToolbarItem(item: ToolbarItem): void {
    this.#toolbar.classList.remove('hidden');
    this.#toolbar.appendToolbarItem(item);
  }

  override searchableView(): SearchableView {
    return this.#searchableView;
  }

  performSearch({query}: SearchConfig): void {
    this.#signals.notifySearchAction(this.#id, 'performSearch', query);
  }

  jumpToNextSearchResult(): void {
    this.#signals.notifySearchAction(this.#id, 'nextSearchResult');
  }

  jumpToPreviousSearchResult(): void {
    this.#signals.notifySearchAction(this.#id, 'previousSearchResult');
  }

  /**
   * Resets the count at once, without waiting for the extension to react.
   */
  onSearchCanceled(): void {
    this.#signals.notifySearchAction(this.#id, 'cancelSearch');
    this.#searchableView.updateSearchMatchesCount(0);
  }

  supportsCaseSensitiveSearch(): boolean {
    return false;
  }

  supportsRegexSearch(): boolean {
    return false;
  }
}

/** The panel's tab. Its id contains the extension's origin, so it isn't kebab case. */
export class ExtensionPanelView extends SimpleView {
  readonly #name: string;
  readonly #panel: ExtensionPanel;

  constructor(name: string, title: string, panel: ExtensionPanel) {
    super(title);
    this.#name = name;
    this.#panel = panel;
  }

  override viewId(): string {
    return this.#name;
  }

  /**
   * Gives the same panel on each call, with its page and toolbar items as they are.
   */
  override async widget(): Promise<ExtensionPanel> {
    return this.#panel;
  }
}
