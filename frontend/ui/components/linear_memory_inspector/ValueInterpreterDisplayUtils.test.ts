/*
 * Checks how bytes of the memory become text or pointer values, and how typed addresses are read.
 * The bytes are given as hex in memory order, so the endianness of a case decides which number
 * they make. A formatting case runs unsigned first, and again as signed if it names a sixth value.
 */
import {expect, it} from 'vitest';
import {parseAddress} from './addresses.ts';
import {
  type Endianness,
  formatValue,
  getDefaultValueTypeMapping,
  getPointerValue,
  VALUE_TYPES,
  type ValueType,
  type ValueTypeMode,
  validModes,
} from './ValueInterpreterDisplayUtils.ts';

const bufferOf = (hex: string) => Uint8Array.from(hex.match(/../g) ?? [], byte => Number.parseInt(byte, 16)).buffer;

// The bytes 80 00 make 0x0080 = 128 in little endian, signed or not, but 0x8000 in big endian,
// which is 32768 or, with the top bit as the sign, -32768. The pointer row asks for 'dec' and
// still gets hexadecimal.
it.each<[ValueType, ValueTypeMode, string, Endianness, string, string?]>([
  ['Integer 8-bit', 'dec', '80', 'Little Endian', '128', '-128'],
  ['Integer 16-bit', 'dec', '8000', 'Little Endian', '128', '128'],
  ['Integer 16-bit', 'dec', '8000', 'Big Endian', '32768', '-32768'],
  ['Integer 32-bit', 'hex', 'ffffffff', 'Big Endian', '0xFFFFFFFF'],
  ['Integer 32-bit', 'oct', '08000000', 'Little Endian', '10'],
  ['Integer 64-bit', 'dec', 'ffffffffffffffff', 'Little Endian', '18446744073709551615', '-1'],
  ['Float 32-bit', 'dec', 'cdcccc3d', 'Little Endian', '0.1'],
  ['Float 64-bit', 'sci', '408f400000000000', 'Big Endian', '1e+3'],
  ['Float 64-bit', 'dec', '000000000000f87f', 'Little Endian', 'NaN'],
  ['Pointer 64-bit', 'dec', 'ffffffffffffffff', 'Little Endian', '0xFFFFFFFFFFFFFFFF'],
  ['Integer 32-bit', 'dec', 'ffffff', 'Little Endian', 'N/A', 'N/A'],
])('%s as %s from %s, %s', (type, mode, hex, endianness, unsigned, signed) => {
  const data = {buffer: bufferOf(hex), type, endianness, mode};
  expect(formatValue(data)).toBe(unsigned);
  if (signed) {
    expect(formatValue({...data, signed: true})).toBe(signed);
  }
});

it('each type has a default mode that is valid for it; an unknown one is an error', () => {
  const mapping = getDefaultValueTypeMapping();
  expect(VALUE_TYPES.filter(type => !validModes(type).includes(mapping.get(type)!))).toEqual([]);
  // Object literals inherit `toString`, so a plain lookup in the table would find a function and
  // not fail.
  expect(() => validModes('toString' as ValueType)).toThrow('Unknown value type: toString');
});

it('a pointer is exact, and NaN where the memory ends', () => {
  // A double would round this to 2 ** 53, so the result must stay a bigint.
  expect(getPointerValue('Pointer 64-bit', bufferOf('0100000000002000'), 'Little Endian')).toBe(2n ** 53n + 1n);
  expect(getPointerValue('Pointer 32-bit', bufferOf('010000'), 'Little Endian')).toBeNaN();
});

it.each([
  ['0x1F', 31],
  [' 16 ', 16],
  ['1F', undefined],
  ['-1', undefined],
  ['0x', undefined],
  ['', undefined],
])('reads the address %j as %s', (text, address) => expect(parseAddress(text)).toBe(address));
