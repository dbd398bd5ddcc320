import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {networkPriorityWeight} from '#ui/legacy/components/utils/NetworkPriorities.ts';
import type {NetworkNode, NetworkRequestNode} from './NetworkDataGridNode.ts';

/**
 * What a row is sorted by. To sort these records takes less time than to sort rows, which lie scattered in memory and
 * would be read again for every comparison.
 */
export interface SortEntry<K = unknown> {
  node: NetworkNode;
  /** The place of its request in the order of creation. Undefined for a row without a request. */
  serial: number | undefined;
  key: K;
}

/** Compares two rows of the log. Equal ones keep the order in which they were requested. */
export interface RowComparator {
  (a: NetworkNode, b: NetworkNode): number;
  /** Cached by the row until it changes. */
  entryOf(node: NetworkNode): SortEntry;
  compareEntries(a: SortEntry, b: SortEntry): number;
}

function createComparator<K>(
  readKey: (request: NetworkRequest | null, node: NetworkNode) => K,
  compareEntries: (a: SortEntry<K>, b: SortEntry<K>) => number,
): RowComparator {
  const entryOf = (node: NetworkNode) => {
    if (node.sortedBy !== readKey) {
      const request = node.requestOrFirstKnownChildRequest();
      node.sortedBy = readKey;
      node.sortEntry = {node, serial: request?.serial, key: readKey(request, node)};
    }
    return node.sortEntry as SortEntry<K>;
  };
  const compareRows = (a: NetworkNode, b: NetworkNode) => compareEntries(entryOf(a), entryOf(b));
  return Object.assign(compareRows, {entryOf, compareEntries}) as RowComparator;
}

type SerialComparator = (a: number, b: number) => number;
const asRequested: SerialComparator = (a, b) => a - b;
const asTheyStand: SerialComparator = () => 0;

/** Rows without a request come first, and are equal. */
function compareByKeys<K>(
  read: (request: NetworkRequest, node: NetworkNode) => K,
  compare: (a: K, b: K) => number,
  whenEqual = asRequested,
): RowComparator {
  return createComparator(
    (request, node) => (request ? read(request, node) : (undefined as K)),
    (a, b) =>
      a.serial === undefined || b.serial === undefined
        ? Number(a.serial !== undefined) - Number(b.serial !== undefined)
        : compare(a.key, b.key) || whenEqual(a.serial, b.serial),
  );
}

/** Numbers by value, texts by code units. */
const compareValues = (a: string | number, b: string | number): number => (a === b ? 0 : a > b ? 1 : -1);

/** Sorts by the rules of the user's language. */
const {compare: compareTexts} = new Intl.Collator();

const compareKnownTexts = (a: string | undefined, b: string | undefined): number =>
  a === undefined || b === undefined ? Number(a !== undefined) - Number(b !== undefined) : compareTexts(a, b);

/** Requests come before groups of the same name. */
export const NameComparator = createComparator(
  (_request, node) => node.displayName().toLowerCase(),
  (a, b) => compareValues(a.key, b.key) || asRequested(a.serial ?? Infinity, b.serial ?? Infinity) || 0,
);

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
  (_request, node) => (node as Partial<NetworkRequestNode>).initiatorText,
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
  request => ({isCached: request.cached(), transferSize: request.transferSize, resourceSize: request.resourceSize}),
  (a, b) =>
    Number(b.isCached) - Number(a.isCached) || a.transferSize - b.transferSize || a.resourceSize - b.resourceSize,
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
