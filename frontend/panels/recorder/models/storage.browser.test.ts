/*
 * Tests the stores for recordings and screenshots, and the scaling of pictures, with a browser's
 * own database and canvas. The stores are created anew with forceNew, but what the database holds
 * can outlast an instance, hence the clearing before screenshots are counted.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {SettingsStorage} from '#core/common/settings/SettingsStorage.ts';
import {setUpPage} from '#testing/page.ts';
import {RecordingStorage} from './RecordingStorage.ts';
import type {UserFlow} from './Schema.ts';
import {ScreenshotStorage} from './ScreenshotStorage.ts';
import {resizeScreenshot} from './ScreenshotUtils.ts';

const flow = (title: string): UserFlow => ({title, steps: []});

beforeEach(() => setUpPage());

it('keeps recordings in the order of saving', async () => {
  const storage = RecordingStorage.instance({forceNew: true});
  // Both calls run at once, and neither may overwrite the entry of the other.
  const [a, b] = await Promise.all([storage.saveRecording(flow('a')), storage.saveRecording(flow('b'))]);
  await storage.updateRecording(a.storageName, flow('c'));
  expect(storage.getRecordings()).toEqual([{...a, flow: flow('c')}, b]);
  await storage.deleteRecording(a.storageName);
  // Deleting what is gone already must do no harm.
  await storage.deleteRecording(a.storageName);
  expect(storage.getRecordings()).toEqual([b]);
  await expect(storage.updateRecording(a.storageName, flow(''))).rejects.toThrow('No recording is found');
});

it('loses no recording when the storage is full', async () => {
  let isFull = false;
  const texts: Record<string, string> = {};
  // The object behind the settings. While isFull is set, each write to it throws, as a full
  // storage does.
  const entries = new Proxy(texts, {
    set(target, name, value) {
      if (isFull) {
        throw new Error('QuotaExceededError');
      }
      return Reflect.set(target, name, value);
    },
  });
  const read = {register() {}, set() {}, remove() {}, clear() {}, get: async (name: string) => texts[name]};
  const none = new SettingsStorage({});
  Settings.instance({
    forceNew: true,
    globalStorage: new SettingsStorage(entries, read),
    localStorage: none,
    syncedStorage: none,
  });
  const storage = RecordingStorage.instance({forceNew: true});
  await storage.saveRecording(flow('a'));
  // The next two saves can't be written, so the texts still hold just a. The save of d has to
  // bring them along.
  isFull = true;
  await storage.saveRecording(flow('b'));
  await storage.saveRecording(flow('c'));
  isFull = false;
  await storage.saveRecording(flow('d'));
  expect(JSON.parse(texts['recorder-recordings-ng']).map((entry: {flow: UserFlow}) => entry.flow.title)).toEqual([
    'a',
    'b',
    'c',
    'd',
  ]);
});

it('drops the screenshots that were not used for longest, but never the newest', async () => {
  const storage = ScreenshotStorage.instance({forceNew: true, sizeLimit: 10});
  await storage.clear();
  const kept = async () => {
    const places: Array<[string, number]> = [
      ['a', 0],
      ['a', 1],
      ['b', 0],
    ];
    const found: Array<string | null> = [];
    for (const [name, index] of places) {
      found.push(await storage.getScreenshotForSection(name, index));
    }
    return found;
  };
  await storage.storeScreenshotForSection('a', 0, '1234');
  await storage.storeScreenshotForSection('a', 1, '12345');
  // Reading counts as use: after it, a 1 is the one that was not used for longest.
  expect(await storage.getScreenshotForSection('a', 0)).toBe('1234');
  // 4 + 5 + 6 characters exceed the limit of 10. Without the 5 of a 1, the rest fits exactly.
  await storage.storeScreenshotForSection('b', 0, '123456');
  expect(await kept()).toEqual(['1234', null, '123456']);
  // Alone it is five times the limit, but the newest stays while the others go.
  await storage.storeScreenshotForSection('a', 1, 'x'.repeat(50));
  expect(await kept()).toEqual([null, 'x'.repeat(50), null]);
  await storage.storeScreenshotForSection('b', 0, 'y');
  await storage.deleteScreenshotsForRecording('a');
  expect(await kept()).toEqual([null, null, 'y']);
});

it('shows nothing where screenshots cannot be stored', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // Fails once, for the first attempt to open the database.
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new Error('not here');
  });
  const storage = ScreenshotStorage.instance({forceNew: true});
  expect(await storage.getScreenshotForSection('a', 0)).toBeNull();
  expect(warn).toHaveBeenCalledOnce();
});

// 320 wide is halved, so 200 becomes 100. 80 wide is doubled, so 400 becomes 800 and is cut at
// 240.
it.each([
  [320, 200, 160, 100],
  [80, 400, 160, 240],
])('scales a screenshot of %i by %i to %i by %i', async (width, height, ...expected) => {
  const canvas = Object.assign(document.createElement('canvas'), {width, height});
  const image = new Image();
  image.src = await resizeScreenshot(canvas.toDataURL());
  await image.decode();
  expect([image.naturalWidth, image.naturalHeight]).toEqual(expected);
});
