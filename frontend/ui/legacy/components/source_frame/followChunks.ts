import {Throttler} from '#core/common/async/Throttler.ts';
import type {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';

const LEAST_PAUSE = 100;

/**
 * Calls `update` after chunks have arrived, until the returned function is called. Reading a long body again takes
 * long, so the pauses between updates grow with the body. The last chunk is always followed by an update.
 */
export function followChunks(content: StreamingContentData, update: () => unknown): () => void {
  const throttler = new Throttler(LEAST_PAUSE);
  let isFollowing = true;
  const updateAndRest = async () => {
    if (!isFollowing) {
      return;
    }
    const start = performance.now();
    await update();
    const duration = performance.now() - start;
    await new Promise(resolve => setTimeout(resolve, 3 * duration));
  };
  const onChunk = () => void throttler.schedule(updateAndRest);
  content.addEventListener('ChunkAdded', onChunk);
  content.addEventListener('Completed', onChunk);
  return () => {
    isFollowing = false;
    content.removeEventListener('ChunkAdded', onChunk);
    content.removeEventListener('Completed', onChunk);
  };
}
