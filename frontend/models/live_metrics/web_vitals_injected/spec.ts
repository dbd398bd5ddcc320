// What the reporter in the page and the model in the inspector agree on. Times are milliseconds on the page's clock.

export const EVENT_BINDING_NAME = '__corvane_metrics_reporter';
export const INTERNAL_KILL_SWITCH = '__corvane_kill_live_metrics';
/** Long animation frames for one interaction. */
export const LOAF_LIMIT = 5;
export const SCRIPTS_PER_LOAF_LIMIT = 10;
/** Durations are rounded to this, so events whose paints are closer were answered by one frame. */
export const SAME_FRAME = 8;

export function getUniqueLayoutShiftId({value, startTime}: {value: number; startTime: number}): string {
  return `layout-shift-${value}-${startTime}`;
}

export interface LCPPhaseTimes {
  timeToFirstByte: number;
  resourceLoadDelay: number;
  resourceLoadTime: number;
  elementRenderDelay: number;
}

export interface INPPhaseTimes {
  inputDelay: number;
  processingDuration: number;
  presentationDelay: number;
}

export interface ScriptTiming {
  startTime: number;
  duration: number;
  invokerType?: string;
  invoker?: string;
  sourceFunctionName?: string;
  sourceURL?: string;
  sourceCharPosition?: number;
}

export interface LongFrame {
  scripts: ScriptTiming[];
}

export interface InteractionEntryMessage {
  name: 'InteractionEntry';
  duration: number;
  phases: INPPhaseTimes;
  startTime: number;
  entryGroupId: number;
  nextPaintTime: number;
  interactionType: string;
  eventName: string;
  longAnimationFrameEntries: LongFrame[];
  nodeIndex?: number;
}

/** Nodes travel as indexes for the reporter's `getNodeForIndex`. */
export type ReporterMessage =
  | {name: 'reset'}
  | {name: 'LCP'; value: number; startedHidden: boolean; phases: LCPPhaseTimes; nodeIndex?: number}
  | {name: 'CLS'; value: number; clusterShiftIds: string[]}
  | {
      name: 'INP';
      value: number;
      phases: INPPhaseTimes;
      startTime: number;
      entryGroupId: number;
      interactionType?: string;
    }
  | InteractionEntryMessage
  | {name: 'LayoutShift'; score: number; uniqueLayoutShiftId: string; affectedNodeIndices: number[]};

/** In the order of time. Once the list is full, a script takes the place of the first that is shorter. */
export function limitScripts(scripts: readonly ScriptTiming[]): ScriptTiming[] {
  const kept = scripts.slice(0, SCRIPTS_PER_LOAF_LIMIT);
  for (const script of scripts.slice(SCRIPTS_PER_LOAF_LIMIT)) {
    const index = kept.findIndex(({duration}) => duration < script.duration);
    if (index !== -1) {
      kept[index] = script;
    }
  }
  return kept.sort((a, b) => a.startTime - b.startTime);
}
