/*
 * Tests the audit controller against a real page: which obstacle it reports, and whether a
 * cancelled run leaves the page usable. The tests cancel at chosen moments by waiting for an event
 * or a phase, not for a time. Errors of runs still in progress are caught into values at once, so
 * that a rejection during other awaits isn't reported as unhandled.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {Presets, RuntimeSettings} from './auditSettings.ts';
import {AuditCancelledError, DuzovirariController} from './DuzovirariController.ts';
import {ProtocolService} from './DuzovirariProtocolService.ts';

beforeEach(() => {
  setUpPage();
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  registerModels();
});

/**
 * Changing a setting makes the controller recompute synchronously, so a test can check the text in
 * the next line.
 */
const set = (name: string, value: string | boolean) =>
  RuntimeSettings.find(({setting}) => setting.name === `duzovirari.${name}`)!.setting.set(value);

test('says why a page cannot be audited, the weightiest reason first', async () => {
  const {page} = await attachToPage({'index.html': '<p>Shop</p>'});
  const controller = new DuzovirariController(new ProtocolService());
  const texts: string[] = [];
  controller.addEventListener('PageAuditabilityChanged', ({data}) => texts.push(data.helpText));
  controller.recomputePageAuditability();
  expect(texts.at(-1)).toBe('');

  await page.evaluate('location = "about:blank"');
  // The new address arrives as an event after the page has moved, so this has to wait, unlike the
  // settings below.
  await vi.waitUntil(() => texts.at(-1)?.startsWith('Can only audit'));
  // The address matters for a navigation run alone, so the same blank page can now be audited.
  set('mode', 'snapshot');
  expect(texts.at(-1)).toBe('');
  moduleSetting('java-script-disabled').set(true);
  expect(texts.at(-1)).toMatch(/^JavaScript is disabled/);
  // JavaScript is still disabled here. The missing category outweighs it, which shows the order of
  // the reasons.
  for (const {setting} of Presets) {
    setting.set(false);
  }
  expect(texts.at(-1)).toMatch(/^At least one category/);
});

test.each(['navigation', 'timespan'])(
  'a %s run that is cancelled while it starts leaves nothing behind',
  async mode => {
    const {target} = await attachToPage({'index.html': '<p>Shop</p>'});
    set('mode', mode);
    const controller = new DuzovirariController(new ProtocolService());
    // Listens before the start, or the event could be missed. Targets are suspended while the run
    // attaches, so the cancellation lands in the middle of the start.
    const attaches = TargetManager.instance().once('SuspendStateChanged');
    const start = controller.startDuzovirari().catch(error => error);
    await attaches;
    await controller.cancelDuzovirari();
    expect(await start).toBeInstanceOf(AuditCancelledError);
    expect(TargetManager.instance().allTargetsSuspended()).toBe(false);
    expect(controller.getCurrentRun()).toBeNull();
    // An answer from the page shows that its target works again and isn't just marked as resumed.
    expect((await target.runtimeAgent().invoke_evaluate({expression: '6 * 7'})).result.value).toBe(42);
    await expect(controller.collectDuzovirariResults()).rejects.toThrow('Duzovirari is not started');
  },
);

test('a page that is stuck while it is examined works again after the run is cancelled', async () => {
  const {page} = await attachToPage({'index.html': '<p>Shop</p>'});
  set('mode', 'snapshot');
  const service = new ProtocolService();
  const controller = new DuzovirariController(service);
  const gathers = new Promise<void>(resolve => {
    service.registerStatusCallback(phase => phase === 'gathering' && resolve());
  });
  await controller.startDuzovirari();
  const run = controller.collectDuzovirariResults().catch(error => error);
  await gathers;
  // The endless loop starts from a timer, so this evaluation can return first. Run directly, it
  // would block the test too.
  await page.evaluate('void setTimeout(() => { for (;;); })');
  await controller.cancelDuzovirari();
  expect(await run).toBeInstanceOf(AuditCancelledError);
  // Would get no answer if the loop were still running.
  expect(await page.evaluate('6 * 7')).toBe(42);
});
