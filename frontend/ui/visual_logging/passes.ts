/*
 * Turns changes of the page into impressions and resizes for the host. Added elements, elements
 * coming into view and registrations request a pass, which the session's throttler runs. A pass
 * scans the document, gives the elements their states, collects the newly visible ones and then
 * registered loggables whose parent has been logged, and hands all of them over in one batch.
 * Resizes go their own way: noteResizes gathers them and logResizes reports them later. Scheduling
 * needs the session, so startLogging has to run first; registrations made before it wait in a map.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {buildStateFlow, exportAdHocAnalysisLogForSql} from './analysis.ts';
import {expectVeEvents, mirrorSessionStart} from './debugMirror.ts';
import {inspectElement, inspectRegistered} from './inspectionOverlay.ts';
import {logImpressions, logPendingChanges, logResize} from './interactions.ts';
import {parseJslog} from './LoggingConfig.ts';
import {
  getLoggingState,
  getOrMakeLoggingState,
  isLogicalAncestor,
  type Loggable,
  type LoggingState,
  shareLoggingState,
  stateOfElement,
} from './LoggingState.ts';
import {type ScannedElement, scan} from './scan.ts';
import {type LoggingOptions, session, startSession} from './session.ts';
import {trackInteractions} from './trackInteractions.ts';
import {visibleRect} from './visibleRect.ts';

const MIN_RESIZE = 50;

interface Registration {
  loggable: Loggable;
  jslog: string;
}

/** Stands for the parent of registrations without one. */
const topLevel = {};
/** Registered loggables whose impression waits for that of their parent. */
const waiting = new WeakMap<Loggable, Registration[]>();
/**
 * The latest rectangle of each resized element, kept until logResizes has gone through them.
 */
const pendingResizes = new Map<Element, DOMRectReadOnly>();
const observedRoots = new WeakSet<Node>();

/**
 * Removed nodes and added texts bring no new visual element and ask for no pass.
 */
const changes = new MutationObserver(records => {
  if (records.some(({addedNodes}) => [...addedNodes].some(node => node instanceof Element))) {
    requestPass();
  }
});
const sizes = new ResizeObserver(entries => noteResizes(entries.map(entry => entry.target)));
/** Tells when an element comes into view, which needs no change of the page's tree. */
const visibility = new IntersectionObserver(entries => {
  const targets = entries.map(entry => entry.target);
  // An element that tracks its size may leave the view without changing it; noteResizes then
  // records an empty rectangle.
  noteResizes(targets.filter(target => getLoggingState(target)?.config.track?.resize));
  if (entries.some(({isIntersecting, target}) => isIntersecting && !getLoggingState(target)?.impressionLogged)) {
    requestPass();
  }
});

/** Turns logging on, for good. */
export function startLogging(options: LoggingOptions = {}): void {
  startSession(options);
  mirrorSessionStart();
  // For developers and automated tests
  Object.assign(globalThis, {buildStateFlow, expectVeEvents, exportAdHocAnalysisLogForSql});
  observe(document.body);
  // A pass does nothing while the page is hidden, so one is needed when it is shown again.
  document.addEventListener('visibilitychange', requestPass);
  requestPass();
}

/** Lets something that is no element take part: `jslog` is the text of a builder, no parent means the top level. */
export function registerLoggable(loggable: Loggable, jslog: string, parent: Loggable | null): void {
  // The text is parsed only in the pass that logs the parent; until then the registration stays
  // here, however many passes go by.
  const key = parent ?? topLevel;
  const siblings = waiting.get(key);
  if (siblings) {
    siblings.push({loggable, jslog});
  } else {
    waiting.set(key, [{loggable, jslog}]);
  }
  requestPass();
}

/** Lets a loggable go on in the place of another, so that the host hears of one and the same. */
export function replaceLoggable(former: Loggable, replacement: Loggable): void {
  const state = shareLoggingState(former, replacement);
  if (former instanceof Element) {
    former.removeAttribute('jslog');
  }
  // Listeners and observers belong to the former element, so the replacement needs its own. If the
  // state was not processed yet, the next pass that finds the element does this.
  if (state?.processed && replacement instanceof Element) {
    watch(replacement, state);
  }
}

function watch(element: Element, state: LoggingState): void {
  state.processed = true;
  trackInteractions(element, state, requestPass);
  if (state.config.track?.resize) {
    sizes.observe(element);
  }
  // An element that does not track its size is watched only until its impression is logged;
  // findImpressions then ends the watch.
  if (state.config.track?.resize || !state.impressionLogged) {
    visibility.observe(element);
  }
}

function requestPass(): void {
  void session()?.processingThrottler.schedule(process);
}

/**
 * Called for the body and for each shadow root found, since a mutation observer does not see into
 * shadow trees. The set keeps later passes from adding the root again.
 */
function observe(root: Node): void {
  if (!observedRoots.has(root)) {
    observedRoots.add(root);
    changes.observe(root, {childList: true, subtree: true});
    root.addEventListener('contentvisibilityautostatechange', requestPass, {capture: true});
  }
}

async function process(): Promise<void> {
  if (document.hidden) {
    return;
  }
  const startTime = performance.now();
  // Measures elements, so it runs with the frame's other reads.
  const impressions = await RenderCoordinator.read('Visual logging', findImpressions);
  if (impressions.length) {
    // The order matters to the host: the edit that was under way and the resizes already being
    // logged precede the impressions they may have caused. The loop asks again after each wait, as
    // another run may have begun.
    logPendingChanges();
    while (session()?.resizeLogThrottler.process) {
      await session()?.resizeLogThrottler.processCompleted;
    }
    logImpressions(impressions);
  }
  userMetrics.visualLoggingProcessingDone(performance.now() - startTime);
}

/**
 * Relies on parents coming before their children in the scan, because becomesVisible asks whether
 * the parent is already logged. A parent and its child can thus appear in the same pass.
 */
function findImpressions(): LoggingState[] {
  const {elements, shadowRoots} = scan([document]);
  shadowRoots.forEach(observe);
  const impressions: LoggingState[] = [];
  const parents: Loggable[] = [topLevel];
  for (const scanned of elements) {
    const {element} = scanned;
    const state = stateOfElement(element, scanned.parent);
    if (!state.impressionLogged && becomesVisible(scanned, state)) {
      impressions.push(state);
      state.impressionLogged = true;
      if (!state.config.track?.resize) {
        visibility.unobserve(element);
      }
    }
    if (state.impressionLogged && waiting.has(element)) {
      parents.push(element);
    }
    // Comes after the impression is decided, so that watch does not observe the visibility of an
    // element already logged.
    if (!state.processed) {
      watch(element, state);
    }
    inspectElement(element, state);
  }
  // The list grows while it is walked: a registered menu with waiting items is appended, and its
  // items follow in the same pass, after the menu itself.
  for (const parent of parents) {
    for (const {loggable, jslog} of waiting.get(parent) ?? []) {
      const state = getOrMakeLoggingState(loggable, parseJslog(jslog), getLoggingState(parent));
      inspectRegistered(loggable, state);
      // A state may have been logged before, for instance one taken over through replaceLoggable.
      if (!state.impressionLogged) {
        state.impressionLogged = true;
        impressions.push(state);
      }
      if (waiting.has(loggable)) {
        parents.push(loggable);
      }
    }
    // Each registration is used once; a later one under the same parent starts a new list.
    waiting.delete(parent);
  }
  return impressions;
}

function becomesVisible({element, parent}: ScannedElement, state: LoggingState): boolean {
  const rect = !parent || state.parent?.impressionLogged ? visibleRect(element) : null;
  if (rect) {
    state.size = rect;
    return true;
  }
  // Options of an open select count as visible without a rectangle, and their size is then left as
  // it was.
  return element.localName === 'option' && Boolean(state.parent?.selectOpen);
}

/** If nested elements are resized together, only the outermost is logged. */
function noteResizes(elements: Element[]): void {
  for (const element of elements) {
    const state = getLoggingState(element);
    if (!state || [...pendingResizes.keys()].some(pending => isLogicalAncestor(getLoggingState(pending), state))) {
      continue;
    }
    // The reverse case: the new element encloses pending ones, which give way to it. Deleting from
    // a map during its iteration is allowed.
    for (const pending of pendingResizes.keys()) {
      if (isLogicalAncestor(state, getLoggingState(pending))) {
        pendingResizes.delete(pending);
      }
    }
    // An element out of view gets a rectangle of 0 by 0, which logResize takes as the sign that it
    // is gone.
    pendingResizes.set(element, visibleRect(element) ?? new DOMRectReadOnly());
    void session()?.resizeLogThrottler.schedule(logResizes, 'Delayed');
  }
}

function logResizes(): void {
  if (pendingResizes.size) {
    logPendingChanges();
  }
  for (const [element, rect] of pendingResizes) {
    const size = getLoggingState(element)?.size;
    // Compares with the size last logged, not the last one seen, so small steps add up. From a
    // width of 300, a change to 330 differs by 30 and is passed over; a further one to 355 differs
    // by 55 and is logged.
    const differs = (side: 'width' | 'height'): boolean => Math.abs(rect[side] - (size?.[side] ?? 0)) >= MIN_RESIZE;
    if (differs('width') || differs('height')) {
      logResize(element, rect);
    }
  }
  pendingResizes.clear();
}
