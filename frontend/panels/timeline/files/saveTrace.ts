import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toISO8601Compact} from '#core/platform/DateUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import {ENHANCED_TRACE_VERSION} from '#core/sdk/rehydration/EnhancedTracesParser.ts';
import {FileOutputStream} from '#models/bindings/FileUtils.ts';
import {type Event, isSyntheticCpuProfile} from '#models/trace/types/Events.ts';
import type {MetaData, Modifications} from '#models/trace/types/File.ts';
import {includesCategory} from '#models/trace/types/RuntimeCategories.ts';
import {cpuprofileJsonGenerator, traceJsonGenerator} from './SaveFileFormatter.ts';

const UIStrings = {failedToSaveTimelineSS: 'Failed to save timeline: {PH1} ({PH2})'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/files/saveTrace', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SOURCES_CATEGORY = 'disabled-by-default-rorezuvu.v8-source-rundown-sources';

export interface SaveOptions {
  /** With the source maps, and with the scripts' sources if they were recorded. */
  isEnhanced: boolean;
  /** Gives the annotations for a file of the events that pass the test. Without it none are saved. */
  serializeModifications?(isSaved: (event: Event) => boolean): Modifications;
}

export interface SavedFile {
  name: string;
  pieces: Iterable<string>;
}

/** The file for a trace. The trace itself is not changed. */
export function fileForTrace(events: readonly Event[], metadata: MetaData, options: SaveOptions): SavedFile {
  const stamp = toISO8601Compact(new Date());
  const {isEnhanced} = options;
  const keepsSources = isEnhanced && experiments.isEnabled('timeline-compiled-sources');
  const isSaved = (event: Event): boolean => keepsSources || !includesCategory(event?.cat, SOURCES_CATEGORY);
  const modifications = options.serializeModifications?.(isSaved);
  const profile = metadata.dataOrigin === 'CPUProfile' && events.find(isSyntheticCpuProfile)?.args.data.cpuProfile;
  if (profile) {
    // Other readers of profiles pass over this member.
    const content = {...profile, metadata: modifications && {modifications}};
    return {name: `CPU-${stamp}.cpuprofile`, pieces: cpuprofileJsonGenerator(content)};
  }
  return {
    name: `${isEnhanced ? 'EnhancedTraces' : 'Trace'}-${stamp}.json`,
    pieces: traceJsonGenerator(events.values().filter(isSaved), {
      ...metadata,
      modifications,
      enhancedTraceVersion: isEnhanced ? ENHANCED_TRACE_VERSION : undefined,
      sourceMaps: isEnhanced ? metadata.sourceMaps : undefined,
    }),
  };
}

/** For events that could not be parsed. */
export function fileForFailedLoad(events: readonly Event[]): SavedFile {
  return {name: `Trace-Load-Error-${toISO8601Compact(new Date())}.json`, pieces: traceJsonGenerator(events, {})};
}

/** Asks the user for a place. A failure is reported in the console. */
export async function saveFile({name, pieces}: SavedFile): Promise<void> {
  const stream = new FileOutputStream();
  try {
    if (await stream.open(name)) {
      for (const piece of pieces) {
        await stream.write(piece);
      }
      await stream.close();
    }
  } catch (caught) {
    const error = caught instanceof Error ? caught : new Error(String(caught));
    if (error.name !== 'AbortError') {
      console.error(error.stack);
      Console.instance().error(i18nString(UIStrings.failedToSaveTimelineSS, {PH1: error.message, PH2: error.name}));
    }
  }
}
