import * as i18n from '#core/i18n/i18n.ts';
import {mod} from '#core/platform/NumberUtilities.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {SearchableView, type SearchConfig, type SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import type {ElementsTreeElement} from './tree/ElementsTreeElement.ts';
import {showUserAgentShadowSetting} from './tree/shownNodes.ts';

const UIStrings = {
  findByStringSelectorOrXpath: 'Find by string, selector, or XPath',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/DOMSearch', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface SearchedTrees {
  treeElementForNode(node: DOMNode): ElementsTreeElement | null;
  selectedDOMNode(): DOMNode | null;
  selectDOMNode(node: DOMNode, focus: boolean): void;
}

/** Searches the documents of all targets. The page does the searching; a result's node is fetched when it is shown. */
export class DOMSearch implements SearchProvider {
  readonly view = new SearchableView(this, null);
  readonly #trees: SearchedTrees;
  #config: SearchConfig | null = null;
  #index = -1;
  #highlighted: ElementsTreeElement | null = null;
  /** Grows with each search, so that an older one's answer is ignored. */
  #generation = 0;
  /** Requested jumps whose match is not shown yet. A new document doesn't cancel them. */
  #pendingSteps: number[] = [];

  constructor(trees: SearchedTrees) {
    this.#trees = trees;
    this.view.setMinimalSearchQuerySize(0);
    this.view.setMinimumSize(25, 28);
    this.view.setPlaceholder(i18nString(UIStrings.findByStringSelectorOrXpath));
  }

  performSearch(config: SearchConfig, shouldJump: boolean, jumpBackwards = false): void {
    if (!config.query.trim()) {
      return;
    }
    if (config.query !== this.#config?.query) {
      this.onSearchCanceled();
    }
    this.#hideHighlights();
    this.#config = config;
    if (shouldJump) {
      this.#pendingSteps.push(jumpBackwards ? -1 : 1);
    }
    void this.#search(config.query.trim());
  }

  jumpToNextSearchResult(): void {
    if (this.#config) {
      this.performSearch(this.#config, true);
    }
  }

  jumpToPreviousSearchResult(): void {
    if (this.#config) {
      this.performSearch(this.#config, true, true);
    }
  }

  /** Searches a new document for the same, without moving on from what is selected there. */
  restart(): void {
    if (this.#config) {
      this.#hideHighlights();
      this.#index = -1;
      this.view.updateSearchMatchesCount(0);
      void this.#search(this.#config.query.trim());
    }
  }

  /** Leaves the selection where the user has put it, even if a new document holds the match that was missing. */
  stopJumping(): void {
    this.#pendingSteps = [];
  }

  /** Whether a match is selected that the current search has led to. */
  get isShowingMatch(): boolean {
    return this.#highlighted !== null;
  }

  onSearchCanceled(): void {
    this.#generation++;
    this.#config = null;
    this.#index = -1;
    this.#pendingSteps = [];
    this.#hideHighlights();
    this.view.updateSearchMatchesCount(0);
    DOMModel.cancelSearch();
  }

  onSearchClosed(): void {
    const node = this.#trees.selectedDOMNode();
    if (node) {
      this.#trees.selectDOMNode(node, true);
    }
  }

  supportsCaseSensitiveSearch(): boolean {
    return false;
  }

  supportsRegexSearch(): boolean {
    return false;
  }

  async #search(query: string): Promise<void> {
    const generation = ++this.#generation;
    const models = TargetManager.instance().models(DOMModel, {scoped: true});
    const counts = await Promise.all(
      models.map(model => model.performSearch(query, showUserAgentShadowSetting().get())),
    );
    if (generation !== this.#generation) {
      return;
    }
    const total = counts.reduce((sum, count) => sum + count, 0);
    this.view.updateSearchMatchesCount(total);
    if (!total) {
      // A document that is still loading may soon hold the first match, however often it was asked for.
      this.#pendingSteps.splice(1);
      return;
    }
    if (!this.#pendingSteps.length) {
      return;
    }
    let match = this.#index < total ? this.#index : -1;
    for (const step of this.#pendingSteps) {
      match = mod(match === -1 && step < 0 ? -1 : match + step, total);
    }
    this.view.updateCurrentMatchIndex(match);

    let index = match;
    let model = 0;
    while (index >= counts[model]) {
      index -= counts[model++];
    }
    if (!models[model].existingDocument() && (await models[model].requestDocument())) {
      // It is that of a frame which was never opened. The page forgets its matches when it tells of the document.
      await (generation === this.#generation && this.#search(query));
      return;
    }
    const node = await models[model].searchResult(index);
    if (node && generation === this.#generation) {
      this.#index = match;
      this.#pendingSteps = [];
      this.#show(node, query);
    }
  }

  #show(node: DOMNode, query: string): void {
    void node.scrollIntoView();
    const row = this.#trees.treeElementForNode(node);
    this.#highlighted = row;
    row?.highlightSearchResults(query);
    row?.reveal(true);
    row?.select(true);
    // The tree scrolls to the row first; the match may lie far down in a long script.
    requestAnimationFrame(() => row?.scrollSearchMatchIntoView());
  }

  #hideHighlights(): void {
    this.#highlighted?.hideSearchHighlights();
    this.#highlighted = null;
  }
}
