import type {Socket} from 'node:net';

/**
 * Writes WebSocket text messages straight to their connection. Everything written in one turn of the event loop is sent
 * as one piece, which more than doubles the throughput compared with one write per message.
 */
export class FrameWriter {
  readonly #connection: Socket;
  #corked = false;

  constructor(connection: Socket) {
    this.#connection = connection;
  }

  write(text: string): void {
    this.#cork();
    const length = Buffer.byteLength(text);
    const frame = Buffer.allocUnsafe(headerSize(length) + length);
    frame.write(text, writeHeader(frame, length));
    this.#connection.write(frame);
  }

  /** Writes a text given as pieces of UTF-8, and calls `done` when they are no longer needed. */
  writePieces(pieces: readonly Buffer[], done: () => void): void {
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
      setImmediate(() => {
        this.#corked = false;
        this.#connection.uncork();
      });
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
