import {Mutex} from '#core/common/async/Mutex.ts';
import {removeEventListeners} from '#core/common/events/EventTarget.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import type {HeapSnapshotHeader} from './HeapSnapshotHeader.ts';

const locks = new WeakMap<HeapProfilerModel, Mutex>();

/**
 * Runs a command of the heap profiler once the earlier ones for that target have returned, and hands the progress and
 * the chunks that come meanwhile to the profile. The events don't say which command they belong to, and a command goes
 * on in the target after its profile was deleted. Answers whether the command succeeded.
 */
export function runHeapCommand(
  model: HeapProfilerModel,
  profile: HeapSnapshotHeader,
  command: () => Promise<boolean>,
): Promise<boolean> {
  return getWithDefault(locks, model, () => new Mutex()).run(async () => {
    const listeners = [
      model.addEventListener('AddHeapSnapshotChunk', ({data}) => profile.transferChunk(data)),
      model.addEventListener('ReportHeapSnapshotProgress', ({data}) =>
        profile.reportProgress(data.done, data.total, data.finished),
      ),
    ];
    try {
      return !(await command());
    } finally {
      removeEventListeners(listeners);
    }
  });
}
