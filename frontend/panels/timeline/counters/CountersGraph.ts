/*
 * Draws memory counters of a thread as step lines over the visible time window, with a checkbox, a
 * range and a readout for each. New events are only noted when they are set; the next update reads
 * them into counters and then draws. Changes of the window, the size or a checkbox request an
 * update that reuses those counters. Drawing leaves behind the function that maps a value to its
 * height, which the markers under the pointer need, so readouts are refreshed after the lines. A
 * click is passed to the delegate as the time of a nearby sample.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {withThousandsSeparator} from '#core/platform/NumberUtilities.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {type Event, isUpdateCounters} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import * as TraceBounds from '#services/trace_bounds/TraceBounds.ts';
import {TimelineGrid} from '#ui/legacy/components/perf_ui/TimelineGrid.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import type {TimelineViewDelegate} from '../TimelineViewDelegate.ts';
import {Counter} from './Counter.ts';
import styles from './countersGraph.css?inline';

const UIStrings = {
  jsHeap: 'JS heap',
  documents: 'Documents',
  nodes: 'Nodes',
  listeners: 'Listeners',
  gpuMemory: 'GPU memory',
  ss: '[{PH1} – {PH2}]',
  /** The value of a counter under the pointer. */
  nameAndValue: '{PH1}: {PH2}',
  noEventsFound: 'The selected track has no memory data.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/counters/CountersGraph', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In device pixels. */
const PADDING = 10;

/**
 * Describes one counter. Adding an entry to the list of kinds is enough to get its checkbox, line
 * and readout.
 */
interface CounterKind {
  /** The member of a counter event's data. */
  key: string;
  /**
   * The member that holds an upper limit, for counters that have one. It is in the same unit as
   * the value.
   */
  limitKey?: string;
  title: string;
  /**
   * The last part of the name under which the checkbox state is stored, so changing it loses the
   * user's choice.
   */
  setting: string;
  hue: number;
  /** For sizes: the bytes in one of the event's units. */
  unit?: number;
}

const KINDS: CounterKind[] = [
  {key: 'jsHeapSizeUsed', title: UIStrings.jsHeap, setting: 'js-heap-size-used', hue: 220, unit: 1},
  {key: 'documents', title: UIStrings.documents, setting: 'documents', hue: 0},
  {key: 'nodes', title: UIStrings.nodes, setting: 'nodes', hue: 120},
  {key: 'jsEventListeners', title: UIStrings.listeners, setting: 'js-event-listeners', hue: 38},
  {
    key: 'gpuMemoryUsedKB',
    limitKey: 'gpuMemoryLimitKB',
    title: UIStrings.gpuMemory,
    setting: 'gpu-memory-used-kb',
    hue: 300,
    unit: 1024,
  },
];

/** The checkbox, the line and the readout of one counter. */
class CounterUI {
  readonly kind: CounterKind;
  readonly setting: Setting<boolean>;
  readonly value = document.createElement('span');
  readonly marker = document.createElement('div');
  readonly #range: HTMLElement;
  /**
   * Replaced by a fresh one whenever new events are read, so it should not be held on to
   * elsewhere.
   */
  counter = new Counter();
  /** Where a value was drawn, in device pixels; null while there is no line. */
  #yOf: ((value: number) => number) | null = null;

  constructor(kind: CounterKind, toolbar: Toolbar) {
    this.kind = kind;
    this.setting = Settings.instance().createSetting(`timeline-counters-graph-${kind.setting}`, true);
    const checkbox = new ToolbarSettingCheckbox(this.setting, undefined, i18nString(kind.title));
    toolbar.appendToolbarItem(checkbox);
    this.#range = toolbar.createChild('span', 'range');
    this.marker.className = 'memory-counter-marker';
    // Checkbox, readout and marker share the colour of the line, which is how the user tells the
    // counters apart.
    checkbox.inputElement.style.accentColor =
      this.value.style.color =
      this.marker.style.backgroundColor =
        this.#color();
  }

  #color(alpha = 1): string {
    return `hsl(${this.kind.hue} 90% 43% / ${alpha})`;
  }

  /**
   * Draws the line on a canvas shared by the counters. The old mapping and range are cleared
   * first, so that an early return leaves no readout from the previous drawing.
   */
  draw(context: CanvasRenderingContext2D, start: Milli, end: Milli): void {
    const {times, values, limit} = this.counter;
    const {width} = context.canvas;
    const height = context.canvas.height - 2 * PADDING;
    this.#yOf = null;
    this.#range.textContent = '';
    if (!values.length) {
      return;
    }
    const [first, last] = this.counter.visibleIndexes(start, end);
    const {min, max} = this.counter.bounds(first, last);
    const format = this.kind.unit ? bytesToString : withThousandsSeparator;
    this.#range.textContent = i18nString(UIStrings.ss, {PH1: format(min), PH2: format(max)});
    // The range is already set at this point, so it is shown even for a counter whose line is
    // switched off.
    if (height <= 0 || !this.setting.get()) {
      return;
    }

    // A flat line would divide by zero, so it gets a scale of 1 and lies at the bottom. Otherwise,
    // with values from 100 to 300 and a height of 100, the scale is 0.5 and the value 200 is drawn
    // at 10 + 100 - 50 = 60.
    const scale = max === min ? 1 : height / (max - min);
    const yOf = (value: number): number => Math.round(PADDING + height - (value - min) * scale);
    this.#yOf = yOf;
    context.save();
    context.lineWidth = devicePixelRatio;
    // A line of odd width centred on a pixel edge would blur over its neighbours; half a pixel of
    // offset makes it cover whole pixels.
    if (devicePixelRatio % 2) {
      context.translate(0.5, 0.5);
    }
    context.beginPath();
    // The line starts at the left edge with the value in effect there, although that sample
    // usually lies earlier.
    context.moveTo(0, yOf(values[first]));
    for (let index = first + 1; index <= last; index++) {
      // Goes across at the old value and then up or down to the new one, since a value holds until
      // it changes. In a window from 0 to 200 ms and 1000 pixels wide, a sample at 50 ms is drawn
      // at 250.
      const x = Math.round((width * (times[index] - start)) / (end - start));
      context.lineTo(x, yOf(values[index - 1]));
      context.lineTo(x, yOf(values[index]));
    }
    // Carries the last value on to the right edge if the samples end before the window does.
    context.lineTo(width, yOf(values[last]));
    context.strokeStyle = this.#color();
    context.stroke();
    // A limit far above the values is not part of the scale and falls outside the canvas: with
    // values from 0 to 40, a limit of 100 and a height of 100, its position is -140.
    if (limit) {
      context.fillStyle = this.#color(0.3);
      context.fillRect(0, yOf(limit), width, devicePixelRatio);
    }
    // Undoes the offset, which would otherwise add up from counter to counter.
    context.restore();
  }

  showValueAt(pointer: {x: number; time: Milli} | null): void {
    this.value.textContent = '';
    this.marker.hidden = true;
    // The mapping is set only when there are samples and the line is drawn, so an index from
    // `indexAt` is valid here.
    if (pointer && this.#yOf) {
      const value = this.counter.values[this.counter.indexAt(pointer.time)];
      this.value.textContent = i18nString(UIStrings.nameAndValue, {
        PH1: i18nString(this.kind.title),
        PH2: withThousandsSeparator(value),
      });
      this.marker.hidden = false;
      // The pointer is in CSS pixels but the mapping gives device pixels: at a ratio of 2, a
      // height of 120 becomes 60px.
      this.marker.style.translate = `${pointer.x}px ${this.#yOf(value) / devicePixelRatio}px`;
    }
  }
}

/** Step graphs of a thread's memory counters over the visible window. */
export class CountersGraph extends VBox {
  readonly #delegate: Pick<TimelineViewDelegate, 'selectEntryAtTime'>;
  readonly #header = this.element.createChild('div', 'timeline-memory-header');
  readonly #area = this.element.createChild('div', 'memory-graphs-canvas-container');
  readonly #canvas = this.#area.createChild('canvas');
  readonly #noEvents = this.#area.createChild('div', 'no-events-found');
  readonly #grid = new TimelineGrid();
  readonly #counters: CounterUI[];
  #events: readonly Event[] = [];
  /**
   * Keeps the events from being read again on updates that only change the view.
   */
  #hasReadEvents = false;
  #zeroTime: Milli = 0;
  /**
   * Null while the pointer is outside. It is remembered so that the readouts can be renewed when
   * the view moves under a resting pointer.
   */
  #pointerX: number | null = null;

  constructor(delegate: Pick<TimelineViewDelegate, 'selectEntryAtTime'>) {
    super();
    this.#delegate = delegate;
    this.registerRequiredCSS(styles);
    this.setMinimumSize(0, 80);
    this.element.id = 'memory-graphs-container';
    this.#canvas.id = 'memory-counters-graph';
    this.#noEvents.textContent = i18nString(UIStrings.noEventsFound);
    const toolbar = this.#header.appendChild(new Toolbar());
    toolbar.classList.add('timeline-memory-toolbar');
    this.#counters = KINDS.map(kind => new CounterUI(kind, toolbar));
    const valuesBar = this.element.createChild('div', 'counter-values-bar');
    this.#area.prepend(this.#grid.element);
    for (const {setting, marker, value} of this.#counters) {
      setting.addChangeListener(() => this.requestUpdate());
      this.#area.append(marker);
      valuesBar.append(value);
    }

    const xOf = ({clientX}: MouseEvent): number => clientX - this.#area.getBoundingClientRect().left;
    this.#area.addEventListener('mousemove', event => this.#showValuesAt(xOf(event)), true);
    this.#area.addEventListener('mouseleave', () => this.#showValuesAt(null));
    this.#area.addEventListener('click', event => this.#selectNearestSample(this.#timeAt(xOf(event))), true);
    TraceBounds.onChange(({updateType}) => updateType !== 'MINIMAP_BOUNDS' && this.isShowing() && this.requestUpdate());
  }

  resizerElement(): HTMLElement {
    return this.#header;
  }

  /** The events are read when the graph is next drawn. */
  setModel(trace: ParsedTrace | null, events: readonly Event[] | null): void {
    this.#events = events ?? [];
    this.#hasReadEvents = false;
    // Trace bounds are in microseconds, the graph works in milliseconds.
    this.#zeroTime = (trace?.Meta.traceBounds.min ?? 0) / 1000;
    this.requestUpdate();
  }

  #readEvents(): void {
    this.#hasReadEvents = true;
    const updates = this.#events.filter(isUpdateCounters);
    this.#noEvents.hidden = updates.length > 0;
    for (const ui of this.#counters) {
      const {key, limitKey, unit = 1} = ui.kind;
      // Starting afresh drops the samples and the limit of the previous model.
      ui.counter = new Counter();
      for (const {ts, args} of updates) {
        const [value, limit] = [args.data[key], limitKey && args.data[limitKey]];
        // An event need not carry every counter. A missing value is skipped, so the line keeps its
        // last level and does not fall to zero.
        if (typeof value === 'number') {
          // Brings sizes to bytes: 2048 KB of GPU memory are stored as 2097152.
          ui.counter.appendSample(ts / 1000, value * unit);
        }
        // The limit is a single number for the whole graph, so the last one reported wins.
        if (typeof limit === 'number') {
          ui.counter.limit = limit * unit;
        }
      }
    }
  }

  /**
   * Before there are bounds, a window of 1 ms stands in, which keeps the divisions by its length
   * valid.
   */
  #window(): {min: Milli; max: Milli} {
    return TraceBounds.BoundsManager.instance().state()?.milli.timelineTraceWindow ?? {min: 0, max: 1};
  }

  /**
   * The inverse of the grid's `computePosition`: in a window from 100 to 300 ms and 400 pixels
   * wide, x = 100 is 150 ms.
   */
  #timeAt(x: number): Milli {
    const {min, max} = this.#window();
    return min + ((max - min) * x) / this.#area.clientWidth;
  }

  override wasShown(): void {
    this.requestUpdate();
  }

  override onResize(): void {
    this.requestUpdate();
  }

  override performUpdate(): void {
    // Nothing is read or measured while hidden; `wasShown` asks for the update again.
    if (!this.isShowing()) {
      return;
    }
    if (!this.#hasReadEvents) {
      this.#readEvents();
    }
    const {clientWidth, clientHeight} = this.#area;
    const {min, max} = this.#window();
    this.#grid.updateDividers({
      computePosition: time => ((time - min) / (max - min)) * clientWidth,
      formatValue: (time, precision) => preciseMillisToString(time - this.#zeroTime, precision),
      minimumBoundary: () => min,
      maximumBoundary: () => max,
      zeroTime: () => this.#zeroTime,
      boundarySpan: () => max - min,
    });
    // Setting the size also clears the canvas, so the lines of the previous update need no
    // erasing. It is in device pixels to stay sharp on dense screens.
    this.#canvas.width = clientWidth * devicePixelRatio;
    this.#canvas.height = clientHeight * devicePixelRatio;
    const context = this.#canvas.getContext('2d');
    if (!context) {
      throw new Error('Unable to get canvas context');
    }
    for (const ui of this.#counters) {
      ui.draw(context, min, max);
    }
    // Has to follow the drawing, which renews the height mappings. The same x may now stand for
    // another time.
    this.#showValuesAt(this.#pointerX);
  }

  #showValuesAt(x: number | null): void {
    this.#pointerX = x;
    for (const ui of this.#counters) {
      ui.showValueAt(x === null ? null : {x, time: this.#timeAt(x)});
    }
  }

  #selectNearestSample(time: Milli): void {
    // Takes the sample in effect at this time from each counter and keeps the closest: for a click
    // at 100 ms and samples at 40 and 90 ms, it is 90. A counter without samples adds nothing,
    // because its undefined time becomes an empty list.
    const [nearest] = this.#counters
      .flatMap(({counter}) => counter.times[counter.indexAt(time)] ?? [])
      .sort((a, b) => Math.abs(a - time) - Math.abs(b - time));
    // Compared with undefined because 0 is a valid time.
    if (nearest !== undefined) {
      this.#delegate.selectEntryAtTime(this.#events, nearest);
    }
  }
}
