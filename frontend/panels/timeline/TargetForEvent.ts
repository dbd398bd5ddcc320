import type {Target} from '#core/sdk/target/Target.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {recordingIsFresh, targetsOfThread} from './FreshRecording.ts';

/** The worker or the page in which the event took place; none for a trace that was not recorded here. */
export function targetForEvent(parsedTrace: ParsedTrace, {pid, tid}: Event): Target | null {
  return recordingIsFresh(parsedTrace) ? scriptTargetForEvent(parsedTrace, {pid, tid}) : null;
}

/** Also for a profile, and for a saved trace whose scripts came with it: there only the scripts are known. */
export function scriptTargetForEvent(parsedTrace: ParsedTrace, {pid, tid}: Pick<Event, 'pid' | 'tid'>): Target | null {
  return targetsOfThread(parsedTrace, pid, tid)[0] ?? null;
}
