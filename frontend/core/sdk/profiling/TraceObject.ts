import {NetworkManager} from '#core/sdk/ids.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

// Objects of a trace that can be revealed by code that knows neither traces nor the panels that show them.

/** A whole trace. */
export class TraceObject<Event = unknown, Metadata = object> {
  readonly traceEvents: readonly Event[];
  readonly metadata: Metadata;

  constructor(traceEvents: readonly Event[], metadata: Metadata = {} as Metadata) {
    this.traceEvents = traceEvents;
    this.metadata = metadata;
  }
}

/** One event of the trace that is currently shown. */
export class RevealableEvent<Event = unknown> {
  readonly event: Event;

  constructor(event: Event) {
    this.event = event;
  }
}

/** The live request that a network event of a trace belongs to. */
export class RevealableNetworkRequest {
  readonly networkRequest: NetworkRequest;

  constructor(networkRequest: NetworkRequest) {
    this.networkRequest = networkRequest;
  }

  /** Null if no target knows the request, for example if the trace comes from a file. */
  static create({args}: {args: {data: {requestId: string; url: string}}}): RevealableNetworkRequest | null {
    const {requestId, url} = args.data;
    for (const manager of TargetManager.instance().models(NetworkManager)) {
      const request = manager.requestForId(requestId);
      if (request?.url() === url) {
        return new RevealableNetworkRequest(request);
      }
    }
    return null;
  }
}
