import type {NetworkManager} from '#core/sdk/network/NetworkManager.ts';

/** Names a request by its id. Revealing it opens the request in the Network panel. */
export class NetworkRequestId {
  readonly requestId: string;
  readonly manager: NetworkManager;

  constructor(requestId: string, manager: NetworkManager) {
    this.requestId = requestId;
    this.manager = manager;
  }
}
