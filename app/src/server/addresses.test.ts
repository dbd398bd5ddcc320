/*
 * Checks how an address is chosen from made-up interfaces, which host names count as loopback, and
 * whether peers at the real addresses of the machine running the tests are recognised.
 */
import {networkInterfaces} from 'node:os';
import {expect, test} from 'vitest';
import {isLoopbackName, isOwnPeer, selectNetworkAddress} from './addresses.ts';

const entry = (ip4: string, more = {}) => ({
  ip4,
  internal: false,
  virtual: false,
  default: false,
  operstate: 'up',
  ...more,
});

// A real adapter scores 4, a default one 2 and one that is up 1, so the first case is 5 against 3.
// Equals keep their order because the sort is stable.
test.each([
  [
    'a real adapter before a virtual default one',
    [entry('10.0.0.1', {virtual: true, default: true}), entry('10.0.0.2')],
    '10.0.0.2',
  ],
  ['a virtual one when there is no other', [entry('127.0.0.1'), entry('10.0.0.1', {virtual: true})], '10.0.0.1'],
  ['the first of equals', [entry('10.0.0.1'), entry('10.0.0.2')], '10.0.0.1'],
  ['one of unknown state', [entry('10.0.0.1', {operstate: 'unknown'})], '10.0.0.1'],
  [
    'none that cannot be reached',
    [
      entry(''),
      entry('169.254.7.7'),
      entry('10.0.0.1', {internal: true}),
      entry('10.0.0.2', {operstate: 'down', default: true}),
    ],
    undefined,
  ],
])('advertises %s', (_name, interfaces, expected) => {
  expect(selectNetworkAddress(interfaces)).toBe(expected);
});

test.each([
  ['localhost', true],
  ['app.localhost', true],
  ['127.0.0.1', true],
  ['[::1]', true],
  ['localhost.example.com', false],
  ['127.0.0.1.example.com', false],
  ['', false],
])('%j is a loopback name: %s', (name, expected) => {
  expect(isLoopbackName(name)).toBe(expected);
});

test('every address of this machine is its own, also as an IPv6 socket writes it', () => {
  for (const {address, family} of Object.values(networkInterfaces()).flatMap(entries => entries ?? [])) {
    // The `::ffff:` prefix and the zone after `%` are cut off before the comparison with the
    // interface list.
    expect([address, family === 'IPv4' ? `::ffff:${address}` : `${address}%eth0`].map(isOwnPeer)).toEqual([true, true]);
  }
  // This address is from a range reserved for documentation, so no interface should have it.
  expect(['203.0.113.9', '::ffff:203.0.113.9', undefined].some(isOwnPeer)).toBe(false);
});
