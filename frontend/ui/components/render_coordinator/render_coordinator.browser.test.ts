/*
 * Checks the order, merging, failures, timeout, cancelling and logging of work queued for
 * animation frames. The tests share the coordinator's module state, so they wait for their work to
 * settle, and timers, logging and mocks are reset after each test.
 */
import {afterEach, expect, it, vi} from 'vitest';
import * as RenderCoordinator from './render_coordinator.ts';

afterEach(() => {
  vi.useRealTimers();
  RenderCoordinator.setLoggingEnabled(false);
  vi.restoreAllMocks();
});

/** What ran, by name, in frames. */
function recorder() {
  const frames: string[][] = [];
  const onFrame = (): void => void frames.push([]);
  window.addEventListener('newframe', onFrame);
  return {
    frames,
    // Adds the name to the newest frame when the returned callback runs. It throws if no frame has
    // been noted yet.
    run: (name: string) => () => void frames.at(-1)!.push(name),
    stop: () => window.removeEventListener('newframe', onFrame),
  };
}

it('runs reads and scrolls before writes, and work queued by them in the next frame', async () => {
  const {frames, run, stop} = recorder();
  // The event is sent before the frame takes its queues, so this read still joins the same frame,
  // behind the reads already waiting.
  window.addEventListener('newframe', () => void RenderCoordinator.read(run('by the frame')), {once: true});
  void RenderCoordinator.write(run('write'));
  void RenderCoordinator.read(() => {
    run('read')();
    // By now the frame has taken its queues, so this write waits for the next one although this
    // frame's writes have not run.
    void RenderCoordinator.write(run('later'));
  });
  void RenderCoordinator.scroll(run('scroll'));
  await RenderCoordinator.done();
  stop();
  expect(frames).toEqual([['read', 'scroll', 'by the frame', 'write'], ['later']]);
});

it('merges tasks of one name and phase, and gives all callers the last result', async () => {
  const first = vi.fn();
  // Scrolls share the read phase, so the scroll replaces the read named "tree" and both callers
  // get 4. The write of that name is separate and gives 2. Unnamed tasks are not merged, hence 5
  // and 6.
  const results = [
    RenderCoordinator.write('tree', first),
    RenderCoordinator.write('tree', () => 2),
    RenderCoordinator.read('tree', () => 3),
    RenderCoordinator.scroll('tree', () => 4),
    RenderCoordinator.write(() => 5),
    RenderCoordinator.write(() => 6),
  ];
  expect(await Promise.all(results)).toEqual([2, 2, 4, 4, 5, 6]);
  expect(first).not.toHaveBeenCalled();
});

it('hands a failure to its caller alone and goes on', async () => {
  const failing = RenderCoordinator.read(() => {
    throw new Error('no');
  });
  const written = RenderCoordinator.write(() => 'written');
  await expect(failing).rejects.toThrow('no');
  expect(await written).toBe('written');
  // The missing callback shows up as a rejected promise, not as an exception thrown at the call.
  await expect(RenderCoordinator.read('label' as never)).rejects.toThrow('Read called with label but no callback');
});

it('reports a phase that hangs, and goes on after 1500 ms', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Only the timeout functions are faked, so that real animation frames still arrive.
  vi.useFakeTimers({toFake: ['setTimeout', 'clearTimeout']});
  const write = vi.fn();
  void RenderCoordinator.read(() => new Promise(() => {}));
  const written = RenderCoordinator.write(write);
  // The frame goes on to start its timer before this await resumes, so the 1499 ms count from the
  // timer's start.
  await new Promise(resolve => window.addEventListener('newframe', resolve, {once: true}));
  await vi.advanceTimersByTimeAsync(1499);
  expect([error, write].map(({mock}) => mock.calls.length)).toEqual([0, 0]);
  await vi.advanceTimersByTimeAsync(1);
  await written;
  expect(error).toHaveBeenCalledExactlyOnceWith('Readers took over 1500ms. Possible deadlock?');
});

it('is done at once without work, unless told to wait for some', async () => {
  await RenderCoordinator.write(() => {});
  // The write's promise settles before its frame has ended; the queue counts as empty only in a
  // following frame.
  await new Promise(resolve => window.addEventListener('renderqueueempty', resolve, {once: true}));
  await RenderCoordinator.done();
  let done = false;
  const waited = RenderCoordinator.done({waitForWork: true}).then(() => (done = true));
  await new Promise(requestAnimationFrame);
  expect(done).toBe(false);
  void RenderCoordinator.write(() => {});
  await waited;
  expect(RenderCoordinator.hasPendingWork()).toBe(false);
});

it('runs what a listener queues when the queue is empty', async () => {
  const late = new Promise(resolve =>
    window.addEventListener('renderqueueempty', () => resolve(RenderCoordinator.write(() => 'late')), {once: true}),
  );
  void RenderCoordinator.write(() => {});
  expect(await late).toBe('late');
});

it('cancels waiting tasks, which never run', async () => {
  const callback = vi.fn();
  const waiting = RenderCoordinator.write('tree', callback);
  RenderCoordinator.cancelPending();
  // A cancelled task stays in the queue until the next frame, so a request of the same name joins
  // it and is rejected too.
  const joined = RenderCoordinator.write('tree', callback);
  await expect(waiting).rejects.toThrow();
  await expect(joined).rejects.toThrow();
  await RenderCoordinator.done();
  expect(callback).not.toHaveBeenCalled();
});

it('keeps the last records of what ran', async () => {
  const values = (): string[] => RenderCoordinator.takeLoggingRecords().map(({value}) => value);
  RenderCoordinator.setLoggingEnabled(true, {storageLimit: 2, onlyNamed: true});
  for (const name of ['a', 'b']) {
    void RenderCoordinator.write(name, () => {});
  }
  void RenderCoordinator.write(() => {});
  await RenderCoordinator.done();
  // The named tasks and the queue's end come after the frame's own record, and the limit of 2
  // drops the oldest. The unnamed write leaves no record.
  expect(values()).toEqual(['[Write]: b', '[Queue empty]']);
  void RenderCoordinator.write('c', () => {});
  await RenderCoordinator.done();
  RenderCoordinator.setLoggingEnabled(false);
  // Turning logging off discards the records, so nothing of c remains.
  expect(values()).toEqual([]);
});
