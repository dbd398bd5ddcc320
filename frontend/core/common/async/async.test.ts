/*
 * Checks the small asynchronous helpers: waiting for objects by id, weighted progress, the mutex
 * and the lazy producer. Most steps look at the state between two events, so the order of calls
 * and awaits within a test matters.
 */
import {describe, expect, it, vi} from 'vitest';
import {lazy} from './Lazy.ts';
import {Mutex} from './Mutex.ts';
import {CompositeProgress, type Progress, ProgressProxy} from './Progress.ts';
import {ResolverBase} from './ResolverBase.ts';

/**
 * Keeps its objects in a map and shows through `isListening` whether the base class currently
 * wants news of new ones.
 */
class Resolver extends ResolverBase<number, string> {
  readonly objects = new Map<number, string>();
  isListening = false;
  protected getForId(id: number): string | null {
    return this.objects.get(id) ?? null;
  }
  protected startListening(): void {
    this.isListening = true;
  }
  protected stopListening(): void {
    this.isListening = false;
  }
}

describe('ResolverBase', () => {
  it('listens while somebody waits', async () => {
    const resolver = new Resolver();
    resolver.objects.set(1, 'one');
    const callback = vi.fn();
    // An object that is already there is returned without a pending entry, so listening never
    // starts.
    expect([await resolver.waitFor(1), resolver.tryGet(1, callback), resolver.isListening]).toEqual([
      'one',
      'one',
      false,
    ]);
    const two = resolver.waitFor(2);
    // Joins the wait that waitFor(2) has opened; one onResolve() then serves both.
    expect([resolver.tryGet(2, callback), resolver.isListening]).toEqual([null, true]);
    resolver.onResolve(2, 'two');
    expect([await two, resolver.isListening]).toEqual(['two', false]);
    expect(callback).toHaveBeenCalledExactlyOnceWith('two');
  });

  it('fails all waits when cleared', async () => {
    const resolver = new Resolver();
    // Its rejection must be swallowed inside tryGet(), as nobody here could handle it.
    resolver.tryGet(3, () => {});
    // Handlers are attached before clear() rejects the promises.
    const waits = Promise.allSettled([resolver.waitFor(1), resolver.waitFor(2)]);
    resolver.clear();
    expect((await waits).map(result => result.status === 'rejected' && result.reason.message)).toEqual([
      'Object with 1 never resolved.',
      'Object with 2 never resolved.',
    ]);
  });
});

describe('Progress', () => {
  it('weighs sub-tasks and is done with the last of them', () => {
    const parent = {
      setTotalWork: vi.fn(),
      setWorked: vi.fn(),
      done: vi.fn(),
      isCanceled: () => true,
      setTitle: vi.fn(),
    };
    const finished = vi.fn();
    const composite = new CompositeProgress(new ProgressProxy(parent as unknown as Progress, finished));
    const [small, large] = [composite.createSubProgress(), composite.createSubProgress(3)];
    small.setTotalWork(10);
    large.setTotalWork(2);
    large.incrementWorked();
    // The small task gives 1 * 0 / 10 and the large one 3 * 1 / 2, so 1.5 of a total weight of 4.
    expect(parent.setWorked).toHaveBeenLastCalledWith(0.375, undefined);
    large.done();
    // If the repeat counted, two reports would match two children and `finished` would run too
    // early.
    large.done();
    expect([finished.mock.calls.length, small.isCanceled()]).toEqual([0, true]);
    small.done();
    expect(parent.setWorked).toHaveBeenLastCalledWith(1, undefined);
    expect([finished.mock.calls.length, parent.done.mock.calls.length]).toEqual([1, 1]);
  });
});

it('lets one holder in at a time, in order, also after a failure', async () => {
  const mutex = new Mutex();
  const log: string[] = [];
  const release = await mutex.acquire();
  const failing = mutex.run(async () => {
    log.push('first');
    throw new Error('broken');
  });
  const second = mutex.run(() => log.push('second'));
  // Gives the waiting holders a chance to run, which they must not take before the release.
  await Promise.resolve();
  expect(log).toEqual([]);
  release();
  await expect(failing).rejects.toThrow('broken');
  // The 2 is the length that push() returned, passed on by run(). The second action got in
  // although the first one failed.
  expect([await second, log]).toEqual([2, ['first', 'second']]);
});

it('runs a lazy producer once, even if it throws', () => {
  // An undefined result must count as a result too, or the producer would run again.
  const produce = vi.fn(() => undefined);
  const get = lazy(produce);
  expect([get(), get(), produce.mock.calls.length]).toEqual([undefined, undefined, 1]);
  const fail = vi.fn(() => {
    // A thrown value that is no Error arrives wrapped in one, with its text as the message.
    throw 'plain text';
  });
  const getFailure = lazy(fail);
  expect(getFailure).toThrow(new Error('plain text'));
  expect(getFailure).toThrow('plain text');
  expect(fail).toHaveBeenCalledOnce();
});
