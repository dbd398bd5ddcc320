import {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import workerURL from '../../entrypoints/search_worker/search_worker-entrypoint.ts?worker&url';
import type {AgentSearch, AgentSearchResult} from './searchTexts.ts';

const MAX_TIME = 5000;

/** Some patterns take practically forever on some texts. So they run where the search can be ended. */
export async function searchInWorker(search: AgentSearch, signal?: AbortSignal): Promise<AgentSearchResult> {
  const worker = WorkerWrapper.fromURL(workerURL);
  const limit = AbortSignal.timeout(MAX_TIME);
  const end = signal ? AbortSignal.any([signal, limit]) : limit;
  try {
    return await new Promise(resolve => {
      const fail = (error: string) => resolve({error});
      worker.onmessage = ({data}) => resolve(data);
      worker.onerror = ({message}) => fail(message);
      end.addEventListener('abort', () =>
        fail(
          limit.aborted ? `The search took longer than ${MAX_TIME} ms. Use a simpler query.` : 'The search was ended.',
        ),
      );
      worker.postMessage(search);
    });
  } finally {
    worker.terminate();
  }
}
