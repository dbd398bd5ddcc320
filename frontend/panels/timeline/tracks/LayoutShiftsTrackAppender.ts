/*
 * Shows layout shifts and their clusters on a single level of the timeline's flame chart.
 * appendTrackAtLevel adds the entries and starts loading the screenshots; getDrawOverride later
 * replaces the usual bar of an entry with a thin line for a cluster or a diamond for a shift.
 * Since those shapes carry no text, titles are empty and the popover gives the name and the score
 * instead.
 */
import {parse} from '#core/common/color/ColorParser.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {type Event, isSyntheticLayoutShift, isSyntheticLayoutShiftCluster} from '#models/trace/types/Events.ts';
import type {DrawOverride} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {preload} from '../utils/ImageCache.ts';
import {makeGroupStyle, makeTrackHeader, themeColor} from './AppenderUtils.ts';
import {createShiftViz} from './createShiftViz.ts';
import type {EntryPopoverInfo, TrackAppender, TrackRegistry} from './TrackAppender.ts';

const UIStrings = {
  layoutShifts: 'Layout shifts',
  layoutShift: 'Layout shift',
  layoutShiftCluster: 'Layout shift cluster',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/LayoutShiftsTrackAppender', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Shifts with this score or more have a diamond of full height. */
const FULL_SCORE = 0.1;
const CLUSTER_HEIGHT_SHARE = 0.2;
const MAX_VIZ_SIZE = {width: 510, height: 400};

/** Each shift as a diamond that grows with its score, on a line for its cluster. */
export class LayoutShiftsTrackAppender implements TrackAppender {
  readonly appenderName = 'LayoutShifts';
  readonly #registry: TrackRegistry;
  readonly #trace: ParsedTrace;

  constructor(registry: TrackRegistry, trace: ParsedTrace) {
    this.#registry = registry;
    this.#trace = trace;
  }

  appendTrackAtLevel(level: number, expanded?: boolean): number {
    const {clusters} = this.#trace.LayoutShifts;
    if (!clusters.length) {
      return level;
    }
    const style = makeGroupStyle({collapsible: false});
    const header = makeTrackHeader('layout-shifts', level, i18nString(UIStrings.layoutShifts), style, true, expanded);
    this.#registry.registerTrackForGroup(header, this);
    // A cluster and its shifts go to the same level, so their shapes overlap there.
    for (const event of clusters.flatMap(cluster => [cluster, ...cluster.events])) {
      this.#registry.appendEventAtLevel(event, level, this);
    }
    const screenshots = clusters.flatMap(({events}) => events.map(({parsedData}) => parsedData.screenshots));
    // The result is not awaited, so the track does not wait for images. The Set drops repeats, as
    // when the screenshot after one shift is the same object as the one before the next.
    void preload([...new Set(screenshots.flatMap(({before, after}) => [before, after]))]);
    return level + 1;
  }

  colorForEvent(event: Event): string {
    const color = themeColor('--app-color-rendering');
    // Clusters use the colour of the shifts at half opacity. If the colour cannot be parsed, it is
    // used unchanged.
    return isSyntheticLayoutShiftCluster(event) ? (parse(color)?.setAlpha(0.5).asString('rgba') ?? color) : color;
  }

  titleForEvent(): string {
    return '';
  }

  setPopoverInfo(event: Event, info: EntryPopoverInfo): void {
    if (isSyntheticLayoutShiftCluster(event)) {
      info.title = i18nString(UIStrings.layoutShiftCluster);
      info.formattedTime = event.clusterCumulativeScore.toFixed(4);
    } else if (isSyntheticLayoutShift(event)) {
      info.title = i18nString(UIStrings.layoutShift);
      info.formattedTime = (event.args.data.weighted_score_delta ?? 0).toFixed(4);
      const viz = createShiftViz(event, this.#trace, MAX_VIZ_SIZE);
      info.additionalElements.push(...(viz ? [viz] : []));
    }
  }

  getDrawOverride(event: Event): DrawOverride {
    if (!isSyntheticLayoutShift(event)) {
      return (context, x, y, width, height, _, transformColor) => {
        // The line takes a fifth of the level and sits in its middle. For a height of 20,
        // barHeight is 4, and the rectangle starts at y + 8.5 and is 3 high.
        const barHeight = CLUSTER_HEIGHT_SHARE * height;
        context.fillStyle = transformColor(this.colorForEvent(event));
        context.fillRect(x, y + (height - barHeight) / 2 + 0.5, width - 0.5, barHeight - 1);
        return {x, width, z: -1};
      };
    }
    // Runs from 1 for a score that is zero or missing down to 0 for FULL_SCORE and above; the cap
    // keeps larger scores from making the diamond taller than its level.
    const shrinking = 1 - Math.min((event.args.data.weighted_score_delta ?? 0) / FULL_SCORE, 1);
    return (context, x, y, _width, height, _, transformColor) => {
      const half = height / 2;
      // For a height of 18, a score of 0.1 gives a radius of 9, 0.05 gives 6 and 0 gives 3. Even
      // the smallest diamond is thus a third of the level high.
      const radius = half - (shrinking * height) / 3;
      context.beginPath();
      context.moveTo(x, y + half - radius);
      context.lineTo(x + radius, y + half);
      context.lineTo(x, y + half + radius);
      context.lineTo(x - radius, y + half);
      context.fillStyle = transformColor(this.colorForEvent(event));
      context.fill();
      // The box is centred on the start time and as wide as the level is high, whatever the
      // radius, so a small diamond claims as much room as a full one. The width passed in plays no
      // part.
      return {x: x - half, width: height};
    };
  }
}
