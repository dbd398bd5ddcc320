/*
 * Draws a notice that a panel is a preview, with one link for feedback and one to introductory
 * material. New data replaces the old as a whole and schedules a render, which reads whatever data
 * is current when it runs. Styles are added separately on connection. The fixed texts come from
 * the localized strings, while the caller supplies both addresses and the text of the second link.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/legacy/controls/XLink.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';
import '../icon_button/Icon.ts';
import styles from './panelFeedback.css?inline';

const UIStrings = {
  previewText: 'Our team is actively working on this feature and we would love to know what you think.',
  previewTextFeedbackLink: 'Send us your feedback.',
  previewFeature: 'Preview feature',
  videoAndDocumentation: 'Video and documentation',
} as const;
const str_ = i18n.registerUIStrings('ui/components/panel_feedback/PanelFeedback', UIStrings);
/**
 * Binds this file's registered strings, so that calls need only pass the string itself.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface PanelFeedbackData {
  feedbackUrl: string;
  quickStartUrl: string;
  quickStartLinkText: string;
}

/** Tells on a panel's start screen that the panel is a preview, and where to learn about it. */
export class PanelFeedback extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Empty defaults keep a render valid before any data is set, though connecting does not schedule
   * one.
   */
  #data: PanelFeedbackData = {feedbackUrl: '', quickStartUrl: '', quickStartLinkText: ''};

  set data(data: PanelFeedbackData) {
    this.#data = data;
    // Scheduling is the way in: calling `render` directly throws.
    void scheduleRender(this, this.render);
  }

  connectedCallback(): void {
    // Takes the shared link styles along, because styles of the page do not reach the links inside
    // the shadow root.
    adoptStyles(this.#shadow, linkStyles, styles);
  }

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('PanelFeedback render was not scheduled');
    }
    const {feedbackUrl, quickStartUrl, quickStartLinkText} = this.#data;
    // Builds the value of the `jslog` attribute as a string, with clicks tracked. The two links
    // differ only in the context passed in.
    const link = (context: string): string => `${VisualLogging.link(context).track({click: true})}`;
    render(
      html`<div class="preview">
        <h2><rorezuvu-icon name="experiment"></rorezuvu-icon>${i18nString(UIStrings.previewFeature)}</h2>
        <p>
          ${i18nString(UIStrings.previewText)}
          <x-link href=${feedbackUrl} jslog=${link('feedback')}>${i18nString(UIStrings.previewTextFeedbackLink)}</x-link>
        </p>
        <div class="video">
          <div class="thumbnail" role="presentation"></div>
          <div>
            <h3>${i18nString(UIStrings.videoAndDocumentation)}</h3>
            <x-link href=${quickStartUrl} jslog=${link('css-overview.quick-start')}>${quickStartLinkText}</x-link>
          </div>
        </div>
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-panel-feedback', PanelFeedback);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-panel-feedback': PanelFeedback;
  }
}
