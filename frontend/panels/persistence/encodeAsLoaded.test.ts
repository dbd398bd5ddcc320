/*
 * Checks on real pages that encodeAsLoaded restores the bytes of unchanged texts and picks the
 * right charset for edited ones. Both tests run with and without a reload after attaching, because
 * the charset may come from a request or from the frame's document.
 */
import {expect, test, vi} from 'vitest';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {encodeForPage} from '#models/persistence/encodeForPage.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {encodeAsLoaded} from './encodeAsLoaded.ts';

const bytesOf = async (blob?: Blob) => blob && Buffer.from(await blob.arrayBuffer());
const latin = (text: string) => Buffer.from(text, 'latin1');
/**
 * The sizes are what sets the encodings apart. The text of latin.js takes 6 bytes in latin1 but 7
 * in UTF-8, that of utf8.js takes 4 in UTF-8 but 3 in latin1, and marked.js has 3 bytes of mark
 * before 5 of ASCII.
 */
const FILES = {
  'index.html': latin(
    '<meta charset="latin1">\r\n\xe9<link rel="stylesheet" href="utf8.css">' +
      ['latin.js', 'utf8.js', 'marked.js'].map(name => `<script src="${name}"></script>`).join(''),
  ),
  'latin.js': latin('"caf\xe9"'),
  'utf8.js': Buffer.from('"é"'),
  'marked.js': Buffer.from('\ufeff"tea"'),
  'utf8.css': Buffer.from('/* © */'),
};

test.each([false, true])(
  'texts get the bytes back that the page has loaded (inspected before: %s)',
  async isReloaded => {
    createSettings();
    registerModels();
    const {page} = await attachToPage(FILES, {path: '/index.html'});
    const find = (name: string) => ResourceTreeModel.resourceForURL(new URL(name, page.url).href);
    // The reload happens while attached, and the wait ensures that every resource has a finished
    // request, which encodeAsLoaded asks for the charset first.
    if (isReloaded) {
      await page.send('Page.reload');
      await vi.waitUntil(() => Object.keys(FILES).every(name => find(name)?.request?.finished));
    }
    for (const [name, bytes] of Object.entries(FILES)) {
      const resource = await vi.waitUntil(() => find(name));
      const text = ContentData.textOr(await resource.requestContentData(), '');
      expect(await bytesOf(await encodeAsLoaded(resource, text)), name).toEqual(bytes);
    }
    // The edited script would take 7, 8 or 11 bytes in the encodings tried, never the 6 that were
    // loaded, so there is no answer. An edited document falls back to the charset of its page
    // instead, where "é" is the single byte e9.
    expect(await encodeAsLoaded(find('latin.js')!, '"cafés"')).toBeUndefined();
    expect(await bytesOf(await encodeAsLoaded(find('index.html')!, 'cafés'))).toEqual(latin('caf\xe9s'));
  },
);

test.each([
  ['gbk', '茶', true],
  ['gbk', '茶', false],
  ['windows-1251', 'чай', false],
])('an edited sheet keeps its charset %s, that of its page', async (charset, text, isReloaded) => {
  createSettings();
  registerModels();
  const css = `/* ${text} */`;
  const encode = async (css: string) => Buffer.from(await encodeForPage(css, 'Stylesheet', charset)!.arrayBuffer());
  const {page} = await attachToPage({
    'index.html': Buffer.from(`<meta charset="${charset}"><link rel="stylesheet" href="a.css">`),
    'a.css': await encode(css),
  });
  const find = () => ResourceTreeModel.resourceForURL(new URL('a.css', page.url).href);
  if (isReloaded) {
    await page.send('Page.reload');
    await vi.waitUntil(() => find()?.request?.finished);
  }
  const resource = await vi.waitUntil(find);
  const shown = ContentData.textOr(await resource.requestContentData(), '');
  // The expected bytes come from the same encodeForPage, so this tests which charset is chosen,
  // not how a character outside it, such as the emoji in windows-1251, gets written.
  expect(await bytesOf(await encodeAsLoaded(resource, `${shown}a{content:"🍵"}`))).toEqual(
    await encode(`${css}a{content:"🍵"}`),
  );
});
