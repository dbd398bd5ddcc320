/*
 * Holds the rows that the grid of the request log shows: a base with neutral answers, a row for
 * one request, and a row for a group, whose state derives from the rows below it. A row can lose
 * its cells and have them built again, while the object keeps its selection, marks and cached
 * values. The caches for sorting must be dropped when the content changes, and a child passes this
 * on to the groups above it. Changes of colour are reported to the view, since the waterfall uses
 * the same ones.
 */
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {PageLoad} from '#models/logs/PageLoad.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import type {NetworkLogView} from './NetworkLogView.ts';
import type {Counted} from './RequestTotals.ts';
import {renderRequestCell} from './requestColumns.ts';
import type {SortEntry} from './requestComparators.ts';

const UIStrings = {
  earlyHints: 'early-hints',
  /** Added to the type of a redirected request. */
  redirect: 'Redirect',
  /** Read before the first cell of a group row. */
  level: 'level 1',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkDataGridNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Apps can set a request's displayed name with this header. */
const FRIENDLY_NAME_HEADER = 'x-qz-friendly-name';

/** The style variable of each state of a row. */
const _backgroundColors = Object.freeze({
  Default: '--color-grid-default',
  Stripe: '--color-grid-stripe',
  Hovered: '--color-grid-hovered',
  InitiatorPath: '--network-grid-initiator-path-color',
  InitiatedPath: '--network-grid-initiated-path-color',
  Selected: '--color-grid-selected',
  FocusSelected: '--color-grid-focus-selected',
  FocusSelectedHasError: '--network-grid-focus-selected-color-has-error',
  FocusSelectedHasWarning: '--network-grid-focus-selected-color-has-warning',
});

/** A row of the request log: a request or a group of requests. */
export class NetworkNode extends SortableDataGridNode {
  /**
   * These lines only narrow the types. Without `declare` they would be fields of this class and
   * overwrite with undefined whatever the base constructor has stored in them.
   */
  declare parent: NetworkNode | null;
  declare children: NetworkNode[];
  declare previousSibling: NetworkNode | null;
  declare nextSibling: NetworkNode | null;
  /** For the order named by `sortedBy`. */
  sortEntry: SortEntry | null = null;
  /**
   * Null marks `sortEntry` as outdated; the entry itself is left in place.
   */
  sortedBy: unknown = null;

  readonly #parentView: NetworkLogView;
  #isHovered = false;
  #showingInitiatorChain = false;
  /**
   * Null means that nothing was searched or nothing was found. Either way the next call searches
   * again.
   */
  #requestOrFirstKnownChildRequest: NetworkRequest | null = null;

  constructor(parentView: NetworkLogView) {
    super({});
    this.#parentView = parentView;
  }

  parentView(): NetworkLogView {
    return this.#parentView;
  }

  displayName(): string {
    return '';
  }

  displayType(): string {
    return '';
  }

  request(): NetworkRequest | null {
    return null;
  }

  isError(): boolean {
    return false;
  }

  isWarning(): boolean {
    return false;
  }

  /** Whether the filters hide the row. */
  get isFilteredOut(): boolean {
    return false;
  }

  /** Whether the request is the main one of a page load. */
  isNavigationRequest(): boolean {
    return false;
  }

  // Cells

  override createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    this.renderCell(cell, columnId);
    return cell;
  }

  renderCell(_cell: HTMLElement, _columnId: string): void {}

  /**
   * The grid gets positions by multiplying the first row's height by a number of rows, so a row
   * with a different height would displace those below it.
   */
  override nodeSelfHeight(): number {
    return this.#parentView.rowHeight();
  }

  // Background

  /** The style variable of the background, also used for the waterfall. */
  backgroundColor(): string {
    // The first state that applies wins: selection, hover, what led to the hovered request, what
    // it led to, stripes. The colours for errors and warnings need the focus as well, so a
    // selected failed request has the plain selected colour while the focus is elsewhere.
    if (this.selected) {
      if (!this.#hasGridFocus()) {
        return _backgroundColors.Selected;
      }
      if (this.isError()) {
        return _backgroundColors.FocusSelectedHasError;
      }
      return this.isWarning() ? _backgroundColors.FocusSelectedHasWarning : _backgroundColors.FocusSelected;
    }
    if (this.#isHovered) {
      return _backgroundColors.Hovered;
    }
    if (this.isOnInitiatorPath()) {
      return _backgroundColors.InitiatorPath;
    }
    if (this.isOnInitiatedPath()) {
      return _backgroundColors.InitiatedPath;
    }
    return this.isStriped() ? _backgroundColors.Stripe : _backgroundColors.Default;
  }

  #hasGridFocus(): boolean {
    const grid = this.dataGrid?.element;
    // The focus is looked up in the root that contains the grid, as `document.activeElement` would
    // only name the host of a shadow tree.
    const root = grid?.getComponentRoot() as Partial<DocumentOrShadowRoot> | null | undefined;
    // Without a grid both sides of the comparison are undefined and thus equal, hence the separate
    // test. An element also stays active when its window loses the focus, so the document is asked
    // too.
    return Boolean(grid) && root?.activeElement === grid && document.hasFocus();
  }

  updateBackgroundColor(): void {
    // A row that isn't built has no element to colour. It gets its colour when its cells are
    // created.
    const element = this.existingElement();
    if (element) {
      element.style.backgroundColor = `var(${this.backgroundColor()})`;
      this.#parentView.stylesChanged();
    }
  }

  override setStriped(isStriped: boolean): void {
    const wasStriped = this.isStriped();
    super.setStriped(isStriped);
    if (wasStriped !== isStriped) {
      this.updateBackgroundColor();
    }
  }

  override select(suppressSelectedEvent?: boolean): void {
    super.select(suppressSelectedEvent);
    // The colour depends on the selection, which the base class has to change first.
    this.updateBackgroundColor();
    this.#parentView.updateNodeSelectedClass(true);
  }

  override deselect(suppressDeselectedEvent?: boolean): void {
    super.deselect(suppressDeselectedEvent);
    this.updateBackgroundColor();
    this.#parentView.updateNodeSelectedClass(false);
  }

  // Hover

  hovered(): boolean {
    return this.#isHovered;
  }

  showingInitiatorChain(): boolean {
    return this.#showingInitiatorChain;
  }

  /**
   * Marks the row under the pointer. With `showInitiatorChain` it also marks the rows of requests that led to it or
   * that it led to.
   */
  setHovered(hovered: boolean, showInitiatorChain: boolean): void {
    // Without a change there is no need to walk through the initiator graph or to report new
    // styles.
    if (this.#isHovered === hovered && this.#showingInitiatorChain === showInitiatorChain) {
      return;
    }
    if (this.#isHovered !== hovered) {
      this.#isHovered = hovered;
      if (this.attached()) {
        this.element().classList.toggle('hover', hovered);
      }
    }
    if (this.#showingInitiatorChain !== showInitiatorChain) {
      // This is set before the hook is called, because the override reads the new value to decide
      // between adding and removing marks.
      this.#showingInitiatorChain = showInitiatorChain;
      this.showingInitiatorChainChanged();
    }
    // updateBackgroundColor() reports to the view only if the row has an element. This call
    // reports the change for a row without one, too.
    this.#parentView.stylesChanged();
    this.updateBackgroundColor();
  }

  protected showingInitiatorChainChanged(): void {}

  isOnInitiatorPath(): boolean {
    return false;
  }

  isOnInitiatedPath(): boolean {
    return false;
  }

  // Order

  /** The row or its content has changed. */
  forgetSortKey(): void {
    this.sortedBy = null;
    // A group takes its position from its requests, so its key is outdated as well. The climb
    // stops below the root.
    if (this.parent && !this.parent.isRoot) {
      this.parent.forgetSortKey();
    }
  }

  override clearFlatNodes(): void {
    super.clearFlatNodes();
    // For a group this was found among the flat children, so it goes together with them.
    this.#requestOrFirstKnownChildRequest = null;
    this.sortedBy = null;
  }

  /** The request that determines the row's position: its own or the earliest one below it. */
  requestOrFirstKnownChildRequest(): NetworkRequest | null {
    if (this.#requestOrFirstKnownChildRequest) {
      return this.#requestOrFirstKnownChildRequest;
    }
    let first = this.request();
    if (!first) {
      for (const node of this.flatChildren() as NetworkNode[]) {
        const request = node.request();
        // Rows without a request of their own are skipped. Among equal times the earlier row wins:
        // for requests issued at 3, 1 and 1 the result is the second one.
        if (request && (!first || request.issueTime() < first.issueTime())) {
          first = request;
        }
      }
    }
    this.#requestOrFirstKnownChildRequest = first;
    return first;
  }
}

/**
 * A row for one request. What has to survive its cells, such as the text of the initiator, is
 * copied to a field before they are released.
 */
export class NetworkRequestNode extends NetworkNode {
  /**
   * This cell and its link are only set while the row has cells; #releaseCells() clears both.
   */
  initiatorCell: HTMLElement | null = null;
  linkifiedInitiatorAnchor: HTMLElement | null = null;
  #initiatorText: string | undefined;
  /** For the links of the row's present cells. */
  #linkifier: Linkifier | null = null;
  /** Its contribution to the log's totals. */
  counted: Counted | null = null;
  #isFilteredOut = false;
  /** Empty if no header names the request, null until they are searched. */
  #friendlyName: string | null = null;

  readonly #request: NetworkRequest;
  #isOnInitiatorPath = false;
  #isOnInitiatedPath = false;

  constructor(parentView: NetworkLogView, request: NetworkRequest) {
    super(parentView);
    this.#request = request;
  }

  override request(): NetworkRequest {
    return this.#request;
  }

  override requestOrFirstKnownChildRequest(): NetworkRequest {
    return this.#request;
  }

  override get isFilteredOut(): boolean {
    return this.#isFilteredOut;
  }

  /**
   * This only stores the result. The grid keeps its collected list of visible rows until
   * listingChanged() is called.
   */
  override set isFilteredOut(isFilteredOut: boolean) {
    this.#isFilteredOut = isFilteredOut;
  }

  override isNavigationRequest(): boolean {
    // For a request without a page load the left side is undefined, so the answer is false.
    return PageLoad.forRequest(this.#request)?.mainRequest === this.#request;
  }

  override displayName(): string {
    // The header of the response goes before that of the request, and an empty value counts as
    // none. If both are missing, the stored empty string keeps `??=` from searching again at each
    // call.
    this.#friendlyName ??=
      this.#request.responseHeaderValue(FRIENDLY_NAME_HEADER) ||
      this.#request.requestHeaderValue(FRIENDLY_NAME_HEADER) ||
      '';
    return this.#friendlyName || this.#request.name();
  }

  override forgetSortKey(): void {
    super.forgetSortKey();
    // Headers may have arrived since the name was read, so the next call searches them again.
    this.#friendlyName = null;
  }

  override displayType(): string {
    const request = this.#request;
    if (request.fromEarlyHints()) {
      return i18nString(UIStrings.earlyHints);
    }
    const resourceType = request.resourceType();
    let type = resourceType.name();
    // For these two the MIME type says more than the name of the resource type: image/png becomes
    // "png" and application/json becomes "json", while text/plain stays whole. If no MIME type is
    // known, the text is empty. A redirected image/png gives "png / Redirect".
    if (resourceType === resourceTypes.Other || resourceType === resourceTypes.Image) {
      const mimeType = request.mimeType || request.requestContentType() || '';
      type = mimeType.replace(/^(?:application|image)\//, '');
    }
    return request.isRedirect() ? `${type} / ${i18nString(UIStrings.redirect)}` : type;
  }

  isFailed(): boolean {
    return PanelUtils.isFailedNetworkRequest(this.#request);
  }

  isPrefetch(): boolean {
    return this.#request.resourceType() === resourceTypes.Prefetch;
  }

  /**
   * A failed prefetch counts as a warning instead, so a row is never both.
   */
  override isError(): boolean {
    return this.isFailed() && !this.isPrefetch();
  }

  override isWarning(): boolean {
    return this.isFailed() && this.isPrefetch();
  }

  get linkifier(): Linkifier {
    // Made at first use, and anew after #releaseCells() has disposed of the previous one.
    this.#linkifier ??= new Linkifier();
    return this.#linkifier;
  }

  /** What the initiator cell says, or said when it was last in view. Undefined if it never was. */
  get initiatorText(): string | undefined {
    const {initiatorCell} = this;
    return initiatorCell ? (this.linkifiedInitiatorAnchor?.textContent ?? initiatorCell.title) : this.#initiatorText;
  }

  #releaseCells(): void {
    // The getter reads the cell, so it must run before the cell is forgotten. If there are no
    // cells, it returns the stored text, and a repeated release loses nothing.
    this.#initiatorText = this.initiatorText;
    this.initiatorCell = null;
    this.linkifiedInitiatorAnchor = null;
    this.#linkifier?.dispose();
    this.#linkifier = null;
  }

  override resetElement(): void {
    super.resetElement();
    this.#releaseCells();
  }

  override createCells(element: Element): void {
    // The old cells are released before new ones are built, or the release would clear the
    // references to the new cells.
    this.#releaseCells();
    // This also drops the name that was read from the headers, so the new cells show the current
    // one.
    this.forgetSortKey();
    element.classList.toggle('network-warning-row', this.isWarning());
    element.classList.toggle('network-error-row', this.isError());
    super.createCells(element);
    this.updateBackgroundColor();
  }

  override renderCell(cell: HTMLElement, columnId: string): void {
    renderRequestCell(this, cell, columnId);
    // Separates the two lines with a blank.
    this.cellAccessibleTextMap.set(
      columnId,
      Array.from(cell.childNodes, node => node.textContent)
        .join(' ')
        .trim(),
    );
  }

  override select(suppressSelectedEvent?: boolean): void {
    super.select(suppressSelectedEvent);
    this.parentView().dispatchEventToListeners('RequestSelected', this.#request);
  }

  protected override showingInitiatorChainChanged(): void {
    const isShown = this.showingInitiatorChain();
    // The graph is asked again when the marks are removed. A row that has no mark ignores the
    // removal.
    const {initiators, initiated} = NetworkLog.instance().initiatorGraphForRequest(this.#request);
    for (const request of initiators) {
      // The graph can contain the request itself, whose row has the hover colour instead.
      if (request !== this.#request) {
        this.parentView().nodeForRequest(request)?.setIsOnInitiatorPath(isShown);
      }
    }
    for (const request of initiated.keys()) {
      if (request !== this.#request) {
        this.parentView().nodeForRequest(request)?.setIsOnInitiatedPath(isShown);
      }
    }
  }

  /** Only visible rows are marked, but marks are removed everywhere. */
  setIsOnInitiatorPath(isOnInitiatorPath: boolean): void {
    // A row out of view ignores a new mark. A marked row that has since scrolled away must still
    // accept the removal, or it would come back in the wrong colour.
    if (this.#isOnInitiatorPath !== isOnInitiatorPath && (this.attached() || !isOnInitiatorPath)) {
      this.#isOnInitiatorPath = isOnInitiatorPath;
      this.updateBackgroundColor();
    }
  }

  override isOnInitiatorPath(): boolean {
    return this.#isOnInitiatorPath;
  }

  setIsOnInitiatedPath(isOnInitiatedPath: boolean): void {
    // This mark is independent of the other one. If a row has both, backgroundColor() shows the
    // initiator's colour.
    if (this.#isOnInitiatedPath !== isOnInitiatedPath && (this.attached() || !isOnInitiatedPath)) {
      this.#isOnInitiatedPath = isOnInitiatedPath;
      this.updateBackgroundColor();
    }
  }

  override isOnInitiatedPath(): boolean {
    return this.#isOnInitiatedPath;
  }
}

/** A group row, which exists as long as it contains requests. */
export class NetworkGroupNode extends NetworkNode {
  override get isFilteredOut(): boolean {
    // `every` is true for an empty list, so a group without children is hidden too.
    return this.children.every(({isFilteredOut}) => isFilteredOut);
  }

  override createCells(element: Element): void {
    super.createCells(element);
    // The text is only known once the cells have been built. With the column title Name and the
    // text ads.example, the row is read as "level 1 Name: ads.example".
    const [column] = this.dataGrid?.visibleColumnsArray ?? [];
    if (column) {
      const text = this.cellAccessibleTextMap.get(column.id) ?? '';
      this.nodeAccessibleText = `${i18nString(UIStrings.level)} ${column.title}: ${text}`;
    }
    this.updateBackgroundColor();
  }

  override renderCell(cell: HTMLElement, columnId: string): void {
    // A group has content only in the first visible column, whichever that is at the moment.
    if (this.dataGrid?.indexOfVisibleColumn(columnId) === 0) {
      cell.style.paddingLeft = this.leftPadding ? `${this.leftPadding}px` : '';
      cell.classList.add('disclosure');
      // A subclass that adds its text after this call must set the name again, as this one is
      // taken from the cell's content so far.
      this.setCellAccessibleName(cell.textContent ?? '', cell, columnId);
    }
  }

  override clearFlatNodes(): void {
    super.clearFlatNodes();
    this.sortedBy = null;
    // The rows below the group are no longer the same, so the collected list of visible rows is
    // outdated.
    this.parentView().listingChanged();
  }

  /** Selects the group's first listed request. */
  override select(suppressSelectedEvent?: boolean): void {
    super.select(suppressSelectedEvent);
    // If ad1 is filtered out and ad2 is not, ad2 is reported. If all are hidden, no event is sent.
    const request = this.children.find(({isFilteredOut}) => !isFilteredOut)?.request();
    if (request) {
      this.parentView().dispatchEventToListeners('RequestSelected', request);
    }
  }
}
