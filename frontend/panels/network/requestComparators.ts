import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import {networkPriorityWeight} from '#ui/legacy/components/utils/NetworkPriorities.ts';
import type {NetworkNode, NetworkRequestNode} from './NetworkDataGridNode.ts';

/** Orders the rows of the request log; equal requests stand in the order in which they were made. */
export type RowComparator = (a: NetworkNode, b: NetworkNode) => number;

type RequestComparator = (a: NetworkRequest, b: NetworkRequest) => number;

/** What is missing comes first; where both miss it, the rows stay as they are. */
const presence = (value: unknown): number => Number(Boolean(value));

/** Rows without a request come first. */
function byRequest(compare: (a: NetworkRequest, b: NetworkRequest, nodeA: NetworkNode, nodeB: NetworkNode) => number) {
  return (a: NetworkNode, b: NetworkNode): number => {
    const requestA = a.requestOrFirstKnownChildRequest();
    const requestB = b.requestOrFirstKnownChildRequest();
    if (!requestA || !requestB) {
      return presence(requestA) - presence(requestB);
    }
    return compare(requestA, requestB, a, b);
  };
}

/** Numbers by value, texts by code units. */
function byKey(keyOf: (request: NetworkRequest, node: NetworkNode) => string | number): RowComparator {
  return byRequest((a, b, nodeA, nodeB) => {
    const keyA = keyOf(a, nodeA);
    const keyB = keyOf(b, nodeB);
    return keyA === keyB ? a.identityCompare(b) : keyA > keyB ? 1 : -1;
  });
}

const byNumber = (numberOf: (request: NetworkRequest) => number): RowComparator =>
  byRequest((a, b) => numberOf(a) - numberOf(b) || a.identityCompare(b));

/** As the reader's language orders texts. One collator, as `localeCompare` would look it up for each pair. */
const {compare: compareTexts} = new Intl.Collator();

const byText = (textOf: (request: NetworkRequest) => string, whenEqual: RequestComparator): RowComparator =>
  byRequest((a, b) => compareTexts(textOf(a), textOf(b)) || whenEqual(a, b));

const inOrderOfRequests: RequestComparator = (a, b) => a.identityCompare(b);
const asTheyStand: RequestComparator = () => 0;

export const NameComparator: RowComparator = (a, b) => {
  const nameA = a.displayName().toLowerCase();
  const nameB = b.displayName().toLowerCase();
  if (nameA !== nameB) {
    return nameA < nameB ? -1 : 1;
  }
  const requestA = a.requestOrFirstKnownChildRequest();
  const requestB = b.requestOrFirstKnownChildRequest();
  if (requestA && requestB) {
    return requestA.identityCompare(requestB);
  }
  return presence(requestB) - presence(requestA);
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
  byKey(request => request[property]);

export const RequestURLComparator = byKey(request => request.url());
export const RemoteAddressComparator = byKey(request => request.remoteAddress());
export const TypeComparator = byKey((_request, node) => node.displayType());

export const RemoteAddressSpaceComparator = byText(request => request.remoteAddressSpace(), asTheyStand);

export const InitiatorAddressSpaceComparator = byRequest((a, b) => {
  const stateA = a.clientSecurityState();
  const stateB = b.clientSecurityState();
  if (!stateA || !stateB) {
    return presence(stateA) - presence(stateB);
  }
  return compareTexts(stateA.initiatorIPAddressSpace, stateB.initiatorIPAddressSpace);
});

/** By what the cells show. Rows that haven't been in view yet have none: they come first. */
export const InitiatorComparator = byRequest((_requestA, _requestB, a, b) => {
  const [cellA, cellB] = [a, b].map(node => (node as Partial<NetworkRequestNode>).initiatorCell);
  if (!cellA || !cellB) {
    return presence(cellA) - presence(cellB);
  }
  const [textA, textB] = [a, b].map(node => {
    const {linkifiedInitiatorAnchor, initiatorCell} = node as NetworkRequestNode;
    return linkifiedInitiatorAnchor?.textContent ?? initiatorCell?.title ?? '';
  });
  return compareTexts(textA, textB);
});

export const RequestCookiesCountComparator = byNumber(request => request.includedRequestCookies().length);
export const ResponseCookiesCountComparator = byNumber(request => request.responseCookies?.length ?? 0);

/** Cached responses first, then by what went over the network. */
export const SizeComparator = byRequest(
  (a, b) =>
    Number(b.cached()) - Number(a.cached()) ||
    a.transferSize - b.transferSize ||
    a.resourceSize - b.resourceSize ||
    a.identityCompare(b),
);

export const PriorityComparator = byNumber(request => {
  const priority = request.priority();
  return priority ? networkPriorityWeight(priority) : 0;
});

export const ResponseHeaderStringComparator = (header: string): RowComparator =>
  byText(request => request.responseHeaderValue(header) ?? '', inOrderOfRequests);

/** Values that can't be read come first, as missing ones. */
const byHeader = (header: string, read: (value: string) => number): RowComparator =>
  byKey(request => {
    const value = read(request.responseHeaderValue(header) ?? '');
    return Number.isNaN(value) ? -Infinity : value;
  });

export const ResponseHeaderNumberComparator = (header: string): RowComparator => byHeader(header, Number.parseFloat);
export const ResponseHeaderDateComparator = (header: string): RowComparator => byHeader(header, Date.parse);
