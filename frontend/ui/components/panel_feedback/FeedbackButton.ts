/*
 * Shows a button that opens a feedback address in a new tab through the host. Setting the data
 * stores the address and schedules a render, and the render refuses to run outside that schedule.
 * Nothing is drawn before the data has been set, as connecting alone does not render.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {html, render} from '#ui/lit/lit.ts';
import '../buttons/Button.ts';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';

const UIStrings = {
  feedback: 'Feedback',
} as const;
const str_ = i18n.registerUIStrings('ui/components/panel_feedback/FeedbackButton', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface FeedbackButtonData {
  feedbackUrl: string;
}

/** Opens the address where users tell what they think. */
export class FeedbackButton extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #feedbackUrl = '';

  set data({feedbackUrl}: FeedbackButtonData) {
    this.#feedbackUrl = feedbackUrl;
    void scheduleRender(this, this.render);
  }

  render(): void {
    // Guards against direct calls, which would bypass the batching of renders.
    if (!isScheduledRender(this)) {
      throw new Error('FeedbackButton render was not scheduled');
    }
    // The click handler reads the field when clicked, so it opens the latest address even if a
    // newer render is still waiting.
    render(
      html`<rorezuvu-button
        .data=${{variant: 'outlined', iconName: 'review', jslogContext: 'feedback'}}
        @click=${() => InspectorFrontendHostInstance.openInNewTab(this.#feedbackUrl)}
        >${i18nString(UIStrings.feedback)}</rorezuvu-button
      >`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-feedback-button', FeedbackButton);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-feedback-button': FeedbackButton;
  }
}
