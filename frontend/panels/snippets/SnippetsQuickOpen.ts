/*
 * Feeds the quick-open list with the project's snippets and evaluates the one that is picked.
 * Attaching takes a copy of the project's files, and the item methods read that copy by index
 * until detaching empties it. Callers of `instance` share one provider unless they force a new
 * one.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {FilteredListWidget} from '#ui/legacy/components/quick_open/FilteredListWidget.ts';
import {Provider} from '#ui/legacy/components/quick_open/Provider.ts';
import {evaluateScriptSnippet, findSnippetsProject} from './ScriptSnippetFileSystem.ts';

const UIStrings = {
  noSnippetsFound: 'No snippets found.',
} as const;
const str_ = i18n.registerUIStrings('panels/snippets/SnippetsQuickOpen', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let instance: SnippetsQuickOpen | undefined;

/** Lists the snippets and runs the chosen one. */
export class SnippetsQuickOpen extends Provider {
  #snippets: UISourceCode[] = [];

  static instance({forceNew = false} = {}): SnippetsQuickOpen {
    if (!instance || forceNew) {
      instance = new SnippetsQuickOpen('snippet');
    }
    return instance;
  }

  override attach(): void {
    // The copy keeps the indexes steady while the list is open, even if snippets are added or
    // removed meanwhile.
    this.#snippets = [...findSnippetsProject().uiSourceCodes()];
  }

  override detach(): void {
    this.#snippets = [];
  }

  override itemCount(): number {
    return this.#snippets.length;
  }

  override itemKeyAt(itemIndex: number): string {
    return this.#snippets[itemIndex].name();
  }

  override itemScoreAt(itemIndex: number, query: string): number {
    // The share of the name that the query covers: "log" scores 3/6 = 0.5 on "logger" and 3/12 =
    // 0.25 on "login-helper".
    return query.length / this.#snippets[itemIndex].name().length;
  }

  override renderItem(itemIndex: number, query: string, titleElement: Element): void {
    titleElement.parentElement?.before(Icon.create('snippet', 'snippet'));
    // The name has to be in place first, since the highlighting works on the title's text.
    titleElement.textContent = this.#snippets[itemIndex].name();
    FilteredListWidget.highlightRanges(titleElement, query, true);
  }

  override selectItem(itemIndex: number | null): void {
    if (itemIndex !== null) {
      void evaluateScriptSnippet(this.#snippets[itemIndex]);
    }
  }

  override notFoundText(): string {
    return i18nString(UIStrings.noSnippetsFound);
  }
}
