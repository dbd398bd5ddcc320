import {NetworkManager} from '#core/sdk/ids.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

// What can be revealed of a trace, for those who know neither traces nor the panels that show them.

/** A whole trace. */
export class TraceObject<Event = unknown, Metadata = object> {
  readonly traceEvents: readonly Event[];
  readonly metadata: Metadata;

  constructor(traceEvents: readonly Event[], metadata: Metadata = {} as Metadata) {
    this.traceEvents = traceEvents;
    this.metadata = metadata;
  }
}

/** One event of the trace that is shown. */
export class RevealableEvent<Event = unknown> {
  readonly event: Event;

  constructor(event: Event) {
    this.event = event;
  }
}

/** The live request behind a trace's network event. */
export class RevealableNetworkRequest {
  readonly networkRequest: NetworkRequest;

  constructor(networkRequest: NetworkRequest) {
    this.networkRequest = networkRequest;
  }

  /** Null when no target knows the request, as with a trace from a file. */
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
