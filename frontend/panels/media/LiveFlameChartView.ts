/*
 * Draws a flame chart whose end moves with the clock, as a base for views that feed it with
 * events. An event can push the end of the axis, and between events a timer does so from the date
 * at which the axis began. The view changes the time bounds and the provider reads the same
 * object, so each redraw goes through `updateRender`, which keeps the two in step. The timer runs
 * only while the view is showing and ticking is allowed.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {FlameChart} from '#ui/legacy/components/perf_ui/FlameChart.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {LiveFlameChartProvider, type PlaybackChartEntry} from './LiveFlameChartProvider.ts';
import {TimeWindowBounds} from './TimeWindowBounds.ts';

const UPDATE_INTERVAL = 16;
const WHEEL_STEP = 50;

/** A chart whose time axis grows with the clock while it is on screen. Times are milliseconds. */
export class LiveFlameChartView extends VBox {
  readonly #bounds = new TimeWindowBounds();
  readonly #provider = new LiveFlameChartProvider(this.#bounds);
  readonly #chart: FlameChart;
  #timer = 0;
  #canTick = true;
  /** The date at which the axis begins. */
  #startDate = Infinity;

  constructor() {
    super();
    const groupExpansionSetting = Settings.instance().createSetting('media-flame-chart-group-expansion', {});
    const delegate = {
      windowChanged: (low: number, high: number) => {
        this.#bounds.setWindow(low, high);
        this.updateRender();
      },
      updateRangeSelection() {},
      updateSelectedGroup() {},
    };
    this.#chart = new FlameChart(this.#provider, delegate, {groupExpansionSetting});
    this.#chart.disableRangeSelection();
    this.#chart.bindCanvasEvent('wheel', event => this.#onScroll(event));
    this.#chart.show(this.contentElement);
  }

  /** The chart itself handles horizontal scrolling and scrolling with Shift. */
  #onScroll(event: WheelEvent): void {
    if (event.shiftKey || Math.abs(event.deltaX) > Math.abs(event.deltaY)) {
      return;
    }
    event.consume(true);
    // A `deltaY` of 120 gives 2.4, rounded to 2 steps out; -100 gives 2 steps in, and 20 gives
    // none. The position is the pointer's share of the width: 300 of 1200 pixels is 0.25.
    const steps = Math.round(event.deltaY / WHEEL_STEP);
    const position = event.offsetX / this.#chart.getCanvas().clientWidth;
    if (steps > 0) {
      this.#bounds.zoomOut(steps, position);
    } else {
      this.#bounds.zoomIn(-steps, position);
    }
    this.updateRender();
  }

  protected addGroup(name: string, levels: number): void {
    this.#provider.addGroup(name, levels);
  }

  protected addMarker(entry: PlaybackChartEntry): void {
    this.#provider.addMarker(entry);
    this.#updateMaxTime(entry.startTime);
  }

  protected startEvent(entry: PlaybackChartEntry): number {
    const id = this.#provider.startEvent(entry);
    this.#updateMaxTime(entry.startTime);
    return id;
  }

  protected completeEvent(id: number, endTime: number): void {
    this.#provider.completeEvent(id, endTime);
    this.#updateMaxTime(endTime);
  }

  /** To be told how late it is if the last event may be old. */
  protected setCurrentTime(time: number): void {
    // While ticking is off, the current time is ignored and only events can lengthen the axis.
    if (this.#canTick) {
      this.#updateMaxTime(time);
    }
  }

  #updateMaxTime(time: number): void {
    this.#setClock(time);
    this.#bounds.pushMaxAtLeastTo(time);
    this.updateRender();
  }

  /** Past events may be reported all at once, so the axis may be longer than its first event has been known. */
  #setClock(time: number): void {
    // At date 10,000 an event with time 2000 puts the beginning at 8000. One with time 4000 at
    // date 11,000 moves it back to 7000, while one with time 1000 at that date would give 10,000
    // and is ignored. The clock can thus only be moved ahead by events.
    this.#startDate = Math.min(this.#startDate, Date.now() - time);
  }

  override wasShown(): void {
    super.wasShown();
    this.updateRender();
    this.#start();
  }

  override willHide(): void {
    super.willHide();
    this.#stop();
  }

  protected set canTick(canTick: boolean) {
    this.#canTick = canTick;
    if (canTick) {
      this.#start();
    } else {
      this.#stop();
    }
  }

  #start(): void {
    // The timer check matters because this is called both on showing and on enabling; a second
    // interval would overwrite the id of the first, which could then no longer be cleared.
    if (this.#canTick && this.isShowing() && !this.#timer) {
      // Gives the axis a beginning if no event has done so yet. With Infinity the elapsed time
      // would be minus infinity and the axis wouldn't grow. A known earlier date stays.
      this.#setClock(0);
      this.#timer = window.setInterval(() => this.updateRender(), UPDATE_INTERVAL);
    }
  }

  #stop(): void {
    window.clearInterval(this.#timer);
    // Zero means "not running" to `#start` and `updateRender`.
    this.#timer = 0;
  }

  protected updateRender(): void {
    // Once the timer has stopped, the end stays where it is, however much time passes.
    if (this.#timer) {
      this.#bounds.pushMaxAtLeastTo(Date.now() - this.#startDate);
    }
    // Has to follow the push above, since the open entries are measured against the new end.
    this.#provider.updateLiveEntries();
    // A hidden view only brings its numbers up to date; `wasShown` calls this again to draw them.
    if (this.isShowing()) {
      this.#chart.setWindowTimes(this.#bounds.low, this.#bounds.high, !this.#timer);
      this.#chart.scheduleUpdate();
    }
  }
}
