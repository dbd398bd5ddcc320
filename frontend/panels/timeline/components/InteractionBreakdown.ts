/*
 * Lists how long each phase of an interaction took. Assigning entry draws the list straight into
 * the shadow root; the element keeps no copy of the interaction, and a new assignment redraws it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsAsMillisFixed} from '#core/i18n/TimeUtilities.ts';
import type {SyntheticInteractionPair} from '#models/trace/types/Events.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {html, render} from '#ui/lit/lit.ts';
import styles from './eventDetails.css?inline';

const UIStrings = {
  inputDelay: 'Input delay',
  processingDuration: 'Processing duration',
  presentationDelay: 'Presentation delay',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/InteractionBreakdown', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The three phases of an interaction. It renders at once, since its popover is measured before the next frame. */
export class InteractionBreakdown extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    // The styles arrive on connection, whereas entry can be set before that, since the shadow root
    // exists from construction.
    adoptStyles(this.#shadow, styles);
  }

  set entry({inputDelay, mainThreadHandling, presentationDelay}: SyntheticInteractionPair) {
    // Durations are in microseconds and shown in milliseconds, so 24,000 reads as 24 ms. The id
    // goes into data-entry, which tells the rows apart whatever the language of their titles.
    const row = (id: string, title: string, duration: number) =>
      html`<li data-entry=${id}>${i18nString(title)}<span>${formatMicroSecondsAsMillisFixed(duration)}</span></li>`;
    render(
      html`<ul class="breakdown">
        ${row('input-delay', UIStrings.inputDelay, inputDelay)}
        ${row('processing-duration', UIStrings.processingDuration, mainThreadHandling)}
        ${row('presentation-delay', UIStrings.presentationDelay, presentationDelay)}
      </ul>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-interaction-breakdown', InteractionBreakdown);
