/*
 * Supplies localized labels for links, function names and stack headings, and turns timestamps
 * into text. The strings are registered once when the module loads, and the label functions look
 * their text up at each call through the bound `i18nString`. The stack heading reuses the function
 * name rule, so a nameless frame reads the same in both.
 */
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  openInNewTab: 'Open in new tab',
  copyLinkAddress: 'Copy link address',
  copyFileName: 'Copy file name',
  anotherProfilerIsAlreadyActive: 'Another profiler is already active',
  promiseResolvedAsync: 'Promise resolved (async)',
  promiseRejectedAsync: 'Promise rejected (async)',
  asyncCall: 'Async Call',
  anonymous: '(anonymous)',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/Labels', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Addresses are shown shortened to this. */
export const MaxLengthForDisplayedURLs = 150;

export const anotherProfilerActiveLabel = (): string => i18nString(UIStrings.anotherProfilerIsAlreadyActive);
export const copyFileNameLabel = (): string => i18nString(UIStrings.copyFileName);
export const copyLinkAddressLabel = (): string => i18nString(UIStrings.copyLinkAddress);
export const openLinkExternallyLabel = (): string => i18nString(UIStrings.openInNewTab);

export function beautifyFunctionName(name?: string | null): string {
  // An empty name counts as missing too, since `||` rejects '' as well as null and undefined.
  return name || i18nString(UIStrings.anonymous);
}

/** The heading of the part of a stack that led to an asynchronous call. */
export function asyncStackTraceLabel(
  description: string | undefined,
  previousCallFrames: ReadonlyArray<{readonly functionName: string}>,
): string {
  if (!description) {
    return i18nString(UIStrings.asyncCall);
  }
  if (description === 'Promise.resolve') {
    return i18nString(UIStrings.promiseResolvedAsync);
  }
  if (description === 'Promise.reject') {
    return i18nString(UIStrings.promiseRejectedAsync);
  }
  // An empty list gives undefined here, and the bare 'await' is returned. With the frames `load`
  // and `run` the heading is 'await in run', because the last frame counts. Descriptions not
  // handled above pass through untranslated.
  const lastFrame = previousCallFrames.at(-1);
  return description === 'await' && lastFrame
    ? `await in ${beautifyFunctionName(lastFrame.functionName)}`
    : description;
}

/** A moment in local time as 09:05:03.007, with `full` behind its date. */
export function formatTimestamp(timestamp: number, full: boolean): string {
  const date = new Date(timestamp);
  const pad = (value: number, length = 2): string => String(value).padStart(length, '0');
  const time = `${pad(date.getHours())}:${pad(date.getMinutes())}:${pad(date.getSeconds())}.${pad(date.getMilliseconds(), 3)}`;
  // `getMonth()` counts from 0, so January needs the + 1 to come out as '01'.
  return full ? `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())} ${time}` : time;
}
