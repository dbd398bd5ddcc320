/*
 * Fills the network chart with one entry for each event and assigns the entries to rows.
 * appendTrack has to run first, as it creates the entries; relayoutEntriesWithinBounds can then be
 * called for each new window and rewrites only the levels. Both address entries by their position
 * in the event list, so the list and the chart data must stay in step.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {isSyntheticNetworkRequestEventRenderBlocking} from '#models/trace/helpers/Network.ts';
import * as Events from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import type {FlameChartGroup} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {colorForNetworkCategory, colorForNetworkRequest} from '../components/Utils.ts';
import {addEntryDecoration, appendEntry, levelForEvent, makeGroupStyle, makeTrackHeader} from './AppenderUtils.ts';

const UIStrings = {network: 'Network'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/NetworkTrackAppender', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Lays requests and WebSockets out in rows, as few as the visible window needs. */
export class NetworkTrackAppender {
  readonly group: FlameChartGroup;
  readonly webSocketIdToLevel = new Map<number, number>();
  readonly #data: FlameChartTimelineData;
  readonly #events: readonly Events.Event[];

  constructor(data: FlameChartTimelineData, events: readonly Events.Event[]) {
    this.#data = data;
    this.#events = events;
    const style = makeGroupStyle({shareHeaderLine: false, useDecoratorsForOverview: true});
    this.group = makeTrackHeader('network', 0, i18nString(UIStrings.network), style, true, false, false);
  }

  /** Returns the number of rows. */
  appendTrack(): number {
    if (this.#events.length) {
      this.#data.groups.push(this.group);
    }
    for (const event of this.#events) {
      // Level 0 is provisional, and the layout at the end sets the real one. That layout uses
      // positions in the event list as entry indexes, so the chart data must hold no entries
      // before this loop.
      const index = appendEntry(this.#data, 0, event.ts, event.dur);
      if (Events.isSyntheticNetworkRequest(event) && isSyntheticNetworkRequestEventRenderBlocking(event)) {
        // The triangle gets the span from the start of sending to the finish, not that of the
        // whole entry.
        const {sendStartTime: customStartTime, finishTime: customEndTime} = event.args.data.syntheticData;
        addEntryDecoration(this.#data, index, {type: 'WARNING_TRIANGLE', customStartTime, customEndTime});
      }
    }
    // With an unbounded window no entry falls outside, so the first layout gives each a real row.
    return this.relayoutEntriesWithinBounds(-Infinity, Infinity);
  }

  /** Returns the number of rows. What lies outside the window goes to the row after them, which is not drawn. */
  relayoutEntriesWithinBounds(start: Milli, end: Milli): number {
    const {entryLevels, entryStartTimes, entryTotalTimes} = this.#data;
    const rowEnds: number[] = [];
    const outside: number[] = [];
    // Levels kept from the previous window would point to rows that the new, empty rowEnds knows
    // nothing of.
    this.webSocketIdToLevel.clear();
    for (const [index, event] of this.#events.entries()) {
      // An entry that merely touches the window is outside: for a window from 100 to 200, that
      // holds for one that ends at 100 and for one that starts at 200.
      if (entryStartTimes[index] >= end || entryStartTimes[index] + entryTotalTimes[index] <= start) {
        outside.push(index);
      } else if (Events.isWebSocketTraceEvent(event) || Events.isSyntheticWebSocketConnection(event)) {
        // The connection comes first and holds the row for all its messages.
        const {identifier} = event.args.data;
        // Only the first event seen for an identifier asks levelForEvent for a row; later ones
        // read the stored level and leave rowEnds alone.
        entryLevels[index] = getWithDefault(this.webSocketIdToLevel, identifier, () => levelForEvent(event, rowEnds));
      } else {
        entryLevels[index] = levelForEvent(event, rowEnds);
      }
    }
    // This waits until the loop is done, because only then is the number of rows final. With rows
    // 0 to 2 in use, the outside entries get level 3.
    for (const index of outside) {
      entryLevels[index] = rowEnds.length;
    }
    return rowEnds.length;
  }

  /** A connection has no fill: it is drawn as two lines. */
  colorForEvent(event: Events.Event): string {
    if (Events.isSyntheticNetworkRequest(event)) {
      return colorForNetworkRequest(event);
    }
    return Events.isSyntheticWebSocketConnection(event) ? '' : colorForNetworkCategory('JS');
  }
}
