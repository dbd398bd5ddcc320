import type {Socket} from 'node:net';

/**
 * Writes WebSocket text messages straight to their connection. All that is written in one turn of the event loop leaves in
 * one piece; next to a write for each message that more than doubles what a connection carries.
 */
export class FrameWriter {
  readonly #connection: Socket;
  #corked = false;

  constructor(connection: Socket) {
    this.#connection = connection;
  }

  /** Writes one message, given as a text or as the pieces of its UTF-8 form, which must not change any more. */
  write(message: string | readonly Buffer[]): void {
    if (!this.#corked) {
      this.#corked = true;
      this.#connection.cork();
      process.nextTick(() => {
        this.#corked = false;
        this.#connection.uncork();
      });
    }
    if (typeof message === 'string') {
      const length = Buffer.byteLength(message);
      const start = headerSize(length);
      const frame = Buffer.allocUnsafe(start + length);
      writeHeader(frame, length);
      frame.write(message, start);
      this.#connection.write(frame);
      return;
    }
    const length = message.reduce((sum, piece) => sum + piece.length, 0);
    const header = Buffer.allocUnsafe(headerSize(length));
    writeHeader(header, length);
    this.#connection.write(header);
    for (const piece of message) {
      this.#connection.write(piece);
    }
  }
}

function headerSize(length: number): number {
  return length < 126 ? 2 : length < 65536 ? 4 : 10;
}

function writeHeader(frame: Buffer, length: number): void {
  frame[0] = 0x81; // A whole message, as text.
  if (length < 126) {
    frame[1] = length;
  } else if (length < 65536) {
    frame[1] = 126;
    frame.writeUInt16BE(length, 2);
  } else {
    frame[1] = 127;
    frame.writeUInt16BE(0, 2);
    frame.writeUIntBE(length, 4, 6);
  }
}
