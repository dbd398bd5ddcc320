/*
 * Checks the parts of the media panel that need no page: the formatters, the saved data of a
 * player and the arithmetic of the time window.
 */
import {expect, test} from 'vitest';
import {formatFileSize, formatKbps, formatTime} from './formatters.ts';
import {PlayerRecord} from './PlayerRecord.ts';
import {TimeWindowBounds} from './TimeWindowBounds.ts';

// Number() reads an empty text as 0 and accepts hexadecimal: 0xbbac is 48044, hence 48.04 kB.
// Hours don't wrap at a day, so 90061 seconds give 25 hours.
test.each([
  [formatFileSize, '', '0 bytes'],
  [formatFileSize, '999', '999 bytes'],
  [formatFileSize, '1000', '1.00 kB'],
  [formatFileSize, '1536000', '1.54 MB'],
  [formatFileSize, '0xbbac', '48.04 kB'],
  [formatKbps, '128999', '128 kbps'],
  [formatTime, '', '0:00'],
  [formatTime, '125.5', '00:02:05'],
  [formatTime, '90061', '25:01:01'],
  [formatTime, 'inf', 'inf'],
])('%o shows "%s" as "%s"', (format, value, text) => {
  expect(format(value)).toBe(text);
});

test('saved data hold the latest value of each property, and events as they were read', () => {
  const record = new PlayerRecord();
  record.onProperty({name: 'b', value: '1'});
  record.onProperty({name: 'a', value: '2'});
  record.onProperty({name: 'b', value: '3'});
  record.onEvent({timestamp: 10, value: '{"event":"kLoad","url":"a.mp4"}'});
  record.onEvent({timestamp: 10.25, value: 'no JSON'});
  record.onEvent({timestamp: 11, value: '{"nameless":1}'});
  // Comparing JSON text also checks the order of keys: b stays first although its value was set
  // again after a.
  expect(JSON.stringify(record.export())).toBe(
    JSON.stringify({
      properties: {b: '3', a: '2'},
      messages: [],
      events: [
        {timestamp: 10, value: {url: 'a.mp4'}, displayTimestamp: '0.000', event: 'kLoad'},
        {timestamp: 10.25, value: 'no JSON', displayTimestamp: '0.250'},
        {timestamp: 11, value: {nameless: 1}, displayTimestamp: '1.000'},
      ],
      errors: [],
    }),
  );
});

test('the window follows the end of the axis until the user looks at a part of it', () => {
  const bounds = new TimeWindowBounds();
  const shown = () => [bounds.low, bounds.high].map(Math.round);
  bounds.zoomIn(3, 0.5);
  expect(shown()).toEqual([0, 1000]);
  bounds.addMax(40_000);
  expect(shown()).toEqual([0, 41_000]);
  // This window is 35 seconds wide and ends at the end of the axis, so it still follows.
  bounds.setWindow(6000, 41_000);
  bounds.addMax(1000);
  expect(shown()).toEqual([6000, 42_000]);
  // Zooming around the middle moves the right end away from the end of the axis, which stops the
  // following.
  bounds.zoomIn(5, 0.5);
  const part = shown();
  expect(bounds.range).toBeCloseTo(36_000 / 1.1 ** 5);
  bounds.addMax(1000);
  expect(shown()).toEqual(part);
  // The zoom stops at 1000 ms, and two steps back give 1000 × 1.1² = 1210.
  bounds.zoomIn(100, 1);
  bounds.zoomOut(2, 1);
  expect(bounds.range).toBeCloseTo(1210);
  bounds.zoomOut(100, 0.5);
  expect(shown()).toEqual([0, 43_000]);
});
