import type {FlameChartTimelineData} from '../FlameChartTimelineData.ts';
import type {DrawOverride, FlameChartDataProvider} from '../FlameChartTypes.ts';

/** The entries of one level, in the order of their start. */
export class Level {
  readonly entries: Uint32Array;
  readonly startTimes: Float64Array;
  /** The positions of markers and of entries with forced decoration, which count however thin they are. */
  readonly specialPositions: number[] = [];

  constructor(size: number) {
    this.entries = new Uint32Array(size);
    this.startTimes = new Float64Array(size);
  }

  /** The last position before `end` that starts before the time, or -1. Quick when it is close to `end`. */
  lastBefore(time: number, end = this.entries.length): number {
    const {startTimes} = this;
    let high = end;
    let low = end - 1;
    for (let step = 2; low >= 0 && startTimes[low] >= time; step *= 2) {
      high = low;
      low -= step;
    }
    low = Math.max(low, -1);
    while (high - low > 1) {
      const middle = (low + high) >> 1;
      if (startTimes[middle] < time) {
        low = middle;
      } else {
        high = middle;
      }
    }
    return low;
  }

  /** The last position that starts at or before the time, or -1. */
  lastAtOrBefore(time: number): number {
    let position = this.lastBefore(time);
    while (this.startTimes[position + 1] === time) {
      position++;
    }
    return position;
  }
}

/** What a chart asks its provider once for each set of data, so that drawing only has to look it up. */
export class EntryIndex {
  readonly levels: Level[];
  readonly entryCount: number;
  readonly isForced: Uint8Array;
  /** Indexes into `palette`. */
  readonly colorIds: Uint32Array;
  palette: string[] = [];
  readonly drawOverrides = new Map<number, DrawOverride>();
  readonly #provider: FlameChartDataProvider;

  constructor(data: FlameChartTimelineData, provider: FlameChartDataProvider) {
    const {entryLevels, entryStartTimes, entryTotalTimes} = data;
    const count = entryStartTimes.length;
    this.#provider = provider;
    this.entryCount = count;
    this.isForced = new Uint8Array(count);
    this.colorIds = new Uint32Array(count);

    const sizes = new Uint32Array(provider.maxStackDepth() + 1);
    for (let entry = 0; entry < count; entry++) {
      sizes[entryLevels[entry]]++;
    }
    this.levels = Array.from(sizes, size => new Level(size));
    sizes.fill(0);
    for (let entry = 0; entry < count; entry++) {
      const level = this.levels[entryLevels[entry]];
      const position = sizes[entryLevels[entry]]++;
      level.entries[position] = entry;
      level.startTimes[position] = entryStartTimes[entry];
      if (provider.forceDecoration(entry)) {
        this.isForced[entry] = 1;
      }
      if (this.isForced[entry] || Number.isNaN(entryTotalTimes[entry])) {
        level.specialPositions.push(position);
      }
      const drawOverride = provider.getDrawOverride?.(entry);
      if (drawOverride) {
        this.drawOverrides.set(entry, drawOverride);
      }
    }
    this.readColors();
  }

  readColors(): void {
    const ids = new Map<string, number>();
    for (let entry = 0; entry < this.entryCount; entry++) {
      const color = this.#provider.entryColor(entry);
      let id = ids.get(color);
      if (id === undefined) {
        id = ids.size;
        ids.set(color, id);
      }
      this.colorIds[entry] = id;
    }
    this.palette = [...ids.keys()];
  }

  color(entry: number): string {
    return this.palette[this.colorIds[entry]];
  }
}
