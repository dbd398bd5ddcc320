/*
 * Runs screen capture against a real page. One test stacks two screencasts and stops them in and
 * out of turn; the other compares screenshots taken before and during a highlight.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {ScreenCaptureModel} from './ScreenCaptureModel.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('the newest screencast is served, then the one before; stopping out of turn changes nothing', async () => {
  // The script changes the page every 30 ms, so that new frames keep coming.
  const {target} = await attachToPage({
    'index.html': '<p id="a"></p><script>setInterval(() => a.append("x"), 30)</script>',
  });
  const model = target.model(ScreenCaptureModel)!;
  let latest = '';
  const start = (format: 'png' | 'jpeg') =>
    model.startScreencast(
      format,
      50,
      100,
      100,
      1,
      data => {
        // Four Base64 characters hold the first three bytes, enough to tell the formats apart:
        // "iVBO" starts a PNG, "/9j/" a JPEG.
        latest = `${format} ${data.slice(0, 4)}`;
      },
      () => {},
    );
  const first = await start('png');
  await vi.waitUntil(() => latest === 'png iVBO');
  const second = await start('jpeg');
  expect(() => model.stopScreencast(first)).toThrow(
    'Trying to stop a screencast operation that is not being served right now.',
  );
  await vi.waitUntil(() => latest === 'jpeg /9j/');
  model.stopScreencast(second);
  await vi.waitUntil(() => latest === 'png iVBO');
  model.stopScreencast(first);
  expect(() => model.stopScreencast(first)).toThrow('There is no screencast operation to stop.');
});

test('a screenshot leaves the highlight out', async () => {
  const {target, page} = await attachToPage({'index.html': '<p id="a">Text</p>'});
  const model = target.model(ScreenCaptureModel)!;
  const clip = {x: 0, y: 0, width: 60, height: 40, scale: 1};
  const plain = await model.captureScreenshot('png', 100, 'fromClip', clip);
  // A PNG has its width at byte 16, after the signature (8 bytes) and the length and type of the
  // first chunk (4 each).
  expect(Buffer.from(plain!, 'base64').readUInt32BE(16)).toBe(60);
  const asSeen = async () => JSON.stringify(await page.send('Page.captureScreenshot'));
  const before = await asSeen();
  (await nodeOf(target, 'a')).highlight();
  // Waits until the highlight is really drawn. Otherwise the last comparison could succeed because
  // there was nothing to hide yet.
  await expect.poll(async () => (await asSeen()) !== before).toBe(true);
  expect(await model.captureScreenshot('png', 100, 'fromClip', clip)).toBe(plain);
});
