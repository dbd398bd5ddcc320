import {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import workerURL from '../../entrypoints/search_worker/search_worker-entrypoint.ts?worker&url';
import {SearchMatch} from './ContentProvider.ts';
import type {TextSearch, TextSearchResult} from './searchTexts.ts';
import type {Text} from './Text.ts';

const MAX_TIME = 5000;

/**
 * Searches for regular expressions. Some of them take practically forever on some texts, so they run where they can be
 * ended. Whoever creates a worker must end it.
 */
export class SearchWorker {
  readonly #worker = WorkerWrapper.fromURL(workerURL);
  readonly #end = Promise.withResolvers<{error: string}>();
  #lastSearch: Promise<unknown> = Promise.resolve();

  constructor(signal?: AbortSignal) {
    this.#worker.onerror = ({message}) => this.end(message);
    signal?.addEventListener('abort', () => this.end());
  }

  /** Searches run one after the other. The first that takes too long ends them all. */
  search(search: TextSearch): Promise<TextSearchResult> {
    const answer = this.#lastSearch.then(() => Promise.race([this.#end.promise, this.#run(search)]));
    this.#lastSearch = answer;
    return answer;
  }

  #run(search: TextSearch): Promise<TextSearchResult> {
    return new Promise(resolve => {
      let timer: ReturnType<typeof setTimeout> | undefined;
      this.#worker.onmessage = ({data}: MessageEvent<'started' | TextSearchResult>) => {
        clearTimeout(timer);
        if (data === 'started') {
          const reason = `The search took longer than ${MAX_TIME} ms. Use a simpler query.`;
          timer = setTimeout(() => this.end(reason), MAX_TIME);
        } else {
          resolve(data);
        }
      };
      this.#worker.postMessage(search);
    });
  }

  /** Rejects if the search was ended. */
  async findInText(text: Text, query: string, caseSensitive: boolean): Promise<SearchMatch[]> {
    const result = await this.search({texts: new Map([['', text.value()]]), query, caseSensitive, isRegex: true});
    if ('error' in result) {
      throw new Error(result.error);
    }
    return result.matches.map(
      ({lineNumber, columnNumber, matchLength}) =>
        new SearchMatch(lineNumber, text.lineAt(lineNumber), columnNumber, matchLength),
    );
  }

  end(reason = 'The search was ended.'): void {
    this.#worker.terminate();
    this.#end.resolve({error: reason});
  }
}
