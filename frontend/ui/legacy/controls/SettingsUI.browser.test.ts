/*
 * Checks that controls and settings follow each other in both directions, through the change
 * listeners of the setting and the DOM events of the control. One listener for reload requests
 * serves all the tests and is cleared before each, so its count belongs to the running test.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import {setUpPage} from '#testing/page.ts';
import {createControlForSetting} from './createControlForSetting.ts';
import {bindCheckbox, reloadRequests} from './SettingsUI.ts';

const onReloadNeeded = vi.fn();
reloadRequests.addEventListener('ReloadNeeded', onReloadNeeded);

beforeEach(() => {
  setUpPage({'show-rulers': false});
  onReloadNeeded.mockClear();
});

it('a bound checkbox follows its setting, writes it once and records what was asked for', () => {
  const setting = moduleSetting<boolean>('show-rulers');
  const record = vi.spyOn(userMetrics, 'actionTaken').mockImplementation(() => {});
  const input = document.body.appendChild(document.createElement('input'));
  input.type = 'checkbox';
  bindCheckbox(input, setting, {enable: 1, toggle: 3});
  // A value set from code ticks the box without a DOM change event, so no action is recorded here.
  // The actions checked below come from the two clicks: off gives 3, as no disable action exists,
  // and on gives 1, then 3.
  setting.set(true);
  expect(input.checked).toBe(true);
  const changed = vi.fn();
  setting.addChangeListener(changed);
  input.click();
  expect([setting.get(), changed.mock.calls.length]).toEqual([false, 1]);
  input.click();
  expect(record.mock.calls.flat()).toEqual([3, 1, 3]);
  input.remove();
  record.mockRestore();
});

it('a list of choices skips what it cannot show and tells when a reload is needed', () => {
  registerSettingExtension({
    settingName: 'ui-density',
    settingType: 'enum',
    defaultValue: 'unknown',
    title: () => 'Density',
    reloadRequired: true,
    options: [
      {value: 'compact', title: () => 'Compact', text: () => 'Compact'},
      {value: 'untitled', title: () => ''},
      {value: 'roomy', title: () => 'Roomy', text: () => 'Roomy'},
    ],
  } as never);
  const {syncedStorage, globalStorage, localStorage} = Settings.instance();
  // The setting was registered after the page was set up, so the settings are made anew over the
  // same storages before it is looked up.
  Settings.instance({forceNew: true, syncedStorage, globalStorage, localStorage});
  const setting = moduleSetting<string>('ui-density');
  const control = createControlForSetting(setting, 'How much fits')!;
  const select = control.querySelector('select')!;
  const notice = control.querySelector('.reload-warning')!;
  expect([...select.options].map(({value}) => value)).toEqual(['compact', 'roomy']);
  // The default matches no option: the list shows its first entry while the setting keeps its
  // value.
  expect([select.selectedIndex, setting.get(), notice.classList.contains('hidden')]).toEqual([0, 'unknown', true]);
  expect(control.querySelector('label')!.htmlFor).toBe(select.id);

  setting.set('roomy');
  expect(select.selectedIndex).toBe(1);
  select.selectedIndex = 0;
  // Assigning selectedIndex fires no event, so the change is sent by hand.
  select.dispatchEvent(new Event('change'));
  expect([setting.get(), notice.classList.contains('hidden')]).toEqual(['compact', false]);
  expect(onReloadNeeded).toHaveBeenCalledOnce();
  setting.setDisabled(true);
  expect(select.disabled).toBe(true);
});

it('a setting of another type has no control', () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(createControlForSetting(Settings.instance().createSetting('unregistered', ''))).toBeNull();
  expect(report.mock.lastCall?.[0]).toMatch(/^Invalid setting type: /);
  report.mockRestore();
});
