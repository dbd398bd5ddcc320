/*
 * Draws the security state of the page: three icons with the current one marked, a summary and
 * lists of explanations. A new state replaces the stored state, summary and explanations together
 * and is drawn at once, while refreshExplanations alone draws the same data with request counts
 * read anew. The counts come from the object given to the constructor, and the view doesn't listen
 * for changes to them, so its owner has to call refreshExplanations. Explanations about mixed
 * content can lead to the matching requests in the Network panel.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {UIRequestFilter} from '#panels/network/forward/UIFilter.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {getSecuritySummaryAndExplanations, type SecurityExplanation} from './explanations.ts';
import lockIconStyles from './lockIcon.css?inline';
import styles from './mainView.css?inline';
import {defaultSecuritySummary, type SecurityState, type VisibleSecurityState} from './SecurityModel.ts';
import {
  createCertificateViewerButton,
  getSecurityStateIconForDetailedView,
  getSecurityStateIconForOverview,
} from './securityElements.ts';

const UIStrings = {
  securityOverview: 'Security overview',
  secure: 'Secure',
  info: 'Info',
  notSecure: 'Not secure',
  notSecureBroken: 'Not secure (broken)',
  blockedMixedContent: 'Blocked mixed content',
  blockedDescription: 'Your page requested non-secure resources that were blocked.',
  viewCertificate: 'View certificate',
  reloadToRecord: 'Reload the page to record requests for HTTP resources.',
  viewRequests: '{n, plural, =1 {View # request in Network Panel} other {View # requests in Network Panel}}',
} as const;
const str_ = i18n.registerUIStrings('panels/security/SecurityMainView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The values of the Network panel's filter "mixed-content". */
export type MixedContentFilter = 'blocked' | 'block-overridden' | 'displayed' | 'all';

export interface RequestCounts {
  filterRequestCount(filter: MixedContentFilter): number;
}

/**
 * Maps the kind of mixed content in an explanation to the filter for its requests. With 'none', or
 * no kind at all, the result is undefined and no link is drawn.
 */
const FILTERS = {blockable: 'block-overridden', 'optionally-blockable': 'displayed', none: undefined} as const;

/** How secure the page is as a whole, and why. */
export class SecurityMainView extends VBox {
  readonly #counts: RequestCounts;
  /**
   * Undefined until the first state arrives; until then no icon is marked and blocked requests are
   * not mentioned.
   */
  #state?: SecurityState;
  #summary = '';
  #explanations: SecurityExplanation[] = [];

  constructor(counts: RequestCounts) {
    super(true);
    this.#counts = counts;
    this.registerRequiredCSS(lockIconStyles, styles);
    this.element.setAttribute('jslog', `${VisualLogging.pane('security.main-view')}`);
    this.setMinimumSize(200, 100);
    this.contentElement.classList.add('security-main-view');
    // With no state and no explanations yet, this draws without asking for a count, so the given
    // object need not be ready to count during construction.
    this.refreshExplanations();
  }

  updateVisibleSecurityState(state: VisibleSecurityState): void {
    const {summary, explanations} = getSecuritySummaryAndExplanations(state);
    this.#state = state.securityState;
    // An empty summary falls back to the default text for the state.
    this.#summary = summary || defaultSecuritySummary[state.securityState]();
    this.#explanations = explanations;
    this.refreshExplanations();
  }

  refreshExplanations(): void {
    // Splits the explanations into two lists, so that each appears once: those with the state
    // 'info' in the extra list, the others in the main one.
    const drawn = (isExtra: boolean) =>
      this.#explanations
        .filter(({securityState}) => (securityState === 'info') === isExtra)
        .map(explanation => this.#renderExplanation(explanation, FILTERS[explanation.mixedContentType ?? 'none']));
    // Has the state 'info' but ends the main list, since it is added there directly and does not
    // pass through the split.
    const blocked: SecurityExplanation = {
      securityState: 'info',
      summary: i18nString(UIStrings.blockedMixedContent),
      description: i18nString(UIStrings.blockedDescription),
    };
    render(
      html`
        <div class="security-summary security-summary-${this.#state ?? 'unknown'}">
          <div class="security-summary-section-title" role="heading" aria-level="1">${i18nString(UIStrings.securityOverview)}</div>
          <div class="lock-spectrum">${this.#createSpectrum()}</div>
          <div class="triangle-pointer-container">
            <div class="triangle-pointer-wrapper"><div class="triangle-pointer"></div></div>
          </div>
          <div class="security-summary-text" role="heading" aria-level="2">${this.#summary}</div>
        </div>
        <div class="security-explanation-list security-explanations-main">
          ${drawn(false)}
          ${this.#state && this.#counts.filterRequestCount('blocked') ? this.#renderExplanation(blocked, 'blocked') : nothing}
        </div>
        <div class="security-explanation-list security-explanations-extra">${drawn(true)}</div>`,
      this.contentElement,
    );
  }

  /**
   * The third icon depends on the current state. For 'insecure-broken' it takes that state and its
   * tooltip, so that it can be marked; otherwise it shows 'insecure'. A state that matches none of
   * the three leaves them all unmarked.
   */
  #createSpectrum(): HTMLElement[] {
    const worst: [SecurityState, string] =
      this.#state === 'insecure-broken' ? [this.#state, UIStrings.notSecureBroken] : ['insecure', UIStrings.notSecure];
    return ([['secure', UIStrings.secure], ['neutral', UIStrings.info], worst] as const).map(([state, tooltip]) => {
      const icon = getSecurityStateIconForOverview(state);
      icon.title = i18nString(tooltip);
      icon.classList.toggle('current', state === this.#state);
      return icon;
    });
  }

  /**
   * With a title, the heading reads 'title - summary' and the state's title class applies to the
   * summary alone; without one, the summary stands by itself.
   */
  #renderExplanation(explanation: SecurityExplanation, filter?: MixedContentFilter): unknown {
    const {securityState: state, title, summary, description, certificate, recommendations} = explanation;
    return html`
      <div class="security-explanation security-explanation-${state}">
        ${getSecurityStateIconForDetailedView(state)}
        <div class="security-explanation-text">
          <div class="security-explanation-title">${title ? html`${title} - <span class="security-explanation-title-${state}">${summary}</span>` : summary}</div>
          <div class="security-explanation-description">${description}</div>
          ${certificate?.length ? createCertificateViewerButton(i18nString(UIStrings.viewCertificate), 'security.view-certificate', () => certificate) : nothing}
          ${recommendations?.length ? html`<ul class="security-explanation-recommendations">${recommendations.map(text => html`<li>${text}</li>`)}</ul>` : nothing}
          ${filter ? this.#renderRequestsLink(filter) : nothing}
        </div>
      </div>`;
  }

  #renderRequestsLink(filterValue: MixedContentFilter): unknown {
    // A count of zero gives a hint to reload instead of a button, since there would be no requests
    // to show. A count of 1 reads 'View 1 request in Network Panel', and 3 reads 'View 3 requests
    // in Network Panel'.
    const n = this.#counts.filterRequestCount(filterValue);
    const show = () => void reveal(UIRequestFilter.filters([{filterType: 'mixed-content', filterValue}]));
    return n
      ? html`<button class="security-mixed-content rorezuvu-link text-button link-style" role="link" @click=${show}>${i18nString(UIStrings.viewRequests, {n})}</button>`
      : html`<div class="security-mixed-content">${i18nString(UIStrings.reloadToRecord)}</div>`;
  }
}
