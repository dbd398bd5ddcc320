/*
 * Checks against a real page that the time is announced after the players that existed before the
 * model was enabled, even while a script blocks the page.
 */
import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {MediaDomainModel} from './MediaDomainModel.ts';

test('the time follows the players from before, also if the page is busy', async () => {
  createSettings();
  registerModels();
  MediaDomainModel.ensureRegistered();
  const {target, page} = await attachToPage({'index.html': '<audio src="sound.wav"></audio>'});
  const model = target.model(MediaDomainModel)!;
  const reported: string[] = [];
  model.addEventListener('PlayersCreated', () => reported.push('players'));
  model.addEventListener('TimeReported', () => reported.push('time'));
  // Waits from before the script starts, so that its log call cannot be missed.
  const isBusy = target.model(RuntimeModel)!.once('ConsoleAPICalled');
  // Logs first and then spins for one second. It is not awaited here, so the model is enabled in
  // the middle of it.
  const work = page.evaluate("console.log('busy'); for (const end = Date.now() + 1000; Date.now() < end; );");
  await isBusy;
  model.ensureEnabled();
  await work;
  await vi.waitUntil(() => reported.includes('time'));
  expect(reported).toEqual(['players', 'time']);
});
