import {expect, test, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {NetworkLog} from './NetworkLog.ts';

test('"Preserve log" also keeps what a page has received, when the page goes and its frames with it', async () => {
  createSettings();
  registerModels();
  const frame = "<script>fetch('stock.json').then(response => response.text())</script>";
  const {page} = await attachToPage({
    'index.html': '',
    'frame.html': frame,
    'stock.json': '{"tea": 3}',
    'nothing.txt': '',
    'next.html': '<p id="next">Next</p>',
  });
  const log = NetworkLog.instance();
  const received = () => log.requests().filter(request => request.finished && request.url().endsWith('stock.json'));
  await page.evaluate(`(async () => {
    await fetch('nothing.txt').then(response => response.text());
    await fetch('stock.json').then(response => response.text());
  })()`);
  await vi.waitUntil(() => received().length === 1);
  Settings.instance().moduleSetting('network-log.preserve-log').set(true);
  await page.evaluate(
    `void document.body.append(Object.assign(document.createElement('iframe'), {src: '${page.otherOrigin}/frame.html'}))`,
  );
  await vi.waitUntil(() => received().length === 2);
  await page.evaluate(`void setTimeout(() => location.assign('${page.otherOrigin}/next.html'))`);
  await vi.waitUntil(() => received().every(({preserved}) => preserved));
  for (const request of received()) {
    expect(ContentData.textOr(await request.requestContentData(), null)).toBe('{"tea": 3}');
    expect(await request.searchInContent('tea', false, false)).toHaveLength(1);
  }
  const empty = log.requestForURL(`${page.origin}/nothing.txt`)!;
  expect(ContentData.textOr(await empty.requestContentData(), null)).toBe('');
});
