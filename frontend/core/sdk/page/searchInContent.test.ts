/*
 * Searches the same word in a fetched response and in the page's own document, which get their
 * text in different ways: one has a network request, the other has none.
 */
import {expect, test, vi} from 'vitest';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {ResourceTreeModel} from './ResourceTreeModel.ts';

test('a search in documents and responses finds letters with accents', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage({'index.html': '<p>Ein Café</p>', 'menu.json': '{"Tee": "Café"}'});
  await page.evaluate("fetch('menu.json').then(response => response.text())");
  // `waitUntil` returns the first truthy value, so this is the request itself, once it has
  // finished.
  const request = await vi.waitUntil(() => {
    const found = target.model(NetworkManager)?.requestForURL(`${page.origin}/menu.json`);
    return found?.finished && found;
  });
  const document = target.model(ResourceTreeModel)!.mainFrame!.resourceForURL(page.url)!;
  expect(document.request).toBeNull();
  for (const [content, line] of [
    [request, '{"Tee": "Café"}'],
    [document, '<p>Ein Café</p>'],
  ] as const) {
    // Case is ignored for the accented letter too: "É" finds "é". The expected array has one
    // element, so a second match would fail.
    for (const query of ['café', 'caf', 'É']) {
      expect(await content.searchInContent(query, false, false)).toMatchObject([{lineContent: line}]);
    }
  }
});
