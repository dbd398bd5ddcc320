import * as i18n from '#core/i18n/i18n.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import * as Events from '#models/trace/types/Events.ts';
import {isSyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import type {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import type {
  FlameChartDecoration,
  FlameChartGroup,
  FlameChartGroupStyle,
} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {getEventStyle} from '../utils/EntryStyles.ts';

const UIStrings = {sSelfS: '{PH1} (self {PH2})'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/AppenderUtils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The duration that an instant event is drawn with. */
export const InstantEventVisibleDurationMs: Milli = 0.001;
/** The colour of labels on bars. The bars are light in both themes. */
export const ENTRY_TEXT_COLOR = '#333';
export const WHISKER_COLOR = '#ccc';

export function themeColor(name: string): string {
  return ThemeSupport.instance().getComputedValue(name);
}

/** Whether the charts draw such an event at all. */
export function entryIsVisibleInTimeline(event: Events.Event, parsedTrace?: ParsedTrace): boolean {
  const style = getEventStyle(event.name);
  return (
    (style !== undefined && !style.hidden) ||
    Boolean(parsedTrace?.Meta.traceIsGeneric) ||
    Events.isUpdateCounters(event) ||
    isSyntheticExtensionEntry(event) ||
    Events.isConsoleTime(event) ||
    Events.isPerformanceMeasure(event) ||
    Events.isPerformanceMark(event) ||
    Events.isConsoleTimeStamp(event) ||
    ((Events.isSchedulePostMessage(event) || Events.isHandlePostMessage(event)) &&
      experiments.isEnabled('timeline-show-postmessage-events'))
  );
}

/** For the processes and threads of another program's trace, which may have no ids. */
export function withId(name: string, id?: number): string {
  return id === undefined ? name : `${name} (${id})`;
}

/** Empty without a time. The self time is added if it differs. */
export function formatEntryTime(total?: Micro, self?: Micro): string {
  if (!total) {
    return '';
  }
  const PH1 = millisToString(total / 1000, true);
  return self && Math.abs(total - self) > 1e-3
    ? i18nString(UIStrings.sSelfS, {PH1, PH2: millisToString(self / 1000, true)})
    : PH1;
}

/** Its colours follow the theme. */
export function makeGroupStyle(overrides: Partial<FlameChartGroupStyle> = {}): FlameChartGroupStyle {
  return {
    padding: 4,
    height: 17,
    collapsible: true,
    nestingLevel: 0,
    shareHeaderLine: true,
    get color() {
      return themeColor('--sys-color-on-surface');
    },
    get backgroundColor() {
      return themeColor('--sys-color-app-base-container');
    },
    ...overrides,
  };
}

export function makeTrackHeader(
  jslogContext: string | undefined,
  startLevel: number,
  name: string,
  style: FlameChartGroupStyle,
  selectable: boolean,
  expanded?: boolean,
  showStackContextMenu?: boolean,
): FlameChartGroup {
  return {jslogContext, startLevel, name, style, selectable, expanded, showStackContextMenu};
}

/** The first row that is free at the event's start. `rowEnds` keeps when each row is free again. */
export function levelForEvent({ts, dur = 0}: Events.Event, rowEnds: Micro[]): number {
  const free = rowEnds.findIndex(end => end <= ts);
  const row = free === -1 ? rowEnds.length : free;
  rowEnds[row] = ts + dur;
  return row;
}

/** Returns the entry's index. */
export function appendEntry(data: FlameChartTimelineData, level: number, start: Micro, duration?: Micro): number {
  const index = data.entryLevels.length;
  data.entryLevels[index] = level;
  data.entryStartTimes[index] = start / 1000;
  data.entryTotalTimes[index] = duration ? duration / 1000 : InstantEventVisibleDurationMs;
  return index;
}

export function addEntryDecoration(
  data: FlameChartTimelineData,
  index: number,
  decoration: FlameChartDecoration,
): void {
  data.entryDecorations[index] = [...(data.entryDecorations[index] ?? []), decoration];
}

/** A line at half height from a tick at `outerX` to `innerX`. */
export function drawWhisker(context: CanvasRenderingContext2D, outerX: number, innerX: number, y: number): void {
  context.strokeStyle = WHISKER_COLOR;
  context.lineWidth = 1;
  context.beginPath();
  context.moveTo(outerX, y - 3);
  context.lineTo(outerX, y + 3);
  context.moveTo(outerX, y);
  context.lineTo(innerX, y);
  context.stroke();
}
