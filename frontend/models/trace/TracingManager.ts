import type {TracingApi, TracingDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';
import type {Event} from './types/Events.ts';
import {inRuntimeWords, OWN_WORD, wordOfOfferedCategories} from './types/RuntimeCategories.ts';

export interface TracingManagerClient {
  traceEventsCollected(events: Event[]): void;
  /** The fraction of the runtime's trace buffer that is in use. */
  tracingBufferUsage(usage: number): void;
  /** An estimate, since the runtime doesn't say how many events will come. */
  eventsRetrievalProgress(progress: number): void;
  /** Nothing is called after this. */
  tracingComplete(): void;
}

/** A browser that has just started offers no categories for a moment. */
const CATEGORY_ATTEMPTS = 20;
const CATEGORY_RETRY_DELAY = 100;

/** Records traces of a target, for one client at a time. */
export class TracingManager extends SDKModel<void> implements TracingDispatcher {
  static readonly modelName = 'TracingManager';

  readonly #agent: TracingApi;
  #client: TracingManagerClient | null = null;
  #eventsRetrieved = 0;
  #stopping = false;
  #runtimeWord: string | null = null;
  /** Set while the start waits for the runtime's word; an end must not overtake it. */
  #preparing: Promise<unknown> | null = null;

  constructor(target: Target) {
    super(target);
    this.#agent = target.tracingAgent();
    target.registerTracingDispatcher(this);
  }

  /** Null for a target that can't trace. Registers the model, so that pages that never trace don't load it. */
  static forTarget(target: Target): TracingManager | null {
    SDKModel.register(TracingManager, {capabilities: Capability.TRACING, autostart: false});
    return target.model(TracingManager);
  }

  /**
   * Takes comma-separated categories, written with our word ("rorezuvu.timeline"), and asks for them in the runtime's.
   * A refusal is not thrown, but returned as the reply's error.
   */
  async start(
    client: TracingManagerClient,
    categories: string,
    options: string,
  ): Promise<Protocol.ProtocolResponseWithError> {
    if (this.#client) {
      throw new Error('Tracing is already started');
    }
    this.#client = client;
    if (!this.#runtimeWord && categories.includes(OWN_WORD)) {
      this.#preparing = this.#learnRuntimeWord();
      await this.#preparing;
      this.#preparing = null;
    }
    const response = await this.#agent.invoke_start({
      bufferUsageReportingInterval: 500,
      categories: inRuntimeWords(categories, this.#runtimeWord ?? OWN_WORD),
      options,
      transferMode: 'ReportEvents',
    });
    if (response.getError() && this.#client === client) {
      this.#forgetRecording();
    }
    return response;
  }

  async #learnRuntimeWord(): Promise<void> {
    for (let attempt = 0; attempt < CATEGORY_ATTEMPTS; attempt++) {
      const response = await this.#agent.invoke_getCategories();
      if (response.getError()) {
        return;
      }
      this.#runtimeWord = wordOfOfferedCategories(response.categories ?? []);
      if (this.#runtimeWord) {
        return;
      }
      await new Promise(resolve => setTimeout(resolve, CATEGORY_RETRY_DELAY));
    }
  }

  /** The recording is over when the client's `tracingComplete` is called. Resolves to the error if that is refused. */
  stop(): Promise<string | undefined> {
    if (!this.#client) {
      throw new Error('Tracing is not started');
    }
    if (this.#stopping) {
      throw new Error('Tracing is already being stopped');
    }
    this.#stopping = true;
    return this.#end();
  }

  /** Abandons a recording. */
  async reset(): Promise<void> {
    if (this.#client) {
      await this.#end();
    }
    this.#forgetRecording();
  }

  async #end(): Promise<string | undefined> {
    if (this.#preparing) {
      await this.#preparing;
    }
    return (await this.#agent.invoke_end()).getError();
  }

  #forgetRecording(): void {
    this.#client = null;
    this.#eventsRetrieved = 0;
    this.#stopping = false;
  }

  /** The mobile runtime has recorded on its own and is about to send the events. */
  rnPrepareForTraceCapturedInBackground(client: TracingManagerClient): void {
    this.#client = client;
    this.#stopping = true;
  }

  bufferUsage({value, percentFull}: Protocol.Tracing.BufferUsageEvent): void {
    this.#client?.tracingBufferUsage(value || percentFull || 0);
  }

  dataCollected({value}: Protocol.Tracing.DataCollectedEvent): void {
    const client = this.#client;
    if (client) {
      client.traceEventsCollected(value as unknown as Event[]);
      this.#eventsRetrieved += value.length;
      client.eventsRetrievalProgress(Math.min(this.#eventsRetrieved / 900_000 + 0.15, 0.9));
    }
  }

  tracingComplete(): void {
    const client = this.#client;
    // Called first, so that the client can start its next recording at once.
    this.#forgetRecording();
    client?.tracingComplete();
  }
}
