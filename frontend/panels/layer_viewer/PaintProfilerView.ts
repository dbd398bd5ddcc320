/*
 * Measures how long the commands of a paint snapshot take and shows it as stacked bars and a pie,
 * while replayed images go out through a callback. `setSnapshotAndLog` takes a reference to the
 * snapshot, starts a replay and waits for the profile; `reset` gives the reference back. The
 * window on the strip, read by `selectionWindow`, decides which commands the pie sums up and
 * `#replay` draws. Results that arrive after the snapshot has been replaced are dropped.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {toTitleCase} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {PaintProfilerLogItem, PaintProfilerSnapshot} from '#core/sdk/layers/PaintProfiler.ts';
import {Window as OverviewWindow} from '#ui/legacy/components/perf_ui/OverviewWindow.ts';
import {PieChart} from '#ui/legacy/components/perf_ui/PieChart.ts';
import {HBox} from '#ui/legacy/widget/Widget.ts';
import styles from './layerViewer.css?inline';

const UIStrings = {
  profiling: 'Profiling…',
  results: 'Profiling results',
  shapes: 'Shapes',
  bitmap: 'Bitmap',
  text: 'Text',
  misc: 'Misc',
} as const;
const str_ = i18n.registerUIStrings('panels/layer_viewer/PaintProfilerView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In the order of stacking. A command belongs to the first that it matches. */
const CATEGORIES = [
  {
    title: UIStrings.shapes,
    color: 'rgb(255, 161, 129)',
    methods: /^Draw(Points|Rect|Oval|RRect|Path|Vertices|DRRect)$/,
  },
  {title: UIStrings.bitmap, color: 'rgb(136, 196, 255)', methods: /^Draw(Bitmap\w*|Image\w*|Sprite|Picture)$/},
  {title: UIStrings.text, color: 'rgb(180, 255, 137)', methods: /^Draw(Text|TextBlob|PosText|PosTextH|TextOnPath)$/},
  {title: UIStrings.misc, color: 'rgb(206, 160, 255)', methods: /^/},
];

// In CSS pixels.
const BAR_WIDTH = 4;
const BAR_PADDING = 2;
const BAR_STEP = BAR_WIDTH + BAR_PADDING;
const REPLAY_DELAY = 100;

/** `right` is the first command after it. */
export interface CommandRange {
  left: number;
  right: number;
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

/**
 * A bar chart of the time that a snapshot's commands take, with a window that selects commands to sum up and replay.
 */
export class PaintProfilerView extends eventMixin<{WindowChanged: undefined}, typeof HBox>(HBox) {
  readonly #showImage: (url: string) => void;
  readonly #strip: HTMLElement;
  readonly #canvas: HTMLCanvasElement;
  readonly #banner: HTMLElement;
  readonly #pie = new PieChart();
  readonly #window: OverviewWindow;
  #snapshot: PaintProfilerSnapshot | null = null;
  /** The category and mean time in seconds of each command. Empty until the profile has arrived. */
  #commands: Array<{category: number; time: number}> = [];
  #commandsPerBar = 0;
  #shownScale = 1;
  #pendingScale = 1;
  #replayTimer = 0;

  constructor(showImage: (url: string) => void) {
    super(true);
    this.#showImage = showImage;
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('paint-profiler-overview');
    this.#strip = this.contentElement.createChild('div', 'paint-profiler-canvas-container');
    this.#canvas = this.#strip.createChild('canvas');
    this.#window = new OverviewWindow(this.#strip);
    this.#banner = this.contentElement.createChild('div', 'paint-profiler-banner');
    this.#banner.textContent = i18nString(UIStrings.profiling);
    this.contentElement.append(this.#pie);
    this.#window.addEventListener('WindowChanged', () => {
      this.dispatchEventToListeners('WindowChanged');
      this.#updatePie();
      // The first event starts the timer and later ones leave it running, so dragging the window
      // gives images along the way instead of waiting for its end. `#replay` reads the window when
      // it runs, not when the timer was set.
      this.#replayTimer ||= window.setTimeout(() => void this.#replay(), REPLAY_DELAY);
    });
    this.reset();
  }

  reset(): void {
    this.#snapshot?.release();
    this.#snapshot = null;
    this.#commands = [];
    this.#banner.hidden = true;
    this.#window.reset();
    this.#window.setResizeEnabled(false);
    this.update();
  }

  async setSnapshotAndLog(
    snapshot: PaintProfilerSnapshot | null,
    log: readonly PaintProfilerLogItem[],
    clip: Protocol.DOM.Rect | null,
  ): Promise<void> {
    // Taken before `reset`, which releases the current snapshot: if the same one is set again, its
    // last reference must not go in between.
    snapshot?.addReference();
    this.reset();
    if (!snapshot) {
      return;
    }
    this.#snapshot = snapshot;
    this.#window.setResizeEnabled(true);
    this.#banner.hidden = false;
    void this.#replay();
    const runs = (await snapshot.profile(clip)) ?? [];
    if (snapshot === this.#snapshot) {
      this.#banner.hidden = true;
      // Without runs there are no commands, which also avoids a division by 0. The patterns expect
      // a capital `Draw`, hence `toTitleCase`; the last one matches any name, so `findIndex` never
      // returns -1.
      this.#commands = (runs.length ? log : []).map(({method, commandIndex}) => ({
        category: CATEGORIES.findIndex(({methods}) => methods.test(toTitleCase(method))),
        time: sum(runs.map(run => run[commandIndex] ?? 0)) / runs.length,
      }));
      // Sets `#commandsPerBar`, which `selectionWindow` needs when listeners call it on the event
      // below.
      this.update();
      if (this.#commands.length) {
        // Until now the window selected nothing.
        this.dispatchEventToListeners('WindowChanged');
      }
    }
  }

  /** Replays the image again if the owner shows it larger. */
  setScale(scale: number): void {
    // Twice the needed scale leaves room to grow: 0.3 leads to a replay at 0.6, after which 0.5
    // needs no new image, while 0.7 replays at the limit of 1.
    this.#pendingScale = Math.min(1, 2 * scale);
    if (scale > this.#shownScale) {
      void this.#replay();
    }
  }

  /** Empty while there are no bars. */
  selectionWindow(): CommandRange {
    const width = this.#strip.clientWidth;
    const firstBar = Math.floor((this.#window.windowLeftRatio * width) / BAR_STEP);
    // A bar counts once the window's right edge is a pixel into it. Bar 2 starts at 14: an edge at
    // 15 gives floor(18 / 6) = 3, so bars 0 to 2 are in, while 14 gives 2 and leaves it out.
    const endBar = Math.floor((this.#window.windowRightRatio * width + BAR_WIDTH - BAR_PADDING / 2) / BAR_STEP);
    const count = this.#commands.length;
    // The left end stops at the last command, so a window beyond the bars still selects that one.
    // Without commands both ends are 0.
    return {
      left: Math.max(Math.min(firstBar * this.#commandsPerBar, count - 1), 0),
      right: Math.min(endBar * this.#commandsPerBar, count),
    };
  }

  override onResize(): void {
    this.update();
  }

  #timesByCategory(left: number, right: number): number[] {
    const commands = this.#commands.slice(left, right);
    return CATEGORIES.map((_, index) => sum(commands.filter(({category}) => category === index).map(({time}) => time)));
  }

  update(): void {
    const {clientWidth: width, clientHeight: height} = this.#strip;
    const count = this.#commands.length;
    // At a width of 304 there is room for 50 bars, so 120 commands go 3 to a bar and fill 40.
    const perBar = Math.ceil(count / Math.max(Math.floor((width - 2 * BAR_PADDING) / BAR_STEP), 1));
    this.#commandsPerBar = perBar;
    this.#canvas.width = width * devicePixelRatio;
    this.#canvas.height = height * devicePixelRatio;
    const bars: number[][] = [];
    for (let left = 0; left < count; left += perBar) {
      // A bar shows the mean of its commands, not their sum. The last bar may hold fewer: with 7
      // commands at 3 per bar, it divides by 1.
      bars.push(this.#timesByCategory(left, left + perBar).map(time => time / Math.min(perBar, count - left)));
    }
    // The longest bar gets the height less 5 pixels, plus the one pixel that its categories share
    // below: 61 of 65. Zero times are kept out of that sharing, where 0 / 0 would give NaN.
    const scale = (height - BAR_WIDTH - 1) / Math.max(...bars.map(sum));
    const context = this.#canvas.getContext('2d')!;
    context.scale(devicePixelRatio, devicePixelRatio);
    for (const [index, times] of bars.entries()) {
      let top = height;
      for (const [category, time] of times.entries()) {
        // Every bar is at least a pixel high.
        const part = time && time * scale + time / sum(times);
        top -= part;
        context.fillStyle = CATEGORIES[category].color;
        context.fillRect(BAR_PADDING + index * BAR_STEP, top, BAR_WIDTH, part);
      }
    }
    this.#updatePie();
  }

  #updatePie(): void {
    const {left, right} = this.selectionWindow();
    const times = this.#timesByCategory(left, right);
    this.#pie.data = {
      chartName: i18nString(UIStrings.results),
      size: 55,
      showLegend: false,
      formatter: seconds => millisToString(seconds * 1000, true),
      total: sum(times),
      slices: CATEGORIES.map(({title, color}, index) => ({
        title: i18nString(title),
        color,
        value: times[index],
      })).filter(({value}) => value),
    };
  }

  async #replay(): Promise<void> {
    // A direct call also stands in for a waiting one, and the 0 lets the next window event start a
    // new timer.
    clearTimeout(this.#replayTimer);
    this.#replayTimer = 0;
    const [snapshot, scale] = [this.#snapshot, this.#pendingScale];
    const {left, right} = this.selectionWindow();
    // `right` is the first command after the range, while `replay` is given the last one in it. An
    // empty selection, as before the profile arrives, replays the whole snapshot.
    const url = await (left < right ? snapshot?.replay(scale, left, right - 1) : snapshot?.replay(scale));
    if (url && snapshot === this.#snapshot) {
      this.#shownScale = scale;
      this.#showImage(url);
    }
  }
}
