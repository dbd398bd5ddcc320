/*
 * Tests the manager in two ways: against a real page whose worker is installed and removed, and
 * against a fake peer that emits protocol events by hand. The first has to wait for the browser's
 * reports, while the second can check the events right after each call.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {attachToPage, childTarget} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {ServiceWorkerManager} from './ServiceWorkerManager.ts';

// Must come before a target is made, because the manager's constructor uses Settings.instance().
beforeEach(() => {
  createSettings();
  registerModels();
});

test('follows a real worker from its installation to its removal, and labels its context', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<p>',
    'sw.js': 'oninstall = e => e.addRoutes({condition: {requestMethod: "post"}, source: "network"})',
  });
  const manager = target.model(ServiceWorkerManager) as ServiceWorkerManager;
  // The empty callback drops the registration object, so that evaluate gets undefined as its
  // result.
  await page.evaluate("navigator.serviceWorker.register('sw.js').then(() => {})");
  const version = await vi.waitUntil(() => [...manager.registrations().values()][0]?.versionsByMode().get('active'));
  const worker = await childTarget(target, Type.ServiceWorker);
  await vi.waitFor(() =>
    expect(worker.model(RuntimeModel)?.executionContexts()[0]?.label()).toBe(`sw.js #${version.id} (activated)`),
  );
  expect(version.routerRules).toMatchObject([
    {condition: expect.stringContaining('POST'), source: expect.stringContaining('network')},
  ]);

  // The worker is still active, so the registration leaves the map only after later reports. The
  // last check asks the page itself.
  manager.deleteRegistration(version.registration.id);
  await vi.waitUntil(() => manager.registrations().size === 0);
  expect(await page.evaluate('navigator.serviceWorker.getRegistrations().then(all => all.length)')).toBe(0);
});

test('a failed registration stays with its errors until it is deleted, and a batch is announced once', () => {
  const {target, peer} = createTarget();
  const manager = target.model(ServiceWorkerManager) as ServiceWorkerManager;
  const events: string[] = [];
  for (const name of ['RegistrationUpdated', 'RegistrationDeleted'] as const) {
    manager.addEventListener(name, () => events.push(name));
  }
  const dead = {registrationId: '1', scriptURL: 'https://a.test/sw.js', runningStatus: 'stopped', status: 'redundant'};
  // Registration 1 is not known yet, so this version is dropped and not kept for later.
  peer.emit('ServiceWorker.workerVersionUpdated', {versions: [{...dead, versionId: 'early'}]});
  peer.emit('ServiceWorker.workerRegistrationUpdated', {
    registrations: [{registrationId: '1', scopeURL: 'https://a.test/', isDeleted: false}],
  });
  peer.emit('ServiceWorker.workerErrorReported', {errorMessage: {registrationId: '1', errorMessage: 'boom'}});
  peer.emit('ServiceWorker.workerVersionUpdated', {versions: ['a', 'b'].map(versionId => ({...dead, versionId}))});
  // One event is for the registration and one for the batch of two versions. The error has an
  // event of its own, which isn't recorded here.
  expect(events).toEqual(['RegistrationUpdated', 'RegistrationUpdated']);
  expect(manager.findVersion('early')).toBeNull();

  // Both versions are stopped and redundant, so the registration goes at once and no command is
  // sent.
  manager.deleteRegistration('1');
  expect(events.at(-1)).toBe('RegistrationDeleted');
  expect(peer.sent('ServiceWorker.unregister')).toEqual([]);
});
