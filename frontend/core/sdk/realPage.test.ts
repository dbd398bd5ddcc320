import {expect, test, vi} from 'vitest';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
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
