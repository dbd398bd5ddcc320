import {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import {WebSocketConnection} from '#core/sdk/target/Connections.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import workerURL from '../../../entrypoints/body_worker/body_worker-entrypoint.ts?worker&url';

export interface BodyRequest {
  address: string;
  requestId: string;
}

/** All pieces in order, followed by a summary. */
export type BodyMessage = {piece: string} | {isFound: false} | {isFound: true; isBase64: boolean; isCut: boolean};

export interface LongBody {
  text: string;
  isBase64: boolean;
  isCut: boolean;
}

/**
 * Loads a body in a worker, because receiving a message of 50 MB would block the page for seconds. Null if the backend
 * delivers the body only through the page's own connection.
 */
export function loadLongBody(target: Target, requestId: string): Promise<LongBody | null> {
  const connection = target.router()?.connection();
  if (!('Worker' in globalThis) || !(connection instanceof WebSocketConnection) || target.sessionId) {
    return Promise.resolve(null);
  }
  const worker = WorkerWrapper.fromURL(workerURL);
  return new Promise<LongBody | null>(resolve => {
    let text = '';
    worker.onerror = () => resolve(null);
    worker.onmessage = ({data}: MessageEvent<BodyMessage>) => {
      if ('piece' in data) {
        text += data.piece;
      } else {
        resolve(data.isFound ? {text, isBase64: data.isBase64, isCut: data.isCut} : null);
      }
    };
    const request: BodyRequest = {address: connection.address, requestId};
    worker.postMessage(request);
  }).finally(() => worker.terminate());
}
