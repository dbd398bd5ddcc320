/*
 * Takes one download from its start to cancellation and checks that the only message box is a
 * warning.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {Downloads} from './Downloads.ts';

test('a file that could not be written is not reported as saved', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const tell = vi.fn();
  const downloads = new Downloads('/nowhere', tell);
  const askedAt = Date.now();
  downloads.began({guid: 'a', suggestedFilename: 'log.har'});
  await downloads.progressed({guid: 'a', state: 'inProgress'});
  // Moves the faked clock on, so `askedAt` matches only if it was taken in `began`, not at the
  // end.
  vi.advanceTimersByTime(5000);
  await downloads.progressed({guid: 'a', state: 'canceled'});
  expect(tell.mock.calls).toMatchObject([[{type: 'warning', message: '未能保存 log.har', askedAt}]]);
});
