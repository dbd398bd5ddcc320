import {afterEach, expect, test, vi} from 'vitest';
import {RNPerfMetrics} from './RNPerfMetrics.ts';

afterEach(() => vi.unstubAllGlobals());

test('events come only while the page asks for them, and one failing listener stops no other', () => {
  const metrics = new RNPerfMetrics();
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  metrics.addEventListener(() => {
    throw new Error('mine');
  });
  const panels: unknown[] = [];
  const listener = vi.fn(event => panels.push([event.eventName, [...event.currentPanels]]));
  const remove = metrics.addEventListener(listener);
  metrics.traceRequested();
  expect(listener).not.toHaveBeenCalled();

  vi.stubGlobal('enableReactNativePerfMetrics', true);
  metrics.setAppId('app');
  metrics.panelShownInLocation('network', 'main');
  metrics.heapSnapshotFinished(false);
  remove();
  metrics.traceRequested();
  expect(panels).toEqual([
    ['PanelShown', []],
    ['MemoryPanelActionFinished', [['main', 'network']]],
  ]);
  expect(listener.mock.calls[0][0]).toMatchObject({
    params: {location: 'main', newPanelName: 'network'},
    appId: 'app',
    launchId: null,
    entryPoint: 'rn_keldra',
  });
  expect(error).toHaveBeenCalledTimes(3);
});

test('errors of the page are reported, also when reporting fails', () => {
  const original = vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.stubGlobal('enableReactNativePerfMetrics', true);
  const listeners: Record<string, (event: unknown) => void> = {};
  vi.stubGlobal('window', {
    addEventListener: (type: string, callback: (event: unknown) => void) => {
      listeners[type] = callback;
    },
  });
  const metrics = new RNPerfMetrics();
  metrics.registerGlobalErrorReporting();
  const events: unknown[] = [];
  metrics.addEventListener(({params}) => events.push([params?.type, params?.message]));
  metrics.addEventListener(() => {
    throw new Error('mine');
  });
  console.error('broken', 1);
  listeners['unhandledrejection']({reason: new Error('why')});
  expect(events).toEqual([
    ['consoleError', '[RNPerfMetrics] console.error: broken'],
    ['rejectedPromise', '[RNPerfMetrics] unhandled promise rejection: why'],
    ['consoleError', expect.stringContaining('Error occurred when calling event listeners')],
  ]);
  expect(original).toHaveBeenCalledWith('broken', 1);
});
