import * as i18n from '#core/i18n/i18n.ts';
import {toLowerCaseString} from '#core/platform/StringUtilities.ts';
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
  weight: number;
  sortable: boolean;
  hideable: boolean;
  /** At least one column of each group stays visible. */
  hideableGroup?: string;
  nonSelectable: boolean;
  isResponseHeader: boolean;
  /** Added by the user. */
  isCustomHeader: boolean;
  allowInSortByEvenWhenHidden: boolean;
  align?: 'right';
  sortingFunction?: Comparators.RowComparator;
  titleDOMFragment?: DocumentFragment;
}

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

type Differences = Partial<ColumnConfig> & Pick<ColumnConfig, 'id' | 'title'>;

export function titleOf({title}: ColumnConfig): string {
  return typeof title === 'string' ? title : title();
}

const responseHeader = (name: string, differences: Partial<ColumnConfig> = {}): Differences => {
  const id = toLowerCaseString(name);
  return {
    id,
    title: i18n.lockedLazyString(name),
    isResponseHeader: true,
    sortingFunction: Comparators.ResponseHeaderStringComparator(id),
    ...differences,
  };
};

const property = Comparators.RequestPropertyComparator;

/** Creates all columns of the log, in order. */
export function createColumns(): ColumnConfig[] {
  const columns: Differences[] = [
    {
      id: 'name',
      title: i18nLazyString(UIStrings.name),
      subtitle: i18nLazyString(UIStrings.path),
      visible: true,
      weight: 20,
      hideableGroup: 'path',
      sortingFunction: Comparators.NameComparator,
    },
    {id: 'path', title: i18nLazyString(UIStrings.path), hideableGroup: 'path', sortingFunction: property('pathname')},
    {
      id: 'url',
      title: i18nLazyString(UIStrings.url),
      hideableGroup: 'path',
      sortingFunction: Comparators.RequestURLComparator,
    },
    {id: 'method', title: i18nLazyString(UIStrings.method), sortingFunction: property('requestMethod')},
    {
      id: 'status',
      title: i18nLazyString(UIStrings.status),
      subtitle: i18nLazyString(UIStrings.text),
      visible: true,
      sortingFunction: property('statusCode'),
    },
    {id: 'protocol', title: i18nLazyString(UIStrings.protocol), sortingFunction: property('protocol')},
    {id: 'scheme', title: i18nLazyString(UIStrings.scheme), sortingFunction: property('scheme')},
    {id: 'domain', title: i18nLazyString(UIStrings.domain), sortingFunction: property('domain')},
    {
      id: 'remote-address',
      title: i18nLazyString(UIStrings.remoteAddress),
      weight: 10,
      align: 'right',
      sortingFunction: Comparators.RemoteAddressComparator,
    },
    {
      id: 'remote-address-space',
      title: i18nLazyString(UIStrings.remoteAddressSpace),
      weight: 10,
      sortingFunction: Comparators.RemoteAddressSpaceComparator,
    },
    {id: 'type', title: i18nLazyString(UIStrings.type), visible: true, sortingFunction: Comparators.TypeComparator},
    {
      id: 'initiator',
      title: i18nLazyString(UIStrings.initiator),
      visible: true,
      weight: 10,
      sortingFunction: Comparators.InitiatorComparator,
    },
    {
      id: 'initiator-address-space',
      title: i18nLazyString(UIStrings.initiatorAddressSpace),
      weight: 10,
      sortingFunction: Comparators.InitiatorAddressSpaceComparator,
    },
    {
      id: 'cookies',
      title: i18nLazyString(UIStrings.cookies),
      align: 'right',
      sortingFunction: Comparators.RequestCookiesCountComparator,
    },
    {
      id: 'set-cookies',
      title: i18nLazyString(UIStrings.setCookies),
      align: 'right',
      sortingFunction: Comparators.ResponseCookiesCountComparator,
    },
    {
      id: 'size',
      title: i18nLazyString(UIStrings.size),
      subtitle: i18nLazyString(UIStrings.content),
      visible: true,
      align: 'right',
      sortingFunction: Comparators.SizeComparator,
    },
    {
      id: 'time',
      title: i18nLazyString(UIStrings.time),
      subtitle: i18nLazyString(UIStrings.latency),
      visible: true,
      align: 'right',
      sortingFunction: property('duration'),
    },
    {id: 'priority', title: i18nLazyString(UIStrings.priority), sortingFunction: Comparators.PriorityComparator},
    {id: 'connection-id', title: i18nLazyString(UIStrings.connectionId), sortingFunction: property('connectionId')},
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
      sortingFunction: Comparators.ResponseHeaderStringComparator('has-overrides'),
    },
    responseHeader('Keep-Alive'),
    responseHeader('Last-Modified', {sortingFunction: Comparators.ResponseHeaderDateComparator('last-modified')}),
    responseHeader('Server'),
    responseHeader('Vary'),
    {id: 'waterfall', title: i18nLazyString(UIStrings.waterfall), allowInSortByEvenWhenHidden: true},
  ];
  return columns.map(column => ({...DEFAULTS, ...column}));
}

/** Creates the column for a response header that the user has added. */
export function createCustomHeaderColumn(title: string): ColumnConfig {
  return {...DEFAULTS, ...responseHeader(title), title, isCustomHeader: true, visible: true};
}
