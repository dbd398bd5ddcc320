/*
 * Pins the exact texts of the byte and time formatters, mostly near the values where the unit or
 * the number of decimals changes. Rows of a table hold the inputs first and the expected text
 * last. Except for the axis labels, the kind of space between number and unit is checked too.
 */
import {expect, test} from 'vitest';
import {bytesToString} from './ByteUtilities.ts';
import {defineFormatter} from './NumberFormatter.ts';
import {
  axisMillisToString,
  formatMicroSecondsAsMillisFixedExpanded,
  millisToString,
  preciseMillisToString,
} from './TimeUtilities.ts';

/**
 * An ordinary space stays as it is, so a formatter that used one would fail the comparison.
 */
const withSpaces = (text: string) => text.replaceAll('\u00a0', '_');

// Rounding doesn't move a value into the next form: 99,950 keeps its decimal as 100.0 kB, and
// 999,999 stays at 1,000 kB.
test.each([
  [0, '0_B'],
  [999, '999_B'],
  [1000, '1.0_kB'],
  [99_950, '100.0_kB'],
  [100_000, '100_kB'],
  [999_999, '1,000_kB'],
  [1_000_000, '1.0_MB'],
  [99_999_999, '100.0_MB'],
  [100_000_000, '100_MB'],
])('%d bytes read %s', (count, text) => {
  expect(withSpaces(bytesToString(count))).toBe(text);
});

test.each([
  [Number.NaN, false, '-'],
  [0.05, true, '50_μs'],
  [0.5, true, '0.50_ms'],
  [999.4, false, '999_ms'],
  [59_999, false, '60.00_s'],
  [90_000, false, '1.5_min'],
  [3_600_000, false, '1_hr'],
  [86_400_000 * 2, false, '2_days'],
])('%d ms (higher resolution: %s) read %s', (ms, higherResolution, text) => {
  expect(withSpaces(millisToString(ms, higherResolution))).toBe(text);
});

test('a formatter keeps its precision and always separates number and unit', () => {
  expect(withSpaces(preciseMillisToString(1.005, 1))).toBe('1.0_ms');
  expect(withSpaces(formatMicroSecondsAsMillisFixedExpanded(2000))).toBe('2_milliseconds');
  expect(withSpaces(defineFormatter({style: 'percent'}).format(0.5))).toBe('50%');
});

test.each([
  [2500, 9000, '2,500ms'],
  [1500, 12_000, '1.5s'],
  [250_000, 299_000, '250s'],
  [50_000, 320_000, '0:50'],
  [300_000, 320_000, '5:00'],
  [3_800_000, 4_000_000, '1:03:20'],
  [54_000_000, 86_400_000, '15:00:00'],
])('%i ms on an axis of %i ms read %s', (ms, span, text) => {
  // Drops spacing on both sides, so these rows fix digits and units only.
  expect(axisMillisToString(ms, span).replace(/\s/g, '')).toBe(text.replace(/\s/g, ''));
});
