/*
 * Checks how runtimes are grouped by isolate, when the heap is polled and how the trend is fitted.
 * The RuntimeModel defined here answers from isolateIds and usedSize, so a test controls which
 * targets share an isolate and how large the heap is. The observer writes its callbacks to log as
 * short strings. The clock is faked, so polling advances only when a test moves the time.
 */
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {createTarget} from '#testing/targets.ts';
import {type Isolate, IsolateManager, MemoryTrend, PollIntervalMs} from './IsolateManager.ts';

let log: string[];
/**
 * Isolate ids by target id. A promise keeps the request open until the test answers it.
 */
let isolateIds: Record<string, string | Promise<string>>;
let usedSize: number | null;

class RuntimeModel extends SDKModel {
  static readonly modelName = 'RuntimeModel';
  async isolateId(): Promise<string> {
    return await isolateIds[this.target().id()];
  }
  async heapUsage(): Promise<object | null> {
    return usedSize === null ? null : {usedSize, totalSize: 0, backingStorageSize: 5};
  }
}

const observer = {
  // '+' stands for added, '-' for removed and '~' for changed. The number is the count of runtimes
  // at that moment.
  isolateAdded: (isolate: Isolate) => log.push(`+${isolate.id()} ${isolate.models.size}`),
  isolateRemoved: (isolate: Isolate) => log.push(`-${isolate.id()}`),
  isolateChanged: (isolate: Isolate) => log.push(`~${isolate.id()} ${isolate.models.size}`),
};

let manager: IsolateManager;

beforeEach(() => {
  // The clock is faked before the manager is created, so that the poll timer and the start times
  // of the trends follow it.
  vi.useFakeTimers();
  log = [];
  usedSize = 100;
  SDKModel.registeredModels.clear();
  SDKModel.register(RuntimeModel, {capabilities: 0, autostart: true});
  manager = IsolateManager.instance({forceNew: true});
});
afterEach(() => vi.useRealTimers());

/**
 * Advancing by 0 ms lets pending promises finish without reaching the next poll.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

test('runtimes of one isolate are one entry', async () => {
  isolateIds = {a: 'I', b: 'I', c: '', d: 'J'};
  manager.observeIsolates(observer);
  expect(() => manager.observeIsolates(observer)).toThrow('Observer can only be registered once');
  const targets = ['a', 'b', 'c', 'd'].map(id => createTarget({id}).target);
  await settle();
  targets[0].dispose('');
  targets[1].dispose('');
  targets[2].dispose('');
  // 'b' joins the entry of 'a', and 'c' has no isolate id and leaves no trace. Removing 'a' is a
  // change, because 'b' remains; removing 'b' ends the entry.
  expect(log).toEqual(['+I 1', '~I 2', '+J 1', '~I 1', '-I']);
  expect([...manager.isolates()].map(isolate => isolate.id())).toEqual(['J']);
});

test('a runtime that is removed during the request leaves no entry', async () => {
  let answer = (_id: string) => {};
  isolateIds = {a: new Promise(resolve => (answer = resolve))};
  manager.observeIsolates(observer);
  const {target} = createTarget({id: 'a'});
  target.dispose('');
  // The answer comes when the manager has already forgotten the model.
  answer('I');
  await settle();
  expect(log).toEqual([]);
});

test('the heap is watched from the first observer on', async () => {
  isolateIds = {a: 'I'};
  createTarget({id: 'a'});
  await settle();
  const changed = vi.fn();
  manager.addEventListener('MemoryChanged', changed);
  await vi.advanceTimersByTimeAsync(PollIntervalMs * 3);
  expect(changed).not.toHaveBeenCalled();

  manager.observeIsolates(observer);
  await settle();
  const [isolate] = manager.isolates();
  expect(isolate.usedHeapSize()).toBe(105);
  usedSize = 100 + PollIntervalMs;
  await vi.advanceTimersByTimeAsync(PollIntervalMs);
  // The size went from 105 to 2,105 bytes within 2,000 ms, which is 1 byte per millisecond.
  expect(isolate.usedHeapSizeGrowRate()).toBeCloseTo(1);
  usedSize = null;
  await vi.advanceTimersByTimeAsync(PollIntervalMs);
  // The poll without an answer adds neither an event nor a sample.
  expect(changed).toHaveBeenCalledTimes(2);
  expect(isolate.samplesCount()).toBe(2);
});

describe('the trend', () => {
  test('needs two samples and forgets the oldest', () => {
    // The capacity is cut to 3, so the fourth sample pushes out the outlier 1000 at time 0. The
    // remaining points lie on a line with the slope 2.
    const trend = new MemoryTrend(3.9);
    trend.add(1000, 0);
    expect(trend.fitSlope()).toBe(0);
    for (const x of [1, 2, 3]) {
      trend.add(2 * x, x);
    }
    expect([trend.count(), trend.fitSlope()]).toEqual([3, 2]);
    trend.reset();
    expect(trend.count()).toBe(0);
  });
});
