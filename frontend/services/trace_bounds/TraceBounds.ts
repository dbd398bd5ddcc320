/*
 * Keeps three windows of a trace and announces each accepted change as an event.
 * `resetWithNewBounds` must come first, as the two setters log an error and do nothing while there
 * are no windows. The setters drop requests that are too narrow or change nothing, and the rest
 * goes through `#update`, which stores the new windows and then notifies the listeners. Everything
 * is kept in microseconds, and milliseconds are derived when the state is read.
 */
import {traceWindowFromMicroSeconds, traceWindowMilliSeconds} from '#models/trace/helpers/Timing.ts';
import type {TraceWindow, TraceWindowMicro} from '#models/trace/types/Timing.ts';

export interface TraceWindows {
  entireTraceBounds: TraceWindow;
  /** What the minimap shows: the window of the active breadcrumb. */
  minimapTraceBounds: TraceWindow;
  /** What the flame charts show. */
  timelineTraceWindow: TraceWindow;
}

/**
 * The same windows in both units. An update replaces the stored object instead of changing it, so
 * the state in an earlier event keeps its values.
 */
export interface State {
  readonly micro: Readonly<TraceWindows>;
  readonly milli: Readonly<TraceWindows>;
}

export type UpdateType = 'RESET' | 'MINIMAP_BOUNDS' | 'VISIBLE_WINDOW';

export class StateChangedEvent extends Event {
  static readonly eventName = 'traceboundsstatechanged';
  readonly state: State;
  readonly updateType: UpdateType;
  readonly options: {shouldAnimate: boolean};

  constructor(state: State, updateType: UpdateType, {shouldAnimate = false} = {}) {
    super(StateChangedEvent.eventName, {bubbles: true, composed: true});
    this.state = state;
    this.updateType = updateType;
    this.options = {shouldAnimate};
  }
}

/**
 * Subscribes to the current instance, creating one if needed. The listener doesn't move to an
 * instance that replaces it later.
 */
export function onChange(listener: (event: StateChangedEvent) => void): void {
  BoundsManager.instance().addEventListener(StateChangedEvent.eventName, listener as EventListener);
}

/** @public */
export function removeListener(listener: (event: StateChangedEvent) => void): void {
  BoundsManager.instance().removeEventListener(StateChangedEvent.eventName, listener as EventListener);
}

/** Narrower windows are ignored. */
const MIN_RANGE = 1000;

/**
 * `range` needs no comparison, as it follows from the two ends.
 */
function areEqual(a: TraceWindow, b: TraceWindow): boolean {
  return a.min === b.min && a.max === b.max;
}

let instance: BoundsManager | null = null;

/** The one place that knows which part of the trace is shown. */
export class BoundsManager extends EventTarget {
  #windows: TraceWindows | null = null;

  /**
   * `forceNew` replaces the shared instance by one without windows or listeners.
   */
  static instance({forceNew = false} = {}): BoundsManager {
    if (!instance || forceNew) {
      instance = new BoundsManager();
    }
    return instance;
  }

  /**
   * Whoever still holds the old instance can go on using it, but the next call of `instance`
   * creates another.
   */
  static removeInstance(): void {
    instance = null;
  }

  /** Null until a trace is shown. */
  state(): State | null {
    const micro = this.#windows;
    return (
      micro && {
        micro,
        milli: {
          entireTraceBounds: traceWindowMilliSeconds(micro.entireTraceBounds),
          minimapTraceBounds: traceWindowMilliSeconds(micro.minimapTraceBounds),
          timelineTraceWindow: traceWindowMilliSeconds(micro.timelineTraceWindow),
        },
      }
    );
  }

  /**
   * Gives all three windows the same bounds. It has no minimum width and announces the reset even
   * if the bounds are the same as before.
   */
  resetWithNewBounds(bounds: TraceWindowMicro): this {
    this.#update({entireTraceBounds: bounds, minimapTraceBounds: bounds, timelineTraceWindow: bounds}, 'RESET');
    return this;
  }

  /** Doesn't change the visible window, even if it now lies outside. */
  setMiniMapBounds(bounds: TraceWindowMicro): void {
    const windows = this.#windowsFor('setMiniMapBounds');
    // Ranges are in microseconds, so a window of exactly one millisecond is accepted.
    if (windows && bounds.range >= MIN_RANGE && !areEqual(bounds, windows.minimapTraceBounds)) {
      this.#update({...windows, minimapTraceBounds: bounds}, 'MINIMAP_BOUNDS');
    }
  }

  /** The window is cut to the minimap's unless that is to be ignored. */
  setTimelineVisibleWindow(window: TraceWindowMicro, {shouldAnimate = false, ignoreMiniMapBounds = false} = {}): void {
    const windows = this.#windowsFor('setTimelineVisibleWindow');
    // Checks the window as requested, before it is cut. The second comparison below is still
    // needed: with a minimap of 10-50 and a visible window of 40-50, a request for 40-80 differs
    // but is cut to 40-50, which changes nothing.
    if (!windows || window.range < MIN_RANGE || areEqual(window, windows.timelineTraceWindow)) {
      return;
    }
    const {min, max} = windows.minimapTraceBounds;
    // The later start and the earlier end form the overlap. For 60-70 against 10-50 that is 60 to
    // 50, whose negative range is rejected below.
    const visible = ignoreMiniMapBounds
      ? window
      : traceWindowFromMicroSeconds(Math.max(window.min, min), Math.min(window.max, max));
    // A window completely outside the minimap's is ignored.
    if (visible.range > 0 && !areEqual(visible, windows.timelineTraceWindow)) {
      this.#update({...windows, timelineTraceWindow: visible}, 'VISIBLE_WINDOW', shouldAnimate);
    }
  }

  /**
   * Takes the caller's name for the error message. Callers must handle null.
   */
  #windowsFor(operation: string): TraceWindows | null {
    if (!this.#windows) {
      console.error(`TraceBounds.${operation} could not set bounds because there is no existing trace window set.`);
    }
    return this.#windows;
  }

  /**
   * Stores the windows before dispatching: listeners run synchronously, and `state` must already
   * give them the new values. It can't be null here for the same reason.
   */
  #update(windows: TraceWindows, updateType: UpdateType, shouldAnimate = false): void {
    this.#windows = windows;
    this.dispatchEvent(new StateChangedEvent(this.state()!, updateType, {shouldAnimate}));
  }
}
