/*
 * Shows the blocked URL patterns as an editable list with a count for each. The network manager
 * owns the patterns: edits pass it a new array, and its change event makes `update` rebuild all
 * rows. Counts take another path: finished requests that were blocked are tallied by URL, and
 * `#updateCounts` writes the sums into the existing rows. While the pane is shown it is a flavor
 * of the context, which is how the action delegate finds it.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type BlockedPattern, MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Editor, ListWidget, type ListWidgetDelegate, type ValidatorResult} from '#ui/legacy/lists/ListWidget.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './blockedURLsPane.css?inline';

const UIStrings = {
  enableBlocking: 'Enable network request blocking',
  addPattern: 'Add pattern',
  addBlockingPattern: 'Add network request blocking pattern',
  noBlockedRequests: 'No blocked network requests',
  addPatternToBlock: 'Add a pattern to block network requests by clicking on the "{PH1}" button.',
  dBlocked: '{PH1} blocked',
  textPatternToBlock: 'Text pattern to block matching requests; use * for wildcard',
  cannotBeEmpty: 'Pattern input cannot be empty.',
  alreadyExists: 'Pattern already exists.',
  itemDeleted: 'Item successfully deleted',
} as const;
const str_ = i18n.registerUIStrings('panels/network/conditions/BlockedURLsPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ADD_ACTION = 'network.add-network-request-blocking-pattern';
const REMOVE_ALL_ACTION = 'network.remove-all-network-request-blocking-patterns';

/** Whether the URL contains the parts between the pattern's asterisks, in their order. */
export function matches(pattern: string, url: string): boolean {
  let position = 0;
  return pattern.split('*').every(piece => {
    const index = url.indexOf(piece, position);
    position = index + piece.length;
    return index !== -1;
  });
}

/** Edits the URL patterns that are blocked, and counts the requests blocked by each. */
export class BlockedURLsPane extends VBox implements ListWidgetDelegate<BlockedPattern> {
  readonly #manager = MultitargetNetworkManager.instance();
  readonly #checkbox = new ToolbarCheckbox(
    i18nString(UIStrings.enableBlocking),
    undefined,
    () => this.toggleEnabled(),
    'network.enable-request-blocking',
  );
  readonly #list = new ListWidget<BlockedPattern>(this);
  /**
   * Keyed by URL rather than by pattern, so a pattern that is added or edited later also counts
   * the requests blocked before.
   */
  readonly #blockedCountForUrl = new Map<string, number>();
  /** Elements with the count of a pattern. */
  readonly #counters = new Map<HTMLElement, string>();
  #editor?: Editor<BlockedPattern>;

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('network.blocked-urls').track({resize: true})}`);
    const toolbar = new Toolbar();
    toolbar.className = 'blocked-urls-toolbar';
    toolbar.appendToolbarItem(this.#checkbox);
    toolbar.appendSeparator();
    toolbar.appendToolbarItem(Toolbar.createActionButton(ADD_ACTION));
    toolbar.appendToolbarItem(Toolbar.createActionButton(REMOVE_ALL_ACTION));
    this.contentElement.append(toolbar);
    this.#list.registerRequiredCSS(styles);
    this.#list.element.classList.add('blocked-urls');
    this.#list.setEmptyPlaceholder(this.#createEmptyPlaceholder());
    this.#list.show(this.contentElement);

    // The edits below don't redraw the list themselves but rely on this event.
    this.#manager.addEventListener('BlockedPatternsChanged', () => this.update());
    TargetManager.instance().addModelListener(
      NetworkManager,
      'RequestFinished',
      ({data: request}) => {
        if (request.wasBlocked()) {
          this.#blockedCountForUrl.set(request.url(), (this.#blockedCountForUrl.get(request.url()) ?? 0) + 1);
          this.#updateCounts();
        }
      },
      this,
      {scoped: true},
    );
    // Clearing the log starts the counts again from zero, while the patterns stay.
    NetworkLog.instance().addEventListener('Reset', () => {
      this.#blockedCountForUrl.clear();
      this.#updateCounts();
    });
    this.update();
  }

  #createEmptyPlaceholder(): HTMLElement {
    const label = i18nString(UIStrings.addPattern);
    const empty = new EmptyWidget(
      i18nString(UIStrings.noBlockedRequests),
      i18nString(UIStrings.addPatternToBlock, {PH1: label}),
    );
    empty.appendLink(documentationAddress('network/request-blocking'));
    const button = createTextButton(label, () => this.addPattern(), {variant: 'tonal', jslogContext: ADD_ACTION});
    ARIAUtils.setLabel(button, i18nString(UIStrings.addBlockingPattern));
    empty.contentElement.append(button);
    // The list adds and removes the placeholder itself, so it must be a plain element.
    const placeholder = document.createElement('div');
    placeholder.className = 'blocked-urls-placeholder';
    empty.markAsExternallyManaged();
    empty.markAsRoot();
    empty.show(placeholder);
    return placeholder;
  }

  override wasShown(): void {
    super.wasShown();
    // The toolbar actions reach the pane through this flavor. `willHide` removes it, so they do
    // nothing while the pane is hidden.
    Context.instance().setFlavor(BlockedURLsPane, this);
  }

  override willHide(): void {
    Context.instance().setFlavor(BlockedURLsPane, null);
    super.willHide();
  }

  addPattern(): void {
    // Blocking is turned on before the editor opens, because a rebuild of the list afterwards
    // would close it.
    this.#manager.setBlockingEnabled(true);
    // The new pattern is a draft of the list. The manager receives it in `commitEdit`, which puts
    // it at the end.
    this.#list.addNewItem(0, {url: '', enabled: true});
  }

  removeAllPatterns(): void {
    this.#manager.setBlockedPatterns([]);
  }

  toggleEnabled(): void {
    this.#manager.setBlockingEnabled(!this.#manager.blockingEnabled());
    this.update();
  }

  /**
   * Finds the pattern by its URL, which serves as its key, and keeps its place in the order.
   */
  #replace(pattern: BlockedPattern, replacement: BlockedPattern): void {
    this.#manager.setBlockedPatterns(
      this.#manager.blockedPatterns().map(other => (other.url === pattern.url ? replacement : other)),
    );
  }

  renderItem(pattern: BlockedPattern, editable: boolean): Element {
    const row = document.createElement('label');
    row.className = 'blocked-url';
    const checkbox = row.createChild('input') as HTMLInputElement;
    Object.assign(checkbox, {type: 'checkbox', checked: pattern.enabled, disabled: !editable});
    checkbox.setAttribute('jslog', `${VisualLogging.toggle().track({change: true})}`);
    checkbox.addEventListener('change', () => {
      // Taken before the change, because the rebuild discards this checkbox and the focus with it.
      // The order stays the same, so the index leads to the new checkbox of the same pattern.
      const index = this.#manager.blockedPatterns().findIndex(({url}) => url === pattern.url);
      this.#replace(pattern, {url: pattern.url, enabled: !pattern.enabled});
      // The rows were rebuilt.
      this.#list.contentElement.querySelectorAll<HTMLElement>('.blocked-url > input')[index]?.focus();
    });
    row.createChild('span', 'blocked-url-label').textContent = pattern.url;
    // Registers the element for `#updateCounts`, which fills in its text. `update` drops these
    // entries when it rebuilds the rows.
    this.#counters.set(row.createChild('span', 'blocked-url-count'), pattern.url);
    return row;
  }

  removeItemRequested(_pattern: BlockedPattern, index: number): void {
    // `toSpliced` returns a copy, so the manager's own array changes only through its setter.
    this.#manager.setBlockedPatterns(this.#manager.blockedPatterns().toSpliced(index, 1));
    ARIAUtils.alert(i18nString(UIStrings.itemDeleted));
  }

  beginEdit(pattern: BlockedPattern): Editor<BlockedPattern> {
    // One editor is created on first use and serves all patterns, so its input must be given the
    // URL at each start of an edit.
    if (!this.#editor) {
      this.#editor = new Editor();
      const hint = i18nString(UIStrings.textPatternToBlock);
      const input = this.#editor.createInput('url', 'text', '', (_pattern, _index, {value}) => this.#validate(value));
      ARIAUtils.setLabel(input, hint);
      this.#editor.contentElement().append(hint, input);
    }
    this.#editor.control('url').value = pattern.url;
    return this.#editor;
  }

  #validate(text: string): ValidatorResult {
    if (!text) {
      return {valid: false, errorMessage: i18nString(UIStrings.cannotBeEmpty)};
    }
    // URLs have to be unique, since `#replace` and the focus handling look patterns up by URL. The
    // comparison is exact: "*.js" and "*.JS" are two patterns.
    const exists = this.#manager.blockedPatterns().some(({url}) => url === text);
    return exists ? {valid: false, errorMessage: i18nString(UIStrings.alreadyExists)} : {valid: true};
  }

  commitEdit(pattern: BlockedPattern, editor: Editor<BlockedPattern>, isNew: boolean): void {
    // A saved pattern is enabled, even if it was disabled before the edit.
    const edited = {url: editor.control('url').value, enabled: true};
    if (isNew) {
      this.#manager.setBlockedPatterns([...this.#manager.blockedPatterns(), edited]);
    } else {
      this.#replace(pattern, edited);
    }
  }

  update(): void {
    const isEnabled = this.#manager.blockingEnabled();
    const patterns = this.#manager.blockedPatterns();
    this.#checkbox.setChecked(isEnabled);
    // The class is left off an empty list, so the placeholder doesn't look disabled.
    this.#list.element.classList.toggle('blocking-disabled', !isEnabled && patterns.length > 0);
    this.#list.clear();
    // Cleared together with the rows, otherwise counts would still be written into removed
    // elements. `renderItem` registers the new ones, so the counts are updated after the loop.
    this.#counters.clear();
    for (const pattern of patterns) {
      this.#list.appendItem(pattern, isEnabled);
    }
    this.#updateCounts();
  }

  /** Updates only the counts: rebuilding the rows would close an open editor. */
  #updateCounts(): void {
    for (const [element, pattern] of this.#counters) {
      element.textContent = i18nString(UIStrings.dBlocked, {PH1: this.blockedRequestsCount(pattern)});
    }
  }

  blockedRequestsCount(pattern: string): number {
    let sum = 0;
    for (const [url, count] of this.#blockedCountForUrl) {
      // An empty pattern, as in a new item, would match every URL, so it counts as 0. With 2
      // blocked requests for a.css and 1 for b.css, "*.css" gives 3. A URL adds to the count of
      // each pattern that it matches, not just to one.
      sum += pattern && matches(pattern, url) ? count : 0;
    }
    return sum;
  }
}

export class ActionDelegate implements ActionDelegateInterface {
  /**
   * Returns false when no pane is shown or the action is another one, which tells the caller that
   * it wasn't handled here.
   */
  handleAction(context: Context, actionId: string): boolean {
    const pane = context.flavor(BlockedURLsPane);
    if (pane && actionId === ADD_ACTION) {
      pane.addPattern();
      return true;
    }
    if (pane && actionId === REMOVE_ALL_ACTION) {
      pane.removeAllPatterns();
      return true;
    }
    return false;
  }
}
