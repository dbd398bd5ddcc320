/*
 * Appends the detail rows that depend on what kind of event is shown. appendRowsOfKind first
 * offers the event to appendDerivedRows, which recognises it by type guards and reports whether it
 * took it; only a genuine event that was not taken reaches the switch on event names. Small local
 * helpers there check each value's type before formatting it, because the arguments of a trace
 * event may be absent. The rows object passed in is the only result, apart from the JSON view and
 * the node title, which other code also uses.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsAsMillisFixed, millisToString, preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {getNonResolvedURL} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {getZeroIndexedLineAndColumnForEvent} from '#models/trace/helpers/Trace.ts';
import * as Events from '#models/trace/types/Events.ts';
import {isSyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';
import {isGenuine} from '#models/trace/types/KnownEvents.ts';
import {codeHighlighterStyles} from '#ui/components/code_highlighter/codeHighlighterStyles.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {buildRowsForWebSocketEvent} from '../components/DetailsView.ts';
import {buildDetailsNodeForTraceEvent} from '../shortDetails.ts';
import {quadHeight, quadWidth, timeStampForEventAdjustedForClosestNavigationIfPossible} from '../TimelineUIUtils.ts';
import {compositingFailureTexts} from './compositingFailures.ts';
import type {TimelineDetailsContentHelper as Rows} from './TimelineDetailsContentHelper.ts';

// The rows that only one kind of event has.

const UIStrings = {
  timestamp: 'Timestamp',
  interactionID: 'ID',
  inputDelay: 'Input delay',
  processingDuration: 'Processing duration',
  presentationDelay: 'Presentation delay',
  collected: 'Collected',
  function: 'Function',
  timerId: 'Timer ID',
  timeout: 'Timeout',
  repeats: 'Repeats',
  callbackId: 'Callback ID',
  module: 'Module',
  script: 'Script',
  streamed: 'Streamed',
  eagerCompile: 'Compiling all functions eagerly',
  url: 'Url',
  producedCacheSize: 'Produced cache size',
  consumedCacheSize: 'Consumed cache size',
  cacheStatus: 'Compilation cache status',
  cacheSize: 'Compilation cache size',
  cacheKind: 'Compilation cache kind',
  loadedFromCache: 'script loaded from cache',
  cacheRejected: 'failed to load script from cache',
  notEligible: 'script not eligible',
  location: 'Location',
  sSCurlyBrackets: '({PH1}, {PH2})',
  dimensions: 'Dimensions',
  layerRoot: 'Layer root',
  ownerElement: 'Owner element',
  layoutRoot: 'Layout root',
  relatedNode: 'Related node',
  imageUrl: 'Image URL',
  stylesheetUrl: 'Stylesheet URL',
  elementsAffected: 'Elements affected',
  nodesThatNeedLayout: 'Nodes that need layout',
  sOfS: '{PH1} of {PH2}',
  message: 'Message',
  callbackFunction: 'Callback function',
  range: 'Range',
  allottedTime: 'Allotted time',
  invokedByTimeout: 'Invoked by timeout',
  type: 'Type',
  size: 'Size',
  details: 'Details',
  animating: 'Animating',
  compositingFailed: 'Compositing failed',
  selectorStatsTitle: 'Selector stats',
  sSelectorStatsInfo: 'Select "{PH1}" to collect detailed CSS selector matching statistics.',
  captureSelectorStats: 'Enable CSS selector stats (slow)',
  delay: 'Delay',
  priority: 'Priority',
  source: 'Source',
  learnMore: 'Learn more',
  sAboutS: '{PH1} about {PH2}.',
  lcp: 'largest contentful paint',
  fcp: 'first contentful paint',
  metrics: 'page performance metrics',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/eventRows', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Counts characters of the printed text, not of the data, so a large event is cut somewhere in its
 * JSON and the view stays quick to build.
 */
const MAX_JSON_LENGTH = 10_000;

/**
 * The object must be one that JSON.stringify can print: a circular structure or undefined makes
 * this throw.
 */
export function renderObjectJson(object: unknown): HTMLElement {
  // The setting holds the indent as text, and its length becomes the number of spaces, so a single
  // tab counts as one.
  const indent = moduleSetting<string>('text-editor-indent').get().length;
  const element = document.createElement('div');
  const code = createShadowRootWithCoreStyles(element, {cssFile: codeHighlighterStyles}).createChild('div');
  code.className = 'monospace source-code';
  code.style.whiteSpace = 'pre-wrap';
  // Pulls the first key up beside the opening brace to save a line. With an indent of two, {"a":1}
  // prints as { "a": 1 followed by the closing brace on its own line. Only the first match is
  // replaced.
  code.textContent = JSON.stringify(object, null, indent).slice(0, MAX_JSON_LENGTH).replace('{\n  ', '{ ');
  // The highlighter is loaded on demand and not awaited: the caller gets the element with plain
  // text at once, and the colours come later.
  void import('#ui/components/code_highlighter/CodeHighlighter.ts').then(({highlightNode}) =>
    highlightNode(code, 'text/javascript'),
  );
  return element;
}

function buildConsumeCacheDetails(data: Events.ArgsData, rows: Rows): void {
  const status = i18nString(UIStrings.cacheStatus);
  // A numeric size is the sign that the cache was used, and zero counts too, which a plain truth
  // test would miss. Without it the row says whether the cache was rejected or the script did not
  // qualify.
  if (typeof data.consumedCacheSize === 'number') {
    rows.appendTextRow(status, i18nString(UIStrings.loadedFromCache));
    rows.appendTextRow(i18nString(UIStrings.cacheSize), bytesToString(data.consumedCacheSize));
    rows.appendTextRow(i18nString(UIStrings.cacheKind), data.cacheKind);
  } else {
    rows.appendTextRow(status, i18nString(data.cacheRejected ? UIStrings.cacheRejected : UIStrings.notEligible));
  }
}

function buildDetailsNodeForMarkerEvents({name}: Events.Event): HTMLElement {
  // Markers other than the two paints named here share the general page about performance metrics.
  const [page, topic] =
    name === 'largestContentfulPaint::Candidate'
      ? ['Glossary/Largest_contentful_paint', UIStrings.lcp]
      : name === 'firstContentfulPaint'
        ? ['Glossary/First_contentful_paint', UIStrings.fcp]
        : ['Glossary/Perceived_performance', UIStrings.metrics];
  const link = XLink.create(
    `https://developer.mozilla.org/docs/${page}`,
    i18nString(UIStrings.learnMore),
    undefined,
    false,
    'learn-more',
  );
  // The link is a DOM element, so this needs the formatter that places nodes in a message, not the
  // one that returns a string.
  return i18n.getFormatLocalizedString(str_, UIStrings.sAboutS, {PH1: link, PH2: i18nString(topic)});
}

/** The title of the row that lists an event's nodes. */
export function relatedNodeTitle({name}: Events.Event): string {
  const isImage = ['PaintImage', 'Decode Image', 'Draw LazyPixelRef'].includes(name);
  const title = name === 'Layout' ? UIStrings.layoutRoot : name === 'Paint' ? UIStrings.layerRoot : null;
  // Layout and Paint have titles of their own, image events name the owner element, and other
  // events get the general title.
  return i18nString(title ?? (isImage ? UIStrings.ownerElement : UIStrings.relatedNode));
}

function appendTimestamp(event: Events.Event, rows: Rows, trace: ParsedTrace): void {
  // This time can be relative to a navigation, whereas the start time row counts from the
  // beginning of the trace, so the two may differ for one event.
  const time = timeStampForEventAdjustedForClosestNavigationIfPossible(event, trace);
  rows.appendTextRow(i18nString(UIStrings.timestamp), preciseMillisToString(time, 1));
}

/** The `detail` that the page gave a mark or a measure. */
function appendTimingDetail(event: Events.Event, rows: Rows): void {
  // A measure is built from a pair of events and keeps its detail on the one that began it. A
  // single mark carries it in its own data.
  const detail = Events.isSyntheticUserTiming(event)
    ? event.args.data.beginEvent.args?.detail
    : event.args?.data?.detail;
  if (typeof detail === 'string') {
    // The page chooses the text, so it need not be JSON. The detail {"a":1} is shown as formatted
    // code, while hello fails to parse and is shown as it is.
    try {
      rows.appendElementRow(i18nString(UIStrings.details), renderObjectJson(JSON.parse(detail)));
    } catch {
      rows.appendTextRow(i18nString(UIStrings.details), detail);
    }
  }
}

function appendAnimation({args: {data}}: Events.SyntheticAnimationPair, rows: Rows): void {
  // The animation's facts are on its begin event; the instant events in between report on
  // compositing.
  const {displayName, name} = data.beginEvent.args.data ?? {};
  rows.appendTextRow(i18nString(UIStrings.animating), displayName || name);
  const steps: Events.Animation[] = data.instantEvents ?? [];
  const reports = steps.map(({args}): NonNullable<Events.Animation['args']['data']> => args?.data ?? {});
  // Each report holds failure reasons as bits. Merging them with OR keeps a reason once however
  // many steps repeat it: 1, 4 and 4 give 5. A step without the field adds nothing.
  const mask = reports.reduce((bits, {compositeFailed = 0}) => bits | compositeFailed, 0);
  // The set removes duplicates in the same way for properties that several steps name.
  const properties = new Set(reports.flatMap(({unsupportedProperties = []}) => unsupportedProperties));
  for (const reason of compositingFailureTexts(mask, [...properties])) {
    rows.appendElementRow(i18nString(UIStrings.compositingFailed), reason, true);
  }
}

/** Handles events that the page or the trace model has made. Returns false for an event of the runtime. */
function appendDerivedRows(event: Events.Event, rows: Rows, trace: ParsedTrace): boolean {
  if (isSyntheticExtensionEntry(event)) {
    const {properties, tooltipText} = event.args;
    rows.appendTextRow(i18nString(UIStrings.details), tooltipText);
    // The properties come from the page and may have any shape. Something other than an array
    // gives no rows, and entries that are not arrays themselves are skipped, since destructuring
    // them as a pair could throw.
    for (const [key, value] of Array.isArray(properties) ? properties.filter(Array.isArray) : []) {
      // Objects are printed as JSON, because String would turn them into [object Object]. Null is
      // also of type object, hence the extra truth test, and it prints as null.
      rows.appendElementRow(String(key), value && typeof value === 'object' ? renderObjectJson(value) : String(value));
    }
  } else if (Events.isSyntheticInteraction(event)) {
    rows.appendTextRow(i18nString(UIStrings.interactionID), event.interactionId);
    // The three parts are in microseconds and follow the order in which an interaction passes
    // through them: waiting, handling, then presenting.
    rows.appendTextRow(i18nString(UIStrings.inputDelay), formatMicroSecondsAsMillisFixed(event.inputDelay));
    rows.appendTextRow(
      i18nString(UIStrings.processingDuration),
      formatMicroSecondsAsMillisFixed(event.mainThreadHandling),
    );
    rows.appendTextRow(
      i18nString(UIStrings.presentationDelay),
      formatMicroSecondsAsMillisFixed(event.presentationDelay),
    );
  } else if (Events.isSyntheticAnimation(event)) {
    appendAnimation(event, rows);
  } else if (Events.isProfileCall(event)) {
    const {url, lineNumber, columnNumber, scriptId} = event.callFrame;
    // A call without an address gets no source row, yet the event still counts as handled.
    if (url) {
      rows.appendLocationRow(i18nString(UIStrings.source), url, lineNumber, columnNumber, scriptId);
    }
  } else if (Events.isWebSocketTraceEvent(event) || Events.isSyntheticWebSocketConnection(event)) {
    // A synthetic event wraps the recorded one, and the rows are built from the recorded one.
    for (const {key, value} of buildRowsForWebSocketEvent(
      Events.isSyntheticBased(event) ? event.rawSourceEvent : event,
      trace,
    )) {
      rows.appendTextRow(key, value);
    }
  } else if (event.cat === Events.Categories.Console) {
    rows.appendTextRow(i18nString(UIStrings.message), event.name);
  } else if (Events.isUserTiming(event) && !Events.isNavigationStart(event)) {
    appendTimestamp(event, rows, trace);
    appendTimingDetail(event, rows);
  } else {
    // Navigation start also ends here, since it is kept out of the user timing branch above. The
    // switch in appendRowsOfKind lists it among the page markers.
    return false;
  }
  return true;
}

export function appendRowsOfKind(event: Events.Event, rows: Rows, trace: ParsedTrace, linkifier: Linkifier): void {
  // The order of the two tests matters: the first one appends rows as it runs, and it has to see
  // derived events before the second turns away those that are not genuine.
  if (appendDerivedRows(event, rows, trace) || !isGenuine(event)) {
    return;
  }
  // Both defaults let the cases below read any field without a check. A field that is absent is
  // then undefined and is dealt with by the helper that formats it.
  const {args = {}} = event;
  const {data = {}} = args;
  const text = (title: string, value: unknown): void => rows.appendTextRow(i18nString(title), value);
  // Expects milliseconds. Anything that is not a number is passed on as null, so that no text such
  // as NaN is formatted.
  const time = (title: string, value: unknown): void =>
    text(title, typeof value === 'number' ? millisToString(value) : null);
  // isFinite also rejects NaN, which subtraction gives when one of the sizes is absent.
  const bytes = (title: string, value: unknown): void =>
    text(title, Number.isFinite(value) ? bytesToString(value as number) : null);
  const address = (title: string, url: unknown): void => {
    if (url && typeof url === 'string') {
      rows.appendElementRow(i18nString(title), Linkifier.linkifyURL(url, {tabStop: true, showColumnNumber: false}));
    }
  };
  const script = (title: string, url: unknown): void => {
    // Lines and columns are zero-based here, as for the other location rows that take them from a
    // call frame.
    const {lineNumber, columnNumber} = getZeroIndexedLineAndColumnForEvent(event);
    if (url && typeof url === 'string') {
      rows.appendLocationRow(i18nString(title), url, lineNumber, columnNumber);
    }
  };
  const shortDetails = (title: string): void => {
    // Links are requested only when the rows have a target to resolve them against.
    const node = buildDetailsNodeForTraceEvent(event, rows.target, linkifier, rows.target !== null, trace);
    if (node) {
      rows.appendElementRow(i18nString(title), node);
    }
  };

  switch (event.name) {
    case 'GCEvent':
    case 'MajorGC':
    case 'MinorGC':
      // A heap of 5,000,000 bytes before and 3,000,000 after gives 2,000,000 collected. If either
      // size is absent, the result is NaN and the bytes helper passes on null.
      bytes(UIStrings.collected, Number(args.usedHeapSizeBefore) - Number(args.usedHeapSizeAfter));
      break;
    case 'FunctionCall':
      shortDetails(UIStrings.function);
      break;
    case 'TimerInstall':
    case 'TimerFire':
    case 'TimerRemove':
      text(UIStrings.timerId, data.timerId);
      time(UIStrings.timeout, data.timeout);
      // The trace records whether the timer fires once, and the row says the opposite. Without the
      // type test, an absent field would be negated to true and claim that the timer repeats.
      text(UIStrings.repeats, typeof data.singleShot === 'boolean' ? !data.singleShot : null);
      break;
    case 'SchedulePostTaskCallback':
    case 'RunPostTaskCallback':
      time(UIStrings.delay, data.delay);
      text(UIStrings.priority, data.priority);
      break;
    case 'RequestAnimationFrame':
    case 'CancelAnimationFrame':
    case 'FireAnimationFrame':
    case 'RequestIdleCallback':
    case 'CancelIdleCallback':
    case 'FireIdleCallback':
      text(UIStrings.callbackId, data.id);
      time(UIStrings.timeout, data.timeout);
      time(UIStrings.allottedTime, data.allottedMilliseconds);
      text(UIStrings.invokedByTimeout, data.timedOut);
      break;
    case 'V8.CompileModule':
    case 'v8.produceModuleCache':
      script(UIStrings.module, args.fileName);
      bytes(UIStrings.producedCacheSize, data.producedCacheSize);
      break;
    case 'V8.CompileScript':
    case 'v8.compile':
      script(UIStrings.script, data.url);
      // Compiling eagerly is the exception, so false is turned into null and not reported.
      text(UIStrings.eagerCompile, data.eager || null);
      // Unlike the eager flag, a false value is reported here, with the reason when there is one:
      // a script that was too small could read false: script too small.
      text(UIStrings.streamed, data.streamed || (data.notStreamedReason ? `false: ${data.notStreamedReason}` : false));
      buildConsumeCacheDetails(data, rows);
      break;
    case 'v8.produceCache':
    case 'EvaluateScript':
      script(UIStrings.script, data.url);
      bytes(UIStrings.producedCacheSize, data.producedCacheSize);
      break;
    case 'v8.wasm.streamFromResponseCallback':
    case 'v8.wasm.compiledModule':
    case 'v8.wasm.cachedModule':
    case 'v8.wasm.moduleCacheHit':
    case 'v8.wasm.moduleCacheInvalid':
      text(UIStrings.url, args.url);
      // The size may come under either of two spellings, and the first is preferred when both are
      // present.
      bytes(UIStrings.producedCacheSize, args.producedCachedSize ?? args.producedCacheSize);
      bytes(UIStrings.consumedCacheSize, args.consumedCachedSize ?? args.consumedCacheSize);
      break;
    case 'Paint':
      // The clip is a flat list of corner coordinates: its first two numbers are the first corner,
      // used as the location, and the size is worked out from the whole quad.
      if (Array.isArray(data.clip)) {
        text(UIStrings.location, i18nString(UIStrings.sSCurlyBrackets, {PH1: data.clip[0], PH2: data.clip[1]}));
        text(UIStrings.dimensions, `${quadWidth(data.clip)} × ${quadHeight(data.clip)}`);
      }
      break;
    case 'PaintImage':
    case 'Decode Image':
    case 'Draw LazyPixelRef':
      address(UIStrings.imageUrl, getNonResolvedURL(event, trace));
      break;
    case 'ParseAuthorStyleSheet':
      // Here too the field has two spellings, differing only in a capital letter.
      address(UIStrings.stylesheetUrl, data.styleSheetUrl ?? data.stylesheetUrl);
      break;
    case 'UpdateLayoutTree':
      text(UIStrings.elementsAffected, args.elementCount);
      // An empty map means that the whole trace has no selector statistics, so the row explains
      // how to collect them in the next recording.
      if (!trace.SelectorStats.dataForUpdateLayoutEvent.size) {
        text(
          UIStrings.selectorStatsTitle,
          i18nString(UIStrings.sSelectorStatsInfo, {PH1: i18nString(UIStrings.captureSelectorStats)}),
        );
      }
      break;
    case 'Layout': {
      // The counts default to zero, so the row then reads 0 of 0 and not undefined.
      const {dirtyObjects = 0, totalObjects = 0} = (event as Events.Layout).args.beginData;
      text(UIStrings.nodesThatNeedLayout, i18nString(UIStrings.sOfS, {PH1: dirtyObjects, PH2: totalObjects}));
      break;
    }
    case 'ParseHTML': {
      const {beginData, endData} = (event as Events.ParseHTML).args;
      // The end data can be absent, for instance when parsing was still going on as recording
      // stopped; the end line is then passed as -1.
      if (beginData.url) {
        rows.appendLocationRange(
          i18nString(UIStrings.range),
          beginData.url,
          beginData.startLine,
          endData?.endLine ?? -1,
        );
      }
      break;
    }
    case 'TimeStamp':
      // The message is preferred, and the name is used only when the message is null or undefined,
      // so an empty message is kept.
      text(UIStrings.message, data.message ?? data.name);
      appendTimestamp(event, rows, trace);
      break;
    case 'EmbedderCallback':
      text(UIStrings.callbackFunction, data.callbackName);
      break;
    case 'EventDispatch':
      text(UIStrings.type, data.type);
      break;
    case 'largestContentfulPaint::Candidate':
    case 'firstContentfulPaint':
    case 'firstPaint':
    case 'MarkLoad':
    case 'MarkDOMContent':
    case 'navigationStart':
      // Markers differ in what they record: a size is of use for the largest paint, for example,
      // and helpers are given whatever is there.
      text(UIStrings.type, data.type);
      text(UIStrings.size, data.size);
      address(UIStrings.url, data.documentLoaderURL);
      appendTimestamp(event, rows, trace);
      rows.appendElementRow(i18nString(UIStrings.details), buildDetailsNodeForMarkerEvents(event));
      break;
    default:
      // Event names without a case of their own get the short description, and no row when there
      // is none.
      shortDetails(UIStrings.details);
  }
}
