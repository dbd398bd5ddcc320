import {expect, test} from 'vitest';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {NetworkNode} from './NetworkDataGridNode.ts';
import * as Comparators from './requestComparators.ts';

/** A row with only the properties that comparators read. Without a URL it is a group. */
function createNode(
  name: string,
  url: string | null = `https://shop.example/${name}`,
  facts: object = {},
): NetworkNode {
  const request = url && NetworkRequest.createWithoutBackendRequest(name, url, '', null);
  if (request) {
    Object.assign(request, facts);
  }
  // No reader equals the null in sortedBy, so the first comparison computes the key and adds the
  // sort entry to this object.
  return {
    displayName: () => name,
    displayType: () => '',
    requestOrFirstKnownChildRequest: () => request || null,
    sortedBy: null,
  } as unknown as NetworkNode;
}

/**
 * The rest parameter is a new array, so sorting in place leaves the caller's array as it was. The
 * sort is stable: rows that compare as 0 keep the order they were passed in.
 */
const sorted = (comparator: Comparators.RowComparator, ...nodes: NetworkNode[]): string =>
  nodes
    .sort(comparator)
    .map(node => node.displayName())
    .join(' ');

test('names sort blind to case, equal ones as they were made, those of groups behind', () => {
  // The lower-case one is created first and must precede "Cart", although it is passed last. The
  // group has no serial, counts as Infinity and ends up behind both.
  const [first, second] = [createNode('cart'), createNode('Cart')];
  expect(sorted(Comparators.NameComparator, createNode('cart', null), second, createNode('app'), first)).toBe(
    'app cart Cart cart',
  );
});

test('rows without a request come first, and stay as they are among each other', () => {
  const nodes = [createNode('b'), createNode('frame 2', null), createNode('a'), createNode('frame 1', null)];
  expect(sorted(Comparators.RequestURLComparator, ...nodes)).toBe('frame 2 frame 1 a b');
});

test('responses that the user has overridden come last', () => {
  const nodes = [true, false, true].map((hasOverriddenContent, index) =>
    createNode(`${index}`, undefined, {hasOverriddenContent}),
  );
  // Without overrides the joined types are an empty text, which sorts first. Rows 0 and 2 tie and
  // follow their creation.
  expect(sorted(Comparators.OverridesComparator, ...nodes)).toBe('1 0 2');
});

test('a property sorts by its value, equal ones as they were made', () => {
  const nodes = [200, 404, 200, 0].map((statusCode, index) => createNode(`${index}`, undefined, {statusCode}));
  // Reversing passes the rows as 3 2 1 0, so 0 before 2 can only come from the order of creation.
  expect(sorted(Comparators.RequestPropertyComparator('statusCode'), ...nodes.reverse())).toBe('3 0 2 1');
});

test('what has not started yet comes behind everything that has', () => {
  const nodes = ['late', 'socket', 'early'].map(name => createNode(name));
  nodes[0].requestOrFirstKnownChildRequest()!.setIssueTime(9, 9);
  nodes[2].requestOrFirstKnownChildRequest()!.setIssueTime(3, 3);
  // The socket gets no issue time. Its start time of -1 is read as Infinity, or it would come
  // first.
  expect(sorted(Comparators.RequestPropertyComparator('startTime'), ...nodes)).toBe('early late socket');
});

test('cached responses come before smaller ones', () => {
  const sizes = {cached: 5000, small: 10, smaller: 10, large: 900};
  const nodes = Object.entries(sizes).map(([name, size]) => {
    const node = createNode(name);
    const request = node.requestOrFirstKnownChildRequest() as NetworkRequest;
    request.setTransferSize(size);
    // Both small rows transfer 10 bytes, so the resource size decides, 20 before 4000, before
    // creation order is asked.
    request.resourceSize = name === 'smaller' ? 20 : 4000;
    if (name === 'cached') {
      request.setFromDiskCache();
    }
    return node;
  });
  expect(sorted(Comparators.SizeComparator, ...nodes.reverse())).toBe('cached smaller small large');
});

test('headers sort as numbers, dates and texts, missing and unreadable ones first', () => {
  const withHeader = (name: string, header: string, value?: string) =>
    createNode(name, undefined, {responseHeaders: value === undefined ? [] : [{name: header, value}]});
  // As numbers 99 precedes 1000. The missing and the unreadable length both become -Infinity, tie,
  // and stay in order of creation.
  const lengths = {a: '1000', b: '99', c: undefined, d: 'unknown'};
  expect(
    sorted(
      Comparators.ResponseHeaderNumberComparator('content-length'),
      ...Object.entries(lengths).map(([name, value]) => withHeader(name, 'Content-Length', value)),
    ),
  ).toBe('c d b a');
  const dates = {a: 'Wed, 21 Oct 2026 07:28:00 GMT', b: 'Fri, 02 Jan 2026 07:28:00 GMT', c: ''};
  expect(
    sorted(
      Comparators.ResponseHeaderDateComparator('last-modified'),
      ...Object.entries(dates).map(([name, value]) => withHeader(name, 'Last-Modified', value)),
    ),
  ).toBe('c b a');
});

test('an order by what no row has leaves the rows alone', () => {
  const nodes = ['b', 'c', 'a'].map(name => createNode(name));
  // Every key is undefined here, so each comparison gives 0 and the stable sort changes nothing.
  expect(sorted(Comparators.InitiatorAddressSpaceComparator, ...nodes)).toBe('b c a');
  expect(sorted(Comparators.InitiatorComparator, ...nodes)).toBe('b c a');
});
