/*
 * Checks how an address is joined into text and how field values are found in it, comparing the
 * matched text and field index instead of raw positions.
 */
import {expect, test} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {addressText, findMatches} from './addressMatches.ts';

const lines = (...lines: string[][]): Protocol.Autofill.AddressUI => ({
  addressFields: lines.map(values => ({fields: values.map(value => ({name: 'x', value}))})),
});

test('empty values and lines are left out of the address', () => {
  expect(addressText(lines(['Alpha', '', 'Beta'], [''], ['Main 1']))).toBe('Alpha Beta\nMain 1');
});

// The empty value in the first case yields no match but still counts, so 'Main 1' keeps index 1.
// The last case shows that '+' is taken literally: 'aab' isn't found in 'a+b'.
test.each<[address: string, values: string[], found: Array<[text: string, field: number]>]>([
  ['Alpha Beta\nMain 1', ['', 'Main 1'], [['Main 1', 1]]],
  [
    '12 Oak St\n12',
    ['12'],
    [
      ['12', 0],
      ['12', 0],
    ],
  ],
  ['Main St 5 Apt 7\nTown', ['Main St. 5, Apt 7\nTown'], [['Main St 5 Apt 7\nTown', 0]]],
  ['a+b', ['a+b', 'aab'], [['a+b', 0]]],
])('in %j the fields %j are found', (address, values, found) => {
  const fields = values.map(value => ({value}) as Protocol.Autofill.FilledField);
  const matches = findMatches(address, fields);
  expect(matches.map(match => [address.slice(match.startIndex, match.endIndex), match.filledFieldIndex])).toEqual(
    found,
  );
});
