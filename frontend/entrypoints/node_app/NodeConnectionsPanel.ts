/*
 * Shows the address list and passes edits to whichever store is in use: the host's configuration
 * once one has arrived, the page's own setting until then.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import {addressesOf, type DiscoveryConfig, ownAddressesSetting, requestDiscoveryConfig} from './discovery.ts';
import {NodeConnectionsView} from './NodeConnectionsView.ts';
import styles from './nodeConnectionsPanel.css?inline';

/** Where the user lists the addresses at which Node.js processes wait for a debugger. */
export class NodeConnectionsPanel extends Panel {
  /**
   * Null until the host sends a configuration, which also decides where #store writes.
   */
  #config: DiscoveryConfig | null = null;

  constructor() {
    super('node-connection');
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('node-panel');
    this.contentElement.tabIndex = 0;
    this.setDefaultFocusedElement(this.contentElement);
    const center = this.contentElement.createChild('div', 'node-panel-center');
    center.createChild('div', 'node-panel-logo');

    const view = new NodeConnectionsView(addresses => this.#store(addresses));
    view.discoveryConfigChanged(ownAddressesSetting().get());
    view.show(center);
    InspectorFrontendHostInstance.events.addEventListener('devicesDiscoveryConfigChanged', ({data}) => {
      this.#config = data;
      view.discoveryConfigChanged(addressesOf(data));
    });
    // Asked for after the listener is in place, so that the answer can't be missed.
    requestDiscoveryConfig();
  }

  #store(addresses: string[]): void {
    if (this.#config) {
      // The host's other fields are copied along, since the whole record is sent and only the
      // addresses are replaced.
      InspectorFrontendHostInstance.setDevicesDiscoveryConfig({...this.#config, networkDiscoveryConfig: addresses});
    } else {
      ownAddressesSetting().set(addresses);
    }
  }
}
