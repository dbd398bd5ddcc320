/*
 * Tests the emulation model in two ways: against a real page, whose own scripts show whether an
 * emulation works, and against a recording peer, which shows the commands that were sent and their
 * order. The remaining tests convert user input for locations and orientations to stored text.
 * Settings and models are set up anew before each test, and must be there before a target is
 * created.
 */
import {beforeEach, expect, test} from 'vitest';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {DeviceOrientation} from './DeviceOrientation.ts';
import {EmulationModel} from './EmulationModel.ts';
import {Location} from './Location.ts';

beforeEach(() => {
  // Set before a target exists, so the first check in the page test proves that a model also
  // applies values it finds, not just later changes.
  createSettings({'emulated-css-media-feature-prefers-reduced-motion': 'reduce'});
  registerModels();
});

test('a page follows the settings', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<p id="a"><script>a.onclick = () => { a.title += 1 }</script>',
  });
  const matches = (query: string) => `matchMedia('${query}').matches`;
  await expect.poll(() => page.evaluate(matches('(prefers-reduced-motion)'))).toBe(true);
  // A proof must become true with the value and false again with the initial one. For disabled
  // scripts, a click must leave the title empty; otherwise the handler makes it "1".
  const cases: Array<[setting: string, value: unknown, proof: string]> = [
    ['emulated-css-media', 'print', matches('print')],
    ['emulate-auto-dark-mode', true, matches('(prefers-color-scheme: dark)')],
    ['emulation.touch', 'force', 'navigator.maxTouchPoints === 1'],
    ['java-script-disabled', true, '(a.title = "", a.click(), a.title === "")'],
  ];
  for (const [name, value, proof] of cases) {
    const setting = moduleSetting(name);
    const initial = setting.get();
    setting.set(value);
    await expect.poll(() => page.evaluate(proof), {message: name}).toBe(true);
    setting.set(initial);
    await expect.poll(() => page.evaluate(proof), {message: name}).toBe(false);
  }

  const model = target.model(EmulationModel)!;
  await expect(model.emulateLocation(new Location(0, 0, 'No/Where', '', false))).rejects.toMatchObject({
    type: 'emulation-set-timezone',
  });
  // Tokyo is 9 hours ahead of UTC, and the offset counts from local time to UTC: -9 × 60 = -540.
  await model.emulateLocation(new Location(35, 139, 'Asia/Tokyo', 'ja-JP', false));
  expect(await page.evaluate('[new Date().getTimezoneOffset(), Intl.NumberFormat().resolvedOptions().locale]')).toEqual(
    [-540, 'ja-JP'],
  );
});

test('touch is sent only when it changes, and picking an element switches it off', async () => {
  const {target, peer} = createTarget();
  peer.on('DOM.getDocument', {root: {nodeId: 1, nodeType: 9, nodeName: '#document'}});
  const model = target.model(EmulationModel)!;
  await model.emulateTouch(true, true);
  await model.emulateTouch(true, true);
  await model.emulateTouch(true, false);
  await model.overlayModel()?.setInspectMode('searchForNode');
  // Sends nothing yet, as picking still keeps touch off. The override shows when picking ends, as
  // the last "mobile".
  await model.overrideEmulateTouch(true);
  await model.overlayModel()?.setInspectMode('none');
  await peer.settled();
  const sent = peer
    .sent('Emulation.setEmitTouchEventsForMouse')
    .map(({enabled, configuration}) => enabled && configuration);
  expect(sent).toEqual(['mobile', 'desktop', false, 'mobile']);
});

test('processor pressure enables its source once', () => {
  const {peer} = createTarget();
  for (const state of ['fair', 'serious', 'none']) {
    moduleSetting('emulation.cpu-pressure').set(state);
  }
  // The request that switches the source has no state, so its `enabled` flag is listed instead.
  const sent = peer.requests
    .filter(({method}) => method.includes('Pressure'))
    .map(({params}) => params?.state ?? params?.enabled);
  expect(sent).toEqual([true, 'fair', 'serious', false]);
});

test.each([
  ['90', '-180', '90@-180:UTC:en:'],
  ['+.5', '10', '0.5@10:UTC:en:'],
  ['90.5', '10', '-1@10:UTC:en:'],
  ['1e1', '5.', undefined],
  ['', '', undefined],
])('a position of %j and %j is stored as %s', (latitude, longitude, stored) => {
  // A latitude of 90.5 is beyond the limit and becomes -1, while the longitude is kept.
  const location = Location.parseUserInput(latitude, longitude, 'UTC', 'en');
  expect(location?.toSetting()).toBe(stored);
  expect(Location.parseSetting(stored ?? '')).toEqual(location ?? new Location(0, 0, '', '', false));
});

test('an angle at the upper end of its range is refused', () => {
  // 360 is excluded and becomes -1; -180 is the lowest beta allowed.
  expect(DeviceOrientation.parseUserInput('360', '-180', '89.5')?.toSetting()).toBe(
    '{"alpha":-1,"beta":-180,"gamma":89.5}',
  );
});
