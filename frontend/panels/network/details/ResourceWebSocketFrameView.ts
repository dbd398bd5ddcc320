/*
 * Lists the frames of one WebSocket request in a grid and shows the selected one in a sidebar. The
 * request holds the frames; refresh() rebuilds the rows from its list when the view is shown, the
 * filter changes or the list is cleared, and frameAdded() adds single rows while the view is
 * visible. Both ask frameFilter(), which uses the direction and expression that applyFilter() last
 * set. Selecting a row picks a viewer asynchronously, and #selectedNode tells whether the result
 * is still wanted.
 */
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {escapeForRegExp} from '#core/platform/StringUtilities.ts';
import type {NetworkRequest, WebSocketFrame, WebSocketFrameType} from '#core/sdk/network/NetworkRequest.ts';
import {restorableFilter} from '#models/text_utils/restorableFilter.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import type {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import {JSONView} from '#ui/legacy/components/source_frame/JSONView.ts';
import {ResourceSourceFrame} from '#ui/legacy/components/source_frame/ResourceSourceFrame.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {opCodeDescription, ResourceWebSocketFrameNode} from './ResourceWebSocketFrameNode.ts';
import styles from './webSocketFrameView.css?inline';

const UIStrings = {
  data: 'Data',
  length: 'Length',
  time: 'Time',
  webSocketFrame: 'Web Socket Frame',
  clearAll: 'Clear All',
  filter: 'Filter',
  noMessageSelected: 'No message selected',
  selectMessageToBrowseItsContent: 'Select message to browse its content.',
  copyMessageD: 'Copy message...',
  copyMessage: 'Copy message',
  clearAllL: 'Clear all',
  all: 'All',
  send: 'Send',
  receive: 'Receive',
  filterUsingRegex: 'Filter using regex (example: (web)?socket)',
} as const;
const str_ = i18n.registerUIStrings('panels/network/ResourceWebSocketFrameView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The number of frames that were hidden when a connection's list was cleared. */
const clearedFrames = new WeakMap<NetworkRequest, number>();

/** The messages of a WebSocket, updated live, and the content of the selected one. */
export class ResourceWebSocketFrameView extends VBox {
  static readonly opCodeDescription = opCodeDescription;

  readonly #request: NetworkRequest;
  readonly #splitWidget = new SplitWidget(false, true, 'resource-web-socket-frame-split-view-state');
  readonly #dataGrid: SortableDataGrid<ResourceWebSocketFrameNode>;
  readonly #typeComboBox: ToolbarComboBox;
  readonly #filterInput: ToolbarFilter;
  readonly #filterSetting: Setting<string>;
  readonly #emptyWidget: EmptyWidget;
  /**
   * Null lets frames of any type through, errors included.
   */
  #filterType: WebSocketFrameType | null = null;
  #filterRegex: RegExp | null = null;
  /**
   * Read by refresh() to select the same frame again, and by onFrameSelected() to drop a view that
   * comes too late.
   */
  #selectedNode: ResourceWebSocketFrameNode | null = null;

  constructor(request: NetworkRequest) {
    super();
    this.registerRequiredCSS(styles);
    this.element.classList.add('websocket-frame-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('web-socket-messages').track({resize: true})}`);
    this.#request = request;
    this.#splitWidget.show(this.element);

    const toolbar = new Toolbar();
    const clearButton = new ToolbarButton(i18nString(UIStrings.clearAll), 'clear');
    clearButton.addEventListener('Click', () => this.clearFrames());
    toolbar.appendToolbarItem(clearButton);
    this.#typeComboBox = new ToolbarComboBox(() => this.updateFilterSetting(), i18nString(UIStrings.filter));
    // Each value is both the key of its label in UIStrings and the value of the option;
    // applyFilter() compares it with the types of frames.
    for (const type of ['all', 'send', 'receive'] as const) {
      this.#typeComboBox.createOption(i18nString(UIStrings[type]), type);
    }
    toolbar.appendToolbarItem(this.#typeComboBox);
    this.#filterInput = new ToolbarFilter(i18nString(UIStrings.filterUsingRegex), 0.4);
    this.#filterInput.addEventListener('TextChanged', () => this.updateFilterSetting());
    toolbar.appendToolbarItem(this.#filterInput);

    this.#dataGrid = new SortableDataGrid<ResourceWebSocketFrameNode>({
      displayName: i18nString(UIStrings.webSocketFrame),
      columns: [
        {id: 'data', title: i18nString(UIStrings.data), sortable: false, weight: 88},
        {id: 'length', title: i18nString(UIStrings.length), sortable: false, align: 'right', weight: 5},
        {id: 'time', title: i18nString(UIStrings.time), sortable: true, weight: 7},
      ],
    });
    this.#dataGrid.setRowContextMenuCallback((menu, node) => this.#onRowContextMenu(menu, node));
    this.#dataGrid.setEnableAutoScrollToBottom(true);
    this.#dataGrid.setCellClass('websocket-frame-view-td');
    this.#dataGrid.setName('resource-web-socket-frame-view');
    // Has to precede sortItems(), which reads the direction from the grid.
    this.#dataGrid.markColumnAsSortedBy('time', 'sort-ascending');
    this.sortItems();
    this.#dataGrid.addEventListener('SortingChanged', this.sortItems, this);
    this.#dataGrid.addEventListener('SelectedNode', ({data: node}) => void this.onFrameSelected(node));
    this.#dataGrid.addEventListener('DeselectedNode', this.onFrameDeselected, this);

    const frames = new VBox();
    frames.setMinimumSize(0, 72);
    frames.element.append(toolbar);
    this.#dataGrid.asWidget().show(frames.element);
    this.#splitWidget.setMainWidget(frames);
    this.#emptyWidget = new EmptyWidget(
      i18nString(UIStrings.noMessageSelected),
      i18nString(UIStrings.selectMessageToBrowseItsContent),
    );
    this.#splitWidget.setSidebarWidget(this.#emptyWidget);

    // Comes last because applyFilter() calls refresh(), which needs the combo box and the grid.
    // Just the expression is stored, not the direction. Rows made here are replaced in wasShown().
    this.#filterSetting = Settings.instance().createSetting('network-web-socket-message-filter', '');
    const filter = restorableFilter(this.#filterSetting.get());
    if (filter) {
      this.#filterInput.setValue(filter);
      this.applyFilter(filter);
    }
  }

  override wasShown(): void {
    super.wasShown();
    // Brings in the frames that arrived while the view was hidden and not listening. No event can
    // come between this and the subscription, as both run synchronously.
    this.refresh();
    this.#request.addEventListener('WebsocketFrameAdded', this.frameAdded, this);
  }

  override willHide(): void {
    this.#request.removeEventListener('WebsocketFrameAdded', this.frameAdded, this);
    super.willHide();
  }

  // ---- The list

  frameAdded({data: frame}: {data: WebSocketFrame}): void {
    // A rejected frame gets no row, but can turn up later when refresh() goes through the
    // request's list with another filter.
    if (this.frameFilter(frame)) {
      this.#dataGrid.insertChild(new ResourceWebSocketFrameNode(this.#request.url(), frame));
    }
  }

  frameFilter({type, text}: WebSocketFrame): boolean {
    // The expression is tested on the raw text: Base64 for a binary frame, and for a ping the
    // payload, not the description in the grid. With a direction chosen, error frames are hidden.
    return (!this.#filterType || type === this.#filterType) && (!this.#filterRegex || this.#filterRegex.test(text));
  }

  /** Hides the frames. The request keeps them for exports. */
  clearFrames(): void {
    // Stores a count, not the frames: if 5 were there, refresh() takes slice(5) and starts with
    // the sixth. The map lies outside the view, so another view of the same request starts there
    // too, and its weak keys don't keep the request alive.
    clearedFrames.set(this.#request, this.#request.frames().length);
    this.refresh();
  }

  updateFilterSetting(): void {
    const text = this.#filterInput.value();
    this.#filterSetting.set(text);
    this.applyFilter(text);
  }

  applyFilter(text: string): void {
    const type = this.#typeComboBox.selectedOption()?.value;
    this.#filterType = type === 'send' || type === 'receive' ? type : null;
    this.#filterRegex = text ? toRegex(text) : null;
    this.refresh();
  }

  refresh(): void {
    // Read before the rows go, as onFrameDeselected() would clear the field if the removal
    // deselects the row.
    const selectedFrame = this.#selectedNode?.frame;
    this.#dataGrid.rootNode().removeChildren();
    let selected: ResourceWebSocketFrameNode | undefined;
    for (const frame of this.#request.frames().slice(clearedFrames.get(this.#request) ?? 0)) {
      if (this.frameFilter(frame)) {
        const node = new ResourceWebSocketFrameNode(this.#request.url(), frame);
        this.#dataGrid.insertChild(node);
        // Compared by frame, since each refresh makes new nodes. If the selected frame is now
        // filtered out or cleared, nothing is selected again.
        selected = frame === selectedFrame ? node : selected;
      }
    }
    selected?.select();
  }

  sortItems(): void {
    // compareTimes() puts earlier frames first; the second argument asks for the reverse when the
    // grid isn't ascending.
    this.#dataGrid.sortNodes(compareTimes, !this.#dataGrid.isSortOrderAscending());
  }

  #onRowContextMenu(menu: ContextMenu, node: ResourceWebSocketFrameNode): void {
    const binaryView = node.binaryView();
    if (binaryView) {
      binaryView.addCopyToContextMenu(menu, i18nString(UIStrings.copyMessageD));
    } else {
      // Takes the text of the Data column: the message of a text frame, or the description of,
      // say, an empty ping.
      const copy = () => void InspectorFrontendHostInstance.copyText(String(node.data['data']));
      menu.clipboardSection().appendItem(i18nString(UIStrings.copyMessage), copy, {jslogContext: 'copy'});
    }
    menu
      .footerSection()
      .appendItem(i18nString(UIStrings.clearAllL), () => this.clearFrames(), {jslogContext: 'clear-all'});
  }

  // ---- The selected message

  async onFrameSelected(node: ResourceWebSocketFrameNode): Promise<void> {
    this.#selectedNode = node;
    const content = node.dataText();
    // Tried in this order: bytes, JSON, plain text. With a binary view the await is skipped and
    // the sidebar changes at once.
    const view: Widget = node.binaryView() ?? (await JSONView.createView(content)) ?? this.#createTextView(content);
    // During the await another row may have been selected, or this one deselected. Without the
    // check, a slow first message could replace the second.
    if (this.#selectedNode === node) {
      this.#splitWidget.setSidebarWidget(view);
    }
  }

  #createTextView(content: string): Widget {
    const provider = StaticContentProvider.fromString(this.#request.url(), resourceTypes.WebSocket, content);
    return new ResourceSourceFrame(provider, '');
  }

  onFrameDeselected(): void {
    // Also makes a pending onFrameSelected() fail its check, so that it can't cover the empty
    // state again.
    this.#selectedNode = null;
    this.#splitWidget.setSidebarWidget(this.#emptyWidget);
  }
}

/** An invalid expression is searched for literally. */
function toRegex(text: string): RegExp {
  try {
    // Without the g flag, test() keeps no position between calls, so one expression can serve for
    // many frames.
    return new RegExp(text, 'i');
  } catch {
    // "(web" has an unclosed group and throws above, so it is searched for as these four
    // characters.
    return new RegExp(escapeForRegExp(text), 'i');
  }
}

function compareTimes(a: SortableDataGridNode, b: SortableDataGridNode): number {
  return (a as ResourceWebSocketFrameNode).frame.time - (b as ResourceWebSocketFrameNode).frame.time;
}
