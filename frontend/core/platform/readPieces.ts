export function isGzip(file: Blob): boolean {
  return file.type.endsWith('gzip');
}

/** Browsers drop a file's stream, and never answer the pending read, if nothing but that refers to the reader. */
const readersInUse = new Set<ReadableStreamBYOBReader>();

/**
 * The bytes of a file in pieces of this length, decompressed if it is a gzip file. They share one buffer, because to
 * allocate one for each piece takes longer than to read it. So a piece is only valid until the next one is requested.
 */
export async function* readPieces(file: Blob, length: number): AsyncGenerator<Uint8Array, undefined> {
  if (isGzip(file)) {
    yield* piecesOf(file.stream().pipeThrough(new DecompressionStream('gzip')));
    return;
  }
  let reader: ReadableStreamBYOBReader;
  try {
    reader = file.stream().getReader({mode: 'byob'});
  } catch {
    // Some browsers only give buffers of their own.
    yield* piecesOf(file.stream());
    return;
  }
  readersInUse.add(reader);
  try {
    let buffer = new ArrayBuffer(Math.min(length, file.size));
    for (let unread = file.size; unread; ) {
      let filled = 0;
      while (filled < Math.min(buffer.byteLength, unread)) {
        const {value, done} = await reader.read(new Uint8Array(buffer, filled));
        if (done) {
          throw new Error('The file has become shorter');
        }
        buffer = value.buffer as ArrayBuffer;
        filled += value.byteLength;
      }
      unread -= filled;
      yield new Uint8Array(buffer, 0, filled);
    }
  } finally {
    readersInUse.delete(reader);
  }
}

async function* piecesOf(stream: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array, undefined> {
  const reader = stream.getReader();
  for (let {value, done} = await reader.read(); !done; {value, done} = await reader.read()) {
    yield value as Uint8Array;
  }
}
