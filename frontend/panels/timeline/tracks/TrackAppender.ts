import type {Event} from '#models/trace/types/Events.ts';
import type {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import type {DrawOverride, FlameChartGroup} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';

/** In the order of the tracks in the chart. */
export const TrackNames = [
  'Animations',
  'Timings',
  'Interactions',
  'LayoutShifts',
  'Extension',
  'Thread',
  'ServerTimings',
  'GPU',
  'Thread_AuctionWorklet',
] as const;
export type TrackAppenderName = (typeof TrackNames)[number];

export interface EntryPopoverInfo {
  title: string;
  formattedTime: string;
  warningElements: HTMLElement[];
  additionalElements: HTMLElement[];
  url: string | null;
}

/** Knows one kind of a trace's data: puts it into the chart as a track, and answers for its entries. */
export interface TrackAppender {
  readonly appenderName: TrackAppenderName;
  /** Returns the first level after the track. With nothing to show it adds no header either. */
  appendTrackAtLevel(level: number, expanded?: boolean): number;
  colorForEvent(event: Event): string;
  /** By default an entry is titled with its name. */
  titleForEvent?(event: Event): string;
  setPopoverInfo?(event: Event, info: EntryPopoverInfo): void;
  getDrawOverride?(event: Event): DrawOverride | undefined;
}

/** Where appenders put their tracks. */
export interface TrackRegistry {
  getFlameChartTimelineData(): FlameChartTimelineData;
  registerTrackForGroup(group: FlameChartGroup, appender: TrackAppender): void;
  /** Returns the entry's index. */
  appendEventAtLevel(event: Event, level: number, appender: TrackAppender): number;
  /** Gives each visible event the first row that is free. Returns the first level after them. */
  appendEventsAtLevel<T extends Event>(
    events: readonly T[],
    startLevel: number,
    appender: TrackAppender,
    onAppended?: (event: T, index: number) => void,
  ): number;
}
