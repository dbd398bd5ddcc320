/*
 * Opens a saved trace in a separate window and tells whether the current page is such a window.
 * The file is handed over by message, once the new window has said that it is ready.
 */
import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  blocked: 'The browser did not allow a window for the trace.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/files/savedTraceWindow', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const PAGE = 'rehydrated_rorezuvu_app';

export function isSavedTraceWindow(): boolean {
  return location.pathname.includes(PAGE);
}

/** Shows an enhanced trace in a window of its own, where the Sources panel has the scripts that were saved with it. */
export function openTraceInRehydratedWindow(traceFile: Blob): void {
  // With noopener the call would return null even on success, and the window could not be
  // messaged.
  const popup = window.open(new URL(`${PAGE}.html`, location.href), '_blank', 'noopener=false,popup=true');
  if (!popup) {
    Console.instance().error(i18nString(UIStrings.blocked));
    return;
  }
  const onMessage = ({source, origin, data}: MessageEvent): void => {
    // Other windows and frames can post messages here too, so sender and origin must both match.
    const isReady = source === popup && origin === location.origin && data?.type === 'REHYDRATING_WINDOW_READY';
    if (isReady) {
      popup.postMessage({type: 'REHYDRATING_TRACE_FILE', traceFile}, location.origin);
    }
    // If the window was closed before it got ready, the next message of any kind removes the
    // listener.
    if (isReady || popup.closed) {
      window.removeEventListener('message', onMessage);
    }
  };
  // Added in the same task that opened the window, so its ready message can't come too early.
  window.addEventListener('message', onMessage);
}
