/*
 * Replaces the same range with a short and with a very long list of items, and expects equal
 * contents and a single event, whichever way the model stores them.
 */
import {expect, it} from 'vitest';
import {Events, type ItemsReplacedEvent, ListModel} from './ListModel.ts';

it.each([10_000, 3])('announces a replacement by %s items as one', count => {
  const model = new ListModel([1, 2, 3, 4]);
  const changes: Array<ItemsReplacedEvent<number>> = [];
  model.addEventListener(Events.ItemsReplaced, ({data}) => changes.push(data));
  const items = Array.from({length: count}, (_, index) => index + 10);
  expect(model.replaceRange(1, 3, items)).toEqual([2, 3]);
  expect(model.slice()).toEqual([1, ...items, 4]);
  expect(changes).toEqual([{index: 1, removed: [2, 3], inserted: count}]);
});
