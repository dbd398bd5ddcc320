/*
 * Turns the text of an event stream into calls of a callback. Chunks are decoded and cut into
 * lines, each line fills a field, and a blank line delivers the event collected so far. The
 * decoder, the unfinished line and the fields carry over from one chunk to the next, so chunks
 * must be added in order.
 */
import {decode} from '#core/common/resources/Base64.ts';
import {decoderFor} from '#models/text_utils/decoderFor.ts';

type EventCallback = (eventType: string, data: string, eventId: string) => void;

/** Parses server-sent events from a body that arrives in chunks. */
export class EventStreamParser {
  readonly #onEvent: EventCallback;
  readonly #decoder: TextDecoder;
  #afterCarriageReturn = false;
  #line = '';
  #eventId = '';
  #data = '';
  #eventType = '';

  constructor(onEvent: EventCallback, charset?: string) {
    this.#onEvent = onEvent;
    this.#decoder = decoderFor(charset);
  }

  /** Settles when the chunk's events have been delivered. A character may be split between two chunks. */
  async addBase64Chunk(chunk: string): Promise<void> {
    this.addText(this.#decoder.decode(decode(chunk), {stream: true}));
  }

  addText(text: string): void {
    let start = 0;
    for (let index = 0; index < text.length; index++) {
      const character = text[index];
      // The \n of a \r\n pair ends no second line, even if the pair is split between two chunks.
      // Otherwise it would count as a blank line and deliver the event too early.
      if (this.#afterCarriageReturn && character === '\n') {
        this.#afterCarriageReturn = false;
        start = index + 1;
        continue;
      }
      this.#afterCarriageReturn = character === '\r';
      if (character === '\r' || character === '\n') {
        const line = this.#line + text.slice(start, index);
        this.#line = '';
        start = index + 1;
        this.#readLine(line);
      }
    }
    this.#line += text.slice(start);
  }

  #readLine(line: string): void {
    if (!line) {
      // Even an empty data field leaves a \n here and so counts as data. The last \n is cut off on
      // delivery.
      if (this.#data) {
        this.#onEvent(this.#eventType || 'message', this.#data.slice(0, -1), this.#eventId);
        this.#data = '';
      }
      this.#eventType = '';
      return;
    }
    const colon = line.indexOf(':');
    const field = colon === -1 ? line : line.slice(0, colon);
    const value = colon === -1 ? '' : line.slice(colon + (line[colon + 1] === ' ' ? 2 : 1));
    switch (field) {
      case 'event':
        this.#eventType = value;
        break;
      case 'data':
        this.#data += `${value}\n`;
        break;
      case 'id':
        this.#eventId = value;
        break;
    }
  }
}
