/*
 * These tests check the conversion between cookies and table rows in both directions, and the
 * completion and validation that come before a typed row is turned into a cookie. No grid is
 * involved: rows are plain objects.
 */
import {describe, expect, it} from 'vitest';
import {Cookie, Type} from '#core/sdk/network/Cookie.ts';
import {completeRow, createCookieFromData, isValidCookieData, rowOfCookie} from './cookieRows.ts';

describe('the row of a cookie', () => {
  // The date of 8.64e15 milliseconds, the last one that a Date can hold.
  const maxDate = '+275760-09-13T00:00:00.000Z';
  // Each case gives the cookie's type, its attributes, the text expected for both domain and path,
  // and the expiry. An age of `90.7` is cut to 90 seconds, shown as 1.5 minutes, and beats the
  // date given with it.
  it.each([
    ['request', {}, 'N/A', 'N/A'],
    ['response', {}, '', 'Session'],
    ['response', {'max-age': '90.7', expires: 1e12}, '', '1.5\u00a0min'],
    ['response', {'max-age': '0'}, '', '0\u00a0ms'],
    ['response', {expires: 'Thu, 01 Jan 1970 00:00:00 GMT'}, '', '1970-01-01T00:00:00.000Z'],
    ['response', {expires: 1.7e12}, '', '2023-11-14T22:13:20.000Z'],
    ['response', {expires: 'Tue, 14 Nov 2023 22:13:20 GMT'}, '', '2023-11-14T22:13:20.000Z'],
    ['response', {expires: 9e15}, '', `after ${maxDate}`],
    ['request', {expires: -1}, 'N/A', 'Session'],
    ['response', {expires: 'never'}, '', 'Session'],
  ])('of a %s with %j', (type, attributes, domain, expires) => {
    const cookie = new Cookie('a', 'b', type === 'request' ? Type.REQUEST : Type.RESPONSE);
    for (const [name, value] of Object.entries(attributes)) {
      cookie.addAttribute(name as 'expires', value);
    }
    const row = rowOfCookie(cookie);
    expect([row.domain, row.path, row.expires]).toEqual([domain, domain, expires]);
    // The tooltip exists only for dates past the limit, and quotes the stored number.
    expect(row.expiresTooltip?.includes('9000000000000000')).toBe(expires.startsWith('after') ? true : undefined);
  });

  it('is a cookie again', () => {
    const cookie = new Cookie('name', 'value', null, 'High');
    cookie.addAttribute('domain', '.a.example');
    cookie.addAttribute('path', '/p');
    cookie.addAttribute('secure');
    cookie.addAttribute('same-site', 'Lax');
    cookie.addAttribute('source-port', 443);
    cookie.addAttribute('expires', 1.7e12);
    cookie.setPartitionKey('https://top.example', true);
    const row = rowOfCookie(cookie);
    expect(isValidCookieData(row)).toBe(true);
    const copy = createCookieFromData(row);
    expect([copy.key(), copy.priority(), copy.sameSite(), copy.sourcePort()]).toEqual([
      cookie.key(),
      'High',
      'Lax',
      443,
    ]);
    // The date goes through the row as ISO text and comes back in the form used by headers. The
    // size is 4 characters of name plus 5 of value.
    expect([copy.expires(), copy.size()]).toEqual(['Tue, 14 Nov 2023 22:13:20 GMT', 9]);
    // Flags that were switched off are removed.
    const changed = createCookieFromData({...row, secure: '', 'http-only': 'true', expires: 'Session'});
    // An empty text leaves `secure` out, and the word for a session leaves out the expiry.
    expect([changed.secure(), changed.httpOnly(), changed.session()]).toEqual([false, true, true]);
  });
});

// A name or a value is enough, but a domain alone isn't. `a.example/x` fails because parsing it
// yields another domain.
it.each([
  [{}, false],
  [{name: 'a'}, true],
  [{value: 'a'}, true],
  [{domain: 'a.example'}, false],
  [{name: 'a', domain: '.a.example'}, true],
  [{name: 'a', domain: 'a b'}, false],
  [{name: 'a', domain: 'a.example/x'}, false],
  [{name: 'a', path: 'x'}, false],
  [{name: 'a', path: '/x'}, true],
  [{name: 'a', expires: 'soon'}, false],
  [{name: 'a', expires: 'Session'}, true],
  [{name: 'a', expires: '2030-01-01T00:00:00.000Z'}, true],
  [{name: 'a', 'same-site': 'Lax'}, true],
  [{name: 'a', 'same-site': 'loose'}, false],
  [{name: 'a', 'partition-key-site': '(opaque)'}, false],
  [{name: 'a', 'partition-key-site': 'https://a.example'}, true],
])('%j is valid: %s', (row, isValid) => {
  expect(isValidCookieData(row)).toBe(isValid);
});

it('completes a new cookie', () => {
  // The missing priority stays undefined, which `toEqual` treats like an absent property.
  expect(completeRow({name: 'a', path: '', 'same-site': 'lax'}, 'a.example')).toEqual({
    name: 'a',
    value: '',
    domain: 'a.example',
    path: '/',
    expires: 'Session',
    'same-site': 'Lax',
  });
});
