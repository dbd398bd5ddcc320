/*
 * Renders the summary of speculative loading for the current page: how the previous page's
 * attempts served it, and what it preloads itself. templateFor narrows the previous attempts to
 * those for this page's URL, and outcomeOf reduces them to one verdict that drives the badge, the
 * message and the failure section. If there is no verdict but the previous page did preload
 * something, its URLs are listed with their differences from the current one. The helpers below
 * build the counts and the two tables, and none of them changes the data it gets.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {PreloadingAttempt, PreloadingStatus} from '#core/sdk/preloading/PreloadingAttempt.ts';
import {characterScore, charDiff, Operation} from '#models/text_utils/TextDiff.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {
  divider,
  header,
  icon,
  link,
  linkButton,
  report,
  section,
  table,
} from '#panels/application/components/templates.ts';
import {AttemptViewWithFilter, RuleSetView} from '#panels/application/forward/PreloadingForward.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {failureReason} from './failureReasons.ts';
import {PRELOADING_DOCUMENTATION, statusWord} from './PreloadingString.ts';
import styles from './UsedPreloadingView.css?inline';

const UIStrings = {
  downgradedPrefetchUsed:
    'The page before tried to prerender this one. That failed, but the prefetched document was used.',
  thisPageWasPrefetched: 'This page was prefetched.',
  thisPageWasPrerendered: 'This page was prerendered.',
  prefetchFailed: 'The page before tried to prefetch this one. That failed, so it was loaded as usual.',
  prerenderFailed: 'The page before tried to prerender this one. That failed, so it was loaded as usual.',
  success: 'Success',
  failure: 'Failure',
  noSpeculativeLoads: 'No speculative loads',
  speculativeLoadingOfThisPage: 'Speculative loading of this page',
  noPreloads: 'The page before did not load this one speculatively.',
  failureReason: 'Failure reason',
  currentUrl: 'Current URL',
  urlsThatThePageBefore: 'URLs that the page before loaded speculatively',
  requestHeadersThatDidNot: 'Request headers that did not match',
  speculationsOfThisPage: 'Speculations of this page',
  viewAllRules: 'View all rules',
  viewAllSpeculations: 'View all speculations',
  learnMore: 'Learn more: speculative loading',
  notTriggeredCount: '{n} not triggered',
  inProgressCount: '{n} in progress',
  readyCount: '{n} ready',
  failedCount: '{n} failed',
  action: 'Action',
  status: 'Status',
  missing: '(missing)',
  headerName: 'Header name',
  valueWhenPrerendered: 'Value when prerendered',
  valueWhenNavigatedTo: 'Value when navigated to',
} as const;
const str_ = i18n.registerUIStrings('panels/application/preloading/UsedPreloadingView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The previous attempts may be for any URL, as the view itself picks those that concern pageURL.
 * The current attempts are only counted.
 */
export interface UsedPreloadingData {
  pageURL: string;
  previousAttempts: PreloadingAttempt[];
  currentAttempts: PreloadingAttempt[];
}

/**
 * The keys are also the endings of the CSS class names in badge, so a new kind needs a matching
 * style as well as an icon.
 */
const BADGE_ICONS = {success: 'check-circle', failure: 'cross-circle', neutral: 'clear'};

function badge(kind: keyof typeof BADGE_ICONS, text: string): unknown {
  return html`<span class="line status-badge status-badge-${kind}">${icon(BADGE_ICONS[kind])}${text}</span>`;
}

/** How the previous page's attempts served this page. Null when none of them has finished. */
function outcomeOf(
  attempts: PreloadingAttempt[],
): {isUsed: boolean; message: string; failed?: PreloadingAttempt} | null {
  // Only the first attempt of each action is considered, and later ones of the same action have no
  // influence on the verdict.
  const prefetch = attempts.find(({action}) => action === 'Prefetch');
  const prerender = attempts.find(({action}) => action === 'Prerender');
  // A successful prefetch is tested first, since it also decides how a failed prerender is told.
  // With the prefetch at Success and the prerender at Failure, the page counts as preloaded, yet
  // the failed prerender is handed back so that its reason can be shown.
  if (prefetch?.status === 'Success') {
    return prerender?.status === 'Failure'
      ? {isUsed: true, message: i18nString(UIStrings.downgradedPrefetchUsed), failed: prerender}
      : {isUsed: true, message: i18nString(UIStrings.thisPageWasPrefetched)};
  }
  if (prerender?.status === 'Success') {
    return {isUsed: true, message: i18nString(UIStrings.thisPageWasPrerendered)};
  }
  // Neither attempt succeeded if this point is reached. When both failed, the prefetch is the one
  // reported. When the prefetch is merely Ready and the prerender failed, the check is passed over
  // and the prerender is reported below.
  if (prefetch?.status === 'Failure') {
    return {isUsed: false, message: i18nString(UIStrings.prefetchFailed), failed: prefetch};
  }
  return prerender?.status === 'Failure'
    ? {isUsed: false, message: i18nString(UIStrings.prerenderFailed), failed: prerender}
    : null;
}

/** Whether this page was preloaded by the one before, and what it preloads itself. */
export class UsedPreloadingView extends DataElement<UsedPreloadingData> {
  constructor() {
    super(styles);
  }

  protected override templateFor({pageURL, previousAttempts, currentAttempts}: UsedPreloadingData): unknown {
    // Fragments are ignored, because they don't lead to another document: an attempt for "/page"
    // also serves "/page#part".
    const own = previousAttempts.filter(
      ({key}) => ParsedURL.urlWithoutHash(key.url) === ParsedURL.urlWithoutHash(pageURL),
    );
    const outcome = outcomeOf(own);
    // Three cases: used, failed, and no verdict. The last covers both a page that nobody tried to
    // preload and attempts that haven't finished.
    const status = outcome
      ? outcome.isUsed
        ? badge('success', i18nString(UIStrings.success))
        : badge('failure', i18nString(UIStrings.failure))
      : badge('neutral', i18nString(UIStrings.noSpeculativeLoads));
    // Takes the headers of the first prerender that has any, or undefined if there is none. The
    // check of the action comes first because it tells the compiler which kind of attempt has the
    // field.
    const [headers] = own.flatMap(attempt =>
      attempt.action === 'Prerender' && attempt.mismatchedHeaders ? [attempt.mismatchedHeaders] : [],
    );
    // The sections for failure, URLs and headers appear independently of each other. A failed
    // prerender can show its reason together with the mismatched headers, while the list of URLs
    // needs the absence of a verdict.
    return report('', [
      header(i18nString(UIStrings.speculativeLoadingOfThisPage)),
      section(
        html`<div class="stack"><div class="line">${status}</div>${outcome?.message ?? i18nString(UIStrings.noPreloads)}</div>`,
      ),
      outcome?.failed ? [header(i18nString(UIStrings.failureReason)), section(failureReason(outcome.failed))] : nothing,
      !outcome && previousAttempts.length
        ? [
            header(i18nString(UIStrings.currentUrl)),
            section(link(pageURL, pageURL, 'current-url')),
            header(i18nString(UIStrings.urlsThatThePageBefore)),
            section(renderMismatchedURLs(pageURL, previousAttempts)),
          ]
        : nothing,
      headers
        ? [header(i18nString(UIStrings.requestHeadersThatDidNot)), section(renderMismatchedHeaders(headers))]
        : nothing,
      divider,
      header(i18nString(UIStrings.speculationsOfThisPage)),
      section(html`<div class="stack">
        <div class="line wrap">${renderCounts(currentAttempts)}</div>
        <div>${linkButton(i18nString(UIStrings.viewAllRules), null, () => reveal(new RuleSetView(null)), 'view-all-rules')}・${linkButton(i18nString(UIStrings.viewAllSpeculations), null, () => reveal(new AttemptViewWithFilter(null)), 'view-all-speculations')}</div>
      </div>`),
      divider,
      section(link(PRELOADING_DOCUMENTATION, i18nString(UIStrings.learnMore))),
    ]);
  }
}

function renderCounts(attempts: PreloadingAttempt[]): unknown {
  // Sums the attempts over all the given statuses and yields no badge for zero. With one Pending,
  // one Running and one Ready attempt, the badges read "2 in progress" and "1 ready".
  const counted = (kind: keyof typeof BADGE_ICONS, message: string, ...statuses: PreloadingStatus[]) => {
    const n = attempts.filter(({status}) => statuses.includes(status)).length;
    return n ? badge(kind, i18nString(message, {n})) : nothing;
  };
  return [
    attempts.length ? nothing : badge('neutral', i18nString(UIStrings.noSpeculativeLoads)),
    counted('neutral', UIStrings.notTriggeredCount, 'NotTriggered'),
    counted('neutral', UIStrings.inProgressCount, 'Pending', 'Running'),
    counted('success', UIStrings.readyCount, 'Ready'),
    counted('failure', UIStrings.failedCount, 'Failure'),
  ];
}

/** Lists the URLs by their similarity to the page's URL, with the differences marked. */
function renderMismatchedURLs(pageURL: string, attempts: PreloadingAttempt[]): unknown {
  const looks = {
    [Operation.Equal]: '',
    [Operation.Insert]: 'color: var(--sys-color-green); text-decoration: line-through',
    [Operation.Delete]: 'color: var(--sys-color-error)',
  };
  // The attempts with the highest score against the page's URL come first. toSorted works on a
  // copy, so the array in the element's data keeps its order. The URL column supplies the plain
  // URL as its value, apart from the cell, which is split into styled pieces.
  return html`<div class="grow" jslog=${`${VisualLogging.section('preloaded-urls')}`}>${table({
    name: i18nString(UIStrings.urlsThatThePageBefore),
    inline: true,
    items: attempts.toSorted((a, b) => characterScore(b.key.url, pageURL) - characterScore(a.key.url, pageURL)),
    columns: [
      {
        id: 'url',
        title: 'URL',
        weight: 40,
        value: ({key}) => key.url,
        cell: ({key}) =>
          charDiff(key.url, pageURL, true).map(
            ([operation, text]) => html`<span style=${looks[operation]}>${text}</span>`,
          ),
      },
      {id: 'action', title: i18nString(UIStrings.action), weight: 15, cell: ({key}) => key.action},
      {id: 'status', title: i18nString(UIStrings.status), weight: 15, cell: ({status}) => statusWord(status)},
    ],
  })}</div>`;
}

function renderMismatchedHeaders(headers: Protocol.Preload.PrerenderMismatchedHeaders[]): unknown {
  // Stands in for a header that was sent on only one of the two occasions. It replaces null and
  // undefined, so a header that was sent with an empty value isn't reported as missing.
  const missing = i18nString(UIStrings.missing);
  return html`<div class="grow">${table({
    name: i18nString(UIStrings.requestHeadersThatDidNot),
    inline: true,
    items: headers,
    columns: [
      {id: 'header-name', title: i18nString(UIStrings.headerName), weight: 30, cell: ({headerName}) => headerName},
      {
        id: 'initial-value',
        title: i18nString(UIStrings.valueWhenPrerendered),
        weight: 30,
        cell: ({initialValue}) => initialValue ?? missing,
      },
      {
        id: 'activation-value',
        title: i18nString(UIStrings.valueWhenNavigatedTo),
        weight: 30,
        cell: ({activationValue}) => activationValue ?? missing,
      },
    ],
  })}</div>`;
}

// Has to happen before PreloadingSummaryView creates its instance with new. Importing this module
// is enough for that.
customElements.define('rorezuvu-resources-used-preloading-view', UsedPreloadingView);
