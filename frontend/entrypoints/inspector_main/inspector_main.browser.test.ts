/*
 * Tests how the main connection starts, and the page switches and reload commands that build on
 * it. Before each test a scripted peer is put behind the connection; start() then runs
 * InspectorMainImpl with chosen query parameters, and the test emits events or reads the commands
 * that the peer received. One test uses a real page over a web socket instead. Replies have to be
 * scripted before the step that asks for them, and traffic has to settle before commands are read.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Connection} from '#core/protocol_client/Connection.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {WebSocketConnection} from '#core/sdk/target/Connections.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {openSite} from '#testing/realTargets.ts';
import '#testing/targets.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {InspectorMainImpl} from './InspectorMainImpl.ts';
import {ReloadActionDelegate} from './ReloadActionDelegate.ts';

let peer: ProtocolPeer;

/** Runs the start of the connection for a page's address with these parameters, against the scripted backend. */
async function start(parameters: Record<string, string> = {}): Promise<void> {
  // The defaults come first and the given parameters override them. All three are thus set on each
  // call, and a value from an earlier test can't linger.
  for (const [name, value] of Object.entries({v8only: '', targetType: '', panel: '', ...parameters})) {
    Runtime.setQueryParamForTesting(name, value);
  }
  await new InspectorMainImpl().run();
  await peer.settled();
}

/**
 * Makes the payload of an attachment event. The id "p" gives the session "session-p" and an
 * address ending in "/p", so commands can be traced to their target by session.
 */
const attached = (type: string, targetId: string) => ({
  sessionId: `session-${targetId}`,
  targetInfo: {targetId, type, title: '', url: `https://a.example/${targetId}`, attached: true, canAccessOpener: false},
  waitingForDebugger: false,
});

beforeEach(() => {
  experiments.clearForTest();
  InspectorView.removeInstance();
  setUpPage({
    'auto-attach-to-created-pages': false,
    'network.ad-blocking-enabled': false,
    'emulate-page-focus': false,
    'shortcut-panel-switch': false,
    'js-source-maps-enabled': true,
    language: 'en-US',
    currentDockState: 'right',
  });
  registerModels();
  ChildTargetManager.install();
  peer = new ProtocolPeer().on('Debugger.enable', {debuggerId: 'd'});
  Connection.setFactory(() => peer);
  // From here on the setter does nothing, so the code under test can't replace the peer with a
  // connection of its own.
  vi.spyOn(Connection, 'setFactory').mockImplementation(() => {});
});

// Also brings back the real setFactory. Otherwise the next beforeEach would call the stub, and its
// new peer would never be put in place.
afterEach(() => vi.restoreAllMocks());

/**
 * The order counts, as the lists are compared element by element: the pause is requested before
 * the runtime is let go. The second list is the same without the pause.
 */
const PAUSED_AT_START = ['Page.waitForDebugger', 'Debugger.pause', 'Runtime.runIfWaitingForDebugger'];
const NOT_PAUSED = PAUSED_AT_START.filter(method => method !== 'Debugger.pause');

// Each row gives the query parameters, the address of the main frame, the document's ready state,
// the expected target type and the expected commands. The third and fourth rows differ only in the
// ready state: "loading" gets a pause, and "complete" doesn't.
test.each([
  [{}, '', 'complete', 'frame', ['Runtime.runIfWaitingForDebugger']],
  [{panel: 'sources'}, '', 'complete', 'frame', PAUSED_AT_START],
  [{panel: 'sources'}, 'https://a.example/', 'loading', 'frame', PAUSED_AT_START],
  [{panel: 'sources'}, 'https://a.example/', 'complete', 'frame', NOT_PAUSED],
  [{v8only: 'true', panel: 'sources'}, '', 'complete', 'node', ['Runtime.runIfWaitingForDebugger']],
])(
  '%j and "%s" (%s) make a target of type %s, which runs in the end',
  async (parameters, url, state, type, commands) => {
    peer.on('Page.getFrameTree', {frameTree: {frame: {id: 'main', url}}});
    peer.on('Runtime.evaluate', {result: {type: 'string', value: state}});
    await start(parameters);
    const root = TargetManager.instance().rootTarget();
    expect([root?.id(), root?.name(), root?.type()]).toEqual(['main', 'Main', type]);
    // Picks the commands that hold or release the runtime out of all that were sent. Without its
    // first letter, "aitingForDebugger" matches Runtime.runIfWaitingForDebugger whatever the case
    // of the W, and "pause$" matches Debugger.pause but no method that merely contains the word.
    expect(peer.methods().filter(method => /aitingForDebugger|waitForDebugger|pause$/.test(method))).toEqual(commands);
  },
);

test('a loaded page keeps its breakpoints after an inspector in Sources was opened and closed', async () => {
  const page = await openSite({'index.html': '<script>function stop() { debugger; }</script>'});
  const connection = new WebSocketConnection(page.address, null);
  // The setter was stubbed in beforeEach, so it must be restored to put in the real connection. It
  // is stubbed again afterwards, so that the start keeps this connection.
  vi.mocked(Connection.setFactory).mockRestore();
  Connection.setFactory(() => connection);
  vi.spyOn(Connection, 'setFactory').mockImplementation(() => {});
  await start({panel: 'sources'});
  // Waits for an answer from the page before disconnecting, so the connection has made a full
  // round trip first.
  await TargetManager.instance().rootTarget()!.runtimeAgent().invoke_evaluate({expression: '1'});
  await connection.disconnect();
  await page.send('Page.reload');
  await page.send('Debugger.enable');
  // The ready state "complete" joined to the type "function" gives this word. It shows that the
  // reload is over and that the page's script has defined stop().
  await expect.poll(() => page.evaluate('document.readyState + typeof stop')).toBe('completefunction');
  // The timer lets the evaluation return before the debugger statement is reached. A direct call
  // would pause inside the evaluation and leave it unanswered.
  await page.evaluate('void setTimeout(stop)');
  // Refused unless the page is paused.
  await expect.poll(() => page.send('Debugger.stepOut').catch(error => error)).toEqual({});
});

test('a tab is inspected by its page, as soon as there is one', async () => {
  // Not awaited yet, because the start waits for a page, and that comes only with the event
  // emitted below.
  const started = start({targetType: 'tab', panel: 'sources'});
  await peer.settled();
  const tab = TargetManager.instance().rootTarget();
  expect([tab?.type(), tab?.name()]).toEqual(['tab', 'Tab']);
  peer.emit('Target.attachedToTarget', attached('page', 'p'));
  await started;
  expect(TargetManager.instance().primaryPageTarget()?.name()).toBe('Main');
  expect(peer.sent('Runtime.runIfWaitingForDebugger')).toEqual([]);
});

test('a backend that never tells of a page holds up the start for five seconds at most', async () => {
  // Only these two functions are faked, so promises and the rest of the browser's timing go on as
  // usual.
  vi.useFakeTimers({toFake: ['setTimeout', 'clearTimeout']});
  const finished = vi.fn();
  Runtime.setQueryParamForTesting('targetType', 'tab');
  void new InspectorMainImpl().run().then(finished);
  // 4900 ms lie just within the limit of 5000. The further 200 make 5100, by which time the start
  // must have given up waiting.
  await vi.advanceTimersByTimeAsync(4900);
  expect(finished).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(finished).toHaveBeenCalled();
  // Restoring the mocks in afterEach doesn't bring back the real clock, so it is done here.
  vi.useRealTimers();
});

test('switches of the whole page reach its top frame, and no frame within it', async () => {
  await start();
  peer.emit('Target.attachedToTarget', attached('iframe', 'inner'));
  await peer.settled();
  // The frame is attached by now, yet there is just one command, so the frame was sent none. The
  // switch is then turned on, to see the new value arrive.
  expect(peer.sent('Emulation.setFocusEmulationEnabled')).toEqual([{enabled: false}]);
  moduleSetting<boolean>('emulate-page-focus').set(true);
  await peer.settled();
  expect(peer.sent('Emulation.setFocusEmulationEnabled').at(-1)).toEqual({enabled: true});
  // Commands for the frame would carry "session-inner". An undefined session is that of the main
  // target.
  expect(
    peer.requests.filter(({method}) => method === 'Page.setAdBlockingEnabled').map(({sessionId}) => sessionId),
  ).toEqual([undefined, undefined]);
});

test('a mobile runtime is always reloaded past its cache', async () => {
  await start();
  experiments.enableForTest('react-native-specific-ui');
  const delegate = new ReloadActionDelegate();
  // The id is that of the ordinary reload, yet the command below must ask to ignore the cache.
  expect(delegate.handleAction(Context.instance(), 'inspector-main.reload')).toBe(true);
  await peer.settled();
  expect(peer.sent('Page.reload')).toEqual([{ignoreCache: true}]);
});

test('where the app has no page to reload, the inspector is loaded anew', async () => {
  // Stubbed so that the call can be counted without being carried out.
  const reattach = vi.spyOn(InspectorFrontendHostInstance, 'reattach').mockImplementation(() => {});
  await start();
  experiments.enableForTest('react-native-specific-ui');
  // The delegate returns before the reply to its command arrives, so each press waits for the
  // traffic to settle.
  const press = async () => {
    new ReloadActionDelegate().handleAction(Context.instance(), 'inspector-main.reload');
    await peer.settled();
  };
  await press();
  expect(reattach).not.toHaveBeenCalled();
  // The delegate goes by the start of the message, "Method not found", and doesn't look at the
  // number. The first press had no such failure and must leave the inspector alone.
  peer.on('Page.reload', () => {
    throw new ProtocolFailure('Method not found: Page.reload', -32601);
  });
  await press();
  expect(reattach).toHaveBeenCalledTimes(1);
});
