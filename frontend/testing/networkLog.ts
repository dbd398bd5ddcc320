/*
 * Builds a page on which tests can drive the request log, with a `ProtocolPeer` in place of a real
 * connection. `createLoggedTarget` replaces the global managers, creates the target and waits for
 * the peer to settle; `showNetworkLog` then puts a filter bar and a log view into the root it got
 * from there. Both work on global instances, so a later call takes the place of an earlier one's
 * managers and log.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {Connection} from '#core/protocol_client/Connection.ts';
import {experiments} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {NetworkLogView} from '#panels/network/log/NetworkLogView.ts';
import {registerSettings} from '#panels/network/network-meta.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {FilterBar} from '#ui/legacy/toolbar/FilterBar.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {ProtocolPeer} from './ProtocolPeer.ts';
import {setUpPage} from './page.ts';

const EXPERIMENTS = ['react-native-specific-ui', 'network-panel-filter-bar-redesign'];

/** A page with one target, whose log is empty. */
export async function createLoggedTarget(settings: Record<string, unknown> = {}) {
  setUpPage(settings, registerSettings);
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  // The registry is global, so names that an earlier call registered are skipped: a first call may
  // add both, a second adds none.
  const known = new Set(experiments.allConfigurableExperiments().map(({name}) => name));
  for (const name of EXPERIMENTS) {
    if (!known.has(name)) {
      experiments.register(name, name);
    }
  }
  experiments.enableExperimentsByDefault(EXPERIMENTS);
  // Emptied first, so that registering the models again starts from nothing.
  SDKModel.registeredModels.clear();
  registerModels();
  TargetManager.instance({forceNew: true});
  NetworkLog.removeInstance();
  const peer = new ProtocolPeer();
  // Must precede `createTarget`, so that the new target's connection is this peer.
  Connection.setFactory(() => peer);
  const target = TargetManager.instance().createTarget('main', '', Type.FRAME, null);
  await peer.settled();

  const root = new VBox();
  root.element.style.cssText = 'position: absolute; inset: 0';
  // The body belongs to no widget, so the box is marked as a root before it is shown there.
  root.markAsRoot();
  root.show(document.body);
  return {root, target, peer, log: NetworkLog.instance()};
}

/** The request log of one target, with its filter bar above. Nothing was requested yet. Detach `root` at the end. */
export async function showNetworkLog(settings: Record<string, unknown> = {}) {
  const {root, target, peer, log} = await createLoggedTarget(settings);
  const filterBar = new FilterBar('network-panel', true);
  const largeRows = Settings.instance().createSetting('network-log-large-rows', false);
  const view = new NetworkLogView(filterBar, document.createElement('div'), largeRows);
  view.switchViewMode(true);
  // Shown before the view, so that the bar comes first in the shared root.
  filterBar.show(root.element);
  view.show(root.element);
  return {root, view, filterBar, target, peer, log};
}

/** What an element says by itself, as a cell without its second line. */
export function ownText(element: Element | null): string {
  // Only direct text nodes count: `a<div>b</div>c` gives "ac", and null gives an empty string.
  const texts = [...(element?.childNodes ?? [])].filter(node => node instanceof Text);
  return texts.map(({data}) => data).join('');
}
