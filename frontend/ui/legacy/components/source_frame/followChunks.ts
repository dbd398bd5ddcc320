import {Throttler} from '#core/common/Throttler.ts';
import type {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';

const LEAST_PAUSE = 100;

/**
 * Calls `update` after chunks have arrived. Reading a body anew takes the longer the more of it there is, so the pauses
 * between updates grow with it; the last chunk is always followed by an update.
 */
export function followChunks(content: StreamingContentData, update: () => unknown): void {
  const throttler = new Throttler(LEAST_PAUSE);
  const updateAndRest = async () => {
    const start = performance.now();
    await update();
    const duration = performance.now() - start;
    await new Promise(resolve => setTimeout(resolve, 3 * duration));
  };
  content.addEventListener('ChunkAdded', () => void throttler.schedule(updateAndRest));
}
