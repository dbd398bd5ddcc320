/*
 * Turns preloading data into the short texts that the preloading views show: statuses, counts,
 * titles of rule sets and shortened URLs. The functions keep no state between calls. STATUS_WORDS
 * is what the status functions share, and it fixes both the wording and the order in which counts
 * are listed.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {PreloadingAttempt, PreloadingStatus} from '#core/sdk/preloading/PreloadingAttempt.ts';
import type {PreloadPipeline} from '#core/sdk/preloading/PreloadPipeline.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {failureReason} from './failureReasons.ts';

const UIStrings = {
  notTriggered: 'Not triggered',
  pending: 'Pending',
  running: 'Running',
  ready: 'Ready',
  success: 'Success',
  failure: 'Failure',
} as const;
const str_ = i18n.registerUIStrings('panels/application/preloading/PreloadingString', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const INTERNAL_ERROR = 'Internal error';

/**
 * Holds the untranslated texts, which statusWord localizes on use. A status without an entry is
 * missing from preloadsStatusSummary and reads as an internal error in statusWord.
 */
const STATUS_WORDS: Partial<Record<PreloadingStatus, string>> = {
  NotTriggered: UIStrings.notTriggered,
  Pending: UIStrings.pending,
  Running: UIStrings.running,
  Ready: UIStrings.ready,
  Success: UIStrings.success,
  Failure: UIStrings.failure,
};

export function statusWord(status: PreloadingStatus): string {
  const word = STATUS_WORDS[status];
  return word ? i18nString(word) : INTERNAL_ERROR;
}

/** The status and, after a failure, its reason. */
export function composedStatus(attempt: PreloadingAttempt): string {
  const word = statusWord(attempt.status);
  return attempt.status === 'Failure' ? `${word} - ${failureReason(attempt) ?? INTERNAL_ERROR}` : word;
}

/** For example "1 running, 2 success". */
export function preloadsStatusSummary(counts: ReadonlyMap<PreloadingStatus, number> | undefined): string {
  // Walks the table rather than the map, so the map's own order has no effect. Zero and absent
  // counts are dropped, and without any counts the result is an empty string.
  return (Object.keys(STATUS_WORDS) as PreloadingStatus[])
    .filter(status => counts?.get(status))
    .map(status => `${counts?.get(status)} ${statusWord(status)}`)
    .join(', ')
    .toLocaleLowerCase();
}

/** The locations of a page's rule sets by their ids. Several in one place, as in the document, are numbered. */
export function ruleSetTitles(ruleSets: readonly Protocol.Preload.RuleSet[], pageURL: string): Map<string, string> {
  // Two rule sets located at "rules.json" become "rules.json (1)" and "rules.json (2)" in the
  // order given, while a single one keeps the plain name.
  const byLocation = Map.groupBy(ruleSets, ruleSet => ruleSetLocationShort(ruleSet, pageURL));
  return new Map(
    [...byLocation].flatMap(([location, group]) =>
      group.map(({id}, index) => [id, group.length > 1 ? `${location} (${index + 1})` : location] as const),
    ),
  );
}

/**
 * A rule set without a URL of its own is named after the page.
 */
function ruleSetLocationShort({url}: Protocol.Preload.RuleSet, pageURL: string): string {
  return displayNameForURL(url ?? pageURL);
}

/** A URL of the page's own origin is shown without it. */
export function urlRelativeToPage(url: string, pageURL: string): string {
  const origin = ParsedURL.extractOrigin(url);
  return origin && origin === ParsedURL.extractOrigin(pageURL) && url.startsWith(origin)
    ? url.slice(origin.length)
    : url;
}

/**
 * The prefetch may be Ready or already used. If either attempt is missing from the pipeline, its
 * status is undefined and the result is false.
 */
export function hasFallenBackToPrefetch(pipeline: PreloadPipeline): boolean {
  const status = pipeline.getPrefetch()?.status;
  return pipeline.getPrerender()?.status === 'Failure' && (status === 'Ready' || status === 'Success');
}

export const PRELOADING_DOCUMENTATION = webDocumentation('API/Speculation_Rules_API');
