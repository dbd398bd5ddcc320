/*
 * Checks what reaches the host when usage is counted, and when the launch time is measured. The
 * hosted-mode host keeps its records in arrays, which the cases read back. Those arrays outlive a
 * case, so they are emptied before each one, and a new `UserMetrics` starts with fresh launch
 * state.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import type {HostedModeFrontendHost} from './HostedModeFrontendHost.ts';
import {InspectorFrontendHostInstance} from './InspectorFrontendHost.ts';
import {LanguageCodes, PanelCodes} from './UsageCodes.ts';
import {Action, UserMetrics} from './UserMetrics.ts';

const host = InspectorFrontendHostInstance as HostedModeFrontendHost;
let metrics: UserMetrics;

beforeEach(() => {
  metrics = new UserMetrics();
  host.recordedEnumeratedHistograms.length = 0;
  host.recordedPerformanceHistograms.length = 0;
});

// 7 is the highest developer resource code that gets through; 8 and the unknown experiment leave
// no record. The unknown panel is counted as 0, though the user action still carries its name.
test('only names with a code are counted; others are ignored or count as unknown', () => {
  const userAction = vi.spyOn(host, 'recordUserMetricsAction');
  metrics.panelShown('no-such-panel');
  metrics.actionTaken(Action.ConsoleEvaluated);
  metrics.developerResourceLoaded(7);
  metrics.developerResourceLoaded(8);
  metrics.experimentChanged('no-such-experiment', true);
  metrics.language('zu');
  metrics.syncSetting(true);
  expect(userAction).toHaveBeenCalledWith('RorEzuvu_PanelShown_no-such-panel');
  expect(host.recordedEnumeratedHistograms).toEqual([
    {actionName: 'RorEzuvu.PanelShown', actionCode: 0},
    {actionName: 'RorEzuvu.ActionTaken', actionCode: Action.ConsoleEvaluated},
    {actionName: 'RorEzuvu.DeveloperResourceLoaded', actionCode: 7},
    {actionName: 'RorEzuvu.Language', actionCode: 82},
    {actionName: 'RorEzuvu.SyncSetting', actionCode: 1},
  ]);
  expect([LanguageCodes.MAX_VALUE, PanelCodes[PanelCodes.cookies]]).toEqual([83, 'cookies']);
});

test('the host keeps the last hundred records', () => {
  // Of the codes 0 to 149 the first fifty are dropped, which leaves 50 to 149 in order.
  for (let code = 0; code < 150; ++code) {
    metrics.actionTaken(code);
  }
  const codes = host.recordedEnumeratedHistograms.map(({actionCode}) => actionCode);
  expect([codes.length, codes[0], codes.at(-1)]).toEqual([100, 50, 149]);
});

test('the launch is measured once, unless the user went elsewhere', async () => {
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => callback());
  const launch = async (panelName: string) => {
    metrics.panelLoaded(panelName, `RorEzuvu.Launch.${panelName}`);
    // This timer is set after the one in `panelLoaded` and with a longer delay, so the measurement
    // is over when `launch` returns.
    await new Promise(resolve => setTimeout(resolve, 1));
  };
  metrics.setLaunchPanel('console');
  metrics.panelShown('console', true);
  // `network` is not the launch panel and is ignored. The first `console` is measured, and the
  // second finds the measurement already made.
  await launch('network');
  await launch('console');
  await launch('console');
  expect(host.recordedPerformanceHistograms.map(({histogramName}) => histogramName)).toEqual([
    'RorEzuvu.Launch.console',
  ]);

  // The old object has used up its only measurement, so the second scenario needs a new one. Its
  // mark is still set, but no histogram is added.
  metrics = new UserMetrics();
  metrics.setLaunchPanel('elements');
  metrics.panelShown('network');
  await launch('elements');
  expect(host.recordedPerformanceHistograms).toHaveLength(1);
  expect(performance.getEntriesByName('RorEzuvu.Launch.elements')).toHaveLength(1);
});
