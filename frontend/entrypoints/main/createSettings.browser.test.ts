/*
 * Checks which settings survive a second createSettings call and under what keys they are stored.
 * The second call stands in for a reload, reading the host's preferences again.
 */
import {afterEach, expect, test} from 'vitest';
import {registerSettingExtension, resetSettingExtensionsForTest} from '#core/common/settings/SettingRegistration.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {createSettings} from './createSettings.ts';

const preferences = () =>
  new Promise<Record<string, string>>(resolve => InspectorFrontendHostInstance.getPreferences(resolve));

// Registered settings and the query parameter are global. Left in place, they would reach the
// second run, which registers the same four names again.
afterEach(() => {
  localStorage.clear();
  resetSettingExtensionsForTest();
  Runtime.setQueryParamForTesting('debugFrontend', '');
});

test.each([
  ['', ''],
  ['true', '__bundled__'],
])('settings outlive the page; with debugFrontend "%s" their keys begin with "%s"', async (debugFrontend, prefix) => {
  Runtime.setQueryParamForTesting('debugFrontend', debugFrontend);
  for (const storageType of ['Synced', 'Global', 'Local', 'Session'] as const) {
    registerSettingExtension({
      settingName: storageType.toLowerCase(),
      settingType: 'boolean',
      defaultValue: false,
      storageType,
    });
  }
  createSettings(await preferences());
  const names = ['synced', 'global', 'local', 'session'];
  for (const name of names) {
    moduleSetting<boolean>(name).set(true);
  }
  // The session setting never gets to local storage, hence null here and its default, false, after
  // the second call.
  expect(names.map(name => localStorage.getItem(prefix + name))).toEqual(['true', 'true', 'true', null]);
  createSettings(await preferences());
  expect(names.map(name => moduleSetting<boolean>(name).get())).toEqual([true, true, true, false]);
});
