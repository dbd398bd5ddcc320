/*
 * Finds the text by which an entry is shown to the user. The checks run from special kinds of
 * entry to general ones, and the first that fits decides. Names chosen by the page are returned
 * before the table of event styles is consulted; what remains gets its title from that table, or
 * failing that its raw name.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {getProfileCallFunctionName} from '#models/trace/handlers/SamplesHandler.ts';
import {categoryOfInteraction} from '#models/trace/handlers/UserInteractionsHandler.ts';
import * as Events from '#models/trace/types/Events.ts';
import {isSyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';
import {getEventStyle} from './EntryStyles.ts';

const UIStrings = {
  anonymous: '(anonymous)',
  /** @example {click} PH1 */
  eventDispatchS: 'Event: {PH1}',
  wsConnectionOpened: 'WebSocket opened',
  /** @example {wss://example.com/chat} PH1 */
  wsConnectionOpenedWithUrl: 'WebSocket opened: {PH1}',
  wsConnectionClosed: 'WebSocket closed',
  wsConnection: 'WebSocket connection',
  layoutShift: 'Layout shift',
  networkRequest: 'Network request',
  keyboard: 'Keyboard',
  pointer: 'Pointer',
  other: 'Other',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/utils/EntryName', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Holds the source strings; they are translated only when a name is asked for.
 */
const INTERACTION_NAMES = {KEYBOARD: UIStrings.keyboard, POINTER: UIStrings.pointer, OTHER: UIStrings.other};

/** With the parsed trace, functions have the names that their source maps give them. */
export function nameForEntry(entry: Events.Event, parsedTrace?: ParsedTrace | null): string {
  if (Events.isProfileCall(entry)) {
    const name = parsedTrace ? getProfileCallFunctionName(parsedTrace.Samples, entry) : entry.callFrame.functionName;
    // An empty function name counts as missing too, which is why this is not a ?? check.
    return name || i18nString(UIStrings.anonymous);
  }
  if (Events.isLegacyTimelineFrame(entry)) {
    return i18n.lockedString('Frame');
  }
  if (Events.isDispatch(entry)) {
    return i18nString(UIStrings.eventDispatchS, {PH1: entry.args.data.type ?? ''});
  }
  if (Events.isSyntheticNetworkRequest(entry)) {
    const {url} = entry.args.data;
    const parsed = ParsedURL.fromString(url);
    // A URL that can't be parsed is shown as it is, and the general label appears only when the
    // URL is empty.
    return parsed ? `${parsed.displayName} (${parsed.host})` : url || i18nString(UIStrings.networkRequest);
  }
  if (Events.isWebSocketCreate(entry)) {
    const {url} = entry.args.data;
    return url ? i18nString(UIStrings.wsConnectionOpenedWithUrl, {PH1: url}) : i18nString(UIStrings.wsConnectionOpened);
  }
  if (Events.isWebSocketDestroy(entry)) {
    return i18nString(UIStrings.wsConnectionClosed);
  }
  if (Events.isSyntheticWebSocketConnection(entry)) {
    return i18nString(UIStrings.wsConnection);
  }
  if (Events.isSyntheticInteraction(entry)) {
    return i18nString(INTERACTION_NAMES[categoryOfInteraction(entry)]);
  }
  if (Events.isSyntheticLayoutShift(entry)) {
    return i18nString(UIStrings.layoutShift);
  }
  // A name that the page chose stays, even where the runtime has an event of that name.
  if (Events.isUserTiming(entry) || Events.isConsoleTime(entry) || isSyntheticExtensionEntry(entry)) {
    return entry.name;
  }
  // This is false for other kinds of event and may be undefined or empty for an animation. Each of
  // these falls through to the style's title, then to the event's name.
  const animationName = Events.isSyntheticAnimation(entry) && entry.args.data.beginEvent.args.data?.displayName;
  return animationName || getEventStyle(entry.name)?.title || entry.name;
}
