import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {NodeChildTargetManager} from './NodeChildTargetManager.ts';
import {NodeConnectionsPanel} from './NodeConnectionsPanel.ts';

beforeEach(() => {
  setUpPage();
  SDKModel.register(NodeChildTargetManager, {capabilities: Capability.TARGET, autostart: true});
});
afterEach(() => {
  vi.restoreAllMocks();
});

const configure = (networkDiscoveryConfig: string[]) =>
  host.events.dispatchEventToListeners('devicesDiscoveryConfigChanged', {other: 1, networkDiscoveryConfig});

test("the browser is told the usable ones of the host's addresses", async () => {
  const {peer} = createTarget({type: Type.BROWSER});
  const told = vi.fn(() => ({}));
  peer.on('Target.setRemoteLocations', told);
  configure(['localhost:9229', ':9229', 'localhost', 'localhost:0', 'localhost:x', 'a:1:2']);
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  expect(told.mock.calls.flat()[0]).toEqual({
    locations: [
      {host: 'localhost', port: 9229},
      {host: 'a', port: 1},
    ],
  });
});

test('only free Node processes are attached, and each has a target for as long as its session lasts', async () => {
  const {target, peer} = createTarget({type: Type.BROWSER});
  const model = target.model(NodeChildTargetManager)!;
  const attached: unknown[] = [];
  peer.on('Target.attachToTarget', ({targetId}) => {
    attached.push(targetId);
    return {sessionId: targetId};
  });
  const info = (targetId: string, type = 'node', attached = false) => ({
    targetInfo: {targetId, type, attached, title: '', url: `file:///${targetId}.js`, canAccessOpener: false},
  });
  for (const event of [info('page', 'page'), info('taken', 'node', true), info('a'), info('b')]) {
    model.targetCreated(event);
  }
  await vi.waitFor(() => expect(attached).toEqual(['a', 'b']));

  for (const sessionId of ['a', 'b']) {
    model.attachedToTarget({...info(sessionId), sessionId, waitingForDebugger: false});
  }
  const names = () =>
    TargetManager.instance()
      .targets()
      .filter(child => child !== target)
      .map(child => child.name());
  expect(names()).toEqual(['Node.js: file:///a.js', 'Node.js: file:///b.js']);
  expect(document.title).toBe('RorEzuvu - Node.js: file:///b.js');
  model.detachedFromTarget({sessionId: 'a'});
  model.detachedFromTarget({sessionId: 'unknown'});
  expect(names()).toEqual(['Node.js: file:///b.js']);
  target.dispose('closed');
  expect(names()).toEqual([]);
});

test("the panel shows the host's list, and writes edits back with the rest of the configuration", async () => {
  const written = vi.spyOn(host, 'setDevicesDiscoveryConfig');
  const panel = new NodeConnectionsPanel();
  panel.markAsRoot();
  panel.show(document.body);
  configure(['old:1']);
  configure(['one:1', 'two:2']);
  expect(page.getByText('old:1').query()).toBeNull();

  await page.getByText('one:1').hover();
  await page.getByRole('button', {name: 'Edit'}).first().click();
  for (const address of ['localhost:65536', '[::1]:9229', 'localhost']) {
    await page.getByRole('textbox').fill(address);
    await userEvent.keyboard('{Enter}');
  }
  expect(written).not.toHaveBeenCalled();
  await page.getByRole('textbox').fill(' localhost:9229 ');
  await userEvent.keyboard('{Enter}');
  expect(written).toHaveBeenLastCalledWith({other: 1, networkDiscoveryConfig: ['localhost:9229', 'two:2']});

  await page.getByText('localhost:9229').hover();
  await page.getByRole('button', {name: 'Remove'}).first().click();
  expect(written).toHaveBeenLastCalledWith({other: 1, networkDiscoveryConfig: ['two:2']});
  panel.detach();
});
