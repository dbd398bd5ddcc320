import type {SourceMapPayload} from '#core/sdk/source_maps/SourceMapPayload.ts';
import type {Event, ProcessID, SampleIndex, ThreadID} from './Events.ts';
import type {TraceWindowMicro} from './Timing.ts';

export interface TraceFile {
  traceEvents: readonly Event[];
  metadata: MetaData;
}

export interface MetaData {
  source?: string;
  /** ISO 8601 */
  startTime?: string;
  dataOrigin?: 'TraceEvents' | 'CPUProfile';
  emulatedDeviceTitle?: string;
  /** How many times slower; absent without throttling. */
  cpuThrottling?: number;
  networkThrottling?: string;
  networkThrottlingConditions?: {
    download: number;
    upload: number;
    latency: number;
    packetLoss?: number;
    packetQueueLength?: number;
    packetReordering?: boolean;
    targetLatency?: number;
  };
  hardwareConcurrency?: number;
  /** The field-data service's results for the recorded pages. */
  cruxFieldData?: object[];
  modifications?: Modifications;
  enhancedTraceVersion?: number;
  sourceMaps?: MetadataSourceMap[];
}

export interface MetadataSourceMap {
  url: string;
  sourceMapUrl: string;
  sourceMap: SourceMapPayload;
}

/** How a saved trace refers to one of its events. */
export type SerializableKey = string;

export interface Breadcrumb {
  window: TraceWindowMicro;
  child: Breadcrumb | null;
}

export interface SerializedAnnotations {
  entryLabels: Array<{entry: SerializableKey; label: string}>;
  labelledTimeRanges: Array<{bounds: TraceWindowMicro; label: string}>;
  linksBetweenEntries: Array<{entryFrom: SerializableKey; entryTo: SerializableKey}>;
}

export interface Modifications {
  entriesModifications: {hiddenEntries: SerializableKey[]; expandableEntries: SerializableKey[]};
  initialBreadcrumb: Breadcrumb;
  annotations: SerializedAnnotations;
}

export interface EntryLabelAnnotation {
  type: 'ENTRY_LABEL';
  entry: Event;
  label: string;
}

export interface TimeRangeAnnotation {
  type: 'TIME_RANGE';
  bounds: TraceWindowMicro;
  label: string;
}

export interface EntriesLinkAnnotation {
  type: 'ENTRIES_LINK';
  /** How far the user has come in drawing it. */
  state: 'creation_not_started' | 'pending_to_event' | 'connected';
  entryFrom: Event;
  entryTo?: Event;
}

export type Annotation = EntryLabelAnnotation | TimeRangeAnnotation | EntriesLinkAnnotation;

/** @public */
export function isEntryLabelAnnotation(annotation: Annotation): annotation is EntryLabelAnnotation {
  return annotation.type === 'ENTRY_LABEL';
}

/** @public */
export function isTimeRangeAnnotation(annotation: Annotation): annotation is TimeRangeAnnotation {
  return annotation.type === 'TIME_RANGE';
}

/** @public */
export function isEntriesLinkAnnotation(annotation: Annotation): annotation is EntriesLinkAnnotation {
  return annotation.type === 'ENTRIES_LINK';
}

export interface ProfileCallKeyValues {
  type: 'p';
  processID: ProcessID;
  threadID: ThreadID;
  sampleIndex: SampleIndex;
  /** The id of the profile's node. */
  protocol: number;
}

/** A raw event ("r"), the raw source of a synthetic event ("s") or a frame ("l"), by its place in its list. */
export interface IndexKeyValues<Type extends 'r' | 's' | 'l'> {
  type: Type;
  rawIndex: number;
}

export type SerializableKeyValues =
  ProfileCallKeyValues | IndexKeyValues<'r'> | IndexKeyValues<'s'> | IndexKeyValues<'l'>;

const INDEX_KEY_NAMES = {r: 'RawEvent', s: 'SyntheticEvent', l: 'LegacyTimelineFrame'};

/** Throws for a key that is malformed. */
export function traceEventKeyToValues(key: SerializableKey): SerializableKeyValues {
  const [type] = key.split('-', 1);
  if (type === 'p') {
    // A second dash is a minus sign, as in the sample index -1.
    const numbers = /^p-(-?\d+)-(-?\d+)-(-?\d+)-(-?\d+)$/.exec(key)?.slice(1).map(Number);
    if (!numbers) {
      throw new Error(`Invalid ProfileCallKey: ${key}`);
    }
    const [processID, threadID, sampleIndex, protocol] = numbers;
    return {type, processID, threadID, sampleIndex, protocol};
  }
  if (type !== 'r' && type !== 's' && type !== 'l') {
    throw new Error(`Unknown trace event key: ${key}`);
  }
  if (!/^.-\d+$/.test(key)) {
    throw new Error(`Invalid ${INDEX_KEY_NAMES[type]} Key: ${key}`);
  }
  return {type, rawIndex: Number(key.slice(2))};
}
