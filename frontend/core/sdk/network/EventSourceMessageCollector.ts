/*
 * Keeps a list of a request's server-sent events and announces additions to the request's
 * listeners. When the body is the source, its chunks are parsed as they come in, and the complete
 * body is parsed once more at the end to recover events from before the stream was followed.
 */
import type {ContentData} from '#models/text_utils/ContentData.ts';
import {isError} from '#models/text_utils/StreamingContentData.ts';
import {EventStreamParser} from './EventStreamParser.ts';
import type {NetworkRequest} from './NetworkRequest.ts';

export interface EventSourceMessage {
  eventName: string;
  eventId: string;
  data: string;
  /** Seconds since the epoch. */
  time: number;
}

/** The server-sent events of one request. They are either reported by the backend or parsed from the incoming body. */
export class EventSourceMessageCollector {
  readonly #request: NetworkRequest;
  #messages: EventSourceMessage[] = [];
  /**
   * Must be set before text is parsed, because the parser's callback stamps it on each event.
   */
  #currentTime = 0;

  constructor(request: NetworkRequest, parseStream: boolean) {
    this.#request = request;
    if (parseStream) {
      void this.#readBody();
    }
  }

  get eventSourceMessages(): EventSourceMessage[] {
    return this.#messages;
  }

  onProtocolEventSourceMessageReceived(eventName: string, data: string, eventId: string, time: number): void {
    this.#record({eventName, eventId, data, time});
  }

  async #readBody(): Promise<void> {
    const request = this.#request;
    this.#currentTime = request.pseudoWallTime(request.startTime);
    const parser = new EventStreamParser(
      (eventName, data, eventId) => this.#record({eventName, eventId, data, time: this.#currentTime}),
      request.charset(),
    );
    const content = await request.requestStreamingContent();
    if (isError(content)) {
      return;
    }
    // The listeners are added in the same turn in which the content received so far is read, so no
    // chunk can slip in between.
    content.addEventListener('ChunkAdded', ({data: {chunk}}) => {
      this.#currentTime = request.pseudoWallTime(request.endTime);
      void parser.addBase64Chunk(chunk);
    });
    content.addEventListener('Completed', () => this.#readAgain(content.content()));
    const received = content.content();
    if (received.createdFromBase64) {
      void parser.addBase64Chunk(received.base64);
    } else {
      parser.addText(received.text);
    }
  }

  /** Adds the events that are missing at the beginning. The others keep their times. */
  #readAgain(body: ContentData): void {
    const received = this.#messages;
    const time = this.#request.pseudoWallTime(this.#request.startTime);
    const messages: EventSourceMessage[] = [];
    new EventStreamParser((eventName, data, eventId) => messages.push({eventName, eventId, data, time})).addText(
      body.text,
    );
    const missing = messages.length - received.length;
    // With 5 events parsed and 3 received, missing is 2: index 2 takes the time of received[0],
    // while indices 0 and 1 find nothing and get the request's start time.
    this.#messages = messages.map((message, index) => ({...message, time: received[index - missing]?.time ?? time}));
    // The later ones were already announced when they were recorded.
    for (const message of this.#messages.slice(0, missing)) {
      this.#request.dispatchEventToListeners('EventSourceMessageAdded', message);
    }
  }

  #record(message: EventSourceMessage): void {
    // Stored first, so that a listener already finds the message in the list.
    this.#messages.push(message);
    this.#request.dispatchEventToListeners('EventSourceMessageAdded', message);
  }
}
