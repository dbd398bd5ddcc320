/*
 * Shows an editable list of the response headers that have a column, and passes each change to its
 * owner through three functions. The list is rebuilt from a map that the view keeps for itself,
 * filled from the constructor's argument. A new or changed name passes the editor's validator
 * first, then goes to the owner in commitEdit, and enters the map only if the owner returns true.
 * Names are compared in lower case throughout, while the titles keep the spelling that was typed.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toLowerCaseString} from '#core/platform/StringUtilities.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {Editor, ListWidget, type ListWidgetDelegate} from '#ui/legacy/lists/ListWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './networkManageCustomHeadersView.css?inline';

const UIStrings = {
  manageHeaderColumns: 'Manage Header Columns',
  noCustomHeaders: 'No custom headers',
  addCustomHeader: 'Add custom header…',
  headerName: 'Header Name',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkManageCustomHeadersView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * What the list widget passes back to the delegate methods. An empty name marks an item that is
 * being added.
 */
interface Header {
  header: string;
}

interface HeaderConfig {
  title: string;
  editable: boolean;
}

/** Lists the response headers with a column. The user can add, rename and remove them; the owner carries that out. */
export class NetworkManageCustomHeadersView extends VBox implements ListWidgetDelegate<Header> {
  /** By their names in lower case. */
  readonly #headers: Map<string, HeaderConfig>;
  /**
   * Returns whether the column was added. On false, the view's own map stays as it was.
   */
  readonly #addHeaderColumn: (name: string) => boolean;
  readonly #changeHeaderColumn: (oldName: string, newName: string) => boolean;
  readonly #removeHeaderColumn: (name: string) => boolean;
  readonly #list: ListWidget<Header>;
  /**
   * Made on the first edit and then reused for all items, so beginEdit has to fill it each time.
   */
  #editor: Editor<Header> | null = null;

  static title(): string {
    return i18nString(UIStrings.manageHeaderColumns);
  }

  constructor(
    headers: readonly HeaderConfig[],
    addHeaderColumn: (name: string) => boolean,
    changeHeaderColumn: (oldName: string, newName: string) => boolean,
    removeHeaderColumn: (name: string) => boolean,
  ) {
    super(true);
    this.registerRequiredCSS(styles);
    // Titles that differ only in case share one entry, and the later one wins. The map's order is
    // the order in the list.
    this.#headers = new Map(headers.map(config => [toLowerCaseString(config.title), config]));
    this.#addHeaderColumn = addHeaderColumn;
    this.#changeHeaderColumn = changeHeaderColumn;
    this.#removeHeaderColumn = removeHeaderColumn;

    this.contentElement.classList.add('custom-headers-wrapper');
    this.contentElement.tabIndex = 0;
    this.contentElement.createChild('div', 'header').textContent = NetworkManageCustomHeadersView.title();
    this.#list = new ListWidget(this);
    this.#list.registerRequiredCSS(styles);
    this.#list.element.classList.add('custom-headers-list');
    const placeholder = document.createElement('div');
    placeholder.className = 'custom-headers-list-list-empty';
    placeholder.textContent = i18nString(UIStrings.noCustomHeaders);
    this.#list.setEmptyPlaceholder(placeholder);
    this.#list.show(this.contentElement);
    this.contentElement.append(
      createTextButton(
        i18nString(UIStrings.addCustomHeader),
        () => this.#list.addNewItem(this.#headers.size, {header: ''}),
        {className: 'add-button', jslogContext: 'network.add-custom-header'},
      ),
    );
  }

  override wasShown(): void {
    // The list is filled when the view is shown, not by the constructor.
    this.#headersUpdated();
  }

  #headersUpdated(): void {
    this.#list.clear();
    for (const {title, editable} of this.#headers.values()) {
      this.#list.appendItem({header: title}, editable);
    }
  }

  renderItem({header}: Header): Element {
    const element = document.createElement('div');
    element.className = 'custom-headers-list-item';
    const name = element.createChild('div', 'custom-header-name');
    name.textContent = header;
    Tooltip.install(name, header);
    return element;
  }

  removeItemRequested({header}: Header): void {
    this.#removeHeaderColumn(header);
    // The key is in lower case, whatever spelling the row shows: x-request-ID removes
    // x-request-id.
    this.#headers.delete(toLowerCaseString(header));
    this.#headersUpdated();
  }

  commitEdit({header}: Header, editor: Editor<Header>, isNew: boolean): void {
    // Trimmed just as in the validator, so the name that was checked is the name that is handed
    // on.
    const name = editor.control('header').value.trim();
    if (isNew ? this.#addHeaderColumn(name) : this.#changeHeaderColumn(header, name)) {
      if (!isNew) {
        // Must come before the new entry is set. If only the case changes, as from X-Request-Id to
        // x-request-ID, both have the same key, and deleting afterwards would remove the new
        // entry.
        this.#headers.delete(toLowerCaseString(header));
      }
      this.#headers.set(toLowerCaseString(name), {title: name, editable: true});
    }
    // Runs after a refusal too, so the rows again show what the map holds.
    this.#headersUpdated();
  }

  beginEdit({header}: Header): Editor<Header> {
    this.#editor ??= this.#createEditor();
    // Without this, the shared editor would still hold the text of the previous edit.
    this.#editor.control('header').value = header;
    return this.#editor;
  }

  #createEditor(): Editor<Header> {
    const editor = new Editor<Header>();
    const content = editor.contentElement();
    const title = i18nString(UIStrings.headerName);
    const titles = content.createChild('div', 'custom-headers-edit-row');
    titles.createChild('div', 'custom-headers-header').textContent = title;
    // Refuses an empty name and one that another row has. While X-Cache is edited, x-cache is
    // accepted as its own name, but the name of a different row is not. For a new item the old
    // name is empty and matches nothing, so each listed name is refused.
    const input = editor.createInput('header', 'text', 'x-custom-header', ({header}, _index, control) => {
      const id = toLowerCaseString(control.value.trim());
      return {valid: Boolean(id) && (id === toLowerCaseString(header) || !this.#headers.has(id))};
    });
    content.createChild('div', 'custom-headers-edit-row').createChild('div', 'custom-headers-header').append(input);
    return editor;
  }
}
