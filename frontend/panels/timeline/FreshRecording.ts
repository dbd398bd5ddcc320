import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';

// The ids of scripts, nodes and requests in a trace mean something to the live targets only if it was recorded here.

const freshRecordings = new WeakSet<ParsedTrace>();

export function registerFreshRecording(parsedTrace: ParsedTrace): void {
  freshRecordings.add(parsedTrace);
}

export function recordingIsFresh(parsedTrace: ParsedTrace): boolean {
  return freshRecordings.has(parsedTrace);
}
