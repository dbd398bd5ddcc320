/*
 * Runs the SDK against a real RorEzuvuServer, with apps that report to it over WebSockets. The
 * setup starts the server and a demo app, and waits until the server knows the app. A test then
 * writes the server's port and the id of an app into the `ws` query parameter before it calls
 * `initMainConnection`, and reads what arrives through a target made for the page. The first test
 * listens to the bare protocol, while the others call `registerModels` and look at the models.
 * Settings, the query parameter, the WebSocket global and the list of models are shared by the
 * whole process, so they are set up again around each test.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {WebSocket} from 'ws';
import {DemoRuntime} from '#app/demo/DemoRuntime.ts';
import {RorEzuvuServer} from '#app/server/RorEzuvuServer.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {createSettings} from '#testing/settings.ts';
import '#testing/targets.ts';
import {DOMDebuggerManager} from '#core/sdk/dom_debugger/DOMDebuggerManager.ts';
import {CSSModel, DOMModel} from '#core/sdk/ids.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {initMainConnection} from '#core/sdk/target/Connections.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {connectApp} from '../../../tests/helpers/peers.ts';
import {registerModels} from './registerModels.ts';
import {SDKModel} from './SDKModel.ts';

/**
 * Delivers each message in a task of its own, as pages do, so that code waiting for a reply continues before the next
 * message.
 */
class PageWebSocket extends WebSocket {
  constructor(url: string) {
    super(url, {allowSynchronousEvents: false});
  }
}

let server: RorEzuvuServer;
let demo: DemoRuntime;

beforeEach(async () => {
  createSettings();
  vi.stubGlobal('WebSocket', PageWebSocket);
  // The list outlives a test. Emptying it gives the first test a target without models, so that
  // only its own dispatchers and `enable` calls are at work.
  SDKModel.registeredModels.clear();
  // Port 0 lets the system choose a free port. The tests read the real one from `server.port`.
  server = new RorEzuvuServer({port: 0});
  const {reporterUrl} = await server.start();
  demo = new DemoRuntime({endpoint: reporterUrl, intervalMs: 20});
  demo.start();
  // `start` returns before the app is connected. Without this wait, a page could ask for a runtime
  // that the server doesn't know yet.
  await vi.waitFor(() => expect(server.runtimes.size).toBe(1));
});

afterEach(async () => {
  demo.stop();
  await server.stop();
  vi.unstubAllGlobals();
  Runtime.setQueryParamForTesting('ws', '');
});

test('a page receives the reports of an app until the server stops', async () => {
  Runtime.setQueryParamForTesting('ws', `127.0.0.1:${server.port}/cdp/${demo.runtimeId}`);
  const lost = vi.fn();
  let target = null as unknown as Target;
  await initMainConnection(async () => {
    // The target is created inside the callback of the connection, so the variable is filled only
    // while `initMainConnection` runs.
    target = TargetManager.instance({forceNew: true}).createTarget('main', '', Type.FRAME, null);
  }, lost);

  const logged: Protocol.Runtime.ConsoleAPICalledEvent[] = [];
  const requested: Protocol.Network.RequestWillBeSentEvent[] = [];
  const frames: Protocol.Network.WebSocketFrameReceivedEvent[] = [];
  target.registerRuntimeDispatcher({consoleAPICalled: event => logged.push(event)});
  target.registerNetworkDispatcher({
    requestWillBeSent: event => requested.push(event),
    webSocketFrameReceived: event => frames.push(event),
  });
  await target.networkAgent().invoke_enable({});
  await target.runtimeAgent().invoke_enable();
  // The smallest of the three counts has to exceed 2, so at least three events of each kind have
  // arrived.
  await vi.waitFor(() => expect(Math.min(logged.length, requested.length, frames.length)).toBeGreaterThan(2));
  expect(logged[0].args[0].value).toBe('NVRA Demo event');
  expect(requested[0].request.url).toBe('https://api.example.com/v1/demo?sample=1');
  expect(JSON.parse(frames[0].response.payloadData)).toEqual({action: 'pong', sample: 1});

  // The stop isn't awaited yet, so the next command is sent while the server closes. It has to end
  // with an error instead of waiting forever. Which of the two messages it gets depends on what
  // happens first.
  const stopped = server.stop();
  const pending = target.runtimeAgent().invoke_evaluate({expression: '1'});
  expect((await pending).getError()).toMatch(/^(Session is unregistering|Connection is closed)/);
  await stopped;
  expect(target.isDisposed()).toBe(true);
  expect(TargetManager.instance().targets()).toEqual([]);
  expect(lost).toHaveBeenCalledOnce();
});

test('equal entries of one millisecond all count, and a replay doubles none', async () => {
  registerModels();
  const app = await connectApp(server);
  const tick = (times: number) => Array.from({length: times}, () => app.log('tick'));
  // These 60 entries are reported before the page connects, so it can only get them as earlier
  // ones. Their texts are equal and many share a timestamp, so neither can serve to tell a
  // repeated entry from a new one.
  tick(60);
  Runtime.setQueryParamForTesting('ws', `127.0.0.1:${server.port}/cdp/${app.runtimeId}`);
  await initMainConnection(
    async () => {},
    () => {},
  );
  const target = TargetManager.instance({forceNew: true}).createTarget('main', '', Type.FRAME, null);
  const messages = () => target.model(ConsoleModel)!.messages();
  await vi.waitFor(() => expect(messages()).toHaveLength(60));
  // Enabling once more asks for the earlier entries again. The 60 that are already shown must not
  // be added a second time.
  await target.runtimeAgent().invoke_enable();
  tick(40);
  // An object whose `toString` is no function throws when it is turned into a string. The entry
  // still has to arrive, as a plain `log`. It also marks the end: 60 + 40 + 1 = 101.
  app.report('console.entry', {level: {toString: 0}, arguments: ['last']});
  await vi.waitFor(() => expect(messages().at(-1)).toMatchObject({messageText: 'last', type: 'log'}));
  expect(messages()).toHaveLength(101);
});

test('the console has every entry once and in order, including earlier ones', async () => {
  registerModels();
  // At least four samples exist before the page connects, so the test covers entries from before
  // the connection.
  await vi.waitFor(() => expect(demo.sampleNumber).toBeGreaterThan(3));
  Runtime.setQueryParamForTesting('ws', `127.0.0.1:${server.port}/cdp/${demo.runtimeId}`);
  let target = null as unknown as Target;
  await initMainConnection(
    async () => {
      target = TargetManager.instance({forceNew: true}).createTarget('main', '', Type.FRAME, null);
    },
    () => {},
  );
  const model = target.model(ConsoleModel) as ConsoleModel;
  const texts = () => model.messages().map(({messageText}) => messageText);
  // Three samples more than now also cover entries that arrive live. With 4 samples so far, the
  // test waits for `Sample #7` and compares the first 14 texts, two for each sample.
  const samples = demo.sampleNumber + 3;
  await vi.waitFor(() => expect(texts()).toContain(`Sample #${samples}`));
  const expected = Array.from({length: samples}, (_, i) => ['NVRA Demo event', `Sample #${i + 1}`]).flat();
  expect(texts().slice(0, 2 * samples)).toEqual(expected);
  expect(model.messages()[0].getExecutionContextId()).toBe(target.model(RuntimeModel)?.defaultExecutionContext()?.id);

  const {properties} = await target
    .model(RuntimeModel)!
    .createRemoteObject(model.messages()[0].parameters![1] as Protocol.Runtime.RemoteObject)
    .getOwnProperties(false);
  expect(properties?.find(({name}) => name === 'sample')?.value?.value).toBe(1);
});

test('the models of a page stay empty and ask for nothing that the server refuses', async () => {
  registerModels();
  Runtime.setQueryParamForTesting('ws', `127.0.0.1:${server.port}/cdp/${demo.runtimeId}`);
  const errors = vi.spyOn(console, 'error');
  let target = null as unknown as Target;
  await initMainConnection(
    async () => {
      const manager = TargetManager.instance({forceNew: true});
      // Created after the new target manager and before the target, so that it takes part when the
      // target is added.
      DOMDebuggerManager.instance({forceNew: true});
      target = manager.createTarget('main', '', Type.FRAME, null);
    },
    () => {},
  );
  OverlayModel.hideDOMNodeHighlight();
  // More than eight messages show that the page has been at work for a while, so errors had time
  // to appear.
  await vi.waitUntil(() => (target.model(ConsoleModel)?.messages().length ?? 0) > 8);
  expect(errors.mock.calls).toEqual([]);
  errors.mockRestore();
  expect([target.model(DOMModel)?.idToDOMNode.size, target.model(CSSModel)?.styleSheetHeaders()]).toEqual([0, []]);
});
