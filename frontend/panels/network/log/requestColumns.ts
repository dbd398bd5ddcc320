/*
 * Holds the table of columns for the request log, each entry stating only how it differs from
 * shared defaults. Callers get fresh, complete configurations from the table, or one for a
 * response header the user names. Cells are filled by a separate lookup from column id to
 * renderer, built once from the same table, and an id without an entry there is read as a response
 * header name. The table is evaluated while the module loads, so the helpers it calls must be
 * defined above it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toLowerCaseString} from '#core/platform/StringUtilities.ts';
import type {NetworkRequestNode} from './NetworkDataGridNode.ts';
import * as Cells from './requestCells.ts';
import * as Comparators from './requestComparators.ts';

const UIStrings = {
  name: 'Name',
  path: 'Path',
  url: 'Url',
  method: 'Method',
  status: 'Status',
  text: 'Text',
  protocol: 'Protocol',
  scheme: 'Scheme',
  domain: 'Domain',
  remoteAddress: 'Remote Address',
  remoteAddressSpace: 'Remote Address Space',
  type: 'Type',
  initiator: 'Initiator',
  initiatorAddressSpace: 'Initiator Address Space',
  cookies: 'Cookies',
  setCookies: 'Set Cookies',
  size: 'Size',
  content: 'Content',
  time: 'Time',
  latency: 'Latency',
  priority: 'Priority',
  connectionId: 'Connection ID',
  hasOverrides: 'Has overrides',
  waterfall: 'Waterfall',
} as const;
const str_ = i18n.registerUIStrings('panels/network/requestColumns', UIStrings);
/**
 * Yields a function instead of a text, so a title is looked up when it is read and not while this
 * module loads.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export interface ColumnConfig {
  /** The column of a response header has the header's lower-case name. */
  id: string;
  /** A string was entered by the user. Functions return the title in the current language. */
  title: string | (() => string);
  /** The second line of the header. */
  subtitle?: () => string;
  /** Whether the column is visible in the full grid. */
  visible: boolean;
  /**
   * The name column has 20, the address and initiator columns 10, all others the default 6.
   */
  weight: number;
  sortable: boolean;
  hideable: boolean;
  /** At least one column of each group stays visible. */
  hideableGroup?: string;
  nonSelectable: boolean;
  /**
   * Set by responseHeader, for the built-in header columns as well as those added by the user.
   */
  isResponseHeader: boolean;
  /** Added by the user. */
  isCustomHeader: boolean;
  /**
   * Among the columns made here, only the waterfall sets this, as it can order the rows while it
   * is not visible itself.
   */
  allowInSortByEvenWhenHidden: boolean;
  align?: 'right';
  /**
   * Cells drawn through renderRequestCell use the renderer stored under the column's id, so
   * replacing this field in a created configuration does not change them.
   */
  render: Cells.CellRenderer;
  /** Null for the waterfall, which has an order of its own. */
  sortingFunction: Comparators.RowComparator | null;
  titleDOMFragment?: DocumentFragment;
}

/**
 * Checked with "satisfies" and not declared as a Partial, so the fields keep their definite types.
 * Otherwise they would count as optional, and the merged object in createColumns would not pass as
 * a ColumnConfig.
 */
const DEFAULTS = {
  visible: false,
  weight: 6,
  sortable: true,
  hideable: true,
  nonSelectable: false,
  isResponseHeader: false,
  isCustomHeader: false,
  allowInSortByEvenWhenHidden: false,
} satisfies Partial<ColumnConfig>;

/**
 * The four picked fields have no default, so the compiler demands them of every entry.
 */
type Differences = Partial<ColumnConfig> & Pick<ColumnConfig, 'id' | 'title' | 'render' | 'sortingFunction'>;

export function titleOf({title}: ColumnConfig): string {
  return typeof title === 'string' ? title : title();
}

/**
 * A response without the header gets an empty cell.
 */
const renderHeader = (id: string) => Cells.renderText(request => request.responseHeaderValue(id) ?? '');

/**
 * The differences are spread last and win over what is derived from the name. Content-Length uses
 * this to sort by number: as texts, "1000" would come before "99".
 */
const responseHeader = (name: string, differences: Partial<ColumnConfig> = {}): Differences => {
  // The comparators given explicitly for Content-Length and Last-Modified repeat this lower-case
  // form.
  const id = toLowerCaseString(name);
  return {
    id,
    title: i18n.lockedLazyString(name),
    isResponseHeader: true,
    render: renderHeader(id),
    sortingFunction: Comparators.ResponseHeaderStringComparator(id),
    ...differences,
  };
};

/**
 * Each call makes a comparator with its own key reader, and a row's cached sort entry is valid
 * only for that reader. Calling it once per column, as the table loads, lets all configurations of
 * a column share the cached entries.
 */
const property = Comparators.RequestPropertyComparator;

/**
 * The order here is the order of the created columns. Ids must be unique, because the renderer map
 * would keep only the last entry of a repeated id.
 */
const COLUMNS: readonly Differences[] = [
  {
    id: 'name',
    title: i18nLazyString(UIStrings.name),
    subtitle: i18nLazyString(UIStrings.path),
    visible: true,
    weight: 20,
    hideableGroup: 'path',
    // Name, path and URL draw the same primary cell, each passing its own id. Their common
    // hideable group keeps at least one of them visible, so a row does not lose that cell.
    render: (node, cell) => Cells.renderPrimaryCell(node, cell, 'name'),
    sortingFunction: Comparators.NameComparator,
  },
  {
    id: 'path',
    title: i18nLazyString(UIStrings.path),
    hideableGroup: 'path',
    render: (node, cell) => Cells.renderPrimaryCell(node, cell, 'path'),
    sortingFunction: property('pathname'),
  },
  {
    id: 'url',
    title: i18nLazyString(UIStrings.url),
    hideableGroup: 'path',
    render: (node, cell) => Cells.renderPrimaryCell(node, cell, 'url'),
    sortingFunction: Comparators.RequestURLComparator,
  },
  {
    id: 'method',
    title: i18nLazyString(UIStrings.method),
    render: Cells.renderMethodCell,
    sortingFunction: property('requestMethod'),
  },
  {
    id: 'status',
    title: i18nLazyString(UIStrings.status),
    subtitle: i18nLazyString(UIStrings.text),
    visible: true,
    render: Cells.renderStatusCell,
    sortingFunction: property('statusCode'),
  },
  {
    id: 'protocol',
    title: i18nLazyString(UIStrings.protocol),
    render: Cells.renderProtocolCell,
    sortingFunction: property('protocol'),
  },
  {
    id: 'scheme',
    title: i18nLazyString(UIStrings.scheme),
    render: Cells.renderText(({scheme}) => scheme),
    sortingFunction: property('scheme'),
  },
  {
    id: 'domain',
    title: i18nLazyString(UIStrings.domain),
    render: Cells.renderText(({domain}) => domain),
    sortingFunction: property('domain'),
  },
  {
    id: 'remote-address',
    title: i18nLazyString(UIStrings.remoteAddress),
    weight: 10,
    align: 'right',
    render: Cells.renderText(request => request.remoteAddress()),
    sortingFunction: Comparators.RemoteAddressComparator,
  },
  {
    id: 'remote-address-space',
    title: i18nLazyString(UIStrings.remoteAddressSpace),
    weight: 10,
    render: Cells.renderAddressSpace(request => request.remoteAddressSpace()),
    sortingFunction: Comparators.RemoteAddressSpaceComparator,
  },
  {
    id: 'type',
    title: i18nLazyString(UIStrings.type),
    visible: true,
    render: Cells.renderText((_request, node) => node.displayType()),
    sortingFunction: Comparators.TypeComparator,
  },
  {
    id: 'initiator',
    title: i18nLazyString(UIStrings.initiator),
    visible: true,
    weight: 10,
    render: Cells.renderInitiatorCell,
    sortingFunction: Comparators.InitiatorComparator,
  },
  {
    id: 'initiator-address-space',
    title: i18nLazyString(UIStrings.initiatorAddressSpace),
    weight: 10,
    render: Cells.renderAddressSpace(request => request.clientSecurityState()?.initiatorIPAddressSpace),
    sortingFunction: Comparators.InitiatorAddressSpaceComparator,
  },
  {
    id: 'cookies',
    title: i18nLazyString(UIStrings.cookies),
    align: 'right',
    render: Cells.renderCount(request => request.includedRequestCookies()),
    sortingFunction: Comparators.RequestCookiesCountComparator,
  },
  {
    id: 'set-cookies',
    title: i18nLazyString(UIStrings.setCookies),
    align: 'right',
    render: Cells.renderCount(request => request.nonBlockedResponseCookies()),
    sortingFunction: Comparators.ResponseCookiesCountComparator,
  },
  {
    id: 'size',
    title: i18nLazyString(UIStrings.size),
    subtitle: i18nLazyString(UIStrings.content),
    visible: true,
    align: 'right',
    render: Cells.renderSizeCell,
    sortingFunction: Comparators.SizeComparator,
  },
  {
    id: 'time',
    title: i18nLazyString(UIStrings.time),
    subtitle: i18nLazyString(UIStrings.latency),
    visible: true,
    align: 'right',
    render: Cells.renderTimeCell,
    sortingFunction: property('duration'),
  },
  {
    id: 'priority',
    title: i18nLazyString(UIStrings.priority),
    render: Cells.renderPriorityCell,
    sortingFunction: Comparators.PriorityComparator,
  },
  {
    id: 'connection-id',
    title: i18nLazyString(UIStrings.connectionId),
    render: Cells.renderText(({connectionId}) => (connectionId === '0' ? '' : connectionId)),
    sortingFunction: property('connectionId'),
  },
  responseHeader('Cache-Control'),
  responseHeader('Connection'),
  responseHeader('Content-Encoding'),
  responseHeader('Content-Length', {
    align: 'right',
    sortingFunction: Comparators.ResponseHeaderNumberComparator('content-length'),
  }),
  responseHeader('ETag'),
  {
    id: 'has-overrides',
    title: i18nLazyString(UIStrings.hasOverrides),
    render: Cells.renderText(({overrideTypes}) => overrideTypes.join(', ')),
    sortingFunction: Comparators.OverridesComparator,
  },
  responseHeader('Keep-Alive'),
  responseHeader('Last-Modified', {sortingFunction: Comparators.ResponseHeaderDateComparator('last-modified')}),
  responseHeader('Server'),
  responseHeader('Vary'),
  {
    id: 'waterfall',
    title: i18nLazyString(UIStrings.waterfall),
    // Puts nothing in the cell. The entry still matters: without it, renderRequestCell would take
    // "waterfall" for the name of a response header.
    render: () => {},
    sortingFunction: null,
    allowInSortByEvenWhenHidden: true,
  },
];
const RENDERERS: ReadonlyMap<string, Cells.CellRenderer> = new Map(COLUMNS.map(({id, render}) => [id, render]));

/** Creates all columns of the log, in order. */
export function createColumns(): ColumnConfig[] {
  // Every call makes new objects, so a caller can change the visibility or title of a column
  // without touching the table. The copy is shallow, and renderers and comparators stay shared. An
  // entry that set a field to undefined would override its default.
  return COLUMNS.map(column => ({...DEFAULTS, ...column}));
}

/** Fills a cell of a request's row. A column that isn't in the table is that of a response header. */
export function renderRequestCell(node: NetworkRequestNode, cell: HTMLElement, columnId: string): void {
  // For "x-trace", which has no entry, a header renderer is made on the spot. A mistyped id
  // therefore raises no error here but is looked up as a header.
  (RENDERERS.get(columnId) ?? renderHeader(columnId))(node, cell);
}

/** Creates the column for a response header that the user has added. */
export function createCustomHeaderColumn(title: string): ColumnConfig {
  // The title is repeated after the spread to replace the function from responseHeader with the
  // plain string the user entered. "X-Trace" gives the id "x-trace", the title "X-Trace" and the
  // default weight 6.
  return {...DEFAULTS, ...responseHeader(title), title, isCustomHeader: true, visible: true};
}
