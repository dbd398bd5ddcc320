// Runs in an isolated world of the inspected page, whose globals the page's own scripts don't see.
import {onCLS, onINP, onLCP} from 'web-vitals/attribution';
import {
  EVENT_BINDING_NAME,
  getUniqueLayoutShiftId,
  INTERNAL_KILL_SWITCH,
  LOAF_LIMIT,
  limitScripts,
  type ReporterMessage,
  SAME_FRAME,
} from './spec.ts';

/** How many long frames are remembered for interactions that are still to be reported. */
const RECENT_FRAMES = 50;

/**
 * Only appended to, so an index keeps its meaning as long as this world lives. The weak references
 * let removed elements be collected.
 */
const nodes: Array<WeakRef<Node>> = [];
const cleanUps: Array<() => void> = [];
/**
 * Checked on sending, as a callback that is already due may still run after the clean-up.
 */
let isKilled = false;

function send(message: ReporterMessage): void {
  if (!isKilled) {
    Reflect.get(window, EVENT_BINDING_NAME)(JSON.stringify(message));
  }
}

/**
 * `push` returns the new length, so the first node gets 0. A node that is reported twice gets two
 * indexes.
 */
function indexOf(node: unknown): number | undefined {
  return node instanceof Node ? nodes.push(new WeakRef(node)) - 1 : undefined;
}

/**
 * A type that the browser doesn't know leaves the observer idle but usable, so callers need no
 * check of their own. `buffered` also brings entries from before the reporter started, and the
 * threshold asks for short events that the default would leave out.
 */
function observe<Entry extends PerformanceEntry>(
  type: string,
  receive: (entries: Entry[]) => void,
): PerformanceObserver {
  const observer = new PerformanceObserver(list => receive(list.getEntries() as Entry[]));
  if (PerformanceObserver.supportedEntryTypes.includes(type)) {
    observer.observe({type, buffered: true, durationThreshold: 0} as PerformanceObserverInit);
  }
  return observer;
}

/** Of the layout shifts that the library gets at once, as when it starts late, it only counts the last cluster. */
function withSingleShifts(callback: PerformanceObserverCallback): PerformanceObserverCallback {
  return (list, observer) => {
    const entries = list.getEntries();
    const areShifts = entries.every(({entryType}) => entryType === 'layout-shift');
    // Three shifts at once become three calls with one entry each; any other list is passed on
    // whole.
    for (const part of areShifts ? entries.map(entry => [entry]) : [entries]) {
      callback({getEntries: () => part} as PerformanceObserverEntryList, observer);
    }
  };
}

/** The library can't be stopped, so what it listens to and observes is noted here. */
function installKillSwitch(): void {
  for (const target of [window, document] as EventTarget[]) {
    // A property of the object itself hides the inherited method. The prototype's method is called
    // directly, since `target.addEventListener` would end up here again.
    target.addEventListener = (...args) => {
      cleanUps.push(() => target.removeEventListener(...args));
      EventTarget.prototype.addEventListener.apply(target, args);
    };
  }
  const Native = PerformanceObserver;
  // The observers that `observe` makes are of this class too, so they are also disconnected in the
  // end, and their shifts arrive singly.
  window.PerformanceObserver = class extends Native {
    constructor(callback: PerformanceObserverCallback) {
      super(withSingleShifts(callback));
      cleanUps.push(() => this.disconnect());
    }
  };
  cleanUps.push(() => (window.PerformanceObserver = Native));
  Object.assign(window, {
    getNodeForIndex(index: number) {
      // Undefined if the node has been collected. A detached one may still be in memory, hence the
      // second check.
      const node = nodes[index].deref();
      // The browser keeps a removed node, and all that was removed with it, once the inspector has asked for it.
      return node?.isConnected ? node : undefined;
    },
    [INTERNAL_KILL_SWITCH]() {
      // Set first, so that nothing is sent while the clean-ups run.
      isKilled = true;
      // `splice(0)` empties the list as it hands it over, so a second call has nothing left to
      // undo.
      for (const cleanUp of cleanUps.splice(0)) {
        cleanUp();
      }
    },
  });
}

function reportMetrics(): void {
  let startedHidden: boolean | undefined;
  observe('visibility-state', ([first]) => {
    const [navigation] = performance.getEntriesByType('navigation');
    // A prerendered page is hidden at first by its nature, which doesn't count as loading in the
    // background. The `{}` is needed because `Reflect.get` throws on undefined.
    if (!Reflect.get(document, 'prerendering') && !Reflect.get(navigation ?? {}, 'activationStart')) {
      startedHidden ??= first.name === 'hidden';
    }
  });
  // A page from the back/forward cache returns with its world and this script still alive. The
  // script doesn't start again, so the reset has to be sent here.
  const onPageShow = ({persisted}: PageTransitionEvent): void => {
    if (persisted) {
      startedHidden = false;
      send({name: 'reset'});
    }
  };
  // Registered before the library is called, so that the reset precedes what the library reports
  // after such a return.
  window.addEventListener('pageshow', onPageShow, true);

  onLCP(
    ({value, attribution}) => {
      const {timeToFirstByte, resourceLoadDelay, resourceLoadDuration, elementRenderDelay, lcpEntry} = attribution;
      const phases = {timeToFirstByte, resourceLoadDelay, resourceLoadTime: resourceLoadDuration, elementRenderDelay};
      send({name: 'LCP', value, startedHidden: startedHidden === true, phases, nodeIndex: indexOf(lcpEntry?.element)});
    },
    {reportAllChanges: true},
  );
  onCLS(({value, entries}) => send({name: 'CLS', value, clusterShiftIds: entries.map(getUniqueLayoutShiftId)}), {
    reportAllChanges: true,
  });
  onINP(
    ({value, entries: [first], attribution: {inputDelay, processingDuration, presentationDelay, interactionType}}) => {
      const phases = {inputDelay, processingDuration, presentationDelay};
      send({
        name: 'INP',
        value,
        phases,
        startTime: first?.startTime,
        entryGroupId: first?.interactionId,
        interactionType,
      });
    },
    {reportAllChanges: true, durationThreshold: 0},
  );
}

function reportEachInteraction(): void {
  const endOf = ({startTime, duration}: PerformanceEntry) => startTime + duration;
  let frames: PerformanceEntry[] = [];
  const remember = (more: PerformanceEntry[]) => (frames = [...frames, ...more].slice(-RECENT_FRAMES));
  const frameObserver = observe('long-animation-frame', remember);
  const report = (entries: PerformanceEventTiming[]): void => {
    // Fetches frames that the observer hasn't delivered yet; otherwise the frame of this very
    // interaction could be missing.
    remember(frameObserver.takeRecords());
    // An id of 0 marks an event that belongs to no interaction, such as a mere movement of the
    // pointer.
    for (const entry of entries.filter(({interactionId}) => interactionId)) {
      const {startTime, duration, interactionId, name} = entry;
      // The handlers of all events that one frame answers count as processing, as they do for INP.
      const together = entries.filter(other => Math.abs(endOf(other) - endOf(entry)) <= SAME_FRAME);
      // For an event at 100 with handlers from 130 to 170 and a duration of 100, the phases are
      // 30, 40 and 30. Because durations are rounded, the computed paint can lie before the end of
      // the handlers; the limits here and below keep each phase from becoming negative.
      const start = Math.max(startTime, Math.min(...together.map(other => other.processingStart)));
      const nextPaintTime = Math.max(endOf(entry), start);
      const end = Math.min(nextPaintTime, Math.max(...together.map(other => other.processingEnd)));
      send({
        name: 'InteractionEntry',
        duration,
        phases: {
          inputDelay: start - startTime,
          processingDuration: end - start,
          presentationDelay: nextPaintTime - end,
        },
        startTime,
        entryGroupId: interactionId,
        nextPaintTime,
        interactionType: name.startsWith('key') ? 'keyboard' : 'pointer',
        eventName: name,
        longAnimationFrameEntries: frames
          .filter(frame => endOf(frame) >= startTime && frame.startTime <= end)
          .slice(-LOAF_LIMIT)
          .map(frame => frame.toJSON())
          .map(frame => ({...frame, scripts: limitScripts(frame.scripts)})),
        nodeIndex: indexOf(entry.target),
      });
    }
  };
  // The first input is reported even if it is too short for `event`. If it arrives as both, the
  // model joins the two, as group and paint agree.
  observe('event', report).observe({type: 'first-input', buffered: true});
}

function reportEachLayoutShift(): void {
  observe<LayoutShift>('layout-shift', shifts => {
    // Shifts soon after a user's input don't count towards CLS, so they aren't listed either.
    for (const shift of shifts.filter(({hadRecentInput}) => hadRecentInput === false)) {
      const affectedNodeIndices = shift.sources.flatMap(({node}) => indexOf(node) ?? []);
      send({
        name: 'LayoutShift',
        score: shift.value,
        uniqueLayoutShiftId: getUniqueLayoutShiftId(shift),
        affectedNodeIndices,
      });
    }
  });
}

// Has to come before the library is called, as only what is registered afterwards can be undone.
installKillSwitch();
// Must be the first message, because the model ignores a context until its reset has come.
send({name: 'reset'});
reportMetrics();
reportEachInteraction();
reportEachLayoutShift();
