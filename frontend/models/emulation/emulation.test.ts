import {expect, test} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {createSettings} from '#testing/settings.ts';
import {DeviceModeModel} from './DeviceModeModel.ts';
import {EmulatedDevice} from './EmulatedDevice.ts';
import {EmulatedDevicesList} from './EmulatedDevicesList.ts';
import {calculateFitScale} from './geometry.ts';
import {standardDevices} from './standardDevices.ts';

const SCREEN = {'device-pixel-ratio': 2, vertical: {width: 50, height: 9999}, horizontal: {width: 320.5, height: 200}};
const RECORD = {title: 'Kiosk', type: 'phone', 'user-agent': '', screen: SCREEN};

test.each([
  ['a width below 50', {screen: {...SCREEN, vertical: {width: 49, height: 50}}}],
  ['null for an optional field', {'show-by-default': null}],
  ['a dual screen without its spanned sizes', {'dual-screen': true}],
  [
    'insets larger than the screen',
    {modes: [{title: '', orientation: 'horizontal', insets: {left: 0, top: 101, right: 0, bottom: 100}}]},
  ],
  [
    'an outline without a picture',
    {screen: {...SCREEN, vertical: {width: 50, height: 50, outline: {insets: {left: 0, top: 0, right: 0, bottom: 0}}}}},
  ],
  ['an unknown show mode', {show: 'Sometimes'}],
])('a record with %s is refused', (_, changes) => {
  expect(EmulatedDevice.fromJSONV1(RECORD)).not.toBeNull();
  expect(EmulatedDevice.fromJSONV1({...RECORD, ...changes})).toBeNull();
});

test('every built-in device can be read, and again after it was stored', () => {
  for (const record of standardDevices()) {
    const device = EmulatedDevice.fromJSONV1(record)!;
    expect(EmulatedDevice.fromJSONV1(JSON.parse(JSON.stringify(device)))).toEqual({...device, order: 0});
  }
});

test('the list drops invalid custom devices, and takes only the visibility of stored standard ones', () => {
  createSettings({
    'custom-emulated-device-list': [{title: 'Broken'}, RECORD],
    'standard-emulated-device-list': [{...RECORD, title: 'Moto G Power', show: 'Never'}],
  });
  const phone = EmulatedDevicesList.instance({forceNew: true})
    .standard()
    .find(({title}) => title === 'Moto G Power');
  expect([phone?.show(), phone?.vertical.width]).toEqual([false, 412]);
  expect(Settings.instance().createSetting('custom-emulated-device-list', []).get()).toMatchObject([{title: 'Kiosk'}]);
});

test.each([
  [410, 0, 0.7],
  [333, 0, 0.9],
  [200, 667, 1],
  [200, 1600, 0.5],
])('%d × %d fits 300 × 800 at %d', (width, height, scale) => {
  expect(calculateFitScale({width: 300, height: 800}, {width, height})).toBe(scale);
});

test('sizes and ratios are checked', () => {
  expect(
    ['50', '9999', '49', '10000', '+60', '60.5', ''].filter(text => DeviceModeModel.widthValidator(text).valid),
  ).toEqual(['50', '9999']);
  expect([' ', '10', '10.5', '-1', 'x'].filter(text => DeviceModeModel.scaleValidator(text).valid)).toEqual([
    ' ',
    '10',
  ]);
});
