/*
 * Draws a checkbox that switches an experiment, with optional links for feedback and further
 * reading. Assigning the data renders immediately and keeps no copy in a field: the change handler
 * holds on to the values of that render. The state of the box comes from the experiment itself, so
 * a later toggle for the same experiment starts with the current state.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import '#ui/legacy/controls/XLink.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import '../icon_button/Icon.ts';
import {checkboxStyles} from '../input/inputStyles.ts';
import styles from './previewToggle.css?inline';

const UIStrings = {
  previewTextFeedbackLink: 'Send us your feedback.',
  shortFeedbackLink: 'Send feedback',
  learnMoreLink: 'Learn More',
} as const;
const str_ = i18n.registerUIStrings('ui/components/panel_feedback/PreviewToggle', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface PreviewToggleData {
  name: string;
  /** Shown below, with a link to the feedback, and only where there is one. */
  helperText: string | null;
  /**
   * With helper text, the feedback link follows that text; without it, a shorter link stands
   * beside the box. So the link never appears twice.
   */
  feedbackURL: string | null;
  /**
   * Shown independently of the feedback address; null, undefined or an empty string leaves the
   * link out.
   */
  learnMoreURL?: string | null;
  /** The experiment that the box turns on and off. */
  experiment: string;
  onChangeCallback?: (checked: boolean) => void;
}

/** Turns a preview feature on or off where it is used. */
export class PreviewToggle extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  set data(data: PreviewToggleData) {
    this.#render(data);
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, checkboxStyles, linkStyles, styles);
  }

  #render({name, helperText, feedbackURL, learnMoreURL, experiment, onChangeCallback}: PreviewToggleData): void {
    // The experiment is switched before the callback runs, so the callback already finds the new
    // state.
    const toggle = (event: Event): void => {
      const {checked} = event.target as HTMLInputElement;
      experiments.setEnabled(experiment, checked);
      onChangeCallback?.(checked);
    };
    const link = (url: string, text: string): unknown => html`<x-link href=${url}>${text}</x-link>`;
    // `live` compares with the box's actual state instead of the last rendered value. If the box
    // was drawn unchecked, then ticked by the user, and the experiment is off at the next render,
    // a plain binding would see false twice and leave the tick.
    render(
      html`<div class="container">
        <label>
          <input
            type="checkbox"
            .checked=${Directives.live(experiments.isEnabled(experiment))}
            aria-label=${name}
            @change=${toggle}
          />
          <rorezuvu-icon name="experiment"></rorezuvu-icon>${name}
        </label>
        <div class="spacer"></div>
        ${feedbackURL && !helperText ? link(feedbackURL, i18nString(UIStrings.shortFeedbackLink)) : nothing}
        ${learnMoreURL ? link(learnMoreURL, i18nString(UIStrings.learnMoreLink)) : nothing}
        <div class="helper">
          ${
            helperText && feedbackURL
              ? html`${helperText} ${link(feedbackURL, i18nString(UIStrings.previewTextFeedbackLink))}`
              : nothing
          }
        </div>
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-preview-toggle', PreviewToggle);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-preview-toggle': PreviewToggle;
  }
}
