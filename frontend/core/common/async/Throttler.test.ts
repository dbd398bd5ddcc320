/*
 * Checks when the throttler runs work and which work it picks, on a fake clock that the tests move
 * by hand. The asynchronous advances also let promise callbacks run, which the throttler needs to
 * start a process and to settle its callers.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {Throttler} from './Throttler.ts';

describe('Throttler', () => {
  beforeEach(() => {
    vi.useFakeTimers();
    // The throttler counts its rest from a last completion of 0, so the clock must be further on
    // than the interval before the first work can run at once.
    vi.advanceTimersByTime(1000);
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  it('after a pause runs only the latest process, immediately, and settles all of them together', async () => {
    const throttler = new Throttler(100);
    const runs: string[] = [];
    // The first call arms a timer of 0 ms. The other two find it armed and only replace the
    // process, and all three wait for the same run.
    const settled = Promise.all(['a', 'b', 'c'].map(name => throttler.schedule(() => runs.push(name))));
    await vi.advanceTimersByTimeAsync(0);
    await settled;
    expect(runs).toEqual(['c']);

    await vi.advanceTimersByTimeAsync(50);
    const run = vi.fn();
    // Only 50 of the 100 ms have passed since the last run, so this work waits a full interval
    // from now: not yet at 99 ms, but at 100.
    void throttler.schedule(run);
    await vi.advanceTimersByTimeAsync(99);
    expect(run).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(run).toHaveBeenCalledOnce();
  });

  it('can run delayed work immediately', async () => {
    const throttler = new Throttler(100);
    const delayed = vi.fn();
    const urgent = vi.fn();
    void throttler.schedule(delayed, 'Delayed');
    await vi.advanceTimersByTimeAsync(50);
    expect(throttler.process).toBe(delayed);
    // Replaces both the waiting process and its timer, so the delayed work never runs.
    void throttler.schedule(urgent, 'AsSoonAsPossible');
    await vi.advanceTimersByTimeAsync(0);
    expect([delayed.mock.calls.length, urgent.mock.calls.length]).toEqual([0, 1]);
  });

  it('runs one process at a time', async () => {
    const throttler = new Throttler(100);
    const log: string[] = [];
    let finish = () => {};
    // The process starts in a promise callback, so `finish` is the real resolver only after the
    // next advance.
    void throttler.schedule(() => new Promise<void>(resolve => (finish = resolve)));
    await vi.advanceTimersByTimeAsync(0);
    void throttler.schedule(() => log.push('second'), 'AsSoonAsPossible');
    // No timer is armed during a run, however long it takes; the end of the run arms it.
    await vi.advanceTimersByTimeAsync(500);
    expect(log).toEqual([]);
    finish();
    await vi.advanceTimersByTimeAsync(0);
    expect(log).toEqual(['second']);
    expect([throttler.process, throttler.processCompleted]).toEqual([null, null]);
  });

  it('reports a failure and goes on', async () => {
    const report = vi.spyOn(console, 'error').mockImplementation(() => {});
    const throttler = new Throttler(0);
    const failed = throttler.schedule(() => {
      throw new Error('broken');
    });
    await vi.advanceTimersByTimeAsync(0);
    // Would throw here if schedule() passed the failure on to its caller.
    await failed;
    expect(report).toHaveBeenCalledOnce();
    const next = vi.fn();
    void throttler.schedule(next);
    await vi.advanceTimersByTimeAsync(1);
    expect(next).toHaveBeenCalledOnce();
    report.mockRestore();
  });
});
