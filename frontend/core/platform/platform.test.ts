/*
 * Checks the smaller platform helpers: content types, big arrays, bit vectors, maps, rounding and
 * the substitute for `URL.parse`. Small chunk limits stand in for failed allocations, so the array
 * cases needn't exhaust memory. Only the last case changes global state, and it registers the
 * repair before doing so.
 */
import {describe, expect, it, onTestFinished} from 'vitest';
import {toISO8601Compact} from './DateUtilities.ts';
import {getWithDefault, Multimap} from './MapUtilities.ts';
import {isTextType, parseContentType} from './MimeType.ts';
import {aspectRatio, clamp, floor, mod} from './NumberUtilities.ts';
import {
  ChunkedUint32Array,
  createBitVector,
  createExpandableBigUint32Array,
  createFixedBigUint32Array,
} from './TypedArrayUtilities.ts';

describe('MimeType', () => {
  // The first charset with a value wins: a bare "charset=" is passed over, but a quoted empty
  // value counts. A space next to the equals sign voids the parameter, and an unclosed quote
  // swallows all that follows.
  it.each([
    ['text/html; charset=UTF-8', 'text/html', 'utf-8'],
    [' Text/HTML ;a=b; charset="a\\"B" ', 'text/html', 'a"b'],
    ['*/*', null, null],
    ['html; charset=utf-8', null, null],
    ['text/css(comment); charset=gbk; charset=utf-8', 'text/css', 'gbk'],
    ['text/css; charset=', 'text/css', null],
    ['text/css; charset=; charset=gbk', 'text/css', 'gbk'],
    ['text/css; charset', 'text/css', null],
    ['text/css; charset; charset = gbk', 'text/css', null],
    ['text/css; charset =gbk', 'text/css', null],
    ['text/css; charset=""; charset=gbk', 'text/css', ''],
    ['text/css; x="a;charset=gbk"; charset=utf-8', 'text/css', 'utf-8'],
    ['text/css; x="unclosed; charset=utf-8', 'text/css', null],
    ['text/css;', 'text/css', null],
  ])('parses %j', (value, mimeType, charset) => expect(parseContentType(value)).toEqual({mimeType, charset}));

  it('recognises text types', () => {
    const types = [
      'image/svg+xml',
      'application/a+json;v=1',
      'multipart/mixed',
      'application/json',
      'application/wasm',
    ];
    expect(types.map(isTextType)).toEqual([true, true, true, true, false]);
  });
});

describe('big arrays', () => {
  it('spreads values over chunks', () => {
    // Five values make two chunks of three, so index 3 is the first slot of the second chunk.
    // Index 5 has a slot too, but lies beyond the length, so writing to it must have no effect.
    const array = new ChunkedUint32Array(5);
    for (let i = -1; i <= 6; ++i) {
      array.setValue(i, i + 10);
    }
    expect([-1, 0, 2, 3, 4, 5].map(index => array.getValue(index))).toEqual([undefined, 10, 12, 13, 14, undefined]);
    expect(() => array.asUint32ArrayOrFail()).toThrow('Not a Uint32Array');
    expect(() => array.asArrayOrFail()).toThrow('Not an array');
  });

  it('uses several large chunks, but refuses to use many small ones', () => {
    // Two chunks of 2,500,000 exceed the limit, so the count doubles to four chunks of 1,250,000.
    const array = createFixedBigUint32Array(5_000_000, 1_300_000);
    array.setValue(4_999_999, 7);
    expect([array.length, array.getValue(4_999_999)]).toEqual([5_000_000, 7]);
    // Here 1,500,000 is too large and is halved to 750,000. That is still too large but already
    // below 1,000,000, so the error is passed on.
    expect(() => createFixedBigUint32Array(3_000_000, 500_000)).toThrow(RangeError);
  });

  it('grows or stays in one piece', () => {
    const growing = createExpandableBigUint32Array();
    growing.setValue(0, 4);
    growing.setValue(1, 5);
    expect(growing.asArrayOrFail()).toEqual([4, 5]);
    expect(createFixedBigUint32Array(2).asUint32ArrayOrFail()).toEqual(new Uint32Array(2));
  });

  it('keeps bits, also when its storage is wrapped again', () => {
    const bits = createBitVector(20);
    for (const index of [0, 9, 19]) {
      bits.setBit(index);
    }
    bits.clearBit(0);
    // Both vectors use the same buffer; no bits are copied.
    const copy = createBitVector(bits.buffer);
    expect([0, 8, 9, 19].map(index => copy.getBit(index))).toEqual([false, false, true, true]);
    // The index itself is excluded, so 19 finds 9. From 9 nothing is left, because bit 0 was
    // cleared.
    expect([20, 19, 9, 0].map(index => copy.previous(index))).toEqual([19, 9, -1, -1]);
  });
});

describe('Multimap', () => {
  it('forgets a key with its last value', () => {
    const map = new Multimap<string, number>();
    map.set('a', 1);
    map.set('a', 1);
    map.set('b', 2);
    expect([map.size, map.valuesArray(), map.hasValue('a', 1)]).toEqual([2, [1, 2], true]);
    expect([map.delete('a', 1), map.delete('a', 1), map.has('a')]).toEqual([true, false, false]);
    // Reading a missing key gives an empty collection and must not add the key again, which the
    // list of keys would show.
    expect([map.get('a').size, map.keysArray()]).toEqual([0, ['b']]);
  });

  it('makes missing values once', () => {
    const map = new Map<string, number[]>();
    // The new array must be stored before it is returned, or the pushed value would be lost.
    getWithDefault(map, 'a', () => []).push(1);
    expect(getWithDefault(map, 'a', () => [])).toEqual([1]);
  });
});

it('rounds and computes remainders', () => {
  expect([clamp(5, 0, 3), clamp(-1, 0, 3), mod(-1, 5), mod(7, 5)]).toEqual([3, 0, 4, 2]);
  // A precision of 0.2 means a factor of 5: 0.1 becomes 0.5, which rounds down to 0.
  expect([floor(1.999, 1), floor(3000, 0.2), floor(0.1, 0.2)]).toEqual([1.9, 3000, 0]);
  // 1280 by 800 reduces to 8∶5 and is then written as 16∶10. Two zeros have the divisor 0, which
  // is replaced by 1.
  expect([aspectRatio(1920, 1080), aspectRatio(1280, 800), aspectRatio(0, 0)]).toEqual(['16∶9', '16∶10', '0∶0']);
  expect(toISO8601Compact(new Date(2026, 0, 31, 9, 5, 3))).toBe('20260131T090503');
});

it('adds what older browsers lack', async () => {
  const {parse} = URL;
  // Registered before the deletion, so the function comes back even if an expectation fails.
  onTestFinished(() => void Object.assign(URL, {parse}));
  Reflect.deleteProperty(URL, 'parse');
  // Imported only now, since the module assigns its substitute while loading and only if the
  // function is absent.
  await import('./olderBrowsers.ts');
  expect([URL.parse('b', 'http://a/')?.href, URL.parse('b')]).toEqual(['http://a/b', null]);
});
