/*
 * Checks the filter language from the query text to the requests that it lets through. A log of
 * four requests is filtered as the filter bar does it, each term having to accept a request, and
 * the names of those that remain are compared. The last test goes the other way: it collects the
 * suggestions for one request and feeds them back as filters, first singly and then as one query.
 */
import {expect, test} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import '#testing/locale.ts';
import {createSpecialFilter, forEachSuggestion, parseFilterQuery} from './requestFilters.ts';

function createRequest(url: string, facts: Partial<NetworkRequest> = {}): NetworkRequest {
  const request = NetworkRequest.createWithoutBackendRequest('1', url, '', null);
  request.setResourceType(resourceTypes.Fetch);
  // Later sources win in Object.assign, so the facts override the defaults: the cart request ends
  // up with status 201 instead of 200.
  return Object.assign(request, {requestMethod: 'GET', statusCode: 200, finished: true}, facts);
}

const log = {
  products: createRequest('https://api.shop.example/v2/products?page=1', {mimeType: 'application/json'}),
  cart: createRequest('https://api.shop.example/v1/cart', {requestMethod: 'POST', statusCode: 201}),
  track: createRequest('https://metrics.example/track?from=shop', {
    requestMethod: 'POST',
    statusCode: 0,
    finished: false,
  }),
  banner: createRequest('https://cdn.shop.example/banner-%E5%86%AC%E5%AD%A3.svg', {mimeType: 'image/svg+xml'}),
};
// 20,000 lies between the limits of larger-than:10k (10,000) and larger-than:1M (1,000,000), so
// the banner is listed by the first query and not by the second.
log.banner.setTransferSize(20_000);
log.banner.setFromDiskCache();

/**
 * The names come out in the order of the keys in log, and the expected strings have to follow it.
 */
const listed = (query: string, invert = false): string => {
  const filters = parseFilterQuery(query, invert);
  return Object.entries(log)
    .filter(([, request]) => filters.every(filter => filter(request)))
    .map(([name]) => name)
    .join(' ');
};

test.each([
  ['', 'products cart track banner'],
  ['cart', 'cart'],
  ['CART', 'cart'],
  ['shop -cart', 'products track banner'],
  ['冬季', 'banner'],
  ['method:POST -domain:shop', 'track'],
  ['method:post', 'cart track'],
  ['domain:*.shop.example', 'products cart banner'],
  ['domain:metrics.example', 'track'],
  ['/api\\.shop.*\\/v[12]/', 'products cart'],
  // Unknown keys and values are searched for as plain text.
  ['foo:bar', ''],
  ['is:pending', ''],
  ['Method:GET', ''],
  ['/[/', ''],
  ['is:running', 'track'],
  ['is:from-cache', 'banner'],
  ['larger-than:10k', 'banner'],
  ['larger-than:1M', ''],
  ['status-code:201', 'cart'],
  ['mime-type:image/svg+xml', 'banner'],
  ['https://api.shop.example/v1', 'cart'],
  ['url:v2/products', 'products'],
  ['has-overrides:no', 'products cart track banner'],
])('"%s" lists: %s', (query, expected) => {
  expect(listed(query)).toBe(expected);
});

test('inverting turns each term by itself around', () => {
  // This means "not cart and not track". Negating the query as a whole would list all four
  // requests, as no URL contains both words.
  expect(listed('cart track', true)).toBe('products banner');
  expect(listed('-cart', true)).toBe('cart');
  expect(listed('method:POST -domain:shop', true)).toBe('products banner');
});

test('each value that is suggested for a request lets it through, as text too', () => {
  const request = createRequest('https://api.shop.example:8443/v2/cart?sku=7', {
    mimeType: 'application/json',
    mixedContentType: 'blockable',
    responseHeaders: [
      {name: 'X-Request-Id', value: 'r1'},
      {name: 'Set-Cookie', value: 'sid=1; Path=/; Domain=shop.example\nnote=no chilli please; Path=/'},
    ],
  });
  request.setPriority('VeryHigh');
  const suggestions: string[] = [];
  forEachSuggestion(request, (key, value) => {
    if (value) {
      expect(createSpecialFilter(key, value)?.(request), `${key}:${value}`).toBe(true);
      suggestions.push(`${key}:${value}`);
    }
  });
  expect(suggestions).toEqual(
    expect.arrayContaining(['domain:*.shop.example', 'set-cookie-name:sid', 'has-response-header:X-Request-Id']),
  );
  // The equal length shows that no suggestion was split or dropped by the parser. The cookie value
  // with blanks in the request above is there for this: suggested as it is, it would become
  // several terms.
  const filters = parseFilterQuery(suggestions.join(' '), false);
  expect(filters).toHaveLength(suggestions.length);
  expect(filters.every(filter => filter(request))).toBe(true);
});
