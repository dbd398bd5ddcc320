/*
 * Runs the extension server against a real page and real extension frames. The test window plays
 * the host: it keeps the script that the server makes for each origin, and an extension's page
 * asks for it by message and evaluates it. From then on the page also runs functions that a test
 * sends as source text, and posts back their answers. The ids in these messages come from one
 * counter, so an answer finds the call that waits for it. Each test starts with new singletons and
 * ends with its frames removed.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {ExtensionAPI} from '#models/extensions/api/extensionAPI.ts';
import type {ExtensionDescription} from '#models/extensions/protocol.ts';
import {RecorderPluginManager} from '#models/extensions/RecorderPluginManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage, childTarget} from '#testing/realTargets.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {register as registerObjectUI} from '#ui/legacy/components/object_ui/object_ui-meta.ts';
import {linkHandlers} from '#ui/legacy/components/utils/LinkHandlerSettingUI.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {RootView} from '#ui/legacy/widget/RootView.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {ExtensionServer} from './ExtensionServer.ts';
import {ExtensionBridge} from './forward/ExtensionBridge.ts';

/**
 * Exists only in the extension's page, once that has run its script. Code in this file may name it
 * only inside functions that go through runIn.
 */
declare const rorezuvu: ExtensionAPI;

/** Asks its host for the API script, as a browser would run it before the page's own. Then the test may talk to it. */
const EXTENSION_PAGE = `<!doctype html><body>An extension's page<script>
  addEventListener('message', async ({data: {id, script, code}}) => {
    if (script) {
      (0, eval)(script)(id);
      return;
    }
    const answer = await (0, eval)('(' + code + ')()').catch(error => 'Error: ' + error.message);
    parent.postMessage({id, answer}, '*');
  });
  parent.postMessage('script, please', '*');
</script>`;

/**
 * The shop frames the bank from the other origin, from which the extension's start.html and
 * panel.html are loaded too. A policy that blocks this host therefore cuts off the bank but not
 * the shop.
 */
const SITE = {
  'index.html': `<!doctype html><title>Shop</title><script>globalThis.basket = {apples: 3}</script>
    <iframe src="{{otherOrigin}}/bank.html"></iframe>`,
  // What it pauses in has memories under the name that WebAssembly frames have them under.
  'bank.html': `<!doctype html><title>Bank</title><iframe src="data:text/html,Balance: 100"></iframe>
    <iframe srcdoc="Balance: 100"></iframe><script>
      globalThis.balance = 100;
      function pay(memories) { debugger; }
    </script>`,
  'start.html': EXTENSION_PAGE,
  'panel.html': EXTENSION_PAGE,
  'stock.json': '{}',
};

/**
 * By origin, filled by the mock in beforeEach. The keys also tell which origins the server has
 * registered.
 */
const scripts = new Map<string, string>();
/** The extension pages that have got their script. */
const ready = new Set<MessageEventSource | null>();
let root: RootView;
/**
 * Shared by host and runIn, so no two messages to the pages carry the same id.
 */
let lastId = 0;

async function host({data, origin, source}: MessageEvent): Promise<void> {
  if (data === 'script, please') {
    const script = await vi.waitUntil(() => scripts.get(origin));
    source!.postMessage({id: ++lastId, script}, {targetOrigin: '*'});
    // Messages to one window arrive in the order in which they were posted. So code that is sent
    // after this point finds the API in place.
    ready.add(source);
  }
}

beforeEach(() => {
  scripts.clear();
  setUpPage({
    'shortcut-panel-switch': false,
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
    language: 'en-US',
    currentDockState: 'undocked',
  });
  registerModels();
  registerObjectUI();
  createBindings();
  NetworkLog.instance();
  const actionRegistry = ActionRegistry.instance({forceNew: true});
  ShortcutRegistry.instance({forceNew: true, actionRegistry});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  root = new RootView();
  InspectorView.instance({forceNew: true}).show(root.element);
  root.attachToDocument(document);
  // The mock below still comes in time, because the server hands a script to the host only in
  // addExtension, not in its constructor.
  ExtensionServer.instance({forceNew: true});
  vi.spyOn(InspectorFrontendHostInstance, 'setInjectedScriptForOrigin').mockImplementation((origin, script) => {
    scripts.set(origin, script);
  });
  // The server listens on this window as well. Each listener picks out its own messages: the
  // server the registration text, this one the request for a script, and runIn the id that it
  // sent.
  window.addEventListener('message', host);
});

afterEach(() => {
  window.removeEventListener('message', host);
  ExtensionServer.instance().dispose();
  root?.detach();
  // The server appends its frames to the document's body and leaves them there when it is disposed
  // of, so they would run on into the next test.
  for (const frame of document.querySelectorAll('iframe')) {
    frame.remove();
  }
  vi.restoreAllMocks();
});

async function frameOf(url: string): Promise<HTMLIFrameElement> {
  // The selector compares the attribute's text, so the URL must be spelled exactly as it was
  // assigned to the frame.
  return await vi.waitUntil(() => document.querySelector<HTMLIFrameElement>(`iframe[src="${url}"]`));
}

/** Runs the function in an extension's page. */
async function runIn<Answer>({contentWindow}: HTMLIFrameElement, run: () => Promise<Answer>): Promise<Answer> {
  // The function travels as source text and can't use variables of the test around it; it has to
  // find its values in its own page. If it rejects, the promise still resolves, with a string that
  // begins with "Error: ", which then shows up in the test's comparison.
  const id = ++lastId;
  return await new Promise(resolve => {
    const listener = ({data}: MessageEvent) => {
      if (data.id === id) {
        window.removeEventListener('message', listener);
        resolve(data.answer);
      }
    };
    window.addEventListener('message', listener);
    contentWindow!.postMessage({id, code: String(run)}, '*');
  });
}

/** Attaches to the shop, whose other origin is also that of the extension, and starts that. */
async function start(description: Partial<ExtensionDescription> = {}) {
  const {target, page} = await attachToPage(SITE);
  await vi.waitUntil(() =>
    ResourceTreeModel.frames()
      .map(({url}) => url)
      .some(url => url.endsWith('bank.html')),
  );
  const startPage = `${page.otherOrigin}/start.html`;
  // True needs an inspected URL that the extension may access. Without one, addExtension would
  // queue the description and return undefined.
  expect(ExtensionServer.instance().addExtension({startPage, ...description})).toBe(true);
  const frame = await frameOf(startPage);
  // Waits for the script as well as the frame, since code that ran earlier would find no API.
  await vi.waitUntil(() => ready.has(frame.contentWindow));
  return {target, page, frame};
}

test('An extension has a panel and a sidebar pane, evaluates in the page and hears of its requests', async () => {
  const {page, frame} = await start({name: 'Stock'});
  const facts = await runIn(frame, async () => {
    const requests: string[] = [];
    // A later runIn sends a separate function, which can reach this array only through the page's
    // global object.
    Object.assign(globalThis, {requests});
    rorezuvu.network.onRequestFinished.addListener(({request}) => requests.push((request as {url: string}).url));
    await rorezuvu.panels.create('Stock', 'panel.html');
    const pane = await rorezuvu.panels.createSidebarPane('elements', 'Basket');
    await pane.setExpression('basket', 'Basket');
    // The basket has no pears, so this reads the length of undefined. The TypeError happens in the
    // shop and reaches the extension as a rejection.
    const failure = await rorezuvu.page.evaluate('basket.pears.length').catch(error => error.message);
    return {failure, basket: await rorezuvu.page.evaluate('basket')};
  });
  expect(facts).toEqual({failure: expect.stringContaining('TypeError'), basket: {apples: 3}});

  const {tabbedPane} = InspectorView.instance();
  tabbedPane.selectTab(tabbedPane.tabIds()[0]);
  const panelFrame = await frameOf(`${page.otherOrigin}/panel.html`);
  // An iframe is 150 pixels high by default, so more than 500 shows that the panel stretches it.
  await expect.poll(() => panelFrame.getBoundingClientRect().height).toBeGreaterThan(500);

  // Takes the last pane of the bridge, which is the one just created.
  const [pane] = ExtensionBridge.instance().sidebarPanes().slice(-1);
  (await pane.widget()).show(root.element);
  await expect.poll(() => (pane as unknown as Widget).element.deepTextContent()).toContain('apples: 3');

  // Reads the body to its end, so that the request finishes and can be reported.
  await page.evaluate('fetch("stock.json").then(response => response.text())');
  await expect
    .poll(() => runIn(frame, async () => Reflect.get(globalThis, 'requests')))
    .toEqual([`${page.origin}/stock.json`]);
});

test('A file that an extension has saved has no changes once it is back at its first content', async () => {
  const {page, frame} = await start();
  const file = await vi.waitUntil(() => WorkspaceImpl.instance().uiSourceCodeForURL(`${page.origin}/`));
  await runIn(frame, async () => {
    const resources = await rorezuvu.page.getResources();
    await resources.find(({url}) => url.endsWith('/'))!.setContent('Closed', true);
  });
  expect([file.content(), file.hasCommits()]).toEqual(['Closed', true]);
  // The extension changed the inspector's copy and not what the site serves. Fetching the page
  // again therefore yields its first content, and the new revision cancels the commit.
  file.addRevision(await page.evaluate('fetch("/").then(response => response.text())'));
  expect(file.hasCommits()).toBe(false);
});

test('Nothing is kept up for a page that was loaded anew', async () => {
  const {frame} = await start({name: 'Stock'});
  await runIn(frame, async () => {
    rorezuvu.page.onResourceContentCommitted.addListener(() => {});
    rorezuvu.panels.setOpenResourceHandler(() => {});
    await rorezuvu.recorder.registerRecorderExtensionPlugin({replay() {}}, 'Stock');
  });
  // One entry for each thing set up above: the listener for commits, the handler for links and the
  // recorder plugin. It is a function so that the poll below reads them afresh.
  const state = () => [
    WorkspaceImpl.instance().hasResourceContentTrackingExtensions(),
    linkHandlers.has('Stock'),
    RecorderPluginManager.instance().plugins().length,
  ];
  expect(state()).toEqual([true, true, 1]);
  // The frame keeps its window while its document changes. When the new page registers, the server
  // finds the old port under the same window, closes it and dispatches its close event.
  frame.src += '?again';
  await expect.poll(state).toEqual([false, false, 0]);
});

test('An extension reaches nothing of a host that it is blocked on', async () => {
  // The other origin is on localhost and the shop on 127.0.0.1. The pattern thus blocks the bank
  // and leaves the shop within reach.
  const {target, page, frame} = await start({hostsPolicy: {runtimeBlockedHosts: ['*://localhost/*']}});
  await runIn(frame, async () => {
    const requests: string[] = [];
    Object.assign(globalThis, {requests});
    rorezuvu.network.onRequestFinished.addListener(({request}) => requests.push((request as {url: string}).url));
    // Its answer tells that the subscription has arrived.
    await rorezuvu.page.evaluate('1');
  });
  // The blocked request goes first. By the time the second one is heard, the first would have been
  // reported too, so a list with only the second shows that it was held back.
  await page.evaluate(`fetch("${page.otherOrigin}/stock.json").then(() => fetch("stock.json"))
    .then(response => response.text())`);
  const heard = () => runIn(frame, async () => Reflect.get(globalThis, 'requests') as string[]);
  await expect.poll(heard).toEqual([`${page.origin}/stock.json`]);

  const reached = await runIn(frame, async () => {
    const bank = `${location.origin}/bank.html`;
    const {entries} = await rorezuvu.network.getHAR();
    const resources = await rorezuvu.page.getResources();
    const contents = await Promise.all(resources.map(file => file.getContent()));
    return {
      evaluated: await rorezuvu.page.evaluate('balance', {frameURL: bank}).catch(error => error.message),
      urls: [...entries.map(({request}) => (request as {url: string}).url), ...resources.map(({url}) => url)],
      texts: contents.map(({content}) => content),
    };
  });
  expect(reached.evaluated).toBe('Operation failed: Permission denied');
  expect(reached.urls).toContain(page.url);
  // Compares with the shop's host instead of looking for localhost, because the bank's data: and
  // srcdoc frames have URLs that name no host and must not appear either.
  expect(reached.urls.filter(url => !url.startsWith('http://127.0.0.1:'))).toEqual([]);
  expect(reached.texts).toContainEqual(expect.stringContaining('<title>Shop</title>'));

  const bank = (await childTarget(target, Type.FRAME)).model(DebuggerModel)!;
  // Not awaited, because the evaluation pauses at the debugger statement in pay and can end only
  // after the resume at the end of the test.
  void bank.runtimeModel().agent.invoke_evaluate({expression: 'pay([new Uint8Array([1, 0, 0])])'});
  const callFrame = await vi.waitUntil(() => bank.callFrames?.[0]);
  const stopId = DebuggerWorkspaceBinding.instance().pluginManager.stopIdForCallFrame(callFrame);
  // The function below can't use stopId and has to spell out 0n. This check makes sure that it
  // means the bank's current stop, so that the refusal is about access and not about an unknown
  // stop.
  expect(stopId).toBe(0n);
  const memory = await runIn(frame, () =>
    rorezuvu.languageServices.getWasmLinearMemory(0, 3, 0n).catch(error => error.message),
  );
  expect(memory).toBe('Operation failed: Permission denied');
  await bank.agent.invoke_resume({});
});

test('What an extension asks for wrongly is refused, with the reason', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const {frame} = await start();
  const reasons = await runIn(frame, async () => {
    const {panels, page} = rorezuvu;
    const panel = await panels.create('Stock 2:3', 'panel.html');
    // The first title is already taken. The next two name URLs outside the extension's origin, and
    // the last three a frame, a context and a resource that can't be found. The codes below follow
    // this order.
    const attempts = [
      panels.create('Stock 2:3', 'panel.html'),
      panels.create('Elsewhere', 'https://elsewhere.test/'),
      panel.createButton({icon: '//elsewhere.test/icon.png'}),
      page.evaluate('1', {frameURL: 'https://elsewhere.test/'}),
      page.evaluate('1', {useContentScriptContext: true}),
      panels.openResource('https://elsewhere.test/'),
    ];
    // An attempt that succeeds becomes a string in the list, so it shows up as a mismatch at its
    // own position.
    return await Promise.all(attempts.map(attempt => attempt.then(String, error => error.code)));
  });
  expect(reasons).toEqual(['E_EXISTS', 'E_BADARG', 'E_BADARG', 'E_NOTFOUND', 'E_NOTFOUND', 'E_NOTFOUND']);
});

test('An extension waits for a page that it may run against; others get no port', async () => {
  const server = ExtensionServer.instance();
  const {port1, port2} = new MessageChannel();
  const answers: unknown[] = [];
  port1.onmessage = ({data}) => answers.push(data);
  // Posted by the test's own window, whose origin belongs to no registered extension, so the
  // server leaves the port alone.
  window.postMessage('registerExtension', '*', [port2]);

  const description = {startPage: 'http://localhost:1/start.html', hostsPolicy: {runtimeBlockedHosts: ['<all_urls>']}};
  // Both calls return undefined because no page is attached yet. Attaching tries both again: the
  // first is blocked on every URL and goes back into the queue, the second gets its script and
  // frame.
  expect(server.addExtension(description)).toBeUndefined();
  expect(server.addExtension({startPage: 'http://localhost:2/start.html'})).toBeUndefined();
  await attachToPage(SITE);
  await frameOf('http://localhost:2/start.html');
  expect([...scripts.keys()]).toEqual(['http://localhost:2']);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The origin of a data: URL is opaque and reads "null", which can't tell one extension from
  // another, so the setup fails.
  expect(server.addExtension({startPage: 'data:text/html,'})).toBe(false);
  port1.postMessage({command: 'getHAR', requestId: 1});
  // No event tells that an answer won't come, so a wrong one gets 100 milliseconds to arrive.
  await new Promise(resolve => setTimeout(resolve, 100));
  expect(answers).toEqual([]);
});
