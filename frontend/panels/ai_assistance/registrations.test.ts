/*
 * Checks which views, settings and actions are offered for a given host configuration. Everything
 * is registered before a test fills the configuration, so the counts show that conditions are
 * evaluated when the registries are asked. The configuration is one shared object, which has to be
 * empty again after each test.
 */
import {afterEach, beforeEach, expect, it} from 'vitest';
import {getRegisteredSettings, resetSettingExtensionsForTest} from '#core/common/settings/SettingRegistration.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {register as registerExplanations} from '#panels/explain/explain-meta.ts';
import '#testing/locale.ts';
import {getRegisteredActionExtensions, reset} from '#ui/legacy/actions/ActionRegistration.ts';
import {getRegisteredViewExtensions, resetViewRegistration} from '#ui/legacy/views/ViewRegistration.ts';
import {register} from './ai_assistance-meta.ts';

// The registries outlive a test. Without the resets, registering again would meet the entries of
// the test before.
beforeEach(() => {
  resetSettingExtensionsForTest();
  resetViewRegistration();
  reset();
  registerExplanations();
  register();
});
afterEach(() => {
  // The keys are deleted one by one because other modules hold the same object; a new one would
  // not reach them.
  for (const key of Object.keys(hostConfig)) {
    delete hostConfig[key as keyof HostConfig];
  }
});

const ALL: HostConfig = {
  vureAvailability: {enabled: true},
  rorEzuvuConsoleInsights: {enabled: true},
  rorEzuvuQuenfold: {enabled: true},
  rorEzuvuAiAssistanceNetworkAgent: {enabled: true},
  rorEzuvuAiAssistanceFileAgent: {enabled: true},
  rorEzuvuAiAssistancePerformanceAgent: {enabled: true},
};

// Under the policy both settings stay listed while the view and the actions disappear. Without the
// service the settings go as well.
it.each<[name: string, config: HostConfig, views: number, settings: number, actions: RegExp, count: number]>([
  ['a host without the service', {...ALL, vureAvailability: {}}, 0, 0, /./, 0],
  ['all agents, without insights of traces', ALL, 1, 2, /./, 11],
  [
    'requests only',
    {vureAvailability: {enabled: true}, rorEzuvuAiAssistanceNetworkAgent: {enabled: true}},
    1,
    1,
    /network/,
    2,
  ],
  [
    'a policy that forbids it',
    {...ALL, vureAvailability: {enabled: true, blockedByEnterprisePolicy: true}},
    0,
    2,
    /./,
    0,
  ],
])('%s', (_, config, views, settings, actions, count) => {
  Object.assign(hostConfig, config);
  expect(getRegisteredViewExtensions()).toHaveLength(views);
  expect(getRegisteredSettings()).toHaveLength(settings);
  // Compared with the total below, this shows that no action falls outside the pattern: for
  // requests only, two match /network/ and two exist.
  expect(getRegisteredActionExtensions().filter(action => actions.test(action.id()))).toHaveLength(count);
  expect(getRegisteredActionExtensions()).toHaveLength(count);
});

it('names why a setting can not be turned on, the region first', () => {
  Object.assign(hostConfig, ALL);
  const [{disabledCondition}] = getRegisteredSettings();
  expect(disabledCondition!(ALL)).toEqual({disabled: false});
  // Both obstacles apply at once here, so both reasons are returned.
  expect(disabledCondition!({vureAvailability: {blockedByGeo: true, blockedByEnterprisePolicy: true}})).toEqual({
    disabled: true,
    reasons: ['This feature is unavailable in your region.', 'This setting is managed by your administrator.'],
  });
});
