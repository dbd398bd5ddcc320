import {expect, test, vi} from 'vitest';
import {Downloads} from './Downloads.ts';

test('a file that could not be written is not reported as saved', async () => {
  const tell = vi.fn();
  const downloads = new Downloads('/nowhere', tell);
  downloads.began({guid: 'a', suggestedFilename: 'log.har'});
  await downloads.progressed({guid: 'a', state: 'inProgress'});
  await downloads.progressed({guid: 'a', state: 'canceled'});
  expect(tell.mock.calls).toMatchObject([[{type: 'warning', message: '未能保存 log.har'}]]);
});
