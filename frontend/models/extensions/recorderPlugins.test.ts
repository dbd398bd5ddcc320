/*
 * Connects a RecorderExtensionEndpoint to one end of a real MessageChannel while the tests play
 * the extension at the other end, reading requests there and posting answers or events back.
 * Messages between the ports arrive asynchronously, so their effects are awaited or polled.
 * RecorderPluginManager is a shared instance, so what one test registers is still there for the
 * next unless it is removed.
 */
import {afterEach, expect, test, vi} from 'vitest';
import {RecorderExtensionEndpoint} from './RecorderExtensionEndpoint.ts';
import {RecorderPluginManager} from './RecorderPluginManager.ts';

const ports: MessagePort[] = [];

afterEach(() => {
  vi.restoreAllMocks();
  // `splice(0)` empties the list as it hands out the ports, so the next test starts with none.
  for (const port of ports.splice(0)) {
    port.close();
  }
});

function plugin() {
  const {port1, port2} = new MessageChannel();
  ports.push(port1, port2);
  return {
    endpoint: new RecorderExtensionEndpoint({name: 'Prose', mediaType: 'text/plain', capabilities: ['export']}, port1),
    extension: port2,
  };
}

test('A plugin may answer out of order, and each request gets its own answer', async () => {
  const {endpoint, extension} = plugin();
  const requests: Array<{requestId: number; method: string; parameters: object}> = [];
  extension.onmessage = ({data}) => {
    requests.push(data);
    // Holding both answers back until the second request is in lets them go out reversed, 1 before
    // 0. Matching by arrival would swap them.
    if (requests.length === 2) {
      extension.postMessage({requestId: 1, error: {message: 'no such step'}});
      extension.postMessage({requestId: 0, result: 'First, open the page'});
    }
  };
  const recording = endpoint.stringify({title: 'Login'});
  const step = endpoint.stringifyStep({type: 'click'});
  // The step is rejected first, so it is awaited first. Otherwise its rejection would come while
  // nothing handles it.
  await expect(step).rejects.toThrow('no such step');
  await expect(recording).resolves.toBe('First, open the page');
  expect(requests).toEqual([
    {requestId: 0, method: 'stringify', parameters: {recording: {title: 'Login'}}},
    {requestId: 1, method: 'stringifyStep', parameters: {step: {type: 'click'}}},
  ]);
});

test('A plugin that unregisters leaves the Recorder, and nobody goes on waiting for it', async () => {
  const manager = RecorderPluginManager.instance();
  const {endpoint, extension} = plugin();
  manager.addPlugin(endpoint);
  expect(manager.plugins()).toEqual([endpoint]);
  // The extension has no message handler here, so only the unregistration can settle this request.
  const waiting = endpoint.replay({title: 'Login'});
  extension.postMessage({event: 'unregisteredRecorderExtensionPlugin'});
  await expect(waiting).rejects.toThrow('Extension endpoint disconnected');
  await expect(endpoint.replay({})).rejects.toThrow('Extension endpoint disconnected');
  expect(manager.plugins()).toEqual([]);
});

test('An answer that nobody waits for is reported and dropped', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const {endpoint, extension} = plugin();
  extension.onmessage = ({data}) => {
    // The first answer settles the request, and the second then finds no pending request with that
    // id.
    for (const result of ['once', 'twice']) {
      extension.postMessage({requestId: data.requestId, result});
    }
  };
  await expect(endpoint.stringify({})).resolves.toBe('once');
  // Polled, because the second message may arrive after the first has already resolved the
  // promise.
  await expect.poll(() => error.mock.calls).toEqual([['No pending request 0']]);
});

test('The Recorder is asked for a view by its id', () => {
  const manager = RecorderPluginManager.instance();
  const view = {id: 'video', title: 'Video', pagePath: 'https://ext.test/video.html', onShown() {}, onHidden() {}};
  const requested: unknown[] = [];
  manager.addEventListener('showViewRequested', ({data}) => requested.push(data));
  // A second view with the same id replaces the first, so "Old" must appear neither in the event
  // nor in the list.
  manager.registerView({...view, title: 'Old'});
  manager.registerView(view);
  manager.showView('video');
  expect(requested).toEqual([view]);
  expect(manager.views()).toEqual([view]);
  expect(() => manager.showView('audio')).toThrow('View with id audio is not found.');
});
