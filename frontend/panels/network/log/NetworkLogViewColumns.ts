/*
 * Builds the request grid and the waterfall beside it, and keeps their columns, scrolling, row
 * heights and order in step. What the user picks in the header menu goes to ColumnChoice, which
 * reports back through the ColumnsOwner methods, and these change the grid. Clicks on the grid's
 * headers, on the waterfall's header and on its sort keys all end in #sort, which reads column and
 * direction back from the grid. While the waterfall is visible, the strip of JoinedScrollers takes
 * over scrolling, and each redraw hands the waterfall the scroll position, the event lines and the
 * log's nodes.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {type ColumnDescriptor, Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {ContextMenu, type ContextSubMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {PopoverHelper, type PopoverRequest} from '#ui/legacy/overlays/PopoverHelper.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {RequestInitiatorView} from '../details/RequestInitiatorView.ts';
import type {
  NetworkTimeCalculator,
  NetworkTransferDurationCalculator,
  NetworkTransferTimeCalculator,
} from '../time/NetworkTimeCalculator.ts';
import {NetworkWaterfallColumn} from '../time/NetworkWaterfallColumn.ts';
import {ColumnChoice, type ColumnsOwner} from './ColumnChoice.ts';
import {EventDividers} from './EventDividers.ts';
import {JoinedScrollers} from './JoinedScrollers.ts';
import {NetworkDataGrid} from './NetworkDataGrid.ts';
import type {NetworkLogView} from './NetworkLogView.ts';
import {NetworkManageCustomHeadersView} from './NetworkManageCustomHeadersView.ts';
import {type ColumnConfig, titleOf} from './requestColumns.ts';
import {RequestPropertyComparator} from './requestComparators.ts';

const UIStrings = {
  /** Names the grid to screen readers. */
  networkLog: 'Network Log',
  waterfall: 'Waterfall',
  responseHeaders: 'Response Headers',
  manageHeaderColumns: 'Manage Header Columns…',
  startTime: 'Start Time',
  responseTime: 'Response Time',
  endTime: 'End Time',
  totalDuration: 'Total Duration',
  latency: 'Latency',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkLogViewColumns', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The properties that the waterfall can be sorted by, in seconds. */
export const WaterfallSortKey = Object.freeze({
  StartTime: 'startTime',
  ResponseTime: 'responseReceivedTime',
  EndTime: 'endTime',
  Duration: 'duration',
  Latency: 'latency',
});
/**
 * A union of the values above, so plain strings such as 'startTime' are checked against it without
 * going through the object.
 */
export type WaterfallSortKey = (typeof WaterfallSortKey)[keyof typeof WaterfallSortKey];

const INITIATOR_POPOVER_DELAY = 300;
/**
 * The waterfall is given these numbers, while the grid only gets or loses the class `small` in
 * #updateRowsSize. The styles behind that class have to yield the same heights, or the bars drift
 * away from their rows.
 */
export const LARGE_ROW_HEIGHT = 41;
export const SMALL_ROW_HEIGHT = 21;

/**
 * The columns of the request log. The grid and the waterfall beside it scroll and sort together. At first only one
 * column is shown.
 */
export class NetworkLogViewColumns implements ColumnsOwner {
  readonly #logView: NetworkLogView;
  readonly #largeRowsSetting: Setting<boolean>;
  /**
   * Two axes for the waterfall: one for points in time and one for lengths. #sortWaterfallBy picks
   * between them.
   */
  readonly #calculators: {time: NetworkTimeCalculator; duration: NetworkTimeCalculator};
  /**
   * Starts as true although the constructor switches to false. Because of the difference, that
   * first call of switchViewMode is not skipped and sets up the columns.
   */
  #gridMode = true;

  readonly #choice: ColumnChoice;
  readonly #dataGrid: NetworkDataGrid;
  readonly #splitWidget = new SplitWidget(true, true, 'network-panel-split-view-waterfall', 200);

  readonly #waterfallColumn: NetworkWaterfallColumn;
  readonly #waterfallHeader: HTMLElement;
  /**
   * Created apart from the header, because sortByCurrentColumn changes its name and visibility
   * with each new order.
   */
  readonly #waterfallSortIcon = Icon.create('', 'sort-order-icon');
  /**
   * The grid knows only that it is sorted by the column `waterfall`; which property that means is
   * kept here. It outlasts sorting by other columns, so a click on the waterfall's header returns
   * to the last key.
   */
  #activeWaterfallSortId: WaterfallSortKey = 'startTime';
  readonly #eventDividers = new EventDividers();
  readonly #scrollers: JoinedScrollers;

  /**
   * Shared by the popovers. Its links are dropped when a popover hides.
   */
  readonly #popupLinkifier = new Linkifier();
  readonly #popoverHelper: PopoverHelper;

  constructor(
    logView: NetworkLogView,
    timeCalculator: NetworkTransferTimeCalculator,
    durationCalculator: NetworkTransferDurationCalculator,
    largeRowsSetting: Setting<boolean>,
  ) {
    this.#logView = logView;
    this.#largeRowsSetting = largeRowsSetting;
    // Must exist before the grid, which takes its columns from it. It may already call columnAdded
    // while it is being built, when #dataGrid is still undefined.
    this.#choice = new ColumnChoice(this);
    this.#calculators = {time: timeCalculator, duration: durationCalculator};

    this.#popoverHelper = new PopoverHelper(
      logView.element,
      event => this.#getPopoverRequest(event),
      'network.initiator-stacktrace',
    );
    this.#popoverHelper.setTimeout(INITIATOR_POPOVER_DELAY, INITIATOR_POPOVER_DELAY);

    this.#dataGrid = this.#createDataGrid();
    this.#waterfallColumn = new NetworkWaterfallColumn(timeCalculator);
    this.#waterfallColumn.contentElement.classList.add('network-waterfall-view');
    // Needs both the grid and the waterfall, and has to be there before switchViewMode(false)
    // below, which reaches the scrollers through #updateColumns and #updateRowsSize.
    this.#scrollers = new JoinedScrollers(this.#dataGrid, this.#waterfallColumn);
    this.#waterfallHeader = this.#createWaterfallHeader();
    this.#setupWaterfall();

    const gridWidget = this.#dataGrid.asWidget();
    gridWidget.setMinimumSize(150, 0);
    this.#splitWidget.setMainWidget(gridWidget);
    this.#waterfallColumn.setMinimumSize(100, 0);
    this.#splitWidget.setSidebarWidget(this.#waterfallColumn);
    // Comes after the widgets are in place, since it hides the sidebar and sets the row heights.
    // The log thus starts with one column until someone switches to the grid.
    this.switchViewMode(false);

    largeRowsSetting.addChangeListener(() => this.#updateRowsSize());
    ThemeSupport.instance().addEventListener('themechange', () => this.scheduleRefresh());
  }

  /**
   * Uses no `this`, so it can be handed to map() as it is. Visibility is left out on purpose of
   * the descriptor: #updateColumns sets it for all columns at once.
   */
  static convertToDataGridDescriptor(column: ColumnConfig): ColumnDescriptor {
    const {id, titleDOMFragment, sortable, align, nonSelectable, weight, allowInSortByEvenWhenHidden} = column;
    const title = titleOf(column);
    return {id, title, titleDOMFragment, sortable, align, nonSelectable, weight, allowInSortByEvenWhenHidden};
  }

  // ---- For the log view

  show(element: Element): void {
    this.#splitWidget.show(element);
  }

  setHidden(hidden: boolean): void {
    // An inert element takes neither focus nor clicks but keeps its place in the layout, so sizes
    // and scroll positions are not lost.
    this.#splitWidget.element.inert = hidden;
  }

  dataGrid(): NetworkDataGrid {
    return this.#dataGrid;
  }

  wasShown(): void {
    // Offsets read as 0 while an element is not rendered, so the header's height has to be
    // measured again once the log is visible.
    this.#updateRowsSize();
  }

  willHide(): void {
    this.#popoverHelper.hidePopover();
  }

  reset(): void {
    // The popover belongs to a row that is about to go. Columns and order are left alone, as they
    // belong to the user and not to the recorded requests.
    this.#popoverHelper.hidePopover();
    this.#eventDividers.clear();
  }

  /** Shows either the full grid with the waterfall, or one column beside the details. */
  switchViewMode(gridMode: boolean): void {
    // A call with the current mode does nothing, so callers need not check first.
    if (this.#gridMode !== gridMode) {
      this.#gridMode = gridMode;
      this.#updateColumns();
      this.#updateRowsSize();
    }
  }

  setCalculator(calculator: NetworkTimeCalculator): void {
    this.#waterfallColumn.setCalculator(calculator);
  }

  /** Draws the waterfall with the next frame. */
  scheduleRefresh(): void {
    this.#waterfallColumn.scheduleDraw();
  }

  #createDataGrid(): NetworkDataGrid {
    // Has to run before the columns are converted below, because the descriptor copies
    // titleDOMFragment as it is at that moment.
    for (const column of this.#choice.columns) {
      if (column.subtitle) {
        column.titleDOMFragment = makeHeaderFragment(titleOf(column), column.subtitle());
      }
    }
    const dataGrid = new NetworkDataGrid({
      displayName: i18nString(UIStrings.networkLog),
      columns: this.#choice.columns.map(NetworkLogViewColumns.convertToDataGridDescriptor),
    });
    dataGrid.element.addEventListener(
      'mousedown',
      event => {
        // Any button but the main one has a number above 0. The listener runs in the capture
        // phase, before listeners further down in the grid can react to the press.
        if (!dataGrid.selectedNode && event.button) {
          // Opening a menu must not select anything.
          event.consume();
        }
      },
      true,
    );
    dataGrid.addEventListener('SortingChanged', () => this.#sort());
    dataGrid.setHeaderContextMenuCallback(menu => this.#appendHeaderItems(menu));
    // With the first sort key, startTime, this lists requests in the order in which they started,
    // whether or not the waterfall is visible.
    dataGrid.markColumnAsSortedBy('waterfall', Order.Ascending);
    return dataGrid;
  }

  // ---- Which columns are shown

  #updateColumns(): void {
    // Applies the user's choice to the current mode. The set given to the grid is complete: it
    // names each column to show, and the others are hidden.
    const visibleColumns = this.#choice.visible();
    if (this.#gridMode) {
      // The waterfall has an entry among the columns, for its menu item and for sorting, but it is
      // shown as the sidebar of the split widget and must not take up space in the grid.
      this.#dataGrid.setColumnsVisibility(new Set(visibleColumns.map(({id}) => id).filter(id => id !== 'waterfall')));
      this.#setWaterfallVisibility(visibleColumns.some(({id}) => id === 'waterfall'));
    } else {
      // Takes the first visible column of the group that names the request. With Name hidden and
      // Url visible, that is Url; if none is found, `name` is shown.
      const column = visibleColumns.find(({hideableGroup}) => hideableGroup === 'path');
      this.#setWaterfallVisibility(false);
      this.#dataGrid.setColumnsVisibility(new Set([column?.id ?? 'name']));
    }
  }

  #setWaterfallVisibility(visible: boolean): void {
    this.#logView.element.classList.toggle('has-waterfall', visible);
    if (visible) {
      // Read before the split widget changes the layout, so that the strip starts where the grid
      // stood and the rows do not jump.
      const {scrollTop} = this.#scrollers;
      this.#splitWidget.showBoth();
      this.#scrollers.useStrip(scrollTop);
    } else {
      this.#logView.removeAllNodeHighlights();
      this.#splitWidget.hideSidebar();
      this.#scrollers.useGrid();
    }
  }

  columnAdded(column: ColumnConfig, index: number): void {
    // The first columns are read before the grid exists.
    this.#dataGrid?.addColumn(NetworkLogViewColumns.convertToDataGridDescriptor(column), index);
  }

  columnRemoved(id: string): void {
    this.#dataGrid.removeColumn(id);
  }

  columnsChanged(): void {
    this.#updateColumns();
    // The waterfall may have just appeared, and its header can only be measured once it is laid
    // out.
    this.#updateRowsSize();
  }

  /**
   * The view gets functions in place of the choice itself. Each edit is carried out at once, so
   * closing the dialog neither confirms nor undoes anything.
   */
  #manageCustomHeaders(): void {
    const view = new NetworkManageCustomHeadersView(
      this.#choice.headers(),
      title => this.#choice.addHeader(title),
      (oldName, newName) => this.#choice.changeHeader(oldName, newName),
      name => this.#choice.removeHeader(name),
    );
    const dialog = new Dialog(NetworkManageCustomHeadersView.title(), 'manage-custom-headers');
    view.show(dialog.contentElement);
    dialog.setSizeBehavior('MeasureContent');
    dialog.show(this.#logView.element);
  }

  // ---- The menu of the header

  #appendHeaderItems(menu: ContextSubMenu): void {
    const appendColumn = (section: ReturnType<ContextSubMenu['section']>, column: ColumnConfig, disabled = false) => {
      section.appendCheckboxItem(titleOf(column), () => this.#choice.toggle(column), {
        checked: column.visible,
        disabled,
        jslogContext: column.id,
      });
    };
    const hideable = this.#choice.columns.filter(({hideable}) => hideable);
    // A map keeps the order of insertion, so the groups appear in the menu in the order of their
    // first columns.
    const groups = new Map<string, ColumnConfig[]>();
    const ungrouped: ColumnConfig[] = [];
    for (const column of hideable) {
      if (!column.isResponseHeader) {
        (column.hideableGroup ? getWithDefault(groups, column.hideableGroup, () => []) : ungrouped).push(column);
      }
    }
    const header = menu.headerSection();
    for (const group of groups.values()) {
      // The last visible column of a group cannot be switched off. With Name visible and Url
      // hidden, Name's item is disabled; once Url is shown too, two are visible and both items are
      // enabled.
      const visible = group.filter(column => column.visible);
      for (const column of group) {
        appendColumn(header, column, visible.length === 1 && visible[0] === column);
      }
      header.appendSeparator();
    }
    for (const column of ungrouped) {
      appendColumn(header, column);
    }

    const footer = menu.footerSection();
    const headersMenu = footer.appendSubMenuItem(i18nString(UIStrings.responseHeaders), false, 'response-headers');
    for (const column of hideable) {
      if (column.isResponseHeader) {
        appendColumn(headersMenu.defaultSection(), column);
      }
    }
    headersMenu
      .footerSection()
      .appendItem(i18nString(UIStrings.manageHeaderColumns), () => this.#manageCustomHeaders(), {
        jslogContext: 'manage-header-columns',
      });

    const waterfallMenu = footer.appendSubMenuItem(i18nString(UIStrings.waterfall), false, 'waterfall');
    const sortKeys: Array<[WaterfallSortKey, title: string, jslogContext: string]> = [
      ['startTime', i18nString(UIStrings.startTime), 'start-time'],
      ['responseReceivedTime', i18nString(UIStrings.responseTime), 'response-time'],
      ['endTime', i18nString(UIStrings.endTime), 'end-time'],
      ['duration', i18nString(UIStrings.totalDuration), 'total-duration'],
      ['latency', i18nString(UIStrings.latency), 'latency'],
    ];
    for (const [key, title, jslogContext] of sortKeys) {
      // The mark stays on the last key used, even while the grid is sorted by another column.
      waterfallMenu.defaultSection().appendCheckboxItem(title, () => this.#sortWaterfallBy(key), {
        checked: this.#activeWaterfallSortId === key,
        jslogContext,
      });
    }
  }

  // ---- Order of the rows

  /** Call this when rows were added. */
  sortByCurrentColumn(): void {
    // Column and direction are read from the grid, which is the one place that holds them; only
    // the waterfall's sort key comes from this class.
    const columnId = this.#dataGrid.sortColumnId();
    const isAscending = this.#dataGrid.isSortOrderAscending();
    const isByWaterfall = columnId === 'waterfall';
    // The waterfall's header is not part of the grid, so its arrow has to be set here. It
    // disappears when another column takes over.
    this.#waterfallSortIcon.name = isByWaterfall ? `triangle-${isAscending ? 'up' : 'down'}` : '';
    this.#waterfallSortIcon.hidden = !isByWaterfall;
    const comparator = isByWaterfall
      ? RequestPropertyComparator(this.#activeWaterfallSortId)
      : this.#choice.columns.find(({id}) => id === columnId)?.sortingFunction;
    // A column without a sorting function leaves the rows in their present order.
    if (comparator) {
      this.#dataGrid.sortRequests(comparator, !isAscending);
    }
  }

  #sortWaterfallBy(key: WaterfallSortKey): void {
    // These two are lengths, which compare best when all bars begin at zero. The other keys are
    // points in time and need the common axis.
    const isDuration = key === 'duration' || key === 'latency';
    // Goes through the log view and not straight to the waterfall, so that the log view's own
    // calculator() changes as well.
    this.#logView.setCalculator(isDuration ? this.#calculators.duration : this.#calculators.time);
    // Key and mark must both be set before #sort, which picks the comparator from them. Choosing a
    // key begins in ascending order, whatever the direction was before.
    this.#activeWaterfallSortId = key;
    this.#dataGrid.markColumnAsSortedBy('waterfall', Order.Ascending);
    this.#sort();
  }

  /** Called when the user has chosen another order. */
  #sort(): void {
    this.#logView.removeAllNodeHighlights();
    this.sortByCurrentColumn();
    const grid = this.#dataGrid;
    // By ascending start time the latest requests stand at the end of the log. For any other key,
    // column or direction, the grid is given false.
    const isByTime = grid.sortColumnId() === 'waterfall' && this.#activeWaterfallSortId === 'startTime';
    grid.showSorted(isByTime && grid.isSortOrderAscending());
  }

  // ---- The waterfall

  #createWaterfallHeader(): HTMLElement {
    const header = document.createElement('div');
    header.className = 'network-waterfall-header';
    header.setAttribute('jslog', `${VisualLogging.tableHeader('waterfall').track({click: true})}`);
    header.createChild('div', 'hover-layer');
    header.createChild('div').textContent = i18nString(UIStrings.waterfall);
    header.createChild('div', 'sort-order-icon-container').append(this.#waterfallSortIcon);
    header.addEventListener('click', () => {
      // Only a waterfall that is already in ascending order is turned round. Coming from another
      // column or from descending order, a click gives ascending.
      const isReversed = this.#dataGrid.sortColumnId() === 'waterfall' && this.#dataGrid.isSortOrderAscending();
      this.#dataGrid.markColumnAsSortedBy('waterfall', isReversed ? Order.Descending : Order.Ascending);
      this.#sort();
    });
    header.addEventListener('contextmenu', event => {
      // The header lies inside the waterfall's element, which has its own contextmenu listener.
      // Consuming the event leaves this menu as the only one.
      event.consume(true);
      const menu = new ContextMenu(event);
      this.#appendHeaderItems(menu);
      void menu.show();
    });
    this.#waterfallColumn.contentElement.prepend(header);
    return header;
  }

  #setupWaterfall(): void {
    const {element} = this.#waterfallColumn;
    element.addEventListener('contextmenu', event => {
      // Where no request lies under the pointer, the event is left alone and can go on to other
      // listeners.
      const request = this.#waterfallColumn.getNodeFromPoint(event.offsetX, event.offsetY)?.request();
      if (request) {
        event.consume(true);
        const menu = new ContextMenu(event);
        this.#logView.handleContextMenuForRequest(menu, request);
        void menu.show();
      }
    });
    // The grid decides which rows are in view, and the waterfall follows it whenever that has been
    // worked out anew.
    this.#dataGrid.addEventListener('ViewportCalculated', () => this.redrawWaterfallColumn());
  }

  redrawWaterfallColumn(): void {
    if (!this.#waterfallColumn.isShowing()) {
      return;
    }
    // The scrollers have to agree before the position is read, or the bars would be drawn for an
    // older position than the rows.
    this.#scrollers.sync();
    const {scrollTop} = this.#scrollers;
    this.#waterfallColumn.update(scrollTop, this.#eventDividers.shown(), this.#logView.flatNodesList());
  }

  #updateRowsSize(): void {
    const isLarge = this.#largeRowsSetting.get();
    // The strip and the waterfall's header carry the same class as the grid, so that styles can
    // size all three alike.
    for (const element of [this.#dataGrid.element, this.#scrollers.strip, this.#waterfallHeader]) {
      element.classList.toggle('small', !isLarge);
    }
    this.#dataGrid.scheduleUpdate();
    this.#scrollers.stripChanged();
    this.#waterfallColumn.setRowHeight(isLarge ? LARGE_ROW_HEIGHT : SMALL_ROW_HEIGHT);
    // Measured in the next frame, when the changes made in this turn, such as a waterfall just
    // shown, are in place.
    requestAnimationFrame(() => {
      // The strip begins below the header, so its offset serves as the header's height.
      this.#waterfallColumn.setHeaderHeight(this.#scrollers.strip.offsetTop);
      this.#waterfallColumn.scheduleDraw();
    });
  }

  // ---- Lines for events

  /** Times in seconds. */
  addEventDividers(times: readonly number[], type: string): void {
    if (this.#eventDividers.add(times, type)) {
      this.#logView.scheduleRefresh();
    }
  }

  /** Hides the page's events on an axis where all requests start at zero. */
  hideEventDividers(): void {
    // The lines are kept and only left out of the drawing, so showEventDividers can bring them
    // back without adding them again.
    this.#eventDividers.isHidden = true;
    this.redrawWaterfallColumn();
  }

  showEventDividers(): void {
    this.#eventDividers.isHidden = false;
    this.redrawWaterfallColumn();
  }

  selectFilmStripFrame(timeInSeconds: number): void {
    this.#eventDividers.markFrame(timeInSeconds);
    this.redrawWaterfallColumn();
  }

  clearFilmStripFrame(): void {
    this.#eventDividers.markFrame(null);
    this.redrawWaterfallColumn();
  }

  // ---- The calls that led to a request

  #getPopoverRequest(event: MouseEvent | KeyboardEvent): PopoverRequest | null {
    // In the narrow mode there is no request here, and so no popover.
    const request = this.#gridMode ? this.#logView.hoveredNode()?.request() : null;
    // The pointer has to be on the marked part of the cell, not just somewhere in the row. The
    // popover is placed beside that element.
    const anchor = (event.target as Node | null)?.enclosingNodeOrSelfWithClass('network-script-initiated');
    if (!request || !anchor) {
      return null;
    }
    return {
      box: anchor.boxInWindow(),
      show: async popover => {
        // Links in the stack trace can change their text after the popover has opened, and it has
        // to be measured again to fit them.
        this.#popupLinkifier.addEventListener('liveLocationUpdated', () => popover.setSizeBehavior('MeasureContent'));
        const preview = RequestInitiatorView.createStackTracePreview(request, this.#popupLinkifier, false);
        if (preview) {
          popover.contentElement.append(preview.element);
        }
        // Without a stack trace there is no preview, and the result false says that there is
        // nothing to show.
        return Boolean(preview);
      },
      hide: () => this.#popupLinkifier.reset(),
    };
  }
}

/**
 * Puts a second line under a column's title. Both strings go in as text, so characters such as <
 * are shown and not parsed.
 */
function makeHeaderFragment(title: string, subtitle: string): DocumentFragment {
  const fragment = document.createDocumentFragment();
  fragment.append(title);
  fragment.createChild('div', 'network-header-subtitle').textContent = subtitle;
  return fragment;
}
