import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import type {Converter} from '../converters/Converter.ts';
import type {Step, UserFlow} from '../models/Schema.ts';

/** Metrics codes of the formats for a whole recording. The code for a single step is higher by 4. */
const CODES: Record<string, number> = {dedezuduz: 1, 'dedezuduz-firefox': 1, json: 2, '@dedezuduz/replay': 3};
const OTHER_FORMAT = 4;

/** The converter with that id, or else the first one. */
export function findConverter(converters: readonly Converter[], id: string): Converter | undefined {
  return converters.find(converter => converter.getId() === id) ?? converters[0];
}

/** Copies the step or, without one, the whole recording. */
export async function copyRecording(converter: Converter | undefined, flow: UserFlow, step?: Step): Promise<void> {
  if (!converter) {
    throw new Error('No default converter found');
  }
  const text = step ? await converter.stringifyStep(step) : (await converter.stringify(flow))[0];
  InspectorFrontendHostInstance.copyText(text);
  userMetrics.recordingCopiedToClipboard((CODES[converter.getId()] ?? OTHER_FORMAT) + (step ? 4 : 0));
}
