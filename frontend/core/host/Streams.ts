import type {OutputStream} from '#core/common/collections/StringOutputStream.ts';

const boundStreams = new Map<number, OutputStream>();
let lastStreamId = 0;

/** Gives the stream an id under which the host writes to it. */
export function bindStream(stream: OutputStream): number {
  boundStreams.set(++lastStreamId, stream);
  return lastStreamId;
}

export function releaseStream(id: number): void {
  boundStreams.delete(id);
}

/** Drops chunks for a released stream. */
export async function streamWrite(id: number, chunk: string): Promise<void> {
  await boundStreams.get(id)?.write(chunk);
}
