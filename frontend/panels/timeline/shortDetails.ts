/*
 * Turns a trace event into the short detail shown next to its title.
 * `buildDetailsNodeForTraceEvent` first tries to make a link and falls back to the line from
 * `buildDetailsTextForTraceEvent`. Both choose by event name through the same lists, so moving a
 * name from one list to another changes both results. Line and column numbers are zero-based
 * throughout and raised by one only where text is put together.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {getNonResolvedURL} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {getZeroIndexedLineAndColumnForEvent, getZeroIndexedStackTraceForEvent} from '#models/trace/helpers/Trace.ts';
import * as Events from '#models/trace/types/Events.ts';
import {isSyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {frameDisplayName, quadHeight, quadWidth} from './TimelineUIUtils.ts';

// What stands beside an event's title in a list: one line of text, or the same with a link to the code.

const UIStrings = {
  sCollected: '{PH1} collected',
  sSDimensions: '{PH1} × {PH2}',
  sSs: '{PH1} [{PH2}…{PH3}]',
  sSSquareBrackets: '{PH1} [{PH2}…]',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/shortDetails', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * These carry their address in `args.fileName`, not in `args.data.url` as scripts do.
 */
const MODULE_EVENTS = ['V8.CompileModule', 'v8.produceModuleCache'];
/**
 * Shown with a line number, unlike the background events below, which get the bare address.
 */
const SCRIPT_EVENTS = ['V8.CompileScript', 'v8.compile', 'v8.produceCache', 'EvaluateScript'];
const BACKGROUND_EVENTS = ['v8.parseOnBackground', 'v8.deserializeOnBackground'];
const RESOURCE_EVENTS = [
  'XHRReadyStateChange',
  'XHRLoad',
  'ResourceWillSendRequest',
  'ResourceSendRequest',
  'ResourceReceivedData',
  'ResourceReceiveResponse',
  'ResourceFinish',
  'PaintImage',
  'Decode Image',
  'Decode LazyPixelRef',
];
/** These, and those of WebSockets, get no link. */
const PLAIN_EVENTS = [
  'GCEvent',
  'MajorGC',
  'MinorGC',
  'EventDispatch',
  'Paint',
  'ParseHTML',
  'Animation',
  'EmbedderCallback',
  'v8.wasm.compiledModule',
  'v8.wasm.moduleCacheHit',
  'v8.wasm.streamFromResponseCallback',
  'v8.wasm.cachedModule',
  'v8.wasm.moduleCacheInvalid',
];

/**
 * Event arguments are untyped, so anything but a non-empty string counts as missing. Because ''
 * becomes null as well, callers can chain with `??`.
 */
const textOf = (value: unknown): string | null => (typeof value === 'string' && value ? value : null);
const nameOf = (url: unknown): string | null => (textOf(url) ? displayNameForURL(url as string) : null);

/** Prefers the event's own address, because `getNonResolvedURL` may return that of the script that caused it. */
function resourceURL(event: Events.Event, parsedTrace: ParsedTrace): string | null {
  return textOf(event.args?.data?.url) ?? getNonResolvedURL(event, parsedTrace);
}

/**
 * A profile call carries its own frame. Other events give the top of their stack trace, or
 * undefined if they have none.
 */
function topCallFrame(event: Events.Event): Events.CallFrame | undefined {
  return Events.isProfileCall(event) ? event.callFrame : getZeroIndexedStackTraceForEvent(event)?.[0];
}

/**
 * A start line of 0 and an end line of 9 read '[1…10]'. Without an end event, or with an end line
 * of -1, the range stays open: '[1…]'.
 */
function parseHTMLText({args: {beginData, endData}}: Events.ParseHTML): string {
  const start = {PH1: displayNameForURL(beginData.url), PH2: beginData.startLine + 1};
  return endData && endData.endLine >= 0
    ? i18nString(UIStrings.sSs, {...start, PH3: endData.endLine + 1})
    : i18nString(UIStrings.sSSquareBrackets, start);
}

/**
 * Returns null when there is nothing worth showing. The checks run in order and the first match
 * decides, so the switch only sees names that no list above has claimed.
 */
export function buildDetailsTextForTraceEvent(event: Events.Event, parsedTrace: ParsedTrace): string | null {
  const {name, args = {}} = event;
  const {data = {}} = args;
  if (event.cat === Events.Categories.Console) {
    return null;
  }
  if (Events.isParseHTML(event)) {
    return parseHTMLText(event);
  }
  const {lineNumber, columnNumber} = getZeroIndexedLineAndColumnForEvent(event);
  if (MODULE_EVENTS.includes(name)) {
    return nameOf(args.fileName);
  }
  if (SCRIPT_EVENTS.includes(name)) {
    return data.url ? `${displayNameForURL(data.url)}:${(lineNumber ?? 0) + 1}` : null;
  }
  if (BACKGROUND_EVENTS.includes(name)) {
    return nameOf(data.url);
  }
  if (RESOURCE_EVENTS.includes(name) || Events.isWebSocketTraceEvent(event)) {
    return nameOf(resourceURL(event, parsedTrace));
  }
  switch (name) {
    case 'GCEvent':
    case 'MajorGC':
    case 'MinorGC': {
      // A missing size becomes NaN and so yields no text. Sizes of 5000 before and 2000 after
      // report 3000 bytes collected.
      const collected = Number(args.usedHeapSizeBefore) - Number(args.usedHeapSizeAfter);
      return Number.isNaN(collected) ? null : i18nString(UIStrings.sCollected, {PH1: bytesToString(collected)});
    }
    case 'FunctionCall':
      return lineNumber === undefined || columnNumber === undefined
        ? null
        : `${data.url}:${lineNumber + 1}:${columnNumber + 1}`;
    case 'EventDispatch':
      return textOf(data.type);
    case 'Paint': {
      const clip = Array.isArray(data.clip) ? data.clip : [];
      const [PH1, PH2] = [quadWidth(clip), quadHeight(clip)];
      // A width or height of 0 or NaN gives no text, which also covers a clip that isn't a usable
      // quad.
      return PH1 && PH2 ? i18nString(UIStrings.sSDimensions, {PH1, PH2}) : null;
    }
    case 'v8.wasm.compiledModule':
    case 'v8.wasm.moduleCacheHit':
      return nameOf(args.url);
    case 'TimeStamp':
      return textOf(data.message);
    case 'EmbedderCallback':
      return textOf(data.callbackName);
    case 'AsyncTask':
      return textOf(data.name);
    default: {
      // Any other event is described by the place in the code that triggered it, if its top frame
      // has an address.
      const frame = getZeroIndexedStackTraceForEvent(event)?.[0];
      return frame?.url ? `${frame.url}:${frame.lineNumber + 1}:${frame.columnNumber + 1}` : null;
    }
  }
}

export interface LinkifyLocationOptions {
  scriptId: string | null;
  url: string;
  /**
   * Zero-based, like `columnNumber`.
   */
  lineNumber: number;
  columnNumber?: number;
  /** Only then do the script's id and the target's source maps apply. */
  isFreshRecording?: boolean;
  linkifier: Linkifier;
  target: Target | null;
  omitOrigin?: boolean;
}

/**
 * In a fresh recording the linkifier resolves the location through the target and script id. For a
 * loaded trace those ids would mean nothing, or a different script, so only the address is linked,
 * and without one the result is null.
 */
export function linkifyLocation(location: LinkifyLocationOptions): HTMLElement | null {
  const {scriptId, url, lineNumber, columnNumber, isFreshRecording, linkifier, target, omitOrigin} = location;
  const options = {
    columnNumber,
    showColumnNumber: true,
    inlineFrameIndex: 0,
    className: 'timeline-details',
    tabStop: true,
    omitOrigin,
  };
  if (isFreshRecording) {
    return linkifier.maybeLinkifyScriptLocation(target, scriptId, url, lineNumber, options);
  }
  return url ? Linkifier.linkifyURL(url, {...options, lineNumber}) : null;
}

export function linkifyTopCallFrame(
  event: Events.Event,
  target: Target | null,
  linkifier: Linkifier,
  isFreshRecording = false,
): HTMLElement | null {
  // The frame supplies script id, address and position to `linkifyLocation`. Without a frame there
  // is no link, and the caller can fall back to text.
  const frame = topCallFrame(event);
  return frame ? linkifyLocation({...frame, isFreshRecording, linkifier, target}) : null;
}

export function buildDetailsNodeForTraceEvent(
  event: Events.Event,
  target: Target | null,
  linkifier: Linkifier,
  isFreshRecording: boolean,
  parsedTrace: ParsedTrace,
): Node | null {
  const {name, args = {}} = event;
  const {data = {}} = args;
  const link = (url: unknown, lineNumber: number, more: Partial<LinkifyLocationOptions>): HTMLElement | null => {
    const common = {scriptId: null, columnNumber: 0, isFreshRecording, linkifier, target};
    // `more` is spread last and so overrides the defaults. This holds for an explicit undefined
    // too: a function call with an unknown column passes undefined on, not 0.
    return linkifyLocation({...common, url: textOf(url) ?? '', lineNumber, ...more});
  };
  // Null means that the event gets no link, which makes the code at the end try plain text.
  const createNode = (): Node | null => {
    const {lineNumber = 0, columnNumber} = getZeroIndexedLineAndColumnForEvent(event);
    if (Events.isFunctionCall(event)) {
      // Ids may arrive as numbers, while the frame and the link take strings. A missing id is null
      // for the link but '' for the frame.
      const scriptId = data.scriptId === undefined ? null : String(data.scriptId);
      // The order matters: the empty strings are fallbacks that `data` may replace, whereas the
      // zero-based position after the spread must replace the raw one in `data`.
      const frame = {
        functionName: '',
        url: '',
        ...data,
        scriptId: scriptId ?? '',
        lineNumber,
        columnNumber: columnNumber ?? 0,
      };
      const location = link(data.url, lineNumber, {scriptId, columnNumber, omitOrigin: true});
      const element = document.createElement('span');
      // The function's name is shown even when no link could be made; then ' @ ' is left out too.
      element.append(frameDisplayName(frame), ...(location ? [' @ ', location] : []));
      return element;
    }
    if (MODULE_EVENTS.includes(name)) {
      return link(args.fileName, 0, {});
    }
    if (SCRIPT_EVENTS.includes(name) || BACKGROUND_EVENTS.includes(name)) {
      return link(data.url, SCRIPT_EVENTS.includes(name) ? lineNumber : 0, {omitOrigin: true});
    }
    if (RESOURCE_EVENTS.includes(name)) {
      const url = resourceURL(event, parsedTrace);
      // Resources are linked by address even in a fresh recording, since they aren't script
      // locations.
      return url ? Linkifier.linkifyURL(url, {tabStop: true, showColumnNumber: false, inlineFrameIndex: 0}) : null;
    }
    const hasNoLink =
      PLAIN_EVENTS.includes(name) ||
      event.cat === Events.Categories.Console ||
      Events.isWebSocketTraceEvent(event) ||
      Events.isUserTiming(event) ||
      Events.isProfileCall(event) ||
      isSyntheticExtensionEntry(event);
    // Events without a rule of their own link to their top frame. An 'AsyncTask' with a stack gets
    // that link, and one without falls back to the task's name.
    return hasNoLink ? null : linkifyTopCallFrame(event, target, linkifier, isFreshRecording);
  };
  const node = createNode();
  // The text is worked out only when there is no node. If both are missing, the function returns
  // null.
  const text = node ? null : buildDetailsTextForTraceEvent(event, parsedTrace);
  return text ? document.createTextNode(text) : node;
}
