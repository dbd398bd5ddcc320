/*
 * Draws the stacked areas that show how each thread's time divides among the event categories.
 * update() compares a key of all drawing inputs and passes on to the base class only when it has
 * changed. draw() paints the other threads, cuts stripes out of them and then paints the main
 * threads, so its order decides what ends up striped. For one thread, a tree walk reports interval
 * ends to a Quantizer, whose callback extends one path per category, and the paths are painted
 * once the walk is over.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {type ThreadData, threadsInTrace} from '#models/trace/handlers/Threads.ts';
import {walkEntireTree} from '#models/trace/helpers/TreeHelpers.ts';
import {type Event, isProfileCall} from '#models/trace/types/Events.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import {filterOfTrace} from '../TimelineUIUtils.ts';
import {themeColor} from '../tracks/AppenderUtils.ts';
import {getCategoryStyles, getEventStyle, getTimelineMainEventCategories} from '../utils/EntryStyles.ts';
import {Quantizer} from './Quantizer.ts';
import {TimelineEventOverview} from './TimelineEventOverview.ts';

const QUANTUM_PIXELS = 4;
/** Shorter entries count as part of their parent. This limits the work for long traces. */
const MIN_SHARE_OF_QUANTUM = 1 / 50;
/**
 * Caps the skip threshold, which reaches this value when a quantum lasts 800,000 µs (1/50 of it)
 * and stays there for longer ones.
 */
const MAX_SKIPPED_DURATION: Micro = 16_000;
/**
 * Index into the category list. Loops over the paths leave it out, so idle time shows as a gap.
 */
const IDLE = 0;

/**
 * What the threads spent their time on, stacked by category. Other threads are drawn striped behind the main thread.
 */
export class TimelineEventOverviewCPUActivity extends TimelineEventOverview {
  #drawn = '';

  constructor(trace: ParsedTrace) {
    super(trace, 'cpu-activity', i18n.lockedString('CPU'));
  }

  override update(): void {
    const window = BoundsManager.instance().state()?.micro.minimapTraceBounds;
    const {clientWidth, clientHeight} = this.element;
    // Comparing text compares values, so a new window object with equal numbers causes no redraw.
    // The background color belongs here because the areas are outlined with it.
    const wanted = JSON.stringify([
      window,
      clientWidth,
      clientHeight,
      devicePixelRatio,
      themeColor('--color-background'),
    ]);
    if (wanted !== this.#drawn) {
      this.#drawn = wanted;
      super.update();
    }
  }

  protected draw(window: TraceWindowMicro): void {
    // A zero width would divide by zero below, and a zero range would make the quantum zero.
    if (!window.range || !this.width()) {
      return;
    }
    const isMain = ({type}: ThreadData): boolean => type === 'MAIN_THREAD' || type === 'CPU_PROFILE';
    const threads = threadsInTrace(this.trace);
    for (const thread of threads.filter(other => !isMain(other))) {
      this.#drawThread(thread, window);
    }
    // Erases from all that is on the canvas so far, so it has to stay between the two loops.
    this.#hatch();
    for (const thread of threads.filter(isMain)) {
      this.#drawThread(thread, window);
    }
  }

  #drawThread({entryToNode, tree}: ThreadData, window: TraceWindowMicro): void {
    const categories = getTimelineMainEventCategories();
    const indexOf = (entry: Event): number => {
      // Idle samples are told apart by their function name. Names without a style, or with a
      // category not in the list, count as 'other'.
      const isIdle = isProfileCall(entry) && entry.callFrame.functionName === '(idle)';
      const index = categories.indexOf(isIdle ? 'idle' : (getEventStyle(entry.name)?.category.name ?? 'other'));
      return index === -1 ? categories.indexOf('other') : index;
    };
    const height = this.height();
    const quantumWidth = QUANTUM_PIXELS * devicePixelRatio;
    // The time one step covers: 4 px of a 1000 px canvas showing 1,000,000 µs is 4000 µs.
    const quantum = (quantumWidth * window.range) / this.width();

    // Each path traces the share of its category together with those below it.
    const paths = categories.map(() => new Path2D(`M0 ${height}`));
    const lastY = categories.map(() => height);
    let x = 0;
    const quantizer = new Quantizer(window.min, quantum, times => {
      let y = height;
      // Shares pile up from the bottom: at height 100, a quarter in the first category and half in
      // the second give y 75 and 25.
      for (let index = 1; index < categories.length; index++) {
        y -= ((times[index] ?? 0) / quantum) * height;
        paths[index].bezierCurveTo(x, lastY[index], x, y, x + quantumWidth / 2, y);
        lastY[index] = y;
      }
      x += quantumWidth;
    });
    const end = window.max + quantum;
    const filter = filterOfTrace(this.trace);
    // Category indexes of the entries now open. Each start pushes one and each end pops one.
    const stack: number[] = [];
    walkEntireTree(
      entryToNode,
      tree,
      entry => {
        // The time up to this start belongs to the enclosing entry. A parent from 0 to 10 with a
        // child from 3 to 6 yields parent until 3, child until 6, parent until 10.
        quantizer.appendInterval(entry.ts, stack.at(-1) ?? IDLE);
        // A filtered entry still pushes, with its parent's category, to keep the stack in step
        // with the pops.
        stack.push(filter.accept(entry) ? indexOf(entry) : (stack.at(-1) ?? IDLE));
      },
      entry => quantizer.appendInterval(Math.min(entry.ts + (entry.dur ?? 0), end), stack.pop()!),
      window,
      Math.min(quantum * MIN_SHARE_OF_QUANTUM, MAX_SKIPPED_DURATION),
    );
    quantizer.appendInterval(end, IDLE);

    const context = this.context();
    context.strokeStyle = themeColor('--color-background');
    context.lineWidth = 1;
    // Backwards, because a higher path also covers the area of those below it and would hide them
    // if painted later.
    for (let index = categories.length - 1; index > IDLE; index--) {
      paths[index].lineTo(this.width(), height);
      context.fillStyle = getCategoryStyles()[categories[index]].color;
      context.stroke(paths[index]);
      context.fill(paths[index]);
    }
  }

  #hatch(): void {
    const context = this.context();
    const [width, height] = [this.width(), this.height()];
    const step = QUANTUM_PIXELS * devicePixelRatio;
    context.save();
    // Strokes now remove pixels, and only their opacity matters, not their color. Without the
    // restore below, the main threads would erase too.
    context.globalCompositeOperation = 'destination-out';
    context.strokeStyle = 'black';
    // Diagonals lie step / √2 apart, so this width, half of that, removes half of the area.
    context.lineWidth = step / Math.sqrt(8);
    context.beginPath();
    // Each line leans left by the height, so some that start beyond the right edge still cross the
    // lower right corner.
    for (let x = 0.5; x < width + height; x += step) {
      context.moveTo(x, 0);
      context.lineTo(x - height, height);
    }
    context.stroke();
    context.restore();
  }
}
