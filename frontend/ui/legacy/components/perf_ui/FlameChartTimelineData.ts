import type {
  FlameChartDecoration,
  FlameChartGroup,
  FlameChartInitiatorData,
  FlameChartMarker,
} from './FlameChartTypes.ts';

type Levels = number[] | Uint16Array | Uint32Array;
type Times = number[] | Float32Array | Float64Array;

/**
 * All that a flame chart shows. An entry is an index into the parallel arrays. The entries of one level are numbered in
 * the order of their start and don't overlap. Times are milliseconds.
 */
export class FlameChartTimelineData {
  readonly entryLevels: Levels;
  /** NaN marks an instant, which is drawn as a flag. */
  readonly entryTotalTimes: Times;
  readonly entryStartTimes: Times;
  /** Sparse. */
  readonly entryDecorations: FlameChartDecoration[][];
  groups: FlameChartGroup[];
  /** In ascending start time. */
  markers: FlameChartMarker[] = [];
  initiatorsData: FlameChartInitiatorData[];
  /** The group to select when the data is first shown. */
  selectedGroup: FlameChartGroup | null = null;

  constructor(
    entryLevels: Levels,
    entryTotalTimes: Times,
    entryStartTimes: Times,
    groups: FlameChartGroup[] | null,
    entryDecorations: FlameChartDecoration[][] = [],
    initiatorsData: FlameChartInitiatorData[] = [],
  ) {
    this.entryLevels = entryLevels;
    this.entryTotalTimes = entryTotalTimes;
    this.entryStartTimes = entryStartTimes;
    this.entryDecorations = entryDecorations;
    this.groups = groups ?? [];
    this.initiatorsData = initiatorsData;
  }

  static create(data: {
    entryLevels: Levels;
    entryTotalTimes: Times;
    entryStartTimes: Times;
    groups: FlameChartGroup[] | null;
    entryDecorations?: FlameChartDecoration[][];
    initiatorsData?: FlameChartInitiatorData[];
  }): FlameChartTimelineData {
    return new FlameChartTimelineData(
      data.entryLevels,
      data.entryTotalTimes,
      data.entryStartTimes,
      data.groups,
      data.entryDecorations,
      data.initiatorsData,
    );
  }

  static createEmpty(): FlameChartTimelineData {
    return new FlameChartTimelineData([], [], [], []);
  }

  resetFlowData(): void {
    this.initiatorsData = [];
  }
}
