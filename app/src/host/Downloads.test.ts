import {expect, onTestFinished, test, vi} from 'vitest';
import {Downloads} from './Downloads.ts';

test.each([
  [0, false],
  [5000, true],
])('a file that could not be written is not reported as saved; after %s ms, unasked: %s', async (ms, isUnasked) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const tell = vi.fn();
  const downloads = new Downloads('/nowhere', tell);
  downloads.began({guid: 'a', suggestedFilename: 'log.har'});
  await downloads.progressed({guid: 'a', state: 'inProgress'});
  vi.advanceTimersByTime(ms);
  await downloads.progressed({guid: 'a', state: 'canceled'});
  expect(tell.mock.calls).toMatchObject([[{type: 'warning', message: '未能保存 log.har', isUnasked}]]);
});
