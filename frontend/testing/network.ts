/*
 * Sets up a network manager on a scripted peer and sends it the events of a request. A test calls
 * `createNetworkManager` first, then passes its peer and one request id to the start, response and
 * finish functions in that order. Their default times, 100, 101 and 102, follow this order too.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CookieModel} from '#core/sdk/network/CookieModel.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {ProtocolPeer} from './ProtocolPeer.ts';
import {createTarget} from './targets.ts';

/**
 * The highest bit that is still positive in a 32-bit shift, 1073741824.
 */
const NOBODY_HAS = 1 << 30;

/** A network manager on a scripted peer, alone: the peer hears of nothing but the network. */
export function createNetworkManager(options: Parameters<typeof createTarget>[0] = {}): {
  manager: NetworkManager;
  peer: ProtocolPeer;
} {
  // The registry is shared, so models registered earlier are dropped. The three below are entered
  // before the target is created.
  SDKModel.registeredModels.clear();
  SDKModel.register(NetworkManager, {capabilities: 0, autostart: true});
  SDKModel.register(CookieModel, {capabilities: 0, autostart: false});
  SDKModel.register(ResourceTreeModel, {capabilities: NOBODY_HAS, autostart: false});
  const {target, peer} = createTarget(options);
  return {manager: target.model(NetworkManager) as NetworkManager, peer};
}

/** Reports a request as the debug server does, with what the test changes. */
export function startRequest(
  peer: ProtocolPeer,
  requestId: string,
  {
    url = `https://api.example/${requestId}`,
    timestamp = 100,
    redirectHasExtraInfo,
    ...request
  }: Partial<Protocol.Network.Request & {timestamp: number; redirectHasExtraInfo: boolean}> = {},
): void {
  // `timestamp` also serves as the wall time, so the two clocks have no offset. Fields in
  // `request` come last and replace the defaults, for example the method.
  peer.emit('Network.requestWillBeSent', {
    requestId,
    loaderId: requestId,
    documentURL: url,
    request: {url, method: 'GET', headers: {}, hasPostData: false, ...request},
    timestamp,
    wallTime: timestamp,
    initiator: {type: 'script'},
    type: 'Fetch',
    redirectHasExtraInfo,
  });
}

/**
 * The caller's fields replace the defaults one by one; `headers` is replaced whole, not merged.
 */
export function receiveResponse(
  peer: ProtocolPeer,
  requestId: string,
  {timestamp = 101, ...response}: Partial<Protocol.Network.Response & {timestamp: number}> = {},
): void {
  peer.emit('Network.responseReceived', {
    requestId,
    loaderId: requestId,
    timestamp,
    type: 'Fetch',
    response: {
      url: '',
      status: 200,
      statusText: 'OK',
      headers: {},
      mimeType: 'application/json',
      connectionReused: false,
      connectionId: 0,
      encodedDataLength: 0,
      securityState: 'unknown',
      ...response,
    },
  });
}

/**
 * The id must be that of the started request, since it is all that links the events.
 */
export function finishRequest(peer: ProtocolPeer, requestId: string, encodedDataLength = 0, timestamp = 102): void {
  peer.emit('Network.loadingFinished', {requestId, timestamp, encodedDataLength});
}
