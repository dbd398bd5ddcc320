/*
 * Lets the user add, change and remove addresses, and reports the full list after each such edit.
 * The view keeps its own entries and redraws the list widget from them; the widget calls back into
 * the view to draw a row, edit it or remove it. A list that comes from outside replaces the
 * entries without a report, so storing an edit and getting it back doesn't go round in circles.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {Editor, ListWidget, type ListWidgetDelegate} from '#ui/legacy/lists/ListWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './nodeConnectionsPanel.css?inline';

const UIStrings = {
  addConnection: 'Add connection',
  networkAddressEgLocalhost: 'Network address (e.g. localhost:9229)',
  noConnectionsSpecified: 'No connections specified',
  nodejsDebuggingGuide: 'Node.js debugging guide',
  specifyNetworkEndpointAnd:
    'Specify network endpoint and RorEzuvu will connect to it automatically. Read {PH1} to learn more.',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/node_app/NodeConnectionsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const GUIDE_URL = 'https://nodejs.org/en/learn/getting-started/debugging';

interface Entry {
  address: string;
}

/**
 * Needs a host, a colon and a port of at most 65535: 'localhost:9229' passes, while 'localhost'
 * and 'localhost:65536' fail. Spaces around it are ignored, as commitEdit trims them too.
 */
function isAddress(text: string): boolean {
  const match = /^[a-zA-Z0-9._-]+:(\d+)$/.exec(text.trim());
  return match !== null && Number(match[1]) <= 65535;
}

/** An editable list of addresses, each a host and a port. */
export class NodeConnectionsView extends VBox implements ListWidgetDelegate<Entry> {
  readonly #onEdited: (addresses: string[]) => void;
  readonly #list = new ListWidget<Entry>(this);
  #entries: Entry[] = [];
  /**
   * Created at the first edit and then reused, so beginEdit has to set its text each time.
   */
  #editor: Editor<Entry> | undefined;

  constructor(onEdited: (addresses: string[]) => void) {
    super();
    this.#onEdited = onEdited;
    this.element.classList.add('network-discovery-view', 'node-frontend');

    const guide = i18nString(UIStrings.nodejsDebuggingGuide);
    const link = XLink.create(GUIDE_URL, guide, undefined, undefined, 'node-js-debugging');
    this.element
      .createChild('div', 'network-discovery-footer')
      .append(i18n.getFormatLocalizedString(str_, UIStrings.specifyNetworkEndpointAnd, {PH1: link}));

    this.#list.registerRequiredCSS(styles);
    this.#list.element.classList.add('network-discovery-list');
    const placeholder = document.createElement('div');
    placeholder.className = 'network-discovery-list-empty';
    placeholder.textContent = i18nString(UIStrings.noConnectionsSpecified);
    this.#list.setEmptyPlaceholder(placeholder);
    this.#list.show(this.element);

    // The new entry is offered at the position after the last one. It joins #entries only when
    // commitEdit runs, so a cancelled edit leaves nothing behind there.
    this.element.append(
      createTextButton(
        i18nString(UIStrings.addConnection),
        () => this.#list.addNewItem(this.#entries.length, {address: ''}),
        {className: 'add-network-target-button', variant: 'primary'},
      ),
    );
  }

  /** Replaces the list, which doesn't count as an edit. */
  discoveryConfigChanged(addresses: readonly string[]): void {
    this.#entries = addresses.map(address => ({address}));
    this.#showEntries();
  }

  /**
   * Clears the widget first, because appending to the old rows would show them twice.
   */
  #showEntries(): void {
    this.#list.clear();
    for (const entry of this.#entries) {
      this.#list.appendItem(entry, true);
    }
  }

  #report(): void {
    this.#onEdited(this.#entries.map(({address}) => address));
  }

  renderItem({address}: Entry): Element {
    const row = document.createElement('div');
    row.className = 'network-discovery-list-item';
    row.createChild('div', 'network-discovery-value network-discovery-address').textContent = address;
    return row;
  }

  /**
   * The index has to mean the same row in #entries and in the widget, so both are shortened before
   * the report goes out.
   */
  removeItemRequested(_entry: Entry, index: number): void {
    this.#entries.splice(index, 1);
    this.#list.removeItem(index);
    this.#report();
  }

  beginEdit({address}: Entry): Editor<Entry> {
    this.#editor ??= createEditor();
    this.#editor.control('address').value = address;
    return this.#editor;
  }

  commitEdit(entry: Entry, editor: Editor<Entry>, isNew: boolean): void {
    // Changes the entry in place. An existing one is already in #entries, so only a new one has to
    // be added.
    entry.address = editor.control('address').value.trim();
    if (isNew) {
      this.#entries.push(entry);
    }
    this.#showEntries();
    this.#report();
  }
}

function createEditor(): Editor<Entry> {
  const editor = new Editor<Entry>();
  const title = i18nString(UIStrings.networkAddressEgLocalhost);
  // The rule checks just the text, not whether anything listens at that address.
  const input = editor.createInput('address', 'text', title, (_entry, _index, {value}) => ({valid: isAddress(value)}));
  editor.contentElement().createChild('div', 'network-discovery-edit-row').append(input);
  return editor;
}
