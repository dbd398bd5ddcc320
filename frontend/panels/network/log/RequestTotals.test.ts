/*
 * Checks that the start time of the totals comes from the newest document request of the page,
 * even when an older one is updated last.
 */
import {expect, test} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {NetworkRequestNode} from './NetworkDataGridNode.ts';
import {RequestTotals} from './RequestTotals.ts';

test('times count from the latest document of the page, whichever changes last', () => {
  const url = 'https://shop.example/';
  const documentAt = (startTime: number) => {
    const request = {
      startTime,
      endTime: startTime + 1,
      transferSize: 0,
      resourceSize: 0,
      // The same address as the inspected one, and a target without a parent, make both requests
      // pass as documents of the page.
      url: () => url,
      resourceType: () => resourceTypes.Document,
      networkManager: {target: () => ({inspectedURL: () => url, parentTarget: () => null})},
      fromPrefetchCache: () => false,
      // Positive when this request started later, which is how the totals tell the newer document.
      identityCompare: (other: NetworkRequest) => startTime - other.startTime,
    };
    return {counted: null, isFilteredOut: false, request: () => request} as unknown as NetworkRequestNode;
  };
  const [first, second] = [documentAt(10), documentAt(20)];
  const totals = new RequestTotals();
  for (const node of [first, second, first]) {
    totals.update(node);
  }
  // The third update finds 20 - 10 > 0 and keeps the second document. The first node is counted
  // once, and the latest end is 20 + 1.
  expect([totals.baseTime, totals.maxEndTime, totals.all.count]).toEqual([20, 21, 2]);
});
