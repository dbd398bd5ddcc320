/*
 * Shows the speculative loads of a page as a grid and the chosen one as a report. Both start from
 * the attempt that was triggered first in a pipeline, and both check separately whether a
 * prerender has fallen back to a prefetch, because the status of that attempt alone would not
 * tell. The grid emits the id of the chosen row, and the report draws the speculation it is given,
 * or an empty state. Links in the report lead back to the rule sets and, for a prerender, to the
 * prerendered page.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {PreloadingStatus} from '#core/sdk/preloading/PreloadingAttempt.ts';
import type {PreloadPipeline} from '#core/sdk/preloading/PreloadPipeline.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {RequestResolver} from '#models/logs/RequestResolver.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {
  button,
  ellipsis,
  emptyState,
  header,
  linkButton,
  report,
  row,
  table,
} from '#panels/application/components/templates.ts';
import {RuleSetView} from '#panels/application/forward/PreloadingForward.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {failureReason} from './failureReasons.ts';
import {composedStatus, hasFallenBackToPrefetch, statusWord, urlRelativeToPage} from './PreloadingString.ts';
import '#ui/components/request_link_icon/RequestLinkIcon.ts';

const UIStrings = {
  speculativeLoadingAttempt: 'Speculative Loading Attempt',
  prefetchedInstead: 'Prefetched instead',
  speculations: 'Speculations',
  action: 'Action',
  ruleSet: 'Rule set',
  status: 'Status',
  notTriggered: 'The speculative load has not been triggered yet.',
  pending: 'The speculative load is waiting for its turn.',
  running: 'The speculative load is under way.',
  ready: 'The speculative load is done and ready for the next navigation.',
  success: 'The speculative load was used for a navigation.',
  failure: 'The speculative load has failed.',
  noSpeculationSelected: 'No speculation selected',
  selectASpeculationToSee: 'Select a speculation to see its details',
  fallback: 'The prerender has failed, but the document was prefetched.',
  detailedInformation: 'Detailed information',
  fellBack: '(fell back to a prefetch)',
  failureReason: 'Failure reason',
  showThisRuleSet: 'Show this rule set',
  inspect: 'Inspect',
  inspectThePrerenderedPage: 'Inspect the prerendered page',
} as const;
const str_ = i18n.registerUIStrings('panels/application/preloading/speculationElements', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * One row of the grid. The id identifies the row and is what a selection emits, while the URL and
 * the action shown are read from the pipeline. The page URL serves only to shorten the URL in its
 * cell.
 */
export interface Speculation {
  id: string;
  pipeline: PreloadPipeline;
  ruleSets: Array<{id: string; title: string}>;
  pageURL: string;
}

/** Styled inline, because our style sheets don't reach into the cells of a grid. */
export function coloredCell(iconName: string, color: string, text: string): unknown {
  // The color is the name of a CSS custom property, such as "--sys-color-error", and not a color
  // value, because it is wrapped in var() here. The title repeats the text, so it can still be
  // read when a narrow column cuts it off.
  return html`<span style="color: var(${color})" title=${text}><rorezuvu-icon name=${iconName} style="width: 16px; height: 16px; margin-right: 4px; color: inherit; vertical-align: text-bottom"></rorezuvu-icon>${text}</span>`;
}

function statusCell({pipeline}: Speculation): unknown {
  const attempt = pipeline.getOriginallyTriggered();
  // The fallback is tested before the status. Asked the other way round, a failed prerender would
  // show up as a plain red failure, although the prefetched document can still be of use.
  if (hasFallenBackToPrefetch(pipeline)) {
    return coloredCell('warning-filled', '--sys-color-orange-bright', i18nString(UIStrings.prefetchedInstead));
  }
  return attempt.status === 'Failure'
    ? coloredCell('cross-circle-filled', '--sys-color-error', composedStatus(attempt))
    : composedStatus(attempt);
}

/** The speculative loads of a page. "select" carries the id of the chosen one. */
export class PreloadingGrid extends DataElement<Speculation[]> {
  /**
   * The rule set column has room for the first title only and stays blank for a speculation
   * without rule sets; the report lists them all. The URL is shown relative to the page, with the
   * full one as its tooltip.
   */
  protected override templateFor(items: Speculation[]): unknown {
    // The key belongs to the attempt triggered first, so a prerender that fell back to a prefetch
    // is still listed with the action "Prerender".
    const keyOf = ({pipeline}: Speculation) => pipeline.getOriginallyTriggered().key;
    return html`<div class="page">${table({
      name: i18nString(UIStrings.speculations),
      items,
      key: ({id}) => id,
      onSelect: ({id}) => this.emitSelect(id),
      columns: [
        {
          id: 'url',
          title: 'URL',
          weight: 40,
          cell: item => html`<span title=${keyOf(item).url}>${urlRelativeToPage(keyOf(item).url, item.pageURL)}</span>`,
        },
        {id: 'action', title: i18nString(UIStrings.action), weight: 15, cell: item => keyOf(item).action},
        {
          id: 'rule-set',
          title: i18nString(UIStrings.ruleSet),
          weight: 20,
          cell: ({ruleSets}) => ruleSets[0]?.title ?? '',
        },
        {id: 'status', title: i18nString(UIStrings.status), weight: 40, cell: statusCell},
      ],
    })}</div>`;
  }
}

/**
 * These are source texts, translated at the time of drawing. The type is partial, so a status
 * without an entry is allowed, and the report then falls back to statusWord.
 */
const DETAILED_STATUS: Partial<Record<PreloadingStatus, string>> = {
  NotTriggered: UIStrings.notTriggered,
  Pending: UIStrings.pending,
  Running: UIStrings.running,
  Ready: UIStrings.ready,
  Success: UIStrings.success,
  Failure: UIStrings.failure,
};

export class PreloadingDetailsReportView extends DataElement<Speculation | null> {
  /**
   * Kept in a field so that successive drawings share one resolver instead of creating another
   * each time.
   */
  readonly #requestResolver = new RequestResolver();

  protected override templateFor(speculation: Speculation | null): unknown {
    // Null means that nothing is selected. The rest of the method can then rely on a pipeline
    // being there.
    if (!speculation) {
      return html`<div class="page">${emptyState(i18nString(UIStrings.noSpeculationSelected), i18nString(UIStrings.selectASpeculationToSee))}</div>`;
    }
    const {pipeline, ruleSets} = speculation;
    const attempt = pipeline.getOriginallyTriggered();
    const {url, action} = attempt.key;
    const isFallback = hasFallenBackToPrefetch(pipeline);
    // A fallback replaces the text for the status but not the reason below. For a prerender that
    // ended with "Stop" while its prefetch succeeded, the report says that the document was
    // prefetched, adds "(fell back to a prefetch)" to the action, and still explains that the
    // loading of the prerendered page was stopped.
    const status = isFallback ? UIStrings.fallback : DETAILED_STATUS[attempt.status];
    const reason = failureReason(attempt);
    // This is false for a prerender and otherwise the id, if there is one. It serves as the
    // condition and as the value: with an id the URL becomes a link to its request, without one it
    // is plain text.
    const requestId = attempt.action === 'Prefetch' && attempt.requestId;
    // The rows may be nested: the rule sets contribute an array with one row each, which is empty
    // when there are none. The row for the reason is left out if failureReason returns null.
    const content = [
      header(i18nString(UIStrings.detailedInformation)),
      row(
        'URL',
        requestId
          ? html`<rorezuvu-request-link-icon .data=${{affectedRequest: {requestId, url}, requestResolver: this.#requestResolver, displayURL: true, urlToDisplay: url}}></rorezuvu-request-link-icon>`
          : ellipsis(url),
      ),
      row(
        i18nString(UIStrings.action),
        html`<div class="line">${action} ${isFallback ? i18nString(UIStrings.fellBack) : nothing}${attempt.action === 'Prerender' ? renderInspectButton(url) : nothing}</div>`,
      ),
      row(i18nString(UIStrings.status), status ? i18nString(status) : statusWord(attempt.status)),
      reason === null ? nothing : row(i18nString(UIStrings.failureReason), reason),
      ruleSets.map(ruleSet =>
        row(
          i18nString(UIStrings.ruleSet),
          linkButton(
            ruleSet.title,
            i18nString(UIStrings.showThisRuleSet),
            () => reveal(new RuleSetView(ruleSet.id)),
            'reveal-rule-set',
          ),
        ),
      ),
    ];
    return report(
      i18nString(UIStrings.speculativeLoadingAttempt),
      content,
      VisualLogging.section('preloading-details'),
    );
  }
}

/**
 * The prerendered page is found by its URL, as the attempt itself is not linked to a target here.
 * The URLs have to be equal as strings, so a page that has meanwhile moved to another URL is not
 * found.
 */
function renderInspectButton(url: string): unknown {
  const manager = TargetManager.instance();
  // The search happens during drawing. A target that appears later enables the button only with
  // the next drawing.
  const target = manager
    .targets()
    .find(target => target.targetInfo()?.subtype === 'prerender' && target.inspectedURL() === url);
  // Without a primary page target there is no button at all. With one, the button is present but
  // disabled until a matching target exists; a click then makes that target the current one in the
  // context.
  return manager.primaryPageTarget()
    ? button(
        i18nString(UIStrings.inspect),
        () => target && Context.instance().setFlavor(Target, target),
        'inspect-prerendered-page',
        {size: 'SMALL', disabled: !target, title: i18nString(UIStrings.inspectThePrerenderedPage)},
      )
    : nothing;
}

// The names given here are the tags under which templates elsewhere can create these elements, so
// they must change in step with their uses.
customElements.define('rorezuvu-resources-preloading-grid', PreloadingGrid);
customElements.define('rorezuvu-resources-preloading-details-report-view', PreloadingDetailsReportView);
