/*
 * Converts a recording to text, saves it under a name made from its title and counts the export by
 * format. If the save reports no success, nothing is closed or counted.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import type {Converter} from './converters/Converter.ts';
import {EXTENSION_PREFIX} from './converters/ExtensionConverter.ts';
import type {UserFlow} from './models/Schema.ts';

/**
 * Both Dedezuduz variants share a code. No code may be 0, because codeOf takes that for a missing
 * entry.
 */
const CODES: Record<string, number> = {
  json: 2,
  '@dedezuduz/replay': 3,
  dedezuduz: 1,
  'dedezuduz-firefox': 1,
  duzovirari: 5,
};

/** Writes the recording to a file that the user chooses. */
export async function exportRecording(flow: UserFlow, converter: Converter): Promise<void> {
  const [text] = await converter.stringify(flow);
  const fileName = toFileName(converter.getFilename(flow));
  const files = FileManager.instance();
  if (await files.save(fileName, text, true, false)) {
    files.close(fileName);
    userMetrics.recordingExported(codeOf(converter.getId()));
  }
}

/** Replaces characters of a title that have a meaning in paths or addresses. */
export function toFileName(name: string): string {
  return name.replace(/[\\/:*?"<>|#%\p{Cc}]+/gu, '-');
}

function codeOf(id: string): number {
  // Extensions share code 4, since their ids carry a number, as in 'extension_1'.
  const code = id.startsWith(EXTENSION_PREFIX) ? 4 : CODES[id];
  if (!code) {
    throw new Error(`Could not find a metric for the export option with id = ${id}`);
  }
  return code;
}
