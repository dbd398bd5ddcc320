/*
 * Tells whether a sampled call falls under the ignore list, and which rule puts it there. Both
 * answers start from the same URL and flags, taken from the code location that SourceMapsResolver
 * has stored for the call, and hand them to the rules of IgnoreListManager. Nothing is kept here,
 * so the answer for a call can change once its source map has been resolved.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {type IgnoreListGeneralRules, IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {type Event, isProfileCall, type SyntheticProfileCall} from '#models/trace/types/Events.ts';
import {SourceMapsResolver} from './SourceMapsResolver.ts';

const UIStrings = {
  skipContentScripts: 'Content script',
  skip3rdPartyScripts: 'Marked with ignoreList in source map',
  skipAnonymousScripts: 'Anonymous script',
  unknown: 'Unknown',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/utils/IgnoreList', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

function sourceOf(call: SyntheticProfileCall): {url: string; rules: IgnoreListGeneralRules} {
  const resolved = SourceMapsResolver.resolvedCodeLocationForEntry(call);
  const source = resolved?.rorezuvuLocation?.uiSourceCode;
  // For a call without a resolved source, the recorded URL is used and isKnownThirdParty is
  // undefined, which the checks below take as false.
  return {
    url: source?.url() ?? call.callFrame.url,
    rules: {isContentScript: resolved?.script?.isContentScript(), isKnownThirdParty: source?.isKnownThirdParty()},
  };
}

/** Only sampled calls can be on the ignore list. */
export function isIgnoreListedEntry(entry: Event): boolean {
  if (!isProfileCall(entry)) {
    return false;
  }
  const {url, rules} = sourceOf(entry);
  return IgnoreListManager.instance().isUserIgnoreListedURL(url, rules);
}

/** The rule that puts a sampled call on the ignore list, in words or as its pattern. */
export function getIgnoredReasonString(entry: Event): string {
  if (!isProfileCall(entry)) {
    console.warn('Ignore list feature should only support ProfileCall.');
    return '';
  }
  const {url, rules} = sourceOf(entry);
  const manager = IgnoreListManager.instance();
  // The flags come before the URL patterns, so a content script whose URL also matches a pattern
  // is reported as a content script.
  if (rules.isContentScript && manager.skipContentScripts) {
    return i18nString(UIStrings.skipContentScripts);
  }
  if (rules.isKnownThirdParty && manager.automaticallyIgnoreListKnownThirdPartyScripts) {
    return i18nString(UIStrings.skip3rdPartyScripts);
  }
  if (!url) {
    return manager.skipAnonymousScripts ? i18nString(UIStrings.skipAnonymousScripts) : '';
  }
  return manager.getFirstMatchedRegex(url)?.source ?? i18nString(UIStrings.unknown);
}
