import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {networkPriorityWeight} from '#ui/legacy/components/utils/NetworkPriorities.ts';
import type {NetworkNode, NetworkRequestNode} from './NetworkDataGridNode.ts';

/** Compares two rows of the log. Equal ones keep the order in which they were requested. */
export type RowComparator = (a: NetworkNode, b: NetworkNode) => number;

type KeyReader<K> = (request: NetworkRequest, node: NetworkNode) => K;

/** Caches the sort key of each row until the row changes. */
function remember<K>(read: KeyReader<K>): KeyReader<K> {
  return (request, node) => {
    if (node.sortedBy !== read) {
      node.sortedBy = read;
      node.sortKey = read(request, node);
    }
    return node.sortKey as K;
  };
}

/** Missing values come first. Two missing values are equal. */
const presence = (value: unknown): number => Number(Boolean(value));

function compareByKeys<K>(
  read: KeyReader<K>,
  compare: (a: K, b: K) => number,
  whenEqual: (a: NetworkRequest, b: NetworkRequest) => number = (a, b) => a.identityCompare(b),
): RowComparator {
  const keyOf = remember(read);
  return (a, b) => {
    const requestA = a.requestOrFirstKnownChildRequest();
    const requestB = b.requestOrFirstKnownChildRequest();
    if (!requestA || !requestB) {
      return presence(requestA) - presence(requestB);
    }
    return compare(keyOf(requestA, a), keyOf(requestB, b)) || whenEqual(requestA, requestB);
  };
}

const asTheyStand = () => 0;

/** Numbers by value, texts by code units. */
const compareValues = (a: string | number, b: string | number): number => (a === b ? 0 : a > b ? 1 : -1);

/** Sorts by the rules of the user's language. */
const {compare: compareTexts} = new Intl.Collator();

const compareKnownTexts = (a: string | undefined, b: string | undefined): number =>
  a === undefined || b === undefined ? Number(a !== undefined) - Number(b !== undefined) : compareTexts(a, b);

const nameOf = remember((_request, node) => node.displayName().toLowerCase());

/** Requests come before groups of the same name. */
export const NameComparator: RowComparator = (a, b) => {
  const requestA = a.requestOrFirstKnownChildRequest() as NetworkRequest;
  const requestB = b.requestOrFirstKnownChildRequest() as NetworkRequest;
  return (
    compareValues(nameOf(requestA, a), nameOf(requestB, b)) ||
    presence(requestB) - presence(requestA) ||
    (requestA ? requestA.identityCompare(requestB) : 0)
  );
};

/** The properties that columns and the waterfall sort by. */
export type SortableProperty =
  | 'pathname'
  | 'requestMethod'
  | 'statusCode'
  | 'protocol'
  | 'scheme'
  | 'domain'
  | 'duration'
  | 'connectionId'
  | 'startTime'
  | 'responseReceivedTime'
  | 'endTime'
  | 'latency';

export const RequestPropertyComparator = (property: SortableProperty): RowComparator =>
  compareByKeys(request => {
    const value = request[property];
    // A WebSocket is reported shortly before it starts, and its row should not move then.
    return property === 'startTime' && value === -1 ? Infinity : value;
  }, compareValues);

export const RequestURLComparator = compareByKeys(request => request.url(), compareValues);
export const RemoteAddressComparator = compareByKeys(request => request.remoteAddress(), compareValues);
export const TypeComparator = compareByKeys((_request, node) => node.displayType(), compareValues);

export const RemoteAddressSpaceComparator = compareByKeys(
  request => request.remoteAddressSpace(),
  compareTexts,
  asTheyStand,
);

export const InitiatorAddressSpaceComparator = compareByKeys(
  request => request.clientSecurityState()?.initiatorIPAddressSpace,
  compareKnownTexts,
  asTheyStand,
);

/** Sorts by the text of the cells. Rows that were never visible have no cells and come first. */
export const InitiatorComparator = compareByKeys(
  (_request, node) => {
    const {initiatorCell, linkifiedInitiatorAnchor} = node as Partial<NetworkRequestNode>;
    return initiatorCell ? (linkifiedInitiatorAnchor?.textContent ?? initiatorCell.title) : undefined;
  },
  compareKnownTexts,
  asTheyStand,
);

export const RequestCookiesCountComparator = compareByKeys(
  request => request.includedRequestCookies().length,
  compareValues,
);
export const ResponseCookiesCountComparator = compareByKeys(
  request => request.responseCookies?.length ?? 0,
  compareValues,
);

/** Cached responses come first, followed by the others by transferred size. */
export const SizeComparator = compareByKeys(
  request => request,
  (a, b) =>
    Number(b.cached()) - Number(a.cached()) || a.transferSize - b.transferSize || a.resourceSize - b.resourceSize,
);

export const PriorityComparator = compareByKeys(request => {
  const priority = request.priority();
  return priority ? networkPriorityWeight(priority) : 0;
}, compareValues);

export const OverridesComparator = compareByKeys(request => request.overrideTypes.join(), compareTexts);

export const ResponseHeaderStringComparator = (header: string): RowComparator =>
  compareByKeys(request => request.responseHeaderValue(header) ?? '', compareTexts);

/** Unreadable values count as missing. */
const byHeader = (header: string, parse: (value: string) => number): RowComparator =>
  compareByKeys(request => {
    const value = parse(request.responseHeaderValue(header) ?? '');
    return Number.isNaN(value) ? -Infinity : value;
  }, compareValues);

export const ResponseHeaderNumberComparator = (header: string): RowComparator => byHeader(header, Number.parseFloat);
export const ResponseHeaderDateComparator = (header: string): RowComparator => byHeader(header, Date.parse);
