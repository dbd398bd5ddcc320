/*
 * Holds the titles, categories and colours with which trace events are displayed. Two tables are
 * built on first use and then kept in module variables: the categories, and the styles by event
 * name, whose entries point to the category objects. Lookups such as getEventStyle and
 * visibleTypes go through the second table and so trigger both. The setters replace a table as a
 * whole, and since built styles hold on to their categories, a new palette reaches only styles
 * that are built after it is set.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as Events from '#models/trace/types/Events.ts';
import {VISIBLE_EVENTS} from '#models/trace/types/VisibleEvents.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';

const UIStrings = {
  parseHtml: 'Parse HTML',
  parseStylesheet: 'Parse stylesheet',
  frameStartedLoading: 'Frame started loading',
  willSendRequest: 'Will send request',
  sendRequest: 'Send request',
  receiveResponse: 'Receive response',
  finishLoading: 'Finish loading',
  receiveData: 'Receive data',
  layoutShift: 'Layout shift',
  layoutShiftCluster: 'Layout shift cluster',
  eventTiming: 'Event timing',
  onMessage: 'Handle message',
  schedulePostMessage: 'Post message',
  jsFrame: 'JS frame',
  event: 'Event',
  installTimer: 'Install timer',
  removeTimer: 'Remove timer',
  timerFired: 'Timer fired',
  xhrReadyStateChange: 'XHR state change',
  xhrLoad: 'XHR load',
  compileScript: 'Compile script',
  cacheScript: 'Cache script',
  compileCode: 'Compile code',
  optimizeCode: 'Optimize code',
  evaluateScript: 'Evaluate script',
  compileModule: 'Compile module',
  cacheModule: 'Cache module',
  evaluateModule: 'Evaluate module',
  parseAndCompile: 'Parse and compile',
  deserializeCodeCache: 'Read code cache',
  streamingWasmResponse: 'Stream Wasm response',
  compiledWasmModule: 'Wasm module compiled',
  cachedWasmModule: 'Wasm module cached',
  wasmModuleCacheHit: 'Wasm module found in cache',
  wasmModuleCacheInvalid: 'Cached Wasm module invalid',
  onloadEvent: 'Load event',
  domcontentloadedEvent: 'DOMContentLoaded event',
  timestamp: 'Timestamp',
  consoleTime: 'Console time',
  userTiming: 'User timing',
  runMicrotasks: 'Run microtasks',
  functionCall: 'Function call',
  gcEvent: 'Garbage collection',
  majorGc: 'Major GC',
  minorGc: 'Minor GC',
  cppGc: 'C++ GC',
  requestAnimationFrame: 'Request animation frame',
  cancelAnimationFrame: 'Cancel animation frame',
  animationFrameFired: 'Animation frame fired',
  requestIdleCallback: 'Request idle callback',
  cancelIdleCallback: 'Cancel idle callback',
  fireIdleCallback: 'Idle callback fired',
  createWebsocket: 'Create WebSocket',
  sendWebsocketHandshake: 'Send WebSocket handshake',
  receiveWebsocketHandshake: 'Receive WebSocket handshake',
  destroyWebsocket: 'Destroy WebSocket',
  wsMessageSent: 'Send WebSocket message',
  wsMessageReceived: 'Receive WebSocket message',
  embedderCallback: 'Embedder callback',
  domGc: 'DOM GC',
  encrypt: 'Encrypt',
  encryptReply: 'Encrypt result',
  decrypt: 'Decrypt',
  decryptReply: 'Decrypt result',
  digest: 'Digest',
  digestReply: 'Digest result',
  sign: 'Sign',
  signReply: 'Sign result',
  verify: 'Verify',
  verifyReply: 'Verify result',
  schedulePostTaskCallback: 'Schedule postTask',
  runPostTaskCallback: 'Run postTask',
  abortPostTaskCallback: 'Abort postTask',
  consoleTaskRun: 'Run console task',
  animation: 'Animation',
  requestMainThreadFrame: 'Request main-thread frame',
  frameStart: 'Frame start',
  frameStartMainThread: 'Frame start (main thread)',
  drawFrame: 'Draw frame',
  hitTest: 'Hit test',
  scheduleStyleRecalculation: 'Schedule style recalculation',
  recalculateStyle: 'Recalculate style',
  invalidateLayout: 'Invalidate layout',
  layerize: 'Layerize',
  layout: 'Layout',
  updateLayerTree: 'Update layer tree',
  prePaint: 'Pre-paint',
  scroll: 'Scroll',
  computeIntersections: 'Compute intersections',
  firstContentfulPaint: 'First Contentful Paint',
  largestContentfulPaint: 'Largest Contentful Paint',
  paintSetup: 'Paint setup',
  paintImage: 'Paint image',
  updateLayer: 'Update layer',
  paint: 'Paint',
  rasterizePaint: 'Rasterize paint',
  commit: 'Commit',
  compositeLayers: 'Composite layers',
  firstPaint: 'First Paint',
  imageDecode: 'Decode image',
  gpu: 'GPU',
  asyncTask: 'Async task',
  task: 'Task',
  other: 'Other',
  profilingOverhead: 'Profiling overhead',
  streamingCompileTask: 'Streaming compile task',
  waitingForNetwork: 'Waiting for network',
  loading: 'Loading',
  experience: 'Experience',
  messaging: 'Messaging',
  scripting: 'Scripting',
  rendering: 'Rendering',
  painting: 'Painting',
  system: 'System',
  idle: 'Idle',
  rasterizing: 'Rasterizing',
  drawing: 'Drawing',
  async: 'Async',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/utils/EntryStyles', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The values, not the keys, are the names used elsewhere, as in the palette's keys and the list of
 * main categories.
 */
export const EventCategory = Object.freeze({
  LOADING: 'loading',
  EXPERIENCE: 'experience',
  MESSAGING: 'messaging',
  SCRIPTING: 'scripting',
  RENDERING: 'rendering',
  PAINTING: 'painting',
  GPU: 'gpu',
  ASYNC: 'async',
  OTHER: 'other',
  IDLE: 'idle',
  LAYOUT: 'layout',
  RASTERIZING: 'rasterizing',
  DRAWING: 'drawing',
});
export type EventCategory = (typeof EventCategory)[keyof typeof EventCategory];

/**
 * Compares with the values and minds the case: "loading" passes, "LOADING" doesn't.
 */
export function stringIsEventCategory(text: string): text is EventCategory {
  return Object.values<string>(EventCategory).includes(text);
}

/**
 * One object is shared by all styles of a category within a table, so switching it to hidden is
 * seen through each of them at once.
 */
export class TimelineCategory {
  readonly name: EventCategory;
  readonly title: string;
  /** Whether the event log offers a checkbox for it. */
  readonly visible: boolean;
  /** The two colours are names of style variables. */
  readonly childColor: string;
  readonly colorInternal: string;
  #hidden = false;

  constructor(name: EventCategory, title: string, visible: boolean, childColor: string, color: string) {
    this.name = name;
    this.title = title;
    this.visible = visible;
    this.childColor = childColor;
    this.colorInternal = color;
  }

  /** Switched off by the user. */
  get hidden(): boolean {
    return this.#hidden;
  }

  set hidden(hidden: boolean) {
    this.#hidden = Boolean(hidden);
  }

  get color(): string {
    return this.getComputedColorValue();
  }

  getCSSValue(): string {
    // Leaves the lookup to CSS, so an element styled with it follows a change of theme. A category
    // whose variable is --app-color-loading gives "var(--app-color-loading)".
    return `var(${this.colorInternal})`;
  }

  /** For a canvas: the colour in the current theme. */
  getComputedColorValue(): string {
    // The result is a snapshot of the theme at the time of the call, so a caller that keeps it has
    // to ask again after the theme changes.
    return ThemeSupport.instance().getComputedValue(this.colorInternal);
  }
}

/**
 * Its hidden flag belongs to the type of event and is fixed at construction. It is separate from
 * the category's flag of the same name, which can be switched at any time.
 */
export class TimelineRecordStyle {
  readonly title: string;
  readonly category: TimelineCategory;
  readonly hidden: boolean;

  constructor(title: string, category: TimelineCategory, hidden = false) {
    this.title = title;
    this.category = category;
    this.hidden = hidden;
  }
}

export type CategoryPalette = Record<EventCategory, TimelineCategory>;
/**
 * Partial, because a trace can hold events of names that have no style; a lookup has to reckon
 * with undefined.
 */
export type EventStylesMap = Partial<Record<string, TimelineRecordStyle>>;

/**
 * Null means not built yet. Building waits for the first request, so titles are translated then
 * and not when the module loads, and a table set before that is used instead of the default.
 */
let categories: CategoryPalette | null = null;
let eventStyles: EventStylesMap | null = null;
let mainCategories: EventCategory[] = ['idle', 'loading', 'painting', 'rendering', 'scripting', 'other'];

/**
 * The names are completed to style variables here: "loading" gives --app-color-loading, and
 * --app-color-loading-children for the child colour unless another is passed. Several categories
 * borrow the colour of another, so a colour doesn't identify a category.
 */
function category(
  name: EventCategory,
  title: string,
  visible: boolean,
  color: string,
  childColor = `${color}-children`,
) {
  return new TimelineCategory(name, i18nString(title), visible, `--app-color-${childColor}`, `--app-color-${color}`);
}

/** In the order of summaries and pie charts. */
export function getCategoryStyles(): CategoryPalette {
  // Keeps a palette that is already there, whether built here or passed to setCategories. Callers
  // get the same objects each time, which is what lets a category's hidden state last.
  categories ??= {
    loading: category('loading', UIStrings.loading, true, 'loading'),
    experience: category('experience', UIStrings.experience, false, 'rendering'),
    messaging: category('messaging', UIStrings.messaging, true, 'messaging'),
    scripting: category('scripting', UIStrings.scripting, true, 'scripting'),
    rendering: category('rendering', UIStrings.rendering, true, 'rendering'),
    painting: category('painting', UIStrings.painting, true, 'painting'),
    gpu: category('gpu', UIStrings.gpu, false, 'painting'),
    async: category('async', UIStrings.async, false, 'async'),
    other: category('other', UIStrings.system, false, 'system'),
    idle: category('idle', UIStrings.idle, false, 'idle'),
    layout: category('layout', UIStrings.layout, false, 'loading'),
    rasterizing: category('rasterizing', UIStrings.rasterizing, false, 'scripting', 'children'),
    drawing: category('drawing', UIStrings.drawing, false, 'rendering'),
  };
  return categories;
}

/** The styles by event name. */
export function maybeInitSylesMap(): EventStylesMap {
  if (!eventStyles) {
    // The wider type allows entries that leave out title or hidden.
    const table: Record<string, {category: EventCategory; title?: keyof typeof UIStrings; hidden?: boolean}> =
      VISIBLE_EVENTS;
    eventStyles = {};
    // An entry without a title is shown by its event name, and a missing hidden flag becomes false
    // through the constructor's default. The category is resolved to its object now, which builds
    // the palette if nobody has asked for it yet.
    for (const [name, {category, title, hidden}] of Object.entries(table)) {
      eventStyles[name] = new TimelineRecordStyle(
        title ? i18nString(UIStrings[title]) : name,
        getCategoryStyles()[category],
        hidden,
      );
    }
  }
  return eventStyles;
}

export function getEventStyle(name: string): TimelineRecordStyle | undefined {
  const styles = maybeInitSylesMap();
  // A page may well call a mark "constructor".
  return Object.hasOwn(styles, name) ? styles[name] : undefined;
}

/** The names of the events that charts and trees show. */
export function visibleTypes(): string[] {
  // Looks only at the flag of the event's style. A category that the user has switched off still
  // has its names in this list.
  return Object.entries(maybeInitSylesMap()).flatMap(([name, style]) => (style?.hidden ? [] : name));
}

/** What the CPU chart stacks, from the bottom up. Idle comes first. */
export function getTimelineMainEventCategories(): EventCategory[] {
  // Hands out the list itself and not a copy, so a caller that sorted or changed it would change
  // it for everyone.
  return mainCategories;
}

// Traces of the browser's own interface have tables of their own.

export function setTimelineMainEventCategories(list: EventCategory[]): void {
  mainCategories = list;
}

export function setCategories(palette: CategoryPalette): void {
  // Styles that are already built keep their old category objects. To have both agree, set the
  // palette before the first style lookup or replace the styles as well.
  categories = palette;
}

/**
 * Replaces the default table and doesn't add to it: names missing from the new map have no style
 * and drop out of visibleTypes.
 */
export function setEventStylesMap(styles: EventStylesMap): void {
  eventStyles = styles;
}

/**
 * Searched from the top, and the first test that accepts the event decides.
 */
const MARKERS: Array<[test: (event: Events.Event) => boolean, title: string, color: string]> = [
  [Events.isFirstContentfulPaint, 'FCP', '--sys-color-green-bright'],
  [Events.isLargestContentfulPaintCandidate, 'LCP', '--sys-color-green'],
  [Events.isNavigationStart, 'Nav', '--color-text-primary'],
  [Events.isMarkDOMContent, 'DCL', '--color-text-disabled'],
  [Events.isMarkLoad, 'L', '--color-text-disabled'],
];

/** The title is empty for an event that is no page-load marker. */
export function markerDetailsForEvent(event: Events.Event): {color: string; title: string} {
  // Without a match the empty array lets both defaults apply. The colour is then the same as for
  // "Nav", so only the empty title tells that the event is no marker.
  const [, title = '', color = '--color-text-primary'] = MARKERS.find(([test]) => test(event)) ?? [];
  return {color: `var(${color})`, title};
}
