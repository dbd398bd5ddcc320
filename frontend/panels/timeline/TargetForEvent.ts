import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {recordingIsFresh} from './FreshRecording.ts';

/** The worker or the page in which the event took place; none for a trace that was not recorded here. */
export function targetForEvent(parsedTrace: ParsedTrace, event: Event): Target | null {
  if (!recordingIsFresh(parsedTrace)) {
    return null;
  }
  const manager = TargetManager.instance();
  const workerId = parsedTrace.Workers.workerIdByThread.get(event.tid);
  return workerId ? manager.targetById(workerId) : manager.primaryPageTarget();
}
