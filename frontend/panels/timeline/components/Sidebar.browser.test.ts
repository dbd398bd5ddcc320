/*
 * Checks the sidebar in a real browser with the app-specific experiment on: both tabs must be
 * visible at the default width, and the user's choice of tab must outlast the loading of another
 * trace. The steps build on each other, since the second load has to follow the click.
 */
import {expect, onTestFinished, test} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {setUpPage} from '#testing/page.ts';
import {measure, pageStart, parseTrace} from '#testing/traces.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {DEFAULT_SIDEBAR_WIDTH, PerformanceSidebar} from './Sidebar.ts';

test("an app's sidebar has room for both tabs, and shows the next trace in the chosen one", async () => {
  setUpPage({'annotations-hidden': false});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  // Switched on before the sidebar is constructed, and cleared at the end so that other tests
  // don't inherit it.
  experiments.enableForTest('react-native-specific-ui');
  onTestFinished(() => experiments.clearForTest());
  const sidebar = new PerformanceSidebar();
  sidebar.markAsRoot();
  sidebar.element.style.cssText = `display: flex; width: ${DEFAULT_SIDEBAR_WIDTH}px; height: 300px`;
  sidebar.show(document.body);
  onTestFinished(() => sidebar.detach());
  // The tabs sit inside shadow roots, which a plain query doesn't enter. Tabs that are not visible
  // are left out, so one that doesn't fit would fail the comparison.
  const tabs = () =>
    [...sidebar.element.querySelectorAll('*')]
      .flatMap(({shadowRoot}) => [...(shadowRoot?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [])])
      .filter(tab => tab.checkVisibility());
  // Clears the old trace first, then loads one with a single marked measure.
  const load = async () => {
    sidebar.setParsedTrace(null, null);
    const performanceIssue = {name: 'Slow list'};
    const trace = await parseTrace([
      pageStart(),
      measure('a', 1000, 500, {rorezuvu: {track: 'App', performanceIssue}}),
    ]);
    sidebar.setParsedTrace(trace, null);
  };
  await load();
  const bounds = {min: 0, max: 9, range: 9} as TraceWindowMicro;
  // Twelve entries give a count of two digits, which takes more room in the tab header.
  const ranges = Array.from({length: 12}, (_, index) => ({type: 'TIME_RANGE', label: `${index}`, bounds}) as const);
  sidebar.setAnnotations(ranges, new Map());
  // Polled because the tab headers may not be up to date right after the calls.
  await expect.poll(() => tabs().map(tab => tab.textContent)).toEqual(['Annotations12', 'Performance Signals']);
  const selected = () => tabs().find(tab => tab.ariaSelected === 'true')?.textContent;
  expect(selected()).toBe('Performance Signals');
  tabs()[0].dispatchEvent(new MouseEvent('mousedown', {bubbles: true, composed: true}));
  expect(selected()).toBe('Annotations12');
  await load();
  expect(selected()).toBe('Annotations12');
});
