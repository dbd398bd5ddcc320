import {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import workerURL from '../../entrypoints/formatter_worker/formatter_worker-entrypoint.ts?worker&url';
import type {
  CSSRule,
  FormatResult,
  FormatterAction,
  FormatterActions,
  NameMapping,
  ScopeTreeNode,
} from './FormatterActions.ts';

// Outside of pages, some engines don't report the number of processors.
const MAX_WORKERS = Math.max(2, (globalThis.navigator?.hardwareConcurrency ?? 1) - 1);

export interface FormatterTask {
  method: string;
  params: unknown;
  callback: (reply: unknown) => void;
  /** Whether the reply consists of several messages. The last one has `isLastChunk`. */
  isChunked: boolean;
}

let instance: FormatterWorkerPool | null = null;

/**
 * Formats and analyses source texts in workers. Requests are started in order, and each worker handles one at a time.
 * If a worker fails, it is replaced and its request completes without a result.
 */
export class FormatterWorkerPool {
  readonly #queue: FormatterTask[] = [];
  readonly #workers = new Map<WorkerWrapper, FormatterTask | null>();

  static instance(): FormatterWorkerPool {
    instance ??= new FormatterWorkerPool();
    return instance;
  }

  createWorker(): WorkerWrapper {
    const worker = WorkerWrapper.fromURL(workerURL);
    worker.onmessage = event => this.onWorkerMessage(worker, event);
    worker.onerror = event => this.onWorkerError(worker, event);
    return worker;
  }

  processNextTask(): void {
    const task = this.#queue[0];
    const worker = task && this.#idleWorker();
    if (worker) {
      this.#queue.shift();
      this.#workers.set(worker, task);
      worker.postMessage({method: task.method, params: task.params});
    }
  }

  #idleWorker(): WorkerWrapper | null {
    for (const [worker, task] of this.#workers) {
      if (!task) {
        return worker;
      }
    }
    return this.#workers.size < MAX_WORKERS ? this.createWorker() : null;
  }

  onWorkerMessage(worker: WorkerWrapper, event: MessageEvent): void {
    const task = this.#workers.get(worker);
    if (!task) {
      return;
    }
    if (task.isChunked && event.data && !event.data.isLastChunk) {
      task.callback(event.data);
      return;
    }
    this.#workers.set(worker, null);
    this.processNextTask();
    task.callback(event.data || null);
  }

  onWorkerError(worker: WorkerWrapper, event: ErrorEvent): void {
    event.preventDefault();
    console.error('A formatter worker failed:', event.message);
    const task = this.#workers.get(worker);
    worker.terminate();
    this.#workers.delete(worker);
    // A worker that fails while idle, for example because it couldn't be loaded, is replaced only when it is needed.
    if (task) {
      this.#workers.set(this.createWorker(), null);
    }
    this.processNextTask();
    task?.callback(null);
  }

  runTask<Method extends FormatterAction>(
    method: Method,
    params: FormatterActions[Method]['params'],
  ): Promise<FormatterActions[Method]['reply'] | null> {
    return new Promise(resolve => {
      const callback = (reply: unknown) => resolve(reply as FormatterActions[Method]['reply'] | null);
      this.#queue.push({method, params, callback, isChunked: false});
      this.processNextTask();
    });
  }

  runChunkedTask(
    method: 'parseCSS',
    params: FormatterActions['parseCSS']['params'],
    callback: (isLastChunk: boolean, chunk: CSSRule[] | null) => void,
  ): void {
    this.#queue.push({
      method,
      params,
      isChunked: true,
      callback: reply => {
        const message = reply as Partial<FormatterActions['parseCSS']['reply']> | null;
        callback(message ? (message.isLastChunk ?? false) : true, message?.chunk ?? null);
      },
    });
    this.processNextTask();
  }

  /** Null if the worker failed. Texts that can't be formatted are returned unchanged. */
  format(mimeType: string, content: string, indentString: string): Promise<FormatResult | null> {
    return this.runTask('format', {mimeType, content, indentString});
  }

  /**
   * Renames the free variables of an expression. If that isn't possible, returns the expression unchanged, so that
   * evaluating it reports the error.
   */
  async javaScriptSubstitute(expression: string, mapping: NameMapping): Promise<string> {
    return (await this.runTask('javaScriptSubstitute', {content: expression, mapping})) || expression;
  }

  /** Null if the text can't be parsed. */
  async javaScriptScopeTree(
    content: string,
    sourceType: 'script' | 'module' = 'script',
  ): Promise<ScopeTreeNode | null> {
    return (await this.runTask('javaScriptScopeTree', {content, sourceType})) ?? null;
  }

  /** The longest beginning of the text that consists of names and property accesses and can be evaluated on its own. */
  async evaluatableJavaScriptSubstring(content: string): Promise<string> {
    return (await this.runTask('evaluatableJavaScriptSubstring', {content})) ?? '';
  }

  /** Calls back with the rules in order. Long sheets arrive in several chunks. */
  parseCSS(content: string, callback: (isLastChunk: boolean, rules: CSSRule[]) => void): void {
    this.runChunkedTask('parseCSS', {content}, (isLastChunk, rules) => callback(isLastChunk, rules ?? []));
  }
}

export function formatterWorkerPool(): FormatterWorkerPool {
  return FormatterWorkerPool.instance();
}
