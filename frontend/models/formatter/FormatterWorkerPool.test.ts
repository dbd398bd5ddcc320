/*
 * Drives FormatterWorkerPool with fake workers that note the texts they are sent and never answer
 * by themselves. `createPool` loads the module anew for a number of processors, and `reply` and
 * `fail` then call the pool's handlers as a worker's events would. The tests thus decide the order
 * of events and can check at once which worker got what: `requests()` lists the texts by worker,
 * in the order in which the workers were created.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import type {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import type {FormatterWorkerPool} from './FormatterWorkerPool.ts';

interface FakeWorker extends WorkerWrapper {
  requests: string[];
  terminated: boolean;
}

let pool: FormatterWorkerPool;
let workers: FakeWorker[];

async function createPool(processors: number): Promise<void> {
  // The module computes its worker limit once, when it is loaded. So the number must be stubbed
  // and the loaded module forgotten before the import.
  vi.stubGlobal('navigator', {hardwareConcurrency: processors});
  vi.resetModules();
  const module = await import('./FormatterWorkerPool.ts');
  pool = new module.FormatterWorkerPool();
  workers = [];
  pool.createWorker = () => {
    const worker = {
      requests: [] as string[],
      terminated: false,
      postMessage: ({params}: {params: {content: string}}) => worker.requests.push(params.content),
      terminate: () => {
        worker.terminated = true;
      },
    };
    workers.push(worker as unknown as FakeWorker);
    return worker as unknown as WorkerWrapper;
  };
}

const reply = (worker: FakeWorker, data: unknown) => pool.onWorkerMessage(worker, {data} as MessageEvent);
const fail = (worker: FakeWorker) => pool.onWorkerError(worker, new Event('error') as ErrorEvent);
const requests = () => workers.map(worker => worker.requests.join());

beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

// The limit is one less than the processors but at least 2: max(2, 1 - 1) = 2, max(2, 4 - 1) = 3,
// max(2, 8 - 1) = 7.
it.each([
  [1, 2],
  [4, 3],
  [8, 7],
])('on %i processors starts %i workers at most', async (processors, count) => {
  await createPool(processors);
  for (let i = 0; i < 10; i++) {
    void pool.evaluatableJavaScriptSubstring(`${i}`);
  }
  expect(workers).toHaveLength(count);
});

it('gives the next request to the first worker that has answered', async () => {
  await createPool(2);
  const answers = ['a', 'b', 'c', 'd'].map(text => pool.evaluatableJavaScriptSubstring(text));
  expect(requests()).toEqual(['a', 'b']);
  reply(workers[1], 'B');
  expect(requests()).toEqual(['a', 'b,c']);
  reply(workers[0], 'A');
  // An empty reply and a missing one both complete the request with an empty text.
  reply(workers[0], '');
  reply(workers[1], undefined);
  expect(await Promise.all(answers)).toEqual(['A', 'B', '', '']);
  // The worker has no task any more, so the pool ignores the message.
  reply(workers[0], 'nobody asked');
  expect(requests()).toEqual(['a,d', 'b,c']);
});

it('replaces a worker that fails, and its request completes without a result', async () => {
  await createPool(2);
  const answers = [
    pool.format('text/css', 'a', ''),
    pool.javaScriptSubstitute('b +', new Map()),
    pool.javaScriptScopeTree('c'),
  ];
  // Worker 0 is replaced by worker 2, which takes the waiting "c". Workers 3 and 4 then replace 1
  // and 2 and stay idle.
  fail(workers[0]);
  fail(workers[1]);
  fail(workers[2]);
  expect(await Promise.all(answers)).toEqual([null, 'b +', null]);
  expect(workers.map(({terminated}) => terminated)).toEqual([true, true, true, false, false]);
  expect(requests()).toEqual(['a', 'b +', 'c', '', '']);
});

it('does not start again and again a worker that cannot be loaded', async () => {
  await createPool(2);
  const answer = pool.javaScriptScopeTree('a');
  fail(workers[0]);
  // The replacement fails while idle, so no other is started until the next request needs one.
  fail(workers[1]);
  expect(await answer).toBe(null);
  expect(workers).toHaveLength(2);
  void pool.javaScriptScopeTree('b');
  expect(requests()).toEqual(['a', '', 'b']);
});

it('keeps a worker busy until its last rules have arrived', async () => {
  await createPool(2);
  const callback = vi.fn();
  for (const sheet of ['a', 'b', 'c']) {
    pool.parseCSS(sheet, callback);
  }
  reply(workers[0], {chunk: [1], isLastChunk: false});
  // A message without rules passes on an empty list and doesn't end the reply, so "c" goes on
  // waiting.
  reply(workers[0], {isLastChunk: false});
  expect(requests()).toEqual(['a', 'b']);
  reply(workers[0], {chunk: [2], isLastChunk: true});
  expect(requests()).toEqual(['a,c', 'b']);
  // The failure counts as the last chunk, so a caller waiting for the end is not left hanging.
  fail(workers[1]);
  expect(callback.mock.calls).toEqual([
    [false, [1]],
    [false, []],
    [true, [2]],
    [true, []],
  ]);
});
