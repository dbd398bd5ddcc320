/*
 * Checks the Node page's models and its connections panel against a scripted protocol peer, with
 * no real process involved. Most tests create a browser target, take its NodeChildTargetManager
 * and feed it the events that a browser would send, either called directly or wrapped as session
 * messages. What comes out is read from the commands the peer received, the list of targets, the
 * console messages and the network log. The last test drives the panel through its rendered
 * controls and watches what is written to the host. Models have to be registered before a target
 * is created.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {NodeChildTargetManager} from './NodeChildTargetManager.ts';
import {NodeConnectionsPanel} from './NodeConnectionsPanel.ts';

beforeEach(() => {
  setUpPage();
  registerModels();
  // This has to precede createTarget(), because the tests take the manager from the new browser
  // target without checking that it exists.
  SDKModel.register(NodeChildTargetManager, {capabilities: Capability.TARGET, autostart: true});
});
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * The extra key `other` represents configuration that the panel does not edit; the last test
 * checks that it is still there after a write.
 */
const configure = (networkDiscoveryConfig: string[]) =>
  host.events.dispatchEventToListeners('devicesDiscoveryConfigChanged', {other: 1, networkDiscoveryConfig});

test("the browser is told the usable ones of the host's addresses", async () => {
  const {peer} = createTarget({type: Type.BROWSER});
  const told = vi.fn(() => ({}));
  peer.on('Target.setRemoteLocations', told);
  // Two of the six entries survive. ':9229' has no host, 'localhost' has no port, 'localhost:0'
  // has port zero and 'localhost:x' has no number. 'a:1:2' is accepted as host 'a' and port 1,
  // with the rest dropped.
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
    // Session ids equal target ids here, so 'a' and 'b' name both the process and its session
    // below.
    return {sessionId: targetId};
  });
  const info = (targetId: string, type = 'node', attached = false) => ({
    targetInfo: {targetId, type, attached, title: '', url: `file:///${targetId}.js`, canAccessOpener: false},
  });
  // The first entry is not a Node process and the second is already attached, which leaves 'a' and
  // 'b' as the ones to attach to.
  for (const event of [info('page', 'page'), info('taken', 'node', true), info('a'), info('b')]) {
    model.targetCreated(event);
  }
  await vi.waitFor(() => expect(attached).toEqual(['a', 'b']));

  for (const sessionId of ['a', 'b']) {
    // The peer merely answers the attach command with a session id, so the test delivers the
    // attached events itself.
    model.attachedToTarget({...info(sessionId), sessionId, waitingForDebugger: false});
  }
  const names = () =>
    TargetManager.instance()
      .targets()
      .filter(child => child !== target)
      .map(child => child.name());
  // The titles are empty, so the names are built from the addresses.
  expect(names()).toEqual(['Node.js: file:///a.js', 'Node.js: file:///b.js']);
  // Two processes are attached, and the window is named after the later one.
  expect(document.title).toBe('RorEzuvu - Node.js: file:///b.js');
  model.detachedFromTarget({sessionId: 'a'});
  // A session that was never attached must be ignored, leaving 'b' in place.
  model.detachedFromTarget({sessionId: 'unknown'});
  expect(names()).toEqual(['Node.js: file:///b.js']);
  // Closing the browser target must also take down the child that is still attached.
  target.dispose('closed');
  expect(names()).toEqual([]);
});

test('a process that clears its log also clears those of ended processes, but not those of running ones', () => {
  // With capabilities 0 the browser target gets a console model too, which is where the messages
  // of ended processes can go.
  SDKModel.register(ConsoleModel, {capabilities: 0, autostart: true});
  const {target} = createTarget({type: Type.BROWSER});
  const model = target.model(NodeChildTargetManager)!;
  // Messages travel the way real ones do: serialized, and addressed to a session through the
  // parent's manager.
  const log = (sessionId: string, type: string, value: string) => {
    const params = {type, args: [{type: 'string', value}], executionContextId: 1, timestamp: 1};
    model.receivedMessageFromTarget({sessionId, message: JSON.stringify({method: 'Runtime.consoleAPICalled', params})});
  };
  const logged = () => ConsoleModel.allMessagesUnordered().map(({messageText}) => messageText);
  for (const sessionId of ['ended', 'running', 'clearing']) {
    const targetInfo = {targetId: sessionId, type: 'node', attached: true, title: '', url: '', canAccessOpener: false};
    model.attachedToTarget({targetInfo, sessionId, waitingForDebugger: false});
    log(sessionId, 'log', sessionId);
  }
  model.detachedFromTarget({sessionId: 'ended'});
  // The message of the ended process is still listed although its target is gone.
  expect(logged()).toEqual(['ended', 'running', 'clearing']);
  // The clear removes 'ended' and the process's own 'clearing', then leaves 'cleared' as its
  // record. 'running' belongs to a live process and stays.
  log('clearing', 'clear', 'cleared');
  expect(logged()).toEqual(['running', 'cleared']);
});

test('the bodies of a process that ends are read before it is let go', async () => {
  const {target, peer} = createTarget({type: Type.BROWSER});
  const model = target.model(NodeChildTargetManager)!;
  const log = NetworkLog.instance();
  const sessionId = 's';
  const say = (message: object) => model.receivedMessageFromTarget({sessionId, message: JSON.stringify(message)});
  // Each forwarded command is acknowledged at once with an empty reply. Just the request for a
  // body also gets a result, sent from a timer so that it arrives after the acknowledgement, as a
  // separate session message.
  peer.on('Target.sendMessageToTarget', ({message}) => {
    const {id, method} = JSON.parse(message);
    if (method === 'Network.streamResourceContent') {
      setTimeout(() => say({id, result: {bufferedData: btoa('tea')}}));
    }
    return {};
  });
  const letGo = vi.fn(() => ({}));
  peer.on('Target.detachFromTarget', letGo);
  const targetInfo = {targetId: 't', type: 'node', attached: true, title: '', url: '', canAccessOpener: false};
  model.attachedToTarget({targetInfo, sessionId, waitingForDebugger: false});

  const requestId = 'node-network-event-1';
  const request = {url: 'http://127.0.0.1:5610/tea', method: 'GET', headers: {}};
  const response = {url: request.url, status: 200, statusText: 'OK', headers: {}, mimeType: 'text/plain', charset: ''};
  const times = {timestamp: 0.2, wallTime: 1_798_000_000};
  say({method: 'Network.requestWillBeSent', params: {requestId, request, initiator: {type: 'script'}, ...times}});
  say({method: 'Network.responseReceived', params: {requestId, response, type: 'Fetch', ...times}});
  say({method: 'Network.loadingFinished', params: {requestId, ...times}});
  // This event starts the ending: the manager has to fetch the body and then detach by itself.
  say({method: 'NodeRuntime.waitingForDisconnect', params: {}});
  await vi.waitFor(() => expect(letGo).toHaveBeenCalledOnce());
  model.detachedFromTarget({sessionId});
  // The session has ended by now, so the text must come from what was read earlier. The peer sent
  // it in base64, and it is expected decoded.
  expect(ContentData.textOr(await log.requests()[0].requestContentData(), null)).toBe('tea');
});

test("the panel shows the host's list, and writes edits back with the rest of the configuration", async () => {
  const written = vi.spyOn(host, 'setDevicesDiscoveryConfig');
  const panel = new NodeConnectionsPanel();
  panel.markAsRoot();
  panel.show(document.body);
  configure(['old:1']);
  // The second configuration must replace the first list, not add to it.
  configure(['one:1', 'two:2']);
  expect(page.getByText('old:1').query()).toBeNull();

  await page.getByText('one:1').hover();
  await page.getByRole('button', {name: 'Edit'}).first().click();
  // None of these may be written: 65536 is one above the highest port, the second is a bracketed
  // IPv6 address, and the third has no port. The text box stays open after each, so the next
  // address can be typed.
  for (const address of ['localhost:65536', '[::1]:9229', 'localhost']) {
    await page.getByRole('textbox').fill(address);
    await userEvent.keyboard('{Enter}');
  }
  expect(written).not.toHaveBeenCalled();
  await page.getByRole('textbox').fill(' localhost:9229 ');
  await userEvent.keyboard('{Enter}');
  // The address was trimmed, took the place of 'one:1' in the list, and left both 'two:2' and
  // `other` as they were.
  expect(written).toHaveBeenLastCalledWith({other: 1, networkDiscoveryConfig: ['localhost:9229', 'two:2']});

  await page.getByText('localhost:9229').hover();
  await page.getByRole('button', {name: 'Remove'}).first().click();
  expect(written).toHaveBeenLastCalledWith({other: 1, networkDiscoveryConfig: ['two:2']});
  panel.detach();
});
