/*
 * Fills a sortable grid with the entries behind one item of the report. The view turns the backend
 * ids of the entries into DOM nodes with a single request, then adds one row per entry that can be
 * shown. Each row builds its own cells: a link to the element, a link to the source or a contrast
 * preview. Element links are resolved later and carry the backend id, which the view's hover
 * listener reads to ask the controller for a highlight.
 */
import {Linkifier as ObjectLinkifier} from '#core/common/registration/Linkifier.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSModel} from '#core/sdk/css/CSSModel.ts';
import type {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {simpleSelector} from '#core/sdk/dom/nodeTexts.ts';
import type {OverviewController} from '#models/css_overview/OverviewController.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {type NodeComparator, SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {Directives, html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {contrastStyle, thresholdMarks} from './drawing.ts';
import type {DetailsEntry, PopulateNodesPayload} from './payload.ts';

const UIStrings = {
  element: 'Element',
  declaration: 'Declaration',
  source: 'Source',
  contrastRatio: 'Contrast ratio',
  cssOverviewElements: 'CSS overview elements',
  showElement: 'Show element',
  unableToLink: '(unable to link)',
  unableToLinkToInlineStyle: '(unable to link to inlined styles)',
} as const;
const str_ = i18n.registerUIStrings('panels/css_overview/ElementDetailsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Maps each column id to the entry member that decides whether the column is shown. The keys have
 * to match the column ids of the grid.
 */
const MEMBERS = {
  'node-id': 'nodeId',
  declaration: 'declaration',
  'source-url': 'sourceURL',
  'contrast-ratio': 'contrastRatio',
};

/** A row for an element, a declaration without effect, a contrast issue or a media query. */
export class ElementNode extends SortableDataGridNode {
  override selectable = false;
  readonly #entry: DetailsEntry;
  readonly #node: DOMNode | null;
  readonly #linkifier: Linkifier;
  readonly #cssModel: CSSModel;

  constructor(entry: DetailsEntry, node: DOMNode | null, linkifier: Linkifier, cssModel: CSSModel) {
    // There is no value for "source-url", because that column cannot be sorted and its cell is
    // built from the entry.
    super({
      // The columns are sorted by these values.
      'node-id': node ? simpleSelector(node) : '',
      declaration: 'declaration' in entry ? entry.declaration : '',
      'contrast-ratio': 'contrastRatio' in entry ? entry.contrastRatio : 0,
    });
    this.#entry = entry;
    this.#node = node;
    this.#linkifier = linkifier;
    this.#cssModel = cssModel;
  }

  override createCell(columnId: string): HTMLElement {
    const entry = this.#entry;
    // Declarations are plain text, so the base class can draw them from the row's data.
    if (columnId === 'declaration') {
      return super.createCell(columnId);
    }
    const cell = this.createTD(columnId);
    if (columnId === 'node-id' && this.#node) {
      // The link arrives asynchronously, so the cell holds a placeholder that #linkNode replaces.
      cell.textContent = '...';
      void this.#linkNode(cell, this.#node);
    } else if (columnId === 'source-url') {
      cell.append(this.#sourceLink());
    } else if ('contrastRatio' in entry) {
      // Rounding down keeps a ratio from looking better than it is: 4.499 becomes 449 / 100 and
      // shows as 4.49, where rounding to the nearest would show 4.5.
      const ratio = `${Math.floor(entry.contrastRatio * 100) / 100}${experiments.isEnabled('apca') ? '%' : ''}`;
      render(
        html`<span class="contrast-preview" style=${Directives.styleMap(contrastStyle(entry))}>Aa</span>
          <span>${ratio}</span>${thresholdMarks(entry)}`,
        cell,
      );
      cell.classList.add('contrast-container');
    }
    return cell;
  }

  async #linkNode(cell: HTMLElement, node: DOMNode): Promise<void> {
    const link = (await ObjectLinkifier.linkify(node)) as HTMLElement;
    // The grid's mouseover listener finds the element by this attribute, so without it hovering
    // would highlight nothing.
    link.dataset.backendNodeId = `${node.backendNodeId()}`;
    const button = document.createElement('button');
    button.className = 'show-element';
    button.title = i18nString(UIStrings.showElement);
    button.setAttribute('jslog', `${VisualLogging.action('css-overview.select-element').track({click: true})}`);
    button.append(Icon.create('select-element'));
    button.addEventListener('click', () => void node.scrollIntoView());
    cell.replaceChildren(link, button);
  }

  #sourceLink(): Node | string {
    // The kinds of entry differ in which of these members they have, so both are read as optional.
    const {range, styleSheetId} = this.#entry as {
      range?: {startLine: number; startColumn: number};
      styleSheetId?: string;
    };
    // An entry without a range has no position to link to, so this case comes before the lookup of
    // the style sheet.
    if (!range) {
      return i18nString(UIStrings.unableToLinkToInlineStyle);
    }
    // The style sheet may have no id or no longer be known to the model; both end in the same
    // "unable to link" text.
    const header = styleSheetId ? this.#cssModel.styleSheetHeaderForId(styleSheetId) : null;
    if (!header) {
      return i18nString(UIStrings.unableToLink);
    }
    // The range is converted through the header before it goes into the location. The column needs
    // the start line as well as the start column.
    const line = header.lineNumberInSource(range.startLine);
    const column = header.columnNumberInSource(range.startLine, range.startColumn);
    return this.#linkifier.linkifyCSSLocation(new CSSLocation(header, line, column));
  }
}

/** Lists the elements, declarations or media queries that an item of the report counts. */
export class ElementDetailsView extends VBox {
  readonly #domModel: DOMModel;
  readonly #cssModel: CSSModel;
  readonly #linkifier: Linkifier;
  readonly #grid: SortableDataGrid<ElementNode>;

  constructor(
    controller: OverviewController<PopulateNodesPayload>,
    domModel: DOMModel,
    cssModel: CSSModel,
    linkifier: Linkifier,
  ) {
    super();
    this.#domModel = domModel;
    this.#cssModel = cssModel;
    this.#linkifier = linkifier;
    this.#grid = new SortableDataGrid({
      displayName: i18nString(UIStrings.cssOverviewElements),
      columns: [
        {id: 'node-id', title: i18nString(UIStrings.element), sortable: true, weight: 50},
        {id: 'declaration', title: i18nString(UIStrings.declaration), sortable: true, weight: 50},
        {id: 'source-url', title: i18nString(UIStrings.source), sortable: false, weight: 100},
        {
          id: 'contrast-ratio',
          title: i18nString(UIStrings.contrastRatio),
          sortable: true,
          width: '150px',
          fixedWidth: true,
          weight: 25,
        },
      ],
    });
    this.#grid.setStriped(true);
    this.#grid.addEventListener('SortingChanged', () => this.#sort());
    // One listener on the grid serves all rows, including those added later. The composed path
    // runs from the innermost target outwards and passes through open shadow roots, so the nearest
    // link wins. The HTMLElement check skips the document and the window, which have no dataset.
    this.#grid.element.addEventListener('mouseover', event => {
      const link = event
        .composedPath()
        .find((target): target is HTMLElement => target instanceof HTMLElement && 'backendNodeId' in target.dataset);
      if (link) {
        controller.dispatchEventToListeners('RequestNodeHighlight', Number(link.dataset.backendNodeId));
      }
    });
    this.#grid.asWidget().show(this.element);
  }

  #sort(): void {
    const column = this.#grid.sortColumnId();
    // Until a column has been chosen for sorting, the rows keep the order of the entries.
    if (column) {
      // Ratios have to be compared as numbers, since as text "10" would come before "9".
      const compare =
        column === 'contrast-ratio' ? SortableDataGrid.NumericComparator : SortableDataGrid.StringComparator;
      const comparator: NodeComparator = (a, b) => compare(column, a, b);
      // The second argument asks for reversed order, hence the negation.
      this.#grid.sortNodes(comparator, !this.#grid.isSortOrderAscending());
    }
  }

  /** Entries whose element is gone are left out. */
  async populateNodes(entries: readonly DetailsEntry[]): Promise<void> {
    const root = this.#grid.rootNode();
    root.removeChildren();
    const [first] = entries;
    // An empty list leaves the grid cleared and its columns as they were.
    if (!first) {
      return;
    }
    // The first entry speaks for the whole list, which works because a list holds one kind of
    // entry. Entries with nothing but a nodeId show only the element column; a contrast issue adds
    // the ratio. A member that is missing, empty or zero hides its column.
    const columns = Object.entries(MEMBERS).filter(([, member]) => Reflect.get(first, member));
    this.#grid.setColumnsVisibility(new Set(columns.map(([id]) => id)));
    // Media queries have no nodeId and add nothing here. The set below asks for an element only
    // once, even if several entries name it.
    const nodeIds = entries.flatMap(entry => ('nodeId' in entry ? entry.nodeId : []));
    const nodes = nodeIds.length ? await this.#domModel.pushNodesByBackendIdsToFrontend(new Set(nodeIds)) : null;
    for (const entry of entries) {
      const node = ('nodeId' in entry && nodes?.get(entry.nodeId)) || null;
      // An entry that never had a nodeId still gets a row, whereas one whose node was not found is
      // skipped.
      if (node || !('nodeId' in entry)) {
        root.appendChild(new ElementNode(entry, node, this.#linkifier, this.#cssModel));
      }
    }
  }
}
