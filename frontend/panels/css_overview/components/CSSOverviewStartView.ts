/*
 * Draws the start page of the tool as a custom element with its own shadow root: the introduction
 * steps, the capture button, feedback links and, after a failure, the reason. A click on the
 * button only sends an event; the owner starts the capture and hides the page. All content comes
 * from one template, which is rendered again when the failure changes.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/buttons/Button.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import '#ui/components/panel_feedback/FeedbackButton.ts';
import '#ui/components/panel_feedback/PanelFeedback.ts';
import '#ui/components/panel_introduction_steps/PanelIntroductionSteps.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import styles from './cssOverviewStartView.css?inline';

const UIStrings = {
  captureOverview: 'Capture overview',
  identifyCSSImprovements: 'Identify potential CSS improvements',
  capturePageCSSOverview: 'Capture an overview of your page’s CSS',
  identifyCSSImprovementsWithExampleIssues:
    'Identify potential CSS improvements (e.g. low contrast issues, unused declarations, color or font mismatches)',
  locateAffectedElements: 'Locate the affected elements in the Elements panel',
  quickStartWithCSSOverview: 'Quick start: get started with the new CSS overview panel',
  captureFailed: 'The overview could not be captured: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/css_overview/components/CSSOverviewStartView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The event does not bubble, so a listener has to sit on the start view itself, as the panel's
 * does.
 */
export class OverviewStartRequestedEvent extends Event {
  static readonly eventName = 'overviewstartrequested';

  constructor() {
    super(OverviewStartRequestedEvent.eventName);
  }
}

/** Explains the tool and starts it. */
export class CSSOverviewStartView extends HTMLElement {
  /**
   * Field initializers run before the rest of the constructor, so the root exists when the styles
   * are adopted and the content is rendered.
   */
  readonly #shadow = this.attachShadow({mode: 'open', delegatesFocus: true});

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
    this.#render();
  }

  show(): void {
    this.classList.remove('hidden');
  }

  /**
   * Only a class changes. The element stays in the document with its content, and the panel asks
   * for its visibility when it decides where the focus goes.
   */
  hide(): void {
    this.classList.add('hidden');
  }

  /** Why the last capture has failed, if it has. */
  set failure(failure: string | null) {
    // Rendering into the same root updates the page in place. Null takes an earlier message away.
    this.#render(failure);
  }

  /**
   * The capture button is the first thing a keyboard user needs, so it gets the focus instead of
   * the host element.
   */
  override focus(): void {
    this.#shadow.querySelector('rorezuvu-button')?.focus();
  }

  /**
   * The message is compared with null, so even an empty failure text shows the alert. The alert
   * role lets screen readers announce it when it appears.
   */
  #render(failure: string | null = null): void {
    const feedbackUrl = documentationAddress('feedback');
    render(
      html`<div class="start">
        <rorezuvu-panel-introduction-steps>
          <span slot="title">${i18nString(UIStrings.identifyCSSImprovements)}</span>
          <span slot="step-1">${i18nString(UIStrings.capturePageCSSOverview)}</span>
          <span slot="step-2">${i18nString(UIStrings.identifyCSSImprovementsWithExampleIssues)}</span>
          <span slot="step-3">${i18nString(UIStrings.locateAffectedElements)}</span>
        </rorezuvu-panel-introduction-steps>
        <rorezuvu-button .data=${{variant: 'primary', jslogContext: 'css-overview.capture-overview'}}
          @click=${() => this.dispatchEvent(new OverviewStartRequestedEvent())}>${i18nString(UIStrings.captureOverview)}</rorezuvu-button>
        ${failure === null ? nothing : html`<p role="alert">${i18nString(UIStrings.captureFailed, {PH1: failure})}</p>`}
        <rorezuvu-panel-feedback .data=${{
          feedbackUrl,
          quickStartUrl: documentationAddress('css-overview'),
          quickStartLinkText: i18nString(UIStrings.quickStartWithCSSOverview),
        }}></rorezuvu-panel-feedback>
        <rorezuvu-feedback-button .data=${{feedbackUrl}}></rorezuvu-feedback-button>
      </div>`,
      this.#shadow,
    );
  }
}

// A custom element class can be constructed only once it is registered. The panel creates the view
// with "new", so this has to run while the module loads.
customElements.define('rorezuvu-css-overview-start-view', CSSOverviewStartView);
