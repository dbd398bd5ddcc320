import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {MetaData} from '#models/trace/types/File.ts';

const PIECE_LENGTH = 4_000_000;

/** The JSON of a trace with an event on each line, in pieces, because the whole may be longer than a text can be. */
export function* traceJsonGenerator(events: Iterable<Event>, metadata: MetaData): Generator<string> {
  let piece = `{"metadata": ${JSON.stringify(metadata)},\n"traceEvents": [`;
  let separator = '\n';
  for (const event of events) {
    piece += separator + JSON.stringify(event);
    separator = ',\n';
    if (piece.length >= PIECE_LENGTH) {
      yield piece;
      piece = '';
    }
  }
  yield `${piece}\n]}\n`;
}

export function* cpuprofileJsonGenerator(profile: Protocol.Profiler.Profile): Generator<string> {
  yield JSON.stringify(profile);
}
