/*
 * Starts a trace through the session, collects the events in the batches in which they arrive, and
 * returns them as one list when stopped. Before starting, it asks the browser for its categories,
 * so that the wanted ones can be put in the runtime's words. The batches are kept, so an instance
 * serves a single recording.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {
  BASIC_CATEGORIES,
  inRuntimeWords,
  OWN_WORD,
  wordOfOfferedCategories,
} from '#models/trace/types/RuntimeCategories.ts';
import type {Session} from '#services/dedezuduz/Session.ts';

const CATEGORIES = [
  ...BASIC_CATEGORIES,
  'navigation',
  ...['target-rundown', 'v8-source-rundown', 'screenshot'].map(name => `disabled-by-default-rorezuvu.${name}`),
];

/** A browser that has just started may not list its categories yet. */
const CATEGORY_ATTEMPTS = 20;
/**
 * In milliseconds. With 20 attempts, the waiting adds up to about 2 seconds before OWN_WORD is
 * used.
 */
const CATEGORY_RETRY_DELAY = 100;

/** Records one trace of the page. */
export class TraceRecorder {
  readonly #session: Session;
  readonly #batches: Event[][] = [];

  constructor(session: Session) {
    this.#session = session;
  }

  async start(additionalCategories: string): Promise<void> {
    // An empty addition is left out, as it would leave a stray comma at the end.
    const categories = [...CATEGORIES, ...(additionalCategories ? [additionalCategories] : [])].join();
    this.#session.on<Protocol.Tracing.DataCollectedEvent>('Tracing.dataCollected', ({value}) =>
      this.#batches.push(value as unknown as Event[]),
    );
    await this.#session
      .send('Tracing.start', {
        transferMode: 'ReportEvents',
        categories: inRuntimeWords(categories, await this.#learnRuntimeWord()),
      })
      .catch(error => {
        throw new Error(`TRACING_ALREADY_STARTED: ${error.message}`);
      });
  }

  async #learnRuntimeWord(): Promise<string> {
    for (let attempt = 0; attempt < CATEGORY_ATTEMPTS; attempt++) {
      const {categories = []} = await this.#session.send('Tracing.getCategories');
      const word = wordOfOfferedCategories(categories);
      if (word) {
        return word;
      }
      await new Promise(resolve => setTimeout(resolve, CATEGORY_RETRY_DELAY));
    }
    return OWN_WORD;
  }

  async stop(): Promise<Event[]> {
    // Listening has to begin before the end is requested, or the event could pass unnoticed and
    // the wait would never finish. The browser sends it after the last batch, so the list is
    // complete by then.
    const complete = new Promise<void>(resolve => this.#session.on('Tracing.tracingComplete', () => resolve()));
    await this.#session.send('Tracing.end');
    await complete;
    return this.#batches.flat();
  }
}
