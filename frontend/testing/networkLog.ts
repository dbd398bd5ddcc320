import {Settings} from '#core/common/Settings.ts';
import {Connection} from '#core/protocol_client/Connection.ts';
import {experiments} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Type} from '#core/sdk/Target.ts';
import {TargetManager} from '#core/sdk/TargetManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {NetworkLogView} from '#panels/network/NetworkLogView.ts';
import {FilterBar} from '#ui/legacy/FilterBar.ts';
import {VBox} from '#ui/legacy/Widget.ts';
import {ZoomManager} from '#ui/legacy/ZoomManager.ts';
import {ProtocolPeer} from './ProtocolPeer.ts';
import {setUpPage} from './page.ts';

const EXPERIMENTS = ['react-native-specific-ui', 'network-panel-filter-bar-redesign'];

/** The request log of one target, alone on the page, with its filter bar above. Nothing was requested yet. */
export async function showNetworkLog(settings: Record<string, unknown> = {}) {
  setUpPage({'network.group-by-frame': false, 'network-color-code-resource-types': false, ...settings});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  const known = new Set(experiments.allConfigurableExperiments().map(({name}) => name));
  for (const name of EXPERIMENTS) {
    if (!known.has(name)) {
      experiments.register(name, name);
    }
    experiments.enableForTest(name);
  }
  SDKModel.registeredModels.clear();
  registerModels();
  TargetManager.instance({forceNew: true});
  NetworkLog.removeInstance();
  const peer = new ProtocolPeer();
  Connection.setFactory(() => peer);
  const target = TargetManager.instance().createTarget('main', '', Type.FRAME, null);
  await peer.settled();

  const root = new VBox();
  root.element.style.cssText = 'position: absolute; inset: 0';
  root.markAsRoot();
  root.show(document.body);
  const filterBar = new FilterBar('network-panel', true);
  const largeRows = Settings.instance().createSetting('network-log-large-rows', false);
  const view = new NetworkLogView(filterBar, document.createElement('div'), largeRows);
  view.switchViewMode(true);
  filterBar.show(root.element);
  view.show(root.element);
  return {view, filterBar, target, peer, log: NetworkLog.instance()};
}
