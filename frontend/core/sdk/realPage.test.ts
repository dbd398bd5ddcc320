import {expect, test, vi} from 'vitest';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {attachToPage, childTarget} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {registerModels} from './registerModels.ts';

const logged = (target: Target) => (target.model(ConsoleModel)?.messages() ?? []).map(({messageText}) => messageText);

test('a real page, its frame from another site and its worker each have a target with their own messages', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('basic');
  const [frame, worker] = await Promise.all([childTarget(target, Type.FRAME), childTarget(target, Type.Worker)]);
  await page.evaluate('order()');
  await vi.waitFor(() =>
    expect([target, frame, worker].map(logged)).toEqual([
      expect.arrayContaining(['page ready', 'page ordered']),
      ['frame ready', 'frame ordered'],
      expect.arrayContaining(['worker ordered']),
    ]),
  );
  expect(frame.inspectedURL()).toBe(`${page.otherOrigin}/frame.html`);
});

test('the headers of an empty response are not counted as its body', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('basic');
  await page.evaluate("fetch('missing').then(() => {})");
  await vi.waitFor(() => {
    const request = target.model(NetworkManager)?.requestForURL(`${page.origin}/missing`);
    expect([request?.finished, request?.transferSize, request?.resourceSize]).toEqual([true, expect.any(Number), 0]);
    expect(request?.transferSize).toBeGreaterThan(0);
  });
});

test('the document and an image that the page also fetches stay what they are', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage('audits');
  await page.evaluate('Promise.all(["", "picture.png"].map(url => fetch(url))).then(() => {})');
  const frame = target.model(ResourceTreeModel)!.mainFrame!;
  const typesOf = (url: string) =>
    frame
      .resources()
      .filter(resource => resource.url === url)
      .map(resource => resource.resourceType().name());
  const urls = [`${page.origin}/`, `${page.origin}/picture.png`];
  await vi.waitFor(() =>
    expect(urls.map(typesOf)).toEqual([
      ['document', 'fetch'],
      ['image', 'fetch'],
    ]),
  );
  expect(urls.map(url => frame.resourceForURL(url)?.resourceType().name())).toEqual(['document', 'image']);
});
