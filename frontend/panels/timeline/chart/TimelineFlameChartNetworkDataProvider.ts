/*
 * Lays out the network requests and WebSocket traffic of a trace as a single track, and paints its
 * entries. One appender holds the group and assigns the rows, which it does again whenever the
 * view passes on a new window, so the row count and the preferred height depend on what is
 * visible. The view therefore sets the window here before it moves the chart or asks for the
 * height. Dropping the data also drops the appender, and until the next build the questions about
 * the track get empty answers.
 */
import {clamp} from '#core/platform/NumberUtilities.ts';
import {RevealableNetworkRequest} from '#core/sdk/profiling/TraceObject.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import * as Events from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import type {FlameChartDataProvider, FlameChartGroup} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {NetworkRequestTooltip} from '../components/NetworkRequestTooltip.ts';
import {ENTRY_TEXT_COLOR} from '../tracks/AppenderUtils.ts';
import {NetworkTrackAppender} from '../tracks/NetworkTrackAppender.ts';
import {nameForEntry} from '../utils/EntryName.ts';
import {drawRequest, drawWebSocketConnection} from './entryDrawing.ts';
import {createPopover, TimelineDataProvider} from './TimelineDataProvider.ts';

/** The expanded chart is so many rows high; half a row tells that there is more. */
const MIN_ROWS = 7;
const MAX_ROWS = 8.5;

/** Feeds the network chart. Its rows are laid out anew for each window. */
export class TimelineFlameChartNetworkDataProvider extends TimelineDataProvider implements FlameChartDataProvider {
  #appender: NetworkTrackAppender | null = null;
  #rowCount = 0;

  protected override buildData({NetworkRequests: {webSocket, byTime}}: ParsedTrace): FlameChartTimelineData {
    const data = FlameChartTimelineData.createEmpty();
    // A connection comes right before its messages. If there is no synthetic connection, the
    // messages are listed on their own.
    const sockets = webSocket.flatMap(({syntheticConnection, events}): Events.Event[] =>
      syntheticConnection ? [syntheticConnection, ...events] : events,
    );
    // The appender gets this very array, so the order set here, sockets before requests, is also
    // the order of the indexes.
    this.entryData = [...sockets, ...byTime];
    this.#appender = new NetworkTrackAppender(data, this.entryData);
    this.#rowCount = this.#appender.appendTrack();
    return data;
  }

  protected override dropData(): void {
    super.dropData();
    this.#appender = null;
    this.#rowCount = 0;
  }

  setWindowTimes(start: Milli, end: Milli): void {
    const data = this.timelineData();
    if (data && this.#appender) {
      // Only the rows change; the entries keep their indexes, so a selection stays valid.
      this.#rowCount = this.#appender.relayoutEntriesWithinBounds(start, end);
      // Another object tells the chart that the levels have changed.
      this.data = FlameChartTimelineData.create(data);
    }
  }

  isEmpty(): boolean {
    return !this.timelineData()?.entryLevels.length;
  }

  isExpanded(): boolean {
    return Boolean(this.#appender?.group.expanded);
  }

  preferredHeight(): number {
    const group = this.isEmpty() ? null : this.#appender?.group;
    // One row is added to the count before it is limited. With rows of 20 pixels, 3 rows ask for 4
    // and get the minimum of 7, or 140 pixels; 10 rows ask for 11 and get 8.5, or 170. A collapsed
    // track is one row high, and an empty one takes no space.
    return group ? group.style.height * (group.expanded ? clamp(this.#rowCount + 1, MIN_ROWS, MAX_ROWS) : 1) : 0;
  }

  maxStackDepth(): number {
    return this.#rowCount;
  }

  hasTrackConfigurationMode(): boolean {
    return false;
  }

  /**
   * There is just one group, so it is the answer for any index.
   */
  groupForEvent(): FlameChartGroup | null {
    return this.#appender?.group ?? null;
  }

  entryTitle(index: number): string {
    return nameForEntry(this.entryData[index]);
  }

  entryColor(index: number): string {
    return this.#appender?.colorForEvent(this.entryData[index]) ?? '';
  }

  textColor(): string {
    return ENTRY_TEXT_COLOR;
  }

  /**
   * Requests and connections are painted by `decorateEntry`, so the chart has to call it however
   * narrow they are.
   */
  forceDecoration(): boolean {
    return true;
  }

  /** The messages of a WebSocket lie inside its connection. */
  forceDrawableLevel(level: number): boolean {
    // Without an appender there are no connections, and no level is forced.
    return this.#appender?.webSocketIdToLevel.values().some(socketLevel => socketLevel === level) ?? false;
  }

  decorateEntry(
    index: number,
    context: CanvasRenderingContext2D,
    _text: string | null,
    x: number,
    y: number,
    width: number,
    height: number,
    unclippedX: number,
    pixelsPerMillisecond: number,
  ): boolean {
    const event = this.entryData[index];
    const xOf = (time: number): number => unclippedX + ((time - event.ts) / 1000) * pixelsPerMillisecond;
    if (Events.isSyntheticNetworkRequest(event)) {
      // In the collapsed track all requests share one row, where titles would cover each other.
      drawRequest(context, event, this.isExpanded() ? this.entryTitle(index) : '', {x, y, width, height, xOf});
      return true;
    }
    if (Events.isSyntheticWebSocketConnection(event)) {
      drawWebSocketConnection(context, {x, y, width, height, xOf});
      return true;
    }
    // The messages of a WebSocket are left to the chart.
    return false;
  }

  /**
   * Connections and messages have no tooltip, only requests do.
   */
  preparePopoverElement(index: number): Element | null {
    const networkRequest = this.entryData[index];
    if (!Events.isSyntheticNetworkRequest(networkRequest)) {
      return null;
    }
    const {element, content} = createPopover();
    content.appendChild(new NetworkRequestTooltip()).data = {networkRequest, entityMapper: this.entityMapper};
    return element;
  }

  customizedContextMenu(mouseEvent: MouseEvent, index: number): ContextMenu | undefined {
    const event = this.entryData[index];
    // False for other entries, and empty if no request can be created for the event. In both cases
    // no menu opens.
    const request = Events.isSyntheticNetworkRequest(event) && RevealableNetworkRequest.create(event);
    if (!request) {
      return undefined;
    }
    const menu = new ContextMenu(mouseEvent);
    menu.appendApplicableItems(request);
    return menu;
  }
}
