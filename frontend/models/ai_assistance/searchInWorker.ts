/*
 * Gives a search its own worker, and turns a timeout, a worker error or an abort into an error
 * result instead of a rejection.
 */
import {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import workerURL from '../../entrypoints/search_worker/search_worker-entrypoint.ts?worker&url';
import type {AgentSearch, AgentSearchResult} from './searchTexts.ts';

const MAX_TIME = 5000;

/** Some patterns take practically forever on some texts. So they run where the search can be ended. */
export async function searchInWorker(search: AgentSearch, signal?: AbortSignal): Promise<AgentSearchResult> {
  const worker = WorkerWrapper.fromURL(workerURL);
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    // Without await, the worker would be terminated before it could answer. The first call of
    // resolve counts; later ones have no effect.
    return await new Promise(resolve => {
      const fail = (error: string) => resolve({error});
      worker.onmessage = ({data}: MessageEvent<'started' | AgentSearchResult>) => {
        if (data === 'started') {
          // The time runs from the worker's own message, so loading the worker doesn't count.
          timer = setTimeout(() => fail(`The search took longer than ${MAX_TIME} ms. Use a simpler query.`), MAX_TIME);
        } else {
          resolve(data);
        }
      };
      worker.onerror = ({message}) => fail(message);
      signal?.addEventListener('abort', () => fail('The search was ended.'));
      worker.postMessage(search);
    });
  } finally {
    clearTimeout(timer);
    worker.terminate();
  }
}
