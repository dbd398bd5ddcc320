import type {Socket} from 'node:net';

/** In characters. With longer batches, a page that draws what it receives would show the first ones later. */
const BATCH_LENGTH = 64 << 10;

/**
 * Writes WebSocket text messages straight to their connection. Everything written in one turn of the event loop is sent
 * as one piece, which more than doubles the throughput compared with one write per message.
 */
export class FrameWriter {
  readonly #connection: Socket;
  readonly #inBatches: boolean;
  #corked = false;
  #batch: string[] = [];
  #batchLength = 0;

  /** With `inBatches`, events that are written together come as one JSON array. */
  constructor(connection: Socket, inBatches = false) {
    this.#connection = connection;
    this.#inBatches = inBatches;
  }

  writeEvent(text: string): void {
    if (!this.#inBatches) {
      this.write(text);
      return;
    }
    if (this.#batch.length === 0) {
      // Before anything else can happen, such as the end of the connection.
      process.nextTick(() => this.flush());
    }
    this.#batch.push(text);
    this.#batchLength += text.length;
    if (this.#batchLength >= BATCH_LENGTH) {
      this.flush();
      this.#uncork();
    }
  }

  /** Writes the events that wait for others. */
  flush(): void {
    const batch = this.#batch;
    if (batch.length > 0) {
      this.#batch = [];
      this.#batchLength = 0;
      this.#writeFrame(batch.length === 1 ? batch[0] : `[${batch.join()}]`);
    }
  }

  write(text: string): void {
    this.flush();
    this.#cork();
    this.#writeFrame(text);
  }

  #writeFrame(text: string): void {
    const length = Buffer.byteLength(text);
    const frame = Buffer.allocUnsafe(headerSize(length) + length);
    frame.write(text, writeHeader(frame, length));
    this.#connection.write(frame);
  }

  /** Writes a text given as pieces of UTF-8, and calls `done` when they are no longer needed. */
  writePieces(pieces: readonly Buffer[], done: () => void): void {
    this.flush();
    this.#cork();
    const length = pieces.reduce((sum, piece) => sum + piece.length, 0);
    const header = Buffer.allocUnsafe(headerSize(length));
    writeHeader(header, length);
    this.#connection.write(header);
    pieces.forEach((piece, i) => {
      this.#connection.write(piece, i === pieces.length - 1 ? done : undefined);
    });
  }

  #cork(): void {
    if (!this.#corked) {
      this.#corked = true;
      this.#connection.cork();
      setImmediate(() => this.#uncork());
    }
  }

  #uncork(): void {
    if (this.#corked) {
      this.#corked = false;
      this.#connection.uncork();
    }
  }
}

function headerSize(length: number): number {
  return length < 126 ? 2 : length < 65536 ? 4 : 10;
}

/** Writes the header of an unfragmented text message of this length and returns where the text begins. */
function writeHeader(frame: Buffer, length: number): number {
  frame[0] = 0x81;
  if (length < 126) {
    frame[1] = length;
    return 2;
  }
  if (length < 65536) {
    frame[1] = 126;
    return frame.writeUInt16BE(length, 2);
  }
  frame[1] = 127;
  frame.writeUInt16BE(0, 2);
  return frame.writeUIntBE(length, 4, 6);
}
