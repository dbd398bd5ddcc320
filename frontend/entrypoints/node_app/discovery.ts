import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {reachableAddress} from '#core/sdk/target/Connections.ts';

/** The host's record of where it looks for devices and processes. */
export type DiscoveryConfig = Record<string, unknown>;

export function addressesOf({networkDiscoveryConfig: list}: DiscoveryConfig): string[] {
  return Array.isArray(list) ? list.filter(address => typeof address === 'string') : [];
}

/** Addresses without a host or a port are left out. */
export function remoteLocationsOf(addresses: readonly string[]): Protocol.Target.RemoteLocation[] {
  return addresses.flatMap(address => {
    const [host, portText] = reachableAddress(address).split(':');
    const port = Number.parseInt(portText, 10);
    return host && port ? [{host, port}] : [];
  });
}

/** Has the host send its configuration again, if it keeps one. */
export function requestDiscoveryConfig(): void {
  InspectorFrontendHostInstance.setDevicesUpdatesEnabled(false);
  InspectorFrontendHostInstance.setDevicesUpdatesEnabled(true);
}

/** The page's own list of addresses, which holds until the host sends a configuration. The built-in host never does. */
export function ownAddressesSetting(): Setting<string[]> {
  return Settings.instance().createListSetting<string>('node-connections', 'string');
}
