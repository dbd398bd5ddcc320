/*
 * Answers a lookup from the requests that the log already holds, and otherwise listens for new
 * ones and resolves the id when its request is added.
 */
import {ResolverBase} from '#core/common/async/ResolverBase.ts';
import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {NetworkLog, type RequestAddedEvent} from './NetworkLog.ts';

/** Finds a request by its id. Waits if it hasn't been reported yet. */
export class RequestResolver extends ResolverBase<Protocol.Network.RequestId, NetworkRequest> {
  readonly networkLog: NetworkLog;
  networkListener: EventDescriptor | null = null;

  constructor(networkLog = NetworkLog.instance()) {
    super();
    this.networkLog = networkLog;
  }

  protected override getForId(requestId: Protocol.Network.RequestId): NetworkRequest | null {
    // Several requests can share an id. The first one is taken, and an empty list gives null.
    return this.networkLog.requestsForId(requestId)[0] ?? null;
  }

  onRequestAdded({data: {request}}: EventTargetEvent<RequestAddedEvent>): void {
    const requestId = request.backendRequestId();
    // A request without a backend id can't be what a caller waits for.
    if (requestId) {
      this.onResolve(requestId, request);
    }
  }

  protected override startListening(): void {
    // A second call keeps the first listener, since stopListening can remove just the one that is
    // stored.
    this.networkListener ??= this.networkLog.addEventListener('RequestAdded', this.onRequestAdded, this);
  }

  protected override stopListening(): void {
    if (this.networkListener) {
      removeEventListeners([this.networkListener]);
      this.networkListener = null;
    }
  }
}
