/*
 * Runs the app observers and the reconnect button against a real InspectorView filled with small
 * made-up views. The setup builds the whole chain anew for each test: settings and experiments,
 * views, the workbench, the models, the observers and lastly a target connected to a protocol
 * peer. A test then emits app events through that peer and looks at the tabs, the title, the
 * drawer or the Console. Removing views and loading panels is asynchronous, so those results are
 * awaited.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ReactNativeApplicationModel} from '#core/sdk/runtime/ReactNativeApplicationModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NVRAWelcome} from '#panels/rn_welcome/NVRAWelcome.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {ActionDelegate, InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {
  registerLocationResolver,
  registerViewExtension,
  resetViewRegistration,
} from '#ui/legacy/views/ViewRegistration.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {SimpleApp} from '../main/SimpleApp.ts';
import {KeldraAppInfoObserver} from './KeldraAppInfoObserver.ts';
import {KeldraFeatureObserver} from './KeldraFeatureObserver.ts';
import {KeldraReconnectDeviceButton} from './KeldraReconnectDeviceButton.ts';

const FRAMES = 'enable-timeline-frames';
let peer: ProtocolPeer;
let target: Target;

const tabs = () => InspectorView.instance().tabbedPane.tabIds();
/**
 * Network inspection is on by default, since metadata without that flag would remove the Network
 * panel in tests about something else. A test can override it, because its own values are spread
 * last.
 */
const announce = (metadata: object) =>
  peer.emit('ReactNativeApplication.metadataUpdated', {unstable_networkInspectionEnabled: true, ...metadata});

beforeEach(async () => {
  experiments.clearForTest();
  setUpPage({language: 'en-US', currentDockState: 'right', 'shortcut-panel-switch': false});
  experiments.register(FRAMES, '');
  // Set explicitly, so that the first frame recording event always finds the experiment off.
  experiments.setEnabled(FRAMES, false);
  // With the registry emptied, the four views below are all there is, and tests can compare
  // complete lists of tabs.
  resetViewRegistration();
  for (const [id, location] of [
    ['console', 'panel'],
    ['network', 'panel'],
    ['timeline', 'panel'],
    ['console-view', 'drawer-view'],
  ]) {
    registerViewExtension({
      id,
      location,
      title: () => id,
      commandPrompt: () => id,
      loadView: async () => {
        const panel = new VBox();
        // The button is the panel's one child. The test for several hosts counts it and checks
        // that it becomes inert.
        panel.element.createChild('button').textContent = id;
        return panel;
      },
    });
  }
  for (const name of ['panel', 'drawer-view']) {
    // Both location names lead to the InspectorView, which holds the panels as well as the drawer.
    registerLocationResolver({name, loadResolver: async () => InspectorView.instance()});
  }
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
  // The managers must be dropped before the interface is presented, or views of the previous test
  // would live on in them. The old root element is removed for the same reason.
  ViewManager.removeInstance();
  InspectorView.removeInstance();
  document.querySelector('.root-view')?.remove();
  new SimpleApp().presentUI(document);

  registerModels();
  // Models and observers have to be in place before createTarget(), so that the target starts with
  // the application model and its metadata events have listeners.
  SDKModel.register(ReactNativeApplicationModel, {capabilities: 0, autostart: true, early: true});
  new KeldraAppInfoObserver(TargetManager.instance());
  new KeldraFeatureObserver(TargetManager.instance());
  peer = new ProtocolPeer();
  ({target} = createTarget({peer}));
  await peer.settled();
});

test('the window is named after the app and its device', () => {
  announce({appDisplayName: 'Shop', deviceName: 'Pixel 7'});
  expect(document.title).toBe('Shop (Pixel 7) - RorEzuvu');
  // The second announcement names no device, so '(Pixel 7)' has to disappear from the title.
  announce({appDisplayName: 'Shop', unstable_isProfilingBuild: true});
  expect(document.title).toBe('Shop [PROFILING] - RorEzuvu');
});

test('an app whose network cannot be inspected has no Network panel, unless the address asks for it', async () => {
  Runtime.setQueryParamForTesting('unstable_enableNetworkPanel', 'true');
  announce({unstable_networkInspectionEnabled: false});
  // Waiting first makes the check meaningful: a removal that was started by mistake gets time to
  // show.
  await peer.settled();
  expect(tabs()).toContain('network');
  Runtime.setQueryParamForTesting('unstable_enableNetworkPanel', '');
  announce({unstable_networkInspectionEnabled: false});
  await vi.waitFor(() => expect(tabs()).toEqual(['console', 'timeline']));
});

test('a profiling build keeps only what needs no debugger', async () => {
  const welcome = new NVRAWelcome();
  // The drawer is opened so that there is something to close.
  InspectorView.instance().showDrawer({focus: false, hasTargetDrawer: false});
  announce({unstable_isProfilingBuild: true});
  // 'console' and 'network' are removed by their ids, while 'timeline' needs no debugger.
  await vi.waitFor(() => expect(tabs()).toEqual(['timeline']));
  await vi.waitFor(() => expect(InspectorView.instance().drawerTabbedPane.tabIds()).toEqual([]));
  expect(InspectorView.instance().drawerVisible()).toBe(false);
  welcome.markAsRoot();
  // Showing the welcome panel must not bring back the emptied drawer, and neither may the toggle
  // action, which reports false because it did nothing.
  welcome.show(document.body);
  expect(InspectorView.instance().drawerVisible()).toBe(false);
  expect(new ActionDelegate().handleAction(Context.instance(), 'main.toggle-drawer')).toBe(false);
  expect(InspectorView.instance().drawerVisible()).toBe(false);
  welcome.detach();
});

test('frame recording that becomes available asks for a reload, once', () => {
  const warn = vi.spyOn(InspectorView.instance(), 'displayReloadRequiredWarning');
  announce({unstable_frameRecordingEnabled: true});
  // By now the first event has switched the experiment on, so the repeated one must not warn
  // again.
  announce({unstable_frameRecordingEnabled: true});
  expect(warn).toHaveBeenCalledOnce();
  expect(experiments.isEnabled(FRAMES)).toBe(true);
});

test('several hosts in one app close the panels that cannot tell them apart', async () => {
  // The Network tab is open before the event, so the alert has to come from the check of the
  // selected tab and not from a selection event.
  await ViewManager.instance().showView('network');
  const panel = (await ViewManager.instance().view('network').widget()).element;
  // The first state changes nothing, the second blocks the panels, and the third must not do so
  // again.
  for (const isSingleHost of [true, false, false]) {
    peer.emit('ReactNativeApplication.systemStateChanged', {isSingleHost});
  }
  // Two children are expected: the alert and the original button.
  await vi.waitFor(() => expect(panel.children).toHaveLength(2));
  const alert = panel.firstElementChild?.shadowRoot;
  expect(alert?.querySelector('.title')?.textContent).toBe('Network inspection is unavailable');
  expect(alert?.querySelector('.detail')?.textContent).toMatch(/See this discussion\.$/);
  expect(panel.querySelector('button')?.inert).toBe(true);
  // Leaving the tab and returning selects it anew, which must not add another alert.
  await ViewManager.instance().showView('console');
  await ViewManager.instance().showView('network');
  await peer.settled();
  expect(panel.children).toHaveLength(2);
  // One target and two reports of several hosts still make a single command.
  expect(peer.sent('Network.disable')).toHaveLength(1);
});

test('when the app is gone, a button leads back, and the Console says how to keep its messages', () => {
  // Built directly and not through instance(), so that no button is shared with another test.
  const button = new KeldraReconnectDeviceButton().item();
  expect(button.visible()).toBe(false);
  // The model is fetched while the target is alive, because the hint is added to it during the
  // disposal.
  const consoleModel = target.model(ConsoleModel)!;
  target.dispose('closed');
  expect(button.visible()).toBe(true);
  expect(button.element.textContent).toBe('Reconnect RorEzuvu');
  expect(consoleModel.messages().at(-1)).toMatchObject({source: 'recommendation', context: 'keldra_preserve_log_rec'});
});
