/*
 * Checks both time axes with small numbers: how they grow, place and label requests, and how often
 * they tell of a change. `createRequest` builds requests without a backend and passes -1 for a
 * time that is unknown. Most tests feed such requests to a fresh calculator and compare its bounds
 * or percentages.
 */
import {expect, test, vi} from 'vitest';
import {secondsToString} from '#core/i18n/TimeUtilities.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import '#testing/locale.ts';
import {
  NetworkTimeBoundary,
  NetworkTransferDurationCalculator,
  NetworkTransferTimeCalculator,
} from './NetworkTimeCalculator.ts';

function createRequest(issueTime: number, responseReceivedTime: number, endTime: number): NetworkRequest {
  const request = NetworkRequest.createWithoutBackendRequest('1', 'https://shop.example/', '', null);
  request.setIssueTime(issueTime, issueTime);
  Object.assign(request, {responseReceivedTime, endTime});
  return request;
}

test('the axis of times takes in all requests and spans a tenth of a second at least', () => {
  const calculator = new NetworkTransferTimeCalculator();
  calculator.updateBoundaries(createRequest(10, 10.02, 10.05));
  // The end, 10.05, is less than 0.1 after the start, so the maximum becomes 10 + 0.1.
  expect(calculator.boundary()).toEqual(new NetworkTimeBoundary(10, 10.1));
  calculator.updateBoundaries(createRequest(9, -1, -1));
  calculator.updateBoundaries(createRequest(11, 12, 14));
  expect(calculator.boundary()).toEqual(new NetworkTimeBoundary(9, 14));
  // Without an end, the time of the response, 14.5, extends the axis.
  calculator.updateBoundaries(createRequest(11, 14.5, -1));
  expect(calculator.boundary()).toEqual(new NetworkTimeBoundary(9, 14.5));
  calculator.updateBoundariesForEventTime(15);
  expect(calculator.boundary()).toEqual(new NetworkTimeBoundary(9, 15));
  expect(calculator.formatValue(11)).toBe(secondsToString(2));

  calculator.setDisplayWidth(300);
  // The axis is 9 to 15: (11 - 9) / 6 * 300 = 100.
  expect(calculator.computePosition(11)).toBe(100);
  calculator.setWindow(new NetworkTimeBoundary(10, 12));
  // Now the window counts: (11 - 10) / 2 * 300 = 150. The label below still counts from 9, the
  // zero of the whole axis.
  expect(calculator.computePosition(11)).toBe(150);
  expect(calculator.formatValue(11)).toBe(secondsToString(2));
  calculator.reset();
  // The window outlives the reset and still gives 10, while the axis itself is unknown again.
  expect([calculator.minimumBoundary(), calculator.zeroTime()]).toEqual([10, -1]);
});

test('on the axis of durations every request starts at zero', () => {
  const calculator = new NetworkTransferDurationCalculator();
  calculator.updateBoundaries(createRequest(8, 9, 12));
  calculator.updateBoundaries(createRequest(20, -1, -1));
  // Ignored, since a time on the page's clock has no place among durations.
  calculator.updateBoundariesForEventTime(99);
  expect(calculator.boundary()).toEqual(new NetworkTimeBoundary(0, 4));
  // Against an axis of 4 s, the raw values are 200, 225 and 300 percent; taking off the start
  // leaves 0, 25 and 100.
  expect(calculator.computeBarGraphPercentages(createRequest(8, 9, 12))).toEqual({start: 0, middle: 25, end: 100});
  // An unknown response falls back to the start and an unknown end to the response, so nothing is
  // left after the subtraction.
  expect(calculator.computeBarGraphPercentages(createRequest(20, -1, -1))).toEqual({start: 0, middle: 0, end: 0});
});

test('a request that goes on is drawn up to the end of the axis', () => {
  const calculator = new NetworkTransferTimeCalculator();
  calculator.updateBoundaries(createRequest(10, 11, 20));
  // 15 is halfway between 10 and 20; unknown times count as 100.
  expect(calculator.computeBarGraphPercentages(createRequest(15, -1, -1))).toEqual({start: 50, middle: 100, end: 100});
});

test('labels tell latency, download and where a response came from', () => {
  const calculator = new NetworkTransferTimeCalculator();
  const request = createRequest(10, 11, 13);
  const [latency, download, total] = [1, 2, 3].map(seconds => secondsToString(seconds));
  const tooltip = `${latency} latency, ${download} download (${total} total)`;
  expect(calculator.computeBarGraphLabels(request)).toEqual({left: latency, right: download, tooltip});
  request.setFromDiskCache();
  expect(calculator.computeBarGraphLabels(request).tooltip).toBe(`${tooltip} (from cache)`);
});

test('a burst of changes is told once, later', async () => {
  const calculator = new NetworkTransferTimeCalculator();
  const changed = vi.fn();
  calculator.addEventListener('BoundariesChanged', changed);
  // Each round moves the maximum, but all ten run in one task, before the scheduled event can
  // fire.
  for (let time = 0; time < 10; time++) {
    calculator.updateBoundaries(createRequest(time, time + 1, time + 2));
  }
  expect(changed).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(changed).toHaveBeenCalled());
  // Gives a second event the time to arrive, which the count below would then reveal.
  await new Promise(resolve => setTimeout(resolve, 10));
  expect(changed).toHaveBeenCalledOnce();
});
